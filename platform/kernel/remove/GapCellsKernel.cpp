#include "GapCellsKernel.h"

#include <BOPAlgo_MakerVolume.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <Bnd_Box.hxx>
#include <ElSLib.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <TopTools_MapOfShape.hxx>
#include <set>

#include "BordersOnPlanes.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrashGuard.h"
#include "CrossingKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double FULL_TURN = 2 * M_PI;

// Whether the faces lie on one surface and look out of the solid on the same side of it.
bool Continues(const TopoDS_Face& one, const TopoDS_Face& other) {
  if (!OnSameSurface(one, other)) return false;
  const gp_Pnt inside = InnerPoint(one);
  return OutwardNormal(one, inside) * OutwardNormal(other, inside) > 0;
}

// The faces around a gap, one for each surface.
std::vector<TopoDS_Face> SidesOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& removed) {
  std::vector<TopoDS_Face> sides;
  for (const TopoDS_Face& face : removed)
    for (const int other : graph.NeighboursOf(graph.FindFace(face))) {
      if (other < 0 || HasCell(removed, graph.Face(other))) continue;
      const TopoDS_Face& side = graph.Face(other);
      if (!HasSurfaceOf(sides, side)) sides.push_back(side);
    }
  return sides;
}

// Where a round surface is divided, and how far its faces reach around it.
class Turn {
 public:
  Turn(const gp_Ax3& frame, const std::vector<TopoDS_Face>& faces) : _Frame(frame) {
    for (const TopoDS_Face& face : faces) {
      const FaceRange range(face);
      const double middle = AngleAt(face, range, 0.5);
      double ends[] = {Near(AngleAt(face, range, 0), middle), Near(AngleAt(face, range, 1), middle)};
      if (ends[0] > ends[1]) std::swap(ends[0], ends[1]);
      _Taken.push_back({ends[0], ends[1]});
      for (const double end : ends) AddCut(end);
    }
    std::ranges::sort(_Cuts);
  }

  // From one cut to the next, all around, or only where there are faces.
  std::vector<std::pair<double, double>> Arcs(bool onlyTaken) const {
    std::vector<std::pair<double, double>> arcs;
    for (size_t i = 0; i < _Cuts.size(); i++) {
      const double from = _Cuts[i], to = i + 1 < _Cuts.size() ? _Cuts[i + 1] : _Cuts[0] + FULL_TURN;
      if (!onlyTaken || IsTaken((from + to) / 2)) arcs.emplace_back(from, to);
    }
    return arcs;
  }

 private:
  double AngleAt(const TopoDS_Face& face, const FaceRange& range, double share) const {
    const gp_Vec to(_Frame.Location(), PointAt(face, range.At(share, 0.5)));
    return std::atan2(to.Dot(_Frame.YDirection()), to.Dot(_Frame.XDirection()));
  }
  static double Near(double angle, double other) { return angle - FULL_TURN * std::round((angle - other) / FULL_TURN); }
  void AddCut(double angle) {
    const auto isSame = [&](double known) { return std::abs(Near(angle, known) - known) < SmoothAngle; };
    if (std::ranges::none_of(_Cuts, isSame)) _Cuts.push_back(angle);
  }
  bool IsTaken(double angle) const {
    return std::ranges::any_of(_Taken, [&](const auto& range) {
      const double near = Near(angle, (range.first + range.second) / 2);
      return range.first < near && near < range.second;
    });
  }

  const gp_Ax3 _Frame;
  std::vector<std::pair<double, double>> _Taken;
  std::vector<double> _Cuts;
};

Bnd_Box BoxOfAll(const std::vector<TopoDS_Face>& faces) {
  Bnd_Box box;
  for (const TopoDS_Face& face : faces) box.Add(BoxOf(face));
  return box;
}

// The surface of a side as far as a gap reaches.
class Sheets {
 public:
  Sheets(const FaceGraph& graph, const Bnd_Box& gap)
      : _Graph(graph),
        _Centre((gap.CornerMin().XYZ() + gap.CornerMax().XYZ()) / 2),
        _Reach(std::sqrt(gap.SquareExtent())) {}

