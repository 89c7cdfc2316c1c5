/*
 * Lets free-form faces follow a changed neighbour with one end while the opposite end stays.
 * PullLofts merely asks whether there is such a face. LeadLoftsOn finds where the corners of the
 * outline go, moves the poles of the surface with them, tests the result against the neighbours
 * and goes on to the next smooth pieces. StretchSkirts serves pure shifts without looking at
 * corners: the end takes the whole shift, and what lies before it a share. Both measure by End,
 * with 0 at the resting end and 1 at the moved one.
 */
#include "LoftsKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BoundedSurface.hxx>
#include <Geom_Plane.hxx>

#include "ContactKernel.h"
#include "FaceRange.h"
#include "KernelBasics.h"
#include "PatchNet.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double ALONG = 1e-3;  // how far a border may stray from a line of the parameters, by their range

// One of the four ends of a face or its surface, by the parameters: the one across leads there from the opposite end.
struct End {
  bool isOfU;  // the parameter across
  // From the opposite end to this one, so the second may be the smaller.
  double from, to;

  double Along(const gp_Pnt2d& at) const { return isOfU ? at.Y() : at.X(); }
  // 0 at the opposite end and 1 at this one, whichever way the parameter runs: from 6 to 2, a
  // place at 3 has (3 - 6) / (2 - 6) = 0.75.
  double Share(double across) const { return (across - from) / (to - from); }
  double ShareAt(const gp_Pnt2d& at) const { return Share(isOfU ? at.X() : at.Y()); }
};

// The ends at u1, u2, v1 and v2, in this order.
std::array<End, 4> EndsOf(double u1, double u2, double v1, double v2) {
  return {End{true, u2, u1}, {true, u1, u2}, {false, v2, v1}, {false, v1, v2}};
}

// By the range of the face, which may be smaller than the bounds of its surface; IsCutAt compares
// the two.
std::array<End, 4> EndsOf(const TopoDS_Face& face) {
  const FaceRange range(face);
  return EndsOf(range.u1, range.u2, range.v1, range.v2);
}

// A border on an end, and how its corners go.
struct Piece {
  int link;
  // In the order of the edge, so the first may be the larger. The shifts have the same order.
  std::array<double, 2> along;  // the parameter at its ends
  // Zero until LeadOn has found where the corners go.
  std::array<gp_Vec, 2> shifts = {};

  // Blends the shifts of the corners by the parameter: between 2 and 6, a pole at 3 takes three
  // quarters of the first and one quarter of the second.
  gp_Vec ShiftAt(double at) const {
    const double share = (at - along[0]) / (along[1] - along[0]);
    return shifts[0] * (1 - share) + shifts[1] * share;
  }
};

class Loft {
 public:
  // The old surface is null unless it is a B-spline, and both public methods test that first. It
  // is read by way of the two fields declared before it, so their order counts.
  Loft(FaceChanges& changes, int face)
      : _Changes(changes), _Face(face), _Old(Handle(Geom_BSplineSurface)::DownCast(OldSurface())) {}

  // Whether one outline changes and the other does not.
  bool IsPulled() {
    return !_Old.IsNull() && std::ranges::any_of(EndsOf(_Changes.graph.Face(_Face)), [&](const End& end) {
      if (IsCutAt(end)) return false;
      // HaveChanged is false if there are no pieces, so PlaneOf, which needs at least one, is not
      // asked then.
      const std::vector<Piece> pieces = PiecesOn(end, 1), others = PiecesOn(end, 0);
      return HaveChanged(pieces) && !others.empty() && !HaveChanged(others) && PlaneOf(pieces);
    });
  }

  bool LeadOn() {
    if (_Old.IsNull()) return false;
    // Stops at the first end that could be moved.
    return std::ranges::any_of(EndsOf(_Changes.graph.Face(_Face)), [&](const End& end) { return LeadOn(end); });
  }

