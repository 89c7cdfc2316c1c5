#include "SurfaceReachKernel.h"

#include <BRepTools.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Precision.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <vector>

#include "CrossingKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "OutcomeKernel.h"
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
    low[0] = std::min(low[0], u[0]), high[0] = std::max(high[0], u[1]);
    low[1] = std::min(low[1], v[0]), high[1] = std::max(high[1], v[1]);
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

// The surface as far as the range; null where it is no spline and none along a straight way.
Handle(Geom_Surface) Longer(const Handle(Geom_Surface) & surface, const Range& range) {
  if (const auto swept = Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(surface)) {
    const Handle(Geom_Curve) curve = Untrimmed(swept->BasisCurve());
    if (!curve->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) && !curve->IsKind(STANDARD_TYPE(Geom_BezierCurve))) return {};
    const Spline strip = StripAlong(GeomConvert::CurveToBSplineCurve(curve), swept->Direction());
    ReachAlongU(strip, range.low[0], range.high[0]);
    return new Geom_SurfaceOfLinearExtrusion(strip->VIso(0), swept->Direction());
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

  // A longer one that an earlier edit has left in the edges: else they would gather one with each step of a drag.
  Handle(Geom_Surface) KnownLonger() const {
    double first = 0, last = 0;
    for (const TopoDS_Face& face : faces)
      for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
        const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
        const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
        for (const auto& each : Handle(BRep_TEdge)::DownCast(edge.TShape())->Curves())
          if (each->IsCurveOnSurface() && each->PCurve() == image && range.IsWithin(each->Surface()) &&
              each->Surface()->DynamicType() == surface->DynamicType())
            return each->Surface();
      }
    return {};
  }
};

void PutOn(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  TopLoc_Location place;
  BRep_Tool::Surface(face, place);
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  for (TopExp_Explorer it(forward, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, forward, first, last);
    AddImage(edge, image, surface, place);
    BRep_Builder().Range(edge, surface, place, first, last);
  }
  BRep_Builder().UpdateFace(forward, surface, place, BRep_Tool::Tolerance(face));
  BRep_Builder().NaturalRestriction(forward, false);
}

}  // namespace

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
  KernelResult result;
  result.shape = shape;
  if (shorts.empty()) return result;
  BRepTools_ReShape exchanged;
  bool any = false;
  for (ShortSurface& each : shorts) {
    for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next())
      if (const TopoDS_Face& face = TopoDS::Face(it.Current()); each.Holds(face))
        each.faces.push_back(face), each.range.Add(face);
    Handle(Geom_Surface) longer = each.KnownLonger();
    try {
      if (longer.IsNull()) longer = Longer(each.surface, each.range);
    } catch (const Standard_Failure& failure) {  // as where it would turn inside out
      Heed(failure);
    }
    if (longer.IsNull()) continue;
    for (const TopoDS_Face& face : each.faces) {
      if (std::ranges::any_of(fresh, [&](const TopoDS_Face& own) { return own.IsSame(face); })) {
        PutOn(face, longer);
        continue;
      }
      TopoDS_Shape own = face.EmptyCopied().Oriented(TopAbs_FORWARD);
      for (TopoDS_Iterator wire(face.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next())
        BRep_Builder().Add(own, wire.Value());
      PutOn(TopoDS::Face(own), longer);
      exchanged.Replace(face.Oriented(TopAbs_FORWARD), own);
      any = true;
    }
  }
  return any ? StepOf(shape, exchanged) : result;
}

}  // namespace kernel
