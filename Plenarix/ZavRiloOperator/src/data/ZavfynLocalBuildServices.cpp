/*
 * Lets an edit run on a small zone of a body and then puts the edited zone back into the whole.
 * CreateLocalResult finds the zone around the selected faces and extracts it; CreateGlobalResult
 * later joins the edited zone with the remaining faces, checks the result and builds its journal.
 * The project level chooses both how the zone is found and how it is joined. _LocalFaces ties the
 * two halves together: it names the faces of _Input that the edited body replaces, so the zone
 * must be set before joining.
 */
#include "ZavfynLocalBuildServices.h"

#include <algorithm>
#include <unordered_set>

#include "ZavError.h"
#include "ZavExtractCellsOpe.h"
#include "ZavJexTopoUtilities.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

using Services = ZavfynLocalBuildServices;
using Faces = Services::Faces;

int Services::GetLevel() {
  // The sign of the setting is ignored: -12 selects the same behaviour as 12.
  return std::abs(GetFYNProjectLevel(29));
}

static ZavBody* GetBodyWithCheck(const ZavPersistentBody* body) {
  if (!body || !body->GetBody()) ZAV_THROW(InvalidInternalData);
  return body->GetBody();
}

bool Services::TakesZoneFromBaredBody() const {
  // The level alone is not enough; the context must also have LocalBuildIso active.
  return GetLevel() == LevelWithBaredZone && _Context->IsActive("LocalBuildIso");
}

// Switches the reporting mode for the lifetime of the object, so that early returns and exceptions
// switch it back too. The destructor sets 0 rather than the former mode, so nested objects would
// end the effect too early.
Services::SilentChecks::SilentChecks(const Services* services)
    : _Infra(services && services->TakesZoneFromBaredBody() ? services->GetPersistentCellInfra() : nullptr) {
  if (_Infra) _Infra->SetExpectedCellsReportingMode(1);
}

Services::SilentChecks::~SilentChecks() {
  if (_Infra) _Infra->SetExpectedCellsReportingMode(0);
}

Services::ZavfynLocalBuildServices(ZavPersistentBody* input, ZavfynPersistentContext* context)
    : _Input(input), _Context(context) {
  // Checked here because the other methods, including the destructor, use the context without a
  // test.
  if (!context) ZAV_THROW(InvalidInternalData);
  GetBodyWithCheck(input);
}

Services::~ZavfynLocalBuildServices() {
  // Asks the context directly, since GetPersistentCellInfra throws and an exception leaving a
  // destructor ends the program. _GlobalResult is not removed here.
  ZavPersistentCellInfra* infra = _Context->GetPersistentCellInfra();
  if (!infra) return;
  infra->RemoveBody(_ComplementaryResult);
  infra->RemoveBody(_LocalResult);
}

ZavPersistentCellInfra* Services::GetPersistentCellInfra() const {
  ZavPersistentCellInfra* infra = _Context->GetPersistentCellInfra();
  if (!infra) ZAV_THROW(InvalidInternalData);
  return infra;
}

// --- The zone ---------------------------------------------------------------------------------------------------

void Services::CollectNeighbourFaces(const ZavBody* body, const Faces& faces, Faces& zone) {
  // Neighbours are collected in two passes. Adjacent faces that carry a contextual manifold join
  // the core first, and the second pass then takes the neighbours of that larger core. If A is
  // selected and its neighbour B is contextual, the zone holds A, B and the faces next to either.
  Faces core = faces, around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, around);
  if (const ZavLiveBody* live = body->GetLiveBody())
    for (ZavFace* face : around)
      if (ZavCast<ZavContextualManifold>(live->GetDeclarativeManifold(face))) core.AppendIfAbsent(face);
  around.RemoveAll();
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(core), body, around);
  zone.AppendIfAbsent(core);
  zone.AppendIfAbsent(around);
}

// The same faces as a body of their own, with what they mean.
ZavPersistentBody* Services::Extract(ZavPersistentBody* from, const Faces& faces) {
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  ZavPersistentBody* extract = infra->CreateExtractPersistentBody(from, ZavListPtrZavCell(faces));
  // Manifolds are rebuilt only for a source with a live body.
  if (extract && from->GetBody()->GetLiveBody() && infra->CreateManifolds(extract, nullptr, _Context, {from}) != S_OK)
    infra->RemoveBody(extract);
  return extract;
}

