#include "ZavRiloExtrudeSpecialSingleOpe.h"

#include <algorithm>
#include <string>

#include "ZavBodyChecker.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavMoveChecker.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleCombineImpl.h"
#include "ZavTopSweepFaces.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynContext.h"
#include "ZavfynModifyFaceUtil.h"

namespace {

class SpecialSingleImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;
  const ZavString* GetOperatorId() const override {
    static const ZavString identifier("RiloSingleSpecialExtrude");
    return &identifier;
  }

  ZavMathTransformation move;
  ZavfynRevolPrismData filling;
  ZavPersistentBody* upTo = nullptr;

 protected:
  int RunAllPassZavRiloShapeOperator() override;
  std::string FindFaultOfResult(const ZavBody& result) const override {
    if (!result.IsVolumic() || !(result.GetVolume() > 0)) return "The change leaves no solid.";
    return ZavMoveChecker(*GetInputBody(), result).FindFault();
  }

 private:
  ZavPersistentBody* Sweep(ZavPersistentBody* body, const ZavfynRevolPrismData& how, const ZavBody* skin = nullptr);
};

// Those of its own faces that are selected; itself without any. What it shares with the skin is the skin's to sweep.
ZavPersistentBody* SpecialSingleImpl::Sweep(ZavPersistentBody* body, const ZavfynRevolPrismData& how,
                                            const ZavBody* skin) {
  ZavListPtrZavFace faces;
  for (ZavFace* face : GetInputFacesToModify())
    if (body->GetBody()->Contains(face) && !(skin && skin->Contains(face))) faces.Append(face);
  if (faces.IsEmpty()) return body;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto sweep = ZavCreateTopSweepFaces(GetFactory(), &data, body->GetBody(), faces, move, how);
  if (upTo) sweep->SetLimit(upTo->GetBody());
  ZavPersistentBody* swept =
      GetPersistentCellInfra()->RunTopOperatorRethrowingError(sweep.get(), {body}, GetPersistentContext());
  if (!swept) ZAV_THROW(InternalOperator);
  return swept;
}

// Faces on the border of a volume whose way begins in its material cut it, even if they come out on the other side.
static bool BeginsInMaterial(const ZavBody& skin, const ZavBody& swept, const ZavBody& volume, double resolution) {
  ZavListPtrZavFace faces;
  skin.GetAllFaces(faces);
  const auto begins = [&](const ZavFace* face) {
    const ZavMathPoint start = face->GetInnerPoint();
    ZavMathVector normal;
    if (volume.Locate(start) != 0 || !face->EvalNormal(face->GetInnerParam(), normal)) return false;
    const ZavMathVector step = normal * (10 * resolution);
    const ZavMathPoint ahead = swept.Locate(start + step) < 0 ? start + step : start - step;
    return swept.Locate(ahead) < 0 && volume.Locate(ahead) < 0;
  };
  return !faces.IsEmpty() && std::all_of(faces.begin(), faces.end(), begins);
}

int SpecialSingleImpl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody *volume = GetInputPersistentBody(1), *skin = GetInputPersistentBody(2);
  if (!volume || !skin) ZAV_THROW(InvalidInternalData);
  ZavfynRevolPrismData solid = filling;
  solid.requireVolumicResult = true, solid.keepDanglingFaces = false;
  ZavPersistentBody* added = Sweep(skin, solid);
  // A round face that moves across itself passes over the same places twice.
  if (added != skin && (!(added->GetBody()->GetVolume() > 0) || !ZavBodyChecker::IsValid(added->GetBody()))) {
    ZavHoxInputError error("TopOpIntBadTopology");
    error.AddParameter("the way of the faces makes no sound body");
    GetPersistentCellInfra()->SetLastError(error.Clone(), ZavListPtrZavCell(GetInputFacesToModify()));
    ZAV_THROW(InternalOperator);
  }
  ZavPersistentBody* result = Sweep(volume, filling, skin->GetBody());
  if (added != skin) {
    const bool goesIn =
        BeginsInMaterial(*skin->GetBody(), *added->GetBody(), *result->GetBody(), GetFactory()->GetResolution()) ||
        ZavfynBodyClashUtil::RelimitByVolume(added->GetBody(), result->GetBody(), GetPersistentContext());
    const ZavBody &before = *result->GetBody(), &tool = *added->GetBody();
    result = goesIn ? ZavfynModifyFaceUtil::CallNewBooleanDiff(result, added, GetPersistentContext())
                    : ZavfynModifyFaceUtil::CallNewBooleanUnion(result, added, GetPersistentContext());
    if (result &&
        !(goesIn ? MayBeDifference(before, tool, *result->GetBody()) : MayBeUnion(before, tool, *result->GetBody())))
      result = nullptr;
  }
  if ((!result || result->GetBody()->GetNbDomains() == 0) && !GetPersistentCellInfra()->GetLastError()) {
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
  auto* implementation = static_cast<SpecialSingleImpl*>(RequireExtensible());
  if (implementation) implementation->move = move, implementation->filling = filling, implementation->upTo = upTo;
}

std::unique_ptr<ZavRiloExtrudeSpecialSingleOpe> ZavCreateRiloExtrudeSpecialSingleOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* volume, ZavPersistentBody* skin,
    const ZavListPtrZavFace& faces, ZavRiloInfra& infra) {
  if (faces.IsEmpty()) return nullptr;
  if (!factory || !data || !volume || !skin) ZAV_THROW(InvalidInternalData);
  auto implementation = std::make_unique<SpecialSingleImpl>(factory, ZavListPtrZavPersistentBody{volume, skin},
                                                            data->GetSoftwareConfiguration(), infra);
  implementation->SetInputFacesToModify(faces);
  return std::make_unique<ZavRiloExtrudeSpecialSingleOpe>(factory, *data, std::move(implementation));
}
