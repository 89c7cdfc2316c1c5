/*
 * Decides whether one volume can be swept and, on request, in which directions. The run takes the
 * given elements or hunts for them and looks for a group that covers the volume and passes the
 * tests. If none does, it tries again with merged start and target sides, and finally it adds the
 * ways that the judge finds. The verdict and the directions are shared by these steps and read by
 * the front afterwards, so settings belong before the run and queries after it.
 */
#include "ZavfynSweepabilityCheckerOpe.h"

#include "InterfaceTests.h"
#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "StartTargetMerge.h"
#include "VolumesInRun.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavPersistentCellInfra.h"
#include "ZavSweepJudge.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

namespace {

// Only the flag is recorded and compared; a change in the directions alone is not seen as a
// difference.
struct Verdict {
  static constexpr short Newest = 2;
  bool isSweepable = false;
  void Exchange(ZavOperatorRecord& record) { record.Flag(isSweepable, "IsSweepable"); }
  bool IsSameAs(const Verdict& before, ZavHoxOutput&, int) const { return isSweepable == before.isSweepable; }
  void Dump(ZavHoxOutput& output) const { output << (isSweepable ? "Sweepable\n" : "Not Sweepable\n"); }
  void DumpRecorded(ZavHoxOutput& output) const { output << "Reference Sweepability: ", Dump(output); }
};

}  // namespace

class ZavfynSweepabilityCheckerImpl : public ZavfynRecordedAnalysis<Verdict> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepabilityChecker; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  Verdict GetFindings() const override { return {isSweepable}; }

  // Borrowed, so it has to outlive the run. When it is null, the run finds elements itself and
  // keeps them in _Hunted.
  ZavfynSweepableElementContext* given = nullptr;
  // These faces take precedence: persistentInterfaces is turned into faces only while this list is
  // empty.
  ZavListPtrZavFace interfaces;
  ZavListPtrZavPersistentFace persistentInterfaces;
  ZavListPtrZavBody neighbours;
  bool computesDirections = false, colorizes = false;

  bool isSweepable = false;
  // Filled only when computesDirections is set.
  std::vector<std::unique_ptr<ZavfynAPSweepDirection>> directions;

 private:
  const char* GetTitle() const override { return "|           Sweepability Checker            |"; }
  int GetTraceNumber() const override { return 77; }
  ZavListPtrZavFace GetInterfaces();
  int Decide(ZavfynSweepableElementContext& elements, const ZavSweepJudge& judge);
  void Judge(const ZavfynSweepableElementGroup& group, const ZavSweepJudge& judge);
  void AddOtherWays(const ZavfynSweepableElementContext& elements, const ZavSweepJudge& judge);
  void AddDirections(const ZavfynSweepableElementGroup& group, bool mayStartBeTarget, bool mayTargetBeTarget);

  std::unique_ptr<ZavfynSweepableElementContext> _Hunted;
};

int ZavfynSweepabilityCheckerImpl::RunPersistentOperator() {
  isSweepable = false;
  directions.clear();
  _Hunted = given ? nullptr : HuntElements(*this, *GetInputPersistentBody());
  if (!given && !_Hunted) return 1;
  const BorrowedElements borrowed(given ? *given : *_Hunted, this);
  ZavfynSweepableElementContext& elements = borrowed.Get();
  // Tells the judge which neighbour has a face too, as an index from 0 into neighbours, or -1 for
  // none. The volume itself is skipped in case it is in the list, since it contains its own faces.
  const ZavSweepJudge judge(*GetInputBodyWithCheck(), [&](const ZavFace* face) {
    const auto holds = [&](const ZavBody* body) { return body != GetInputBody() && body->Contains(face); };
    const auto found = std::find_if(neighbours.begin(), neighbours.end(), holds);
    return found == neighbours.end() ? -1 : static_cast<int>(found - neighbours.begin());
  });
  int status = Decide(elements, judge);
  // Judge turns down ends made of several sides, so a first no may change once such sides are
  // merged. A stopped or failed first attempt gets no second one.
  if (!isSweepable && status == 0)
    if (const std::vector<ZavfynSideHashTable> merges = FindStartTargetMerges(elements); !merges.empty()) {
      // Lives only in this block. Directions found with it stay valid because AddDirections copies
      // the faces out of the sides.
      const auto merged = elements.CreateMergedSidesContext(merges);
      status = merged->ComputeSweepableElements();
      if (status == 0) status = Decide(*merged, judge);
    }
  // Works with the unmerged elements, whose sides only supply the walls here.
  if (status == 0) AddOtherWays(elements, judge);
  if (status == 0 && colorizes) {
    ZavListPtrZavFace faces;
    GetInputBody()->GetAllFaces(faces);
    ZavfynUtilDebug::PutColorOnList(faces, 15, isSweepable ? 15 : 8, isSweepable ? 0 : 2);
  }
  return status;
}

// Also feeds the record, so persistent interfaces are stored there as plain faces.
ZavListPtrZavFace ZavfynSweepabilityCheckerImpl::GetInterfaces() {
  ZavListPtrZavFace faces = interfaces;
  if (faces.IsEmpty())
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(persistentInterfaces, GetInputPersistentBody(),
                                                                     faces);
  return faces;
}

