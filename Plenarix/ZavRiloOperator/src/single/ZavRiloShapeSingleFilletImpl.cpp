/*
 * Builds fillets on a body from ribbons, each holding its support edges and radii. AppendRibbon
 * admits a ribbon and widens its support; CreateRibbonOperator later turns the jobs into one
 * fillet operator. CreateBone keeps supports and radii as a definition, CreateRibbonOf makes a
 * ribbon from such a definition again if the fillet is constant, and Repeat puts a ribbon on other
 * edges through an operator of its own. The nested Inputs carries the settings, edges, ribbons and
 * orders through writing and loading.
 */
#include "ZavRiloShapeSingleFilletImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavFilletManifoldCreatorInfraContext.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavMathStream.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynLiveContext.h"

using Impl = ZavRiloShapeSingleFilletImpl;
using Orders = ZavListPtrZavDynFilletVertexRibbonOrder;

// The cast does no check of its own; it relies on AppendRibbon admitting only ribbons of type
// EdgeFillet.
static const ZavDynEdgeFilletRibbon& AsFillet(const ZavDynFilletRibbon& ribbon) {
  return static_cast<const ZavDynEdgeFilletRibbon&>(ribbon);
}

// Vanished ribbons are left out, so they are neither dumped nor recorded nor checked against
// offsets. Without a ribbon context the list is empty.
ZavListPtrZavDynFilletRibbon Impl::GetRibbons() const {
  ZavListPtrZavDynFilletRibbon ribbons, built;
  if (GetRibbonContext()) GetRibbonContext()->GetFilletRibbons(ribbons);
  for (ZavDynFilletRibbon* ribbon : ribbons)
    if (!ribbon->GetIsVanished()) built.Append(ribbon);
  return built;
}

// Refuses a null ribbon, another type, one on the same inputs as a known ribbon, and one whose
// edges are missing or not inside the input body. The type test has to come first, because the
// cast that follows depends on it. The support is changed only after these tests.
HRESULT Impl::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  if (!ribbon || ribbon->GetType() != ZavDynFilletRibbon::EdgeFillet) return E_FAIL;
  if (GetRibbonContext() && GetRibbonContext()->HasRibbonOnSameInputs(ribbon)) return E_FAIL;
  const ZavListPtrZavEdge edges = AsFillet(*ribbon).GetSupport();
  const ZavBody* body = GetInputBody();
  if (edges.IsEmpty() || !body || !ZavRiloShapeUtilities::IsInside(ZavListPtrZavCell(edges), body)) return E_FAIL;
  ZavListPtrZavEdge chain = edges;
  // In redo mode the edges are used just as given. Otherwise the support grows to the edges
  // reached by propagation, in wire order if they can be ordered and as reached if not.
  if (!GetRedoFeatureMode()) {
    ZavListPtrZavEdge reached, ordered;
    ZavRiloShapeUtilities::PropagateEdge(edges, body, reached);
    chain = ZavRiloShapeUtilities::OrderPseudoWireEdges(reached, ordered) ? ordered : reached;
  }
  auto& fillet = static_cast<ZavDynEdgeFilletRibbon&>(*ribbon);
  fillet.SetSupport(chain);
  if (Append(ribbon, chain, owner)) return S_OK;
  // Append has turned the ribbon down, so the given edges are put back and the caller gets its
  // ribbon with the support it came with.
  fillet.SetSupport(edges);
  return E_FAIL;
}

// --- What may be built ------------------------------------------------------------------------------------------

