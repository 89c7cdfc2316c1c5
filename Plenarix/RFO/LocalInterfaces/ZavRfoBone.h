#pragma once
#include <optional>

#include "ZavMathPoint.h"
#include "ZavRfoRibbon.h"

class ZavMathPlane;

// A ribbon that runs between two sides: its radius and convexity, its supports, the joints at its ends, which other
// ribbons go before or after it, and what lies across each edge of its faces.
class ZavRfoBone : public ZavRfoRibbon {
 public:
  explicit ZavRfoBone(ZavRfoContainer* container) : ZavRfoRibbon(container, Bone) {}
  ZavRfoBone* CastToBone() override { return this; }

  void SetBoneFillet(ZavBoneFillet* fillet);  // once
  ZavBoneFillet* GetBoneFillet() const;
  void Init() override;
  void Build() override;

  double GetRadius() const;  // throws for one that varies
  bool IsVariableRadius() const { return RequireInitialised(), _VariableRadius; }
  bool IsTritangent() const { return RequireInitialised(), _Tritangent; }
  void ComputeConvexity();
  bool IsConcaveBone() { return GetConvexity() == -1; }
  bool IsConvexBone() { return GetConvexity() == 1; }

  // --- Supports: all faces of each side, and those in the model that the ribbon touches -------------------------
  void GetSupportFaces1(ZavListPtrZavFace& faces) const { faces = _Sides[0].faces; }
  void GetSupportFaces2(ZavListPtrZavFace& faces) const { faces = _Sides[1].faces; }
  int GetNbSupportFaces1() const { return _Sides[0].faces.Size(); }
  int GetNbSupportFaces2() const { return _Sides[1].faces.Size(); }
  int GetNbSupportRfoFacs1() const { return _Sides[0].rfoFacs.Size(); }
  int GetNbSupportRfoFacs2() const { return _Sides[1].rfoFacs.Size(); }
  ZavTopRfoFac* GetSupportRfoFac1(int i) const { return GetSupportRfoFac(_Sides[0], i); }  // from 1
  ZavTopRfoFac* GetSupportRfoFac2(int i) const { return GetSupportRfoFac(_Sides[1], i); }
  bool IsSupportRfoFac(const ZavTopRfoFac* face) const;
  bool IsSoleSupport(const ZavTopRfoFac* face) const;  // the only one of a side
  // False when side 1 or 2 has several. Of the recorded sides of a wall only the one beside the ribbon's face counts.
  // Null for a support outside the model.
  bool GetOnlySupport(int side, const ZavTopRfoFac* face, ZavTopRfoFac*& support);
  bool HasPairedSupport() const { return RequireInitialised(), _PairedSupport; }  // a recorded side of a wall
  // How many supports of the side touch one of the ribbon's faces; the only one can be taken afterwards, once.
  int CountSupportNeighbours1(const ZavTopRfoFac* face) { return CountSupportNeighbours(face, 0); }
  int CountSupportNeighbours2(const ZavTopRfoFac* face) { return CountSupportNeighbours(face, 1); }
  ZavTopRfoFac* TakeSupportNeighbour1(const ZavTopRfoFac* face) { return TakeSupportNeighbour(face, 0); }
  ZavTopRfoFac* TakeSupportNeighbour2(const ZavTopRfoFac* face) { return TakeSupportNeighbour(face, 1); }

  // --- Joints ---------------------------------------------------------------------------------------------------
  const ZavListPtrZavRfoJoin& GetJoins() const { return _Joins; }
  int CountCommonJoins(const ZavRfoBone* other) const;
  ZavRfoJoin* GetCommonJoin(const ZavRfoBone* other) const;        // throws when there are two
  void AddJoin(ZavRfoJoin* joint) { Link(_RestingJoins, joint); }  // one that rests on the ribbon
  bool HasJoins() const { return !_RestingJoins.IsEmpty(); }

