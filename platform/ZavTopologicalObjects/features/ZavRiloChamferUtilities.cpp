/*
 * Answers questions about chamfers from two sources. A known ZavBoneChamfer is read from its
 * recorded definition, over which the parameters of an edit are laid, so that its greatest
 * distance is that of the chamfer as edited. Bevels and end cones that need no feature are instead
 * recognised on the shape by the kernel, and the TopoDS faces found there are turned back into
 * faces of the body through its factory. Nothing is kept between calls.
 */
#include "ZavRiloChamferUtilities.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "BevelSurfaceKernel.h"
#include "ChamferFeaturesKernel.h"
#include "EndConesKernel.h"
#include "OrNoneKernel.h"
#include "TopologicalBasic.h"
#include "ZavBodyKernel.h"
#include "ZavJexSpecInfra.h"
#include "ZavRiloBoneUtilities.h"

void ZavRiloChamferUtilities::GetTargetChamferValues(const ZavBoneChamfer* bone, double& first, double& second,
                                                     int& type, bool& swapped, int numOperatorId,
                                                     const ZavJexSpecInfra* specInfra) {
  if (!bone) return;
  const ZavBoneChamfer::Definition& chamfer = bone->GetDefinition();
  first = chamfer.firstValue, second = chamfer.secondValue, type = chamfer.type, swapped = false;
  // A parameter replaces the recorded value when it holds a ZavManifoldValue; one that is absent
  // or of another kind leaves that value as it was.
  const auto edited = [&](int key, double& value) {
    const ZavManifoldParameter* parameter = specInfra ? specInfra->FindParameter(bone, key, numOperatorId) : nullptr;
    if (const auto* target = parameter ? parameter->GetAs<ZavManifoldValue>() : nullptr) value = target->GetValue();
  };
  edited(ZavManifoldParameter::ChamferFirst, first);
  edited(ZavManifoldParameter::ChamferSecond, second);
}

HRESULT ZavRiloChamferUtilities::GetChamferMaxDistance(const ZavBoneChamfer* bone, int numOperatorId,
                                                       const ZavJexSpecInfra* specInfra, double& distance) {
  if (!bone) return E_FAIL;
  double first = 0, second = 0;
  int type = 0;
  bool swapped = false;
  GetTargetChamferValues(bone, first, second, type, swapped, numOperatorId, specInfra);
  constexpr int LengthAndAngle = 2;
  // For this type the second value is an angle in degrees, not a length: 2 and 30 give a second
  // set-back of 2 * tan(30) = 1.15, so the distance stays 2, while 2 and 60 give 3.46.
  if (type == LengthAndAngle) second = first * std::tan(second * std::numbers::pi / 180);
  distance = std::max(first, second);
  return distance > 0 && std::isfinite(distance) ? S_OK : E_FAIL;
}

std::optional<ZavRiloChamferUtilities::Widths> ZavRiloChamferUtilities::GetWidths(const ZavFace& bevel,
                                                                                  const ZavFace& side,
                                                                                  const ZavFace& other) {
  const auto widths = OrNone([&] { return WidthsBetween(ZavFaceOf(bevel), ZavFaceOf(side), ZavFaceOf(other)); });
  return widths ? std::optional(Widths((*widths)[0], (*widths)[1])) : std::nullopt;
}

short ZavRiloChamferUtilities::GetChamferBoneConvexity(const ZavBoneChamfer* bone, const ZavBody* body) {
  if (!bone) return 0;
  // The recorded convexity wins, and without a body there is nothing to measure, so a recorded 0
  // is then returned as it stands. Otherwise the first track edge with a convexity other than 0
  // decides.
  if (bone->GetDefinition().convexity != 0 || !body) return bone->GetDefinition().convexity;
  ZavListPtrZavEdge tracks;
  ZavRiloBoneUtilities::GetBoneTracks(bone, tracks, tracks);
  for (const ZavEdge* edge : tracks)
    if (const short convexity = TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity()) return convexity;
  return 0;
}

std::vector<ZavRiloChamferUtilities::Likely> ZavRiloChamferUtilities::FindLikely(const ZavBody& body) {
  std::vector<Likely> found;
  for (const Bevel& bevel : FindLikelyChamfers(FaceGraph(ZavShapeOf(body))))
    for (const TopoDS_Face& face : bevel.faces)
      if (ZavCell* cell = ZavCellOf(*body.GetFactory(), face))
        found.push_back({cell->GetAsFace(), bevel.lengths[0],
                         bevel.lengths[0] * std::cos(bevel.angles[0]) + bevel.lengths[1] * std::cos(bevel.angles[1])});
  for (const TurnedCorners& corners : FindTurnedCorners(body))
    for (ZavFace* face : corners.faces) found.push_back({face, corners.length, corners.width});
  return found;
}

ZavListPtrZavFace ZavRiloChamferUtilities::GetSidesOfEvenBevel(const ZavBody& body, const ZavFace& face) {
  constexpr double Half = std::numbers::pi / 4, Off = 1e-3;
  const auto isEven = [&](const Bevel& strip) {
    return std::abs(strip.angles[0] - Half) < Off && std::abs(strip.angles[1] - Half) < Off;
  };
  ZavListPtrZavFace sides;
  // A strip that is not even contributes an empty list, so the result stays empty unless some
  // strip of the face has both angles within 0.001 radians of 45 degrees.
  for (const Bevel& strip : FindStripsOf(FaceGraph(ZavShapeOf(body)), ZavFaceOf(face)))
    for (const auto& support : strip.supports)
      for (const TopoDS_Face& side : isEven(strip) ? support : std::vector<TopoDS_Face>())
        if (ZavCell* cell = ZavCellOf(*body.GetFactory(), side)) sides.AppendIfAbsent(cell->GetAsFace());
  return sides;
}

std::vector<ZavRiloChamferUtilities::TurnedCorners> ZavRiloChamferUtilities::FindTurnedCorners(const ZavBody& body) {
  std::vector<TurnedCorners> found;
  for (const EndCone& cone : RecogniseEndCones(ZavShapeOf(body))) {
    TurnedCorners corners{};
    for (const TopoDS_Face& face : cone.faces) {
      if (ZavCell* cell = ZavCellOf(*body.GetFactory(), face)) corners.faces.Append(cell->GetAsFace());
      const BRepAdaptor_Surface surface(face);
      // V runs along the slant of a cone, so its range on the face is the slant length, and the
      // cosine of the half angle turns that into a height along the axis: 2 at 60 degrees gives 1.
      // Cone() throws for another kind of surface.
      corners.width = std::max(corners.width, surface.LastVParameter() - surface.FirstVParameter());
      corners.length = corners.width * std::abs(std::cos(surface.Cone().SemiAngle()));
    }
    found.push_back(std::move(corners));
  }
  return found;
}

HRESULT ZavRiloChamferUtilities::GetChamferBoneRelimitingCellManifolds(const ZavLiveBody* liveBody,
                                                                       const ZavBoneChamfer* bone,
                                                                       ZavListPtrZavCellManifold& relimiting) {
  if (!liveBody || !bone) return E_FAIL;
  ZavRiloBoneUtilities::GetRelimitingCellManifolds(liveBody, bone, relimiting);
  return S_OK;
}
