#pragma once
#include <string>

#include "ZavMathOBB.h"
#include "ZavfynContext.h"
#include "ZavfynSweepableElementAxialType.h"
#include "ZavfynSweepableElementClosureType.h"
#include "ZavfynSweepableElementContactType.h"
#include "ZavfynSweepableElementExtrapolationImpact.h"
#include "ZavfynSweepableElementNeighbourAxialType.h"
#include "ZavfynSweepableElementNeighbourContactType.h"
#include "ZavfynSweepableElementNeighbourSimilarity.h"
#include "ZavfynSweepableElementShapeType.h"
#include "ZavfynSweepableElementSide.h"
#include "ZavfynSweepableElementSideType.h"
#include "ZavfynSweepableElementSize.h"
#include "ZavfynSweepableElementSmooth.h"
#include "ZavfynSweepableElementThickness.h"

class ZavfynAPAxisSystem;
class ZavOperatorRecord;
class ZavfynSweepableElementContext;

using ZavListPtrZavfynSweepableElement = ZavListPtr<class ZavfynSweepableElement>;

// A candidate for a volume that can be swept: a band of ribbon sides that runs from start sides to target sides. Lives
// in the chain of its context, which owns the sides too.
//
// Building comes first; what is measured stays as it was when somebody asked.
class ZavfynSweepableElement : public ZavfynAlgoElt {
 public:
  using Side = ZavfynSweepableElementSide;
  using Sides = Side::Sides;

  explicit ZavfynSweepableElement(ZavfynSweepableElementContext& context);

  // --- Building -------------------------------------------------------------------------------------------------
  // The direction names the pair of neighbours that the side runs along in the band: 1 or 2. The other pair are the
  // ends.
  void AddRibbonSide(Side* side, int direction);
  void Merge(const ZavfynSweepableElement& other);
  // Fills an empty element with two that are joined end to end.
  enum Crossing { NotCrossing, TargetToTarget, TargetToStart, StartToTarget, StartToStart };  // ends that remain
  void Combine(const ZavfynSweepableElement& first, const ZavfynSweepableElement& second, Crossing crossing);

  // --- Sides, faces, edges --------------------------------------------------------------------------------------
  const Sides& GetRibbonSides() const { return _RibbonSides; }
  const Sides& GetStartSides() const { return _StartSides; }
  const Sides& GetTargetSides() const { return _TargetSides; }
  ZavListPtrZavFace GetRibbonFaces() const { return Side::GetFaces(_RibbonSides); }
  ZavListPtrZavFace GetStartFaces() const { return Side::GetFaces(_StartSides); }
  ZavListPtrZavFace GetTargetFaces() const { return Side::GetFaces(_TargetSides); }
  ZavListPtrZavFace GetAllFaces() const;
  ZavListPtrZavFace GetFilletRibbonFaces() const;
  ZavListPtrZavVertex GetRibbonVertices() const;
  ZavListPtrZavFace GetStartConcaveFilletFaces() const;
  ZavListPtrZavFace GetTargetConcaveFilletFaces() const;
  const ZavListPtrZavEdge& GetCrossingEdges() const { return _CrossingEdges.GetList(); }  // along the sweep
  const ZavListPtrZavEdge& GetLimitingEdges() const { return _LimitingEdges.GetList(); }  // where the band ends
  const ZavListPtrZavCell& GetContactCells() const { return _ContactCells; }  // the same, with the fillets there
  ZavListPtrZavFace GetContactFaces() const;
  void GetContactFacesByEnd(ZavListPtrZavFace& atStart, ZavListPtrZavFace& atTarget) const;
  ZavListPtrZavCell GetStartBorderCells() const;  // without those between two start sides
  ZavListPtrZavCell GetTargetBorderCells() const;
  void GetStartTargetMeetingEdges(ZavListPtrZavEdge& atStart, ZavListPtrZavEdge& atTarget) const;
  int CountSidesAtVertex(const ZavVertex* vertex) const;
  bool IsCrossedBySideEdges(const Side& side, int direction) const;

  // --- Surroundings and measures --------------------------------------------------------------------------------
  ZavfynSweepableElementContext& GetElementContext() const;
  ZavBody* GetBody() const;
  ZavMathBox GetBoundingBox() const;  // of the band
  ZavMathPoint GetCenter() const;
  const ZavMathOBB& GetOrientedBox() const;  // of the whole element
  const ZavfynAPAxisSystem& GetBodyAxisSystem() const;
  const ZavMathAxis& GetInertiaAxis() const;
  double GetGroupMaxRadius() const;  // of the elements around the same axis that it touches; 0 without any
  double GetGroupMinRadius() const;

