/*
 * Moves selected faces of a volume and of separate skins, and makes one body of what they pass
 * over. The volume's own faces are swept first; then each skin is swept into a solid that is
 * subtracted from the result so far or united with it, so every step builds on the one before.
 * SetMove has to be called before the run, as it supplies the movement, the filling and the
 * optional limit. Failures are explained through the last error of the infra.
 */
#include "ZavRiloExtrudeSpecialSingleOpe.h"

#include <algorithm>
#include <string>

#include "ZavBodyChecker.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleCombineImpl.h"
#include "ZavTopSweepFaces.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynContext.h"
#include "ZavfynModifyFaceUtil.h"

namespace {

// Its first input body is the volume and the others are the skins, an order that the creation
// function sets up and the run relies on.
class SpecialSingleImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;
  const ZavString* GetOperatorId() const override {
    static const ZavString identifier("RiloSingleSpecialExtrude");
    return &identifier;
  }

  ZavMathTransformation move;
  ZavfynRevolPrismData filling;
  // Limits the sweeps if it is set; null means that the movement alone decides how far they go.
  ZavPersistentBody* upTo = nullptr;

 protected:
  int RunAllPassZavRiloShapeOperator() override;
  Expectation GetExpectation() const override { return {.mayCut = true, .mayJoin = true, .mayPart = true}; }

 private:
  using Bodies = ZavListPtrZavPersistentBody;
  ZavPersistentBody* Sweep(ZavPersistentBody* body, const ZavfynRevolPrismData& how, const Bodies& skins = {});
  ZavPersistentBody* Combine(ZavPersistentBody* volume, ZavPersistentBody* skin);
};

// Those of its own faces that are selected; itself without any. What it shares with the skins is theirs to sweep.
ZavPersistentBody* SpecialSingleImpl::Sweep(ZavPersistentBody* body, const ZavfynRevolPrismData& how,
                                            const Bodies& skins) {
  // With the default empty `skins` nothing is excluded, which is how Combine sweeps the skin
  // itself.
  const auto isOfSkin = [&](const ZavFace* face) {
    return std::ranges::any_of(skins, [&](const ZavPersistentBody* skin) { return skin->GetBody()->Contains(face); });
  };
  ZavListPtrZavFace faces;
  for (ZavFace* face : GetInputFacesToModify())
    if (body->GetBody()->Contains(face) && !isOfSkin(face)) faces.Append(face);
  // Getting the same pointer back tells the caller that nothing was swept; Combine tests for
  // exactly that.
  if (faces.IsEmpty()) return body;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto sweep = ZavCreateTopSweepFaces(GetFactory(), &data, body->GetBody(), faces, move, how);
  if (upTo) sweep->SetLimit(upTo->GetBody());
  ZavPersistentBody* swept =
      GetPersistentCellInfra()->RunTopOperatorRethrowingError(sweep.get(), {body}, GetPersistentContext());
  // A missing result throws, so callers don't have to test for null.
  if (!swept) ZAV_THROW(InternalOperator);
  return swept;
}

// Faces on the border of a volume whose way begins in its material cut it, even if they come out on the other side.
static bool BeginsInMaterial(const ZavBody& skin, const ZavBody& swept, const ZavBody& volume, double resolution) {
  ZavListPtrZavFace faces;
  skin.GetAllFaces(faces);
  // A face qualifies if an inner point lies on the border of the volume and a small step from
  // there is strictly inside both the swept body and the volume. Locate gives 0 on the border and
  // a negative value inside.
  const auto begins = [&](const ZavFace* face) {
    const ZavMathPoint start = face->GetInnerPoint();
    ZavMathVector normal;
    if (volume.Locate(start) != 0 || !face->EvalNormal(face->GetInnerParam(), normal)) return false;
    // Ten times the resolution gets clear of the border zone: with 0.001 the step is 0.01.
    const ZavMathVector step = normal * (10 * resolution);
    // The normal may point against the movement, so the opposite side is taken when the first
    // isn't inside the swept body.
    const ZavMathPoint ahead = swept.Locate(start + step) < 0 ? start + step : start - step;
    return swept.Locate(ahead) < 0 && volume.Locate(ahead) < 0;
  };
  // all_of is true for an empty list, so a skin without faces has to be ruled out separately.
  return !faces.IsEmpty() && std::all_of(faces.begin(), faces.end(), begins);
}

