/*
 * Keeps, for one solid, which faces get new surfaces, and answers where its surfaces, edges and
 * points lie before and after. Changes come in through Set and Drop; new surfaces, old curves and
 * edge kinds are worked out when first asked for and kept by the number of their face or link.
 * What belongs to a changed face is forgotten with each new change, while what describes the old
 * solid stays. Points go to their new places through the carry function of their face, and whole
 * edges where one motion suits both sides. Free functions build such changes and tell whether
 * walls run along a move.
 */
#include "ChangeKernel.h"

#include <GeomAdaptor_Curve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BoundedCurve.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <numbers>

#include "Cells.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"
#include "WallKernel.h"

inline namespace kernel {

namespace {

// The stored surface is shared by faces and may be placed differently in each, so a moved copy is
// made and the original stays as it is.
Handle(Geom_Surface) InPlace(const Support& support) {
  if (support.location.IsIdentity()) return support.surface;
  return Handle(Geom_Surface)::DownCast(support.surface->Transformed(support.location.Transformation()));
}

// Surface and location stay apart, as the face stores them, so that faces on one surface can still
// be recognised by its handle.
Support OldSupport(const TopoDS_Face& face) {
  Support support;
  support.surface = BRep_Tool::Surface(face, support.location);
  return support;
}

}  // namespace

// The sheet and hint made from an earlier change would be out of date. References that SheetOf
// gave for this face end here.
void FaceChanges::Set(int face, FaceChange change) {
  _Sheets.erase(face);
  _Hints.erase(face);
  _Changes.insert_or_assign(face, std::move(change));
}

void FaceChanges::Drop(int face) {
  _Sheets.erase(face);
  _Hints.erase(face);
  _Changes.erase(face);
}

const FaceChange* FaceChanges::Of(int face) const {
  const auto found = _Changes.find(face);
  return found == _Changes.end() ? nullptr : &found->second;
}

std::array<int, 2> FaceChanges::SidesOf(int link) const {
  // Link 5 on a free border gets the wall -7, and -2 - (-7) leads back to 5. The value -1 stays
  // free for no face at all.
  return {Link(link).first, Link(link).second < 0 ? -2 - link : Link(link).second};
}

// The first face of the link must have changed already. Without a rigid motion, the way of the
// edge's middle stands for the whole border.
void FaceChanges::TakeBorderAlong(int link) {
  const gp_Pnt middle = OldPoint(link, 0.5);
  const FaceChange& change = *Of(Link(link).first);
  gp_Trsf move;
  if (change.motion)
    move = *change.motion;
  else
    move.SetTranslation(middle, change.carry(middle));
  const int wall = SidesOf(link)[1];
  const Handle(Geom_Surface) moved = Handle(Geom_Surface)::DownCast(OldSheetOf(wall).Surface()->Transformed(move));
  _Supports.insert_or_assign(wall, Support{moved, {}});
  // The moved wall replaces the old one too, since a wall has no change of its own and SheetOf
  // falls back to the old sheet. A second call would move it once more.
  _OldSheets.insert_or_assign(wall, Sheet(moved));
}

const Support& FaceChanges::SupportOf(int face) {
  if (const FaceChange* change = Of(face)) return change->support;
  const auto found = _Supports.find(face);
  if (found != _Supports.end()) return found->second;
  const Support support = IsWall(face) ? Support{WallOn(graph, -2 - face), {}} : OldSupport(graph.Face(face));
  return _Supports.emplace(face, support).first->second;
}

// Stays the surface before the change even for changed faces.
const Sheet& FaceChanges::OldSheetOf(int face) {
  const auto found = _OldSheets.find(face);
  if (found != _OldSheets.end()) return found->second;
  const Support support = IsWall(face) ? Support{WallOn(graph, -2 - face), {}} : OldSupport(graph.Face(face));
  return _OldSheets.emplace(face, Sheet(InPlace(support))).first->second;
}

const Sheet& FaceChanges::SheetOf(int face) {
  if (!Of(face)) return OldSheetOf(face);
  const auto found = _Sheets.find(face);
  return found != _Sheets.end() ? found->second : _Sheets.emplace(face, Sheet(InPlace(SupportOf(face)))).first->second;
}

const CurvePiece& FaceChanges::OldCurve(int link) {
  // An edge without a curve keeps its empty entry, so asking again fails again.
  const auto [found, isNew] = _OldCurves.try_emplace(link);
  CurvePiece& piece = found->second;
  if (isNew) piece.curve = BRep_Tool::Curve(graph.Edge(link), piece.first, piece.last);
  if (piece.curve.IsNull()) throw KernelFailure("An edge has no curve.", {graph.Edge(link)});
  // Arcs of some systems end with their edge: corners that go beyond would leave them along a tangent.
  while (const auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(piece.curve)) piece.curve = trimmed->BasisCurve();
  return piece;
}

// The fraction divides the parameter range, not the length, and ignores how the edge is oriented.
gp_Pnt FaceChanges::OldPoint(int link, double fraction) {
  const CurvePiece& curve = OldCurve(link);
  return curve.curve->Value(curve.first + fraction * (curve.last - curve.first));
}

gp_Pnt FaceChanges::CarriedPoint(int link, int face, double fraction) {
  // A face that keeps its borders has them at the same parameters on its new surface, which is
  // more exact than its rough carry function.
  if (!KeepsBorders(face)) return Carry(face, OldPoint(link, fraction)).Translated(PastContact(link, face, fraction));
  const gp_Pnt2d at = OldParameter(link, face, fraction);
  return SheetOf(face).Surface()->Value(at.X(), at.Y());
}

gp_Vec FaceChanges::PastContact(int link, int face, double fraction) {
  constexpr double INSIDE = 10;  // times as far as the round got past: there the two clearly differ in direction
  if (!Of(face) || !IsFolded(link)) return {};
  const int next = graph.Across(link, face);
  const bool isFlat = SheetOf(face).Type() == GeomAbs_Plane;
  // A flat face gives way to the round beside it, whose own side counts. When that neighbour has
  // changed too, or is flat as well, there is nothing to decide.
  if (isFlat && (Of(next) || SheetOf(next).Type() == GeomAbs_Plane)) return {};
  const int round = isFlat ? next : face;
  const gp_Pnt place = Carry(face, OldPoint(link, fraction));
  // How far the carried place lies from the next surface tells how deep one has got into the
  // other.
  const double past = std::abs(SheetOf(next).FootOf(place, HintFor(link, next, fraction)).distance);
  if (past < Precision::Confusion()) return {};
  const CurvePiece& edge = OldCurve(link);
  gp_Vec along = edge.curve->DN(edge.first + fraction * (edge.last - edge.first), 1);
  if (graph.EdgeOn(link, round).Orientation() == TopAbs_REVERSED) along.Reverse();
  // Seen from outside, a face lies to the left of its edges, so normal times direction points into
  // the round.
  const gp_Vec inwards = gp_Vec(OutwardNormal(graph.Face(round), OldParameter(link, round, fraction))).Crossed(along);
  // A place that got past by 0.02 is led 0.2 inwards. Dividing by the length takes out the speed
  // of the curve.
  return inwards * (INSIDE * past / inwards.Magnitude());
}

gp_Pnt2d FaceChanges::OldParameter(int link, int face, double fraction) const {
  const FaceGraph::Link& at = graph.Links()[link];
  double first = 0, last = 0;
  const TopAbs_Orientation along = at.edge.Orientation();
  // On a seam the same edge has two images on one face, and its orientation picks between them.
  const TopoDS_Edge edge = TopoDS::Edge(at.edge.Oriented(face == at.first ? along : TopAbs::Reverse(along)));
  // Planes need not store images of their edges, so the parameters are worked out from the point.
  // The namespace is named because a member of the same name hides this function.
  if (kernel::IsFlat(graph.Face(face))) return ParameterOn(graph.Face(face), edge, ParameterAt(edge, fraction));
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, graph.Face(face), first, last);
  if (image.IsNull()) throw KernelFailure("An edge has no image on its face.", {edge});
  return image->Value(first + fraction * (last - first));
}

