/*
 * Keeps constant radius fillets as ribbons under one radius, takes them off a body set by set and
 * rounds their edges again. Ribbons hold persistent identities that are looked up on whatever body
 * is at hand, so one spec serves before and after other features have gone. TakeOff groups the
 * ribbons into connected sets and asks its callback about each piece; those that stay move to
 * another spec in the container. MakeSpec finds the edges to round on a body, and ApplySpec rounds
 * the edges of the spec it is given.
 */
#include "ZavPstFeatSpecFilletCst.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>

#include "ZavHoxFeatSpecFilletCst.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRftContainer.h"

using Spec = ZavPstFeatSpecFilletCst;

void Spec::GetFeatureFaces(ZavListPtrZavPersistentFace& faces) const {
  faces.RemoveAll();
  for (const ZavRftRibbon& ribbon : _Ribbons) faces.AppendIfAbsent(ribbon.GetAllFaces());
}

bool Spec::Owns(const ZavListPtrZavPersistentFace& faces) const {
  return std::any_of(_Ribbons.begin(), _Ribbons.end(),
                     [&](const ZavRftRibbon& ribbon) { return !ribbon.strip.Intersection(faces).IsEmpty(); });
}

// Ribbons hang together when their faces do on the body. Without a body, or where no face of a
// ribbon is found on it, the ribbon's own faces stand in. Lists count from one and places from
// zero, so a face located at 3 is place 2. A ribbon is sorted by its first face alone and must
// have one.
std::vector<Spec::Ribbons> Spec::GetConnectedSets(ZavPersistentBody* body) const {
  const auto facesOf = [&](const ZavRftRibbon& ribbon) {
    ZavListPtrZavFace faces;
    const ZavPersistentCellInfra& infra = GetContainer().GetPersistentCellInfra();
    if (body) infra.GetListOfPersistentFacesRepresentation(ribbon.GetAllFaces(), body, faces);
    return faces.IsEmpty() ? ribbon.faces : faces;
  };
  ZavListPtrZavCell cells;
  for (const ZavRftRibbon& ribbon : _Ribbons) cells.AppendIfAbsent(ZavListPtrZavCell(facesOf(ribbon)));
  std::vector<Ribbons> sets;
  for (const std::vector<int>& places : ZavBody::ConnectedSets(cells)) {
    Ribbons& set = sets.emplace_back();
    std::copy_if(_Ribbons.begin(), _Ribbons.end(), std::back_inserter(set), [&](const ZavRftRibbon& ribbon) {
      return std::find(places.begin(), places.end(), cells.Locate(facesOf(ribbon)[1]) - 1) != places.end();
    });
  }
  return sets;
}

// Several sets give one new spec each, with the same radius. This spec keeps its ribbons, and a
// single set makes nothing new.
int Spec::SplitByConnectivity() const {
  const std::vector<Ribbons> sets = GetConnectedSets();
  if (sets.size() > 1)
    for (const Ribbons& set : sets) {
      Spec& spec = GetContainer().CreatePersistentFilletSpec();
      spec._Ribbons = set, spec._Radius = _Radius;
    }
  return static_cast<int>(sets.size());
}

// The same for fillets that are alike.
static long SizeOf(const std::vector<ZavRftRibbon>& set) {
  double length = 0;
  for (const ZavRftRibbon& ribbon : set)
    for (const ZavFace* face : ribbon.faces) {
      ZavListPtrZavCell border;
      face->GetCells(1, border);
      for (ZavCell* edge : border) length += edge->GetAsEdge()->GetLength();
    }
  // The rounded logarithm compares lengths by ratio, in steps of about a thousandth: 100 and
  // 100.02 both give 4605, while 101 gives 4615.
  return std::lround(1000 * std::log(length));
}

// Of sets that are alike, the first goes alone. Where it comes off, the others most likely do so together. What hangs
// together is seen on the body as it is now: rounds at the foot of a pocket touch once those of its uprights are off.
bool Spec::TakeOff(ZavPersistentBody* body, const ComesOff& comesOff, bool maySomeStay) {
  Ribbons off, staying;
  using Sets = std::vector<Ribbons>;
  const auto take = [&](Sets::const_iterator first, Sets::const_iterator last) {
    Spec piece(GetContainer());
    piece._Radius = _Radius;
    for (; first != last; ++first) piece._Ribbons.insert(piece._Ribbons.end(), first->begin(), first->end());
    const bool goes = comesOff(piece);
    // Ribbons are taken back from the piece and not from the set, because comesOff may have
    // recorded their superEdges in the piece.
    if (goes) std::move(piece._Ribbons.begin(), piece._Ribbons.end(), std::back_inserter(off));
    return goes;
  };
  std::map<long, Sets> alike;
  for (const Ribbons& set : GetConnectedSets(body)) alike[SizeOf(set)].push_back(set);
  for (const auto& [size, sets] : alike) {
    auto set = sets.begin();
    // Of four alike, the first is tried alone, then the other three as one piece. If those three
    // fail together, set already stands on the second, so the loop tries them singly without
    // repeating the first.
    if (sets.size() > 2 && take(set, set + 1) && take(++set, sets.end())) continue;
    for (; set != sets.end(); ++set) {
      if (take(set, set + 1)) continue;
      if (!maySomeStay) return false;
      staying.insert(staying.end(), set->begin(), set->end());
    }
  }
  // Up to here _Ribbons is unchanged, so a return of false leaves the spec whole.
  if (off.empty()) return false;
  _Ribbons = std::move(off);
  if (staying.empty()) return true;
  // What stays gets a spec of its own, already marked as processed, so this one stands only for
  // what came off.
  Spec& behind = GetContainer().CreatePersistentFilletSpec();
  behind._Ribbons = std::move(staying), behind._Radius = _Radius;
  behind.MarkProcessed();
  return true;
}