 private:
  const Handle(Geom_Surface) & OldSurface() const { return _Changes.OldSheetOf(_Face).Surface(); }
  bool IsCutAt(const End& end) const;
  std::vector<Piece> PiecesOn(const End& end, double share) const;
  bool HaveChanged(const std::vector<Piece>& pieces);
  std::optional<gp_Pln> PlaneOf(const std::vector<Piece>& pieces);
  std::optional<gp_Vec> ShiftOf(const TopoDS_Vertex& corner, const gp_Dir& across);
  Handle(Geom_BSplineSurface) Shaped(const End& end, const std::vector<Piece>& pieces) const;
  bool Touches(const Handle(Geom_Surface) & next, const std::vector<Piece>& pieces);
  bool LeadOn(const End& end);

  FaceChanges& _Changes;
  const int _Face;
  const Handle(Geom_BSplineSurface) _Old;
};

// A loft begins and ends where its surface does; other forms are only cut there, and stay as they are.
bool Loft::IsCutAt(const End& end) const {
  // Both limits of the face are tested at once, whichever end is asked for. On a surface from 0 to
  // 10 the face may stop 0.01 short; one that stops at 9.5 is cut.
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  _Old->Bounds(u1, u2, v1, v2);
  const double first = end.isOfU ? u1 : v1, last = end.isOfU ? u2 : v2, beside = ALONG * (last - first);
  return std::min(end.from, end.to) > first + beside || std::max(end.from, end.to) < last - beside;
}

std::vector<Piece> Loft::PiecesOn(const End& end, double share) const {
  std::vector<Piece> pieces;
  for (const int link : _Changes.graph.LinksOf(_Face)) {
    // All five places have to be on the line, so an edge that merely starts or ends there is no
    // piece. A share of 1 asks for this end and 0 for the opposite one; either may consist of
    // several edges.
    const auto runsThere = [&](double fraction) {
      return std::abs(end.ShareAt(_Changes.OldParameter(link, _Face, fraction)) - share) < ALONG;
    };
    if (std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, runsThere))
      pieces.push_back(
          {link, {end.Along(_Changes.OldParameter(link, _Face, 0)), end.Along(_Changes.OldParameter(link, _Face, 1))}});
  }
  return pieces;
}

// Those around the outlines; the next piece of the loft follows itself.
bool Loft::HaveChanged(const std::vector<Piece>& pieces) {
  return std::ranges::any_of(pieces, [&](const Piece& piece) {
    const int side = _Changes.graph.Across(piece.link, _Face);
    return _Changes.Of(side) && !_Changes.IsFreeForm(side);
  });
}

// The one in which the outline lies: it stays there.
std::optional<gp_Pln> Loft::PlaneOf(const std::vector<Piece>& pieces) {
  std::vector<gp_Pnt> points;
  for (const Piece& piece : pieces)
    for (const double fraction : {0., 0.5, 1.}) points.push_back(_Changes.OldPoint(piece.link, fraction));
  // The farthest point from the first, and then the one that spans the largest triangle with these
  // two, give the most reliable normal.
  const gp_Pnt far = *std::ranges::max_element(points, {}, [&](const gp_Pnt& at) { return at.Distance(points[0]); });
  gp_Vec normal;
  for (const gp_Pnt& point : points) {
    const gp_Vec across = gp_Vec(points[0], far).Crossed(gp_Vec(points[0], point));
    if (across.Magnitude() > normal.Magnitude()) normal = across;
  }
  // A straight outline spans no plane of its own and is refused.
  if (normal.Magnitude() < LengthTolerance) return {};
  const gp_Pln plane(points[0], normal);
  const auto isOn = [&](const gp_Pnt& point) { return plane.Distance(point) < 2 * LengthTolerance; };
  return std::ranges::all_of(points, isOn) ? std::optional(plane) : std::nullopt;
}

