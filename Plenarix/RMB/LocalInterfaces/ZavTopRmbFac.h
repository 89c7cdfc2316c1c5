#pragma once
#include "ZavMathLine.h"
#include "ZavRmbLists.h"
#include "ZavTopRibFac.h"

// A face of the solid, one of the pieces that came out of a mesh: what it measures, which other faces it belongs with,
// and the face that it becomes.
class ZavTopRmbFac : public ZavTopRibFac {
 public:
  using ZavTopRibFac::ZavTopRibFac;

  bool IsIgnored() const { return _Ignored; }  // by the caller's wish
  void MarkIgnored() { _Ignored = true; }
  bool IsMicro() const { return _Micro; }  // so narrow that others of its group measure better
  void MarkMicro() { _Micro = true; }
  static ZavListPtrZavTopRmbFac SolidOnes(const ZavListPtrZavTopRmbFac& faces);  // those that are not
  // Null until set, each once; another group of faces around an axis may take the face over.
  ZavRmbFltB* GetFilletAnalysis() const { return _FilletAnalysis; }
  void SetFilletAnalysis(ZavRmbFltB* analysis);
  ZavRmbPpgA* GetAxisPropagation() const { return _AxisPropagation; }
  void SetAxisPropagation(ZavRmbPpgA* propagation) { _AxisPropagation = propagation; }
  ZavSpcRmbFac* GetTarget() const { return _Target; }
  void SetTarget(ZavSpcRmbFac* target);

  // Across the edges of a loop, or of all loops for 0; `over` gets the edge to each of them.
  ZavListPtrZavTopRmbFac GetNeighbours(int loop, ZavListPtrZavTopRmbEdg* over = nullptr) const;
  ZavListPtrZavTopRmbEdg GetEdges(int loop) const;

  // --- Geometry. A question about another kind of surface throws ------------------------------------------------
  bool IsCanonical() { return IsPlane() || IsCylinder() || IsCone() || IsSphere() || IsTorus(); }
  bool HasAxis() { return IsCylinder() || IsCone() || IsTorus(); }
  bool HasDirection();                 // all but spheres and free forms
  ZavMathDirection GetDirection();     // the normal of a plane, else the axis
  ZavMathPoint GetCentre();            // of a sphere or torus; else a point of the plane or axis
  ZavMathLine GetAxisLine();           // from a point beside the middle of the face
  double GetMajorRadius();             // of a torus
  double GetMinorRadius();             // of its tube
  double GetRoundRadius();             // of a cylinder or sphere, or of the tube of a torus
  bool GetFilletValue(double& value);  // the radius of the ribbon that it is a part of
  double GetAreaRatio();               // area by length of the outer border

  // --- Comparing ------------------------------------------------------------------------------------------------
  // Larger and simpler faces go first, then those near the middle of the solid.
  bool IsBefore(ZavTopRmbFac* other);
  // Both lie on one plane, cylinder, cone, sphere or torus, within a hundred resolutions and the angle tolerance.
  bool IsSameGeometry(ZavTopRmbFac* other);
  bool IsCoaxial(ZavTopRmbFac* other);

 private:
  struct Order {
    double weight, area, distance;
    ZavMathPoint at;
  };
  const Order& GetOrder();

  bool _Ignored = false, _Micro = false;
  ZavRmbFltB* _FilletAnalysis = nullptr;
  ZavRmbPpgA* _AxisPropagation = nullptr;
  ZavSpcRmbFac* _Target = nullptr;
  std::optional<Order> _Order;
};