bool Impl::CheckRibbon(const ZavDynFilletRibbon& ribbon) {
  const ZavDynEdgeFilletRibbon& fillet = AsFillet(ribbon);
  // Of the ways of building that only some operators offer, this one has none.
  ZavDynEdgeFilletRibbon::Options options = fillet.GetOptions();
  // A maximum of 2 is compared as if it were 0. This is done on a copy, so the ribbon itself keeps
  // its 2; a remaining difference from the default options refuses the ribbon.
  if (options.maximum == 2) options.maximum = 0;
  if (options != ZavDynEdgeFilletRibbon::Options()) return false;
  const int propagation = fillet.GetPropagationType();
  // Outside redo mode only limited and tangent propagation are accepted. In redo mode the type is
  // not looked at, which fits AppendRibbon, where such edges are not propagated.
  if (!GetRedoFeatureMode() && propagation != ZavDynEdgeFilletRibbon::Limited &&
      propagation != ZavDynEdgeFilletRibbon::Tangent)
    return false;

  const ZavDeclarativeContext* limits = GetDeclarativeContext();
  // Null radii are passed over, and without a declarative context there is no range to hold the
  // radii to. The first radius outside the range refuses the whole ribbon.
  for (const ZavDynFilletRadius* radius : fillet.GetRadii())
    if (limits && radius &&
        RefuseOutside(limits->GetFilletRadius(), radius->GetRadius(), GetFactory()->GetTolerance()->GetResolution()))
      return false;
  return true;
}

// The sides of a thin wall keep their distance only where the other side can follow: with round, constant fillets.
void Impl::ThrowIfBelongsToOffsetGroup() {
  if (!GetLiveBodyHox()) return;
  for (const ZavDynFilletRibbon* ribbon : GetRibbons()) {
    const ZavDynEdgeFilletRibbon& fillet = AsFillet(*ribbon);
    const auto isLive = [](ZavDynFilletRadius* radius) { return radius && radius->GetAsZavDynLiveFilletRadius(); };
    // A fillet passes without a look at its faces only if its radius type and section type are
    // both 0 and none of its radii is live. For the others, the faces bounded by each support edge
    // are checked.
    if (fillet.GetRadiusType() == 0 && fillet.GetFilletSectionType() == 0 &&
        std::none_of(fillet.GetRadii().begin(), fillet.GetRadii().end(), isLive))
      continue;
    for (const ZavEdge* edge : fillet.GetSupport()) {
      ZavListPtrZavFace faces;
      GetInputBody()->GetBnddFaces(edge, faces);
      RefuseOnOffsets(ZavListPtrZavCell(faces));
    }
  }
}

// Each chain of edges has its own radii along it.
std::vector<std::shared_ptr<ZavDynFilletRibbon>> Impl::GetPieces(ZavDynFilletRibbon* ribbon) const {
  // Splitting is tried only for several chains with several radii. With three chains and one
  // radius, pieces stays empty, and as 0 is not 3 the base class decides. The same happens if only
  // two of the three chains yield a piece, so a partial split is not returned.
  const ZavDynEdgeFilletRibbon& whole = AsFillet(*ribbon);
  std::vector<ZavListPtrZavEdge> chains;
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(whole.GetSupport(), chains);
  std::vector<std::shared_ptr<ZavDynFilletRibbon>> pieces;
  if (chains.size() > 1 && whole.GetRadii().Size() > 1)
    for (const ZavListPtrZavEdge& chain : chains)
      if (auto piece = ZavRiloRibbonUtilities::GetPiece(whole, chain)) pieces.push_back(std::move(piece));
  return pieces.size() == chains.size() ? pieces : ZavRiloShapeSingleRibbonsImpl::GetPieces(ribbon);
}

// --- Building ---------------------------------------------------------------------------------------------------

