/*
 * Keeps the thickness inputs of an operator, each a list of faces with one value, and answers
 * which value holds for given faces. Inputs come in through AppendThicknessFaceInputData, called
 * directly or through a receiver when a record is read or an input is handed to another operator.
 * The isValueSet flag, shared with SetValue and ResetValueSetFlags, decides whether a second value
 * for the same faces is taken. FillOffsetCarrier and GetInputCellManifolds turn the inputs into
 * persistent faces and manifolds.
 */
#include "ZavfynThicknessFaceContext.h"

#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAgentInputDataCarrier.h"
#include "ZavfynLiveContext.h"

using Context = ZavfynThicknessFaceContext;
using Input = ZavfynThicknessFaceInputData;

// --- One input --------------------------------------------------------------------------------------------------

short Input::Data::Exchange(ZavOperatorRecord& record) {
  // Reading and writing share this one description, so the order of the calls is the record
  // format. ReadRecord checks the version that comes back.
  const short version = record.Version(1);
  record.Objects(faces);
  record.Length(value, "ThicknessValue");
  return version;
}

void Input::WriteInputData(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  // Exchange may change the object it is called on, so this const method gives it a copy.
  Data(data).Exchange(record);
}

void Input::ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) {
  ZavOperatorRecord record(stream, factory, scale);
  const short version = data.Exchange(record);
  if (version != 0 && version != 1) ZAV_THROW(InvalidInternalData);
}

void Input::AppendTo(ZavPersistentOperator& op) const {
  auto* receiver = ZavGetReceiver<Context::Receiver>(op);
  if (!receiver) ZAV_THROW(InvalidInternalData);
  receiver->AppendThicknessFaceInputData(data.faces, data.value);
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynStreamableAlgoElt::DumpObj(output, level, mode);
  ZavDumpBanner(output, 32, "#     ThicknessFaceInputData      ");
  output << "  InputFaceList.Size = " << data.faces.Size() << "\n# -----------------------------\n";
  ZavDumpTags(output, data.faces, "  ThicknessFaceInputFace[");
  output << "  ThicknessValue : \n" << data.value;
}

// --- Context ----------------------------------------------------------------------------------------------------

Context::ZavfynThicknessFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                                    ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&body, op, configuration) {
  AttachChainMaster("ThicknessFaceI");
}

bool Context::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value, bool internal) {
  Input* input =
      GetInputs().Find([&](const Input& each) { return ZavRiloShapeUtilities::AreSameLists(each.data.faces, faces); });
  // The same faces a second time: with A and B at 2 in place, a call with 3 returns false and 2
  // stays. After ResetValueSetFlags the same call finds the input, writes 3 and returns true.
  if (input && input->isValueSet) return false;
  if (!input) {
    input = new Input(this, GetAdmin(0), {faces, value});
    // Internal inputs are marked as not streamed, and SetValue and GetFirstUserValue pass over
    // them. An input that was found above keeps the mark it was created with.
    input->isInternal = internal;
    input->SetStreamed(!internal);
  }
  input->data.value = value, input->isValueSet = true;
  return true;
}

void Context::ResetValueSetFlags() {
  for (Input& input : GetInputs()) input.isValueSet = false;
}

void Context::SetValue(double value) {
  for (Input& input : GetInputs())
    if (!input.isInternal) input.data.value = value, input.isValueSet = true;
}

void Context::SetInputFaces(int index, const ZavListPtrZavFace& faces) {
  if (Input* input = GetInputs().At(index)) input->data.faces = faces;
}

void Context::GetInputFaces(int index, ZavListPtrZavFace& faces) const {
  const Input* input = GetInputs().At(index);
  faces = input ? input->data.faces : ZavListPtrZavFace();
}

void Context::GetAllInputFaces(ZavListPtrZavFace& faces) const {
  faces.RemoveAll();
  for (const Input& input : GetInputs()) faces.Append(input.data.faces);
  faces.RemoveDuplicates();
}

double Context::GetInputValue(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->data.value : 0;
}

