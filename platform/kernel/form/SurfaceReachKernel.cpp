#include "SurfaceReachKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_TEdge.hxx>
#include <Eigen/Dense>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <numbers>

#include "Cells.h"
#include "CrossingKernel.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

using Spline = Handle(Geom_BSplineSurface);

struct Pole {
  gp_XYZ weighted;
  double weight;
};

// The poles of the last piece of a spline, when that goes on to so many times its length.
void GoOn(std::vector<Pole>& poles, double share) {
  for (size_t round = 1; round < poles.size(); round++)
    for (size_t i = poles.size() - 1; i >= round; i--) {
      poles[i].weighted = poles[i - 1].weighted * (1 - share) + poles[i].weighted * share;
      poles[i].weight = poles[i - 1].weight * (1 - share) + poles[i].weight * share;
    }
}

// Moves an end of a surface to another u. What there was stays as it is.
void MoveEnd(const Spline& surface, bool atLast, double end) {
  const int degree = surface->UDegree(), last = atLast ? surface->NbUKnots() : 1, inner = atLast ? last - 1 : 2;
  if (surface->UMultiplicity(last) <= degree) throw Standard_Failure("The surface does not end where its poles do.");
  const double from = surface->UKnot(inner), share = (end - from) / (surface->UKnot(last) - from);
  const int multiplicity = surface->UMultiplicity(inner);
  const bool isOnePiece = surface->NbUKnots() == 2;
  if (!isOnePiece) surface->IncreaseUMultiplicity(inner, degree);
  const auto indexOf = [&](int i) { return atLast ? surface->NbUPoles() - degree + i : degree + 1 - i; };
  for (int v = 1; v <= surface->NbVPoles(); v++) {
    std::vector<Pole> piece;
    for (int i = 0; i <= degree; i++) {
      const double weight = surface->Weight(indexOf(i), v);
      piece.push_back({surface->Pole(indexOf(i), v).XYZ() * weight, weight});
    }
    GoOn(piece, share);
    for (int i = 0; i <= degree; i++)
      surface->SetPole(indexOf(i), v, piece[i].weighted / piece[i].weight, piece[i].weight);
  }
  surface->SetUKnot(last, end);
  if (!isOnePiece && multiplicity < degree) surface->RemoveUKnot(inner, multiplicity, Precision::Confusion() / 100);
}

void ReachAlongU(const Spline& surface, double first, double last) {
  if (surface->IsUPeriodic()) return;
  if (first < surface->UKnot(1)) MoveEnd(surface, false, first);
  if (last > surface->UKnot(surface->NbUKnots())) MoveEnd(surface, true, last);
}

// A strip along a curve, which has its parameters.
Spline StripAlong(const Handle(Geom_BSplineCurve) & curve, const gp_Vec& across) {
  TColgp_Array2OfPnt poles(1, curve->NbPoles(), 1, 2);
  TColStd_Array2OfReal weights(1, curve->NbPoles(), 1, 2);
  for (int i = 1; i <= curve->NbPoles(); i++) {
    poles(i, 1) = curve->Pole(i), poles(i, 2) = curve->Pole(i).Translated(across);
    weights(i, 1) = weights(i, 2) = curve->Weight(i);
  }
  TColStd_Array1OfReal ends(1, 2);
  TColStd_Array1OfInteger twice(1, 2);
  ends(1) = 0, ends(2) = 1;
  twice.Init(2);
  return new Geom_BSplineSurface(poles, weights, curve->Knots(), ends, curve->Multiplicities(), twice, curve->Degree(),
                                 1, curve->IsPeriodic());
}

struct Range {
  double low[2] = {RealLast(), RealLast()}, high[2] = {RealFirst(), RealFirst()};  // of u and v

