#include "ZavfynDraftContext.h"

#include <algorithm>
#include <array>

#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"

using Context = ZavfynDraftContext;
using Input = ZavfynDraftInputData;

// --- One input --------------------------------------------------------------------------------------------------

Input::ZavfynDraftInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given)
    : ZavfynStreamableAlgoElt(context, chain, false), _Data(given) {
  FollowCells();
}

void Input::TakeOver(const Data& given) {
  _Data = given;
  _Modified = true;
  FollowCells();
}

void Input::FollowCells() {
  _PropagatedFaces.RemoveAll();
  _PersistentFaces.RemoveAll(), _PersistentNeutralFaces.RemoveAll(), _PersistentLimitingFaces.RemoveAll();
  _PersistentNeutralWire.RemoveAll();
  if (ZavPersistentBody* body = GetPersistentContext()->GetInputPersistentBody()) {
    ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
    infra.GetListOfPersistentFacesInContainer(_Data.faces, body, _PersistentFaces);
    infra.GetListOfPersistentFacesInContainer(_Data.neutralFaces, body, _PersistentNeutralFaces);
    infra.GetListOfPersistentFacesInContainer(_Data.limitingFaces, body, _PersistentLimitingFaces);
    infra.GetListOfPersistentEdgesInContainer(_Data.neutralWire, body, _PersistentNeutralWire);
  }
  if (!_Data.neutralFaces.IsEmpty()) PropagateFacesToDraft();
}

// Who names a neutral face alone means the sides that stand around it, without what rounds or bevels their feet.
void Input::PropagateFacesToDraft() {
  if (!_Data.faces.Difference(_Data.neutralFaces).IsEmpty()) return;
  const ZavBody* body = GetPersistentContext()->GetInputBody();
  if (!body) return ZavHoxnull();
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetConnectedFaces(_Data.neutralFaces, body, around);
  const ZavLiveBody* live = body->GetLiveBody();
  for (ZavFace* face : around) {
    const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(face) : nullptr;
    if (!feature || !feature->IsContextual()) _PropagatedFaces.AppendIfAbsent(face);
  }
  _PropagatedFaces.Remove(_Data.neutralFaces);
}

void Input::SetPullingDirectionAndAngle(const ZavMathDirection& direction, double angle,
                                        const ZavListPtrZavFace* neutralFaces, const ZavListPtrZavEdge* neutralWire,
                                        bool option) {
  if (neutralFaces && neutralWire) return;
  if (neutralFaces && !neutralFaces->IsEmpty()) _Data.neutralFaces = *neutralFaces, _Data.neutralWire.RemoveAll();
  if (neutralWire && !neutralWire->IsEmpty()) _Data.neutralWire = *neutralWire, _Data.neutralFaces.RemoveAll();
  _Data.pullingDirection = direction, _Data.angle = angle, _Data.option = option;
  _Modified = true;
}

void Input::GetFacesToDraft(ZavListPtrZavFace& faces) const {
  faces = _PropagatedFaces.Size() > _Data.faces.Size() ? _PropagatedFaces : _Data.faces;
}

int Input::GetNeutralFaceCells(ZavListPtrZavCell& cells) const {
  if (_Data.neutralFaces.IsEmpty()) return 1;
  cells = _Data.neutralFaces;
  return 0;
}

int Input::GetNeutralWireCells(ZavListPtrZavCell& cells) const {
  if (_Data.neutralWire.IsEmpty()) return 1;
  cells = _Data.neutralWire;
  return 0;
}

void Input::ComputeNeutralFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const {
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_PersistentNeutralFaces, body, faces);
  if (!faces.IsEmpty()) return;
  for (ZavFace* face : _Data.neutralFaces)
    if (body->Contains(face)) faces.Append(face);
}