  const ZavMathAxis& GetAxis() const { return _Axial.GetAxis(); }
  double GetMinRadius() const { return _Axial.GetMinRadius(); }
  double GetMaxRadius() const { return _Axial.GetMaxRadius(); }
  double GetSize() const { return _Size.GetSize(); }
  double GetOrientedSize() const { return _Size.GetOrientedSize(); }
  double GetThickness() const { return _Thickness.GetThickness(); }
  double GetRibbonImpact() const { return _Impact.GetRibbonImpact(); }
  double GetNeighbourImpact() const { return _Impact.GetNeighbourImpact(); }
  double GetMaxPlanarDeviation() const { return _Shape.GetMaxPlanarDeviation(); }
  double GetAveragePlanarDeviation() const { return _Shape.GetAveragePlanarDeviation(); }
  const ZavListPtrZavEdge& GetClosingEdges() const { return _Closure.GetClosingEdges(); }
  ZavListPtrZavEdge GetConvexContactEdges() const { return EdgesOf(_Contact.GetConvexContactCells()); }
  ZavListPtrZavEdge GetConcaveContactEdges() const { return EdgesOf(_Contact.GetConcaveContactCells()); }
  ZavListPtrZavEdge GetPseudoSharpContactEdges() const { return EdgesOf(_Contact.GetPseudoSharpContactCells()); }
  const ZavListPtrZavCell& GetConcaveContactCells() const { return _Contact.GetConcaveContactCells(); }
  const ZavfynSweepableElementContactType::AngleRange& GetConcaveContactAngles() const {
    return _Contact.GetConcaveAngles();
  }
  double GetMaxConcaveDivTo90() const { return _Contact.GetConcaveAngles().divergenceTo90; }
  double GetMaxConvexDivTo90() const { return _Contact.GetConvexAngles().divergenceTo90; }
  double GetBorderingFilletValue() const { return IsBordedByFillet() ? _Contact.GetLargestFilletRadius() : 0; }

  // --- Features -------------------------------------------------------------------------------------------------
  bool IsProtrusion() const { return _Contact.GetContactType() == ZavfynSweepableElementContactType::Mixed && IsOut(); }
  bool IsDepression() const { return _Contact.GetContactType() == ZavfynSweepableElementContactType::Mixed && IsIn(); }
  bool IsFloor() const { return _Contact.GetContactType() == ZavfynSweepableElementContactType::Concave; }
  bool IsRoof() const { return _Contact.GetContactType() == ZavfynSweepableElementContactType::Convex; }
  bool HasBothConvexAndConcaveNeighbour() const { return _Contact.HasBothConvexAndConcaveNeighbour(); }
  bool HasOrthogonalConvexNeighbours() const;
  bool HasOrthogonalConcaveNeighbours() const;
  bool IsRevolution() const { return _Axial.IsRevolution(); }
  bool IsCylinder() const { return _Axial.GetKind() == ZavfynSweepableElementAxialType::Cylinder; }
  bool IsSphere() const { return _Axial.GetKind() == ZavfynSweepableElementAxialType::Sphere; }
  bool IsTore() const { return _Axial.GetKind() == ZavfynSweepableElementAxialType::Tore; }
  bool IsNeighbourRevolution() const { return _NeighbourAxial.IsRevolution(); }
  bool IsClosed() const { return _Closure.IsClosed(); }
  bool IsIn() const { return _SideType.IsIn(); }
  bool IsOut() const { return _SideType.IsOut(); }
  bool IsSmooth() const { return _Smooth.GetSmoothValue() != 0; }
  bool IsSmoothOut() const { return IsSmooth() && IsOut(); }
  bool IsPseudoSharp() const { return HasRibbonKind(Side::PseudoSharp); }
  bool IsBordedByFillet() const { return !GetContactFaces().IsEmpty() || HasRibbonKind(Side::Fillet); }
  bool IsNeighbourBordedByFillet() const { return _NeighbourContact.IsNeighbourBordedByFillet(); }
  bool HasConnectedNeighbours() const { return _NeighbourContact.HasConnectedNeighbours(); }
  bool HasNeighbours() const { return _NeighbourContact.HasNeighbours(); }
  bool HasOnlyOneLoopOnNeighbours() const { return _NeighbourContact.HasOnlyOneLoopOnNeighbours(); }
  bool HasOpposedNeighbours() const { return _NeighbourSimilarity.HasOpposedNeighbours(); }
  bool IsPlanar() const { return _Shape.IsPlanar(); }
  bool IsNonPlanar() const { return !IsPlanar(); }
  // Against the size of the body, or against each other. What is equal has both features of a pair.
  bool IsSmall() const;
  bool IsLarge() const;
  bool IsThin() const;
  bool IsThick() const;
  bool HasRibbonLargeImpact() const;
  bool HasRibbonSmallImpact() const;
  bool HasNeighbourLargeImpact() const;
  bool HasNeighbourSmallImpact() const;
  bool HasRibbonImpactLtNeighbourImpact() const;
  bool HasNeighbourImpactLtRibbonImpact() const;

  // Words of the cutting rules and their numbers. An unknown word is broken internal data.
  static int GetFeatureNumber(const std::string& keyword);
  bool HasFeature(int number) const;
  static void CheckFeature(int number);  // refuses the words that put elements in order
  static int GetCuttingMethodNumber(const std::string& keyword);
  static std::string GetCuttingMethodKeyword(int number);  // empty for an unknown number

