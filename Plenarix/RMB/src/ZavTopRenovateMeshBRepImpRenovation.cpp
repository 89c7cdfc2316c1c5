// The faces that the solid should have, where they belong, and the solid on them.
#include <algorithm>
#include <cmath>
#include <functional>

#include "ZavBldRmbFac.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHashTable.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxJournalList.h"
#include "ZavMathConstants.h"
#include "ZavPersistentUtilities.h"
#include "ZavRmbFltB.h"
#include "ZavRmbPpgA.h"
#include "ZavRmbPpgSPln.h"
#include "ZavSpcRmbEdg.h"
#include "ZavSpcRmbFac.h"
#include "ZavSurface.h"
#include "ZavTopJoinFlatFaces.h"
#include "ZavTopOpInError.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRenewFaces.h"
#include "ZavTopRenovateMeshBRepImp.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

// A macro and not a function, so that __FILE__ and __LINE__ name the place that throws.
#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRenovateMeshBRepImp;

namespace {

// Indices of cells start at 1. Cells of the shell that are not faces are passed over, and the
// order of the shell is kept.
ZavListPtrZavFace FacesOf(ZavDomain& shell) {
  ZavListPtrZavFace faces;
  for (int i = 1; i <= shell.GetNbCells(); ++i)
    if (ZavFace* face = shell.GetCell(i)->GetAsFace()) faces.Append(face);
  return faces;
}

// Whether a face continues pieces on their own surface.
bool Continues(ZavTopRmbFac* face, const ZavListPtrZavTopRmbFac& pieces) {
  // Only the first piece is compared, so that small deviations cannot add up from neighbour to
  // neighbour along a chain of pieces.
  if (!face->IsSameGeometry(pieces[1])) return false;
  for (ZavTopRmbEdg* edge : face->GetEdges(0)) {
    const bool isSeam = !edge->IsFreeBorder() && pieces.Contains(edge->GetOtherFace(face));
    // Equal geometry is not enough, because a thin wall may fold back onto its own surface. An
    // angle near pi across a shared edge is refused, while one of 0.01 passes. A free border has
    // no other face to ask for and is tested first.
    if (isSeam && std::abs(edge->GetFacesAngle()) > ZavMathPI / 2) return false;  // on the other side of the material
  }
  return true;
}

// All free faces that continue the first one on its surface.
ZavListPtrZavTopRmbFac PiecesFrom(ZavTopRmbFac* first) {
  // A search outwards from the first face. If A touches B and B touches C, B is appended while A
  // is visited and C while B is visited, since Size() is read again in each round.
  ZavListPtrZavTopRmbFac pieces{first};
  for (int i = 1; i <= pieces.Size(); ++i)  // it grows on the way
    for (ZavTopRmbFac* neighbour : pieces[i]->GetNeighbours(0)) {
      // A face belongs to one target only, so those already taken are left alone.
      if (neighbour->GetTarget() || pieces.Contains(neighbour)) continue;
      if (Continues(neighbour, pieces)) pieces.Append(neighbour);
    }
  return pieces;
}

// What stands for a face after some steps; two halves where it became a part of what closes to a ring.
ZavListPtrZavFace ImagesOf(ZavFace* face, const ZavHoxJournalList& steps, const ZavBody* body) {
  // A face that no step has replaced is its own image, and the journal is not asked.
  if (body->Contains(face)) return {face};
  ZavListPtrZavGeometry lasts;
  steps.FindLasts(face, lasts);
  ZavListPtrZavFace images;
  // The last descendants may include cells that are not faces or that are no longer in this body.
  // The list stays empty for a face that has vanished.
  for (ZavGeometry* last : lasts)
    if (ZavFace* image = ZavCast<ZavFace>(last); image && body->Contains(image)) images.AppendIfAbsent(image);
  return images;
}

}  // namespace

// Flat faces are joined first, and only a solid that still has others goes through targets,
// adjusting and building. An all-flat solid keeps the joined body as its result. The journal is
// demanded at the start because ReportResult() writes to it at the end.
void Imp::Renovate() {
  if (!GetTopData().GetJournal()) THROW(InvalidInput);
  if (_AdjustMode < ZavRmbAdjustMode_None || _AdjustMode > ZavRmbAdjustMode_UprightToo) THROW(InvalidInput);
  TakeInput();
  // The steps write to a journal of their own. The caller's journal gets only the way from input
  // to result, without the bodies between.
  ZavHoxJournalList steps(GetSoftwareConfiguration());
  JoinFlatFaces(steps);
  ZavBody* result = _WorkingBody;
  if (HasRoundFaces()) try {
      Diagnose();
      CreateFaceTargets();
      if (_AdjustMode != ZavRmbAdjustMode_None) Adjust();
      _Container->CreateBuilders();
      result = BuildResult(steps);
    } catch (ZavTopOpInError& error) {
      error.SetCells(OriginsOf(error.GetCells(), steps));  // those of the steps are gone soon
      throw;
    }
  ReportResult(steps, result);
  WarnOfPieces(steps, result);
  SetResult(result);
}