Faces Services::FindZone(const ZavBody* body, const Faces& selected) const {
  // Level 1 propagates from the selection, other levels up to 15 take the neighbours, and 16
  // starts from the faces near the selection. Higher levels find nothing unless the bared body
  // path applies, and an empty zone makes CreateLocalResult return null.
  const int level = GetLevel();
  Faces zone;
  if (TakesZoneFromBaredBody()) {
    zone = selected;
  } else if (level == 1) {
    if (ZavRiloShapeSelectFaces(body, selected, ZavRiloShapeSelectFacePropagateMode::LocalBuild, zone) != S_OK)
      return {};
  } else if (level <= 15) {
    CollectNeighbourFaces(body, selected, zone);
  } else if (level == 16) {
    ZavMathBox box = ZavRiloShapeMathUtilities::ComputeMathBox(selected);
    // The margin grows with the selection: a box with a diagonal of 10 is inflated by 10.
    box.Inflate(box.GetDiagonal());
    Faces nearby;
    ZavRiloShapeUtilities::GetImpactedByBBFaceList(body, box, nearby);
    CollectNeighbourFaces(body, nearby, zone);
  }
  zone.RemoveDuplicates();
  return zone;
}

ZavPersistentBody* Services::CreateLocalResult(ZavPersistentBody* from, const Faces& selected,
                                               const Faces* zoneOfInput) {
  if (GetLevel() == 0) ZAV_THROW(InvalidInternalData);
  const ZavBody* body = GetBodyWithCheck(from);
  const SilentChecks silent(this);
  const Faces zone = FindZone(body, selected);
  if (zone.IsEmpty()) return nullptr;

  Faces all;
  body->GetAllFaces(all);
  // A zone is a real part if it leaves out at least one face and hangs together. Taking 12 of 12
  // faces is no part; with the switch on, this ends the local build, otherwise the extract is made
  // anyway.
  const bool isPart = zone.Size() < all.Size() && ZavJexTopoUtilities::AreConnected(zone);
  if (!isPart && GetWeekVersioning("CreateLocalResult_FastExtract")) return nullptr;
  ZavPersistentBody* local = Extract(from, zone);
  if (!local) return nullptr;

  // Members are set only after the extract has succeeded, so a null return leaves the earlier
  // state alone.
  _LocalResult = local;
  _ZoneOf = from;
  // If the zone was found on another body than _Input, the caller passes the matching faces of
  // _Input, because the later joining removes _LocalFaces from _Input.
  _LocalFaces = zoneOfInput ? *zoneOfInput : zone;
  if (GetLevel() == FirstLevelThatJoins || GetLevel() == LevelThatCuts)
    _ComplementaryResult =
        GetPersistentCellInfra()->CreateExtractPersistentBody(from, ZavListPtrZavCell(all.Difference(zone)));
  FYNTraceMessage1Run("-- ## LocalBuildExtract");
  return local;
}

ZavPersistentBody* Services::GetLocalBuildPBody(const ZavPersistentBody* of) {
  // On the bared body path the local body is valid only for the body its zone came from; another
  // one gets null. Otherwise the local body is made on demand.
  if (of && TakesZoneFromBaredBody()) return of == _ZoneOf ? _LocalResult : nullptr;
  return GetOrCreateLocalPBody();
}

ZavPersistentBody* Services::GetOrCreateLocalPBody() {
  // Built from the stored faces if there is no local body yet, so _LocalFaces must be filled by
  // then.
  if (!_LocalResult) _LocalResult = Extract(_Input, _LocalFaces);
  if (!_LocalResult) ZAV_THROW(InvalidInternalData);
  return _LocalResult;
}

ZavBody* Services::GetLocalComplementaryBody(const ZavMathBox& box) {
  Faces met;
  ZavRiloShapeUtilities::GetImpactedByBBFaceList(GetBodyWithCheck(_Input), box, met);
  // What remains are the faces in the box outside the zone. With a, b and c met and b in the zone,
  // the body is made of a and c.
  met.Remove(_LocalFaces);
  // The last body is reused as long as the box meets the same set of faces.
  if (_ComplementaryBody && met.IsSameSet(_ComplementaryFaces)) return _ComplementaryBody;
  _ComplementaryFaces = met;
  return _ComplementaryBody = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(met), _Input->GetBody());
}

void Services::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  for (ZavPersistentBody* body : {_LocalResult, _ComplementaryResult})
    if (body) bodies.AppendIfAbsent(body);
}

// --- The whole again --------------------------------------------------------------------------------------------

