/*
 * Keeps the settings of deformation operators and, after a run, tells how well the result held
 * together. The setters reach the settings through the implementation behind the front. The
 * queries pair the input body of the last live run with its result and follow edges and faces from
 * one to the other through their images. Without such a pair they give empty lists or report that
 * nothing was measured.
 */
#include <algorithm>

#include "DeformationSettings.h"
#include "ZavError.h"
#include "ZavFaceFit.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavOperatorRecord.h"
#include "ZavRecordedTopoMap.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavSurface.h"
#include "ZavfynBodyUtil.h"

// --- Settings ---------------------------------------------------------------------------------------------------

std::vector<ZavListPtrZavFace> DeformationSettings::GetRigidZones() const {
  // Gives one list of faces for each domain found in the rigid zone, and no list when there is no
  // zone.
  std::vector<ZavListPtrZavFace> zones;
  ZavListPtrZavDomain domains;
  if (rigidZone) rigidZone->GetDomains(2, 3, domains);
  for (const ZavDomain* domain : domains) {
    ZavListPtrZavCell cells;
    domain->GetCells(cells, 2);
    zones.emplace_back();
    for (ZavCell* cell : cells) zones.back().Append(cell->GetAsFace());
  }
  return zones;
}

// Recorded maps hold no curves and points of their own: both lists are empty.
void DeformationSettings::Exchange(ZavOperatorRecord& record) {
  // Only a map of the recorded type can be written; another kind is recorded as if there were
  // none.
  auto recorded = std::dynamic_pointer_cast<const ZavRecordedTopoMap>(map);
  short hasZone = rigidZone ? 1 : 0, hasMap = recorded ? 1 : 0, curves = 0, points = 0;
  record.Short(hasZone, "RigidZone");
  record.Short(hasMap, "BodyStore");
  if (hasMap) {
    // Writing goes through a copy because the shared map is const; reading starts from an empty
    // one. Either way `map` ends up at the new object.
    const auto own =
        recorded ? std::make_shared<ZavRecordedTopoMap>(*recorded) : std::make_shared<ZavRecordedTopoMap>();
    own->Exchange(record);
    map = own;
  }
  record.Short(curves, "NbCurveOnSurf");
  record.Short(points, "NbPointOnSurf");
  // A count other than zero announces entries that nothing here can read, so it stops before the
  // rest of the record is misread.
  if (curves != 0 || points != 0) ZAV_THROW(InvalidInputData);

  record.OptionalSection(hasZone != 0, "RigidZoneBody", [&] { record.Object(rigidZone); });
  record.Option(rigidTogether, "RigidTogether");
  record.OptionalSection(geometricalApply != ZavFDFGeoApply_Plain, "GeometricalApply",
                         [&] { record.Kind(geometricalApply, ""); });
  // The tolerance is the one part of the strategy that is recorded; 0 stands for none having been
  // set.
  record.OptionalSection(strategy.tolerance != 0, "Tolerance", [&] { record.Length(strategy.tolerance, ""); });
  record.Option(warnsOfGaps, "WarningForNewGap");
}

template <class Change>
static void ChangeSettings(const ZavTopOperator& front, const Change& change) {
  // The settings sit in a second base of the implementation, hence the dynamic cast. An
  // implementation without them is left unchanged.
  auto* owner = dynamic_cast<DeformationSettingsOwner*>(front.RequireExtensible());
  if (!owner) return ZavHoxnull();
  change(owner->settings);
}