// The ribbons move to a new, unmarked spec. This one stays in its place, empty, so the numbers of
// the others don't shift.
void Spec::TryAgain() {
  if (_Ribbons.empty()) return;
  Spec& next = GetContainer().CreatePersistentFilletSpec();
  next._Ribbons = std::move(_Ribbons), next._Radius = _Radius;
  _Ribbons.clear();
}

// Two sides may also meet in edges that were never round: those were there at the beginning. Or where other rounds ran
// that came off before: on the body where this one has just come off, only the newest edges are its own.
static ZavListPtrZavEdge EdgesBetween(const ZavRftRibbon& ribbon, ZavPersistentBody* body,
                                      const ZavTopRftContainer& container) {
  ZavPersistentCellInfra& infra = container.GetPersistentCellInfra();
  ZavListPtrZavFace first, second;
  infra.GetListOfPersistentFacesRepresentation(ribbon.firstSupports, body, first);
  infra.GetListOfPersistentFacesRepresentation(ribbon.secondSupports, body, second);
  ZavListPtrZavEdge edges, made, latest;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(first, second, edges);
  for (ZavEdge* edge : edges) {
    ZavListPtrZavCell before;
    infra.GetCellImages(edge, body, container.GetRootPersistentBody(), before);
    if (!before.IsEmpty()) continue;
    made.Append(edge);
    // Recorded identities mean that the edges were searched for on an earlier body, so being
    // newest on this one proves nothing.
    if (!ribbon.superEdges.IsEmpty()) continue;
    ZavListPtrZavPersistentEdge identity;
    infra.GetListOfPersistentEdgesInContainer({edge}, body, identity);
    if (identity.Size() == 1 && identity[1]->HasOnlyRepresentationInTheBody(body)) latest.Append(edge);
  }
  return !latest.IsEmpty() ? latest : !made.IsEmpty() ? made : edges;
}

// Edges that ran along a feature which has come back in another size are others now.
ZavListPtrZavEdge Spec::GetSuperEdges(ZavRftRibbon& ribbon, ZavPersistentBody* body) const {
  ZavPersistentCellInfra& infra = GetContainer().GetPersistentCellInfra();
  ZavListPtrZavEdge edges;
  const bool areAllThere =
      std::all_of(ribbon.superEdges.begin(), ribbon.superEdges.end(), [&](ZavPersistentEdge* identity) {
        ZavListPtrZavEdge here;
        infra.GetListOfPersistentEdgesRepresentation({identity}, body, here);
        edges.AppendIfAbsent(here);
        return !here.IsEmpty();
      });
  // An empty superEdges passes all_of as well, hence the second test. When one identity is
  // missing, all_of stops early and edges is incomplete, so it is replaced as a whole.
  if (areAllThere && !edges.IsEmpty()) return edges;
  edges = EdgesBetween(ribbon, body, GetContainer());
  if (ribbon.superEdges.IsEmpty()) infra.GetListOfPersistentEdgesInContainer(edges, body, ribbon.superEdges);
  return edges;
}

std::unique_ptr<ZavHoxFeatSpec> Spec::MakeSpec(ZavPersistentBody* body) {
  if (_Ribbons.empty() || _Radius < GetContainer().GetResolution()) ThrowInvalidInput();
  ZavListPtrZavEdge edges;
  for (ZavRftRibbon& ribbon : _Ribbons) {
    if (ribbon.kind != ZavRftRibbon::BetweenTwoSides) ThrowInvalidInput();
    const ZavListPtrZavEdge own = GetSuperEdges(ribbon, body);
    if (own.IsEmpty()) ThrowBadTopology();
    edges.AppendIfAbsent(own);
  }
  auto spec = std::make_unique<ZavHoxFeatSpecFilletCst>(body->GetBody());
  spec->SetSuperEdge(edges);
  spec->SetRadius(_Radius);
  return spec;
}

ZavPersistentBody* Spec::ApplySpec(const ZavHoxFeatSpec& spec, ZavPersistentBody* body) {
  const auto& fillet = static_cast<const ZavHoxFeatSpecFilletCst&>(spec);
  // The radius is that of the given spec, not _Radius, so a changed value takes effect.
  if (fillet.GetRadius() < GetContainer().GetResolution()) ThrowInvalidInput();
  ZavListPtrZavEdge edges;
  fillet.GetSuperEdge(edges);
  ZavHoxJournalList journal(GetContainer().GetConfiguration());
  const ZavTopData data(GetContainer().GetConfiguration(), &journal);
  ZavDynFilletRadius radius(fillet.GetRadius());
  const auto op = ZavPJexCreateDynAdvancedFillet(GetContainer().GetFactory(), &data, body->GetBody());
  op->Append(ZavDynEdgeFilletRibbon(edges, {&radius}, ZavDynEdgeFilletRibbon::Limited));
  return GetContainer().GetPersistentCellInfra().RunTopOperator(op.get(), {body});
}