// Triangles and other pieces of flat faces. Nothing else has to be known of the solid for that, and what is left of it
// can be looked over in a moment.
void Imp::JoinFlatFaces(ZavHoxJournalList& steps) {
  // The operator records in steps what became of each face, and every later call of ImagesOf()
  // depends on these records.
  ZavTopData data(GetSoftwareConfiguration(), &steps);
  const auto joining = ZavCreateJoinFlatFacesOperator(GetFactory(), &data, _WorkingBody, FacesOf(*_Shell));
  joining->SetTolerances(100 * GetFactory()->GetResolution(), GetFactory()->GetTolerance()->GetAngle());
  if (joining->Run() != 0 || !joining->GetResult()) THROW(BadTopology);
  // The joined body replaces the working body and is also listed among the step bodies.
  _StepBodies.Append(_WorkingBody = joining->GetResult());
  // The shell to go on with is the one that holds the first image of the first input face.
  _WorkingShell = _WorkingBody->GetShell(ImagesOf(FacesOf(*_Shell)[1], steps, _WorkingBody)[1]);
  _LeftInPieces.Append(joining->GetLeftInPieces());
  _WorkingFacesToIgnore.RemoveAll();
  for (ZavFace* face : _FacesToIgnore) {
    if (!_Shell->Contains(face)) THROW(InvalidInput);
    // Faces to ignore are given on the input and have to be carried over to the joined body. Two
    // ignored triangles that became one face give one entry.
    _WorkingFacesToIgnore.AppendIfAbsent(ImagesOf(face, steps, _WorkingBody));
  }
}

// Every surface that is not a plane counts as round here, free-form ones too.
bool Imp::HasRoundFaces() const {
  const ZavListPtrZavFace faces = FacesOf(*_WorkingShell);
  return std::any_of(faces.begin(), faces.end(),
                     [](ZavFace* face) { return face->GetSurface()->GetType() != ZavTypeId_Plane; });
}

void Imp::CreateFaceTargets() {
  for (ZavTopRmbFac* first : _Container->GetFacs()) {
    // An earlier face has already drawn this one into its target.
    if (first->GetTarget()) continue;
    const ZavListPtrZavTopRmbFac pieces = PiecesFrom(first);
    ZavSpcRmbFac* target = _Container->CreateSpcFac(first);
    // Starts at 2 because the first piece was handed over when the target was created.
    for (int i = 2; i <= pieces.Size(); ++i) target->AddFace(pieces[i]);
  }
  // Separate passes: all faces have their target before a seed is chosen, and all seeds are chosen
  // before the first edge specs are built.
  for (ZavSpcRmbFac* target : _Container->GetSpcFacs()) target->ChooseSeed();
  for (ZavSpcRmbFac* target : _Container->GetSpcFacs()) target->BuildEdgeSpecs();
}

void Imp::Adjust() {
  const ZavListPtrZavSpcRmbFac& targets = _Container->GetSpcFacs();
  if (_Container->GetFltBs().IsEmpty()) return;  // nothing round
  for (ZavSpcRmbFac* target : targets) {
    // Planes come first, then valid fillets, then valid groups. Each of them writes to the specs,
    // so the order of these three loops matters.
    if (!target->IsPlane() || target->IsExcluded()) continue;
    ZavRmbPpgSPln* plane = _Container->CreatePpgSPln(target);
    plane->Run();
    plane->ApplyToSpecs();
  }
  for (ZavRmbFltB* fillet : _Container->GetFltBs())
    if (fillet->IsValid()) fillet->ApplyToSpecs();
  for (ZavRmbPpgA* group : _Container->GetPpgAs())
    if (group->IsValid()) group->ApplyToSpecs();
  if (_AdjustMode == ZavRmbAdjustMode_AtOnce) {
    // In this mode the targets switch in the order of the container, without regard to levels.
    for (ZavSpcRmbFac* target : targets) target->Switch();
    return;
  }
  Analyse_Deps();
  // Sorting a copy leaves the container's own order untouched. Targets of levels 2, 0 and 1 switch
  // as 0, 1, 2.
  ZavListPtrZavSpcRmbFac byLevel = targets;
  byLevel.QuickSort([](const ZavSpcRmbFac* a, const ZavSpcRmbFac* b) { return a->GetLevel() - b->GetLevel(); });
  for (ZavSpcRmbFac* target : byLevel) target->Switch();
}

