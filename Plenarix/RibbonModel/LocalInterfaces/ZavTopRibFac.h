#pragma once
#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

#include "ZavMathConstants.h"
#include "ZavMathDirection.h"
#include "ZavMathPoint.h"
#include "ZavRibObj.h"

class ZavBoneFillet;
class ZavFace;
class ZavFaceAnalyzer;
class ZavSurface;

// A face of the body: its edges loop by loop, the ribbon, boss or stiffener that it is a part of, and what surface it
// has.
class ZavTopRibFac : public ZavRibObj {
 public:
  ZavTopRibFac(ZavRibContainer* container, ZavFace* face);
  ~ZavTopRibFac() override;
  ZavTopRibFac* CastToFac() override { return this; }
  ZavFace* GetCell() const { return _Cell; }
  ZavSurface* GetSurface() const;

  // --- What it is a part of -------------------------------------------------------------------------------------
  ZavRibRibbon* GetRibbon() const { return _Ribbon; }
  void SetRibbon(ZavRibRibbon* ribbon);  // once
  // Null when there is none. One that is recognised keeps the face.
  ZavRibFeature* GetBoss() const { return _Boss; }
  void SetBoss(ZavRibFeature* boss) { SetFeature(_Boss, boss); }
  void SetStiffener(ZavRibFeature* stiffener) { SetFeature(_Stif, stiffener); }
  // How many sides of its ribbon's supports it touches; -1 until set.
  int GetSupportSide() const;
  void SetSupportSide(int sides);
  bool IsPaired() const;  // one of two recorded sides of a wall
  // The fillet that a face outside the model's ribbons belongs to; null when there is none.
  ZavBoneFillet* GetBoneFillet() const;

  // --- Edges; loop 1 is the outer one, loop 0 stands for all ----------------------------------------------------
  void BuildEdges();  // once, with their ends and other faces
  bool AreEdgesBuilt() const { return _EdgesBuilt; }
  int GetNbLoops() const;
  // Each replaces the list.
  void GetEdges(ZavListPtrZavTopRibEdg& edges, int loop) const;
  void GetNeighbourFaces(ZavListPtrZavTopRibFac& faces, int loop, ZavListPtrZavTopRibEdg* over = nullptr) const;
  void GetNeighbourRibbons(ZavListPtrZavRibRibbon& ribbons, int loop) const;
  int GetCommonVertices(const ZavTopRibFac* other, ZavListPtrZavTopRibVtx& vertices) const;  // gives their number
  int GetLoopOfEdge(const ZavTopRibEdg* edge) const;
  ZavTopRibEdg* GetNextEdge(const ZavTopRibEdg* edge) const { return GetEdgeBeside(edge, 1); }
  ZavTopRibEdg* GetPreviousEdge(const ZavTopRibEdg* edge) const { return GetEdgeBeside(edge, -1); }
  void GetEdgesWithLabel(ZavListPtrZavTopRibEdg& edges, int label) const;  // appends

  // --- Its surface, also behind a free form ---------------------------------------------------------------------
  bool IsPlane() { return GetKind() == Kind::Plane; }
  bool IsCylinder() { return GetKind() == Kind::Cylinder; }
  bool IsCone() { return GetKind() == Kind::Cone; }
  bool IsSphere() { return GetKind() == Kind::Sphere; }
  bool IsTorus() { return GetKind() == Kind::Torus; }
  // Only once the face is known to be of a kind that has the value. Directions have length 1.
  ZavMathDirection GetAxisDirection();
  ZavMathDirection GetPlaneNormal();
  bool IsParallelPlane(ZavTopRibFac* other, double angle = ZavSmoothAngle);  // both flat, whatever their sides
  ZavMathDirection GetOrientedPlaneNormal();                                 // out of the material
  ZavMathPoint GetAxisPoint();
  double GetRadius();
  double GetConeAngle();
  double GetArea();
  ZavMathPoint GetInnerPoint() const;

  // By the type identifier of what the surface is built on.
  bool IsBasicType6051005() { return GetBasicType() == 0x6051005; }
  bool IsBasicType6053005() { return GetBasicType() == 0x6053005; }
  bool IsBasicType6054005() { return GetBasicType() == 0x6054005; }
  bool IsBasicType6080004Or60e0004() { return GetBasicType() == 0x6080004 || GetBasicType() == 0x60e0004; }
  ZavSurface* GetBasicReference();  // of the last two types only
  bool HasSameBasicReference(ZavTopRibFac* other);

  void Dump();
  void PrintShort() const;

 protected:
  enum class Kind { Unknown, Plane, Cylinder, Axial, Cone, Sphere, Torus, Other };
  Kind GetKind();
  struct Axis {
    ZavMathPoint point;
    ZavMathDirection direction;
    double value;        // radius or angle
    double minorRadius;  // of the torus' tube
  };
  const Axis& GetAxis(std::initializer_list<Kind> kinds);  // throws for a face of no such kind

 private:
  void ReadAxis();
  int GetBasicType();
  int GetPlaceOfEdge(const ZavTopRibEdg* edge) const;  // from 1, 0 when it is another face's
  ZavTopRibEdg* GetEdgeBeside(const ZavTopRibEdg* edge, int step) const;
  void SetFeature(ZavRibFeature*& field, ZavRibFeature* feature);

  ZavFace* _Cell;
  ZavRibRibbon* _Ribbon = nullptr;
  ZavRibFeature *_Boss = nullptr, *_Stif = nullptr;
  ZavSurface *_Surface, *_BasicSurface = nullptr;
  static constexpr int Unclassified = 1;
  int _BasicType = Unclassified;
  Kind _Kind = Kind::Unknown;
  int _SupportSide = -1;
  std::optional<Axis> _Axis;
  std::optional<double> _Area;
  ZavListPtrZavTopRibEdg _Edges;
  std::vector<int> _LoopStarts;  // places from 1 in the edge list, and one past the end
  bool _EdgesBuilt = false;
  std::unique_ptr<ZavFaceAnalyzer> _Analyzer;
  int _DumpLevel = 0;
};