// What TakeAsSmooth or TakeAsSharp has settled lies in the same map and is found here, so it goes
// before the measured kind. Free borders are not smooth unless taken so.
bool FaceChanges::IsSmooth(int link) {
  const auto [found, isNew] = _Smooth.try_emplace(link);
  if (isNew) found->second = Link(link).second >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth;
  return found->second;
}

bool FaceChanges::IsFolded(int link) {
  const auto [found, isNew] = _Folded.try_emplace(link);
  // A bend close to half a turn means that the faces lie back to back along the edge.
  if (isNew) found->second = Link(link).second >= 0 && std::abs(BendAt(graph, link)) > std::numbers::pi - SmoothAngle;
  return found->second;
}

bool FaceChanges::IsNearlySmooth(int link) const {
  constexpr double NEARLY = 3 * std::numbers::pi / 180;
  return Link(link).second >= 0 && !Link(link).crowded && std::abs(BendAt(graph, link, 0.5)) < NEARLY;
}

bool FaceChanges::IsLoose(int link) {
  const FaceGraph::Link& edge = Link(link);
  // Asked each time, before the stored answer, because faces may change after that was found; the
  // rest depends on the old solid alone.
  if (!IsSmooth(link) || edge.crowded || Of(edge.first) || Of(edge.second)) return false;
  const auto [found, isNew] = _Loose.try_emplace(link);
  const bool isFlat = IsFlat(edge.first) && IsFlat(edge.second);
  const Handle(Geom_Curve)& curve = OldCurve(link).curve;
  if (isNew)
    found->second = isFlat ? GeomAdaptor_Curve(curve).GetType() == GeomAbs_Line
                           : curve->IsKind(STANDARD_TYPE(Geom_BoundedCurve)) &&
                                 OnSameSurface(graph.Face(edge.first), graph.Face(edge.second));
  return found->second;
}