  void Add(const TopoDS_Face& face) {
    double u[2], v[2];
    BRepTools::UVBounds(face, u[0], u[1], v[0], v[1]);
    for (const int end : {0, 1}) Add(gp_Pnt2d(u[end], v[end]));
    // Of edges that leave the surface on their way, these bounds only know the part within.
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      const auto [image, first, last] = ImageOn(face, edge);
      for (const double share : {0., 0.25, 0.5, 0.75, 1.}) Add(image->Value(std::lerp(first, last, share)));
    }
  }
  void Add(const gp_Pnt2d& at) {
    for (const int along : {0, 1}) {
      low[along] = std::min(low[along], at.Coord(along + 1));
      high[along] = std::max(high[along], at.Coord(along + 1));
    }
  }
  bool IsWithin(const Handle(Geom_Surface) & surface) const {
    constexpr double NOTHING = 1e-6;  // of the width
    double u[2], v[2];
    surface->Bounds(u[0], u[1], v[0], v[1]);
    const auto reaches = [](double from, double to, double first, double last) {
      const double slack = NOTHING * (last - first);
      return Precision::IsInfinite(first) || Precision::IsInfinite(last) || (from > first - slack && to < last + slack);
    };
    return (surface->IsUPeriodic() || reaches(low[0], high[0], u[0], u[1])) &&
           (surface->IsVPeriodic() || reaches(low[1], high[1], v[0], v[1]));
  }
};

// The surface as far as the range; null where it is no spline and none along a straight way or around an axis. Fails
// where it would turn inside out.
Handle(Geom_Surface) Longer(const Handle(Geom_Surface) & surface, const Range& range) {
  if (const auto swept = Handle(Geom_SweptSurface)::DownCast(surface)) {
    const Handle(Geom_Curve) curve = Untrimmed(swept->BasisCurve());
    if (!curve->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) && !curve->IsKind(STANDARD_TYPE(Geom_BezierCurve))) return {};
    const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(swept);
    const int along = turned.IsNull() ? 0 : 1;
    const Spline strip = StripAlong(GeomConvert::CurveToBSplineCurve(curve), swept->Direction());
    ReachAlongU(strip, range.low[along], range.high[along]);
    const Handle(Geom_Curve) longer = strip->VIso(0);
    if (turned.IsNull()) return new Geom_SurfaceOfLinearExtrusion(longer, swept->Direction());
    return new Geom_SurfaceOfRevolution(longer, turned->Axis());
  }
  if (!surface->IsKind(STANDARD_TYPE(Geom_BSplineSurface)) && !surface->IsKind(STANDARD_TYPE(Geom_BezierSurface)))
    return {};
  const Spline longer = GeomConvert::SurfaceToBSplineSurface(Handle(Geom_Surface)::DownCast(surface->Copy()));
  ReachAlongU(longer, range.low[0], range.high[0]);
  longer->ExchangeUV();
  ReachAlongU(longer, range.low[1], range.high[1]);
  longer->ExchangeUV();
  return Handle(Geom_Surface)(longer);
}

// All faces on one surface, some of which are new and reach beyond its end.
struct ShortSurface {
  Handle(Geom_Surface) surface;
  TopLoc_Location place;
  std::vector<TopoDS_Face> faces;
  Range range;

  bool Holds(const TopoDS_Face& face) const {
    TopLoc_Location own;
    return BRep_Tool::Surface(face, own) == surface && own == place;
  }

  // Others may have made the surface longer in another way: the new borders would lie beside that one.
  bool GoesOnAs(const Handle(Geom_Surface) & longer) const {
    for (const double u : {range.low[0], (range.low[0] + range.high[0]) / 2, range.high[0]})
      for (const double v : {range.low[1], (range.low[1] + range.high[1]) / 2, range.high[1]})
        if (surface->Value(u, v).Distance(longer->Value(u, v)) > Precision::Confusion()) return false;
    return true;
  }

