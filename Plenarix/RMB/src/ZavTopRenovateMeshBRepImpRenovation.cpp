// The faces that the solid should have, where they belong, and the solid on them.
#include <algorithm>
#include <cmath>
#include <functional>

#include "ZavBldRmbFac.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHashTable.h"
#include "ZavHoxJournalList.h"
#include "ZavMathConstants.h"
#include "ZavRmbFltB.h"
#include "ZavRmbPpgA.h"
#include "ZavRmbPpgSPln.h"
#include "ZavSpcRmbEdg.h"
#include "ZavSpcRmbFac.h"
#include "ZavSurface.h"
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

// What stands for a face after some steps.
ZavFace* ImageOf(ZavFace* face, const ZavHoxJournalList& steps, const ZavBody* body) {
  if (body->Contains(face)) return face;
  ZavListPtrZavGeometry images;
  steps.FindLasts(face, images);
  ZavFace* image = images.Size() == 1 ? ZavCast<ZavFace>(images[1]) : nullptr;
  if (!image || !body->Contains(image)) THROW(BadTopology);
  return image;
}

}  // namespace

void Imp::Renovate() {
  if (!GetTopData().GetJournal()) THROW(InvalidInput);
  Diagnose();
  CreateFaceTargets();
  RefuseSteps();
  if (_AdjustMode != ZavRmbAdjustMode_None) Adjust();
  _Container->CreateBuilders();
  BuildResult();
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

// Nobody can tell which of the two places was meant.
void Imp::RefuseSteps() const {
  ZavListPtrZavCell faces;
  for (const ZavSpcRmbFac* target : _Container->GetSpcFacs())
    for (const ZavSpcRmbEdg* edge : target->GetEdgeSpecs())
      if (edge->IsStep()) faces.AppendIfAbsent(edge->GetFaceCells());
  if (faces.IsEmpty()) return;
  ZavTopOpInError error("TopOpIntBadTopology");
  error.AddParameter("flat faces lie side by side, too far apart to be one");
  error.SetCells(faces);
  throw error;
}

void Imp::Adjust() {
  const ZavListPtrZavSpcRmbFac& targets = _Container->GetSpcFacs();
  const bool isKnown = _AdjustMode >= ZavRmbAdjustMode_AtOnce && _AdjustMode <= ZavRmbAdjustMode_UprightToo;
  if (!isKnown) THROW(InvalidInput);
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

void Imp::BuildResult() {
  ZavHoxJournalList steps(GetSoftwareConfiguration());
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
  ReportResult(steps, renewal->GetResult());
  SetResult(renewal->GetResult());
}

void Imp::ReportResult(const ZavHoxJournalList& steps, const ZavBody* result) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const auto imageOf = [&](ZavFace* face) { return ImageOf(face, steps, result); };
  for (const ZavSpcRmbFac* target : _Container->GetSpcFacs()) target->ReportToJournal(journal, imageOf);
  journal.Duplicate(GetTopData().GetJournal());
}