  // --- Interface issues: why the element cannot be swept as it is -----------------------------------------------
  enum IssueKind {
    GridPatternLack = 2,             // a ribbon side that a neighbour prints another pattern on
    InterfaceIssue = 3,              // an end that lies partly on a neighbour
    InconsistentSweepDirection = 4,  // an end that a neighbour sweeps along
  };
  // A side keeps its first issue.
  void AddSideInterfaceIssue(Side* side, IssueKind kind, const ZavListPtrZavFace& faces) {
    AddIssue({side}, kind, faces);
  }
  void AddStartInterfaceIssue(IssueKind kind, const ZavListPtrZavFace& faces) { AddIssue(_StartSides, kind, faces); }
  void AddTargetInterfaceIssue(IssueKind kind, const ZavListPtrZavFace& faces) { AddIssue(_TargetSides, kind, faces); }
  void AddInconsistentSweepDirectionFaces(const ZavListPtrZavFace& faces);
  ZavListPtrZavFace GetRibbonInterfaceIssueFaces(IssueKind kind) const { return GetIssueFaces(_RibbonSides, kind); }
  ZavListPtrZavFace GetStartInterfaceIssueFaces(IssueKind kind) const { return GetIssueFaces(_StartSides, kind); }
  ZavListPtrZavFace GetTargetInterfaceIssueFaces(IssueKind kind) const { return GetIssueFaces(_TargetSides, kind); }
  bool HasInconsistentSweepDirection() const { return HasIssue(InconsistentSweepDirection); }
  bool HasGridPatternLack() const { return HasIssue(GridPatternLack); }
  void GetInterfaceIssueEnds(bool& atStart, bool& atTarget) const;
  bool HasOneInterfaceIssue() const;
  bool HasTwoInterfaceIssues() const;

  // --- Comparison -----------------------------------------------------------------------------------------------
  bool IsSameAs(const ZavfynSweepableElement& other) const;
  bool HasSameStartTargetAs(const ZavfynSweepableElement& other) const;  // also the other way round
  bool SharesStartTargetFacesWith(const ZavfynSweepableElement& other) const;
  bool AreRibbonsTouching(const ZavfynSweepableElement& other) const;
  bool IsLinkedTo(const ZavfynSweepableElement& other) const;  // they cross the same edges, or one crosses none
  bool HasRibbonSideAdjacentTo(const Side& side) const;
  bool HasRibbonSide(const Side* side, int direction) const;

  // What puts two elements of a body in one group of the context; see ZavfynSweepableElementGroup.
  bool IsAxiallyLinkedTo(const ZavfynSweepableElement& other, bool throughGroups) const;
  bool IsAxiallyTouching(const ZavfynSweepableElement& other) const;
  bool HasSameEndsAs(const ZavfynSweepableElement& other) const;
  bool IsCylinderParallelTo(const ZavfynSweepableElement& other) const;
  bool IsRevolutionCompatibleWith(const ZavfynSweepableElement& other) const;

  // --- Dumps and records ----------------------------------------------------------------------------------------
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  // The context has its sides already, unless the record is so old that each element brings its own.
  void Exchange(ZavOperatorRecord& record, bool bringsSides = false);

 private:
  struct Issue {
    IssueKind kind;
    Sides sides;
    ZavListPtrZavFace faces;
  };
  void AddEnds(const Sides& first, const Sides& second);
  static ZavListPtrZavEdge EdgesOf(const ZavListPtrZavCell& cells);
  bool HasRibbonKind(Side::Kind kind) const;
  void AddIssue(const Sides& sides, IssueKind kind, const ZavListPtrZavFace& faces);
  bool HasIssue(IssueKind kind) const;
  ZavListPtrZavFace GetIssueFaces(const Sides& sides, IssueKind kind) const;
  void DumpFeatures(ZavHoxOutput& output) const;

  Sides _RibbonSides, _StartSides, _TargetSides;
  ZavListVal<int> _RibbonDirections;
  std::vector<Issue> _Issues;
  ZavEdgeHashTable _CrossingEdges, _LimitingEdges;
  ZavFaceHashTable _ZoneFaces;  // fillets beside the band
  ZavListPtrZavCell _ContactCells;
  mutable std::optional<ZavMathOBB> _OrientedBox;

  ZavfynSweepableElementContactType _Contact{*this};
  ZavfynSweepableElementNeighbourContactType _NeighbourContact{*this};
  ZavfynSweepableElementClosureType _Closure{*this};
  ZavfynSweepableElementSideType _SideType{*this};
  ZavfynSweepableElementAxialType _Axial{*this};
  ZavfynSweepableElementNeighbourAxialType _NeighbourAxial{*this};
  ZavfynSweepableElementSize _Size{*this};
  ZavfynSweepableElementThickness _Thickness{*this};
  ZavfynSweepableElementSmooth _Smooth{*this};
  ZavfynSweepableElementShapeType _Shape{*this};
  ZavfynSweepableElementNeighbourSimilarity _NeighbourSimilarity{*this};
  ZavfynSweepableElementExtrapolationImpact _Impact{*this};
};
