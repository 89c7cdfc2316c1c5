#include "ZavPersistentCellInfra.h"

#include <algorithm>

#include "PersistentCellWalk.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavPersistentOperator.h"
#include "ZavRecognizers.h"
#include "ZavfynAgentInputDataCarrier.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynDataCache.h"

struct ZavPersistentCellInfra::Data {
  Bodies inputs, created;
  std::unique_ptr<ZavfynDataCache> cache;
  std::vector<std::unique_ptr<ZavfynAgentInputDataCarrier>> carriers;
};

ZavPersistentCellInfra::ZavPersistentCellInfra(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                               const char*)
    : ZavJexBaseInfra(factory, configuration), _Pool(std::make_shared<Pool>()), _Data(std::make_unique<Data>()) {}

ZavPersistentCellInfra::ZavPersistentCellInfra(const ZavPersistentCellInfra& sharingCells)
    : ZavJexBaseInfra(sharingCells.GetFactory(), sharingCells.GetSoftwareConfiguration()),
      _Pool(sharingCells._Pool),
      _Data(std::make_unique<Data>()) {}

ZavPersistentCellInfra::~ZavPersistentCellInfra() = default;

std::unique_ptr<ZavPersistentCellInfra> ZavPersistentCellInfra::CloneWithSamePersistentCellFactory() {
  return std::unique_ptr<ZavPersistentCellInfra>(new ZavPersistentCellInfra(*this));
}

// --- Registering ------------------------------------------------------------------------------------------------

ZavPersistentBody* ZavPersistentCellInfra::Register(ZavBody* body, const Bodies& sources,
                                                    const ZavHoxJournalList* journal) {
  if (!body) return nullptr;
  auto made = std::make_unique<ZavPersistentBody>(this, body, ++_Pool->lastTag);
  ZavPersistentBody* result = made.get();
  for (ZavPersistentBody* source : sources) {
    if (!source || std::count(result->_Sources.begin(), result->_Sources.end(), source)) continue;
    result->_Sources.push_back(source);
  }
  for (const ZavHoxJournalItem* item = journal ? journal->Next(nullptr) : nullptr; item; item = journal->Next(item)) {
    for (ZavGeometry* first : item->GetFirstObjs()) {
      ZavCell* from = ZavCast<ZavCell>(first);
      if (!from) continue;
      auto& became = result->_Became[from];
      for (ZavGeometry* last : item->GetLastObjs())
        if (ZavCell* to = ZavCast<ZavCell>(last)) became.push_back({to, item->GetType(), item->GetInfo()});
    }
    for (ZavGeometry* last : item->GetLastObjs()) {
      ZavCell* to = ZavCast<ZavCell>(last);
      if (!to) continue;
      auto& from = result->_CameFrom[to];
      for (ZavGeometry* first : item->GetFirstObjs())
        if (ZavCell* cell = ZavCast<ZavCell>(first)) from.push_back({cell, item->GetType(), item->GetInfo()});
    }
  }
  _Pool->ofBody[body].push_back(result);
  _Pool->bodies.push_back(std::move(made));
  return result;
}

ZavPersistentBody* ZavPersistentCellInfra::AppendInputBody(ZavBody* body, ZavRiloPersistentCellInformer*, bool) {
  if (!body) return nullptr;
  ZavPersistentBody* known = GetPersistentBodyFromBody(body);
  ZavPersistentBody* input = known ? known : Register(body, {}, nullptr);
  _Data->inputs.AppendIfAbsent(input);
  return input;
}

bool ZavPersistentCellInfra::AppendInputPersistentBody(ZavPersistentBody* body) {
  if (!body) return false;
  _Data->inputs.AppendIfAbsent(body);
  return true;
}

const ZavPersistentCellInfra::Bodies& ZavPersistentCellInfra::GetInputPersistentBodies() const {
  return _Data->inputs;
}

bool ZavPersistentCellInfra::IsAnInputBody(const ZavBody* body) const {
  return std::any_of(_Data->inputs.begin(), _Data->inputs.end(), [&](auto* input) { return input->GetBody() == body; });
}

bool ZavPersistentCellInfra::IsAnInputBody(const ZavPersistentBody* body) const {
  return _Data->inputs.Contains(body);
}

ZavBody* ZavPersistentCellInfra::GetBodyFromPersistentBody(const ZavPersistentBody* body) const {
  return body ? body->GetBody() : nullptr;
}

