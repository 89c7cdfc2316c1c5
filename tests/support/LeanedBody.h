#pragma once
#include "Solids.h"
#include "ZavIPJexDynAdvancedDraft.h"
#include "ZavMathConstants.h"

// Faces of a solid leaned against the vertical, about the flat face at `neutral`; the solid gets narrower upwards.
inline ZavBody* Leaned(Scene& scene, ZavBody* body, const std::vector<ZavMathPoint>& sides, const ZavMathPoint& neutral,
                       double degrees) {
  const ZavTopData data(&scene.configuration);
  const auto op = ZavPJexCreateDynAdvancedDraft(&scene.factory, &data, body);
  ZavMathPlane plane;
  FaceAt(body, neutral)->GetSurface()->GetPlane(plane);
  ZavDynDraftDomain domain{{0, 0, 1}, {}, nullptr, plane};
  for (const ZavMathPoint& side : sides) domain.ribbon.angle.faces.Append(FaceAt(body, side));
  domain.ribbon.angle.angle = degrees * ZavDegreeToRadian;
  op->Append(domain);
  return op->Run() == 0 ? op->GetResult() : nullptr;
}
