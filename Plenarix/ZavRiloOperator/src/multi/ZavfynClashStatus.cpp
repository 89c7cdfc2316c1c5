#include "ZavfynClashStatus.h"

#include <algorithm>

#include "LibrarySwitches.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynBodySystemUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynInputs.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynProjectPilot.h"

using Status = ZavfynBodyClashStatus;

std::string ZavfynClashStatus::GetOptionName(int option) {
  static const char* const names[] = {
      "Unknown", "Union", "Difference", "Intersection", "Create One System", "Create Several Systems"};
  return option < ZavClashSolver_Unknown || option > ZavClashSolver_CreateSeveralSystems ? "Not defined"
                                                                                         : names[option + 1];
}

bool ZavfynClashStatus::AreEqual(const ZavfynClashStatus* other, ZavHoxOutput& output) const {
  if (!other) return false;
  const auto hasSameOptions = [&] {
    for (int option = ZavClashSolver_Union; option <= ZavClashSolver_CreateSeveralSystems; ++option) {
      int count = 0, otherCount = 0;
      if (ClashOptionAvailable(option, count) != other->ClashOptionAvailable(option, otherCount) || count != otherCount)
        return false;
    }
    return true;
  };
  const auto hasSameBodies = [&] {
    ZavListPtrZavBody mine[2], others[2];
    GetBodyList(mine[0], mine[1]);
    other->GetBodyList(others[0], others[1]);
    const auto isSame = [](const auto& a, const auto& b) { return a.Size() == b.Size() && a.Difference(b).IsEmpty(); };
    return isSame(mine[0], others[0]) && isSame(mine[1], others[1]);
  };
  // What is found first leaves the rest unknown, so all that follows is named too.
  const char* const lines[] = {"options", "selected options", "clash detected"};
  const int firstLine = !hasSameOptions()                                             ? 0
                        : GetSelectedClashOption() != other->GetSelectedClashOption() ? 1
                        : !hasSameBodies()                                            ? 2
                                                                                      : 3;
  for (int line = firstLine; line < 3; ++line)
    output << "  Error : Different BodyClashStatus : Not similar " << lines[line] << ".\n";
  return firstLine == 3 && ClashDetected() == other->ClashDetected();
}

// --- One body ---------------------------------------------------------------------------------------------------

Status::ZavfynBodyClashStatus(ZavBody* toTest, ZavBody* forComparing, std::shared_ptr<ZavRiloShapeBodySystem> system,
                              const ZavHoxJournalList* journal) {
  _State.toTest = toTest, _State.forComparing = forComparing, _State.system = std::move(system);
  if (!journal) return;
  _State.journal = std::make_shared<ZavHoxJournalList>(journal->GetConfiguration());
  journal->Duplicate(_State.journal.get());
  _State.journal->Tass();
}

static bool CreatesSystems(int option) {
  return option == ZavClashSolver_CreateOneSystem || option == ZavClashSolver_CreateSeveralSystems;
}

bool Status::ClashOptionAvailable(int option, int& nbBodyToCreate) const {
  if (option < 0 || option >= NbOptions) ZAV_THROW(InvalidInternalData);
  const int entry = _State.available[option];
  if (entry == 0) return false;
  if (CreatesSystems(option) != (entry > 0)) ZAV_THROW(InvalidInternalData);
  nbBodyToCreate = std::max(entry, 0);
  return true;
}

void Status::SetOptionAvailability(int option, bool available, int nbBodyToCreate) {
  if (option < 0 || option >= NbOptions) ZAV_THROW(InvalidInternalData);
  _State.available[option] = !available ? 0 : nbBodyToCreate ? nbBodyToCreate : -1;
}

bool Status::HasOptionWithBodiesToCreate() const {
  return std::any_of(_State.available.begin(), _State.available.end(), [](int entry) { return entry >= 1; });
}

