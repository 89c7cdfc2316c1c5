#pragma once
#include <optional>

#include "ZavListPtrTypes.h"
#include "ZavRfoObj.h"

// Faces of the body that belong together and change the order in which the fillets around them were built.
class ZavRfoFeature : public ZavRfoObj {
 public:
  using ZavRfoObj::ZavRfoObj;

  bool IsRecognised() const { return _Recognised; }  // once its faces are known
  bool Contains(const ZavTopRfoFac* face) const { return _Faces.Contains(face); }
  const ZavListPtrZavTopRfoFac& GetFaces() const { return _Faces; }
  bool TouchesRibbon(const ZavRfoRibbon* ribbon) const;
  bool TouchesBoneSupports(const ZavRfoBone* bone) const;

 protected:
  ZavListPtrZavTopRfoFac _Faces;
  bool _Recognised = false;
};
