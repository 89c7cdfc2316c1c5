// Fillets and chamfers that are offset alone: they get other values.

#include <cmath>

#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleThicknessFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSingleManifoldEditor.h"
#include "ZavfynLiveContext.h"
#include "ZavfynManifoldEditorUtilities.h"

// By how much a value of a fillet or chamfer changes when its face is offset: an outer one gets smaller.
static double ChangeOf(const ZavManifoldParameter& parameter, double offset) {
  if (const ZavBoneFillet* fillet = parameter.GetDeclaration()->GetAsBoneFillet())
    return -fillet->GetDefinition().convexity * offset;
  const ZavBoneChamfer* chamfer = parameter.GetDeclaration()->GetAsBoneChamfer();
  if (!chamfer) return 0;
  constexpr int LengthAndAngle = 2;
  const double change = -chamfer->GetDefinition().convexity * offset;
  if (chamfer->GetDefinition().type != LengthAndAngle) return change;
  const bool isAngle = parameter.GetKey() == ZavManifoldParameter::ChamferSecond;
  return isAngle ? 0 : change / std::sin(chamfer->GetDefinition().secondValue * ZavDegreeToRadian);
}

// The ball in a corner has no value of its own: it goes with the fillets that meet there.
static ZavListPtrZavFace WithFilletsOfCorners(const ZavListPtrZavFace& faces, const ZavLiveBody& live) {
  ZavListPtrZavFace corners, beside, all = faces;
  for (ZavFace* face : faces)
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face); feature && feature->GetAsJointFillet())
      corners.Append(face);
  if (corners.IsEmpty()) return all;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(corners, live.GetBody(), beside);
  for (ZavFace* face : beside)
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face); feature && feature->GetAsBoneFillet())
      feature->GetFaces(all);
  all.RemoveDuplicates();
  return all;
}

ZavPersistentBody* ZavRiloShapeSingleThicknessFaceImpl::RunWithManifoldEditor(ZavPersistentBody* body) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto editor = ZavCreateSingleManifoldEditor(GetFactory(), &data, body, &GetLiveInfra());
  std::vector<ZavListPtrZavFace> offset;
  ZavListPtrZavFace all;
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i)
    all.AppendIfAbsent(offset.emplace_back(WithFilletsOfCorners(GetFacesToOffset(i), *GetLiveBodyHox())));
  ZavListPtrZavCellManifold manifolds;
  GetLiveBodyHox()->GetCellManifolds(ZavListPtrZavCell(all), manifolds);
  if (editor->GetImpl()->RetrieveManifoldUpdaters(manifolds, true) != S_OK) return nullptr;
  ZavListPtrZavManifoldParameter parameters;
  editor->GetImpl()->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* parameter : parameters) {
    auto* value = parameter->GetAs<ZavManifoldTypedValue<double>>();
    if (!value || !parameter->GetDeclaration() || !parameter->GetActive() ||
        parameter->GetKey() == ZavManifoldParameter::FilletLocalRatio ||
        parameter->GetKey() == ZavManifoldParameter::FilletLocalDistance)
      continue;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    for (size_t i = 0; i < offset.size(); ++i)
      if (const double change = ChangeOf(*parameter, _Offsets.GetInputValue(static_cast<int>(i) + 1));
          change != 0 && !faces.Intersection(offset[i]).IsEmpty())
        value->SetValue(value->GetInitialValue() + change);
  }
  ZavPersistentBody* result = nullptr;
  return GetLiveInfra().RunSameInfraOperator(editor.get(), result, GetPersistentContext()) == 0 ? result : nullptr;
}