void Status::SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains) {
  _State.domainsToKeep = domains;
  if (domains.IsEmpty() || _State.available[ZavClashSolver_CreateSeveralSystems] < 1) return;
  SetOptionAvailability(ZavClashSolver_CreateSeveralSystems, false);
  SetOptionAvailability(ZavClashSolver_CreateOneSystem, true, 1);
}

HRESULT Status::SetCallJoin(bool enable, double toleranceFactor) {
  _State.callJoin = enable, _State.callJoinToleranceFactor = toleranceFactor;
  return S_OK;
}

bool Status::IsCallJoinEnabled() const {
  return _State.callJoin || LibrarySwitches::WQX_ForceCallJoin != 0;
}

void Status::GetBodyList(ZavListPtrZavBody& bodies) const {
  GetBodyList(bodies, bodies);
  if (!_State.system) return;
  ZavListPtrZavBody held;
  _State.system->GetBodyList(held);
  held.RemoveNulls();
  bodies.Append(held);
}

void Status::GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const {
  if (_State.toTest) toTest.Append(_State.toTest);
  if (_State.forComparing) forComparing.Append(_State.forComparing);
}

// --- In an edit -------------------------------------------------------------------------------------------------

// Reports that lead from cells of one body to cells of the other, or from cell manifolds to cell manifolds; bodies that
// came in between are gone.
static void KeepReportsBetween(const ZavBody* from, const ZavBody* to, ZavHoxJournalList& journal) {
  const auto allIn = [](const ZavListPtrZavGeometry& objects, const ZavBody* body) {
    const ZavLiveBody* liveBody = ZavLiveBody::GetLiveBody(body);
    return std::all_of(objects.begin(), objects.end(), [&](const ZavGeometry* object) {
      if (const auto* cell = ZavCast<ZavCell>(object)) return body->Contains(cell);
      const auto* manifold = ZavCast<ZavCellManifold>(object);
      return manifold && liveBody && liveBody->Contains(manifold);
    });
  };
  for (ZavHoxJournalItem* item = journal.Next(nullptr); item;) {
    ZavHoxJournalItem* next = journal.Next(item);
    if (!allIn(item->GetFirstObjs(), from) || !allIn(item->GetLastObjs(), to)) journal.RemoveReport(item);
    item = next;
  }
}

void Status::CreatePersistentBodies(ZavPersistentCellInfra* infra) {
  if (!infra || !_State.system) return;
  const auto takeIn = [&](ZavBody* body) {
    ZavPersistentBody* persistent = infra->CreatePersistentBodyWithNoInfo(body);
    infra->AppendInputPersistentBody(persistent);
    return persistent;
  };
  if (!_PersistentForComparing && _State.forComparing) _PersistentForComparing = takeIn(_State.forComparing);
  if (!_PersistentToTest && _State.toTest) {
    if (!_State.journal || !_PersistentForComparing) {
      _PersistentToTest = takeIn(_State.toTest);
    } else {
      ZavHoxJournalList given(infra->GetSoftwareConfiguration()), cells(infra->GetSoftwareConfiguration());
      _State.journal->Duplicate(&given);
      KeepReportsBetween(_State.forComparing, _State.toTest, given);
      if (ZavLiveBody::GetLiveBody(_State.toTest))
        infra->CreateJournalOfCellsFromJournalOfCellManifolds(&given, &cells);
      else  // nobody has described a plain body: its journal tells of cells
        given.Duplicate(&cells);
      ZavfynJournalUtil::CompleteMinimalValidJournal(&cells, {_State.forComparing}, _State.toTest);
      _PersistentToTest = infra->CreatePersistentBodyFromJournal(_State.toTest, {_PersistentForComparing}, &cells);
      infra->AppendInputPersistentBody(_PersistentToTest);
    }
  }
  ZavListPtrZavBody held;
  _State.system->GetBodyList(held);
  for (ZavBody* body : held)
    if (body && !infra->GetPersistentBodyFromBody(body)) infra->CreatePersistentBodyWithNoInfo(body);
}

