#include "CombineToolsKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <Precision.hxx>
#include <TopTools_ListOfShape.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>
#include <utility>

#include "BordersOnPlanes.h"
#include "CrossingSearchKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "PrismKernel.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "VolumeKernel.h"

inline namespace kernel {

namespace {

struct CutAlongLines {
  double wrong = 0;    // part of them on which it took too much or too little
  double longest = 0;  // piece of one on which it did, in mm
};
// Of lines through what the body has near a place. What tools hold outside of the body says nothing about a cut.
CutAlongLines LookAlongLines(const TopoDS_Shape& made, const TopoDS_Shape& body, const TopTools_ListOfShape& tools,
                             const TopoDS_Shape& near) {
  constexpr int Steps = 8;                                           // each way
  const gp_Ax3 frame(gp::Origin(), gp_Dir(0.3117, 0.4733, 0.8239));  // hardly any face or edge runs along it
  gp_Trsf into;
  into.SetTransformation(frame);
  const Bnd_Box box = BoxOf(near.Moved(into));
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  std::vector<Rays> shapes;
  shapes.emplace_back(body), shapes.emplace_back(made);
  for (const TopoDS_Shape& tool : tools) shapes.emplace_back(tool);
  CutAlongLines seen;
  double all = 0;
  for (int i = 0; i < Steps * Steps; ++i) {
    const gp_Pnt start(low.X() + (i % Steps + 0.5) / Steps * (high.X() - low.X()),
                       low.Y() + (i / Steps + 0.5) / Steps * (high.Y() - low.Y()), low.Z());
    const gp_Lin line(start.Transformed(into.Inverted()), frame.Direction());
    std::vector<std::pair<double, std::size_t>> borders;  // with the shape that begins or ends there
    for (std::size_t shape = 0; shape < shapes.size(); ++shape)
      for (const double place : shapes[shape].Cross(line, -Precision::Infinite(), Precision::Infinite()))
        borders.emplace_back(place, shape);
    std::ranges::sort(borders);
    std::vector<char> isIn(shapes.size());
    for (std::size_t n = 0; n + 1 < borders.size(); ++n) {
      isIn[borders[n].second] ^= 1;
      if (!isIn[0]) continue;
      const double length = borders[n + 1].first - borders[n].first;
      const bool isCut = std::any_of(isIn.begin() + 2, isIn.end(), [](char in) { return in; });
      all += length;
      if (isIn[1] == isCut) seen.wrong += length, seen.longest = std::max(seen.longest, length);
    }
  }
  if (all > 0) seen.wrong /= all;
  return seen;
}

// A cut that changes nothing is doubtful: the kernel loses tools that lie upon each other.
bool LosesTool(const TopoDS_Shape& made, const TopoDS_Shape& body, const TopTools_ListOfShape& tools) {
  constexpr double Thick = 0.01;  // mm
  return std::any_of(tools.begin(), tools.end(),
                     [&](const TopoDS_Shape& tool) { return LookAlongLines(made, body, tools, tool).longest > Thick; });
}

// The kernel loses whole pieces now and then, and what is left may pass every other check.
bool HasPlausibleVolume(const TopoDS_Shape& made, BOPAlgo_Operation operation, const TopoDS_Shape& body,
                        const TopTools_ListOfShape& tools) {
  const double volume = EnclosedBy(made).Mass(), before = EnclosedBy(body).Mass();
  double most = 0, sum = 0;  // of the tools
  for (const TopoDS_Shape& tool : tools) {
    const double one = std::abs(EnclosedBy(tool).Mass());
    most = std::max(most, one), sum += one;
  }
  const double slack = 1e-5 * (before + sum);
  if (operation == BOPAlgo_CUT) {
    constexpr double Large = 0.1, Doubtful = 0.1, Nothing = 1e-10;  // parts of the body
    if (volume > before + slack || volume < before - sum - slack) return false;
    if (volume > (1 - Nothing) * before) return !LosesTool(made, body, tools);
    return volume > (1 - Large) * before || LookAlongLines(made, body, tools, body).wrong < Doubtful;
  }
  return volume >= std::max(before, most) - slack && volume <= before + sum + slack;
}

// Of many tools at once the kernel may forget one at the corner of another: then a face of what it made has material
// within a tool that was cut away, or, of one that was put on, shows where there is material.
bool ForgetsTool(const TopoDS_Shape& made, BOPAlgo_Operation operation, const TopTools_ListOfShape& tools) {
  constexpr double Aside = 0.01;  // mm
  if (tools.Extent() < 2) return false;
  std::vector<std::pair<TopoDS_Shape, Bnd_Box>> known;
  for (const TopoDS_Shape& tool : tools) known.emplace_back(tool, WideBoxOf(tool));
  return std::ranges::any_of(FacesIn(made), [&](const TopoDS_Face& face) {
    return OrNone([&] {
      const gp_Pnt2d at = InnerParameter(face);
      const gp_Vec out(OutwardNormal(face, at));
      const gp_Pnt beside = PointAt(face, at).Translated(out * (operation == BOPAlgo_CUT ? -Aside : Aside));
      return std::ranges::any_of(
          known, [&](const auto& tool) { return !tool.second.IsOut(beside) && LocateInSolid(tool.first, beside) < 0; });
    });
  });
}

// Whether flat faces of the tools lie that near to some of the body: a cut would leave a film between them.
bool LeavesFilm(const TopoDS_Shape& body, const TopTools_ListOfShape& tools) {
  constexpr double Same = 1e-7, SameWay = 1e-5;
  const auto planesOf = [](const TopoDS_Shape& shape) {
    std::vector<gp_Pln> planes;
    for (const TopoDS_Face& face : FacesIn(shape))
      if (const SurfaceForm form = FormOf(face); form.kind == SurfaceKind::Plane) planes.emplace_back(form.frame);
    return planes;
  };
  const std::vector<gp_Pln> own = planesOf(body);
  return std::any_of(tools.begin(), tools.end(), [&](const TopoDS_Shape& tool) {
    return std::ranges::any_of(planesOf(tool), [&](const gp_Pln& plane) {
      return std::ranges::any_of(own, [&](const gp_Pln& other) {
        const double apart = other.Distance(plane.Location());
        return apart > Same && apart < UnevenPlanes &&
               other.Axis().Direction().IsParallel(plane.Axis().Direction(), SameWay);
      });
    });
  });
}

// Features meet in surfaces that are the same only within a thousandth. Where the kernel stumbles over that, such
// surfaces count as one.
TopoDS_Shape Combined(BOPAlgo_Operation operation, const TopoDS_Shape& body, const TopTools_ListOfShape& tools,
                      bool isCareful) {
  TopoDS_Shape torn;  // better than nothing
  TopTools_ListOfShape all = tools;
  all.Append(body);
  for (const double tolerance : {LeavesFilm(body, tools) ? UnevenPlanes : 0., 1e-3}) {
    if (EditEffort::IsSpent()) break;
    const TopoDS_Shape made = OrNone([&] {
      NearBoolean boolean;
      TopTools_ListOfShape bodies;
      bodies.Append(body);
      boolean.SetArguments(bodies);
      boolean.SetTools(tools);
      boolean.SetOperation(operation);
      boolean.SetFuzzyValue(tolerance);
      boolean.SetNonDestructive(true);
      RefuseManyLinesAtFreeWalls(all);
      const BordersOnPlanes stored({all.begin(), all.end()});
      BuildInTime(boolean, MostSecondsToCombine);
      SpendForCurves(boolean.DSFiller());
      if (!boolean.IsDone()) return TopoDS_Shape();
      const BordersOnPlanes ofMade({boolean.Shape()});
      const bool isSound = BRepCheck_Analyzer(boolean.Shape(), isCareful).IsValid() &&
                           HasPlausibleVolume(boolean.Shape(), operation, body, tools) &&
                           !ForgetsTool(boolean.Shape(), operation, tools);
      return isSound ? boolean.Shape() : TopoDS_Shape();
    });
    if (made.IsNull()) continue;
    if (!HasTornCorner(made)) return made;
    if (torn.IsNull()) torn = made;
  }
  return torn;
}

// Where many tools run through each other, the kernel looks for all the borders between them: those that lie apart go
// together then, one lot after the other.
std::vector<TopTools_ListOfShape> LotsOf(const TopTools_ListOfShape& tools) {
  constexpr int Many = 30;
  if (tools.Extent() < Many) return {tools};
  std::vector<std::pair<TopTools_ListOfShape, std::vector<Bnd_Box>>> lots;
  for (const TopoDS_Shape& tool : tools) {
    const Bnd_Box box = WideBoxOf(tool);
    const auto isApart = [&](const auto& lot) {
      return std::ranges::all_of(lot.second, [&](const Bnd_Box& other) { return other.IsOut(box); });
    };
    auto lot = std::ranges::find_if(lots, isApart);
    if (lot == lots.end()) lot = lots.emplace(lot);
    lot->first.Append(tool), lot->second.push_back(box);
  }
  std::vector<TopTools_ListOfShape> all;
  for (auto& [lot, boxes] : lots) all.push_back(lot);
  return all;
}

double CostOfLinesAtFreeWalls(const std::vector<TopoDS_Shape>& all) {
  constexpr int Usual = 24;  // poles of a wall's outline: with fewer it takes some tenths
  constexpr double PerPole = 0.03;
  double cost = 0;
  for (std::size_t own = 0; own < all.size(); ++own)
    for (const TopoDS_Face& wall : EachFace(all[own])) {
      const BRepAdaptor_Surface surface(wall, false);
      if (surface.GetType() != GeomAbs_SurfaceOfExtrusion) continue;
      const Handle(Adaptor3d_Curve) outline = surface.BasisCurve();
      if (outline->GetType() != GeomAbs_BSplineCurve || outline->NbPoles() <= Usual) continue;
      const gp_Dir way = surface.Direction();
      const auto [low, high] = ReachAlong(wall, way);
      const Bnd_Box box = WideBoxOf(wall);
      const auto runsWhereItEnds = [&](const TopoDS_Edge& edge) {
        if (BRep_Tool::Degenerated(edge)) return false;
        const BRepAdaptor_Curve line(edge);
        if (line.GetType() != GeomAbs_Line || !line.Line().Direction().IsNormal(way, SmoothAngle)) return false;
        const double height = Along(line.Line().Location(), way);
        return std::min(std::abs(height - low), std::abs(height - high)) <= LengthTolerance &&
               !box.IsOut(WideBoxOf(edge));
      };
      for (std::size_t other = 0; other < all.size(); ++other)
        if (other != own)
          cost += PerPole * (outline->NbPoles() - Usual) *
                  static_cast<double>(std::ranges::count_if(CellListOf(all[other], TopAbs_EDGE), [&](const auto& edge) {
                    return runsWhereItEnds(TopoDS::Edge(edge));
                  }));
    }
  return cost;
}

}  // namespace

void RefuseManyLinesAtFreeWalls(const TopTools_ListOfShape& solids) {
  const double cost = CostOfLinesAtFreeWalls({solids.begin(), solids.end()});
  constexpr double Little = 0.5;  // with more left, most are joined in less than they might take
  if (EditEffort::Left(Little) < Little && cost > EditEffort::Left(Little))
    throw KernelFailure(ZavRefusal::TakesTooLong);
}

bool HasTornCorner(const TopoDS_Shape& made) {
  constexpr double Apart = 0.05;  // mm: files themselves tie some over half of that
  return std::ranges::any_of(EachVertex(made), [](const auto& corner) { return BRep_Tool::Tolerance(corner) > Apart; });
}

TopoDS_Shape CombinedWithTools(BOPAlgo_Operation operation, const TopoDS_Shape& body, const TopTools_ListOfShape& tools,
                               bool isCareful) {
  TopoDS_Shape made = body;
  for (const TopTools_ListOfShape& lot : operation == BOPAlgo_CUT ? LotsOf(tools) : std::vector{tools})
    if (!made.IsNull()) made = Combined(operation, made, lot, isCareful);
  return made;
}

}  // namespace kernel