std::unique_ptr<ZavTopOperator> Impl::CreateRibbonOperator(const ZavTopData& data, ZavPersistentBody& body, Jobs& jobs,
                                                           ZavRibbonsReorderTracker& tracker) {
  // Comes before the operator is made, so that a refused offset face stops the build early.
  ThrowIfBelongsToOffsetGroup();
  // Ribbons whose radii are all null are erased from the caller's own list, so the caller also
  // sees which jobs are left.
  std::erase_if(jobs, [&](const Job& job) {
    return ZavRiloRibbonUtilities::AllRadiiNull(&AsFillet(*job.ribbon), *GetFactory());
  });
  // Null here means that there is nothing to build, whereas failing to create the operator throws.
  if (jobs.empty()) return nullptr;
  auto op = ZavPJexCreateDynAdvancedFillet(GetFactory(), &data, body.GetBody());
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetMultiRibbonSafeMode(_Inputs.safeMode);
  op->SetVertexRibbonOrderList(_Inputs.GetOrders());
  op->SetRibbonsReorderTracker(&tracker);
  for (const Job& job : jobs) {
    // The modes and the move to the job's edges are applied to a local ribbon, so the one in the
    // job keeps its own support and settings.
    ZavDynEdgeFilletRibbon ribbon = AsFillet(*job.ribbon);
    ribbon.SetKeepEdgeMode(true);
    ribbon.SetReconfigFillFunction(ZavDynC1SingleFaceFilling);
    for (ZavDynFilletRadius* radius : ribbon.GetRadii()) {
      ZavDynLiveFilletRadius* live = radius ? radius->GetAsZavDynLiveFilletRadius() : nullptr;
      // Where there are several radii, each needs a place; a live one without a location gets its
      // vertex. A single radius holds for the whole fillet and is left alone.
      if (live && !live->GetLocation() && ribbon.GetRadii().Size() > 1)
        live->SetLocation(ZavCast<ZavCell>(live->GetHVertex()));
    }
    ribbon.MoveTo(job.edges, {});
    op->Append(ribbon);
  }
  return op;
}

// Where a fillet has which radius, along its edges; nothing for a constant one.
static std::vector<ZavBoneFillet::LocalRadius> GetLocalRadii(const ZavDynEdgeFilletRibbon& fillet) {
  std::vector<ZavBoneFillet::LocalRadius> radii;
  for (const ZavDynFilletRadius* radius : fillet.GetRadii()) {
    ZavCell* place = radius ? radius->GetLocation() : nullptr;
    // One radius without a place empties the whole list, because the course of the radii could
    // then not be told along the edges.
    if (!place) return {};
    ZavEdge* edge = place->GetAsEdge();
    // On an edge the point lies at the radius's ratio, counted from the start vertex. A place that
    // is not an edge has to be a vertex, as it is used as one without a test.
    const ZavMathPoint at =
        edge ? ZavRiloFilletUtilities::GetPointAlong({edge}, edge->GetStartVertex()->GetPoint(), radius->GetRatio())
             : place->GetAsVertex()->GetPoint();
    radii.push_back({fillet.GetPosition(*radius), radius->GetRadius(), at});
  }
  // Radii 2, 2, 2 count as constant and give an empty list, while 2, 5, 2 are kept. The use of
  // radii[0] is fine for an empty list, since the lambda is then not called.
  const bool varies =
      std::any_of(radii.begin(), radii.end(), [&](const auto& each) { return each.radius != radii[0].radius; });
  if (!varies) return {};
  // The radii may have been given in another order than they lie along the edges. Those at an
  // equal position keep the order in which the fillet has them.
  std::stable_sort(radii.begin(), radii.end(), [](const auto& a, const auto& b) { return a.position < b.position; });
  return radii;
}

std::unique_ptr<ZavDynFilletRibbon> Impl::CreateRibbonOf(ZavDeclarativeManifold& bone,
                                                         const ZavListPtrZavEdge& edges) const {
  const ZavBoneFillet* fillet = bone.GetAsBoneFillet();
  // The ribbon made below gets a single radius, so a fillet that varies along its edges cannot be
  // given back this way and yields null.
  if (!fillet || !fillet->IsConstant()) return nullptr;
  const ZavBoneFillet::Definition& definition = fillet->GetDefinition();
  ZavDynFilletRadius radius(definition.radius);
  auto ribbon = std::make_unique<ZavDynEdgeFilletRibbon>(edges, ZavListPtrZavDynFilletRadius{&radius});
  ribbon->SetFilletRadiusType(definition.radiusType);
  ribbon->SetFilletSectionType(definition.sectionType, definition.sectionParameter);
  return ribbon;
}