void Status::GetPersistentBodies(ZavListPtrZavPersistentBody& bodies) const {
  for (ZavPersistentBody* body : {_PersistentToTest, _PersistentForComparing})
    if (body) bodies.Append(body);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void Status::Stream(ZavMathStream& stream) const {
  stream.WriteShort(5, "version");
  stream.WriteObject(_State.toTest);
  stream.WriteObject(_State.forComparing);
  ZavfynBodySystemUtil::StreamSystem(_State.system.get(), stream);
  ZavfynBodyUtil::StreamJournal(stream, _State.journal.get());
  stream.WriteBoolean(_State.clashDetected, "ClashDetected");
  stream.WriteLong(_State.selectedOption, "SelectedOption");
  stream.WriteLong(NbOptions);
  for (int entry : _State.available) stream.WriteLong(entry, "ClashOptionAvailableList");
  stream.WriteLong(_State.domainsToKeep.Size());
  for (const ZavDomain* domain : _State.domainsToKeep) stream.WriteObject(domain);
  stream.WriteBoolean(_State.drawClosure, "_EnableDrawClosure");
  stream.WriteBoolean(IsCallJoinEnabled(), "_EnableCallJoin");
  stream.WriteDouble(_State.callJoinToleranceFactor, "_CallJoinToleranceFactorWithTheResolution");
}

void Status::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) {
  short version = -1;
  stream.ReadShort(version, "version");
  if (version < 0 || version > 5) ZAV_THROW(InvalidInternalData);
  State read;
  read.toTest = stream.ReadObject<ZavBody>(factory);
  read.forComparing = stream.ReadObject<ZavBody>(factory);
  read.system = ZavfynBodySystemUtil::UnStreamSystem(stream, factory);
  if (version >= 1) read.journal = ZavfynBodyUtil::UnStreamJournal(stream, &factory, configuration);
  stream.ReadBoolean(read.clashDetected, "ClashDetected");
  stream.ReadLong(read.selectedOption, "SelectedOption");
  const int nbOptions = stream.ReadCount();
  if (nbOptions > NbOptions) ZAV_THROW(InvalidInputData);
  for (int i = 0; i < nbOptions; ++i) stream.ReadLong(read.available[i], "ClashOptionAvailableList");
  if (version >= 2)
    for (int left = stream.ReadCount(); left > 0; --left)
      read.domainsToKeep.Append(stream.ReadObject<ZavDomain>(factory));
  if (version >= 3) stream.ReadBoolean(read.drawClosure, "_EnableDrawClosure");
  if (version >= 4) stream.ReadBoolean(read.callJoin, "_EnableCallJoin");
  if (version >= 5) stream.ReadDouble(read.callJoinToleranceFactor, "_CallJoinToleranceFactorWithTheResolution");
  _State = std::move(read);
  _PersistentToTest = _PersistentForComparing = nullptr;
}

void Status::Dump(ZavHoxOutput& output) const {
  const auto tagOf = [](const ZavBody* body) { return body ? body->GetTag() : 0; };
  output << "\n  Body To Test       = tag" << tagOf(_State.toTest) << "\n  Body For Comparing = tag"
         << tagOf(_State.forComparing) << "\n\n";
  ZavfynBodySystemUtil::DumpSystem(_State.system.get(), output);
  output << "\n  _EnableDrawClosure      = " << _State.drawClosure
         << "\n  _EnableCallJoin         = " << IsCallJoinEnabled()
         << "\n\n  _ClashDetected         = " << _State.clashDetected
         << "\n  _SelectedOption        = " << GetOptionName(_State.selectedOption)
         << "\n  _JournalBetweenBodies         = ";
  if (_State.journal) {
    output << "\n";
    _State.journal->Dump(output);
  } else {
    output << " NULL\n";
  }
  for (int option = 0; option < NbOptions; ++option)
    output << "  Available= " << (_State.available[option] != 0)
           << ",    nbBodyToCreate = " << std::max(_State.available[option], 0)
           << ",    OptionName = " << GetOptionName(option) << "\n";
}