// A volume is sweepable when one group of elements between the same ends covers it and nothing speaks against it.
int ZavfynSweepabilityCheckerImpl::Decide(ZavfynSweepableElementContext& elements, const ZavSweepJudge& judge) {
  ZavListPtrZavFace all;
  GetInputBodyWithCheck()->GetAllFaces(all);
  for (const auto& group : elements.GetSameStartTargetGroups()) {
    // One sweepable group settles the question; further groups matter only when directions are
    // wanted.
    if (isSweepable && !computesDirections) break;
    // A group that leaves out a face would cover just a part of the volume.
    if (group->GetAllFaces().IsSameSet(all)) Judge(*group, judge);
  }
  // A stop counts as failure, which keeps the run from going on to its later steps.
  return IsStopped() ? 1 : 0;
}

void ZavfynSweepabilityCheckerImpl::Judge(const ZavfynSweepableElementGroup& group, const ZavSweepJudge& judge) {
  const InterfaceTests tests(GetInterfaces(), neighbours);
  // The elements of a group have the same ends, so the first one, elements[1], stands for the
  // others wherever ends are read below.
  const ZavListPtrZavfynSweepableElement& elements = group.GetSweepableElements();
  // Filled by CheckStartTarget and read only after it has passed. They tell on which of the two
  // ends a sweep may finish.
  bool mayStartBeTarget, mayTargetBeTarget;
  if (!tests.CheckRibbonSides(group) || !tests.CheckStartTarget(group, mayStartBeTarget, mayTargetBeTarget)) return;
  // An end of several sides has a ridge that the mesh would not follow.
  if (elements[1]->GetStartSides().Size() != 1 || elements[1]->GetTargetSides().Size() != 1) return;
  // A group is turned down only if this holds for each of its elements and the versioning switch
  // is on; a single element that is open, for instance, lets the group through.
  const auto isTurnedBesideTurned = [](const ZavfynSweepableElement* element) {
    return element->IsClosed() && element->IsRevolution() && element->IsNeighbourRevolution();
  };
  if (GetWeekVersioning("AP_RevolutionConstraints", 0, false) &&
      std::all_of(elements.begin(), elements.end(), isTurnedBesideTurned))
    return;
  if (!judge.CanSweep(elements[1]->GetStartFaces(), elements[1]->GetTargetFaces())) return;
  isSweepable = true;
  if (computesDirections) AddDirections(group, mayStartBeTarget, mayTargetBeTarget);
}

void ZavfynSweepabilityCheckerImpl::AddDirections(const ZavfynSweepableElementGroup& group, bool mayStartBeTarget,
                                                  bool mayTargetBeTarget) {
  // Keeps the grouping into sides but takes only their faces, so a direction does not depend on
  // the elements it came from.
  const auto copy = [](const ZavfynSweepableElementSide::Sides& sides) {
    ZavfynAPSweepDirection::Sides faces;
    for (const ZavfynSweepableElementSide* side : sides) faces.push_back(side->GetFaces());
    return faces;
  };
  // Elements next to each other may have a ribbon side in common, which should be listed once.
  ZavfynSweepableElementSide::Sides walls;
  for (const ZavfynSweepableElement* element : group.GetSweepableElements())
    walls.AppendIfAbsent(element->GetRibbonSides());
  const auto ribbon = copy(walls), start = copy(group.GetSweepableElements()[1]->GetStartSides()),
             target = copy(group.GetSweepableElements()[1]->GetTargetSides());
  // Same walls with the ends swapped. If both ends may be targets, two directions come out, there
  // and back; if only the start may be, just the second one does.
  if (mayTargetBeTarget) directions.push_back(std::make_unique<ZavfynAPSweepDirection>(ribbon, start, target));
  if (mayStartBeTarget) directions.push_back(std::make_unique<ZavfynAPSweepDirection>(ribbon, target, start));
}

