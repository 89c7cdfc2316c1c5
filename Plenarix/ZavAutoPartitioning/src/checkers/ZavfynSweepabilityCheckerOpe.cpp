#include "ZavfynSweepabilityCheckerOpe.h"

#include "InterfaceTests.h"
#include "OperatorIdentifiers.h"
#include "StartTargetMerge.h"
#include "ZavJexTopoUtilities.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"
#include "ZavfynUtilDebug.h"

namespace {

// While it lives, the elements ask this run whether the caller wants to stop.
struct Borrowed {
  Borrowed(ZavfynSweepableElementContext& context, ZavPersistentExtTopOperator* by) : elements(context) {
    elements.SetOperator(by);
  }
  ~Borrowed() { elements.SetOperator(nullptr); }
  ZavfynSweepableElementContext& elements;
};

}  // namespace

class ZavfynSweepabilityCheckerImpl : public ZavfynAnalysisImpl {
 public:
  using ZavfynAnalysisImpl::ZavfynAnalysisImpl;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepabilityChecker; }
  int RunPersistentOperator() override;

  ZavfynSweepableElementContext* given = nullptr;
  ZavListPtrZavFace interfaces;
  ZavListPtrZavPersistentFace persistentInterfaces;
  ZavListPtrZavBody neighbours;
  bool computesDirections = false, colorizes = false;

  bool isSweepable = false;
  std::vector<std::unique_ptr<ZavfynAPSweepDirection>> directions;

 private:
  int Hunt();
  int Decide(ZavfynSweepableElementContext& elements);
  void Judge(const ZavfynSweepableElementGroup& group);
  void AddDirections(const ZavfynSweepableElementGroup& group, bool mayStartBeTarget, bool mayTargetBeTarget);

  std::unique_ptr<ZavfynSweepableElementContext> _Hunted;
};

int ZavfynSweepabilityCheckerImpl::RunPersistentOperator() {
  isSweepable = false;
  directions.clear();
  if (!given && Hunt() != 0) return 1;
  const Borrowed borrowed(given ? *given : *_Hunted, this);
  ZavfynSweepableElementContext& elements = borrowed.elements;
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

int ZavfynSweepabilityCheckerImpl::Hunt() {
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(GetFactory(), GetTopData(), *GetInputPersistentBody(),
                                                             *GetPersistentCellInfra());
  ZavPersistentBody* none;
  const int status = GetPersistentCellInfra()->RunSameInfraOperator(hunter.get(), none, GetPersistentContext());
  _Hunted = hunter->GetOutputContext();
  return status;
}

// A volume is sweepable when one group of elements between the same ends covers it and nothing speaks against it.
int ZavfynSweepabilityCheckerImpl::Decide(ZavfynSweepableElementContext& elements) {
  if (interfaces.IsEmpty())
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(persistentInterfaces, GetInputPersistentBody(),
                                                                     interfaces);
  ZavListPtrZavFace all;
  GetInputBodyWithCheck()->GetAllFaces(all);
  for (const auto& group : elements.GetSameStartTargetGroups()) {
    if (isSweepable && !computesDirections) break;
    if (group->GetAllFaces().IsSameSet(all)) Judge(*group);
  }
  return IsStopped() ? 1 : 0;
}

void ZavfynSweepabilityCheckerImpl::Judge(const ZavfynSweepableElementGroup& group) {
  const InterfaceTests tests(interfaces, neighbours);
  const ZavListPtrZavfynSweepableElement& elements = group.GetSweepableElements();
  const ZavListPtrZavFace start = elements[1]->GetStartFaces(), target = elements[1]->GetTargetFaces();
  const auto hasInnerCorner = [](const ZavfynSweepableElement* element) {
    return !element->GetConcaveContactEdges().Difference(element->GetPseudoSharpContactEdges()).IsEmpty();
  };
  bool mayStartBeTarget, mayTargetBeTarget;
  if (!tests.CheckRibbonSides(group) || !tests.CheckStartTarget(group, mayStartBeTarget, mayTargetBeTarget)) return;
  if (start.IsEmpty() || target.IsEmpty() || ZavJexTopoUtilities::AreConnected(start, target)) return;
  if (std::any_of(elements.begin(), elements.end(), hasInnerCorner)) return;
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

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynSweepabilityCheckerOpe;

Front::ZavfynSweepabilityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                    std::unique_ptr<ZavfynSweepabilityCheckerImpl> implementation)
    : ZavPersistentOperator(factory, data, std::move(implementation)) {}

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynSweepabilityChecker;
}
ZavfynSweepabilityCheckerImpl& Front::Implementation() const {
  return static_cast<ZavfynSweepabilityCheckerImpl&>(*RequireExtensible());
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
