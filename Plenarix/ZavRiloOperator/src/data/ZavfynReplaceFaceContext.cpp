/*
 * Keeps the inputs for replacing faces: which faces go, the body that takes their place, and the
 * journal and further faces that come with it. Giving a substitute either creates an input or
 * refreshes the one that shares a face with it, and marks it as processed until the flags are
 * reset. A recorded context is read back by handing each input to a receiver, not by filling a
 * context directly.
 */
#include "ZavfynReplaceFaceContext.h"

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"

using Context = ZavfynReplaceFaceContext;
using Input = ZavfynReplaceFaceInputData;

// --- One input --------------------------------------------------------------------------------------------------

Input::~ZavfynReplaceFaceInputData() {
  // Bodies given from outside or shared stay alive, as others still use them.
  if (_OwnsSubstitute && _Infra && substitute) _Infra->RemoveBody(substitute);
}

void Input::Take(const Substitute& given) {
  substitute = given.body;
  _OwnsSubstitute = given.isInternal && !given.isShared;
  journal.reset();
  if (given.journal) {
    // The journal is copied into a new one under the same configuration, so the input does not
    // depend on how long the given one lives.
    journal = std::make_shared<ZavHoxJournalList>(given.journal->GetConfiguration());
    given.journal->Duplicate(journal.get());
  }
  if (given.furtherFaces) furtherFaces = *given.furtherFaces;
  isProcessed = true;
}

Input::Data Input::GetData() const {
  // The body can be looked up only through the infrastructure. The record takes the plain body,
  // not the persistent one.
  if (!_Infra) ZAV_THROW(InvalidInternalData);
  return {faces, _Infra->GetBodyFromPersistentBody(substitute), journal, furtherFaces};
}

// Serves both directions, so the order of the calls is the layout of the record. Only the journal
// needs a branch, since reading and writing it are separate functions.
void Input::Data::Exchange(ZavOperatorRecord& record) {
  const short version = record.Version(2);
  record.Objects(faces);
  record.Object(skin, "SubstituteSkinBodyTag");
  if (record.IsReading())
    journal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
  else
    ZavfynBodyUtil::StreamJournal(record.GetStream(), journal.get());
  // Records of version 1 end here.
  if (version < 2) return;
  // The flag goes first and tells the reader whether a list follows. On reading, the optional is
  // still empty and gets a new list to fill; on writing, a true flag means that the list exists.
  bool hasFurther = furtherFaces.has_value();
  record.Flag(hasFurther, "");
  if (hasFurther) record.Objects(furtherFaces ? *furtherFaces : furtherFaces.emplace());
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  ZavDumpBanner(output, 32, "#     ReplaceFaceInputData      ");
  output << "  InputFaceList.Size = " << faces.Size() << "\n# -----------------------------\n";
  ZavDumpTags(output, faces, "  ReplaceFaceInputFace[");
}

// --- Context ----------------------------------------------------------------------------------------------------

Context::ZavfynReplaceFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                                  ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&body, op, configuration) {
  AttachChainMaster("ReplaceFaceI");
}

bool Context::AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavPersistentCellInfra* infra,
                                         const Input::Substitute& substitute) {
  // One common face makes it the same input: faces 3 and 4 meet an input on faces 1, 2 and 3.
  Input* input =
      GetInputs().Find([&](const Input& each) { return ZavRiloShapeUtilities::HaveCommonElements(each.faces, faces); });
  // An input takes one substitute per round. An internal substitute also never displaces one that
  // came from outside.
  if (input && (input->isProcessed || (substitute.isInternal && !input->isInternal))) return false;
  if (!input) {
    // No pointer is kept here because the input joins the chain given to it. Whether it is
    // internal is settled at this point and not changed by later substitutes.
    input = new Input(faces, infra, this, GetAdmin(0));
    input->isInternal = substitute.isInternal;
  }
  input->Take(substitute);
  return true;
}

void Context::ResetProcessedFlags() {
  // Opens the next round, in which known inputs may take a new substitute and keep their place in
  // the chain.
  for (Input& input : GetInputs()) input.isProcessed = false;
}

ZavListPtrZavFace Context::GetInputFaces(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->faces : ZavListPtrZavFace();
}

void Context::GetAllSubstituteBodies(ZavListPtrZavPersistentBody& bodies) const {
  for (const Input& input : GetInputs())
    if (input.substitute) bodies.Append(input.substitute);
}

ZavPersistentBody* Context::GetSubstituteBody(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->substitute : nullptr;
}

void Context::SetSubstituteBody(int index, ZavPersistentBody* body) {
  // Just the pointer changes. Whether the input removes its body at the end remains as Take
  // decided it.
  if (Input* input = GetInputs().At(index)) input->substitute = body;
}

const ZavHoxJournalList* Context::GetInputJournal(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->journal.get() : nullptr;
}

const ZavListPtrZavFace* Context::GetInputFaceList(int index) const {
  const Input* input = GetInputs().At(index);
  // The pointer leads into the input itself and must not be used after that input is gone.
  return input && input->furtherFaces ? &*input->furtherFaces : nullptr;
}

void Context::SetNeedLaydownInitMode(bool need) {
  for (Input& input : GetInputs()) input.needLaydownInit = need;
}

bool Context::GetNeedLaydownInitMode() const {
  // Positions count from 1, so the number of inputs is the position of the last. Without inputs
  // the answer is false.
  const Input* last = GetInputs().At(GetNbInputs());
  return last && last->needLaydownInit;
}

void Context::WriteInput(ZavMathStream& stream) const {
  ZavWriteContext(stream, 2, "NbReplaceFaceInputData", GetInputs());
  stream.WriteBoolean(_TrustMatterSide, "TrustMatterSideMode");
}

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op,
                        ZavSoftwareConfiguration* configuration) {
  short version = -1;
  // The version comes back from the reader and decides whether the flag for the matter side
  // follows the inputs.
  const auto inputs = ZavReadContext<Input::Data>({stream, factory}, "NbReplaceFaceInputData", &version);
  bool trust = false;
  if (version >= 2) stream.ReadBoolean(trust, "TrustMatterSideMode");
  for (const Input::Data& input : inputs) {
    if (input.journal) input.journal->SetConfiguration(configuration);
    // The pointers lead into the local list and hold only during this call, so the receiver must
    // copy what it wants to keep.
    op.AppendReplaceFaceInputData(input.faces, input.skin, input.furtherFaces ? &*input.furtherFaces : nullptr,
                                  input.journal.get());
  }
  // An older record says nothing of this mode, so the receiver keeps its own.
  if (version >= 2) op.SetTrustMatterSideMode(trust);
}

void Context::Dump(ZavHoxOutput& output) const {
  ZavDumpInputs(output, *this, 30, "#     ReplaceFaceContext      ");
}