// Where a corner of the outline goes: with the border between the faces around it, or with the only one.
std::optional<gp_Vec> Loft::ShiftOf(const TopoDS_Vertex& corner, const gp_Dir& across) {
  const gp_Pnt old = BRep_Tool::Pnt(corner);
  // Keeps the corner in the plane of its outline.
  const Sheet plane(new Geom_Plane(old, across));
  std::map<int, SheetNear> around;
  std::vector<CurvePiece> guides;
  gp_Pnt start = old;
  for (const int link : _Changes.graph.LinksAt(corner)) {
    const auto [first, second] = _Changes.SidesOf(link);
    for (const int side : {first, second}) {
      // Without a result, LeadOn gives up this end. The zero shift below is different: it says
      // that the corner stays.
      if (side < 0) return {};
      if (side == _Face || _Changes.IsFreeForm(side)) continue;
      around.insert({side, {&_Changes.SheetOf(side), _Changes.HintAt(side, corner)}});
      // The search starts from where a changed face takes the corner.
      if (_Changes.Of(side)) start = _Changes.Carry(side, old);
    }
    // Faces that touch smoothly do not cross at a clear angle, so the curve along which they touch
    // serves to find the corner.
    if (around.contains(first) && around.contains(second) && _Changes.IsSmooth(link))
      guides.push_back(TouchingCurve(_Changes, link));
  }
  if (std::ranges::none_of(around, [&](const auto& each) { return _Changes.Of(each.first) != nullptr; }))
    return gp_Vec();
  std::vector<SheetNear> sheets = {{&plane, {}}};
  std::vector<const CurvePiece*> curves;
  for (const CurvePiece& guide : guides) curves.push_back(&guide);
  // The sheets count only where there is no such curve; otherwise the curves and the plane settle
  // the place.
  for (const auto& [side, near] : around)
    if (curves.empty()) sheets.push_back(near);
  const std::optional<gp_Pnt> met = MeetingPoint(start, sheets, curves, LengthTolerance / 10);
  return met ? std::optional(gp_Vec(old, *met)) : std::nullopt;
}

// Poles between two corners go as these do, and the less the nearer they are to the other outline. One that leaves its
// outline with a slope keeps that.
Handle(Geom_BSplineSurface) Loft::Shaped(const End& end, const std::vector<Piece>& pieces) const {
  const auto next = Handle(Geom_BSplineSurface)::DownCast(_Old->Copy());
  if (!end.isOfU) next->ExchangeUV();  // now U leads across
  next->SetVNotPeriodic();
  const int degree = next->VDegree();
  // A corner inside the range gets a knot as often as the degree says. The surface then passes
  // through a pole there and may have a kink, so poles beyond the corner do not reach across it,
  // and the pieces on both sides can go different ways.
  for (const Piece& piece : pieces)
    for (const double at : piece.along)
      if (at > next->VKnot(1) + ALONG && at < next->VKnot(next->NbVKnots()) - ALONG)
        next->InsertVKnot(at, degree, ALONG, false);
  const std::vector<double> across = PlacesOfPoles(next, true), along = PlacesOfPoles(next, false);
  for (int j = 1; j <= next->NbVPoles(); j++) {
    const double at = along[j - 1];
    // The piece that contains the pole has a distance of 0; if none does, the nearest is taken.
    const Piece& piece = *std::ranges::min_element(pieces, {}, [&](const Piece& each) {
      const auto [first, last] = std::minmax(each.along[0], each.along[1]);
      return std::max({first - at, at - last, 0.});
    });
    const gp_Vec shift = piece.ShiftAt(at);
    for (int i = 1; i <= next->NbUPoles(); i++) {
      const double share = std::clamp(end.Share(across[i - 1]), 0., 1.);
      // Across a straight loft, poles go by their share. Otherwise they go wholly or not at all:
      // with shares of 0, 1/3, 2/3 and 1 the factors are 0, 0, 1 and 1. The last two poles move
      // together, which keeps the slope at the outline, and the first two keep that at the other
      // end.
      const double part = next->UDegree() == 1 ? share : std::round(share);
      next->SetPole(i, j, next->Pole(i, j).Translated(shift * part));
    }
  }
  // Back to the old directions, as the borders of the face are known by their old parameters.
  if (!end.isOfU) next->ExchangeUV();
  return next;
}