// The plane across the pulling direction in which edges lie.
static std::optional<ZavMathPlane> LevelOf(const ZavListPtrZavEdge& edges, const ZavMathDirection& pulling,
                                           double resolution) {
  const ZavMathPlane level(edges[1]->GetMiddlePoint(), pulling);
  const bool isLevel = std::ranges::all_of(edges, [&](const ZavEdge* edge) {
    return std::ranges::all_of(
        std::array{edge->GetStartVertex()->GetPoint(), edge->GetMiddlePoint(), edge->GetEndVertex()->GetPoint()},
        [&](const ZavMathPoint& point) { return level.DistanceTo(point) < resolution; });
  });
  return isLevel ? std::optional(level) : std::nullopt;
}

std::unique_ptr<ZavDynDraftDomain> Input::CreateDynDraftDescription(ZavPersistentBody* body,
                                                                    const ZavListPtrZavPersistentFace* given) const {
  if (!body) return nullptr;
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  if (!infra) ZAV_THROW(InvalidInternalData);
  auto domain = std::make_unique<ZavDynDraftDomain>();
  domain->pullingDirection = _Data.pullingDirection;
  domain->ribbon = {{{}, _Data.angle}, nullptr, _Data.option};
  infra->GetListOfPersistentFacesRepresentation(given ? *given : _PersistentFaces, body, domain->ribbon.angle.faces);
  infra->GetListOfPersistentFacesRepresentation(_PersistentLimitingFaces, body, domain->limitingFaces);

  const auto extract = [&](const ZavListPtrZavCell& cells) {
    const ZavPersistentBody* neutral = cells.IsEmpty() ? nullptr : infra->CreateExtractPersistentBody(body, cells);
    return neutral ? neutral->GetBody() : nullptr;
  };
  if (!_Data.neutralFaces.IsEmpty()) {
    ZavListPtrZavFace faces;
    ComputeNeutralFaces(body, faces);
    domain->neutralBody = extract(faces);
  } else if (!_Data.neutralWire.IsEmpty()) {
    ZavListPtrZavEdge edges;
    infra->GetListOfPersistentEdgesRepresentation(_PersistentNeutralWire, body, edges);
    domain->neutralBody = domain->ribbon.wire = extract(edges);
    if (edges.IsEmpty())  // borders of rounds that came off: the walls turn where these began
      domain->neutralPlane = LevelOf(_Data.neutralWire, _Data.pullingDirection, infra->GetFactory()->GetResolution());
  } else {
    domain->neutralPlane = _Data.neutralPlane;
  }
  return domain->neutralBody || domain->neutralPlane ? std::move(domain) : nullptr;
}

short Input::Data::Exchange(ZavOperatorRecord& record) {
  const short version = record.Version(1);
  record.Objects(faces);
  record.Any(pullingDirection, "PullDir");
  record.Double(angle, "Angle");
  record.Objects(neutralFaces);
  record.Objects(neutralWire);
  int hasPlane = neutralPlane.has_value();
  record.Short(hasPlane, "");
  if (hasPlane) record.Plane(neutralPlane ? *neutralPlane : neutralPlane.emplace());
  record.Flag(option, "");
  if (record.IsReading() && !HasNeutral()) ZAV_THROW(InvalidInternalData);
  return version;
}

void Input::WriteInputData(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  Data(_Data).Exchange(record);
}

static void CheckVersion(short version) {
  if (version != 0 && version != 1) ZAV_THROW(InvalidInternalData);
}

void Input::ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) {
  ZavOperatorRecord record(stream, factory, scale);
  CheckVersion(_Data.Exchange(record));
}