  // --- Which ribbon goes first, by kind of reason. "Hi" ones go before this one, "Lo" ones after it -------------
  void AddRSCO(ZavRfoBone* bone) { Link(_RSCO, bone); }  // built in one go
  void AddStepHi(ZavRfoBone* bone) { Link(_Step.hi, bone); }
  void AddStepLo(ZavRfoBone* bone) { Link(_Step.lo, bone); }
  void AddPplnHi(ZavRfoBone* bone) { Link(_Ppln.hi, bone); }
  void AddPplnLo(ZavRfoBone* bone) { Link(_Ppln.lo, bone); }
  void AddTrtgHi(ZavRfoBone* bone) { Link(_Trtg.hi, bone); }
  void AddTrtgLo(ZavRfoBone* bone) { Link(_Trtg.lo, bone); }
  void AddSRadHi(ZavRfoBone* bone) { Link(_SRad.hi, bone); }
  void AddSRadLo(ZavRfoBone* bone) { Link(_SRad.lo, bone); }
  void AddNtchHi(ZavRfoBone* bone) { Link(_Ntch.hi, bone); }
  void AddNtchLo(ZavRfoBone* bone) { Link(_Ntch.lo, bone); }
  bool IsStepHi(const ZavRfoBone* bone) const { return Has(_Step.hi, bone); }
  bool IsPplnHi(const ZavRfoBone* bone) const { return Has(_Ppln.hi, bone); }
  bool IsTrtgHi(const ZavRfoBone* bone) const { return Has(_Trtg.hi, bone); }
  bool IsSRadHi(const ZavRfoBone* bone) const { return Has(_SRad.hi, bone); }
  bool IsNtchHi(const ZavRfoBone* bone) const { return Has(_Ntch.hi, bone); }
  bool HasStepHi() const { return !_Step.hi.IsEmpty(); }
  bool HasPplnHi() const { return !_Ppln.hi.IsEmpty(); }
  bool HasTrtgHi() const { return !_Trtg.hi.IsEmpty(); }
  bool HasSRadHi() const { return !_SRad.hi.IsEmpty(); }
  bool HasNtchHi() const { return !_Ntch.hi.IsEmpty(); }
  bool GetRSCOBones(ZavListPtrZavRfoBone* bones = nullptr) const;  // false when there are none

  // --- What lies across the edges of its faces ------------------------------------------------------------------
  enum EdgeLabel : int {
    Unlabelled = 0,
    Internal = 1,  // another face of the ribbon
    Support = 2,
    AtJoint = 3,
    End = 4,
    EndBetweenInternals = 5,
    RingCap = 6,     // far side of a ring on one plane
    TangentEnd = 7,  // an end that the ribbon runs out along
    FlatKeep = 8,    // a straight cut across a face
    InnerLoop = 9,
    OtherEnd = 10,
  };
  void ClassifyFaceEdges(ZavTopRfoFac* face);  // labels the edges of one of its faces
  int GetEdgeLabel(const ZavTopRfoEdg* edge) const;
  // Both ways along the border of the ribbon lead from the edge to the same support side.
  bool IsNotchEdge(ZavTopRfoEdg* edge);
  ZavTopRfoFac* GetSkinFaceOfEdge(const ZavTopRfoEdg* edge) const;
  // Its steps, for callers that need no more.
  void ComputeInternalEdges();
  void ComputeSupportEdges();
  void ComputeRingCapEdges();
  void CollectJointFaces();
  void MarkFlatKeepEdges(ZavTopRfoFac* face);
  void MarkFlatKeepWire();
  void MarkEndEdges();

  // --- Shape ----------------------------------------------------------------------------------------------------
  bool HasSinglePlanarNeighbour() const;  // one face, with one plane square to it over convex edges
  // The two planes between which it is the whole top, and the plane in the middle of them.
  bool GetTritangentSymmetry(ZavTopRfoFac*& first, ZavTopRfoFac*& second, ZavMathPlane& middle);

