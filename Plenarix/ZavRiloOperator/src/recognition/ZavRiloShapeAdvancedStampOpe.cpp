/*
 * Builds a stamp body on a top body and then recognizes its fillets, drafts and canonic shapes as
 * manifolds. Unless that is switched off, the manifolds of each connected part are put into a
 * group of the advanced stamp layer, leaving out the flat foot. The public operator only creates
 * and configures the Impl, where the work is done. Parameters, group option and general inputs go
 * into a record, from which the loader makes an equal operator.
 */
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
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeInputs.h"
#include "ZavfynInputs.h"

const ZavString* ZavRiloShapeAdvancedStampOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloShapeAdvancedStamp;
}

// Whether a face is the flat end away from the top: there a stamp is open to the body that it is pasted on.
static bool IsFoot(const ZavFace* face, const ZavBody& stamp, const ZavMathDirection& up) {
  ZavMathVector outward;
  // The plane test comes first, so the normal is taken at one inner point only where it holds for
  // the whole face. For a unit normal, below -0.999 means within about 2.6 degrees of straight
  // down; an upright side gives 0 and is no foot.
  return face->GetSurface()->IsPlane() && stamp.GetOutwardNormal(face, face->GetInnerParam(), outward) &&
         outward.Dot(up) < -0.999;
}

namespace {

// What a record holds. Exchange serves writing and loading, so its order of calls is the layout.
struct Inputs {
  static constexpr short Newest = 2;
  ZavfynAdvancedStampInputSpecificData parameters;
  // Older records leave this false, and the loader then switches groups off. An Impl made directly
  // starts with true.
  bool declaresGroup = false;  // came with version 2
  ZavRiloShapeInputs others;
  void Exchange(ZavOperatorRecord& record) {
    bool hasParameters = true;
    record.Flag(hasParameters, "");
    // An operator cannot be rebuilt without its parameters, so a record that says they are missing
    // is rejected.
    if (!hasParameters) ZAV_THROW(InvalidInternalData);
    record.Any(parameters.direction);
    record.Double(parameters.draftAngle, "DraftAngle");
    record.Length(parameters.height, "Height");
    record.Length(parameters.filletRadius, "FilletRadius");
    if (record.Since(2)) record.Flag(declaresGroup, "");
    others.Exchange(record);
  }
};

class Impl : public ZavRiloShapeExtTopOperator {
 public:
  Impl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* top,
       const ZavfynAdvancedStampInputSpecificData& parameters)
      : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavBody{top}, configuration), _Parameters(parameters) {}
  // Has an effect only before the run, because Build reads the flag.
  void SetNoDRepCreation() { _DeclaresGroup = false; }

  const ZavString* GetOperatorId() const override { return ZavRiloShapeAdvancedStampOpe::GetDefaultOperatorId(); }
  ZavBody* GetResult() override { return _Stamp; }  // a body of its own, whatever becomes of the top
  int RunPersistentOperator() override {
    // Cleared first, so that an exception in Build does not leave the stamp of an earlier run as
    // the result.
    _Stamp = nullptr;
    _Stamp = Build();
    return _Stamp ? 0 : 1;
  }

  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(GetInputBody());
    ZavRiloShapeExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
  }
  // The general part is written by the base class first, then the inputs of this operator.
  void WriteInput(ZavMathStream& stream) override {
    ZavRiloShapeExtTopOperator::WriteInput(stream);
    ZavWriteInputs(stream, Inputs{_Parameters, _DeclaresGroup, ZavRiloShapeInputs(*this)});
  }
  void Dump(ZavHoxOutput& output) override;

 private:
  ZavBody* Build();

  const ZavfynAdvancedStampInputSpecificData _Parameters;
  bool _DeclaresGroup = true;
  ZavBody* _Stamp = nullptr;
};