  // A longer one that an earlier edit has left in the edges: else they would gather one with each step of a drag.
  Handle(Geom_Surface) KnownLonger() const {
    double first = 0, last = 0;
    for (const TopoDS_Face& face : faces)
      for (const TopoDS_Edge& edge : EachEdge(face)) {
        const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
        for (const auto& each : Handle(BRep_TEdge)::DownCast(edge.TShape())->Curves())
          if (each->IsCurveOnSurface() && each->PCurve() == image && range.IsWithin(each->Surface()) &&
              each->Surface()->DynamicType() == surface->DynamicType() && GoesOnAs(each->Surface()))
            return each->Surface();
      }
    return {};
  }
};

void PutOn(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  TopLoc_Location place;
  BRep_Tool::Surface(face, place);
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  for (const TopoDS_Edge& edge : EachEdge(forward)) {
    const auto [image, first, last] = ImageOn(forward, edge);
    AddImage(edge, image, surface, place);
    BRep_Builder().Range(edge, surface, place, first, last);
  }
  BRep_Builder().UpdateFace(forward, surface, place, BRep_Tool::Tolerance(face));
  BRep_Builder().NaturalRestriction(forward, false);
}

// Another face with the same borders, forward.
TopoDS_Face CopyOn(const Handle(Geom_Surface) & surface, const TopoDS_Face& face) {
  const TopoDS_Shape forward = face.Oriented(TopAbs_FORWARD);
  TopoDS_Shape own = forward.EmptyCopied();
  for (const TopoDS_Shape& wire : EachPart(forward)) BRep_Builder().Add(own, wire);
  PutOn(TopoDS::Face(own), surface);
  return TopoDS::Face(own);
}

// How a surface runs on into itself: turned about an axis and shifted along it, so much for each unit of v.
struct Screw {
  gp_Ax1 axis;
  double turn, rise;

  gp_Trsf By(double v) const {
    gp_Trsf turned, shifted;
    turned.SetRotation(axis, turn * v);
    shifted.SetTranslation(gp_Vec(axis.Direction()) * (rise * v));
    return shifted * turned;
  }
};

// All points of a screw move along v as those of a rigid body do. Nothing for other surfaces, and for round and
// straight ones.
std::optional<Screw> ScrewOf(const Geom_BSplineSurface& surface) {
  constexpr int Rows = 3, Columns = 12;
  // Of the way for each unit of v: splines follow a helix no better, least of all those of whole threads.
  constexpr double Rough = 3e-4, RoughThread = 1e-3, Nothing = 1e-3;
  double u[2], v[2];
  surface.Bounds(u[0], u[1], v[0], v[1]);
  std::vector<gp_XYZ> points, ways;
  gp_XYZ middle;
  double fastest = 0;
  for (int i = 0; i < Rows; i++)
    for (int k = 0; k < Columns; k++) {
      gp_Pnt point;
      gp_Vec across, along;
      surface.D1(std::lerp(u[0], u[1], i / (Rows - 1.)), std::lerp(v[0], v[1], (k + 0.5) / Columns), point, across,
                 along);
      points.push_back(point.XYZ()), ways.push_back(along.XYZ());
      middle += point.XYZ() / (Rows * Columns);
      fastest = std::max(fastest, along.Magnitude());
    }
  if (fastest < Precision::Confusion()) return {};
  Eigen::MatrixXd motion(3 * points.size(), 6);  // turned by the first three unknowns, shifted by the others
  Eigen::VectorXd moved(3 * points.size());
  for (size_t i = 0; i < points.size(); i++) {
    const gp_XYZ at = points[i] - middle;
    motion.middleRows<3>(3 * i) << 0, at.Z(), -at.Y(), 1, 0, 0,  //
        -at.Z(), 0, at.X(), 0, 1, 0,                             //
        at.Y(), -at.X(), 0, 0, 0, 1;
    moved.segment<3>(3 * i) << ways[i].X(), ways[i].Y(), ways[i].Z();
  }
  const Eigen::VectorXd found = motion.colPivHouseholderQr().solve(moved);
  const gp_Vec turn(found(0), found(1), found(2)), shift(found(3), found(4), found(5));
  const double turned = turn.Magnitude() * (v[1] - v[0]);
  const double rough = turned > 2 * std::numbers::pi ? RoughThread : Rough;
  if (turned < SmoothAngle || (motion * found - moved).cwiseAbs().maxCoeff() > rough * fastest) return {};
  const double rise = shift.Dot(turn) / turn.Magnitude();
  if (std::abs(rise) < Nothing * fastest) return {};
  const gp_Vec toAxis = turn.Crossed(shift) / turn.SquareMagnitude();
  return Screw{gp_Ax1(gp_Pnt(middle + toAxis.XYZ()), gp_Dir(turn)), turn.Magnitude(), rise};
}