  // --- Sorting --------------------------------------------------------------------------------------------------
  void ComputeSortKey();
  bool IsBefore(ZavRfoBone* other);  // also true for equals
  ZavRfoBone* GetNext() const { return _Next; }
  void SetNext(ZavRfoBone* bone);

 private:
  struct Side {
    ZavListPtrZavCellManifold manifolds;
    ZavListPtrZavFace faces;
    ZavListPtrZavTopRfoFac rfoFacs;
    ZavListPtrZavTopRfoEdg edges;
  };
  struct Links {
    ZavListPtrZavRfoBone hi, lo;
  };
  struct SortKey {
    int nbFaces, kind, surfaceWeight;
    double area, distance;
    ZavMathPoint centroid;
  };
  struct SupportPoints;

  template <class T>
  void Link(ZavListPtr<T>& links, T* object) {
    RequireObject(object);
    if (object) links.AppendIfAbsent(object);
  }
  bool Has(const ZavListPtrZavRfoBone& links, const ZavRfoBone* bone) const {
    return RequireObject(bone), links.Contains(bone);
  }
  static void RequireObject(const void* object);

  short GetConvexity();
  void CollectSupportRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRfoFac& rfoFacs) const;
  ZavTopRfoFac* GetSupportRfoFac(const Side& side, int i) const;
  int CountSupportNeighbours(const ZavTopRfoFac* face, int side);
  ZavTopRfoFac* TakeSupportNeighbour(const ZavTopRfoFac* face, int side);
  bool GetSupportPoints(int side, const ZavTopRfoFac* axisFace, SupportPoints& points) const;

  void RequireSkin() const;
  void LabelOnOwnFaces(ZavTopRfoEdg* edge, int label) const;
  void LabelOnBothFaces(ZavTopRfoEdg* edge, int label) const;
  void LabelInnerLoops(const ZavTopRfoFac* face);
  void CountSupportSides(ZavTopRfoFac* face) const;
  enum class FlatKeepResult { Failed, Passed, Stop };
  FlatKeepResult CheckFlatKeep(const ZavTopRfoFac* face, const ZavTopRfoEdg* edge) const;
  bool GetStretches(const ZavListPtrZavTopRfoEdg& wire, ZavListPtrZavTopRfoEdg (&stretches)[2]) const;
  bool MarkStretch(const ZavListPtrZavTopRfoEdg& edges, bool mayTurnBack);
  void LabelChains(ZavTopRfoFac* face) const;
  void LabelChain(const ZavTopRfoFac* face, const ZavListPtrZavTopRfoEdg& chain, const ZavTopRfoEdg* before,
                  const ZavTopRfoEdg* after) const;
  int GetMixedChainLabel(const ZavTopRfoFac* face, const ZavListPtrZavTopRfoEdg& chain, const ZavTopRfoEdg* atSupport,
                         const ZavTopRfoEdg* internal, ZavTopRfoFac*& reference) const;
  int ReachedSupportSide(ZavTopRfoEdg* edge, ZavTopRfoVtx* from) const;

  ZavBoneFillet* _BoneFillet = nullptr;
  Side _Sides[2];
  ZavListPtrZavRfoJoin _Joins;
  ZavListPtrZavTopRfoFac _JointFaces;
  ZavListPtrZavRfoBone _RSCO;
  Links _Step, _Ppln, _Trtg, _SRad, _Ntch;
  ZavListPtrZavRfoJoin _RestingJoins;
  bool _VariableRadius = false, _Tritangent = false, _PairedSupport = false;
  double _Radius = 0;
  short _Convexity = 0;
  ZavListPtrZavTopRfoFac _ClassifiedFaces;
  ZavListPtrZavTopRfoEdg _InternalEdges, _InnerLoopEdges;
  std::optional<bool> _RingCap, _FlatKeep, _EndEdges;  // found or not, once looked for
  std::optional<SortKey> _SortKey;
  ZavRfoBone* _Next = nullptr;
  ZavTopRfoFac* _PendingSupport = nullptr;
  int _PendingSide = -1;
};
