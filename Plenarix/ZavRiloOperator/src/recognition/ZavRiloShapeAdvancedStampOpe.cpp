#include "ZavRiloShapeAdvancedStampOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManager.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRecognizers.h"
#include "ZavfynInputs.h"

const ZavString* ZavRiloShapeAdvancedStampOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloShapeAdvancedStamp;
}

// The flat end away from the top: there the stamp is open to the body that it is pasted on.
static ZavFace* FindFoot(const ZavBody& stamp, const ZavMathDirection& up) {
  ZavListPtrZavFace faces;
  stamp.GetAllFaces(faces);
  for (ZavFace* face : faces) {
    ZavMathVector outward;
    if (face->GetSurface()->IsPlane() && stamp.GetOutwardNormal(face, face->GetInnerParam(), outward) &&
        outward.Dot(up) < -0.999)
      return face;
  }
  return nullptr;
}

ZavBody* ZavRiloShapeAdvancedStampOpe::Compute() {
  const auto builder = ZavCreateJexAdvancedStampOpe(GetFactory(), &GetTopData(), _Body, _Parameters);
  if (!builder) ZAV_THROW(InvalidInternalData);
  ZavBody* stamp = builder->Run() == 0 ? builder->GetResult() : nullptr;
  if (!stamp) return nullptr;
  ZavCellManifoldsManager manager(stamp, {});
  if (_Parameters.filletRadius > 0) manager.AddAgent(ZavCreateFilletAdvancedRecognizer());
  auto drafts = std::make_unique<ZavDraftAdvancedRecognizer>();
  drafts->SetPullingDirection(_Parameters.direction);
  manager.AddAgent(std::move(drafts));
  manager.AddAgent(ZavCreateCanonicAdvancedRecognizer());
  if (manager.CreateImageManifolds() != S_OK) ZAV_THROW(InvalidInternalData);
  if (!_DeclaresGroup) return stamp;
  ZavLiveBody& live = *stamp->GetLiveBody();
  ZavListPtrZavCellManifold manifolds;
  live.GetCellManifolds(2, manifolds);
  if (ZavFace* foot = FindFoot(*stamp, _Parameters.direction)) manifolds.Remove(live.GetCellManifold(foot));
  live.AddGroup(std::make_shared<ZavCellManifoldGroup>(
      GetFactory(), 0, ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer(), manifolds));
  return stamp;
}

std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavCreateRiloShapeAdvancedStampOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top,
    const ZavfynAdvancedStampInputSpecificData& parameters) {
  if (!factory || !data || !top) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavRiloShapeAdvancedStampOpe>(factory, data, top, parameters);
}

std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavCreateRiloShapeAdvancedStampOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top, double filletRadius, bool hasFillet,
    const ZavMathDirection& direction, double draftAngle, double height) {
  return ZavCreateRiloShapeAdvancedStampOpe(factory, data, top,
                                            {direction, draftAngle, height, hasFillet ? filletRadius : 0});
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

struct Inputs {
  static constexpr short Newest = 2;
  ZavfynAdvancedStampInputSpecificData parameters;
  bool declaresGroup = false;  // came with version 2
  void Exchange(ZavOperatorRecord& record) {
    record.Any(parameters.direction);
    record.Double(parameters.draftAngle, "DraftAngle");
    record.Length(parameters.height, "Height");
    record.Length(parameters.filletRadius, "FilletRadius");
    if (record.Since(2)) record.Flag(declaresGroup, "");
  }
};

}  // namespace

void ZavRiloShapeAdvancedStampOpe::WriteInput(ZavMathStream& stream) {
  ZavRecordedBodyOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Parameters, _DeclaresGroup});
}

void ZavRiloShapeAdvancedStampOpe::Dump(ZavHoxOutput& output) {
  ZavRecordedBodyOperator::Dump(output);
  ZavDumpBanner(output, 29, "#     LiveAdvancedStamp        ");
  output << "\nDirection : " << _Parameters.direction << "\nDraft angle : " << _Parameters.draftAngle
         << "\nHeight : " << _Parameters.height << "\nFillet radius : " << _Parameters.filletRadius
         << "\nAdvancedStamp DRep creation mode : " << (_DeclaresGroup ? "YES" : "NO") << "\n";
}

std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavLoadRiloShapeAdvancedStamp(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<ZavRiloShapeAdvancedStampOpe, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    auto op =
        ZavCreateRiloShapeAdvancedStampOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.parameters);
    if (op && !inputs.declaresGroup) op->SetNoDRepCreation();
    return op;
  });
}
ZAV_REPLAY_LOADER(RiloShapeAdvancedStamp)