std::shared_ptr<ZavDeclarativeManifold> Impl::CreateBone(const ZavDynFilletRibbon& ribbon, const Sides& sides) {
  const ZavDynEdgeFilletRibbon& fillet = AsFillet(ribbon);
  ZavBoneFillet::Definition definition;
  definition.firstSupports = sides.first, definition.secondSupports = sides.second;
  definition.radiusType = fillet.GetRadiusType();
  definition.sectionType = fillet.GetFilletSectionType();
  definition.sectionParameter = fillet.GetConicParameter();
  // The definition's single radius is the largest one: radii 2, 5 and 3 give 5. How they vary is
  // kept apart in localRadii, which stays empty for a constant fillet.
  for (const ZavDynFilletRadius* radius : fillet.GetRadii())
    if (radius) definition.radius = std::max(definition.radius, radius->GetRadius());
  definition.localRadii = GetLocalRadii(fillet);
  return std::make_shared<ZavBoneFillet>(GetFactory(), 0, ZavListPtrZavCellManifold(), std::move(definition));
}

std::unique_ptr<ZavDeclarativeManifoldAgent> Impl::CreateAgent(
    const ZavListPtr<ZavRiloContextualFeatureFollower>& followers) const {
  auto agent = std::make_unique<ZavFilletManifoldCreatorInfraContext>();
  agent->AddFilletBoneFollowers(followers);
  return agent;
}

ZavBoneFollowerPersistentFaceStructure& Impl::GetFollowerStructure() const {
  return *GetLiveInfra().GetFilletStructure();
}

void Impl::Repeat(const ZavDynFilletRibbon& ribbon, const ZavListPtrZavEdge& edges, const ZavListPtrZavFace&,
                  const Reference& reference) {
  auto same = std::make_unique<ZavDynEdgeFilletRibbon>(AsFillet(ribbon));
  same->MoveTo(edges, ZavMathTransformation());
  // The operator is made with the first ribbon and kept in the reference, so later calls with the
  // same reference add to it instead of starting another.
  if (!reference.op) {
    reference.op = ZavCreateRiloShapeFilletOpe(GetFactory(), &reference.data, &reference.body, GetLiveInfra());
    reference.op->SetRunOptions(GetRunOptions());
  }
  ZavRiloShapeFilletOpe* op = reference.op->CastToFilletOpe();
  if (!op) ZAV_THROW(InvalidInternalData);
  // On S_OK the ribbon now belongs to the operator, so the unique_ptr must let go of it or it
  // would be deleted twice. A refused ribbon is handed over to UpdateRibbon instead.
  if (op->AppendRibbon(same.get()) == S_OK)
    same.release();
  else
    op->UpdateRibbon(same.release());
}

// Fillets are built whole or not at all: that is the best result, without the features that were taken off.
void Impl::RunOnlyMovingFacesForBestResult() {
  // Both calls return 0 on success, and the second runs only if the first did. The interrupt level
  // is set in either case, even when no best result was found.
  if (RunFirstPassBeforeRegularRun() == 0 && RunAllPassZavRiloShapeOperator() == 0)
    GetLiveContextWithCheck().SetBestResultPersistentBody(GetResultBeforeRedoFeature(), nullptr);
  SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleFillet;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeSingleRibbonsImpl::RequireDefinitionOfInputAndOutputObjects();
}