template <class Base>
void ZavDeformationFront<Base>::SetGeometricalApply(ZavFDFGeoApplyType type) {
  ChangeSettings(*this, [&](DeformationSettings& settings) { settings.geometricalApply = type; });
}
template <class Base>
void ZavDeformationFront<Base>::SetApproxStrategy(const ZavApproxStrategy* strategy) {
  // The strategy is copied, so the caller's object needn't outlive the call. Null puts back a
  // default one.
  ChangeSettings(
      *this, [&](DeformationSettings& settings) { settings.strategy = strategy ? *strategy : ZavApproxStrategy(); });
}
template <class Base>
void ZavDeformationFront<Base>::SetProgressBarAuthorized(bool authorized) {
  // Not among the values that Exchange records.
  ChangeSettings(*this, [&](DeformationSettings& settings) { settings.showsProgress = authorized; });
}
template <class Base>
void ZavDeformationFront<Base>::SetWarningForNewGap() {
  ChangeSettings(*this, [&](DeformationSettings& settings) { settings.warnsOfGaps = true; });
}
template <class Base>
int ZavDeformationFront<Base>::SetSubBodiesToMove(ZavBody* rigidZone, bool together) {
  // The body is looked at again after the run, when FindZones splits it and extracts from it, so
  // it must still exist then.
  ChangeSettings(
      *this, [&](DeformationSettings& settings) { settings.rigidZone = rigidZone, settings.rigidTogether = together; });
  return 0;
}

// --- How well it did --------------------------------------------------------------------------------------------

namespace {

// A body before and after its deformation.
class Deformed {
 public:
  // A null operator, as when nothing has run yet, leaves all pointers null. Before, After and
  // ImagesOf dereference them, so the bool conversion has to be tested first.
  explicit Deformed(const ZavRiloShapeExtTopOperator* op) {
    if (!op) return;
    _Infra = op->GetPersistentCellInfra();
    _Before = op->GetInputPersistentBody(), _After = op->GetResultPersistentBody();
  }
  explicit operator bool() const { return _Before && _After; }  // there was a run, and it had a result
  const ZavBody& Before() const { return *_Before->GetBody(); }
  const ZavBody& After() const { return *_After->GetBody(); }

  // Empty both for a cell that vanished and for one that isn't in the input body at all.
  ZavListPtrZavCell ImagesOf(ZavCell* cell) const {
    ZavListPtrZavCell images;
    if (Before().Contains(cell)) _Infra->GetCellImages(cell, _Before, _After, images);
    return images;
  }
  // Of an edge of either body, on the one that is asked for.
  bool MeasureFit(ZavEdge* edge, bool before, double& gap, double& bend) const {
    // False means that `gap` and `bend` aren't to be used. An edge of the result is measured
    // directly; an edge of the input is followed to its image, which must be the only one: if it
    // was split in two, there is no single value to give.
    if (!*this || !edge) return false;
    if (before || After().Contains(edge)) return ZavFaceFit(before ? Before() : After()).Measure(*edge, gap, bend);
    const ZavListPtrZavCell images = ImagesOf(edge);
    return images.Size() == 1 && ZavFaceFit(After()).Measure(*images[1]->GetAsEdge(), gap, bend);
  }
  // Images of edges that met the condition no longer, though they did before.
  template <class Condition>
  void AppendSpoiltEdges(const Condition& isFine, ZavListPtrZavEdge& spoilt) const {
    if (!*this) return;
    const ZavFaceFit before(Before()), after(After());
    ZavListPtrZavEdge edges;
    Before().GetAllEdges(edges);
    for (ZavEdge* edge : edges) {
      double gap = 0, bend = 0;
      // Edges that were already bad, or couldn't be measured, are no fault of the deformation.
      // With a limit of 0.001, an edge that goes from 0.0005 to 0.002 is reported, but one that
      // was at 0.002 before isn't.
      if (!before.Measure(*edge, gap, bend) || !isFine(gap, bend)) continue;
      for (ZavCell* image : ImagesOf(edge))
        if (after.Measure(*image->GetAsEdge(), gap, bend) && !isFine(gap, bend))
          spoilt.AppendIfAbsent(image->GetAsEdge());
    }
  }

