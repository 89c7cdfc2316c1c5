#include "ZavfynSweepabilityCheckerOpe.h"

#include "InterfaceTests.h"
#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "StartTargetMerge.h"
#include "TopologicalBasic.h"
#include "VolumesInRun.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavJexTopoUtilities.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

namespace {

struct Verdict {
  static constexpr short Newest = 2;
  bool isSweepable = false;
  void Exchange(ZavOperatorRecord& record) { record.Flag(isSweepable, "IsSweepable"); }
  bool IsSameAs(const Verdict& other) const { return isSweepable == other.isSweepable; }
  void Dump(ZavHoxOutput& output) const { output << (isSweepable ? "Sweepable\n" : "Not Sweepable\n"); }
};

}  // namespace

class ZavfynSweepabilityCheckerImpl : public ZavfynRecordedAnalysis<Verdict> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepabilityChecker; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  Verdict GetFindings() const override { return {isSweepable}; }

  ZavfynSweepableElementContext* given = nullptr;
  ZavListPtrZavFace interfaces;
  ZavListPtrZavPersistentFace persistentInterfaces;
  ZavListPtrZavBody neighbours;
  bool computesDirections = false, colorizes = false;

  bool isSweepable = false;
  std::vector<std::unique_ptr<ZavfynAPSweepDirection>> directions;

 private:
  const char* GetTitle() const override { return "|           Sweepability Checker            |"; }
  int GetTraceNumber() const override { return 77; }
  ZavListPtrZavFace GetInterfaces();
  bool LeaveNoRoom(const ZavListPtrZavFace& walls, const ZavListPtrZavFace& end) const;
  bool IsCrumpled(const ZavfynSweepableElementSide& wall, const ZavfynSweepableElement& element) const;
  int Decide(ZavfynSweepableElementContext& elements);
  void Judge(const ZavfynSweepableElementGroup& group);
  void AddDirections(const ZavfynSweepableElementGroup& group, bool mayStartBeTarget, bool mayTargetBeTarget);
};

int ZavfynSweepabilityCheckerImpl::RunPersistentOperator() {
  isSweepable = false;
  directions.clear();
  const auto hunted = given ? nullptr : HuntElements(*this, *GetInputPersistentBody());
  if (!given && !hunted) return 1;
  const BorrowedElements borrowed(given ? *given : *hunted, this);
  ZavfynSweepableElementContext& elements = borrowed.Get();
  int status = Decide(elements);
  if (!isSweepable && status == 0)
    if (const std::vector<ZavfynSideHashTable> merges = FindStartTargetMerges(elements); !merges.empty()) {
      const auto merged = elements.CreateMergedSidesContext(merges);
      status = merged->ComputeSweepableElements();
      if (status == 0) status = Decide(*merged);
    }
  if (status == 0 && colorizes) {
    ZavListPtrZavFace faces;
    GetInputBody()->GetAllFaces(faces);
    ZavfynUtilDebug::PutColorOnList(faces, 15, isSweepable ? 15 : 8, isSweepable ? 0 : 2);
  }
  return status;
}

ZavListPtrZavFace ZavfynSweepabilityCheckerImpl::GetInterfaces() {
  ZavListPtrZavFace faces = interfaces;
  if (faces.IsEmpty())
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(persistentInterfaces, GetInputPersistentBody(),
                                                                     faces);
  return faces;
}

// A volume is sweepable when one group of elements between the same ends covers it and nothing speaks against it.
int ZavfynSweepabilityCheckerImpl::Decide(ZavfynSweepableElementContext& elements) {
  ZavListPtrZavFace all;
  GetInputBodyWithCheck()->GetAllFaces(all);
  for (const auto& group : elements.GetSameStartTargetGroups()) {
    if (isSweepable && !computesDirections) break;
    if (group->GetAllFaces().IsSameSet(all)) Judge(*group);
  }
  return IsStopped() ? 1 : 0;
}

// At an inner corner, or so sharply that no element fits between them. Faces that are tangent in the middle of their
// edge do not count.
bool ZavfynSweepabilityCheckerImpl::LeaveNoRoom(const ZavListPtrZavFace& walls, const ZavListPtrZavFace& end) const {
  constexpr double MostBend = 165 * ZavDegreeToRadian;
  const ZavBody* body = GetInputBody();
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetCommonEdges(walls, end, edges);
  return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
    ZavListPtrZavFace faces;
    body->GetBnddFaces(edge, faces);
    double bend = 0;
    TopologicalBasic::GetAngle(edge, faces[1], faces[2], edge->GetLimits().GetMiddle(), bend, body->GetShell(faces[1]));
    if (bend > MostBend) return true;
    return bend >= ZavSmoothAngle && TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity() == -1;
  });
}

// Rounds can lead from one side of an edge to the other, so that a wall is folded. It can be meshed only where the fold
// runs all along it: then each of its faces has four corners.
bool ZavfynSweepabilityCheckerImpl::IsCrumpled(const ZavfynSweepableElementSide& wall,
                                               const ZavfynSweepableElement& element) const {
  constexpr double Fold = 45 * ZavDegreeToRadian;
  const ZavListPtrZavFace& faces = wall.GetFaces();
  ZavListPtrZavEdge edges;
  if (faces.Size() > 1) ZavRiloShapeUtilities::GetInternalEdges(faces, edges);
  const auto isFold = [&](const ZavEdge* edge) {
    return TopologicalBasic::GetGlobalSharpness(edge, GetInputBody(), Fold).GetKind() == ZavTopSharpness::Sharp;
  };
  return std::any_of(edges.begin(), edges.end(), isFold) &&
         !std::all_of(faces.begin(), faces.end(),
                      [&](const ZavFace* face) { return IsQuadrangularFace(*face, wall, element); });
}