  std::vector<TopoDS_Face> Through(const TopoDS_Face& face) const {
    const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
    const GeomAdaptor_Surface form(surface);
    double u = 0, v = 0;
    switch (form.GetType()) {
      case GeomAbs_Plane:
        ElSLib::Parameters(form.Plane(), _Centre, u, v);
        return {Piece(surface, u - _Reach, u + _Reach, v - _Reach, v + _Reach)};
      case GeomAbs_Cylinder:
        ElSLib::Parameters(form.Cylinder(), _Centre, u, v);
        return Around(face, surface, form.Cylinder().Position(), v - _Reach, v + _Reach);
      case GeomAbs_Cone: {
        const gp_Cone cone = form.Cone();
        ElSLib::Parameters(cone, _Centre, u, v);
        const double tip = -cone.RefRadius() / std::sin(cone.SemiAngle());
        const bool isAbove = FaceRange(face).At(0.5, 0.5).Y() > tip;
        return Around(face, surface, cone.Position(),
                      isAbove ? std::max(tip + LengthTolerance, v - _Reach) : v - _Reach,
                      isAbove ? v + _Reach : std::min(tip - LengthTolerance, v + _Reach));
      }
      default:
        return {BRepBuilderAPI_MakeFace(surface, VertexSize)};
    }
  }

 private:
  static TopoDS_Face Piece(const Handle(Geom_Surface) & surface, double u1, double u2, double v1, double v2) {
    return BRepBuilderAPI_MakeFace(surface, u1, u2, v1, v2, VertexSize);
  }

  // On just the same axis: cones that miss each other by the last digit are two for the kernel, which would follow
  // their crossing without end.
  static Handle(Geom_Surface) Turned(const Handle(Geom_Surface) & surface, const gp_Ax3& frame, double angle) {
    gp_Ax3 place(frame.Location(), frame.Direction(), frame.XDirection().Rotated(frame.Axis(), angle));
    if (!frame.Direct()) place.YReverse();
    const Handle(Geom_Surface) turned = Handle(Geom_Surface)::DownCast(surface->Copy());
    Handle(Geom_ElementarySurface)::DownCast(turned)->SetPosition(place);
    return turned;
  }

  // In the same halves as the side. One that runs on smoothly ends where it does: beyond, it would only touch its
  // neighbours from inside.
  std::vector<TopoDS_Face> Around(const TopoDS_Face& face, const Handle(Geom_Surface) & surface, const gp_Ax3& frame,
                                  double v1, double v2) const {
    const std::vector<TopoDS_Face> side = ContinuedFace(_Graph, face);
    const bool runsOn = std::ranges::any_of(side, [&](const TopoDS_Face& each) { return RunsOnSmoothly(each); });
    std::vector<TopoDS_Face> pieces;
    for (const auto& [from, to] : Turn(frame, side).Arcs(runsOn))  // each from where its surface begins
      pieces.push_back(Piece(Turned(surface, frame, frame.Direct() ? from : -from), 0, to - from, v1, v2));
    return pieces;
  }
  bool RunsOnSmoothly(const TopoDS_Face& face) const {
    const int own = _Graph.FindFace(face);
    return std::ranges::any_of(_Graph.LinksOf(own), [&](int link) {
      const int other = _Graph.Across(link, own);
      return other >= 0 && !OnSameSurface(face, _Graph.Face(other)) && KindOfEdge(_Graph, link) == EdgeKind::Smooth;
    });
  }

  const FaceGraph& _Graph;
  const gp_Pnt _Centre;
  const double _Reach;
};