// Whether a shift leaves a surface where it is.
static bool SlidesAlongItself(const Sheet& sheet, const gp_Vec& shift) {
  constexpr double EXACT = 1e-9;
  if (sheet.Type() == GeomAbs_Plane) return std::abs(shift * sheet.Adaptor().Plane().Axis().Direction()) < EXACT;
  if (sheet.Type() == GeomAbs_Cylinder)
    return shift.Crossed(sheet.Adaptor().Cylinder().Axis().Direction()).Magnitude() < EXACT;
  return shift.Magnitude() < EXACT;
}

// The motion that two faces share: rounds beside a face that shifts do so by themselves, and come to the same.
static std::shared_ptr<const gp_Trsf> CommonMotion(const FaceChange& one, const Sheet& first, const FaceChange& other,
                                                   const Sheet& second) {
  // The same pointer means the same rigid piece; equal motions held apart still go through the
  // comparison below.
  if (one.motion == other.motion) return one.motion;
  if (!one.IsShift() || !other.IsShift()) return {};
  // If one face shifts by (0, 0, 2) and a cylinder along x by (1, 0, 2), they differ by (1, 0, 0).
  // The cylinder slides along itself by that, so the first motion serves both. Shifts turn
  // nothing, so the old surfaces will do for this test.
  const gp_Vec apart(other.motion->TranslationPart() - one.motion->TranslationPart());
  if (SlidesAlongItself(second, apart)) return one.motion;
  return SlidesAlongItself(first, apart) ? other.motion : nullptr;
}

std::optional<CurvePiece> FaceChanges::CarriedCurve(int link) {
  const FaceGraph::Link& edge = Link(link);
  const FaceChange *first = Of(edge.first), *second = Of(edge.second), *leader = first ? first : second;
  // Nothing comes back for free borders, for edges between unchanged faces, or where the leading
  // change is not rigid.
  if (!leader || !leader->motion || edge.second < 0) return {};
  const Sheet &one = OldSheetOf(edge.first), &other = OldSheetOf(edge.second);
  std::shared_ptr<const gp_Trsf> together;
  if (first && second && (first->motion == second->motion || IsSmooth(link)))  // others cross anew, more exactly
    together = CommonMotion(*first, one, *second, other);
  const bool isFlat = IsFlat(edge.first) && IsFlat(edge.second);  // then it is just straight
  // Where one face stays and the moved one slides along it, the whole edge goes with the motion.
  const bool slides = !(first && second) && !isFlat && RunsAlong(first ? other : one, *leader->motion);
  if (!together && !slides) return {};
  // A copy, so that the stored old curve stays. A rigid motion leaves its parameter range valid.
  CurvePiece piece = OldCurve(link);
  piece.curve = Handle(Geom_Curve)::DownCast(piece.curve->Transformed(together ? *together : *leader->motion));
  return piece;
}