// Returns null when the stamp cannot be built, which becomes return code 1. A missing builder or a
// failed recognition throws instead.
ZavBody* Impl::Build() {
  const auto builder = ZavCreateJexAdvancedStampOpe(GetFactory(), &GetTopData(), GetInputBodyWithCheck(), _Parameters);
  if (!builder) ZAV_THROW(InvalidInternalData);
  ZavBody* stamp = builder->Run() == 0 ? builder->GetResult() : nullptr;
  if (!stamp) return nullptr;
  ZavCellManifoldsManager manager(stamp, {});
  // A radius of 0 stands for a stamp without fillets, so there are none to recognize.
  if (_Parameters.filletRadius > 0) manager.AddAgent(ZavCreateFilletAdvancedRecognizer());
  auto drafts = std::make_unique<ZavDraftAdvancedRecognizer>();
  // Drafts are recognized against the direction in which the stamp was built.
  drafts->SetPullingDirection(_Parameters.direction);
  manager.AddAgent(std::move(drafts));
  manager.AddAgent(ZavCreateCanonicAdvancedRecognizer());
  // This has to come before the grouping, which asks the live body for the manifold of each face.
  if (manager.CreateImageManifolds() != S_OK) ZAV_THROW(InvalidInternalData);
  if (!_DeclaresGroup) return stamp;
  ZavLiveBody& live = *stamp->GetLiveBody();
  ZavListPtrZavFace faces;
  stamp->GetAllFaces(faces);
  for (const std::vector<int>& places : ZavBody::ConnectedSets(ZavListPtrZavCell(faces))) {  // a stamp for each top
    ZavListPtrZavCellManifold manifolds;
    // Places count from 0 and the list from 1, so place 0 is faces[1]. Faces may share a manifold,
    // hence AppendIfAbsent. For a block with 6 faces, one of them the foot, the manifolds of the
    // other 5 go into the group.
    for (const int place : places)
      if (ZavFace* face = faces[place + 1]; !IsFoot(face, *stamp, _Parameters.direction))
        manifolds.AppendIfAbsent(live.GetCellManifold(face));
    // One group for each connected set: two separate stamps in the body give two groups.
    live.AddGroup(std::make_shared<ZavCellManifoldGroup>(
        GetFactory(), 0, ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer(), manifolds));
  }
  return stamp;
}

void Impl::Dump(ZavHoxOutput& output) {
  const ZavfynAdvancedStampInputSpecificData& in = _Parameters;
  ZavRiloShapeExtTopOperator::Dump(output);
  ZavDumpBanner(output, 29, "#     LiveAdvancedStamp        ");
  output << "\nDirection : " << in.direction << "\nDraft angle : " << in.draftAngle << "\nHeight : " << in.height
         << "\nFillet radius : " << in.filletRadius
         << "\nAdvancedStamp DRep creation mode : " << (_DeclaresGroup ? "YES" : "NO") << "\n";
}

}  // namespace

// Call this before running; without an implementation it does nothing.
void ZavRiloShapeAdvancedStampOpe::SetNoDRepCreation() {
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->SetNoDRepCreation();
}

std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavCreateRiloShapeAdvancedStampOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top,
    const ZavfynAdvancedStampInputSpecificData& parameters) {
  // All three pointers are required; the comma expression calls ZavHoxnull() and yields null.
  if (!factory || !data || !top) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavRiloShapeAdvancedStampOpe>(
      factory, *data, std::make_unique<Impl>(factory, data->GetSoftwareConfiguration(), top, parameters));
}

std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavCreateRiloShapeAdvancedStampOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data, ZavBody* top,
                                                                                 double filletRadius, bool hasFillet,
                                                                                 const ZavMathDirection& direction,
                                                                                 double draftAngle, double height) {
  // The radius counts only with hasFillet: a radius of 3 with hasFillet false is passed on as 0,
  // and Build then looks for no fillets.
  return ZavCreateRiloShapeAdvancedStampOpe(factory, data, top,
                                            {direction, draftAngle, height, hasFillet ? filletRadius : 0});
}

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavLoadRiloShapeAdvancedStamp(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<ZavRiloShapeAdvancedStampOpe, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    auto op =
        ZavCreateRiloShapeAdvancedStampOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.parameters);
    // Creation gives null when an input is missing, so this must be tested before the options are
    // set.
    if (!op) return op;
    if (!inputs.declaresGroup) op->SetNoDRepCreation();
    // The general inputs are handed over last, to an operator that already has its own parameters
    // and option.
    inputs.others.GiveTo(*op);
    return op;
  });
}
ZAV_REPLAY_LOADER(RiloShapeAdvancedStamp)