class Cells {
 public:
  Cells(const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& sheets) : _Removed(removed) {
    constexpr double SECONDS = 1, CLOSE = LengthTolerance / 100;
    for (const TopoDS_Face& face : removed) _Maker.AddArgument(face);
    for (const TopoDS_Face& sheet : sheets) _Maker.AddArgument(sheet);
    _Maker.SetIntersect(true);
    _Maker.SetAvoidInternalShapes(true);
    _Maker.SetNonDestructive(true);
    _Maker.SetFuzzyValue(CLOSE);
    const BordersOnPlanes stored({_Maker.Arguments().begin(), _Maker.Arguments().end()});
    const Handle(Patience) patience = new Patience(SECONDS, _Maker.Arguments());
    // Where the halves of a ring lie a hair apart, the kernel may follow a null pointer.
    const auto isRing = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Torus; };
    const auto perform = [&] { _Maker.Perform(patience->Start()); };
    if (std::ranges::none_of(removed, isRing))
      perform();
    else if (!SurvivesCrash(perform))
      throw KernelFailure("the surfaces around the gap cannot be intersected");
    if (_Maker.HasErrors()) throw KernelFailure("the surfaces around the gap cannot be intersected");
  }

  // Those in front of the removed faces, or behind them. Nothing when one of these has none there.
  std::vector<TopoDS_Shape> Beside(bool inFront) const {
    TopTools_MapOfShape known;
    std::vector<TopoDS_Shape> cells;
    for (const TopoDS_Face& face : _Removed)
      for (const TopoDS_Shape& piece : PiecesOf(face)) {
        const TopoDS_Shape cell = CellAt(piece, face, inFront);
        if (cell.IsNull()) return {};
        if (known.Add(cell)) cells.push_back(cell);
      }
    return cells;
  }

 private:
  std::vector<TopoDS_Shape> PiecesOf(const TopoDS_Face& face) const {
    const TopTools_ListOfShape* cut = _Maker.Images().Seek(face);
    if (!cut) return {face};
    std::vector<TopoDS_Shape> pieces;
    for (const TopoDS_Shape& piece : *cut) {
      const TopoDS_Shape* same = _Maker.ShapesSD().Seek(piece);
      pieces.push_back(same ? *same : piece);
    }
    return pieces;
  }
  TopoDS_Shape CellAt(const TopoDS_Shape& piece, const TopoDS_Face& removed, bool inFront) const {
    for (const TopoDS_Shape& cell : EachSolid(_Maker.Shape()))
      for (const TopoDS_Face& wall : EachFace(cell)) {
        if (!wall.IsSame(piece)) continue;
        const gp_Pnt inside = InnerPoint(wall);
        if ((OutwardNormal(wall, inside) * OutwardNormal(removed, inside) < 0) == inFront) return cell;
      }
    return {};
  }

  const std::vector<TopoDS_Face> _Removed;
  BOPAlgo_MakerVolume _Maker;
};

double VolumeOf(const std::vector<TopoDS_Shape>& cells) {
  double volume = 0;
  for (const TopoDS_Shape& cell : cells) volume += MeasureVolume(cell).amount;
  return volume;
}

// Half of a hole does not go while the other stays.
bool HasPiecesOf(const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& sides) {
  return std::ranges::any_of(removed, [&](const TopoDS_Face& face) { return HasSurfaceOf(sides, face); });
}

KernelResult Exchanged(const TopoDS_Shape& solid, std::vector<TopoDS_Shape> cells, bool fills) {
  if (!fills) return Boolean(BooleanKind::Difference, solid, Join(cells).shape);  // without borders between cells
  cells.insert(cells.begin(), solid);
  return Join(cells);
}

// Whether what closes the gap goes on from faces that stay. A hole that went on below would end at the back of one.
bool GoesOnFromOthers(const FacesOfTwo& exchanged, const std::vector<TopoDS_Face>& removed) {
  return std::ranges::all_of(exchanged.come, [&](const TopoDS_Face& face) {
    return std::ranges::any_of(exchanged.gone, [&](const TopoDS_Face& before) {
      return !HasCell(removed, before) && Continues(face, before);
    });
  });
}

// Less where something else runs through the cells, as the outside of a thin wall through those in its corner. What the
// exchanged faces tell is rough where they have intricate borders: then the solids are measured.
bool GainsAll(const SolidChange& change, const TopoDS_Face& removed, double volume) {
  constexpr double Hopeless = 10;  // times as far off as is likely
  const double slack = std::abs(volume) / 1000;
  const Gain& gain = change.GainNear(removed);
  const double off = std::abs(gain.amount - volume);
  if (off > Hopeless * gain.uncertain + slack) return false;
  if (gain.uncertain < slack && off < gain.uncertain + slack) return true;
  return std::abs(MeasureVolume(change.after).amount - MeasureVolume(change.before).amount - volume) < slack;
}