// Elements are made of sides that go on gently. Some volumes can be swept between others.
void ZavfynSweepabilityCheckerImpl::AddOtherWays(const ZavfynSweepableElementContext& elements,
                                                 const ZavSweepJudge& judge) {
  // With a yes already found and no directions wanted, there is nothing left to add.
  if (isSweepable && !computesDirections) return;
  for (const auto& [start, target] : judge.FindWays()) {
    isSweepable = true;
    // Orientation counts: a known direction from A to B is not the same as a way from B to A. The
    // bindings get new names in the capture because C++17 does not let a lambda capture structured
    // bindings directly.
    const auto isSame = [&, &from = start, &to = target](const auto& known) {
      return known->GetStartFaces().IsSameSet(from) && known->GetTargetFaces().IsSameSet(to);
    };
    if (!computesDirections || std::any_of(directions.begin(), directions.end(), isSame)) continue;
    ZavfynAPSweepDirection::Sides walls;
    // What is neither start nor target is wall. A side {F, G} with F in start gives the wall {G};
    // a side that lies wholly in the ends leaves nothing and is skipped.
    for (const ZavfynSweepableElementSide* side : elements.GetSides())
      if (const ZavListPtrZavFace wall = side->GetFaces().Difference(start).Difference(target); !wall.IsEmpty())
        walls.push_back(wall);
    directions.push_back(std::make_unique<ZavfynAPSweepDirection>(walls, ZavfynAPSweepDirection::Sides{start},
                                                                  ZavfynAPSweepDirection::Sides{target}));
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
// The order of the calls in Exchange is the layout of the record. Colouring is not part of it, so
// a loaded checker does not colour unless told to.
struct CheckerInputs {
  static constexpr short Newest = 2;
  std::shared_ptr<ZavfynSweepableElementContext> elements;  // empty: found anew
  ZavListPtrZavFace interfaces;
  ZavListPtrZavBody neighbours;
  bool computesDirections = false;

  void Exchange(ZavOperatorRecord& record) {
    ZavfynSweepableElementContext::Exchange(record, elements);
    record.Objects(interfaces);
    record.Objects(neighbours);
    record.Flag(computesDirections, "ComputeSweepDirectionList");
  }
};
}  // namespace

void ZavfynSweepabilityCheckerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  // When no elements were given, those hunted by the run are passed on, or null if there are none
  // yet.
  ZavWriteInputs(stream, CheckerInputs{GetElementsToRecord(*this, given ? given : _Hunted.get()), GetInterfaces(),
                                       neighbours, computesDirections});
}

std::unique_ptr<ZavfynSweepabilityCheckerOpe> ZavLoadfynSweepabilityChecker(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynSweepabilityCheckerOpe, CheckerInputs>(
      stream, 1, [&](auto& recorded, CheckerInputs& inputs) {
        auto checker = ZavCreatefynSweepabilityCheckerOpe(recorded.factory, recorded.data, *recorded.GetBody());
        // Elements are set only if the record holds some; otherwise given stays null and the
        // replay hunts for them.
        if (inputs.elements->GetNbSweepableElements() > 0) checker->SetSEContext(inputs.elements.get());
        checker->SetInterfaces(inputs.interfaces);
        checker->SetNeighbourBodies(inputs.neighbours);
        checker->SetComputeSweepDirections(inputs.computesDirections);
        // The checker holds a bare pointer to the elements, so their owner has to be kept beyond
        // this lambda. Interfaces and neighbours are copied as lists by the setters.
        KeepForReplay(stream, inputs);
        return checker;
      });
}
ZAV_REPLAY_LOADER(fynSweepabilityChecker)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynSweepabilityCheckerOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynSweepabilityChecker;
}
void Front::SetSEContext(ZavfynSweepableElementContext* context) {
  Implementation().given = context;
}
void Front::SetInterfaces(const ZavListPtrZavFace& faces) {
  Implementation().interfaces = faces;
}
void Front::SetInterfaces(const ZavListPtrZavPersistentFace& faces) {
  Implementation().persistentInterfaces = faces;
}
void Front::SetNeighbourBodies(const ZavListPtrZavBody& bodies) {
  Implementation().neighbours = bodies;
}
// Null entries and persistent bodies without a plain body are dropped, because the run calls the
// neighbours without testing for null.
void Front::SetNeighbourBodies(const ZavListPtrZavPersistentBody& bodies) {
  ZavListPtrZavBody plain;
  for (const ZavPersistentBody* body : bodies)
    if (body && body->GetBody()) plain.Append(body->GetBody());
  SetNeighbourBodies(plain);
}
void Front::SetComputeSweepDirections(bool compute) {
  Implementation().computesDirections = compute;
}
void Front::SetColorizeBody(bool colorize) {
  Implementation().colorizes = colorize;
}
bool Front::GetSweepability() const {
  return Implementation().isSweepable;
}
// Hands out copies of the directions, so the checker keeps its own and can be asked again. If
// directions were not requested, the result has none even for a sweepable volume; GetSweepability
// gives the verdict itself.
std::unique_ptr<ZavfynAPSweepableBody> Front::GetSweepableBody() const {
  auto body = std::make_unique<ZavfynAPSweepableBody>(Implementation().GetInputBodyWithCheck());
  for (const auto& direction : Implementation().directions)
    body->AppendSweepDirection(std::make_unique<ZavfynAPSweepDirection>(*direction));
  return body;
}

std::unique_ptr<Front> ZavCreatefynSweepabilityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body,
                                                          ZavfynSweepableElementContext* elements) {
  auto checker = CreateAnalysis<Front, ZavfynSweepabilityCheckerImpl>(factory, data, body);
  // The elements may be null, in which case the run finds its own.
  if (checker) checker->SetSEContext(elements);
  return checker;
}
std::unique_ptr<Front> ZavCreatefynSweepabilityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                          ZavPersistentBody& body, ZavPersistentCellInfra& infra,
                                                          ZavfynSweepableElementContext* elements) {
  auto checker = CreateAnalysis<Front, ZavfynSweepabilityCheckerImpl>(factory, data, body, infra);
  if (checker) checker->SetSEContext(elements);
  return checker;
}
