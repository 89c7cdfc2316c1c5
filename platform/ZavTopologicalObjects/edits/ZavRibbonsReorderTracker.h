#pragma once
#include <vector>

#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavSoftwareConfiguration;

// The order in which the ribbons of one run were really built, for whoever declares them afterwards.
class ZavRibbonsReorderTracker : public ZavHoxVirtual {
 public:
  explicit ZavRibbonsReorderTracker(ZavSoftwareConfiguration* configuration, bool active = true)
      : _Configuration(configuration), _Active(active) {}

  ZavSoftwareConfiguration* GetConfiguration() const { return _Configuration; }
  // Faces are tracked too, not ribbons alone.
  void ActivateFilletFaceSpec() { _FaceSpec = true; }
  bool IsFilletFaceSpecActive() const { return _FaceSpec; }

  // In building order: the faces of one ribbon after the other.
  void AppendRibbon(const ZavListPtrZavFace& faces) {
    if (_Active) _Ribbons.push_back(faces);
  }
  const std::vector<ZavListPtrZavFace>& GetRibbons() const { return _Ribbons; }

 private:
  ZavSoftwareConfiguration* _Configuration;
  bool _Active, _FaceSpec = false;
  std::vector<ZavListPtrZavFace> _Ribbons;
};
