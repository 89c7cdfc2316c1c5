/*
 * Keeps the inputs of an operator as numbered elements in chains, together with the state of
 * interruption, progress and best result. An element joins its chain in its constructor, and a
 * chain deletes what it still holds. The persistent context reaches the infrastructure through its
 * operator and gives null without one. Streamed elements are written as a count, then a type and a
 * framed record for each. Reading asks GetInputDataObject for an empty element of each type, reads
 * all records, and only then appends them to the operator.
 */
#include "ZavfynContext.h"

#include <algorithm>

#include "ZavDRepBehavior.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentOperator.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynTrace.h"

// --- Chains and elements ----------------------------------------------------------------------------------------

ZavfynChainMaster::~ZavfynChainMaster() {
  DeleteAllObjects();
}

void ZavfynChainMaster::DeleteAllObjects() {
  // Elements may look at the chain while they die, so each leaves it first.
  while (!_Elements.empty()) {
    ZavfynAlgoElt* last = _Elements.back();
    _Elements.pop_back();
    // With the chain cleared, the element's destructor has nothing left to erase. The loop looks
    // at the vector anew each time, so it also holds when a dying element deletes others of the
    // chain.
    last->_Chain = nullptr;
    delete last;
  }
}

ZavfynAlgoElt* ZavfynChainMaster::FindByNumber(int number) const {
  // Numbers are not positions: once the second of three elements is removed, number 3 stands at
  // index 1.
  const auto found =
      std::find_if(_Elements.begin(), _Elements.end(), [&](auto* each) { return each->GetNumber() == number; });
  return found == _Elements.end() ? nullptr : *found;
}

void ZavfynChainMaster::DumpChain(ZavHoxOutput& output) const {
  for (const ZavfynAlgoElt* element : _Elements) element->DumpObj(output, 0, 0);
}

ZavfynAlgoElt::ZavfynAlgoElt(ZavfynContext* context, ZavfynChainMaster* chain) : _Context(context), _Chain(chain) {
  if (!chain) return;
  // The counter does not go back when elements are removed, so appending keeps the vector sorted
  // by number, which NextElt needs for its binary search. An element without chain keeps number 0.
  _Number = ++chain->_LastNumber;
  chain->_Elements.push_back(this);
}

ZavfynAlgoElt::~ZavfynAlgoElt() {
  // False, because true would delete the element again from within its own destructor.
  RemoveEltFromChain(false);
}

ZavfynAlgoElt* ZavfynAlgoElt::NextElt(const ZavfynChainMaster* chain, const ZavfynAlgoElt* previous) {
  if (!chain) return nullptr;
  // Numbers grow along the chain, so the next element is found also after others were removed.
  const int number = previous ? previous->GetNumber() : 0;
  // Gives the first element with a greater number: with 1, 3 and 4 left in the chain, a previous
  // element 2 leads on to 3. That element may have left the chain but must still exist, since its
  // number is read. Without one the search starts from 0, below the first number.
  const auto next =
      std::upper_bound(chain->_Elements.begin(), chain->_Elements.end(), number,
                       [](int value, const ZavfynAlgoElt* element) { return value < element->GetNumber(); });
  return next == chain->_Elements.end() ? nullptr : *next;
}

void ZavfynAlgoElt::RemoveEltFromChain(bool alsoDelete) {
  if (_Chain) {
    std::erase(_Chain->_Elements, this);
    _Chain = nullptr;
  }
  // The element is gone after this, so a walk that removes elements has to fetch the next one
  // beforehand.
  if (alsoDelete) delete this;
}

void ZavfynAlgoElt::DumpObj(ZavHoxOutput& output, short, short) const {
  output << "  Element " << _Number << "\n";
}

// An operator without extensible implementation replays at ratio 1.
static double GetReplayScale(const ZavPersistentOperator& op) {
  const ZavExtTopOperator* implementation = op.RequireExtensible();
  return implementation ? implementation->GetScaleRatio() : 1;
}

ZavfynStreamableAlgoElt::ZavfynStreamableAlgoElt(ZavfynPersistentContext* context, ZavfynChainMaster* chain,
                                                 bool streamed)
    : ZavfynAlgoElt(context, chain), _Streamed(streamed) {}

void ZavfynStreamableAlgoElt::ReadInputData(ZavMathStream& stream, ZavGeoFactory* factory, ZavPersistentOperator* op) {
  if (!factory || !op) ZAV_THROW(InvalidInternalData);
  ReadRecord(stream, *factory, GetReplayScale(*op));
  AppendTo(*op);
}