std::vector<TopoDS_Face> AllThrough(const std::vector<TopoDS_Face>& sides, const Sheets& sheets) {
  std::vector<TopoDS_Face> through;
  for (const TopoDS_Face& side : sides)
    for (const TopoDS_Face& sheet : sheets.Through(side)) through.push_back(sheet);
  return through;
}

bool IsRight(const SolidChange& change, const std::vector<TopoDS_Face>& removed, double gain) {
  return GoesOnFromOthers(change.exchanged, removed) && GainsAll(change, removed.front(), gain);
}

// Whether none of the sides has gone with the gap, as the tread behind the riser of a step.
bool KeepsAll(const FacesOfTwo& exchanged, const std::vector<TopoDS_Face>& sides) {
  return std::ranges::all_of(sides, [&](const TopoDS_Face& side) {
    const auto continues = [&](const TopoDS_Face& face) { return Continues(face, side); };
    return !HasCell(exchanged.gone, side) || std::ranges::any_of(exchanged.come, continues);
  });
}

// The solid that ends at a face, or null.
TopoDS_Shape PieceAt(const TopoDS_Shape& pieces, const TopoDS_Face& face) {
  const gp_Pnt inside = InnerPoint(face);
  for (const TopoDS_Shape& piece : EachSolid(pieces))
    for (const TopoDS_Face& wall : EachFace(piece))
      if (OnSameSurface(wall, face) && LocateInFace(wall, inside) <= 0) return piece;
  return {};
}

// What all surfaces around a gap need to know of it.
struct Gap {
  Gap(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) : solid(solid), graph(solid) {
    for (const TopoDS_Face& face : faces) removed.push_back(graph.Face(graph.FindFace(face)));
    sides = SidesOf(graph, removed);
  }
  // Among many surfaces, cells are many and small. Free forms take seconds to be cut by others, and may not reach
  // through the gap.
  bool IsSimple() const {
    constexpr size_t MOST = 12;
    const auto isFree = [](const TopoDS_Face& face) { return IsFree(face); };
    return sides.size() <= MOST && !HasPiecesOf(removed, sides) && std::ranges::none_of(sides, isFree) &&
           std::ranges::none_of(removed, isFree);
  }
  // Whether the sides may run on in front of the removed faces, or behind them, and still be there.
  bool MayRunOn(bool inFront) const {
    std::set<EdgeKind> kinds;
    for (const TopoDS_Face& face : removed)
      for (const auto [link, other] : graph.Around(graph.FindFace(face)))
        if (other >= 0 && !HasCell(removed, graph.Face(other))) kinds.insert(KindOfEdge(graph, link));
    if (!inFront) return kinds.contains(EdgeKind::Concave);
    const gp_Pnt start = InnerPoint(removed.front());
    const gp_Dir out = OutwardNormal(removed.front(), start);
    const auto leans = [&](const TopoDS_Face& side) { return !IsUpright(side, out); };
    const auto isBlocked = [&] {
      const double far = std::sqrt(BoxOf(solid).SquareExtent());
      return !RaysThrough(solid)->Cross(gp_Lin(start, out), LengthTolerance, far).empty();
    };
    return kinds.contains(EdgeKind::Convex) && (std::ranges::any_of(sides, leans) || isBlocked());
  }

  const TopoDS_Shape solid;
  const FaceGraph graph;
  std::vector<TopoDS_Face> removed, sides;  // as they look out of the solid
};