bool Loft::Touches(const Handle(Geom_Surface) & next, const std::vector<Piece>& pieces) {
  // Corners in the right place say nothing of the outline between them, so six places on each edge
  // are compared with the new surfaces of the neighbours. The old parameters still hold on the new
  // surface, as Shaped moves poles but leaves the range alone.
  return std::ranges::all_of(pieces, [&](const Piece& piece) {
    const int side = _Changes.graph.Across(piece.link, _Face);
    return std::ranges::all_of(std::array{0., 0.2, 0.4, 0.6, 0.8, 1.}, [&](double fraction) {
      const gp_Pnt2d at = _Changes.OldParameter(piece.link, _Face, fraction);
      const gp_Pnt now = next->Value(at.X(), at.Y());
      const double off = _Changes.SheetOf(side).FootNear(now, _Changes.HintFor(piece.link, side, fraction)).distance;
      return std::abs(off) < LengthTolerance / 5 + 2 * BRep_Tool::Tolerance(_Changes.Link(piece.link).edge);
    });
  });
}

// Sets nothing until all tests are passed, so a refusal leaves the face as it was. The opposite
// outline must exist and be at rest, or there would be nothing to hold the loft there.
bool Loft::LeadOn(const End& end) {
  if (IsCutAt(end)) return false;
  std::vector<Piece> pieces = PiecesOn(end, 1);
  const std::vector<Piece> others = PiecesOn(end, 0);
  if (pieces.empty() || others.empty() || HaveChanged(others)) return false;
  const std::optional<gp_Pln> outline = PlaneOf(pieces);
  if (!outline) return false;
  for (Piece& piece : pieces)
    for (const int corner : {0, 1}) {
      // Relies on the corners coming in the order of the edge, as the parameters in the piece do.
      const std::optional<gp_Vec> shift = ShiftOf(_Changes.EndsOf(piece.link)[corner], outline->Axis().Direction());
      if (!shift) return false;
      piece.shifts[corner] = *shift;
    }
  const auto stays = [](const Piece& piece) {
    return piece.shifts[0].Magnitude() + piece.shifts[1].Magnitude() < TOUCHES;
  };
  // With no corner moving, there is nothing to follow at this end.
  if (std::ranges::all_of(pieces, stays)) return false;
  const Handle(Geom_Surface) next = Shaped(end, pieces);
  if (!Touches(next, pieces)) return false;
  _Changes.Set(_Face, WithParametersKept(_Changes, _Face, next));
  for (const std::vector<Piece>& borders : {pieces, others})
    for (const Piece& piece : borders) _Changes.TakeAsSmooth(piece.link);
  return true;
}

// Free forms that changed faces run into at an angle.
std::set<int> LoftsBeside(FaceChanges& changes) {
  std::set<int> lofts;
  for (const auto& [face, change] : changes.All())
    for (const auto [link, other] : changes.Around(face))
      if (other >= 0 && !changes.Of(other) && !changes.bevels.contains(other) && !changes.IsSmooth(link) &&
          changes.OldSheetOf(other).Type() == GeomAbs_BSplineSurface)
        lofts.insert(other);
  return lofts;
}

// ---- Skirts

// Where the surface of a face ends along one of its edges.
std::optional<End> EndAlong(FaceChanges& changes, int link, int face) {
  const Handle(Geom_Surface)& surface = changes.OldSheetOf(face).Surface();
  // Planes and cylinders are no bounded surfaces and have no end to pull; B-splines and trimmed
  // surfaces pass.
  if (!surface->IsKind(STANDARD_TYPE(Geom_BoundedSurface))) return {};
  double u1, u2, v1, v2;
  surface->Bounds(u1, u2, v1, v2);
  for (const End& end : EndsOf(u1, u2, v1, v2)) {
    // A surface that closes on itself in this direction has no end there.
    if (end.isOfU ? surface->IsUPeriodic() : surface->IsVPeriodic()) continue;
    const auto runsThere = [&](double fraction) {
      // Measured by the bounds of the surface and not by those of the face: an edge that cuts
      // through the surface is not its end.
      return end.ShareAt(changes.OldParameter(link, face, fraction)) > 1 - 1e-6;
    };
    if (std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, runsThere)) return end;
  }
  return {};
}