void ZavfynSweepabilityCheckerImpl::Judge(const ZavfynSweepableElementGroup& group) {
  const InterfaceTests tests(GetInterfaces(), neighbours);
  const ZavListPtrZavfynSweepableElement& elements = group.GetSweepableElements();
  const ZavListPtrZavFace start = elements[1]->GetStartFaces(), target = elements[1]->GetTargetFaces();
  const ZavListPtrZavFace walls = group.GetRibbonFaces();
  const auto isRing = [](const ZavFace* wall) { return wall->GetNbLoops() > 1; };  // it has no corners to mesh between
  bool mayStartBeTarget, mayTargetBeTarget;
  if (!tests.CheckRibbonSides(group) || !tests.CheckStartTarget(group, mayStartBeTarget, mayTargetBeTarget)) return;
  // An end of several sides has a ridge that the mesh would not follow.
  if (elements[1]->GetStartSides().Size() != 1 || elements[1]->GetTargetSides().Size() != 1) return;
  if (ZavJexTopoUtilities::AreConnected(start, target)) return;
  if (std::any_of(walls.begin(), walls.end(), isRing) || LeaveNoRoom(walls, start) || LeaveNoRoom(walls, target))
    return;
  const auto isTurnedBesideTurned = [](const ZavfynSweepableElement* element) {
    return element->IsClosed() && element->IsRevolution() && element->IsNeighbourRevolution();
  };
  if (GetWeekVersioning("AP_RevolutionConstraints", 0, false) &&
      std::all_of(elements.begin(), elements.end(), isTurnedBesideTurned))
    return;
  for (const ZavfynSweepableElement* element : elements)
    for (const ZavfynSweepableElementSide* wall : element->GetRibbonSides())
      if (IsCrumpled(*wall, *element)) return;
  isSweepable = true;
  if (computesDirections) AddDirections(group, mayStartBeTarget, mayTargetBeTarget);
}

void ZavfynSweepabilityCheckerImpl::AddDirections(const ZavfynSweepableElementGroup& group, bool mayStartBeTarget,
                                                  bool mayTargetBeTarget) {
  const auto copy = [](const ZavfynSweepableElementSide::Sides& sides) {
    ZavfynAPSweepDirection::Sides faces;
    for (const ZavfynSweepableElementSide* side : sides) faces.push_back(side->GetFaces());
    return faces;
  };
  ZavfynSweepableElementSide::Sides walls;
  for (const ZavfynSweepableElement* element : group.GetSweepableElements())
    walls.AppendIfAbsent(element->GetRibbonSides());
  const auto ribbon = copy(walls), start = copy(group.GetSweepableElements()[1]->GetStartSides()),
             target = copy(group.GetSweepableElements()[1]->GetTargetSides());
  if (mayTargetBeTarget) directions.push_back(std::make_unique<ZavfynAPSweepDirection>(ribbon, start, target));
  if (mayStartBeTarget) directions.push_back(std::make_unique<ZavfynAPSweepDirection>(ribbon, target, start));
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
struct CheckerInputs {
  static constexpr short Newest = 2;
  std::shared_ptr<ZavfynSweepableElementContext> elements;  // none: found anew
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
  ZavWriteInputs(stream, CheckerInputs{Lent(given), GetInterfaces(), neighbours, computesDirections});
}

std::unique_ptr<ZavfynSweepabilityCheckerOpe> ZavLoadfynSweepabilityChecker(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynSweepabilityCheckerOpe, CheckerInputs>(
      stream, 1, [&](auto& recorded, CheckerInputs& inputs) {
        auto checker = ZavCreatefynSweepabilityCheckerOpe(recorded.factory, recorded.data, *recorded.GetBody());
        checker->SetSEContext(inputs.elements.get());
        checker->SetInterfaces(inputs.interfaces);
        checker->SetNeighbourBodies(inputs.neighbours);
        checker->SetComputeSweepDirections(inputs.computesDirections);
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
std::unique_ptr<ZavfynAPSweepableBody> Front::GetSweepableBody() const {
  auto body = std::make_unique<ZavfynAPSweepableBody>(Implementation().GetInputBodyWithCheck());
  for (const auto& direction : Implementation().directions)
    body->AppendSweepDirection(std::make_unique<ZavfynAPSweepDirection>(*direction));
  return body;
}

std::unique_ptr<Front> ZavCreatefynSweepabilityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                          ZavBody& body) {
  return CreateAnalysis<Front, ZavfynSweepabilityCheckerImpl>(factory, data, body);
}
std::unique_ptr<Front> ZavCreatefynSweepabilityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                          ZavPersistentBody& body, ZavPersistentCellInfra& infra) {
  return CreateAnalysis<Front, ZavfynSweepabilityCheckerImpl>(factory, data, body, infra);
}