// The volume with what the faces of a skin pass over, or without it; null when that gives nothing sound.
ZavPersistentBody* SpecialSingleImpl::Combine(ZavPersistentBody* volume, ZavPersistentBody* skin) {
  ZavfynRevolPrismData solid = filling;
  // The tool must be a closed solid for the Boolean operation, whatever the caller asked for. Only
  // this copy is changed; the volume's own faces are swept with `filling` as given.
  solid.requireVolumicResult = true, solid.keepDanglingFaces = false;
  ZavPersistentBody* added = Sweep(skin, solid);
  // None of the selected faces lies on this skin, so it leaves the volume as it was.
  if (added == skin) return volume;
  // A round face that moves across itself passes over the same places twice.
  if (!(added->GetBody()->GetVolume() > 0) || !ZavBodyChecker::IsValid(added->GetBody())) {
    // Also reached when the volume is zero, negative or not a number. The error is stored with the
    // selected faces before the throw, which itself carries no explanation.
    ZavHoxInputError error("TopOpIntBadTopology");
    error.AddParameter("the way of the faces makes no sound body");
    GetPersistentCellInfra()->SetLastError(error.Clone(), ZavListPtrZavCell(GetInputFacesToModify()));
    ZAV_THROW(InternalOperator);
  }
  const ZavBody &before = *volume->GetBody(), &tool = *added->GetBody();
  // The clash test is asked only if the faces don't all begin in the material. Either answer leads
  // to a subtraction; otherwise the way is added.
  const bool goesIn = BeginsInMaterial(*skin->GetBody(), tool, before, GetFactory()->GetResolution()) ||
                      ZavfynBodyClashUtil::RelimitByVolume(added->GetBody(), volume->GetBody(), GetPersistentContext());
  ZavPersistentBody* result = goesIn ? ZavfynModifyFaceUtil::CallNewBooleanDiff(volume, added, GetPersistentContext())
                                     : ZavfynModifyFaceUtil::CallNewBooleanUnion(volume, added, GetPersistentContext());
  if (!result) return nullptr;
  const Expectation::Volume expected = goesIn ? VolumeOfDifference(before, tool) : VolumeOfUnion(before, tool);
  // A Boolean operation can return a body and still be wrong, so its volume is compared with what
  // the two bodies lead to expect. A mismatch counts as no result.
  return expected.Holds(*result->GetBody()) ? result : nullptr;
}

int SpecialSingleImpl::RunAllPassZavRiloShapeOperator() {
  // A copy of the input bodies, from which the volume is taken out so that just the skins remain.
  Bodies skins = GetInputPersistentBodies();
  ZavPersistentBody* result = GetInputPersistentBody(1);
  skins.Remove(result);
  if (!result || skins.IsEmpty()) ZAV_THROW(InvalidInternalData);
  // Passing the skins keeps a face that the volume shares with one of them from being swept twice.
  result = Sweep(result, filling, skins);
  for (ZavPersistentBody* skin : skins)
    if (result) result = Combine(result, skin);
  if ((!result || result->GetBody()->GetNbDomains() == 0) && !GetPersistentCellInfra()->GetLastError()) {
    // Written only when no error is stored yet, so a more precise earlier one isn't replaced. In
    // that case nothing is thrown here, and a null result shows in the return value 1.
    ZavHoxInputError error("TopOpIntBadTopology");
    error.AddParameter("nothing would be left of the solid that is sound");
    GetPersistentCellInfra()->SetLastError(error.Clone(), ZavListPtrZavCell(GetInputFacesToModify()));
    ZAV_THROW(InternalOperator);
  }
  SetResultBeforeRedoFeature(result);
  return result ? 0 : 1;
}

}  // namespace

ZavHoxVirtualMetaClass& ZavRiloExtrudeSpecialSingleOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloExtrudeSpecialSingleOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

void ZavRiloExtrudeSpecialSingleOpe::SetMove(const ZavMathTransformation& move, const ZavfynRevolPrismData& filling,
                                             ZavPersistentBody* upTo) {
  // Relies on the implementation being the one from the creation function below. `move` and
  // `filling` are copied, but `upTo` is kept as a pointer and must last until the run.
  auto* implementation = static_cast<SpecialSingleImpl*>(RequireExtensible());
  if (implementation) implementation->move = move, implementation->filling = filling, implementation->upTo = upTo;
}

std::unique_ptr<ZavRiloExtrudeSpecialSingleOpe> ZavCreateRiloExtrudeSpecialSingleOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* volume, const ZavListPtrZavPersistentBody& skins,
    const ZavListPtrZavFace& faces, ZavRiloInfra& infra) {
  // Having no faces to move is not an error and gives null, even before the other arguments are
  // checked. Missing objects or a null among the skins throw.
  if (faces.IsEmpty()) return nullptr;
  if (!factory || !data || !volume || skins.IsEmpty() || skins.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  // The volume has to come first, because the run takes input body 1 for it.
  ZavListPtrZavPersistentBody bodies{volume};
  bodies.Append(skins);
  auto implementation = std::make_unique<SpecialSingleImpl>(factory, bodies, data->GetSoftwareConfiguration(), infra);
  implementation->SetInputFacesToModify(faces);
  return std::make_unique<ZavRiloExtrudeSpecialSingleOpe>(factory, *data, std::move(implementation));
}