// Whether all these lie behind another face, as a pocket does, or in front of it, as a boss. A round one has them
// within: what is around a bore may as well be where that ends.
bool AreBeside(const std::vector<TopoDS_Face>& faces, const TopoDS_Face& ground, bool behind) {
  const SurfaceForm form = FormOf(ground);
  const gp_Pnt inside = InnerPoint(ground);
  const gp_Vec out(OutwardNormal(ground, inside));
  const gp_Lin axis(form.frame.Axis());
  const bool isFlat = form.kind == SurfaceKind::Plane;
  const bool isOuter = axis.Distance(inside.Translated(out * form.radius / 2)) > form.radius;
  if (!isFlat && (form.kind != SurfaceKind::Cylinder || isOuter != behind)) return false;
  const auto heightOf = [&](const gp_Pnt& point) {
    return isFlat ? gp_Vec(inside, point) * out * (behind ? 1 : -1) : axis.Distance(point) - form.radius;
  };
  const auto isBeside = [&](const TopoDS_Edge& edge) {
    return std::ranges::all_of(std::array{0., 0.5, 1.},
                               [&](double share) { return heightOf(PointAt(edge, share)) < LengthTolerance; });
  };
  return std::ranges::all_of(faces,
                             [&](const TopoDS_Face& face) { return std::ranges::all_of(EachEdge(face), isBeside); });
}

// A pocket into which others open, or a boss against which ribs stand.
class CrossedForm {
 public:
  CrossedForm(const Gap& gap, bool isPocket) : _Gap(gap) {
    if (!TurnsAll(isPocket ? EdgeKind::Concave : EdgeKind::Convex)) return;
    const auto isBeside = [&](bool behind) {
      return [&, behind](const TopoDS_Face& side) { return AreBeside(gap.removed, side, behind); };
    };
    std::ranges::copy_if(gap.sides, std::back_inserter(grounds), isBeside(isPocket));
    if (grounds.empty()) return;
    std::ranges::copy_if(gap.sides, std::back_inserter(floors), isBeside(!isPocket));
    const std::vector<Meeting> meetings = Meetings();
    if (std::ranges::any_of(meetings, [&](const Meeting& each) { return RunsPast(each, meetings); })) return;
    const auto [atGrounds, lower] = LengthsOfMouth();
    if (lower > atGrounds) return;
    isStepped = lower > 0;
    for (const Meeting& each : meetings)
      if (!HasSurfaceOf(walls, each.wall)) walls.push_back(each.wall);
  }

  // On which it stands, what it shares with others as its floor, and where those end at it. No walls where it only
  // interrupts what runs along its grounds, such as a rounded edge.
  std::vector<TopoDS_Face> grounds, floors, walls;
  bool isStepped = false;  // others that look as a ground does lie at another height, as the floor of a slot

 private:
  struct Meeting {
    TopoDS_Face wall;
    int other;
  };
  const TopoDS_Face& FaceOf(int face) const { return _Gap.graph.Face(face); }

  // Whether the removed faces meet like this, apart from those that run on.
  bool TurnsAll(EdgeKind wanted) const {
    std::set<EdgeKind> kinds;
    for (const TopoDS_Face& face : _Gap.removed)
      for (const auto [link, other] : _Gap.graph.Around(_Gap.graph.FindFace(face)))
        if (other >= 0 && HasCell(_Gap.removed, FaceOf(other))) kinds.insert(KindOfEdge(_Gap.graph, link));
    kinds.erase(EdgeKind::Smooth);
    return kinds == std::set{wanted};
  }

  std::vector<Meeting> Meetings() const {
    std::vector<Meeting> meetings;
    for (const TopoDS_Face& face : _Gap.removed)
      for (const int other : _Gap.graph.NeighboursOf(_Gap.graph.FindFace(face)))
        if (other >= 0 && !HasCell(_Gap.removed, FaceOf(other)) && !HasSurfaceOf(grounds, FaceOf(other)) &&
            !HasSurfaceOf(floors, FaceOf(other)))
          meetings.push_back({face, other});
    return meetings;
  }