ZavfynPersistentContext* ZavfynStreamableAlgoElt::GetPersistentContext() const {
  return GetContext() ? GetContext()->CastToPeristentContext() : nullptr;
}

// Null when the element has no context, when the context is not a persistent one, or when that
// context has no operator.
ZavPersistentCellInfra* ZavfynStreamableAlgoElt::GetPersistentCellInfra() const {
  ZavfynPersistentContext* context = GetPersistentContext();
  return context ? context->GetPersistentCellInfra() : nullptr;
}

// --- Context ----------------------------------------------------------------------------------------------------

ZavfynContext::ZavfynContext(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration)
    : _Factory(factory), _Configuration(configuration) {}

ZavfynContext::~ZavfynContext() = default;

bool ZavfynContext::IsActive(const char* level) const {
  const ZavSoftwareConfiguration* configuration = GetSoftwareConfiguration();
  // Without configuration every level counts as active. The getter is virtual, so a persistent
  // context asks its operator first.
  return !configuration || configuration->IsActive(level);
}

void ZavfynContext::Remove(ZavGeometry* object, int mode) {
  if (object && _Factory) _Factory->Remove(object, mode);
}

// The order of attachment gives the index for GetAdmin, the first chain being 0. The returned
// pointer stays valid when more chains are attached, since the vector moves only the owning
// pointers.
ZavfynChainMaster* ZavfynContext::AttachChainMaster(const char* name) {
  _Chains.push_back(std::make_unique<ZavfynChainMaster>(0, 1, name));
  return _Chains.back().get();
}

bool ZavfynContext::IsInterrupted(bool report, int checkpoint, const char* file) {
  // A report is only traced and answers false, even after a stop was requested.
  if (report) return FYNTraceMessage1Run(std::string(file) + " passed " + std::to_string(checkpoint)), false;
  // A request sticks: once the callback has said yes it is not asked again, and later checkpoints
  // answer true until SetInterruptionRequested(false).
  if (!_InterruptionRequested && _Callback && _Callback(checkpoint)) _InterruptionRequested = true;
  return _InterruptionRequested;
}

void ZavfynContext::SetProgress(double percent) {
  // After 40, a report of 30 changes nothing. A report of 0 resets the value without calling the
  // callback, and a following 10 is told again.
  const bool further = percent > _Progress;
  if (further || percent == 0) _Progress = percent;
  if (further && _ProgressCallback) _ProgressCallback(percent);
}

ZavfynContext::ProgressCallback ZavfynContext::CreateAChildProgressBar(double from, double to) {
  // With a share from 20 to 60, a child's 50 becomes 20 + 40 * 50 / 100 = 40. The function
  // captures this context and must not be called after its end.
  return [=, this](double percent) { SetProgress(from + (to - from) * percent / 100); };
}

void ZavfynContext::Dump(ZavHoxOutput& output) const {
  for (const auto& chain : _Chains) chain->DumpChain(output);
}

// --- Persistent context -----------------------------------------------------------------------------------------

ZavfynPersistentContext::ZavfynPersistentContext(ZavBody* body, ZavPersistentExtTopOperator* op,
                                                 ZavSoftwareConfiguration* configuration)
    : ZavfynContext(body ? body->GetFactory()
                    : op ? op->GetFactory()
                         : nullptr,
                    configuration),
      _Operator(op),
      _InputBody(body) {}

ZavfynPersistentContext::ZavfynPersistentContext(ZavGeoFactory* factory, ZavPersistentExtTopOperator* op,
                                                 ZavSoftwareConfiguration* configuration)
    : ZavfynContext(factory, configuration), _Operator(op) {}

ZavSoftwareConfiguration* ZavfynPersistentContext::GetSoftwareConfiguration() const {
  // The operator's answer counts even when it is null; the configuration given to the constructor
  // serves only without operator.
  return _Operator ? _Operator->GetSoftwareConfiguration() : ZavfynContext::GetSoftwareConfiguration();
}

// Once the base class destroys its chains, CastToPeristentContext would already answer null and
// the elements would find no infrastructure. The operator, if set, must still exist here.
ZavfynPersistentContext::~ZavfynPersistentContext() {
  // While they can still reach the infrastructure, to give back the bodies that they made.
  for (int i = 0; i < GetNbChains(); ++i) GetAdmin(i)->DeleteAllObjects();
}

ZavPersistentCellInfra* ZavfynPersistentContext::GetPersistentCellInfra() const {
  return _Operator ? _Operator->GetPersistentCellInfra() : nullptr;
}

ZavBody* ZavfynPersistentContext::GetInputBody() const {
  // A body given to the constructor goes before the operator's input.
  return _InputBody || !_Operator ? _InputBody : _Operator->GetInputBody();
}

