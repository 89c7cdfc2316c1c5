/*
 * Gathers touching cylinders, balls and tori of nearly one radius into a fillet, finds the faces
 * that it rests on and gives its pieces one common radius. The propagation of the base class calls
 * Accept for the neighbours and Finish at the end. After that AnalyseBorders has to run before
 * LinkSupportSpecs, and AnalyseRadii before ApplyToSpecs. The first pair passes its findings on
 * through marks on the edges, the second through the radius and area kept here.
 */
#include "ZavRmbFltB.h"

#include <algorithm>
#include <cmath>

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavMathPlane.h"
#include "ZavRmbContainer.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

ZavRmbFltB::ZavRmbFltB(ZavRmbContainer* container, ZavTopRmbFac* seed)
    : ZavRmbPpg(container, ZavRmbContainer::FilletAnalysis, seed) {
  // The seed never passes through Accept, so it is marked here; otherwise another fillet could
  // take it.
  seed->SetFilletAnalysis(this);
}

// --- Who belongs to it ------------------------------------------------------------------------------------------

bool ZavRmbFltB::Accept(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) {
  const auto isRound = [](ZavTopRmbFac* face) { return face->IsCylinder() || face->IsSphere() || face->IsTorus(); };
  if (neighbour->GetFilletAnalysis() || !isRound(neighbour)) return false;
  // With a resolution of 0.001, radii and centres may be 0.1 apart.
  const double near = 100 * GetResolution();
  const auto isNear = [&](double a, double b) { return std::abs(a - b) <= near; };
  // Accepting also marks the face, and a marked face is refused by other fillets. So Accept may be
  // called only when a face that it takes is then added to the group.
  const auto join = [&](bool fits) {
    if (fits) neighbour->SetFilletAnalysis(this);
    return fits;
  };
  // The comparison is with the face next to it, not with the seed.
  if (!isNear(current->GetRoundRadius(), neighbour->GetRoundRadius())) return false;
  ZavTopRmbFac *a = current, *b = neighbour;  // the cylinder first, then the torus
  if (b->IsCylinder() || (b->IsTorus() && a->IsSphere())) std::swap(a, b);
  // A ball fits if its centre lies on the axis of the cylinder.
  if (a->IsCylinder() && b->IsSphere()) return join(a->GetAxisLine().DistanceTo(b->GetCentre()) <= near);
  if (a->IsCylinder() && b->IsTorus())
    return join(a->GetAxisDirection().IsOrthogonal(b->GetAxisDirection(), GetAngleTolerance()) &&
                isNear(a->GetAxisLine().DistanceTo(b->GetCentre()), b->GetMajorRadius()));
  if (a->IsTorus() && b->IsSphere()) {
    const ZavMathPlane middle(a->GetCentre(), a->GetAxisDirection());
    const double outwards = middle.Project(b->GetCentre()).DistanceTo(a->GetCentre()) - a->GetMajorRadius();
    // This is the distance of the ball's centre from the centre circle of the torus. With a major
    // radius of 20, a centre 20.03 out and 0.04 above the middle plane gives hypot(0.03, 0.04) =
    // 0.05.
    return join(std::hypot(outwards, middle.DistanceTo(b->GetCentre())) <= near);
  }
  // What is left are mostly two faces of one kind, which must have the same geometry.
  return join(current->IsSameGeometry(neighbour));
}

// Returns the number of connected pieces of the border. An edge met once is border; one met again
// lies inside the group. Inner edges between different surfaces are marked on the way. Both Finish
// and AnalyseBorders call this, and setting the same mark again changes nothing.
int ZavRmbFltB::CollectBorder(ZavListPtrZavTopRmbEdg& border) const {
  ZavHashTable<ZavTopRmbEdg> met, shared;
  for (const ZavTopRmbFac* face : GetFaces())
    for (ZavTopRmbEdg* edge : face->GetEdges(1))
      if (!met.Insert(edge)) shared.Insert(edge);
  border = met.GetList().Difference(shared.GetList());
  for (ZavTopRmbEdg* edge : shared.GetList())
    if (edge->GetFace(1)->GetSurface() != edge->GetFace(2)->GetSurface())
      edge->SetFltMark(ZavTopRmbEdg::BetweenSurfaces);
  ZavListPtrZavCell cells;
  for (const ZavTopRmbEdg* edge : border) cells.Append(edge->GetCell());
  return static_cast<int>(ZavBody::ConnectedSets(cells).size());
}

// A whole cylinder is a hole or a boss.
void ZavRmbFltB::Finish() {
  ZavTopRmbFac* seed = GetSeed();
  const auto isOnSeed = [&](ZavTopRmbFac* face) { return face->IsCylinder() && face->IsSameGeometry(seed); };
  ZavListPtrZavTopRmbEdg border;
  // The wall of a through hole has two separate circles as its border and is turned down, while a
  // strip of a cylinder has a single closed border and stays valid.
  SetValid(CollectBorder(border) != 2 || !std::all_of(GetFaces().begin(), GetFaces().end(), isOnSeed));
}

// --- What it rests on -------------------------------------------------------------------------------------------