// Longer by a turned and shifted copy of itself at its start, its end or both.
Spline WoundOn(const Spline& surface, const Screw& screw, bool atStart, bool atEnd) {
  constexpr double MostTurns = 1;  // from farther windings a point beside the screw might find the wrong one
  double u[2], v[2];
  surface->Bounds(u[0], u[1], v[0], v[1]);
  const double length = std::min(v[1] - v[0], MostTurns * 2 * std::numbers::pi / screw.turn);
  struct Piece {
    Spline surface;
    double shift;
    int poleAt = 1, knotAt = 1;  // the next piece begins where the last one ends
  };
  const auto copyOf = [&](double from, double shift) {
    const Spline copy = Handle(Geom_BSplineSurface)::DownCast(surface->Copy());
    copy->Segment(u[0], u[1], from, from + length);
    copy->Transform(screw.By(shift));
    return Piece{copy, shift};
  };
  std::vector<Piece> pieces;
  if (atStart) pieces.push_back(copyOf(v[0], -length));
  pieces.push_back({surface, 0});
  if (atEnd) pieces.push_back(copyOf(v[1] - length, length));
  for (size_t i = 1; i < pieces.size(); i++) {
    const Piece& last = pieces[i - 1];
    pieces[i].poleAt = last.poleAt + last.surface->NbVPoles() - 1;
    pieces[i].knotAt = last.knotAt + last.surface->NbVKnots() - 1;
  }
  TColgp_Array2OfPnt poles(1, surface->NbUPoles(), 1, pieces.back().poleAt + pieces.back().surface->NbVPoles() - 1);
  TColStd_Array2OfReal weights(1, poles.NbRows(), 1, poles.NbColumns());
  TColStd_Array1OfReal knots(1, pieces.back().knotAt + pieces.back().surface->NbVKnots() - 1);
  TColStd_Array1OfInteger multiplicities(1, knots.Length());
  const auto add = [&](const Piece& piece) {
    for (int row = 1; row <= surface->NbUPoles(); row++)
      for (int k = 1; k <= piece.surface->NbVPoles(); k++) {
        poles(row, piece.poleAt + k - 1) = piece.surface->Pole(row, k);
        weights(row, piece.poleAt + k - 1) = piece.surface->Weight(row, k);
      }
    for (int k = 1; k <= piece.surface->NbVKnots(); k++) {
      knots(piece.knotAt + k - 1) = piece.surface->VKnot(k) + piece.shift;
      multiplicities(piece.knotAt + k - 1) = piece.surface->VMultiplicity(k);
    }
  };
  for (const Piece& piece : pieces) add(piece);
  add(pieces[atStart ? 1 : 0]);  // what there was stays as it is to the last digit
  const int degree = surface->VDegree();
  for (size_t i = 1; i < pieces.size(); i++) multiplicities(pieces[i].knotAt) = degree;
  return new Geom_BSplineSurface(poles, weights, surface->UKnots(), knots, surface->UMultiplicities(), multiplicities,
                                 surface->UDegree(), degree);
}