// --- Result -----------------------------------------------------------------------------------------------------

ZavBody* Imp::BuildResult(ZavHoxJournalList& steps) {
  ZavTopData data(GetSoftwareConfiguration(), &steps);
  const auto renewal = ZavCreateRenewFacesOperator(GetFactory(), &data, _WorkingBody);
  renewal->SetTolerances(100 * GetFactory()->GetResolution(), GetFactory()->GetTolerance()->GetAngle());
  renewal->SetGap(_GapTolerance);
  for (ZavBldRmbFac* face : _Container->GetBldFacs()) {
    // The geometry is built before GetSurface() is read below. All pieces of one target are passed
    // together with one surface, which makes them one face to renew.
    face->BuildSpcGeo();
    ZavListPtrZavFace pieces;
    for (const ZavTopRmbFac* piece : face->GetSpc()->GetFaces()) pieces.Append(piece->GetCell());
    renewal->Append(pieces, face->GetSurface());
  }
  // Border edges that valid fillets have found to be a problem are taken out by the renewal. An
  // edge that two fillets share is listed once.
  ZavListPtrZavEdge shortEdges;
  for (const ZavRmbFltB* fillet : _Container->GetFltBs())
    if (fillet->IsValid())
      for (const ZavTopRmbEdg* edge : fillet->GetBorderProblemEdges()) shortEdges.AppendIfAbsent(edge->GetCell());
  renewal->TakeOut(shortEdges);
  if (renewal->Run() != 0 || !renewal->GetResult()) THROW(BadTopology);
  _LeftInPieces.Append(renewal->GetLeftInPieces());
  return renewal->GetResult();
}

// The largest piece becomes the face, and takes in the others.
void Imp::ReportResult(const ZavHoxJournalList& steps, const ZavBody* result) {
  ZavListPtrZavFace pieces = FacesOf(*_Shell);
  // Sorted by falling area, since the first piece to claim an image is reported as modified into
  // it.
  pieces.QuickSort(
      [](ZavFace* a, ZavFace* b) { return a->GetArea() > b->GetArea() ? -1 : a->GetArea() < b->GetArea(); });
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavHashTable<ZavFace> known;
  for (ZavFace* piece : pieces) {
    ZavListPtrZavGeometry images;
    // With triangles of area 5, 3 and 1 joined into one face, the first claims it and is a
    // modification. The other two find it known, have no images left and are absorptions. A piece
    // with two unclaimed images is a subdivision.
    for (ZavFace* image : ImagesOf(piece, steps, result))
      if (known.Insert(image)) images.Append(image);
    const auto kind = images.IsEmpty()     ? ZavJournal_Absorption
                      : images.Size() == 1 ? ZavJournal_Modification
                                           : ZavJournal_Subdivision;
    journal.Report(kind, {piece}, images);
  }
  journal.Duplicate(GetTopData().GetJournal());
}

void Imp::WarnOfPieces(const ZavHoxJournalList& steps, const ZavBody* result) {
  ZavListPtrZavFace faces;
  // The pieces were noted after different steps, so each is followed to the final body before it
  // is shown. Those that have no image there drop out.
  for (ZavFace* piece : _LeftInPieces) faces.AppendIfAbsent(ImagesOf(piece, steps, result));
  if (faces.IsEmpty() || GetWarningMode() == NoWarnings) return;
  const auto warning = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis("TopOpInWarningFacesInPieces"));
  warning->SetLocation(
      {ZavPersistentUtilities(GetFactory(), GetSoftwareConfiguration()).CreateBodyFromCellPack(faces)});
  AppendWarning(warning.get());
}

// Of cells on the way: the faces of the input that they were made of.
ZavListPtrZavCell Imp::OriginsOf(const ZavListPtrZavCell& cells, const ZavHoxJournalList& steps) const {
  ZavListPtrZavCell origins;
  // Cells that the steps left as they were can be reported directly.
  for (ZavCell* cell : cells)
    if (_Body->Contains(cell)) origins.AppendIfAbsent(cell);
  for (ZavFace* piece : FacesOf(*_Shell)) {
    // The others are found backwards: an input face is an origin if one of its images in the
    // working body is among the cells. Only faces are traced in this way.
    const ZavListPtrZavFace images = ImagesOf(piece, steps, _WorkingBody);
    if (std::any_of(images.begin(), images.end(), [&](ZavFace* image) { return cells.Contains(image); }))
      origins.AppendIfAbsent(piece);
  }
  return origins;
}
