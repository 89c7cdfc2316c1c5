#pragma once
#include "ZavMathDirection.h"
#include "ZavMathLine.h"
#include "ZavRfoFeature.h"

// A conical or drafted boss with one flat cap, surrounded by nothing but fillets.
class ZavRfoBoss : public ZavRfoFeature {
 public:
  explicit ZavRfoBoss(ZavRibContainer* container) : ZavRfoFeature(container, Boss) {}
  ZavRfoBoss* CastToBoss() override { return this; }

  void SetFirstFace(ZavTopRfoFac* cone) override;  // it grows over all faces that lean like this one
  void AddBundle(ZavRfoBFil* bundle);
  void Propagate();  // grows the bundles around it, or takes them out when it is no boss

  ZavTopRfoFac* GetCap() const { return _Cap; }
  bool IsFilletFace(const ZavTopRfoFac* face) const { return _FilletFaces.Contains(face); }
  bool HasFilletFaceOn(const ZavRfoRibbon* ribbon) const;
  const ZavMathLine& GetAxisLine();  // upwards; starts at the cap

  // Corners at which stiffeners cross the ring around it.
  const ZavListPtrZavRfoJoin& GetCrossJoints();
  int ComputeCrossCount() { return GetCrossJoints().Size(); }

 protected:
  void Start() override;
  void Close() override;
  bool AcceptNeighbour(ZavTopRfoFac* face, ZavTopRfoFac* neighbour) override;
  bool ComputeStatus() const override;

 private:
  bool IsRound(ZavTopRfoFac* face) const;  // of the rim: rolls along the axis or around it
  int CountAlignedManifolds(const ZavListPtrZavFace& faces);

  ZavTopRfoFac* _Cap = nullptr;
  ZavListPtrZavTopRfoFac _FilletFaces;
  ZavListPtrZavRfoBFil _BFils;
  ZavMathDirection _Axis;
  double _ConeAngle = 0;
  std::optional<ZavMathLine> _AxisLine;
  std::optional<ZavListPtrZavRfoJoin> _CrossJoints;
};