ZavPersistentBody* Services::CreateGlobalResult(ZavPersistentBody* edited,
                                                std::unique_ptr<ZavHoxJournalList>& journal) {
  // Returns null if the edited zone cannot be put back; the journal is written only on the way to
  // a result. A zone of 5 faces that comes back with 6 is refused, while 5 or fewer go on.
  if (GetLevel() == 0) ZAV_THROW(InvalidInternalData);
  const ZavBody* input = GetBodyWithCheck(_Input);
  // New faces may stand where the zone ended and the body goes on.
  if (GetBodyWithCheck(edited)->GetNbCells(2) > _LocalFaces.Size()) return nullptr;
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  const SilentChecks silent(this);
  ZavPersistentBody* result = nullptr;
  try {
    result = Join(edited);
  } catch (const ZavError& error) {
    // An interruption must reach the caller. Other errors are kept as the last error and end in a
    // null result.
    if (error.IsInterruption()) throw;
    infra->SetLastError(error.Clone());
  }
  if (!result) return nullptr;

  // Sewing leaves a gap where the border has moved, and the zone may have grown into the rest.
  if (result->GetBody()->IsVolumic() != input->IsVolumic() || result->GetBody()->IsMixedDimension() ||
      !ZavfynModifyFaceUtil::CheckResultWithAutoCheck(result, _Input)) {
    infra->RemoveBody(result);
    return nullptr;
  }
  // A result that cannot get the manifolds of a live input is removed, not returned without them.
  if (input->GetLiveBody() && infra->CreateManifolds(result, nullptr, _Context, {_Input}) != S_OK) {
    infra->RemoveBody(result);
    return nullptr;
  }
  // The journal of cells is needed in both cases: as the source for the journal of manifolds if
  // both bodies are live, or else as the journal itself.
  auto cells = std::make_unique<ZavHoxJournalList>(infra->GetSoftwareConfiguration());
  infra->FillHoxJournal(result, cells.get(), {_Input});
  if (input->GetLiveBody() && result->GetBody()->GetLiveBody()) {
    journal = std::make_unique<ZavHoxJournalList>(infra->GetSoftwareConfiguration());
    infra->CreateJournalOfCellManifoldsFromJournalOfCells(cells.get(), {_Input}, result, journal.get());
  } else {
    journal = std::move(cells);
  }
  return _GlobalResult = result;
}

ZavPersistentBody* Services::Join(ZavPersistentBody* edited) {
  // Levels without a case give null, which CreateGlobalResult passes on as no result.
  switch (GetLevel()) {
    case 11:
      return ZavfynModifyFaceUtil::CallAssembleShell({edited, _ComplementaryResult}, _Context);
    case 12:
      return CallTrimShell(edited);
    case 13:
    case 14:
    case 15:
    case 16:
      return GetWeekVersioning("CreateGlobalResult_FastExtract")
                 ? ExtractGlobalBody(edited, _Input->GetBody()->IsVolumic())
                 : CreateExtendedGlobalBody(edited);
    case 17:
      // Deleted faces have to count as replaced, or ExtractGlobalBody would bring them back from
      // the input.
      _LocalFaces.AppendIfAbsent(_DeletedFaces);
      // ExtendLocalResult runs first, as the argument, and sets _ExtensionFaces, which
      // ExtractGlobalBody reads to leave those faces out.
      return CreateExtendedGlobalBody(ExtendLocalResult(edited));
    case 18:
      return TakesZoneFromBaredBody() ? CreateExtendedGlobalBody(ExtendLocalResult(edited)) : nullptr;
    default:
      return nullptr;
  }
}

// Also where the edit has pushed the border of the zone into the rest.
ZavPersistentBody* Services::CallTrimShell(ZavPersistentBody* edited) {
  // The plain join is tried first. If it gives nothing, the edited shell is split along the
  // bounding wires of the rest, and the second side is assembled with that rest.
  if (ZavPersistentBody* whole = ExtractGlobalBody(edited, _Input->GetBody()->IsVolumic())) return whole;
  // The failed first attempt must not leave its error behind when the second one succeeds.
  GetPersistentCellInfra()->CleanLastError();
  ZavPersistentBody* border = ZavfynModifyFaceUtil::ComputeBoundingWires(_ComplementaryResult, _Context);
  ZavPersistentBody* trimmed =
      border ? ZavfynModifyFaceUtil::CallSplitShell(edited, border, ZavHybSelectionMode::SecondSide, _Context)
             : nullptr;
  return trimmed ? ZavfynModifyFaceUtil::CallAssembleShell({trimmed, _ComplementaryResult}, _Context) : nullptr;
}

