/*
 * Cuts solids into cells by many surfaces and remembers which face, edge and cell each part comes
 * from, then answers how these cells can be joined, parted and walled off. The constructors fill a
 * `CutPieces` with solids and origins, and `Cut` lets it do the cutting and builds the net of
 * cells and faces from what comes out. A cut that fails or loses volume leaves the pieces as they
 * were, and is tried again with fewer tools. The queries afterwards work on cell numbers of that
 * net; several need the cells of a volume in ascending order, because they search them by halves.
 */
#include "SweepCells.h"

#include <BRepTools_History.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>
#include <map>
#include <numeric>
#include <optional>
#include <set>

#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "VolumeOutline.h"
#include "WorkTask.h"

inline namespace kernel {

static double SumOf(const std::vector<double>& sizes) {
  return std::accumulate(sizes.begin(), sizes.end(), 0.);
}

namespace {

// Solids that were cut by faces, all at once, and what its history calls them.
struct DoneCut {
  // The very shapes that the history knows. A cut that is used again was made from other tool
  // shapes, so whoever asks the history has to start from these.
  std::vector<TopoDS_Shape> solids, tools;
  TopoDS_Shape shape;
  Handle(BRepTools_History) history;
  // What the cut cost, which is charged again when it is reused.
  double work = 0;
};

// Each tool is made anew, so its borders tell which one it is.
WorkTask TaskOf(const std::vector<TopoDS_Shape>& solids, const std::vector<TopoDS_Shape>& tools, double gap) {
  WorkTask task("SweepCells");
  task << gap << solids.size() << tools.size();
  for (const TopoDS_Shape& solid : solids)
    for (const TopoDS_Face& face : FacesIn(solid)) task << face;
  for (const TopoDS_Shape& tool : tools)
    for (TopExp_Explorer it(tool, TopAbs_EDGE); it.More(); it.Next()) {
      // The middle point tells an arc from a straight edge between the same ends.
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      for (const gp_Pnt& point :
           {BRep_Tool::Pnt(TopExp::FirstVertex(edge)), MiddlePoint(edge), BRep_Tool::Pnt(TopExp::LastVertex(edge))})
        task << point.X() << point.Y() << point.Z();
    }
  return task;
}

template <class Splitter>
std::shared_ptr<DoneCut> CutBy(const std::vector<TopoDS_Shape>& solids, const std::vector<TopoDS_Shape>& tools,
                               double gap) {
  const double before = EditEffort::Worked();
  Splitter cut;
  cut.SetArguments(ListOf({CompoundOf(solids)})), cut.SetTools(ListOf(tools));
  // The solids also belong to earlier states and to kept cuts, so the kernel must not alter them.
  cut.SetNonDestructive(true);
  cut.SetFuzzyValue(gap);
  BuildInTime(cut);
  if (cut.HasErrors()) throw KernelFailure("the solid cannot be cut so often", solids);
  // Null tells `CutOnce` that this splitter could not part everything, so that it goes on with
  // `FineSplitter`.
  if constexpr (std::is_same_v<Splitter, WallSplitter>)
    if (!cut.DoAllPart()) return nullptr;
  return std::make_shared<DoneCut>(DoneCut{solids, tools, cut.Shape(), cut.History(), EditEffort::Worked() - before});
}

// A longer plan begins like a shorter one, and asks for the same cuts. These are made once, but count each time: a plan
// goes as far as if it was the first.
std::shared_ptr<const DoneCut> CutOnce(const std::vector<TopoDS_Shape>& solids, const std::vector<TopoDS_Shape>& tools,
                                       bool areWalls, double gap) {
  constexpr size_t Most = 200;  // they share most of their faces
  const WorkTask task = TaskOf(solids, tools, gap);
  if (const auto known = std::static_pointer_cast<const DoneCut>(task.Kept())) {
    EditEffort::Spend(known->work);
    return known;
  }
  std::shared_ptr<DoneCut> done = areWalls ? CutBy<WallSplitter>(solids, tools, gap) : nullptr;
  if (!done) done = CutBy<FineSplitter>(solids, tools, gap);
  task.Keep(done, Most);
  return done;
}

}  // namespace

static bool IsWholePlane(const CutSurface& surface) {
  return surface.kind == SurfaceKind::Plane && surface.part.IsNull();
}

// Solids that are cut by more and more faces, and where all that they have comes from.
struct CutPieces {
  struct Face {
    TopoDS_Shape shape;
    VolumeNet::Origin origin{};
    bool isNew = false;         // some tool lies there
    bool isWholePlane = false;  // that tool parts whatever it cuts
    bool isWall = false;        // it ends on faces of the solids
  };
  struct Edge {
    TopoDS_Shape shape;
    // Counts from 1, so that a number above 0 marks an edge that comes from a given one.
    int whole;
    // Until it is cut: a piece of it keeps `whole` but loses this.
    bool isGiven;
  };
  std::vector<TopoDS_Shape> solids;
  // Runs in step with `solids`, as does `cells`, where -1 stands for a solid whose origin the
  // history does not tell.
  std::vector<double> sizes;
  std::vector<int> cells{};  // that they are parts of
  double gap = 0;            // what is nearer to each other is one
  std::vector<Face> faces{};
  std::vector<Edge> edges{};

  // Where one plane goes through the axis of a hole and another one cuts that aslant, their line ends on the ellipse of
  // the latter at its apex. There the kernel misses it, and leaves the whole solid uncut. So the hole is halved first.
  void CutBy(const std::vector<Face>& tools) {
    std::vector<Face> first, then;
    const std::vector<bool> doHalve = FindHalving(tools);
    // The order within both groups stays that of the tools. A later retry of planes that did not
    // cut is kept just when it yields more solids; otherwise the copy from before it comes back.
    for (size_t i = 0; i < tools.size(); ++i) (doHalve[i] ? first : then).push_back(tools[i]);
    CutByAll(first), CutByAll(then);
    // Elsewhere the edges that the first attempt left are what the kernel needs for the next one.
    if (const std::vector<Face> vain = FindVain(tools); !vain.empty())
      if (const CutPieces before = *this; !TryToCutBy(vain) || solids.size() == before.solids.size()) *this = before;
  }

 private:
  // Whole planes that still have corners of a solid on both sides.
  std::vector<Face> FindVain(const std::vector<Face>& tools) const {
    // Corners on the plane or very near it tell nothing about whether it has cut, so they count
    // for neither side.
    constexpr double Clear = 5 * ShortestEdge;
    std::vector<std::vector<gp_Pnt>> corners;
    for (const TopoDS_Shape& solid : solids) {
      corners.emplace_back();
      for (const TopoDS_Shape& corner : CellListOf(solid, TopAbs_VERTEX))
        corners.back().push_back(BRep_Tool::Pnt(TopoDS::Vertex(corner)));
    }
    std::vector<Face> vain;
    for (const Face& tool : tools) {
      // A tool with borders may end inside a solid and rightly leave corners on both sides.
      if (!tool.isWholePlane) continue;
      const gp_Ax3 frame = FormOf(TopoDS::Face(tool.shape)).frame;
      const auto isOn = [&](const std::vector<gp_Pnt>& some, double side) {
        return std::ranges::any_of(some, [&](const gp_Pnt& corner) {
          return side * gp_Vec(frame.Location(), corner).Dot(gp_Vec(frame.Direction())) > Clear;
        });
      };
      // Both sides must have corners of the same solid: two solids on either side of the plane are
      // what a successful cut leaves.
      if (std::ranges::any_of(corners, [&](const auto& some) { return isOn(some, 1) && isOn(some, -1); }))
        vain.push_back(tool);
    }
    return vain;
  }

  std::vector<gp_Lin> FindAxes() const {
    std::vector<gp_Lin> axes;
    for (const Face& face : faces) {
      const SurfaceForm form = FormOf(TopoDS::Face(face.shape));
      // Coaxial cylinders give one axis. `IsParallel` takes opposite directions as parallel too,
      // so it does not matter which way their frames point.
      const auto isSame = [&](const gp_Lin& known) {
        return known.Direction().IsParallel(form.frame.Direction(), SmoothAngle) &&
               known.Distance(form.frame.Location()) < LengthTolerance;
      };
      if (form.kind == SurfaceKind::Cylinder && std::ranges::none_of(axes, isSame))
        axes.emplace_back(form.frame.Axis());
    }
    return axes;
  }
  std::vector<bool> FindHalving(const std::vector<Face>& tools) const {
    std::vector<std::optional<gp_Pln>> planes;
    // Tools that are no whole planes keep an empty place, so that the answer has the same indices
    // as `tools`.
    for (const Face& tool : tools)
      planes.push_back(tool.isWholePlane ? std::optional(gp_Pln(FormOf(TopoDS::Face(tool.shape)).frame))
                                         : std::nullopt);
    // The other plane must be aslant to the axis, and the halving one must hold the long or the
    // short axis of the ellipse. For a hole along Z and a plane with normal (1, 0, 1), y = 0
    // passes the first test and x = 0 the second, while a plane with normal (1, 1, 0) passes
    // neither.
    const auto meetAtApex = [](const gp_Dir& halving, const std::optional<gp_Pln>& other, const gp_Dir& axis) {
      if (!other) return false;
      const gp_Dir& normal = other->Axis().Direction();
      return !normal.IsParallel(axis, SmoothAngle) && !normal.IsNormal(axis, SmoothAngle) &&
             (halving.IsNormal(normal, SmoothAngle) || halving.IsNormal(axis.Crossed(normal), SmoothAngle));
    };
    const std::vector<gp_Lin> axes = FindAxes();
    std::vector<bool> doHalve;
    for (const std::optional<gp_Pln>& plane : planes)
      doHalve.push_back(plane && std::ranges::any_of(axes, [&](const gp_Lin& axis) {
                          const gp_Dir &normal = plane->Axis().Direction(), &along = axis.Direction();
                          // Together these two tests say that the plane holds the whole axis: it
                          // goes through one point of it and runs along it.
                          return plane->Distance(axis.Location()) < LengthTolerance &&
                                 normal.IsNormal(along, SmoothAngle) &&
                                 std::ranges::any_of(planes, [&](const std::optional<gp_Pln>& other) {
                                   return meetAtApex(normal, other, along);
                                 });
                        }));
    return doHalve;
  }

  // By all at once, unless the kernel loses something then: by as many as it can bear, one after the other. A face that
  // is too much alone cuts nothing.
  void CutByAll(const std::vector<Face>& tools) {
    // A single tool that fails is given up without a word, and the solids stay as they are.
    if (tools.empty() || TryToCutBy(tools) || tools.size() == 1) return;
    // With a gap there is no search for the tools that can be borne: the first failure of several
    // ends the whole cut.
    if (gap > 0) throw KernelFailure("the solid cannot be cut so often", solids);
    // If the third of four tools fails, all four fail together, the first two then cut at once,
    // the last two fail as a pair, the third is given up and the fourth cuts alone. The second
    // half works on what the first has left.
    const auto middle = tools.begin() + static_cast<std::ptrdiff_t>(tools.size() / 2);
    CutByAll({tools.begin(), middle}), CutByAll({middle, tools.end()});
  }

  // Which ones the tools might touch.
  std::vector<bool> FindReached(const std::vector<Face>& tools) const {
    // The boxes are widened a little, so that a tool that barely touches a solid counts as
    // reaching it.
    std::vector<Bnd_Box> boxes;
    for (const Face& tool : tools) boxes.push_back(BoxOf(tool.shape)), boxes.back().Enlarge(ShortestEdge);
    std::vector<bool> isReached;
    for (const TopoDS_Shape& solid : solids)
      isReached.push_back(
          std::ranges::any_of(boxes, [box = KnownBoxOf(solid)](const Bnd_Box& tool) { return !tool.IsOut(box); }));
    return isReached;
  }
  // Whether solids that were left out lost nothing that they share with the others.
  static bool StaysWhole(BRepTools_History& cut, const std::vector<TopoDS_Shape>& leftOut) {
    // A solid that was left out can share a face with one that was cut. If that face, its edges or
    // its corners were changed, the two would no longer fit together, and the cut has to be made
    // with all solids.
    for (const TopoDS_Shape& solid : leftOut)
      for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
        for (TopExp_Explorer part(solid, kind); part.More(); part.Next())
          if (!cut.Modified(part.Current()).IsEmpty() || cut.IsRemoved(part.Current())) return false;
    return true;
  }

  bool TryToCutBy(const std::vector<Face>& tools) {
    std::vector<bool> isReached;
    try {
      isReached = FindReached(tools);
    } catch (const Standard_Failure& failure) {
      return Heed(failure), false;
    }
    // Cutting just the solids in reach is tried first, when these are some but not all. If it
    // fails, nothing has changed yet, and the same tools are tried on all of them.
    const auto nbReached = std::ranges::count(isReached, true);
    return (nbReached > 0 && nbReached < std::ssize(solids) && TryToCutBy(tools, isReached)) ||
           TryToCutBy(tools, std::vector<bool>(solids.size(), true));
  }
  bool TryToCutBy(const std::vector<Face>& tools, const std::vector<bool>& isReached) {
    constexpr double Tolerable = 1e-4;  // new edges follow free-form walls to a few digits only
    std::vector<TopoDS_Shape> reached, leftOut;
    for (size_t i = 0; i < solids.size(); ++i) (isReached[i] ? reached : leftOut).push_back(solids[i]);
    std::vector<TopoDS_Shape> faceOf;
    for (const Face& tool : tools) faceOf.push_back(tool.shape);
    std::shared_ptr<const DoneCut> cut;
    try {
      // The splitter for walls is asked for just when each of the tools is one.
      cut = CutOnce(reached, faceOf, std::ranges::all_of(tools, &Face::isWall), gap);
    } catch (const KernelFailure&) {
      // Once the effort is spent, a plain failure would make `CutByAll` halve the tools and go on,
      // so this one has to get through to the caller.
      if (EditEffort::IsSpent()) throw;
      return false;
    }
    // The result is built aside and replaces this one at the very end, so that each early return
    // leaves the pieces untouched.
    CutPieces made{{}, {}, {}, gap};
    const auto ownOf = [&](const TopoDS_Shape& solid) {  // one that was not cut is the one that was given this time
      // The kept cut lists its solids in the order of `reached`, since its key was made in that
      // order. So the place in one list is the place in the other.
      const auto same = std::ranges::find_if(cut->solids, [&](const auto& given) { return given.IsSame(solid); });
      return same == cut->solids.end() ? solid : reached[same - cut->solids.begin()];
    };
    for (TopExp_Explorer solid(cut->shape, TopAbs_SOLID); solid.More(); solid.Next()) {
      made.solids.push_back(ownOf(solid.Current()));
      made.sizes.push_back(MeasureVolume(solid.Current()).amount);
    }
    if (!StaysWhole(*cut->history, leftOut)) return false;
    for (size_t i = 0; i < solids.size(); ++i)
      if (!isReached[i]) made.solids.push_back(solids[i]), made.sizes.push_back(sizes[i]);
    // The pieces must add up to what was there. For a volume of 1000 the sum may be off by 0.1;
    // more means that the kernel lost or doubled a piece.
    const double size = SumOf(sizes);
    if (std::abs(SumOf(made.sizes) - size) > Tolerable * size) return false;
    const auto imagesOf = [&](const TopoDS_Shape& shape) {
      // The history names no image for a shape that stayed as it was, so it stands for itself
      // then. A removed one gets an entry as well, which does no harm, as no piece asks for it.
      TopTools_ListOfShape images = cut->history->Modified(shape);
      if (images.IsEmpty()) images.Append(shape);
      return images;
    };
    TopTools_DataMapOfShapeInteger cellOf, numbers;  // by solid and by face
    // `next` runs through the solids that were cut, as the history knows no others. If the first
    // and third of three were reached, these are `cut->solids[0]` and `cut->solids[1]`.
    for (size_t i = 0, next = 0; i < solids.size(); ++i)
      for (const TopoDS_Shape& image : imagesOf(isReached[i] ? cut->solids[next++] : solids[i]))
        cellOf.Bind(ownOf(image), cells[i]);
    for (const TopoDS_Shape& solid : made.solids) made.cells.push_back(cellOf.IsBound(solid) ? cellOf.Find(solid) : -1);
    std::vector<Face> walls = tools;
    // From here on the tools are those that the history knows. Their places are the same, so each
    // keeps its origin.
    for (size_t i = 0; i < walls.size(); ++i) walls[i].shape = cut->tools[i];
    // Known faces come before the tools. Where a tool lies on a known face, that face keeps its
    // origin and is just marked as new.
    for (const std::vector<Face>& before : {faces, walls})
      for (const auto& [shape, origin, isNew, isWholePlane, isWall] : before)
        for (const TopoDS_Shape& image : imagesOf(shape))
          if (!numbers.IsBound(image))
            numbers.Bind(image, static_cast<int>(made.faces.size())), made.faces.push_back({image, origin, isNew});
          else if (isNew)
            made.faces[numbers.Find(image)].isNew = true;
    // A face without an origin means that the history has lost track, and a net could not be built
    // from it. So this counts as a failed cut.
    for (const TopoDS_Shape& solid : made.solids)
      for (const TopoDS_Face& face : FacesIn(solid))
        if (!numbers.IsBound(face)) return false;
    // An edge that was cut passes its number on to its pieces, but these are no longer the given
    // edge.
    for (const auto& [shape, whole, isGiven] : edges)
      for (const TopoDS_Shape& image : imagesOf(shape))
        made.edges.push_back({image, whole, isGiven && image.IsSame(shape)});
    *this = std::move(made);
    return true;
  }
};

CutSolid CutApart(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces) {
  CutPieces pieces{{solid}, {MeasureVolume(solid).amount}, {0}};
  for (const TopoDS_Face& face : FacesIn(solid)) pieces.faces.push_back({face});
  std::vector<CutPieces::Face> tools;
  for (const CutSurface& surface : surfaces)
    for (const TopoDS_Face& face : FacesThrough(KnownBoxOf(solid), surface))
      tools.push_back({face, {}, true, IsWholePlane(surface), surface.isWall});
  pieces.CutBy(tools);
  CutSolid made{pieces.solids, {}};
  TopTools_MapOfShape known;
  // The set takes a face regardless of its orientation. One that comes a second time lies between
  // two pieces, which makes it a wall.
  for (const TopoDS_Shape& piece : made.pieces)
    for (const TopoDS_Face& face : FacesIn(piece))
      if (!known.Add(face)) made.walls.push_back(face);
  return made;
}

SweepCells::SweepCells(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces,
                       const SweepNeighbours& neighbours, double gap) {
  CutPieces given{{solid}, {MeasureVolume(solid).amount}, {0}, gap};
  for (const TopoDS_Face& face : FacesIn(solid)) {
    // `neighbours` is either empty or has an entry for each face of the solid, in the order of
    // `FacesIn`.
    const auto [number, roles] = neighbours.empty() ? SweepNeighbour() : neighbours[_SurfaceOf.size()];
    // The number of a face is its place in `_SurfaceOf`, so it has to be read before the lists
    // grow. Neighbours count down from `Outside`: 0 becomes `Outside - 1`, and 3 becomes `Outside
    // - 4`.
    given.faces.push_back({face, {static_cast<int>(_SurfaceOf.size()), VolumeNet::Outside - 1 - number, roles}});
    // -1 says that the face belongs to the solid and to none of the cutting surfaces.
    _SurfaceOf.push_back(-1), _IsSliver.push_back(IsSliver(face));
  }
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(solid, TopAbs_EDGE, edges);
  for (int i = 1; i <= edges.Extent(); ++i) given.edges.push_back({edges(i), i, true});
  Cut(std::move(given), surfaces);
}

SweepCells::SweepCells(const SweepCells& before, const std::vector<CutSurface>& surfaces, double gap)
    : _SurfaceOf(before._SurfaceOf), _IsSliver(before._IsSliver), _IsRound(before._IsRound), _Given(before._Given) {
  const VolumeNet& net = before.Net();
  CutPieces given{before._Shapes, before._Sizes, std::vector<int>(before._Shapes.size()), gap};
  // Each cell starts as its own origin, so that afterwards `_CellBefore` gives the number it had
  // in `before`.
  std::iota(given.cells.begin(), given.cells.end(), 0);
  // Walls of earlier cuts are handed on without being marked as new. So `_IsNew` tells the walls
  // of the latest cut from these.
  for (size_t i = 0; i < net.faces.size(); ++i)
    given.faces.push_back({net.faceShapes(static_cast<int>(i) + 1), net.faces[i].origin});
  // Edges that came from cutting have no given edge behind them and are left without a number.
  for (size_t i = 0; i < net.edges.size(); ++i)
    if (net.edges[i].whole > 0)
      given.edges.push_back({net.edgeShapes(static_cast<int>(i) + 1), net.edges[i].whole, net.edges[i].isGiven});
  Cut(std::move(given), surfaces);
}

SweepCells::SweepCells(const std::vector<TopoDS_Shape>& volumes) {
  CutPieces given{volumes, {}, std::vector<int>(volumes.size())};
  std::iota(given.cells.begin(), given.cells.end(), 0);
  TopTools_IndexedMapOfShape faces, edges;
  for (const TopoDS_Shape& volume : volumes) {
    _Given.Add(volume);
    given.sizes.push_back(MeasureVolume(volume).amount);
    TopExp::MapShapes(volume, TopAbs_FACE, faces), TopExp::MapShapes(volume, TopAbs_EDGE, edges);
  }
  std::map<const Geom_Surface*, int> wholes;  // pieces of a face keep its surface
  for (int i = 1; i <= faces.Extent(); ++i) {
    const TopoDS_Face& face = TopoDS::Face(faces(i));
    // Faces on one surface object get one number in common, and just the first of them adds to the
    // lists.
    const auto [known, isNew] = wholes.emplace(BRep_Tool::Surface(face).get(), static_cast<int>(_SurfaceOf.size()));
    given.faces.push_back({face, {known->second}});
    if (isNew) _SurfaceOf.push_back(-1), _IsSliver.push_back(IsSliver(face));
  }
  for (int i = 1; i <= edges.Extent(); ++i) given.edges.push_back({edges(i), i, true});
  // Without surfaces nothing is cut; this builds the net over the volumes as they are.
  Cut(std::move(given), {});
}

void SweepCells::Cut(CutPieces pieces, const std::vector<CutSurface>& surfaces) {
  const Bnd_Box box = pieces.solids.size() == 1 ? KnownBoxOf(pieces.solids[0]) : BoxOf(CompoundOf(pieces.solids));
  // Surfaces are numbered on from those of earlier cuts, whose numbers in `_SurfaceOf` stay valid
  // that way.
  const size_t nbBefore = _IsRound.size();
  for (const CutSurface& surface : surfaces) _IsRound.push_back(surface.kind == SurfaceKind::Cylinder);
  std::vector<CutPieces::Face> tools;
  for (size_t i = 0; i < surfaces.size(); ++i) {
    const auto isSame = [&](const CutSurface& other) {
      return !other.part.IsNull() && SameSurface(other, surfaces[i]);
    };
    size_t first = i;
    // Parts of one surface take the number of the first of them, so that they count as one wall
    // later. With 3 surfaces from before, and the third new one on the same surface as the first,
    // both get number 3 instead of 3 and 5.
    if (!surfaces[i].part.IsNull()) first = std::find_if(surfaces.begin(), surfaces.end(), isSame) - surfaces.begin();
    for (const TopoDS_Face& face : FacesThrough(box, surfaces[i])) {
      tools.push_back(
          {face, {static_cast<int>(_SurfaceOf.size())}, true, IsWholePlane(surfaces[i]), surfaces[i].isWall});
      _SurfaceOf.push_back(static_cast<int>(nbBefore + std::min(first, i))), _IsSliver.push_back(false);
    }
  }
  pieces.CutBy(tools);
  _Shapes = pieces.solids, _Sizes = pieces.sizes, _CellBefore = pieces.cells;
  TopTools_DataMapOfShapeInteger numbers;
  for (int i = 0; i < static_cast<int>(pieces.faces.size()); ++i) numbers.Bind(pieces.faces[i].shape, i);
  _Net = std::make_unique<VolumeNet>(_Shapes,
                                     [&](const TopoDS_Face& face) { return pieces.faces[numbers.Find(face)].origin; });
  for (int i = 1; i <= _Net->faceShapes.Extent(); ++i)
    _IsNew.push_back(pieces.faces[numbers.Find(_Net->faceShapes(i))].isNew);
  // An edge that is in no cell any more has index 0 in the net and is passed over.
  for (const auto& [shape, whole, isGiven] : pieces.edges)
    if (const int edge = _Net->edgeShapes.FindIndex(shape); edge > 0)
      _Net->edges[edge - 1].whole = whole, _Net->edges[edge - 1].isGiven = isGiven;
}

std::vector<int> SweepCells::FindVolumes(const std::vector<int>& volumeBefore) const {
  // A cell of unknown origin belongs to no volume before, and so it is joined with nothing.
  const auto volumeOf = [&](int cell) { return _CellBefore[cell] < 0 ? -1 : volumeBefore[_CellBefore[cell]]; };
  Clusters joined(_Shapes.size());
  // Cells grow together again where they were one volume before and no new wall lies between them.
  // So a volume falls apart just where the latest surfaces part it, and walls from earlier cuts
  // inside it do not count.
  for (size_t face = 0; face < _Net->faces.size(); ++face)
    if (const auto& [first, second] = _Net->faces[face].cells;
        second >= 0 && !_IsNew[face] && volumeOf(first) >= 0 && volumeOf(first) == volumeOf(second))
      joined.Join(first, second);
  std::vector<int> volumes;
  for (int cell = 0; cell < Count(); ++cell) volumes.push_back(joined.Of(cell));
  return volumes;
}

SweepCells::Joined SweepCells::Join(const Cells& cells, const std::function<int(int)>& behind) const {
  std::vector<TopoDS_Face> skin;
  std::map<int, std::vector<int>> facesAt;  // by edge
  for (const int cell : cells)
    for (const TopoDS_Face& face : FacesIn(_Shapes[cell])) {
      // A face with another cell of the group behind it is inside and left out. `cells` must be
      // sorted for this search.
      const int number = _Net->faceShapes.FindIndex(face) - 1, other = _Net->Across(number, cell);
      if (other >= 0 && std::binary_search(cells.begin(), cells.end(), other)) continue;
      skin.push_back(face);
      for (const int edge : _Net->faces[number].edges) facesAt[edge].push_back(number);
    }
  TopoDS_Solid solid;
  BRep_Builder().MakeSolid(solid);
  BRep_Builder().Add(solid, ShellOf(skin));
  std::vector<TopoDS_Shape> seams;
  // A seam is an edge where exactly two faces of the skin meet that were one face and have the
  // same behind them. Merging faces with different neighbours would lose where one ends and the
  // other begins.
  for (const auto& [edge, around] : facesAt)
    if (around.size() == 2 && _Net->faces[around[0]].origin.whole == _Net->faces[around[1]].origin.whole &&
        behind(around[0]) == behind(around[1]) &&
        IsFlat(TopoDS::Face(_Net->faceShapes(around[0] + 1))))  // round ones would close
      seams.push_back(_Net->edgeShapes(edge + 1));
  constexpr size_t Many = 20;  // which can take the kernel too long
  KernelResult joined{solid};
  if (!seams.empty() && seams.size() <= Many) joined = Simplify(solid, SameSurfaceGap, seams);
  // Faces that were merged have one image, which gets the number of one of them. That will do, as
  // they agree in origin and in what is behind them. Asking for a face that is not on the joined
  // solid raises an exception.
  TopTools_DataMapOfShapeInteger numbers;
  for (const TopoDS_Face& face : skin)
    for (const TopoDS_Face& image : ImagesOf(std::vector{face}, *joined.history))
      numbers.Bind(image, _Net->faceShapes.FindIndex(face) - 1);
  return {joined.shape, [numbers](const TopoDS_Shape& face) { return numbers.Find(face); }};
}

int SweepCells::SurfaceOf(int face) const {
  return _SurfaceOf[_Net->faces[face].origin.whole];
}

double SweepCells::SizeOf(const Cells& volume) const {
  return std::accumulate(volume.begin(), volume.end(), 0., [&](double sum, int cell) { return sum + _Sizes[cell]; });
}
double SweepCells::SizeOfAll() const {
  return SumOf(_Sizes);
}

std::vector<SweepCells::Way> SweepCells::WaysToCut(const Cells& volume) const {
  // Both cells of an inner face would report it; as `other > cell` holds for one of them, it is
  // taken once.
  std::map<int, std::vector<int>> walls;  // by surface
  for (const int cell : volume)
    for (const int face : _Net->facesOf[cell])
      if (const int other = _Net->Across(face, cell);
          other > cell && std::binary_search(volume.begin(), volume.end(), other))
        walls[SurfaceOf(face)].push_back(face);
  // Walls that part the volume alike make one entry, and the surface with the lowest number
  // decides whether it is round.
  std::map<std::vector<Cells>, bool> isRound;  // by parts
  for (const auto& [surface, faces] : walls) {
    isRound.emplace(Part(volume, faces), _IsRound[surface]);
    const std::vector<std::vector<int>> sections = FindSections(faces);
    if (sections.size() > 1)
      for (const std::vector<int>& section : sections) isRound.emplace(Part(volume, section), _IsRound[surface]);
  }
  // Walls that leave the volume in one piece are no way to cut it. In a ring of four cells, the
  // wall between two of them does not part it, as the way round stays open.
  isRound.erase({volume});
  std::vector<Way> ways;
  for (const auto& [parts, alongCylinder] : isRound) ways.push_back({parts, alongCylinder});
  return ways;
}

std::vector<std::vector<int>> SweepCells::GroupsOfWalls(const std::vector<int>& volumeOf) const {
  std::map<int, std::vector<int>> ofSurface;
  std::map<std::pair<int, int>, std::vector<int>> ofPair;
  for (int face = 0; face < static_cast<int>(_Net->faces.size()); ++face) {
    const auto& [first, second] = _Net->faces[face].cells;
    if (second < 0 || volumeOf[first] == volumeOf[second]) continue;
    ofSurface[SurfaceOf(face)].push_back(face);
    ofPair[std::minmax(volumeOf[first], volumeOf[second])].push_back(face);
  }
  // The faces in a group are in ascending order, so the same walls found as a surface, as a
  // section or between a pair compare equal and are added once. Whole surfaces come first, then
  // their sections, then pairs.
  std::set<std::vector<int>> known;
  std::vector<std::vector<int>> groups;
  const auto add = [&](const std::vector<int>& walls) {
    if (known.insert(walls).second) groups.push_back(walls);
  };
  for (const auto& [surface, walls] : ofSurface) add(walls);
  for (const auto& [surface, walls] : ofSurface)
    for (const std::vector<int>& section : FindSections(walls)) add(section);
  for (const auto& [volumes, walls] : ofPair) add(walls);
  return groups;
}

std::vector<SweepCells::Cells> SweepCells::Part(const Cells& volume, const std::vector<int>& walls) const {
  const std::set<int> closed(walls.begin(), walls.end());
  std::vector<bool> isOpen(Count());
  for (const int cell : volume) isOpen[cell] = true;
  std::vector<Cells> parts;
  for (const int first : volume) {
    if (!isOpen[first]) continue;
    isOpen[first] = false;
    Cells& part = parts.emplace_back(1, first);
    // The part grows while it is walked, which is why this goes by index: an iterator would not
    // outlive `push_back`.
    for (size_t i = 0; i < part.size(); ++i)
      for (const int face : _Net->facesOf[part[i]]) {
        const int next = _Net->Across(face, part[i]);
        if (next < 0 || !isOpen[next] || closed.contains(face)) continue;
        isOpen[next] = false;
        part.push_back(next);
      }
    // Other methods search cells by halves and compare parts as keys, and both need this order. As
    // `volume` is sorted too, the parts come in the order of their least cells.
    std::sort(part.begin(), part.end());
  }
  return parts;
}

// Parts of a surface that hang together.
std::vector<std::vector<int>> SweepCells::FindSections(const std::vector<int>& faces) const {
  Clusters joined(faces.size());
  std::map<int, int> firstAt;  // by edge
  // The first face at an edge is remembered, and each later one is joined with it. Faces that
  // touch at a corner alone stay apart.
  for (int i = 0; i < static_cast<int>(faces.size()); ++i)
    for (const int edge : _Net->faces[faces[i]].edges) joined.Join(firstAt.emplace(edge, i).first->second, i);
  std::vector<int> numbers;
  std::vector<std::vector<int>> sections(joined.Number(numbers));
  for (size_t i = 0; i < faces.size(); ++i) sections[numbers[i]].push_back(faces[i]);
  return sections;
}

TopoDS_Shape SweepCells::SkinBetween(const std::vector<Cells>& volumes) const {
  // Cells that are in none of the volumes would count as the first one's, so `volumes` has to
  // cover them all.
  std::vector<int> ownerOf(Count());
  for (size_t i = 0; i < volumes.size(); ++i)
    for (const int cell : volumes[i]) ownerOf[cell] = static_cast<int>(i);
  std::vector<TopoDS_Shape> walls, seams;
  using Wall = std::tuple<int, int, int>;    // of one surface, between two volumes
  std::map<int, std::vector<Wall>> wallsAt;  // by edge
  for (int face = 0; face < static_cast<int>(_Net->faces.size()); ++face) {
    const auto& [first, second] = _Net->faces[face].cells;
    if (second < 0 || ownerOf[first] == ownerOf[second]) continue;
    walls.push_back(_Net->faceShapes(face + 1).Oriented(TopAbs_FORWARD));
    // Ordered, so that two walls between the same volumes compare equal whichever side their first
    // cell is on.
    const auto [least, most] = std::minmax(ownerOf[first], ownerOf[second]);
    for (const int edge : _Net->faces[face].edges)
      wallsAt[edge].push_back({_Net->faces[face].origin.whole, least, most});
  }
  // An edge goes when just two walls meet there that are of one face and part the same two
  // volumes. Where a third wall ends on it, three entries are found, and it stays as a border.
  for (const auto& [edge, around] : wallsAt)
    if (around.size() == 2 && around[0] == around[1]) seams.push_back(_Net->edgeShapes(edge + 1));
  const TopoDS_Shape skin = CompoundOf(walls);
  try {
    return seams.empty() ? skin : Simplify(skin, SameSurfaceGap, seams).shape;
  } catch (const KernelFailure&) {  // some more borders do no harm
    return skin;
  }
}

}  // namespace kernel
