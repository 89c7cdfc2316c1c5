#include "FormsInRoundsKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "FarSpaceKernel.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "PinchedFacesKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "WaysTaken.h"

inline namespace kernel {

namespace {

constexpr double Parallel = 1e-6;  // radians, of walls in files

// The end of a hole or pin in a round. It has one section from there for some way. Heights count along it, out of a
// hole and into the solid that a pin stands on.
struct FormEnd {
  BooleanKind kind;        // how it returns: a hole as a difference
  bool isPassed = false;   // by the faces; others beside these may get from the wall into the round
  bool isEntered = false;  // by the round, which gets to a corner of its border, or leaves one
  gp_Ax3 frame;
  std::set<int> walls;
  std::vector<TopoDS_Edge> border;
  std::vector<TopoDS_Face> around;  // where it ends
  double low = 0, high = 0;         // of the border
  double room = 0;                  // below that, until the form changes
  TopoDS_Face section;              // at height 0

  gp_Vec Up() const { return frame.Direction(); }
  gp_Trsf Upright() const {
    gp_Trsf upright;
    upright.SetTransformation(frame);
    return upright;
  }
  TopoDS_Shape Column(double from, double to) const {
    const gp_Trsf lift = ShiftBy(Up() * from);
    return BRepPrimAPI_MakePrism(section.Moved(lift), Up() * (to - from)).Shape();
  }
  // A piece between these is taken out: a stub is left, which ends flat.
  double Start() const { return low - room * 2 / 3; }
  double StubEnd() const { return low - room / 3; }
};

struct Range {
  double low = RealLast(), high = RealFirst();
  void Add(double value) { low = std::min(low, value), high = std::max(high, value); }
};

}  // namespace

static Range HeightsOf(const std::vector<TopoDS_Edge>& edges, const gp_Pnt& from, const gp_Vec& up) {
  constexpr int Pieces = 32;
  Range heights;
  for (const TopoDS_Edge& edge : edges) {
    const BRepAdaptor_Curve curve(edge);
    for (int i = 0; i <= Pieces; i++)
      heights.Add(gp_Vec(from, curve.Value(ParameterAt(edge, double(i) / Pieces))).Dot(up));
  }
  return heights;
}

// Whether a corner or an end of a border lies between two heights.
static bool HasCornerBetween(const std::vector<TopoDS_Edge>& edges, const gp_Pnt& from, const gp_Vec& up, Range range) {
  const auto isBetween = [&](double height) { return height > range.low && height < range.high; };
  const Range whole = HeightsOf(edges, from, up);
  return isBetween(whole.low) || isBetween(whole.high) || std::ranges::any_of(edges, [&](const TopoDS_Edge& edge) {
           return isBetween(gp_Vec(from, BRep_Tool::Pnt(TopExp::FirstVertex(edge))).Dot(up)) ||
                  isBetween(gp_Vec(from, BRep_Tool::Pnt(TopExp::LastVertex(edge))).Dot(up));
         });
}

static std::vector<TopoDS_Edge> EdgesOf(const FaceGraph& graph, int face) {
  std::vector<TopoDS_Edge> edges;
  for (const int link : graph.LinksOf(face)) edges.push_back(graph.Edge(link));
  return edges;
}

static bool Meet(const FaceGraph::Link& one, const FaceGraph::Link& other) {
  return one.start == other.start || one.start == other.end || one.end == other.start || one.end == other.end;
}

// Along the walls of a form, from an edge of its border. The next edge of a wall may lead on around the form, where
// that ends in a second face: there it bends the same way.
static std::optional<gp_Dir> AxisAt(const FaceGraph& graph, int border, int wall) {
  if (const SurfaceForm form = FormOf(graph.Face(wall)); form.kind == SurfaceKind::Cylinder)
    return form.frame.Direction();
  std::optional<gp_Dir> along;
  for (const int link : graph.LinksOf(wall)) {
    const FaceGraph::Link& side = graph.Links()[link];
    if (link == border || !Meet(side, graph.Links()[border])) continue;
    const CurveForm form = FormOf(side.edge);
    if (form.kind != CurveKind::Line) continue;
    if (BendAt(graph, link) * BendAt(graph, border) < 0) return form.frame.Direction();
    if (!along) along = form.frame.Direction();
  }
  return along;
}

// An edge around the end of a form: its wall runs along an axis, what lies beyond does not.
struct BorderEdge {
  int link, wall, beyond;
};

static std::optional<BorderEdge> BorderAt(const FaceGraph& graph, int link, const gp_Dir& axis) {
  const FaceGraph::Link& edge = graph.Links()[link];
  if (edge.second < 0) return {};
  const bool isFirst = IsUpright(graph.Face(edge.first), axis, Parallel);
  if (isFirst == IsUpright(graph.Face(edge.second), axis, Parallel)) return {};
  return isFirst ? BorderEdge{link, edge.first, edge.second} : BorderEdge{link, edge.second, edge.first};
}

// All of them, from one. Other faces may touch the border in a corner.
static std::vector<BorderEdge> BorderFrom(const FaceGraph& graph, const BorderEdge& start, const gp_Dir& axis) {
  std::vector<BorderEdge> border{start};
  for (size_t i = 0; i < border.size(); i++) {
    const BorderEdge own = border[i];
    for (const int corner : {graph.Links()[own.link].start, graph.Links()[own.link].end}) {
      const std::vector<int> around = graph.LinksAt(TopoDS::Vertex(graph.Vertices()(corner + 1)));
      const auto goesOn = [&](int wall) {
        return wall == own.wall || std::ranges::any_of(around, [&](int link) {
                 const FaceGraph::Link& side = graph.Links()[link];
                 return std::minmax(side.first, side.second) == std::minmax(wall, own.wall);
               });
      };
      for (const int link : around) {
        const std::optional<BorderEdge> next = BorderAt(graph, link, axis);
        const auto isNext = [&](const BorderEdge& known) { return known.link == link; };
        if (next && goesOn(next->wall) && std::ranges::none_of(border, isNext)) border.push_back(*next);
      }
    }
  }
  return border;
}

// From an edge between a round and a wall.
static std::optional<FormEnd> EndAt(const FaceGraph& graph, int link, int wall, const std::set<int>& moving) {
  const std::optional<gp_Dir> axis = AxisAt(graph, link, wall);
  const std::optional<BorderEdge> start = axis ? BorderAt(graph, link, *axis) : std::nullopt;
  if (!start || start->wall != wall) return {};
  const std::vector<BorderEdge> border = BorderFrom(graph, *start, *axis);
  FormEnd end;
  std::set<int> links;
  for (const BorderEdge& each : border) {
    links.insert(each.link), end.walls.insert(each.wall);
    end.around.push_back(graph.Face(each.beyond));
    end.border.push_back(graph.Edge(each.link));
  }
  std::vector<TopoDS_Edge> farEnd;  // or what is cut into the walls before that
  for (const int own : end.walls)
    for (const auto [next, beside] : graph.Around(own)) {
      if (beside < 0 || moving.contains(beside)) return {};
      if (!links.contains(next) && !IsUpright(graph.Face(beside), *axis, Parallel)) farEnd.push_back(graph.Edge(next));
    }
  if (farEnd.empty()) return {};

  end.frame = gp_Ax3(graph.PointOf(graph.Links()[link].start), *axis);
  const auto heightsOf = [&](const auto& edges) { return HeightsOf(edges, end.frame.Location(), end.Up()); };
  if (heightsOf(farEnd).low > heightsOf(end.border).high) end.frame.ZReverse();
  const Range own = heightsOf(end.border);
  end.low = own.low, end.high = own.high, end.room = own.low - heightsOf(farEnd).high;
  constexpr double Least = 20 * LengthTolerance;
  return end.room < Least ? std::nullopt : std::optional(end);
}

// What the walls of the form leave of a block between them. Null where it is open at its side.
static TopoDS_Face SectionOf(const TopoDS_Shape& solid, const FormEnd& end) {
  Bnd_Box box;
  for (const TopoDS_Edge& edge : end.border) box.Add(BoxOf(edge.Moved(end.Upright())));
  constexpr double Beside = 0.1;
  const gp_Pnt low(box.CornerMin().X() - Beside, box.CornerMin().Y() - Beside, end.Start());
  const gp_Pnt high(box.CornerMax().X() + Beside, box.CornerMax().Y() + Beside, end.StubEnd());
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(low, high).Solid().Moved(end.Upright().Inverted());
  const gp_Pnt onWall = end.frame.Location().Translated(end.Up() * end.StubEnd());
  const BooleanKind inside = end.kind == BooleanKind::Union ? BooleanKind::Intersection : BooleanKind::Difference;
  for (const TopoDS_Face& face : FacesIn(Boolean(inside, block, solid).shape))
    if (IsFlat(face) && PlaneNear(face).Distance(onWall) < LengthTolerance && LocateInFace(face, onWall) == 0) {
      const Bnd_Box own = BoxOf(face.Moved(end.Upright()));
      if (own.CornerMin().X() < low.X() + Beside / 2 || own.CornerMin().Y() < low.Y() + Beside / 2 ||
          own.CornerMax().X() > high.X() - Beside / 2 || own.CornerMax().Y() > high.Y() - Beside / 2)
        return {};
      const gp_Trsf down = ShiftBy(end.Up() * -end.StubEnd());
      return TopoDS::Face(face.Moved(down));
    }
  return {};
}

// A round or bevel beside a flat face on its way. Holes lie above the ground, pins below the top.
struct RoundBeside {
  int round;
  gp_Pln level;   // of the face
  double rise;    // of the face, out of the solid
  Range heights;  // of the round over the face

  gp_Vec Up(bool isHole) const { return gp_Vec(level.Axis().Direction()) * (isHole ? 1 : -1); }
  double Nearer(bool isHole) const { return isHole ? rise : -rise; }
  // Whether the round gets to a corner of a border, or leaves it.
  bool Passes(const std::vector<TopoDS_Edge>& border, bool isHole) const {
    constexpr double Touches = 2 * LengthTolerance;  // one that ends so near to a corner finds no place beside it
    const double nearer = Nearer(isHole), far = isHole ? heights.high : -heights.low;
    const double now = far + nearer + (nearer > 0 ? 1 : -1) * Touches;
    return HasCornerBetween(border, level.Location(), Up(isHole), {std::min(far, now), std::max(far, now)});
  }
};

// The end of a form at an edge of the round, or of the wall beside it. `known` are faces that need no further look.
static std::optional<FormEnd> EndBeside(const FaceGraph& graph, const RoundBeside& at, int link, int beside,
                                        const std::set<int>& moving, const std::set<BooleanKind>& kinds,
                                        std::set<int>& known) {
  const std::vector<TopoDS_Edge> own{graph.Edge(link)};
  if (beside != at.round && !at.Passes(own, true) && !at.Passes(own, false)) return {};  // of thousands of holes most
  const int wall = graph.Across(link, beside);
  const double bend = wall < 0 || known.contains(wall) ? 0 : BendAt(graph, link);
  const bool isHole = bend > 0;
  const BooleanKind kind = isHole ? BooleanKind::Difference : BooleanKind::Union;
  if (std::abs(bend) < SmoothAngle || !kinds.contains(kind)) return {};
  const double nearer = at.Nearer(isHole);
  if ((beside != at.round || nearer < 0) && !at.Passes(own, isHole)) return {};
  std::optional<FormEnd> end = EndAt(graph, link, wall, moving);
  if (!end) return {};
  known.insert(end->walls.begin(), end->walls.end());
  const Range heights = HeightsOf(end->border, at.level.Location(), at.Up(isHole));
  if (heights.low < -LengthTolerance || heights.high < nearer + LengthTolerance) return {};
  end->isPassed = heights.low < nearer + LengthTolerance;
  end->isEntered = at.Passes(end->border, isHole);
  end->kind = kind;
  end->around.push_back(graph.Face(at.round));
  return end;
}

// In the rounds and bevels beside flat faces, or where these get to as the faces move. Nothing where they all end in
// the same faces as before, with as many corners; those that the faces leave behind don't count.
static std::vector<FormEnd> EndsPassed(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                       const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                       const std::set<BooleanKind>& kinds) {
  const FaceGraph graph(solid);
  const std::set<int> moving = NumbersOf(graph, faces);
  std::set<std::pair<int, int>> bevelled;  // strips with the sides that they run along: others end there
  for (const BevelToKeep& bevel : bevels)
    for (const TopoDS_Face& strip : bevel.faces)
      for (const auto& side : bevel.sides)
        for (const TopoDS_Face& face : side) bevelled.emplace(graph.FindFace(strip), graph.FindFace(face));
  const auto leadsOver = [&](int link, int round, int side) {  // what it ends at is no side of it
    return bevelled.contains({round, side}) || KindOfEdge(graph, link) == EdgeKind::Smooth;
  };
  std::vector<FormEnd> ends;
  std::set<int> known = moving;
  for (const int face : moving) {
    if (face < 0 || !IsFlat(graph.Face(face))) return {};
    const gp_Pln level = PlaneNear(graph.Face(face));
    const double rise = way * gp_Vec(level.Axis().Direction());
    if (std::abs(rise) < LengthTolerance) return {};
    for (const auto [foot, round] : graph.Around(face)) {
      if (round < 0 || !leadsOver(foot, round, face) || !known.insert(round).second) continue;
      const RoundBeside at{round, level, rise,
                           HeightsOf(EdgesOf(graph, round), level.Location(), level.Axis().Direction())};
      const auto add = [&](int link, int beside) {
        if (const auto end = EndBeside(graph, at, link, beside, moving, kinds, known)) ends.push_back(*end);
      };
      for (const int link : graph.LinksOf(round)) add(link, round);
      for (const auto [edge, wall] : graph.Around(round))
        if (wall >= 0 && !known.contains(wall) && IsFlat(graph.Face(wall)) && leadsOver(edge, round, wall))
          for (const int link : graph.LinksOf(wall)) add(link, wall);
    }
  }
  const auto first = std::ranges::find_if(ends, [](const FormEnd& end) { return end.isPassed || end.isEntered; });
  if (first == ends.end()) return {};
  std::erase_if(ends, [kind = first->kind](const FormEnd& end) { return end.kind != kind; });
  for (FormEnd& end : ends) end.section = SectionOf(solid, end);
  std::erase_if(ends, [](const FormEnd& end) { return end.section.IsNull(); });
  return ends;
}

static std::vector<TopoDS_Face> StubOf(const FormEnd& end, const FaceGraph& graph) {
  const gp_Pnt inside = InnerPoint(end.section).Translated(end.Up() * end.StubEnd());
  const gp_Vec outwards = end.Up() * (end.kind == BooleanKind::Union ? -1 : 1);
  for (int face = 0; face < graph.NbFaces(); face++) {
    const TopoDS_Face& flat = graph.Face(face);
    if (!IsFlat(flat) || gp_Vec(PlaneNear(flat).Axis().Direction()) * outwards < 1 - Parallel ||
        LocateInFace(flat, inside) > 0)
      continue;
    std::vector<int> stub{face};
    for (size_t i = 0; i < stub.size(); i++)
      for (const int wall : graph.NeighboursOf(stub[i]))
        if (IsUpright(graph.Face(wall), end.Up(), Parallel) && std::ranges::find(stub, wall) == stub.end())
          stub.push_back(wall);
    return FacesOf(graph, stub);
  }
  throw KernelFailure("There is no stub.");
}

// Up to where the form meets all that it ended in, and no farther. Only what leads outside goes on as a hole does that
// others get over.
static double ReachOf(const FormEnd& end, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& around) {
  const double farthest = end.high + std::sqrt(BoxOf(solid).SquareExtent());
  if (end.kind == BooleanKind::Difference && IsWayOut(end.Column(end.high, farthest), solid)) return farthest;
  const TopoDS_Shape column = end.Column(end.StubEnd(), farthest);
  std::vector<std::pair<double, double>> crossings;
  for (const TopoDS_Face& face : around)
    for (const TopoDS_Face& piece : FacesIn(Boolean(BooleanKind::Intersection, face, column).shape)) {
      const Bnd_Box box = BoxOf(piece.Moved(end.Upright()));
      crossings.emplace_back(box.CornerMin().Z(), box.CornerMax().Z());
    }
  if (crossings.empty()) throw KernelFailure("The form has lost its ground.");
  std::ranges::sort(crossings);
  double reach = crossings.front().second;
  for (const auto& [from, to] : crossings)
    if (from < reach + LengthTolerance) reach = std::max(reach, to);
  if (end.isPassed) return reach;
  // Where no ground ends it, it may not just touch the round. Pins don't stand out behind a solid, nor do holes dig in.
  constexpr double Beyond = 10 * LengthTolerance;
  const gp_Pnt behind = InnerPoint(end.section).Translated(end.Up() * (reach + Beyond));
  return (LocateInSolid(solid, behind) < 0) == (end.kind == BooleanKind::Union) ? reach + Beyond : reach;
}

// The solid that has the faces; all others go to `apart`.
static TopoDS_Shape PartWith(const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& shape,
                             std::vector<TopoDS_Shape>& apart) {
  TopoDS_Shape own;
  for (const TopoDS_Shape& lump : Lumps(shape))
    if (FaceGraph(lump).FindFace(faces.front()) >= 0)
      own = lump;
    else
      apart.push_back(lump);
  if (own.IsNull()) throw KernelFailure("The faces are gone.");
  return own;
}

// A round that a form parts in two was whole meanwhile: each piece has come from both. It stands for the nearer one.
static void TellPiecesApart(const std::vector<TopoDS_Face>& parted, BRepTools_History& history) {
  const auto imagesOf = [&](const TopoDS_Face& face) { return ImagesOf(std::vector{face}, history); };
  const auto isSame = [](const TopoDS_Face& one, const TopoDS_Face& other) { return one.IsSame(other); };
  std::vector<std::pair<TopoDS_Face, TopoDS_Face>> nearest;
  for (const TopoDS_Face& face : parted) {
    const std::vector<TopoDS_Face> images = imagesOf(face);
    const auto shares = [&](const TopoDS_Face& other) { return std::ranges::equal(imagesOf(other), images, isSame); };
    if (images.size() < 2 || std::ranges::count_if(parted, shares) != int(images.size())) continue;
    const gp_Pnt centre = MeasureArea(face).centre;
    const auto distance = [&](const TopoDS_Face& image) { return centre.Distance(MeasureArea(image).centre); };
    nearest.emplace_back(face, *std::ranges::min_element(images, {}, distance));
  }
  for (const auto& [face, image] : nearest) history.ReplaceModified(face, image);
}

// Holes and pins one after the other. Those of the other kind are known to need no more than `change`.
static std::optional<KernelResult> ChangePast(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                              const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                              const std::function<KernelResult(const KernelResult&)>& change,
                                              std::set<BooleanKind> kinds) {
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<FormEnd> ends = EndsPassed(solid, faces, way, bevels, kinds);
    if (ends.empty()) return {};
    const BooleanKind kind = ends.front().kind;
    kinds.erase(kind);
    std::vector<TopoDS_Shape> pieces, apart;
    std::vector<TopoDS_Face> around, stubs;
    for (const FormEnd& end : ends) {
      pieces.push_back(end.Column(end.Start(), end.StubEnd()));
      for (const TopoDS_Face& face : end.around) AddCell(around, face);
    }
    KernelResult result =
        Boolean(kind == BooleanKind::Union ? BooleanKind::Difference : BooleanKind::Union, solid, CompoundOf(pieces));
    result.shape = PartWith(ImagesOf(faces, *result.history), result.shape, apart);
    // The border of a form may touch the flat face.
    result.Then(WithTouchingCornersParted(result.shape, ImagesOf(around, *result.history)));
    const FaceGraph parted(result.shape);
    for (const FormEnd& end : ends) std::ranges::copy(StubOf(end, parted), std::back_inserter(stubs));
    result.Then(RemoveFaces(result.shape, stubs));
    const BRepTools_History& bare = *result.history;
    const auto changeBarer = [&](const KernelResult& barer) {
      KernelResult both;
      both.Then(result), both.Then(barer);
      return change(both);
    };
    const auto others =
        ChangePast(result.shape, ImagesOf(faces, bare), way, ImagesOf(bevels, bare), changeBarer, kinds);
    result.Then(others ? *others : change(result));
    for (const FormEnd& end : ends) {
      const double reach = ReachOf(end, solid, ImagesOf(end.around, *result.history));
      result.Then(Boolean(kind, result.shape, end.Column(end.Start(), reach)));
    }
    for (const TopoDS_Shape& pin : apart) result.Then(Boolean(kind, result.shape, pin));
    if (!ChangeIsSound(solid, result.shape)) return {};
    if (Lumps(result.shape).size() > Lumps(solid).size()) return {};
    TellPiecesApart(around, *result.history);
    return By("past forms in rounds", result);
  });
}

std::optional<KernelResult> ChangePastForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                            const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                            const std::function<KernelResult(const KernelResult&)>& change) {
  return ChangePast(solid, faces, way, bevels, change, {BooleanKind::Difference, BooleanKind::Union});
}

}  // namespace kernel