ZavPersistentBody* Services::CreateExtendedGlobalBody(ZavPersistentBody* edited) {
  const bool closes = GetWeekVersioning("POC1_Close") && _Input->GetBody()->IsVolumic();
  // When closing is on, the join is asked for a skin even if the input is a volume, and the close
  // operator then makes the final body.
  ZavPersistentBody* whole = ExtractGlobalBody(edited, !closes && _Input->GetBody()->IsVolumic());
  return whole && closes ? ZavfynModifyFaceUtil::CallCloseOperator(whole, _Context) : whole;
}

// Both as they are, side by side. Works as long as the edit left the border of the zone alone.
ZavPersistentBody* Services::ExtractGlobalBody(ZavPersistentBody* edited, bool volumic) {
  ZavHoxJournalList journal(_Context->GetSoftwareConfiguration());
  const ZavTopData data(_Context->GetSoftwareConfiguration(), &journal);
  ZavExtractCellsOpe join(_Context->GetFactory(), &data);
  join.SetVolumicResult(volumic);
  join.Append(edited->GetBody());
  // Faces of the input that the edited body already covers are left out. With 10 input faces, 3 in
  // the zone and 1 in the extension, 6 are added to the edited body.
  Faces replaced = _LocalFaces;
  replaced.AppendIfAbsent(_ExtensionFaces);
  join.AppendOthers(_Input->GetBody(), replaced);
  return GetPersistentCellInfra()->RunTopOperator(&join, {edited, _Input}, _Context);
}

// --- An edit that reached the border of its zone ----------------------------------------------------------------

// Features outside the zone that rest on faces whose surface the edit has changed.
void Services::GetDependentFaces(const ZavBody* edited, Faces& faces) const {
  const ZavLiveBody* live = _Input->GetBody()->GetLiveBody();
  if (!live) return;
  Faces now;
  edited->GetAllFaces(now);
  std::unordered_set<const ZavSurface*> surfaces;
  // Surfaces are compared by address, so a new face on a kept surface counts as unchanged.
  for (const ZavFace* face : now) surfaces.insert(face->GetSurface());
  ZavListPtrZavEdge borders;
  Faces beside;
  ZavRiloShapeUtilities::GetBorders(_LocalFaces, borders, &beside);
  ZavListPtrZavCellManifold changed;
  for (const ZavFace* face : beside)
    if (!surfaces.contains(face->GetSurface())) changed.Append(live->GetCellManifold(face));
  // Faces without a manifold leave nulls, which must go before the test for emptiness.
  changed.RemoveNulls();
  if (changed.IsEmpty()) return;
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDependencies(changed, live, features);
  for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(faces);
}

Faces Services::GetFacesToExtendBy(const ZavBody* edited) const {
  const ZavBody* input = _Input->GetBody();
  ZavListPtrZavEdge borders, changed;
  ZavRiloShapeUtilities::GetBorders(_LocalFaces, borders);
  // A border edge missing from the edited body shows that the edit moved the border there.
  for (ZavEdge* edge : borders)
    if (!edited->Contains(edge)) changed.Append(edge);
  Faces further;
  GetDependentFaces(edited, further);
  // _ImpactedFaces alone cause no extension; they are added once a border edge has changed or a
  // dependent face lies outside the zone.
  if (changed.IsEmpty() && further.Difference(_LocalFaces).IsEmpty()) return {};
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(changed), input, further);
  further.AppendIfAbsent(_ImpactedFaces);
  // Adjacent faces lie on both sides of the border. If the edge between b in the zone and c
  // outside has changed, only c remains.
  further = further.Difference(_LocalFaces);
  if (further.IsEmpty() || !input->GetLiveBody()) return further;
  Faces whole;
  // A feature must not be cut in two, so the extension takes in the other faces of the features it
  // touches. These may lie in the zone, hence the second difference.
  ZavRiloShapeUtilities::ExtendTroughDeclarativeManifolds(further, input->GetLiveBody(), whole);
  further.AppendIfAbsent(whole);
  return further.Difference(_LocalFaces);
}

ZavPersistentBody* Services::ExtendLocalResult(ZavPersistentBody* edited) {
  // Set on each call, also to an empty list, so that faces from an earlier extension are not left
  // out of the next join.
  _ExtensionFaces = GetFacesToExtendBy(edited->GetBody());
  if (_ExtensionFaces.IsEmpty()) return edited;
  ZavPersistentBody* further = Extract(_Input, _ExtensionFaces);
  ZavPersistentBody* extended =
      further ? ZavfynModifyFaceUtil::CallAssembleShell({edited, further}, _Context) : nullptr;
  // Going on with the unextended zone would leave a hole, because _ExtensionFaces are already
  // counted as replaced.
  if (!extended) ZAV_THROW(InvalidInternalData);
  return extended;
}