// Null where the surface is no screw, or goes on beyond the face at both ends already: booleans fare better with such a
// one as it is.
Handle(Geom_Surface) ScrewThatGoesOn(const Handle(Geom_Surface) & surface, const TopoDS_Face& face) {
  constexpr double Beyond = 0.01;  // of the face
  const auto given = Handle(Geom_BSplineSurface)::DownCast(surface);
  if (given.IsNull() || given->IsUPeriodic() || given->IsVPeriodic()) return {};
  const Spline turned = Handle(Geom_BSplineSurface)::DownCast(given->Copy());
  turned->ExchangeUV();
  for (const int along : {1, 0}) {
    const Spline& each = along == 1 ? given : turned;
    const std::optional<Screw> screw = ScrewOf(*each);
    if (!screw) continue;
    Range range;
    range.Add(face);
    const double low = range.low[along], high = range.high[along], least = Beyond * (high - low);
    const bool startsThere = low - each->VKnot(1) < least, endsThere = each->VKnot(each->NbVKnots()) - high < least;
    if (!startsThere && !endsThere) return {};
    const Spline longer = WoundOn(each, *screw, startsThere, endsThere);
    if (along == 0) longer->ExchangeUV();
    return Handle(Geom_Surface)(longer);
  }
  return {};
}

}  // namespace

Handle(Geom_Surface) SurfaceThatReaches(const SurfacePiece& piece) {
  const Range range{{piece.left, piece.below}, {piece.right, piece.above}};
  if (piece.surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) || range.IsWithin(piece.surface))
    return piece.surface;
  const Handle(Geom_Surface) longer = OrNone([&] { return Longer(piece.surface, range); });
  return longer.IsNull() ? piece.surface : longer;
}

KernelResult WithSurfacesThatReach(const TopoDS_Shape& shape, const TopoDS_Shape& before) {
  const std::vector<TopoDS_Face> fresh = FacesExchanged(before, shape).come;
  std::vector<ShortSurface> shorts;
  for (const TopoDS_Face& face : fresh) {
    ShortSurface own;
    own.surface = BRep_Tool::Surface(face, own.place);
    if (own.surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface))) continue;
    own.range.Add(face);
    if (!own.range.IsWithin(own.surface) &&
        std::ranges::none_of(shorts, [&](const ShortSurface& each) { return each.Holds(face); }))
      shorts.push_back(own);
  }
  if (shorts.empty()) return {shape};
  BRepTools_ReShape exchanged;
  for (ShortSurface& each : shorts) {
    for (const TopoDS_Face& face : EachFace(shape))
      if (each.Holds(face)) each.faces.push_back(face), each.range.Add(face);
    Handle(Geom_Surface) longer = each.KnownLonger();
    if (longer.IsNull()) longer = OrNone([&] { return Longer(each.surface, each.range); });
    if (longer.IsNull()) continue;
    for (const TopoDS_Face& face : each.faces)
      if (HasCell(fresh, face))
        PutOn(face, longer);
      else
        exchanged.Replace(face.Oriented(TopAbs_FORWARD), CopyOn(longer, face));
  }
  return StepOf(shape, exchanged);
}

KernelResult WithScrewsThatGoOn(const TopoDS_Shape& solid) {
  std::map<Handle(Geom_Surface), Handle(Geom_Surface)> longer;  // faces on one surface stay on one
  const auto surfaceOf = [](const TopoDS_Shape& face) {
    TopLoc_Location place;
    return BRep_Tool::Surface(TopoDS::Face(face), place);
  };
  for (const TopoDS_Face& face : EachFace(solid)) {
    const Handle(Geom_Surface) surface = surfaceOf(face);
    if (Handle(Geom_Surface) next = ScrewThatGoesOn(surface, face); !next.IsNull()) longer.try_emplace(surface, next);
  }
  BRepTools_ReShape exchanged;
  for (TopExp_Explorer it(solid, TopAbs_FACE); it.More() && !longer.empty(); it.Next()) {
    const auto found = longer.find(surfaceOf(it.Current()));
    if (found == longer.end()) continue;
    exchanged.Replace(it.Current().Oriented(TopAbs_FORWARD), CopyOn(found->second, TopoDS::Face(it.Current())));
  }
  return StepOf(solid, exchanged);
}

}  // namespace kernel
