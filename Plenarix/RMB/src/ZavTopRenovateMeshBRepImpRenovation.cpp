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

#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRenovateMeshBRepImp;

namespace {

ZavListPtrZavFace FacesOf(ZavDomain& shell) {
  ZavListPtrZavFace faces;
  for (int i = 1; i <= shell.GetNbCells(); ++i)
    if (ZavFace* face = shell.GetCell(i)->GetAsFace()) faces.Append(face);
  return faces;
}

// Whether two of the edges meet in the tip of a cone or the pole of a ball.
bool MeetOnAxis(const ZavListPtrZavTopRmbEdg& edges, const ZavSurface& surface) {
  ZavMathAxis axis;
  if (!surface.GetAxisSystem(axis)) return false;
  const ZavMathLine line(axis.GetOrigin(), axis.GetThirdDirection());
  ZavHashTable<ZavTopRibVtx> ends;
  for (const ZavTopRmbEdg* edge : edges)
    for (ZavTopRibVtx* end : {edge->GetStVertex(), edge->GetEnVertex()})
      if (!ends.Insert(end) && line.DistanceTo(end->GetCell()->GetPoint()) < edge->GetResolution()) return true;
  return false;
}

// The edges over which a face continues pieces on their own surface; none when it does not.
ZavListPtrZavTopRmbEdg SeamsBetween(const ZavListPtrZavTopRmbFac& pieces, ZavTopRmbFac* face) {
  ZavListPtrZavTopRmbEdg seams;
  if (!face->IsCanonical() || !face->IsSameGeometry(pieces[1])) return seams;
  for (ZavTopRmbEdg* edge : face->GetEdges(0)) {
    if (edge->IsFreeBorder() || !pieces.Contains(edge->GetOtherFace(face))) continue;
    if (std::abs(edge->GetFacesAngle()) > ZavMathPI / 2) return {};  // on the other side of the material
    seams.Append(edge);
  }
  return seams;
}

// Whether a face of a ball would close on itself.
bool ClosesRing(ZavTopRmbFac* face, const ZavListPtrZavTopRmbEdg& seams) {
  ZavListPtrZavCell cells;
  for (const ZavTopRmbEdg* edge : seams) cells.Append(edge->GetCell());
  return ZavBody::ConnectedSets(cells).size() > 1 || MeetOnAxis(seams, *face->GetSurface());
}

// All free faces that continue the first one on its surface.
ZavListPtrZavTopRmbFac PiecesFrom(ZavTopRmbFac* first) {
  ZavListPtrZavTopRmbFac pieces{first};
  for (int i = 1; i <= pieces.Size(); ++i)  // it grows on the way
    for (ZavTopRmbFac* neighbour : pieces[i]->GetNeighbours(0)) {
      if (neighbour->GetTarget() || pieces.Contains(neighbour)) continue;
      const ZavListPtrZavTopRmbEdg seams = SeamsBetween(pieces, neighbour);
      if (!seams.IsEmpty() && !(first->IsSphere() && ClosesRing(neighbour, seams))) pieces.Append(neighbour);
    }
  return pieces;
}

// Where a point lies around something, in radians.
using Turn = std::function<double(const ZavMathPoint&)>;

// A surface may close around its axis, and a torus around its tube.
std::vector<Turn> TurnsOf(ZavTopRmbFac* face) {
  if (!face->HasAxis()) return {};
  const ZavMathLine axis = face->GetAxisLine();
  const ZavMathVector start = face->GetInnerPoint() - axis.Project(face->GetInnerPoint());
  std::vector<Turn> turns = {
      [=](const ZavMathPoint& at) { return start.GetAngleTo(at - axis.Project(at), axis.GetDirection()); }};
  if (face->IsTorus())
    turns.push_back([=, centre = face->GetCentre(), radius = face->GetMajorRadius()](const ZavMathPoint& at) {
      const double height = (at - centre).Dot(axis.GetDirection());
      return std::atan2(height, at.DistanceTo(axis.Project(at)) - radius) + ZavMathPI;
    });
  return turns;
}

// Whether pieces leave no way through between them.
bool GoAllRound(const ZavListPtrZavTopRmbFac& pieces, const Turn& turn) {
  constexpr int NbSteps = 8;
  constexpr double Slot = ZavMathPI / 6;
  std::vector<double> angles = {0, 2 * ZavMathPI};
  for (const ZavTopRmbFac* piece : pieces)
    for (const ZavTopRmbEdg* edge : piece->GetEdges(0)) {
      const ZavCrvLimits limits = edge->GetCell()->GetLimits();
      const double step = (limits.GetHigh() - limits.GetLow()) / NbSteps;
      for (int i = 0; i <= NbSteps; ++i)
        angles.push_back(turn(edge->GetCell()->GetPointAt(limits.GetLow() + i * step)));
    }
  std::sort(angles.begin(), angles.end());
  return std::adjacent_find(angles.begin(), angles.end(), [](double a, double b) { return b - a > Slot; }) ==
         angles.end();
}

// Pieces of one face; of two where they go all round, as no face closes on itself.
std::vector<ZavListPtrZavTopRmbFac> FacesOf(const ZavListPtrZavTopRmbFac& pieces) {
  std::vector<ZavListPtrZavTopRmbFac> faces = {pieces};
  if (pieces.Size() == 1) return faces;
  for (const Turn& turn : TurnsOf(pieces[1])) {
    std::vector<ZavListPtrZavTopRmbFac> halves;
    for (const ZavListPtrZavTopRmbFac& face : faces) {
      if (!GoAllRound(face, turn)) {
        halves.push_back(face);
        continue;
      }
      // Not at right angles to the first one, where the middles of quarters lie.
      const double begin = turn(face[1]->GetInnerPoint()) + 80 * ZavDegreeToRadian;
      ZavListPtrZavTopRmbFac near, far;
      for (ZavTopRmbFac* piece : face) {
        const double angle = std::fmod(turn(piece->GetInnerPoint()) - begin + 4 * ZavMathPI, 2 * ZavMathPI);
        (angle < ZavMathPI ? far : near).Append(piece);
      }
      for (const ZavListPtrZavTopRmbFac& half : {near, far})
        if (!half.IsEmpty()) halves.push_back(half);
    }
    faces = halves;
  }
  return faces;
}

// What stands for a face after some steps; two halves where it became a part of what closes to a ring.
ZavListPtrZavFace ImagesOf(ZavFace* face, const ZavHoxJournalList& steps, const ZavBody* body) {
  if (body->Contains(face)) return {face};
  ZavListPtrZavGeometry lasts;
  steps.FindLasts(face, lasts);
  ZavListPtrZavFace images;
  for (ZavGeometry* last : lasts)
    if (ZavFace* image = ZavCast<ZavFace>(last); image && body->Contains(image)) images.AppendIfAbsent(image);
  return images;
}

}  // namespace