ZavPersistentBody* ZavPersistentCellInfra::GetPersistentBodyFromBody(const ZavBody* body) const {
  const auto found = _Pool->ofBody.find(body);
  return found == _Pool->ofBody.end() || found->second.empty() ? nullptr : found->second.back();
}

void ZavPersistentCellInfra::GetPersistentBodiesFromBody(const ZavBody* body, Bodies& persistentBodies) const {
  if (const auto found = _Pool->ofBody.find(body); found != _Pool->ofBody.end())
    for (ZavPersistentBody* each : found->second) persistentBodies.Append(each);
}

void ZavPersistentCellInfra::RemoveBody(ZavPersistentBody*& body, bool alsoInputs) {
  ZavPersistentBody* removed = body;
  if (!removed || (!alsoInputs && IsAnInputBody(removed))) return;
  body = nullptr;
  ZavBody* plain = removed->_Body;
  if (!plain) return;
  auto& users = _Pool->ofBody[plain];
  ZavListPtrZavCell cells;
  plain->GetAllCells(-1, cells);
  removed->_CellsOfRemovedBody.insert(cells.begin(), cells.end());
  removed->_Body = nullptr;
  users.erase(std::remove(users.begin(), users.end(), removed), users.end());
  _Data->inputs.Remove(removed);
  if (!users.empty()) return;  // another persistent body stands for the same body
  _Pool->ofBody.erase(plain);
  GetFactory()->Remove(plain);
}

void ZavPersistentCellInfra::RemoveIntermediateBodies(const Bodies& needed, const ZavListPtrZavBody& handedOut) {
  for (const auto& each : _Pool->bodies) {
    ZavPersistentBody* body = each.get();
    if (!body->_Body || handedOut.Contains(body->_Body) || needed.Contains(body)) continue;
    ZavPersistentCellInfra::RemoveBody(body);
  }
}

ZavPersistentBody* ZavPersistentCellInfra::CreatePersistentBodyFromJournal(ZavBody* body, const Bodies& inputs,
                                                                           const ZavHoxJournalList* journal) {
  return Register(body, inputs, journal);
}

ZavPersistentBody* ZavPersistentCellInfra::CreatePersistentBodyWithNoInfo(ZavBody* body) {
  return Register(body, {}, nullptr);
}

// Runs a function that makes a body and fills a journal, and tracks what comes out.
template <class Make>
static ZavPersistentBody* Track(ZavPersistentCellInfra& infra, const ZavListPtrZavPersistentBody& from, Make make) {
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  ZavBody* body = make(&journal);
  return body ? infra.CreatePersistentBodyFromJournal(body, from, &journal) : nullptr;
}

ZavPersistentBody* ZavPersistentCellInfra::DuplicatePersistentBody(ZavPersistentBody* body) {
  if (!GetBodyFromPersistentBody(body)) return nullptr;
  return Track(*this, {body}, [&](ZavHoxJournalList* journal) {
    return ZavfynBodyUtil::DuplicateBody(body->GetBody(), GetFactory(), journal);
  });
}

ZavPersistentBody* ZavPersistentCellInfra::CreatePersistentBodyFromTransfo(ZavPersistentBody* body,
                                                                           const ZavMathTransformation& transformation,
                                                                           ZavHoxJournalList* journal) {
  if (!GetBodyFromPersistentBody(body)) return nullptr;
  return Track(*this, {body}, [&](ZavHoxJournalList* own) {
    ZavBody* moved = ZavfynBodyUtil::TransformBody(body->GetBody(), transformation, GetFactory(), own);
    if (journal) own->Duplicate(journal);
    return moved;
  });
}

ZavPersistentBody* ZavPersistentCellInfra::CreateExtractPersistentBody(ZavPersistentBody* from,
                                                                       const ZavListPtrZavCell& cells) {
  if (!GetBodyFromPersistentBody(from) || cells.Size() == 0) return nullptr;
  return Track(*this, {from}, [&](ZavHoxJournalList* journal) {
    return ZavfynBodyUtil::CreateBodyByExtract(cells, from->GetBody(), journal);
  });
}

ZavPersistentBody* ZavPersistentCellInfra::CreateExtractPersistentBody(ZavPersistentBody* from,
                                                                       const ZavListPtrZavPersistentCell& cells) {
  ZavListPtrZavCell plain;
  GetListOfPersistentCellsRepresentation(cells, from, plain);
  return CreateExtractPersistentBody(from, plain);
}

