#pragma once
#include <limits>
#include <memory>
#include <unordered_map>

#include "ZavBody.h"

// Finds the faces on the other side of the walls that some faces of a solid belong to: what lies behind them, through
// the material.
//
//   const auto selector = ZavCreateWallFacesSelector(body, outside);
//   selector->SetMaxThickness(3);
//   if (selector->Run() == 0) selector->GetFacesOnOtherWallSide(inside);
class ZavWallFacesSelector {
 public:
  ZavWallFacesSelector(const ZavBody& body, const ZavListPtrZavFace& faces) : _Body(body), _Faces(faces) {}

  void SetMaxThickness(double thickness) { _MaxThickness = thickness; }  // any unless set
  int Run();                                                             // 0 on success

  void GetFacesOnOtherWallSide(ZavListPtrZavFace& faces) const;
  ZavFace* GetFaceOnOtherWallSide(const ZavFace* face) const;  // behind the middle of this one; null without wall

 private:
  const ZavBody& _Body;
  ZavListPtrZavFace _Faces;
  double _MaxThickness = std::numeric_limits<double>::infinity();
  std::unordered_map<const ZavFace*, ZavFace*> _Opposite;
};

// Null without body or faces.
inline std::unique_ptr<ZavWallFacesSelector> ZavCreateWallFacesSelector(const ZavBody* body,
                                                                        const ZavListPtrZavFace& faces) {
  return body && !faces.IsEmpty() ? std::make_unique<ZavWallFacesSelector>(*body, faces) : nullptr;
}