void Imp::Renovate() {
  if (!GetTopData().GetJournal()) THROW(InvalidInput);
  if (_AdjustMode < ZavRmbAdjustMode_None || _AdjustMode > ZavRmbAdjustMode_UprightToo) THROW(InvalidInput);
  TakeInput();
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
  ZavTopData data(GetSoftwareConfiguration(), &steps);
  const auto joining = ZavCreateJoinFlatFacesOperator(GetFactory(), &data, _WorkingBody, FacesOf(*_Shell));
  joining->SetTolerances(100 * GetFactory()->GetResolution(), GetFactory()->GetTolerance()->GetAngle());
  if (joining->Run() != 0 || !joining->GetResult()) THROW(BadTopology);
  _StepBodies.Append(_WorkingBody = joining->GetResult());
  _WorkingShell = _WorkingBody->GetShell(ImagesOf(FacesOf(*_Shell)[1], steps, _WorkingBody)[1]);
  _LeftInPieces.Append(joining->GetLeftInPieces());
}

bool Imp::HasRoundFaces() const {
  const ZavListPtrZavFace faces = FacesOf(*_WorkingShell);
  return std::any_of(faces.begin(), faces.end(),
                     [](ZavFace* face) { return face->GetSurface()->GetType() != ZavTypeId_Plane; });
}