void Input::AppendTo(ZavPersistentOperator& op) const {
  auto* receiver = ZavGetReceiver<Context::Receiver>(op);
  if (!receiver) ZAV_THROW(InvalidInternalData);
  receiver->AppendInputDomain(_Data);
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynStreamableAlgoElt::DumpObj(output, level, mode);
  output << "  _Angle  = " << _Data.angle << "\n  _PullingDirection  = " << _Data.pullingDirection << "\n";
  if (!_Data.neutralFaces.IsEmpty())
    ZavDumpTags(output, _Data.neutralFaces, "  _InputNeutralFaces [", "] = tag");
  else
    ZavDumpTags(output, _Data.neutralWire, "  _InputNeutralWire [", "] = tag");
  if (_Data.neutralPlane)
    output << "  _InputNeutralPlane  = " << _Data.neutralPlane->GetOrigin() << " " << _Data.neutralPlane->GetNormal()
           << "\n";
  if (!_Data.HasNeutral()) output << "  Big problem: no Neutral\n";
  output << "\n  _InputFacesToDraft.Size = " << _Data.faces.Size() << "\n# -----------------------------\n";
  ZavDumpTags(output, _Data.faces, "  _InputFacesToDraft[", "] = tag");
  output << "\n";
}

// --- Context ----------------------------------------------------------------------------------------------------

Context::ZavfynDraftContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration)
    : ZavfynLiveContext(body, op, configuration) {
  AttachChainMaster("Draft");
}

Input* Context::Find(const ZavListPtrZavFace& faces, const ZavListPtrZavFace& neutralFaces) const {
  return GetInputs().Find([&](const Input& input) {
    const Input::Data& data = input.GetData();
    if (!faces.IsEmpty()) return ZavRiloShapeUtilities::AreSameLists(data.faces, faces);
    return !neutralFaces.IsEmpty() && ZavRiloShapeUtilities::AreSameLists(data.neutralFaces, neutralFaces);
  });
}

int Context::AppendDraftInputData(const Input::Data& data, bool initial) {
  if (data.faces.IsEmpty() && data.neutralFaces.IsEmpty()) return -1;
  if (Input* input = Find(data.faces, data.neutralFaces)) {
    input->TakeOver(data);
    return 0;
  }
  (new Input(this, GetAdmin(0), data))->SetStreamed(initial);
  return 1;
}

int Context::AppendDraftInputData(const Input& given, const ZavListPtrZavFace* faces) {
  Input::Data data = given.GetData();
  if (faces) data.faces = *faces;
  if (Input* input = Find(data.faces, data.neutralFaces)) {
    if (data.neutralFaces.IsEmpty() != data.neutralWire.IsEmpty())
      input->SetPullingDirectionAndAngle(data.pullingDirection, data.angle, nullptr, nullptr, data.option);
    return -1;
  }
  (new Input(this, GetAdmin(0), data))->SetStreamed(given.IsStreamed());
  return 1;
}

void Context::GetInitialNeutralFaces(ZavListPtrZavFace& faces) const {
  for (const Input& input : GetInputs())
    if (input.IsStreamed()) faces.Append(input.GetData().neutralFaces);
}

std::vector<Input::Data> Context::GetInitialInputs() const {
  std::vector<Input::Data> initial;
  for (const Input& input : GetInputs())
    if (input.IsStreamed()) initial.push_back(input.GetData());
  return initial;
}

void Context::DeleteAttachedObjects() {
  for (Input& input : GetInputs()) input.attached.reset();
}

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale) {
  short version = -1;
  const auto inputs = ZavReadContext<Input::Data>({stream, factory, scale}, "nbDraftInputData", &version);
  CheckVersion(version);
  for (const Input::Data& input : inputs) op.AppendInputDomain(input);
}

void Context::ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale) {
  for (const Input::Data& input : ZavReadContext<Input::Data>({stream, factory, scale}, "nbDraftInputData"))
    op.AppendInputDomain(input);
}

std::unique_ptr<ZavfynStreamableAlgoElt> Context::GetInputDataObject(int) {
  return std::make_unique<Input>(this, nullptr, Input::Data());
}

void Context::Dump(ZavHoxOutput& output) const {
  output << "#   <~~ DraftContext ~~>  \n# ----------------------------\n\n";
  GetAdmin(0)->DumpChain(output);
  output << "\n";
}