ZavPersistentBody* ZavfynPersistentContext::GetInputPersistentBody() const {
  return _Operator ? _Operator->GetInputPersistentBody() : nullptr;
}

void ZavfynPersistentContext::GetInputPersistentBodies(ZavListPtrZavPersistentBody& bodies) const {
  if (_Operator) bodies.Append(_Operator->GetInputPersistentBodies());
}

ZavLiveBody* ZavfynPersistentContext::GetLiveBodyHox(const ZavBody* body) const {
  return body ? body->GetLiveBody() : nullptr;
}

ZavDRepBehavior* ZavfynPersistentContext::GetDRepBehavior() const {
  // The operator's own behaviour goes before that of the infrastructure.
  if (_Operator && _Operator->GetDRepBehavior()) return _Operator->GetDRepBehavior();
  const ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  return infra ? infra->GetDRepBehavior() : nullptr;
}

int ZavfynPersistentContext::GetDeclarativeApplication() const {
  const ZavDRepBehavior* behavior = GetDRepBehavior();
  return behavior ? behavior->GetDeclarativeApplication() : -1;
}

void ZavfynPersistentContext::MyRemoveBodyWithCheck(ZavPersistentBody*& body) {
  if (ZavPersistentCellInfra* infra = GetPersistentCellInfra()) infra->RemoveBody(body);
  body = nullptr;
}

int ZavfynPersistentContext::RunCreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal,
                                                const ZavListPtrZavPersistentBody& references,
                                                const ZavListPtr<ZavLiveBody>* livifications,
                                                const ZavMathTransformation* transformation, bool isLastRun) {
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  return infra ? infra->CreateManifolds(body, journal, this, references, livifications, transformation, isLastRun)
               : E_FAIL;
}

void ZavfynPersistentContext::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  SetBestResultPersistentBodyForLive(body, journal);
}

void ZavfynPersistentContext::SetBestResultPersistentBodyForLive(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  _BestBody = body;
  // Dropping the old journal first keeps body and journal from the same call, also when no new
  // journal comes. The new one is duplicated, so the caller may go on changing its own, whereas
  // the body is only pointed to.
  _BestJournal.reset();
  if (!journal) return;
  _BestJournal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  journal->Duplicate(_BestJournal.get());
}

void ZavfynPersistentContext::CleanBestResultPersistentBody() {
  _BestBody = nullptr;
  _BestJournal.reset();
}

void ZavfynPersistentContext::WriteMultiInputData(const ZavfynPersistentContext* context, ZavMathStream& stream) {
  // The elements are gathered first because their count precedes the records. A null context
  // writes a count of 0.
  std::vector<const ZavfynStreamableAlgoElt*> streamed;
  for (int i = 0; context && i < context->GetNbChains(); ++i)
    for (ZavfynAlgoElt* each = nullptr; (each = ZavfynAlgoElt::NextElt(context->GetAdmin(i), each));)
      if (const auto* element = each->GetAsfynStreamableAlgoElt(); element && element->IsStreamed())
        streamed.push_back(element);
  stream.WriteLong(static_cast<int32_t>(streamed.size()), "NbInputs");
  for (const ZavfynStreamableAlgoElt* element : streamed) {
    // The type stands before the frame, so that a reader can choose the element before it opens
    // the record. ReadMultiInputData relies on this order.
    stream.WriteLong(element->GetInputDataType(), "Type");
    stream.OpenWriteStreamHeader(1, "");
    element->WriteInputData(stream);
    stream.CloseWriteStreamHeader();
  }
}

void ZavfynPersistentContext::ReadMultiInputData(ZavPersistentOperator* op, ZavMathStream& stream) {
  if (!op || !GetFactory()) ZAV_THROW(InvalidInternalData);
  std::vector<std::unique_ptr<ZavfynStreamableAlgoElt>> inputs;
  for (int left = stream.ReadCount("NbInputs"); left > 0; --left) {
    int32_t type = 0;
    stream.ReadLong(type, "Type");
    stream.OpenReadStreamHeader(1, "");
    // The record of a type for which no element is made stays unread, and closing the frame ends
    // it.
    if (auto input = GetInputDataObject(type)) {
      input->ReadRecord(stream, *GetFactory(), GetReplayScale(*op));
      inputs.push_back(std::move(input));
    }
    stream.CloseReadStreamHeader();
  }
  // Appending waits until here, so a record that throws while being read leaves the operator
  // without any of these inputs.
  for (const auto& input : inputs) input->AppendTo(*op);
}

void ZavfynPersistentContext::Dump(ZavHoxOutput& output) const {
  ZavfynContext::Dump(output);
}
