/*
 * Treats the clash statuses of several bodies as one: questions are put to the single statuses and
 * their answers combined, and settings are passed on to them. Entries of _Statuses may be null,
 * and streaming keeps their places. The statuses also share one body system, which UnStream
 * restores after reading and CleanAllBodySystem lets go.
 */
#include "ZavfynSystemClashStatus.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

using System = ZavfynSystemClashStatus;

// Appends to what the caller's vector already holds, nulls included. The pointers are plain views,
// and ownership stays with _Statuses.
void System::GetAllBodyClashStatus(std::vector<ZavfynBodyClashStatus*>& statuses) const {
  for (const auto& status : _Statuses) statuses.push_back(status.get());
}

bool System::ClashDetected() const {
  return std::any_of(_Statuses.begin(), _Statuses.end(),
                     [](const auto& each) { return each && each->ClashDetected(); });
}

// For the options from Union to Intersection, bodies without a clash are passed over, and at least
// one clash is required. Other options need the consent of each status present. If two of three
// bodies clash and want 1 and 2 new bodies, Union gives true and 3; with no clash at all it gives
// false and 0.
bool System::ClashOptionAvailable(int option, int& nbBodyToCreate) const {
  const bool combines = option >= ZavClashSolver_Union && option <= ZavClashSolver_Intersection;
  nbBodyToCreate = 0;
  bool anyClash = false;
  for (const auto& status : _Statuses) {
    if (!status) continue;
    const bool clashes = status->ClashDetected();
    anyClash |= clashes;
    if (combines && !clashes) continue;
    int count = 0;
    // One refusal settles the answer. The comma resets the count, so the caller does not see a
    // partial sum, and the value returned is false.
    if (!status->ClashOptionAvailable(option, count)) return nbBodyToCreate = 0, false;
    nbBodyToCreate += count;
  }
  return anyClash || !combines;
}

bool System::HasOptionWithBodiesToCreate() const {
  return std::any_of(_Statuses.begin(), _Statuses.end(),
                     [](const auto& each) { return each && each->HasOptionWithBodiesToCreate(); });
}

// The statuses must agree, and two different options throw. With no status to ask, the answer is
// ZavClashSolver_Unknown.
int System::GetSelectedClashOption() const {
  std::optional<int> selected;
  ForEach([&](const auto& status) {
    const int option = status.GetSelectedClashOption();
    if (selected && *selected != option) ZAV_THROW(InvalidInternalData);
    selected = option;
  });
  return selected.value_or(ZavClashSolver_Unknown);
}

HRESULT System::SetSelectedClashOption(int option) {
  ForEach([&](auto& status) { status.SetSelectedClashOption(option); });
  return S_OK;
}

void System::SetForceToKeepDomainList(const ZavListPtrZavDomain& domains) {
  ForEach([&](auto& status) { status.SetForceToKeepDomainList(domains); });
}
void System::SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains) {
  ForEach([&](auto& status) { status.SetForceToKeepDomainList_2(domains); });
}

// A failure does not stop the loop, so the remaining statuses still get the setting. A missing
// status counts as a failure, and of the returned codes only E_FAIL does.
HRESULT System::SetDrawClosure(bool enable) {
  HRESULT result = S_OK;
  for (const auto& status : _Statuses)
    if (!status || status->SetDrawClosure(enable) == E_FAIL) result = E_FAIL;
  return result;
}
HRESULT System::SetCallJoin(bool enable, double toleranceFactor) {
  HRESULT result = S_OK;
  for (const auto& status : _Statuses)
    if (!status || status->SetCallJoin(enable, toleranceFactor) == E_FAIL) result = E_FAIL;
  return result;
}

// The first status that offers a body wins, so the order of _Statuses matters.
ZavBody* System::GetBodyForOperatorConstructor() const {
  for (const auto& status : _Statuses)
    if (ZavBody* body = status ? status->GetBodyForOperatorConstructor() : nullptr) return body;
  return nullptr;
}
void System::GetBodyList(ZavListPtrZavBody& bodies) const {
  ForEach([&](const auto& status) { status.GetBodyList(bodies); });
}
void System::GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const {
  ForEach([&](const auto& status) { status.GetBodyList(toTest, forComparing); });
}

void System::CleanAllBodySystem() {
  ForEach([](auto& status) { status.SetBodySystem(nullptr); });
}
void System::CreatePersistentData(ZavPersistentCellInfra* infra) {
  ForEach([&](auto& status) { status.CreatePersistentBodies(infra); });
}
void System::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  ForEach([&](const auto& status) { status.GetPersistentBodies(bodies); });
}

// Each slot gets a flag before its content, which lets UnStream put nulls back in the same places.
void System::Stream(ZavMathStream& stream) const {
  stream.WriteLong(static_cast<std::int32_t>(_Statuses.size()), "");
  for (const auto& status : _Statuses) {
    stream.WriteBoolean(status != nullptr, "");
    if (status) status->Stream(stream);
  }
}

void System::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) {
  // Reading goes into a local list, so an exception halfway leaves _Statuses as it was. A count of
  // zero or less reads nothing.
  std::vector<std::unique_ptr<ZavfynBodyClashStatus>> read;
  for (int left = stream.ReadCount(""); left > 0; --left) {
    bool isThere = true;
    stream.ReadBoolean(isThere, "");
    read.push_back(isThere ? std::make_unique<ZavfynBodyClashStatus>() : nullptr);
    if (isThere) read.back()->UnStream(stream, factory, configuration);
  }
  std::shared_ptr<ZavRiloShapeBodySystem> system;  // one for all: each has written it
  // Each status comes back with a system of its own. Three statuses with three systems all end up
  // with the one taken from the first, so that a change made through one is seen by the others.
  for (const auto& status : read) {
    if (!status) continue;
    if (!system) system = status->GetBodySystem();
    status->SetBodySystem(system);
  }
  // The statuses read are added behind those already present, which are not cleared.
  std::move(read.begin(), read.end(), std::back_inserter(_Statuses));
}

void System::Dump(ZavHoxOutput& output) const {
  output << "  System\n";
  ForEach([&](const auto& status) { status.Dump(output); });
}
