/*
 * Gathers the clash results of several systems and answers for them as one. A clash in one system
 * counts for the whole, an option is offered just when every system offers it, and the numbers of
 * bodies to create are added up. Choices and settings are passed on to each system. The object
 * owns its systems and holds no null among them, which is why the loops use them without a test.
 * Reading and comparing keep the order of the systems, as bodies are matched by position.
 */
#include <algorithm>

#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavfynSystemClashStatus.h"

using Status = ZavRiloShapeClashStatus;

Status::ZavRiloShapeClashStatus() = default;
Status::~ZavRiloShapeClashStatus() = default;

void Status::AppendSystemClashStatus(std::unique_ptr<ZavfynSystemClashStatus> status) {
  // Null means a system with nothing to tell. Dropping it here keeps the list free of nulls.
  if (status) _Systems.push_back(std::move(status));
}

bool Status::ClashDetected() const {
  // With no systems the answer is false.
  return std::any_of(_Systems.begin(), _Systems.end(), [](const auto& each) { return each->ClashDetected(); });
}

// Counts of 1 and 2 give 3, but if a third system lacks the option, the answer is false and the
// count goes back to 0.
bool Status::ClashOptionAvailable(int option, int& nbBodyToCreate) const {
  nbBodyToCreate = 0;
  for (const auto& system : _Systems) {
    int count = 0;
    if (!system->ClashOptionAvailable(option, count)) return nbBodyToCreate = 0, false;
    nbBodyToCreate += count;
  }
  // With no systems the loop refuses nothing, so this test makes the answer false.
  return !_Systems.empty();
}

HRESULT Status::SetSelectedClashOption(int option) {
  int count = 0;
  // ZavClashSolver_CreateOneSystem is accepted without asking the systems. Any other option must
  // be available in all of them, or S_FALSE comes back and no system has been changed.
  if (option != ZavClashSolver_CreateOneSystem && !ClashOptionAvailable(option, count)) return S_FALSE;
  for (const auto& system : _Systems) system->SetSelectedClashOption(option);
  return S_OK;
}

int Status::GetSelectedClashOption() const {
  // The first system speaks for the rest, because SetSelectedClashOption gives them all the same
  // option. A system added later keeps its own and is not looked at here.
  return _Systems.empty() ? ZavClashSolver_Unknown : _Systems[0]->GetSelectedClashOption();
}

void Status::SetForceToKeepDomainList(const ZavListPtrZavDomain& domains) {
  for (const auto& system : _Systems) system->SetForceToKeepDomainList(domains);
}
void Status::SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains) {
  for (const auto& system : _Systems) system->SetForceToKeepDomainList_2(domains);
}

HRESULT Status::SetDrawClosure(bool enable) {
  // A failure does not stop the loop, so the remaining systems still get the setting. Just E_FAIL
  // is passed on; another status such as S_FALSE ends up as S_OK.
  HRESULT result = S_OK;
  for (const auto& system : _Systems)
    if (system->SetDrawClosure(enable) == E_FAIL) result = E_FAIL;
  return result;
}
HRESULT Status::SetCallJoin(bool enable, double toleranceFactor) {
  // Failures are gathered as in SetDrawClosure.
  HRESULT result = S_OK;
  for (const auto& system : _Systems)
    if (system->SetCallJoin(enable, toleranceFactor) == E_FAIL) result = E_FAIL;
  return result;
}

// --- For operators ----------------------------------------------------------------------------------------------

void Status::GetAllBodyClashStatus(std::vector<ZavfynBodyClashStatus*>& statuses) const {
  for (const auto& system : _Systems) system->GetAllBodyClashStatus(statuses);
  // The whole vector is cleared of nulls, including those the caller may have put in, so AreEqual
  // can use the entries directly.
  std::erase(statuses, nullptr);
}

