#pragma once
#include "ZavMathDirection.h"
#include "ZavMathLine.h"
#include "ZavRfoFeature.h"

// A conical or drafted boss with one flat cap, surrounded by nothing but fillets.
class ZavRfoBoss : public ZavRfoFeature {
 public:
  explicit ZavRfoBoss(ZavRfoContainer* container) : ZavRfoFeature(container, Boss) {}
  ZavRfoBoss* CastToBoss() override { return this; }

  void Grow(ZavTopRfoFac* cone);  // from its cone over all faces that lean like it; once
  void AddBundle(ZavRfoBFil* bundle);
  void Propagate();  // grows the bundles around it, or takes them out when it is no boss

  ZavTopRfoFac* GetFirstFace() const { return _Faces[1]; }
  ZavTopRfoFac* GetCap() const { return _Cap; }
  bool IsFilletFace(const ZavTopRfoFac* face) const { return _FilletFaces.Contains(face); }
  bool HasFilletFaceOn(const ZavRfoRibbon* ribbon) const;
  const ZavMathLine& GetAxisLine();  // upwards; starts at the cap

  // Corners at which stiffeners cross the ring around it.
  const ZavListPtrZavRfoJoin& GetCrossJoints();

 private:
  bool AcceptNeighbour(ZavTopRfoFac* face);
  bool IsRound(ZavTopRfoFac* face) const;  // of the rim: rolls along the axis or around it
  int CountAlignedDrafts(const ZavListPtrZavFace& faces);

  ZavTopRfoFac* _Cap = nullptr;
  ZavListPtrZavTopRfoFac _FilletFaces;
  ZavListPtrZavRfoBFil _BFils;
  ZavMathDirection _Axis;
  double _ConeAngle = 0;
  std::optional<ZavMathLine> _AxisLine;
  std::optional<ZavListPtrZavRfoJoin> _CrossJoints;
};