ZavPersistentBody* ZavPersistentCellInfra::CreateNewPersistentBodyByMergingPersistentBodyList(const Bodies& bodies) {
  ZavListPtrZavDomain domains;
  for (ZavPersistentBody* body : bodies)
    if (ZavBody* plain = GetBodyFromPersistentBody(body)) plain->GetDomains(0, 3, domains);
  return CreateNewPersistentBodyWithDomainList(domains, bodies);
}

ZavPersistentBody* ZavPersistentCellInfra::CreateNewPersistentBodyWithDomainList(const ZavListPtrZavDomain& domains,
                                                                                 const Bodies& from) {
  return Track(*this, from,
               [&](ZavHoxJournalList*) { return ZavfynBodyUtil::CreateBodyWithDomains(domains, GetFactory()); });
}

// --- Operators --------------------------------------------------------------------------------------------------

ZavPersistentBody* ZavPersistentCellInfra::RunTopOperatorRethrowingError(ZavTopOperator* op, const Bodies& inputs,
                                                                         ZavfynPersistentContext*) {
  if (!op || op->Run() != 0) return nullptr;
  ZavBody* body = op->GetResult();
  if (!body) return nullptr;
  for (ZavPersistentBody* input : inputs)
    if (input && input->GetBody() == body) return input;  // nothing changed
  return Register(body, inputs, op->GetJournal());
}

ZavPersistentBody* ZavPersistentCellInfra::RunTopOperator(ZavTopOperator* op, const Bodies& inputs,
                                                          ZavfynPersistentContext* context) {
  try {
    return RunTopOperatorRethrowingError(op, inputs, context);
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    SetLastError(error.Clone());
    return nullptr;
  }
}

ZavBody* ZavPersistentCellInfra::RunTopOperatorWithoutCreatePersistentBody(ZavTopOperator* op,
                                                                           ZavfynPersistentContext*) {
  return op && op->Run() == 0 ? op->GetResult() : nullptr;
}

int ZavPersistentCellInfra::RunTopOperatorWithoutResult(ZavTopOperator* op, ZavfynPersistentContext*) {
  return op ? op->Run() : E_FAIL;
}

int ZavPersistentCellInfra::RunSameInfraOperator(ZavPersistentOperator* op, ZavPersistentBody*& result,
                                                 ZavfynPersistentContext* context) {
  result = nullptr;
  if (!op) return E_FAIL;
  if (context)  // also one that was taken back
    if (auto* implementation = op->GetPersistentOperatorImpl())
      if (auto* own = implementation->GetPersistentContext())
        own->SetInterruptCallback(context->GetInterruptCallback());
  const int status = op->Run();
  result = op->GetResultPersistentBody();
  return status;
}

int ZavPersistentCellInfra::CreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal,
                                            ZavfynPersistentContext*, const Bodies& references,
                                            const ZavListPtr<ZavLiveBody>*, const ZavMathTransformation* transformation,
                                            bool) {
  if (!GetBodyFromPersistentBody(body)) return E_FAIL;
  ZavPersistentCellsBasedCellManifoldsManager manager(
      this, references.IsEmpty() ? GetInputPersistentBodies() : references, body);
  manager.SetGlobalTransformation(transformation);
  for (auto& agent : ZavCreateBaseAgents()) manager.AddAgent(std::move(agent));
  if (journal) journal->RemoveAll();
  return manager.CreateImageManifolds(journal);
}

// --- State ------------------------------------------------------------------------------------------------------

int ZavPersistentCellInfra::GetNewNumOperatorId() {
  return ++_Pool->lastOperator;
}

void ZavPersistentCellInfra::AddToCreatedPersistentBodiesList(ZavPersistentBody* body) {
  if (body) _Data->created.AppendIfAbsent(body);
}

ZavfynDataCache* ZavPersistentCellInfra::GetDataCache() {
  if (!_Data->cache) _Data->cache = std::make_unique<ZavfynDataCache>();
  return _Data->cache.get();
}

ZavfynAgentInputDataCarrier* ZavPersistentCellInfra::GetAgentInputDataCarrier(const void* op) const {
  for (const auto& carrier : _Data->carriers)
    if (carrier->GetOperator() == op) return carrier.get();
  return nullptr;
}

void ZavPersistentCellInfra::AppendAgentInputDataCarrier(std::unique_ptr<ZavfynAgentInputDataCarrier> carrier) {
  if (!carrier) return;
  CleanInputDataCarrier(carrier->GetOperator());
  _Data->carriers.push_back(std::move(carrier));
}

void ZavPersistentCellInfra::CleanInputDataCarrier(const void* op) {
  std::erase_if(_Data->carriers, [&](const auto& carrier) { return carrier->GetOperator() == op; });
}
