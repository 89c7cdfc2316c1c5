#pragma once
#include <optional>

#include "ZavListPtrTypes.h"
#include "ZavRfoLists.h"
#include "ZavRibObj.h"

// Faces of the body that belong together and change the order in which the fillets around them were built. It grows
// from a first face over those neighbours that fit, and is closed then; or it gets all its faces at once.
class ZavRfoFeature : public ZavRibFeature {
 public:
  using ZavRibFeature::ZavRibFeature;

  virtual void SetFirstFace(ZavTopRfoFac* face);  // once
  void Grow();                                    // once
  bool IsRecognised() const override;             // once it is closed

  ZavTopRfoFac* GetFirstFace() const { return _Faces.IsEmpty() ? nullptr : _Faces[1]; }
  bool Contains(const ZavTopRfoFac* face) const override { return _Faces.Contains(face); }
  const ZavListPtrZavTopRfoFac& GetFaces() const { return _Faces; }
  bool TouchesRibbon(const ZavRfoRibbon* ribbon) const;
  bool TouchesBoneSupports(const ZavRfoBone* bone) const;

 protected:
  virtual void Start();
  virtual void Close() { _Closed = true; }
  virtual bool AcceptNeighbour(ZavTopRfoFac* /*face*/, ZavTopRfoFac* /*neighbour*/) { return false; }
  virtual bool ComputeStatus() const { return true; }  // of the closed feature

  ZavListPtrZavTopRfoFac _Faces, _RejectedFaces;
  mutable std::optional<bool> _Recognised;

 private:
  bool _Started = false, _Closed = false;
};