// The same code reads and writes, so the order of the calls is the layout of the record. A field
// added by a later layout has to stay behind its Since test, or older records would be read out of
// step.
void Impl::Inputs::ExchangeFillets(ZavOperatorRecord& record) {
  record.CountedObjects(edges, "NbEdgesToModify");
  // Fields of the time when all edges had one radius.
  double value = 0, shape = 0.5, direction = 0;
  // These variables are local: what is read into them is dropped, and on writing they go out with
  // their starting values. As locals is then 0, the loop over local radii runs only when reading a
  // record that has some.
  short kind = 0, locals = 0;
  record.Double(value, "");
  if (record.Since(2)) record.Short(kind, "RadiusType"), record.Short(kind, "SectionType");
  if (record.Since(2)) record.Double(shape, "ShapeParameter");
  if (record.Since(3)) record.Short(locals, "LocalSpecsCount");
  // Ends when the count is used up or as soon as a radius can no longer be read.
  for (; locals > 0 && record.GetStream().ReadDouble(value, "LocalRadius"); --locals) {
    std::uint64_t vertex = 0;
    record.Double(direction, "Direction"), record.Short(kind, "HasDirection");
    record.GetStream().ReadULong(vertex, "Vertex");  // only whole bodies have it
  }

  if (record.Since(4)) record.Flag(safeMode, "MultiRibbonSafeMode");
  if (record.Since(5)) ribbons.Exchange(record);
  // Leaves only this function: Exchange still goes on to the other inputs, which follow in older
  // records too.
  if (!record.Since(6)) return;
  const int count = record.Count(static_cast<int>(orders.size()), "NbVertexRibbonOrderList");
  for (int i = 0; i < count; ++i) {
    // An order that cannot be created from the stream is skipped, so after reading there may be
    // fewer orders than the recorded count.
    if (!record.IsReading())
      orders[i]->WriteInput(record.GetStream(), nullptr);
    else if (auto order = ZavVertexRibbonOrder::CreateFromStream(record.GetStream(), *record.GetFactory()))
      orders.push_back(std::move(order));
  }
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  ExchangeFillets(record);
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleRibbonsImpl::WriteInput(stream);
  Inputs inputs;
  // The edges written are those kept for replay.
  inputs.safeMode = _Inputs.safeMode, inputs.edges = _InputEdgesForReplay;
  // SetOrders clones the orders, so the inputs written here own theirs and their end leaves the
  // operator's untouched.
  inputs.SetOrders(_Inputs.GetOrders());
  for (const ZavDynFilletRibbon* ribbon : GetRibbons()) inputs.ribbons.given.Append(ribbon);
  inputs.others = ZavRiloShapeInputs(*this);
  ZavWriteInputs(stream, std::move(inputs));
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleRibbonsImpl::Dump(output);
  const std::string rule(45, '-');
  output << rule << "\n      LiveFillet \n" << rule << "\n\n";
  _Inputs.Dump(output, GetInputBody(), GetInputEdgesToModify(), GetRibbons());
}

void Impl::Inputs::SetOrders(const Orders& given) {
  // The clones are complete before the old orders are replaced. The given list may therefore hold
  // pointers to the very orders this object owns, as GetOrders returns them.
  std::vector<std::unique_ptr<ZavVertexRibbonOrder>> copies;
  for (const ZavVertexRibbonOrder* order : given)
    if (order) copies.emplace_back(order->Clone());
  orders = std::move(copies);
}

// The pointers are only lent: they are valid until the next SetOrders or the end of these inputs.
Orders Impl::Inputs::GetOrders() const {
  Orders list;
  for (const auto& order : orders) list.Append(order.get());
  return list;
}

void Impl::Inputs::Dump(ZavHoxOutput& output, const ZavBody* body, const ZavListPtrZavEdge& givenEdges,
                        const ZavListPtrZavDynFilletRibbon& givenRibbons) const {
  if (body) output << "  InputBody = tag " << body->GetTag() << "\n";
  output << "  _InputEdgesToModify.Size = " << givenEdges.Size() << "\n# -----------------------------\n";
  // Null edges print no line but still count in the size above, so the printed indices can have
  // gaps.
  for (int i = 1; i <= givenEdges.Size(); ++i)
    if (givenEdges[i]) output << "  _InputEdgesToModify[" << i << "] = " << givenEdges[i]->GetTag() << "\n";
  output << "  MultiRibbon Safe Mode = " << (safeMode ? 1 : 0) << "\n";
  for (int i = 1; i <= givenRibbons.Size(); ++i) {
    output << "Ribbon #" << i << "\n";
    givenRibbons[i]->Dump(output);
  }
  output << "VertexRibbonOrder:\n";
  // No test for null is needed, as both SetOrders and the reading of a record leave null orders
  // out.
  for (const auto& order : orders) order->Dump(output);
}