  // Of its border, what lies at the grounds and what at others that look as these do. Where it is cut into a rib as
  // well as the plate below, the top of the rib is no ground of the whole.
  std::pair<double, double> LengthsOfMouth() const {
    double atGrounds = 0, lower = 0;
    for (const TopoDS_Face& face : _Gap.removed)
      for (const auto [link, other] : _Gap.graph.Around(_Gap.graph.FindFace(face))) {
        if (other < 0 || HasCell(_Gap.removed, FaceOf(other))) continue;
        const auto looksAlike = [&](const TopoDS_Face& ground) {
          return IsFlat(ground) && IsFlat(FaceOf(other)) &&
                 PlaneNear(ground).Axis().Direction().IsEqual(PlaneNear(FaceOf(other)).Axis().Direction(), SmoothAngle);
        };
        if (std::ranges::any_of(grounds, looksAlike))
          (HasSurfaceOf(grounds, FaceOf(other)) ? atGrounds : lower) += MeasureLength(_Gap.graph.Edge(link)).amount;
      }
    return {atGrounds, lower};
  }

  // Whether something goes on behind another wall, or runs along the grounds as a round or bevel does.
  bool RunsPast(const Meeting& here, const std::vector<Meeting>& meetings) const {
    const auto goesOn = [&](const Meeting& there) {
      return here.other != there.other && OnSameSurface(FaceOf(here.other), FaceOf(there.other)) &&
             !OnSameSurface(here.wall, there.wall);
    };
    if (std::ranges::any_of(meetings, goesOn)) return true;
    std::vector<gp_Dir> broken;
    for (const auto [link, ground] : _Gap.graph.Around(here.other)) {
      if (ground < 0 || !HasSurfaceOf(grounds, FaceOf(ground))) continue;
      if (KindOfEdge(_Gap.graph, link) == EdgeKind::Smooth) return true;
      broken.push_back(OutwardNormal(FaceOf(ground), InnerPoint(FaceOf(ground))));
    }
    const gp_Dir own = OutwardNormal(FaceOf(here.other), InnerPoint(FaceOf(here.other)));
    const auto liesBetween = [&](const gp_Dir& one, const gp_Dir& two) {
      return !one.IsParallel(two, SmoothAngle) && own.Angle(one) + own.Angle(two) < one.Angle(two) + SmoothAngle;
    };
    return std::ranges::any_of(broken, [&](const gp_Dir& one) {
      return std::ranges::any_of(broken, [&](const gp_Dir& two) { return liesBetween(one, two); });
    });
  }

  const Gap& _Gap;
};

// Whether what came up in place of removed walls goes round a corner. Then no opening was closed: the form lay half
// within something that stands out, and took its height.
bool HasCornersOfOwn(const FacesOfTwo& exchanged, const std::vector<TopoDS_Face>& walls) {
  std::vector<std::pair<TopoDS_Face, TopTools_IndexedMapOfShape>> ends;
  for (const TopoDS_Face& face : exchanged.come) {
    const auto closes = [&](const TopoDS_Face& wall) { return OnSameSurface(face, wall) && !Continues(face, wall); };
    if (std::ranges::any_of(walls, closes)) ends.push_back({face, CellsIn(face, TopAbs_EDGE)});
  }
  return std::ranges::any_of(ends, [&](const auto& one) {
    return std::ranges::any_of(ends, [&](const auto& two) {
      return !OnSameSurface(one.first, two.first) &&
             std::ranges::any_of(EachEdge(one.first), [&](const auto& edge) { return two.second.Contains(edge); });
    });
  });
}

}  // namespace

std::optional<KernelResult> CloseAtOwnWalls(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                            bool neighboursClose) {
  return OrNone([&]() -> std::optional<KernelResult> {
    const Gap gap(solid, faces);
    if (!gap.IsSimple()) return {};
    const Sheets sheets(gap.graph, BoxOfAll(gap.removed));
    for (const bool fills : {true, false}) {
      const CrossedForm form(gap, fills);
      if (form.walls.empty()) continue;
      if (neighboursClose && form.isStepped && !std::ranges::all_of(form.walls, IsFlat)) continue;
      std::vector<TopoDS_Face> borders = form.walls;
      for (const auto& each : {form.grounds, form.floors}) borders.insert(borders.end(), each.begin(), each.end());
      const std::vector<TopoDS_Shape> cells = Cells(gap.removed, AllThrough(borders, sheets)).Beside(fills);
      if (cells.empty()) continue;
      const KernelResult closed = Exchanged(solid, cells, fills);
      const SolidChange change(solid, closed.shape);
      if (GainsAll(change, gap.removed.front(), VolumeOf(cells) * (fills ? 1 : -1)) &&
          !(form.isStepped && HasCornersOfOwn(change.exchanged, form.walls)))
        return closed;
    }
    return {};
  });
}

