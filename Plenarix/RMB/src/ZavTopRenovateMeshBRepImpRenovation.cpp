// The faces that the solid should have, where they belong, and the solid on them.
#include <algorithm>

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

// Whether a face continues pieces that are one already. Round ones never close to a ring: that would be no face here.
bool ContinuesFace(const ZavListPtrZavTopRmbFac& pieces, ZavTopRmbFac* face) {
  if (!face->IsCanonical() || !face->IsSameGeometry(pieces[1])) return false;
  ZavListPtrZavTopRmbEdg common;
  for (ZavTopRmbEdg* edge : face->GetEdges(0)) {
    if (edge->IsFreeBorder() || !pieces.Contains(edge->GetOtherFace(face))) continue;
    if (std::abs(edge->GetFacesAngle()) > ZavMathPI / 2) return false;  // on the other side of the material
    common.Append(edge);
  }
  if (face->IsPlane()) return true;
  ZavListPtrZavCell cells;
  for (const ZavTopRmbEdg* edge : common) cells.Append(edge->GetCell());
  return ZavBody::ConnectedSets(cells).size() == 1 && !MeetOnAxis(common, *face->GetSurface());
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
    ZavSpcRmbFac* target = _Container->CreateSpcFac(first);
    for (int i = 1; i <= target->GetFaces().Size(); ++i)  // it grows on the way
      for (ZavTopRmbFac* neighbour : target->GetFaces()[i]->GetNeighbours(0))
        if (!neighbour->GetTarget() && ContinuesFace(target->GetFaces(), neighbour)) target->AddFace(neighbour);
  }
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
