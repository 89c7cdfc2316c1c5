/*
 * Looks for bodies that clash within a body system and runs a validate operator on them. A run
 * tests the bodies of each system in pairs and adds one son for a system with at least one clash;
 * the runner then runs all sons together. The operator works on the caller's systems in place and
 * keeps their state from construction apart, for repeated runs, records and dumps. The draw
 * closure switch is read while the sons are being built, so it has to be set before the run.
 */
#include "ZavRiloShapeSolveSystemOpe.h"

#include "OperatorIdentifiers.h"
#include "OwnedBodySystems.h"
#include "SystemInputs.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeValidateOpe.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynContext.h"

namespace {

// Records older than version 1 do not carry the flag, so the default of true applies to them. The
// systems come first in the layout.
struct SystemInputs {
  static constexpr short Newest = 1;
  OwnedBodySystems systems;
  bool drawClosure = true;
  void Exchange(ZavOperatorRecord& record) {
    systems.Exchange(record);
    if (record.Since(1)) record.Flag(drawClosure, "ActiveDrawClosure");
  }
};

class SolveSystemImpl : public ZavRiloShapeExtVectorialOperator {
 public:
  using Systems = ZavListPtrZavRiloShapeBodySystem;
  // The list holds plain pointers to the caller's systems, which therefore have to outlive the
  // last run. The second member keeps their state as it is now.
  SolveSystemImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, const Systems& systems)
      : ZavRiloShapeExtVectorialOperator(factory, ZavfynBodySystemUtil::GetBodiesForOperatorConstructor(systems),
                                         configuration),
        _Systems(systems),
        _InputSystems(systems) {}

  int RunPersistentOperator() override;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeSolveSystem; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

  bool drawClosure = true;
  // Filled by the replay loader, where the systems come from a record and no caller owns them.
  // Otherwise it stays empty.
  OwnedBodySystems owned;  // of a record

 private:
  ZavListPtrZavBody FindClashingBodies(const ZavRiloShapeBodySystem& system) const;
  void AddValidation(ZavRiloShapeBodySystem* system, const ZavListPtrZavBody& bodies);
  Systems _Systems;
  OwnedBodySystems _InputSystems;
};

int SolveSystemImpl::RunPersistentOperator() {
  CleanDataForRunner();
  // Puts back the state from construction, so that a repeated run looks for clashes in the inputs
  // and not in the results of the run before.
  if (GetNumberOfRun() > 1) _InputSystems.RestoreTo(_Systems);
  for (ZavRiloShapeBodySystem* system : _Systems) {
    // A null entry in the list counts as a system without clashes and gets no son.
    const ZavListPtrZavBody clashing = system ? FindClashingBodies(*system) : ZavListPtrZavBody();
    if (!clashing.IsEmpty()) AddValidation(system, clashing);
  }
  RunLiveShapeRunner(true);
  return 0;
}

ZavListPtrZavBody SolveSystemImpl::FindClashingBodies(const ZavRiloShapeBodySystem& system) const {
  ZavListPtrZavBody bodies, clashing;
  system.AppendBodies(bodies);
  // The lists count from 1, and each pair is met once: three bodies give 1-2, 1-3 and 2-3. With
  // fewer than two bodies the loop does not start.
  for (int i = 1; i < bodies.Size(); ++i)
    for (int j = i + 1; j <= bodies.Size(); ++j) {
      // Saves a clash computation that could add nothing. If 1-2 and 1-3 clash, both 2 and 3 are
      // already listed and the pair 2-3 is skipped.
      if (clashing.Contains(bodies[i]) && clashing.Contains(bodies[j])) continue;
      if (ZavfynBodyClashUtil::ComputeClash(bodies[i], bodies[j], GetPersistentContext()))
        clashing.AppendIfAbsent(ZavListPtrZavBody{bodies[i], bodies[j]});
    }
  return clashing;
}

// All clashing bodies of a system go into a single validation, even when they form separate
// groups: clashes 1-2 and 3-4 give one son with four bodies.
void SolveSystemImpl::AddValidation(ZavRiloShapeBodySystem* system, const ZavListPtrZavBody& bodies) {
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), journal.get());
  auto validate = ZavCreateRiloShapeValidate(GetFactory(), &data, bodies);
  if (!validate) ZAV_THROW(InvalidInternalData);
  if (!drawClosure) validate->DisableDrawClosure();
  AddDataForRunner(system, std::move(validate), std::move(journal));
}

void SolveSystemImpl::RequireDefinitionOfInputAndOutputObjects() {
  ZavListPtrZavBody bodies;
  // Uses the saved systems, so the definition names the input bodies even after a run has changed
  // the caller's systems.
  ZavfynBodySystemUtil::GetBodyList(_InputSystems.Get(), bodies);
  for (ZavBody* body : bodies) AddInputBody(body, 33);
  ZavRiloShapeExtVectorialOperator::RequireDefinitionOfInputAndOutputObjects();
}

void SolveSystemImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtVectorialOperator::WriteInput(stream);
  // Writes the saved state, so a record made after a run still describes the inputs and nothing
  // has to be restored around the writing.
  WriteSystemInputs(stream, ZavLiveInputs<SystemInputs>{{_InputSystems, drawClosure}, ZavRiloShapeInputs(*this)});
}

void SolveSystemImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------------------------\n";
  output << line << "#              SolveSystem            \n"
         << line << "  _DrawClosure = " << (drawClosure ? "TRUE" : "FALSE") << "\n\n";
  ZavfynBodySystemUtil::DumpList(_InputSystems.Get(), output);
  output << "\n";
  // Until a run has taken place the caller's systems have no result to show, so the second list is
  // left out.
  if (!GetNumberOfRun()) return;
  output << "  -------------------- Systems after run --------------------\n";
  ZavfynBodySystemUtil::DumpList(_Systems, output);
  output << "\n";
}

}  // namespace

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeSolveSystemOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSolveSystemOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSolveSystem;
}
void Front::DisableDrawClosure() {
  auto* implementation = static_cast<SolveSystemImpl*>(RequireExtensible());
  // Changes the flag for sons still to be built; those already handed to the runner keep their
  // setting. The cast to void gives both branches of the conditional the same type.
  implementation ? void(implementation->drawClosure = false) : ZavHoxnull();
}

std::unique_ptr<Front> ZavCreateRiloShapeSolveSystemOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                        const ZavListPtrZavRiloShapeBodySystem& systems) {
  // A missing factory or data gives a null result, while systems without a usable body throw.
  if (!factory || !data) return ZavHoxnull(), nullptr;
  if (!ZavfynBodySystemUtil::GetBodyForOperatorConstructor(systems)) ZAV_THROW(InvalidInputData);
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<SolveSystemImpl>(factory, data->GetSoftwareConfiguration(), systems));
}

std::unique_ptr<Front> ZavLoadRiloShapeSolveSystem(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, SystemInputs>(stream, scale, [](auto& recorded, SystemInputs& in) {
    auto front = ZavCreateRiloShapeSolveSystemOpe(recorded.factory, &recorded.data, in.systems.Get());
    auto* implementation = static_cast<SolveSystemImpl*>(front->RequireExtensible());
    // The create function takes nothing but the systems, so the flag and the ownership are set on
    // the implementation before the front is returned.
    implementation->drawClosure = in.drawClosure, implementation->owned = in.systems;
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSolveSystem)