std::optional<KernelResult> CloseByCells(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  return OrNone([&]() -> std::optional<KernelResult> {
    const Gap gap(solid, faces);
    if (!gap.IsSimple()) return {};
    const Cells cells(gap.removed, AllThrough(gap.sides, Sheets(gap.graph, BoxOfAll(gap.removed))));
    const std::vector<TopoDS_Shape> filled = cells.Beside(true), taken = cells.Beside(false);
    if (filled.empty() && taken.empty()) return {};
    const bool fills = taken.empty() || (!filled.empty() && VolumeOf(filled) < VolumeOf(taken));
    const KernelResult closed = Exchanged(solid, fills ? filled : taken, fills);
    const double gain = fills ? VolumeOf(filled) : -VolumeOf(taken);
    return IsRight(SolidChange(solid, closed.shape), gap.removed, gain) ? std::optional(closed) : std::nullopt;
  });
}

std::optional<KernelResult> CloseUpToOthers(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  return OrNone([&]() -> std::optional<KernelResult> {
    const Gap gap(solid, faces);
    std::vector<bool> ways;
    for (const bool fills : {false, true})
      if (gap.IsSimple() && gap.MayRunOn(fills)) ways.push_back(fills);
    if (ways.empty()) return {};
    Bnd_Box own = BoxOf(solid), room = own;
    own.Enlarge(LengthTolerance);
    room.Enlarge(std::sqrt(room.SquareExtent()));
    Bnd_Box reach = BoxOfAll(gap.removed);
    reach.Enlarge(std::sqrt(room.SquareExtent()));
    std::vector<TopoDS_Face> through = AllThrough(gap.sides, Sheets(gap.graph, reach));
    const TopoDS_Shape walls = BRepPrimAPI_MakeBox(room.CornerMin(), room.CornerMax()).Solid();
    for (const TopoDS_Face& wall : EachFace(walls)) through.push_back(wall);
    const Cells cells(gap.removed, through);
    const auto isOutside = [&](const TopoDS_Shape& piece) {
      const Bnd_Box box = BoxOf(piece);
      return own.IsOut(box.CornerMin()) || own.IsOut(box.CornerMax());
    };
    for (const bool fills : ways) {
      const std::vector<TopoDS_Shape> beside = cells.Beside(fills);
      if (std::ranges::none_of(beside, isOutside)) continue;  // the sides meet, though maybe beyond others
      const BooleanKind kind = fills ? BooleanKind::Difference : BooleanKind::Intersection;
      const TopoDS_Shape piece = PieceAt(Boolean(kind, Join(beside).shape, solid).shape, gap.removed.front());
      if (piece.IsNull() || isOutside(piece)) continue;
      const KernelResult closed = Exchanged(solid, {piece}, fills);
      const SolidChange change(solid, closed.shape);
      const double gain = VolumeOf({piece}) * (fills ? 1 : -1);
      if (KeepsAll(change.exchanged, gap.sides) && IsRight(change, gap.removed, gain)) return closed;
    }
    return {};
  });
}

std::optional<KernelResult> FillUpToSides(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& round,
                                          const std::vector<TopoDS_Face>& sides, const Bnd_Box& room) {
  return OrNone([&]() -> std::optional<KernelResult> {
    Gap gap(solid, round);
    for (const TopoDS_Face& side : sides)
      if (!HasSurfaceOf(gap.sides, side)) gap.sides.push_back(side);
    if (!gap.IsSimple()) return {};
    const std::vector<TopoDS_Shape> filled =
        Cells(gap.removed, AllThrough(gap.sides, Sheets(gap.graph, room))).Beside(true);
    return filled.empty() ? std::nullopt : std::optional(Exchanged(solid, filled, true));
  });
}

}  // namespace kernel