gp_Pnt2d FaceChanges::HintFor(int link, int face, double fraction) {
  const Sheet& sheet = SheetOf(face);
  if (sheet.Type() == GeomAbs_Plane) return {};
  if (IsWall(face)) {
    const CurvePiece& foot = OldCurve(link);
    // The wall is swept from the edge itself: its first parameter is that of the curve, and the
    // second is 0 along the foot. A curve from 2 to 6 gives 3 at a quarter.
    if (sheet.Type() == GeomAbs_SurfaceOfExtrusion) return {foot.first + fraction * (foot.last - foot.first), 0};
    return sheet.FootOf(OldPoint(link, fraction), {}).parameter;
  }
  const FaceChange* change = Of(face);
  if (!change || change->sameParameters) return OldParameter(link, face, fraction);
  // One hint serves the whole face, whatever the link or fraction: the foot of a point inside it,
  // carried along. Set and Drop clear it.
  const auto [hint, isNew] = _Hints.try_emplace(face);
  const TopoDS_Face& old = graph.Face(face);
  if (isNew) hint->second = sheet.FootOf(change->carry(InnerPoint(old)), {}).parameter;
  return hint->second;
}

std::vector<TopoDS_Vertex> FaceChanges::EndsOf(int link) const {
  // Made forward, so that the first vertex lies at fraction 0 and the last at 1.
  const TopoDS_Edge forward = TopoDS::Edge(Link(link).edge.Oriented(TopAbs_FORWARD));
  return {TopExp::FirstVertex(forward), TopExp::LastVertex(forward)};
}

// The answer also serves as a fraction. On a closed edge both ends are one vertex, and 0 comes
// back.
int FaceChanges::EndAt(int link, const TopoDS_Shape& vertex) const {
  return EndsOf(link)[0].IsSame(vertex) ? 0 : 1;
}

TopAbs_Orientation FaceChanges::DirectionIn(int link, int face) const {
  const TopAbs_Orientation around = Link(link).edge.Orientation();
  // The edge is stored as it runs around the first face. Being the second face turns it, and so
  // does a reversed face; both together cancel out.
  const bool turned = (Link(link).first != face) != (graph.Face(face).Orientation() == TopAbs_REVERSED);
  return turned ? TopAbs::Reverse(around) : around;
}

// Takes the first edge at the corner that bounds the face. If none does, the origin comes back.
gp_Pnt2d FaceChanges::HintAt(int face, const TopoDS_Vertex& vertex) {
  for (int link : graph.LinksAt(vertex))
    if (Bounds(link, face)) return HintFor(link, face, EndAt(link, vertex));
  return {};
}

// The direction in which all lines of a spline's poles run, with the same weights, when there is one.
static std::optional<gp_Dir> LinesAlong(const Geom_BSplineSurface& wall, bool inU) {
  constexpr double SAME = 1e-9, ROUGH = LengthTolerance / 100;
  const int count = inU ? wall.NbVPoles() : wall.NbUPoles(), length = inU ? wall.NbUPoles() : wall.NbVPoles();
  const auto pole = [&](int line, int i) { return inU ? wall.Pole(i, line) : wall.Pole(line, i); };
  const auto weight = [&](int line, int i) { return inU ? wall.Weight(i, line) : wall.Weight(line, i); };
  const gp_Vec way(pole(1, 1), pole(1, length));
  // A row that returns to its first pole shows no direction.
  if (way.Magnitude() < LengthTolerance) return {};
  const gp_Dir along(way);
  // Weights may differ by a factor from line to line: 1 and 0.7 in the first go with 2 and 1.4 in
  // another, since 1.4 * 1 equals 2 * 0.7. Poles count from 1, and each is measured from the first
  // of its line.
  for (int line = 1; line <= count; line++)
    for (int i = 2; i <= length; i++)
      if (gp_Vec(pole(line, 1), pole(line, i)).Crossed(along).Magnitude() > ROUGH ||
          std::abs(weight(line, i) * weight(1, 1) - weight(line, 1) * weight(1, i)) > SAME)
        return {};
  return along;
}

// Planes and cylinders give none here; callers that need them ask for their type first.
std::vector<gp_Dir> StraightWaysOf(const Sheet& wall) {
  if (wall.Type() == GeomAbs_SurfaceOfExtrusion) return {wall.Adaptor().Direction()};
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(wall.Surface());
  std::vector<gp_Dir> ways;
  for (const bool inU : {true, false})
    if (const auto along = spline.IsNull() ? std::nullopt : LinesAlong(*spline, inU)) ways.push_back(*along);
  return ways;
}