double Context::GetFirstUserValue() const {
  const Input* input = GetInputs().Find([](const Input& each) { return !each.isInternal; });
  return input ? input->data.value : 0;
}

double Context::GetValueOfFace(const ZavFace* face) const {
  const Input* input = GetInputs().Find([&](const Input& each) { return each.data.faces.Contains(face); });
  return input ? input->data.value : 0;
}

// Expects at most one input that shares faces with the list: a second hit throws, since there
// would be no single value to answer with. No hit gives null, which GetValueOfFaceList turns into
// 0 and GetValueOfFaces into an exception.
const Input* Context::FindMeeting(const ZavListPtrZavFace& faces) const {
  const Input* meeting = nullptr;
  for (const Input& input : GetInputs())
    if (ZavRiloShapeUtilities::HaveCommonElements(input.data.faces, faces)) {
      if (meeting) ZAV_THROW(InvalidInternalData);
      meeting = &input;
    }
  return meeting;
}

double Context::GetValueOfFaceList(const ZavListPtrZavFace& faces) const {
  const Input* input = FindMeeting(faces);
  return input ? input->data.value : 0;
}

double Context::GetValueOfFaces(const ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  const Input* input = FindMeeting(faces);
  if (!input) ZAV_THROW(InvalidInternalData);
  return input->data.value;
}

void Context::FillOffsetCarrier(ZavfynAgentInputDataCarrier& carrier) const {
  ZavPersistentBody* body = GetInputPersistentBody();
  if (!body) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavPersistentFace faces;
  std::vector<double> values;
  for (const Input& input : GetInputs()) {
    GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(input.data.faces, body, faces);
    // The face list grows from input to input, and resize fills just the new places. Two faces at
    // 1.5 and then three at 2 give 1.5, 1.5, 2, 2, 2, so both lists stay parallel.
    values.resize(faces.Size(), input.data.value);
  }
  carrier.SetPersistentFaceToOffsetValue(faces, values);
}

static bool IsRibbon(ZavDeclarativeManifold* feature) {
  return feature && (feature->GetAsBoneFillet() || feature->GetAsJointFillet() || feature->GetAsBoneChamfer());
}

void Context::GetInputCellManifolds(ZavListPtrZavCellManifold& manifolds, const ZavLiveBody* liveBody, bool all) const {
  if (!liveBody) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace faces;
  GetAllInputFaces(faces);
  for (const ZavFace* face : faces) {
    ZavCellManifold* manifold = liveBody->GetCellManifold(face);
    // Unless all is set, manifolds of fillets and chamfers are left out; one without a declarative
    // manifold counts as neither and stays. Two faces of one manifold add it twice, hence
    // RemoveDuplicates below, which also works on what the caller already had in the list.
    if (manifold && (all || !IsRibbon(manifold->GetDeclarativeManifold()))) manifolds.Append(manifold);
  }
  manifolds.RemoveDuplicates();
}

void Context::WriteInput(ZavMathStream& stream) const {
  ZavWriteContext(stream, 1, "NbThicknessfaceInputData", GetInputs());
}

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale) {
  // What is read goes through the operator's append method, as in AppendTo, and not straight into
  // the context. The name has to match the one in WriteInput.
  for (const Input::Data& input : ZavReadContext<Input::Data>({stream, factory, scale}, "NbThicknessfaceInputData"))
    op.AppendThicknessFaceInputData(input.faces, input.value);
}

std::unique_ptr<ZavfynStreamableAlgoElt> Context::GetInputDataObject(int type) {
  return type == 0 ? std::make_unique<Input>(this, nullptr, Input::Data()) : nullptr;
}

void Context::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  if (ZavfynLiveContext::IsBestResultWanted(*this, IsBestResultRequired()))
    SetBestResultPersistentBodyForLive(body, journal);
}

void Context::Dump(ZavHoxOutput& output) const {
  ZavDumpInputs(output, *this, 30, "#     ThicknessFaceContext      ");
}
