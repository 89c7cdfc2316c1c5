#pragma once
#include <memory>
#include <optional>

#include "ZavBody.h"
#include "ZavMathDirection.h"

class ZavSoftwareConfiguration;

// Tells whether faces could be extruded together, and along what. A single flat face is taken along one of its straight
// edges.
//
//   const auto recogniser = ExtrusionRecogniser::CreateExtrusionRecogniser(body, shell, faces, configuration);
//   if (recogniser && recogniser->Run() == 0 && recogniser->IsExtrusion()) use(recogniser->GetExtrusionDirection());
class ExtrusionRecogniser {
 public:
  // Null without faces, and when one of them is not of the body.
  static std::unique_ptr<ExtrusionRecogniser> CreateExtrusionRecogniser(const ZavBody* body, const ZavShell* shell,
                                                                        const ZavListPtrZavFace& faces,
                                                                        const ZavSoftwareConfiguration* configuration);
  int Run();
  bool IsExtrusion() const { return _Direction.has_value(); }
  const ZavMathDirection& GetExtrusionDirection() const { return *_Direction; }  // only of an extrusion

 private:
  explicit ExtrusionRecogniser(const ZavListPtrZavFace& faces) : _Faces(faces) {}

  ZavListPtrZavFace _Faces;
  std::optional<ZavMathDirection> _Direction;
};