void Imp::CreateFaceTargets() {
  for (ZavTopRmbFac* first : _Container->GetFacs()) {
    if (first->GetTarget()) continue;
    for (const ZavListPtrZavTopRmbFac& pieces : FacesOf(PiecesFrom(first))) {
      ZavSpcRmbFac* target = _Container->CreateSpcFac(pieces[1]);
      for (int i = 2; i <= pieces.Size(); ++i) target->AddFace(pieces[i]);
    }
  }
  for (ZavSpcRmbFac* target : _Container->GetSpcFacs())
    for (const ZavTopRmbFac* face : target->GetFaces())
      for (ZavTopRmbFac* neighbour : face->GetNeighbours(0))
        if (neighbour->GetTarget() != target && !SeamsBetween(target->GetFaces(), neighbour).IsEmpty())
          target->ShareGeometry(neighbour->GetTarget());
  for (ZavSpcRmbFac* target : _Container->GetSpcFacs()) target->ChooseSeed();
  for (ZavSpcRmbFac* target : _Container->GetSpcFacs()) target->BuildEdgeSpecs();
}

void Imp::Adjust() {
  const ZavListPtrZavSpcRmbFac& targets = _Container->GetSpcFacs();
  if (_Container->GetFltBs().IsEmpty()) return;  // nothing round
  for (ZavSpcRmbFac* target : targets) {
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
    for (ZavSpcRmbFac* target : targets) target->Switch();
    return;
  }
  Analyse_Deps();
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
    face->BuildSpcGeo();
    ZavListPtrZavFace pieces;
    for (const ZavTopRmbFac* piece : face->GetSpc()->GetFaces()) pieces.Append(piece->GetCell());
    renewal->Append(pieces, face->GetSurface());
  }
  ZavListPtrZavEdge shortEdges;
  for (const ZavRmbFltB* fillet : _Container->GetFltBs())
    if (fillet->IsValid())
      for (const ZavTopRmbEdg* edge : fillet->GetBorderProblemEdges()) shortEdges.AppendIfAbsent(edge->GetCell());
  renewal->TakeOut(shortEdges);
  if (renewal->Run() != 0 || !renewal->GetResult()) THROW(BadTopology);
  for (const ZavSpcRmbFac* target : _Container->GetSpcFacs()) {
    ZavListPtrZavFace left;
    for (const ZavTopRmbFac* piece : target->GetFaces())
      left.AppendIfAbsent(ImagesOf(piece->GetCell(), steps, renewal->GetResult()));
    if (left.Size() > 1) _LeftInPieces.Append(left);
  }
  return renewal->GetResult();
}

// The largest piece becomes the face, and takes in the others.
void Imp::ReportResult(const ZavHoxJournalList& steps, const ZavBody* result) {
  ZavListPtrZavFace pieces = FacesOf(*_Shell);
  pieces.QuickSort(
      [](ZavFace* a, ZavFace* b) { return a->GetArea() > b->GetArea() ? -1 : a->GetArea() < b->GetArea(); });
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavHashTable<ZavFace> known;
  for (ZavFace* piece : pieces) {
    ZavListPtrZavGeometry images;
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
  for (ZavCell* cell : cells)
    if (_Body->Contains(cell)) origins.AppendIfAbsent(cell);
  for (ZavFace* piece : FacesOf(*_Shell)) {
    const ZavListPtrZavFace images = ImagesOf(piece, steps, _WorkingBody);
    if (std::any_of(images.begin(), images.end(), [&](ZavFace* image) { return cells.Contains(image); }))
      origins.AppendIfAbsent(piece);
  }
  return origins;
}