ZavBody* Status::GetBodyForOperatorConstructor() const {
  // The first system that can name a body wins; null means that none could.
  for (const auto& system : _Systems)
    if (ZavBody* body = system->GetBodyForOperatorConstructor()) return body;
  return nullptr;
}

void Status::GetBodyList(ZavListPtrZavBody& bodies) const {
  for (const auto& system : _Systems) system->GetBodyList(bodies);
}
void Status::GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const {
  for (const auto& system : _Systems) system->GetBodyList(toTest, forComparing);
}
void Status::CreatePersistentData(ZavPersistentCellInfra* infra) {
  for (const auto& system : _Systems) system->CreatePersistentData(infra);
}
void Status::GetPersistentBodiesNecessaryForNextRun(ZavListPtr<ZavPersistentBody>& bodies) const {
  for (const auto& system : _Systems) system->GetPersistentBodiesNecessaryForNextRun(bodies);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void Status::Stream(ZavMathStream& stream) const {
  stream.WriteLong(static_cast<std::int32_t>(_Systems.size()));
  for (const auto& system : _Systems) {
    // The flag is true for each stored system, since no null gets in. The reader still accepts
    // false, which it takes as an entry with no data behind it.
    stream.WriteBoolean(true);
    system->Stream(stream);
  }
}

// Adds what is read to what is there; nothing when the record is damaged.
void Status::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) {
  // Systems are read into a local list and moved over after the loop, so an exception halfway
  // leaves the present ones as they were.
  std::vector<std::unique_ptr<ZavfynSystemClashStatus>> read;
  for (int left = stream.ReadCount(); left > 0; --left) {
    bool isThere = false;
    stream.ReadBoolean(isThere);
    if (!isThere) continue;
    read.push_back(std::make_unique<ZavfynSystemClashStatus>());
    read.back()->UnStream(stream, factory, configuration);
  }
  for (auto& system : read) _Systems.push_back(std::move(system));
}

void Status::Dump(ZavHoxOutput& output) const {
  const char* const line = "----------------------------------------------\n";
  output << "LiveShapeClashStatus (Synthesis)\n"
         << line << "  _ClashDetected = " << (ClashDetected() ? "TRUE" : "FALSE") << "\n";
  for (int option = 0; option < ZavfynBodyClashStatus::NbOptions; ++option) {
    int count = 0;
    // An unavailable option is printed with a count of 0, because the call resets the count when
    // it refuses.
    const bool available = ClashOptionAvailable(option, count);
    output << "  Available= " << (available ? "TRUE" : "FALSE") << ",    nbBodyToCreate = " << count
           << ",    OptionName = " << ZavfynClashStatus::GetOptionName(option) << "\n";
  }
  output << "\nLiveShapeClashStatus (All elements)\n" << line;
  if (_Systems.empty()) output << "No clash, then no bodyClashStatus recorded\n";
  for (const auto& system : _Systems) system->Dump(output);
}

bool Status::AreEqual(const ZavRiloShapeClashStatus* reference, ZavHoxOutput& differences) const {
  if (!reference) return differences << "  Error : ClashStatus Result / No ClashStatus Reference\n", false;
  std::vector<ZavfynBodyClashStatus*> mine, others;
  GetAllBodyClashStatus(mine);
  reference->GetAllBodyClashStatus(others);
  // The statuses are compared by position, so the numbers must agree before the loop may index
  // both lists. The same statuses in another order count as different.
  if (mine.size() != others.size()) {
    differences << "  Error : " << mine.size() << " Clash Result / " << others.size() << " Clash Reference\n";
    return false;
  }
  bool areEqual = true;
  for (std::size_t i = 0; i < mine.size(); ++i) {
    // A difference does not end the loop, so one comparison reports them all. Positions are
    // printed from 1: index 0 appears as BodyClashStatus(1).
    if (mine[i]->AreEqual(others[i], differences)) continue;
    differences << "  Error : BodyClashStatus(" << i + 1 << ") isn't equal to the Reference\n";
    areEqual = false;
  }
  return areEqual;
}