void ZavRmbFltB::AnalyseBorders() {
  RequireValid();
  if (_BordersAnalysed) ThrowInvalidInput();
  _BordersAnalysed = true;
  ZavListPtrZavTopRmbEdg border;
  const int nbBorders = CollectBorder(border);
  _Rests = nbBorders == 1 || nbBorders == 2;
  if (!_Rests) return;  // the whole solid; or it runs around several openings, and nobody can tell what holds it
  constexpr double Tangent = 5 * ZavDegreeToRadian, NearlyEverywhere = 2.4 * ZavDegreeToRadian;
  for (ZavTopRmbEdg* edge : border) {
    const double a = std::abs(edge->GetMinAngle()), b = std::abs(edge->GetMaxAngle());
    // One end of the range may reach 5 degrees if the other stays within 2.4: angles of 1 and 4
    // degrees pass, 3 and 4 do not.
    if (edge->IsFreeBorder() || std::max(a, b) > Tangent || std::min(a, b) > NearlyEverywhere) continue;
    const bool isFirst = GetFaces().Contains(edge->GetFace(1));
    ZavTopRmbFac *inside = edge->GetFace(isFirst ? 1 : 2), *outside = edge->GetFace(isFirst ? 2 : 1);
    if ((inside->IsCylinder() && outside->IsPlane()) ||
        (inside->IsTorus() && (outside->IsPlane() || outside->IsCylinder()))) {
      edge->SetFltMark(ZavTopRmbEdg::AlongSupport);
    } else if (nbBorders == 2 && edge->GetLength() <= 500 * GetResolution()) {
      ZavHoxOutput::GetOut() << "\nAnalyseBords - Pb potentiel sur REdg_" << edge->GetCell()->GetTag();
      _ProblemEdges.Append(edge);
    }
  }
}

// The faces linked here need their targets by now, since these are used without a test.
void ZavRmbFltB::LinkSupportSpecs() {
  RequireValid();
  if (!_BordersAnalysed) ThrowInvalidInput();
  if (!_Rests) return;
  const auto link = [](ZavTopRmbFac* face, ZavTopRmbFac* other) {
    // Pieces that become one face must not support themselves.
    if (face->GetTarget() != other->GetTarget()) face->GetTarget()->AddSupport(other->GetTarget());
  };
  for (ZavTopRmbFac* face : GetFaces())
    for (const ZavTopRmbEdg* edge : face->GetEdges(1)) {
      if (edge->GetFltMark() == ZavTopRmbEdg::NoMark) continue;
      ZavTopRmbFac* other = edge->GetOtherFace(face);
      const bool rests =
          edge->GetFltMark() == ZavTopRmbEdg::AlongSupport &&
          ((face->IsCylinder() && other->IsPlane()) || (face->IsTorus() && (other->IsPlane() || other->IsCylinder())));
      // Inner edges are visited from both sides, but the test holds only from the ball, so the
      // ball rests on the cylinder and not the reverse.
      const bool isBallOfFillet = face->IsSphere() && other->IsCylinder() && GetFaces().Contains(other);
      if (rests || isBallOfFillet) link(face, other);
    }
}

// --- Its radius -------------------------------------------------------------------------------------------------

void ZavRmbFltB::AnalyseRadii() {
  RequireValid();
  const ZavListPtrZavTopRmbFac faces = GetSolidFaces();
  if (_Radius || faces.IsEmpty()) ThrowInvalidInput();
  double mean = 0, weighted = 0;
  for (ZavTopRmbFac* face : faces) {
    // The plain mean serves the trace only. Radii of 10 and 10.2 with areas of 30 and 10 have a
    // mean of 10.1, but the weighted 10.05 is kept.
    mean += face->GetRoundRadius() / faces.Size();
    weighted += face->GetRoundRadius() * face->GetArea();
    _SolidArea += face->GetArea();
  }
  _Radius = weighted / _SolidArea;
  if (GetSettings().traceLevel == 0) return;

  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  TraceFaces("FltB_");
  out << "\n  -----   Etude des rayons des faces du fillet ------------------- ";
  for (ZavTopRmbFac* face : faces) {
    const auto tell = [&](const char* name, double reference) {
      const double difference = face->GetRoundRadius() - reference;
      if (std::abs(difference) > GetResolution())
        out << " \n Difference entre RCur et " << name << " pour RFac_" << face->GetCell()->GetTag() << " = "
            << std::trunc(10 * difference / GetResolution()) / 10 << " *Res";
    };
    tell("RMoy", mean);
    tell("RPnd", *_Radius);
  }
  out << "\n ------------------------------------------------------------------------------";
}

double ZavRmbFltB::GetWeightedRadius() const {
  if (!_Radius) ThrowInvalidInput();
  return *_Radius;
}

void ZavRmbFltB::ApplyToSpecs() {
  RequireValid();
  // A single face has nothing to be matched with.
  if (GetFaces().Size() == 1) return;
  const ZavListPtrZavTopRmbFac faces = GetSolidFaces();
  const auto differs = [&](ZavTopRmbFac* face) {
    // Reading the radius throws unless AnalyseRadii has run.
    return std::abs(face->GetRoundRadius() - GetWeightedRadius()) >= GetResolution();
  };
  const bool binds = std::any_of(faces.begin(), faces.end(), differs);  // once one face moves, all have to
  for (ZavSpcRmbFac* target : GetTargets()) target->AddDimensionCandidate(_SolidArea, GetWeightedRadius(), binds);
}