// Works on a copy, turned into a B-spline. Poles go by their share whatever the degree, unlike in
// Shaped: with a shift of 6, those at 0, 0.5 and 1 go by 0, 3 and 6.
Handle(Geom_Surface) Stretched(const Handle(Geom_Surface) & old, const End& end, const gp_Vec& way) {
  const Handle(Geom_BSplineSurface) next =
      GeomConvert::SurfaceToBSplineSurface(Handle(Geom_Surface)::DownCast(old->Copy()));
  const std::vector<double> places = PlacesOfPoles(next, end.isOfU);
  for (int i = 1; i <= next->NbUPoles(); i++)
    for (int j = 1; j <= next->NbVPoles(); j++) {
      const double share = std::clamp(end.Share(places[(end.isOfU ? i : j) - 1]), 0., 1.);
      next->SetPole(i, j, next->Pole(i, j).Translated(way * share));
    }
  return Handle(Geom_Surface)(next);
}

}  // namespace

// Changes nothing; one such face is enough.
bool PullLofts(FaceChanges& changes) {
  return std::ranges::any_of(LoftsBeside(changes), [&](int face) { return Loft(changes, face).IsPulled(); });
}

bool LeadLoftsOn(FaceChanges& changes) {
  // Gathered before the first change is set, as LoftsBeside goes through the changes themselves.
  const std::set<int> beside = LoftsBeside(changes);
  std::vector<int> open(beside.begin(), beside.end());
  bool found = false;
  while (!open.empty()) {
    const int face = open.back();
    open.pop_back();
    // Faces with a change are skipped, so the pieces of a ring do not lead each other on without
    // end. One that was refused may come back once another neighbour has moved.
    if (changes.Of(face) || !Loft(changes, face).LeadOn()) continue;
    found = true;
    for (const int link : changes.graph.LinksOf(face))  // its next pieces
      if (const int next = changes.graph.Across(link, face); changes.IsSmooth(link) && changes.IsFreeForm(next))
        open.push_back(next);
  }
  return found;
}

bool StretchSkirts(FaceChanges& changes, const std::set<int>& bevels) {
  // What is something simple in truth, such as a plane, has a direction to keep, and no end.
  const auto isSimple = [&](int face) { return FormOf(changes.graph.Face(face)).kind != SurfaceKind::Free; };
  // Set only after the loop: doing so at once would alter the changes that it goes through, and
  // what it finds as changed neighbours.
  std::map<int, FaceChange> skirts;
  for (const auto& [face, change] : changes.All()) {
    if (!change.IsShift()) continue;
    const gp_Vec way(change.motion->TranslationPart());
    for (const auto [link, other] : changes.Around(face)) {
      // The first shifted face that reaches a skirt decides its way; later ones pass it over.
      if (other < 0 || changes.Of(other) || skirts.contains(other) || changes.IsSmooth(link) || bevels.contains(other))
        continue;
      const Sheet& old = changes.OldSheetOf(other);
      const std::optional<End> end = EndAlong(changes, link, other);
      if (!end || (isSimple(other) && !RunsAlong(old, *change.motion))) continue;
      const gp_Pnt2d hint = changes.OldParameter(link, other, 0.5);
      // Points of the face go by the share at their foot on the old surface, matching what
      // Stretched does to the poles. This is kept with the change after the function has ended, so
      // it holds copies and no references.
      const auto carry = [old, end, way, hint](const gp_Pnt& point) {
        return point.Translated(way * std::clamp(end->ShareAt(old.FootOf(point, hint).parameter), 0., 1.));
      };
      skirts[other] = {{Stretched(old.Surface(), *end, way), {}}, carry, true, {}};
    }
  }
  for (auto& [face, change] : skirts) changes.Set(face, std::move(change));
  return !skirts.empty();
}

}  // namespace kernel