 private:
  const ZavPersistentCellInfra* _Infra = nullptr;
  ZavPersistentBody *_Before = nullptr, *_After = nullptr;
};

// The zones that `isMeant` accepts, each as a body of its own.
template <class Condition>
ZavListPtrZavBody FindZones(const ZavRiloShapeOperator& front, ZavHoxJournalList* journal, const Condition& isMeant) {
  ZavListPtrZavBody found;
  // The bodies come from the last live run, the settings from the last run; if either is lacking,
  // no zone is found.
  const Deformed deformed(front.GetLastLiveRun());
  const auto* owner = dynamic_cast<const DeformationSettingsOwner*>(front.GetLastRun());
  if (!owner || !deformed) return found;
  for (const ZavListPtrZavFace& zone : owner->settings.GetRigidZones()) {
    if (!isMeant(deformed, zone)) continue;
    // Extracted from the rigid zone that was set, not from the result, so the body shows the zone
    // as it was before the deformation.
    found.Append(ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(zone), owner->settings.rigidZone));
    for (ZavFace* face : zone)
      if (const ZavListPtrZavCell images = deformed.ImagesOf(face); journal && !images.IsEmpty())
        journal->Report(ZavJournal_Modification, {face}, ZavListPtrZavGeometry(images));
  }
  return found;
}

}  // namespace

// Edges that were closed within the factory's resolution before the run and whose images are not.
// Takes the operator itself, so it needs no front.
ZavListPtrZavEdge FindOpenEdges(const ZavRiloShapeExtTopOperator& op) {
  ZavListPtrZavEdge edges;
  const double resolution = op.GetFactory()->GetResolution();
  Deformed(&op).AppendSpoiltEdges([&](double gap, double) { return gap <= resolution; }, edges);
  return edges;
}

// Returns 0 when `error` was measured and 1 otherwise: no result, no edge, or an input edge
// without exactly one image. The bend is measured along with the gap and dropped.
template <class Base>
int ZavDeformationFront<Base>::G0MaxError(ZavEdge* edge, double& error, bool before) const {
  double bend = 0;
  return Deformed(this->GetLastLiveRun()).MeasureFit(edge, before, error, bend) ? 0 : 1;
}
// As G0MaxError, but it keeps the bend and drops the gap.
template <class Base>
int ZavDeformationFront<Base>::G1MaxError(ZavEdge* edge, double& error, bool before) const {
  double gap = 0;
  return Deformed(this->GetLastLiveRun()).MeasureFit(edge, before, gap, error) ? 0 : 1;
}
// Adds to the caller's list without clearing it, and returns 0 even when there was no run.
template <class Base>
int ZavDeformationFront<Base>::GetOpenEdges(ZavListPtrZavEdge& edges) const {
  if (const auto* op = this->GetLastLiveRun()) edges.Append(FindOpenEdges(*op));
  return 0;
}
template <class Base>
int ZavDeformationFront<Base>::GetSharpEdges(ZavListPtrZavEdge& edges) const {
  // The gap plays no part here: an edge is reported when its bend was within the smooth angle
  // before and exceeds it now.
  Deformed(this->GetLastLiveRun()).AppendSpoiltEdges([](double, double bend) { return bend <= ZavSmoothAngle; }, edges);
  return 0;
}
template <class Base>
ZavListPtrZavBody ZavDeformationFront<Base>::GetNotKeptRigidZones(ZavHoxJournalList* journal) const {
  return FindZones(*this, journal, [](const Deformed& deformed, const ZavListPtrZavFace& zone) {
    // One lost face is enough: a zone of six faces of which five have images is still returned.
    return std::any_of(zone.begin(), zone.end(), [&](ZavFace* face) { return deformed.ImagesOf(face).IsEmpty(); });
  });
}
template <class Base>
ZavListPtrZavBody ZavDeformationFront<Base>::GetRigidZonesWithSmoothCommonEdges(ZavHoxJournalList* journal) const {
  return FindZones(*this, journal, [](const Deformed& deformed, const ZavListPtrZavFace& zone) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(zone, &deformed.Before(), around);
    return std::any_of(around.begin(), around.end(), [&](const ZavFace* next) {  // but for the other half of a hole
      // A neighbour on the same surface as some face of the zone doesn't count, as with a cylinder
      // that is split into two faces. The zone is returned if at least one smooth neighbour lies
      // on a surface of its own.
      return std::none_of(zone.begin(), zone.end(),
                          [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(next->GetSurface()); });
    });
  });
}

// The member templates are defined in this source file, so a front with another base needs its own
// line here or it won't link.
template class ZavDeformationFront<ZavRiloShapeModifyFaceFront<ZavRiloTopDeformationOpe>>;
template class ZavDeformationFront<ZavRiloShapeOperator>;