std::optional<gp_Dir> StraightAlong(const Sheet& wall, const gp_Dir& normal) {
  if (wall.Type() == GeomAbs_Cylinder) return wall.Adaptor().Cylinder().Axis().Direction();
  const std::vector<gp_Dir> ways = StraightWaysOf(wall);
  const auto steepness = [&](const gp_Dir& way) { return std::abs(way.Dot(normal)); };
  return ways.empty() ? std::nullopt : std::optional(*std::ranges::max_element(ways, {}, steepness));
}

bool RunsAlong(const Sheet& wall, const gp_Trsf& motion) {
  const gp_Vec way = motion.TranslationPart();
  if (!IsShift(motion) || way.Magnitude() < Precision::Confusion()) return false;
  const gp_Dir along(way);
  // Solids that were turned lean by the last digits of their files: over a short way that is nothing.
  const double straight = std::clamp(LengthTolerance / (1000 * way.Magnitude()), 1e-9, 1e-5);
  const GeomAdaptor_Surface& surface = wall.Adaptor();
  if (wall.Type() == GeomAbs_Plane) return surface.Plane().Axis().Direction().IsNormal(along, straight);
  if (wall.Type() == GeomAbs_Cylinder) return surface.Cylinder().Axis().Direction().IsParallel(along, straight);
  const std::vector<gp_Dir> ways = StraightWaysOf(wall);
  // With two straight ways the wall is flat, and any direction across its normal runs along it.
  if (ways.size() == 2) return ways[0].Crossed(ways[1]).IsNormal(along, straight);
  return !ways.empty() && ways[0].IsParallel(along, straight);
}

bool LeadsOutside(SolidLocator& solid, const TopoDS_Face& face, const std::function<gp_Pnt(const gp_Pnt&)>& carry) {
  const auto staysInside = [&](const gp_Pnt& point) { return solid.Locate(carry(point)) < 0; };
  const gp_Pnt2d at = InnerParameter(face);
  const gp_Pnt inside = PointAt(face, at);
  // The inner point has to go against the outward normal, into the material, and must not end
  // inside it. This quick test spares most faces the walk over their corners.
  if (gp_Vec(inside, carry(inside)).Dot(OutwardNormal(face, at)) >= 0 || staysInside(inside)) return false;
  const TopTools_IndexedMapOfShape corners = CellsIn(face, TopAbs_VERTEX);
  return std::none_of(corners.cbegin(), corners.cend(),
                      [&](const TopoDS_Shape& corner) { return staysInside(BRep_Tool::Pnt(TopoDS::Vertex(corner))); });
}

// Five places on each border pair a point of the old solid with its parameters on the face.
BorderPlaces::BorderPlaces(FaceChanges& changes, int face) {
  for (int border : changes.graph.LinksOf(face))
    for (double fraction : {0., 0.25, 0.5, 0.75, 1.})
      _Known.emplace_back(changes.OldPoint(border, fraction), changes.OldParameter(border, face, fraction));
}

// The face needs at least one border, or there is nothing to return.
const gp_Pnt2d& BorderPlaces::Nearest(const gp_Pnt& point) const {
  return std::ranges::min_element(_Known, {}, [&](const auto& known) { return point.Distance(known.first); })->second;
}

// All faces of one piece should be given the same pointer, for CarriedCurve compares pointers to
// see that they belong together. The carry function holds it too, so the motion lives as long as
// the change.
FaceChange Moved(const Sheet& old, const std::shared_ptr<const gp_Trsf>& motion) {
  const auto surface = Handle(Geom_Surface)::DownCast(old.Surface()->Transformed(*motion));
  return {{surface, {}}, [motion](const gp_Pnt& point) { return point.Transformed(*motion); }, true, motion};
}

FaceChange WithParametersKept(FaceChanges& changes, int face, const Handle(Geom_Surface) & next) {
  // Sheet and border places are copied into the function, which therefore does not depend on what
  // the changes keep. The nearest known place starts the search for the foot, and the parameters
  // found are then read on the new surface.
  const auto carry = [old = changes.OldSheetOf(face), next, known = BorderPlaces(changes, face)](const gp_Pnt& point) {
    const gp_Pnt2d at = old.FootOf(point, known.Nearest(point)).parameter;
    return next->Value(at.X(), at.Y());
  };
  // No rigid motion is given, so edges are not carried whole on account of this face.
  return {{next, {}}, carry, true, {}, true};
}

}  // namespace kernel
