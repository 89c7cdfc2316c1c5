/*
 * Explains a solid as stock and the prisms that were cut off it. RecogniseOpenForms takes the
 * stock from BlockAround or else from PadAround, subtracts the solid from it and lets a Piece
 * explain each solid that is left. A Describer turns the resulting prisms into extrusions that
 * list the faces of the body they touch. It has to be told the faces on the stock through
 * SetOutside before the first Cut, and it remembers the faces that earlier cuts took, so the order
 * of the pieces influences the result.
 */
#include "OpenFormsKernel.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <array>
#include <cmath>

#include "CombineKernel.h"
#include "GroupsKernel.h"
#include "ProfilesKernel.h"

namespace {

constexpr double Exact = 1e-6;  // part of a volume that does not count
constexpr int MostFaces = 40;   // of a piece that is put together from several prisms

double At(const gp_Pnt& point, const gp_Dir& direction) {
  return gp_Vec(point.XYZ()).Dot(gp_Vec(direction));
}

// A flat face without holes, swept along a direction.
struct Prism {
  TopoDS_Face profile;
  gp_Dir direction;
  // Locate expects this to be positive; below zero, beyond the tolerance, it finds no point on the
  // prism.
  double depth = 0;

  TopoDS_Shape Solid() const { return BRepPrimAPI_MakePrism(profile, gp_Vec(direction) * depth).Shape(); }
  // The direction has to be square to the profile: only then does any point of its plane give the
  // same height.
  double Start() const { return At(FormOf(profile).frame.Location(), direction); }
  // On which part of it a point lies.
  enum Place { Apart, Wall, Begin, End };
  // The point is moved back into the plane of the profile and located there. Height is tested
  // before the border, so rims belong to the ends: with depth 10, a point above the border is Wall
  // at height 5 but End at height 10. A point in the interior of the prism is Apart, since it lies
  // on none of its faces.
  Place Locate(const gp_Pnt& point) const {
    const double height = At(point, direction) - Start();
    if (height < -LengthTolerance || height > depth + LengthTolerance) return Apart;
    const int at = LocateInFace(profile, point.Translated(gp_Vec(direction) * -height));
    if (at > 0) return Apart;
    if (std::abs(height) <= LengthTolerance) return Begin;
    if (std::abs(height - depth) <= LengthTolerance) return End;
    return at == 0 ? Wall : Apart;
  }
};

// While a piece is being explained, a failure here costs only that piece; from PadAround it leaves
// RecogniseOpenForms.
TopoDS_Shape Minus(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  BRepAlgoAPI_Cut cut(a, b);
  if (!cut.IsDone()) throw KernelFailure("the bodies cannot be combined", {a, b});
  return cut.Shape();
}
double VolumeOf(const TopoDS_Shape& shape) {
  return MeasureVolume(shape).amount;
}

// --- The block around a solid
// -----------------------------------------------------------------------------------------

// Square to its largest flat faces. Null when one of its six sides touches the solid with no flat face.
std::optional<Prism> BlockAround(const TopoDS_Shape& solid, const FaceGraph& graph) {
  struct Normal {
    gp_Dir direction;
    double area;
  };
  std::vector<Normal> normals;
  std::vector<SurfaceForm> forms;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    forms.push_back(FormOf(graph.Face(face)));
    if (forms.back().kind != SurfaceKind::Plane) continue;
    const gp_Dir normal = forms.back().frame.Direction();
    const double area = MeasureArea(graph.Face(face)).amount;
    // Opposite normals are parallel as well, so the top and bottom of a plate add up to one
    // direction.
    const auto same = std::find_if(normals.begin(), normals.end(),
                                   [&](const Normal& n) { return n.direction.IsParallel(normal, SmoothAngle); });
    if (same == normals.end())
      normals.push_back({normal, area});
    else
      same->area += area;
  }
  // The margin keeps rounding errors from choosing between equal areas; the stable sort then
  // leaves them in the order of the graph.
  std::stable_sort(normals.begin(), normals.end(),
                   [](auto& a, auto& b) { return a.area > b.area * (1 + 1e-9); });  // the same for a turned solid
  if (normals.empty()) return {};
  const gp_Dir up = normals[0].direction;
  const auto beside = std::find_if(normals.begin(), normals.end(),
                                   [&](const Normal& n) { return n.direction.IsNormal(up, SmoothAngle); });
  if (beside == normals.end()) return {};

  // The frame sits at the origin, so the limits of the box in it are directly comparable with what
  // At gives along the three axes.
  const gp_Ax3 frame(gp::Origin(), up, beside->direction);
  gp_Trsf into;
  into.SetTransformation(frame);
  const Bnd_Box box = BoxOf(solid.Moved(into));
  std::array<double, 6> at;
  box.Get(at[0], at[1], at[2], at[3], at[4], at[5]);
  const std::array<gp_Dir, 3> axes{frame.XDirection(), frame.YDirection(), frame.Direction()};
  // `at` holds the three lower limits and then the three upper ones, so side 4 is the upper limit
  // along axes[1]. The limits of a box can lie slightly off the solid, hence each is replaced by
  // the nearest plane square to its axis. If that is more than two tolerances away, as where a
  // cylinder bulges out farthest, there is no block.
  for (int side = 0; side < 6; ++side) {
    double nearest = 1e100;
    for (const SurfaceForm& form : forms)
      if (form.kind == SurfaceKind::Plane && form.frame.Direction().IsParallel(axes[side % 3], SmoothAngle))
        if (const double place = At(form.frame.Location(), axes[side % 3]);
            std::abs(place - at[side]) < std::abs(nearest - at[side]))
          nearest = place;
    if (std::abs(nearest - at[side]) > 2 * LengthTolerance) return {};
    at[side] = nearest;
  }
  // `x` is 0 or 3 and `y` is 1 or 4, the places of the lower and upper limits in `at`. The base
  // lies at the lower limit along `up`, so the sweep by at[5] - at[2] reaches the upper one.
  const auto corner = [&](int x, int y) {
    return gp_Pnt(axes[0].XYZ() * at[x] + axes[1].XYZ() * at[y] + axes[2].XYZ() * at[2]);
  };
  BRepBuilderAPI_MakePolygon base(corner(0, 1), corner(3, 1), corner(3, 4), corner(0, 4), true);
  return Prism{BRepBuilderAPI_MakeFace(base.Wire(), true).Face(), up, at[5] - at[2]};
}

// The smallest pad of the body in which all of it lies.
std::optional<Prism> PadAround(const TopoDS_Shape& solid, const FaceGraph& graph) {
  std::optional<Prism> smallest;
  double least = 1e100;
  for (const WallDirection& along : WallDirections(graph))
    for (const Extrusion& pad : OuterPads(graph, along.direction)) {
      const BRepBuilderAPI_MakeFace profile(ProfileOf(pad), true);
      if (!profile.IsDone()) continue;
      const Prism prism{profile.Face(), pad.direction, pad.depth};
      const TopoDS_Shape whole = prism.Solid();
      const double volume = VolumeOf(whole);
      // The cheap comparison comes first and spares the cut. A pad must be smaller by more than
      // the tolerated part to replace the last one: after 1000, a pad of 999.9995 is passed over,
      // so of equal pads the first stays. The second test asks that practically nothing of the
      // solid sticks out.
      if (volume > least * (1 - Exact) || VolumeOf(Minus(solid, whole)) > Exact * volume) continue;
      smallest = prism, least = volume;
    }
  return smallest;
}

// --- Pieces as prisms
// -------------------------------------------------------------------------------------------------

bool IsFlatWithoutHoles(const TopoDS_Face& face) {
  // The children of a face are its wires, so a single one means that there is only the outer
  // border.
  return FormOf(face).kind == SurfaceKind::Plane && face.NbChildren() == 1;
}

class Piece {
 public:
  explicit Piece(const TopoDS_Shape& shape) : _Shape(shape), _Graph(shape), _Volume(VolumeOf(shape)) {}

  // `isOpen` tells the sides that are none of the body's.
  template <class Condition>
  std::vector<Prism> Explain(const Condition& isOpen) const {
    std::vector<Prism> wholes;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (const std::optional<Prism> whole = SweptFrom(_Graph.Face(face))) wholes.push_back(*whole);
    // Putting together costs a boolean operation for each candidate in each round, which is why
    // pieces with many faces are given up. An empty list means that the piece stays unexplained.
    if (wholes.empty()) return _Graph.NbFaces() <= MostFaces ? PutTogether() : std::vector<Prism>();
    // From an open side down to the floor, as it would be milled.
    const auto merit = [&](const Prism& prism) {
      // The merit is 1 from an open side to a side of the body, 0 between two of a kind and -1
      // from the body outwards. A slot open at the top and at both ends thus gets 1 from the top
      // down, 0 lengthwise and -1 from the floor up. Of equal merits the first face wins.
      const gp_Pnt inner = PointAt(prism.profile, InnerParameter(prism.profile));
      return isOpen(inner) - isOpen(inner.Translated(gp_Vec(prism.direction) * prism.depth));
    };
    return {*std::max_element(wholes.begin(), wholes.end(), [&](auto& a, auto& b) { return merit(a) < merit(b); })};
  }

 private:
  // The normal points out of the piece, so its reverse leads into the material that is to be
  // swept.
  gp_Dir Inwards(const TopoDS_Face& face) const { return OutwardNormal(face, InnerParameter(face)).Reversed(); }

  // The whole piece as one prism on this face: everything runs along the sweep but the face itself and its image.
  std::optional<Prism> SweptFrom(const TopoDS_Face& face) const {
    if (!IsFlatWithoutHoles(face)) return {};
    const gp_Dir along = Inwards(face);
    int across = 0;
    double depth = 0;
    for (int other = 0; other < _Graph.NbFaces(); ++other) {
      if (_Graph.Face(other).IsSame(face) || RunsAlong(_Graph.Face(other), along)) continue;
      const SurfaceForm form = FormOf(_Graph.Face(other));
      // One face across the sweep is allowed, the image of the start; a second one, such as a
      // step, ends the attempt.
      if (++across > 1 || form.kind != SurfaceKind::Plane || !form.frame.Direction().IsParallel(along, SmoothAngle))
        return {};
      depth = At(form.frame.Location(), along) - At(FormOf(face).frame.Location(), along);
    }
    // Area times depth has to give the volume: a face of 6 with its image 5 away explains a piece
    // of 30. An image behind the face makes the depth negative and fails here too.
    if (across != 1 || std::abs(MeasureArea(face).amount * depth - _Volume) > Exact * _Volume) return {};
    return Prism{face, along, depth};
  }

  // Every flat face is swept inwards as far as it stays inside; of these the prism that gains most is taken, again and
  // again. Empty when something remains.
  std::vector<Prism> PutTogether() const {
    // This serves as the limit both for what a prism may stick out and for what may remain: 0.01
    // for a piece of 1000.
    const double least = 10 * Exact * _Volume;
    std::vector<std::pair<Prism, TopoDS_Shape>> inside;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!IsFlatWithoutHoles(_Graph.Face(face))) continue;
      Prism prism{_Graph.Face(face), Inwards(_Graph.Face(face))};
      // The depths come from the farthest, so the first that stays inside is the deepest, and
      // shallower ones could add nothing to it.
      for (double depth : DepthsBelow(prism)) {
        prism.depth = depth;
        const TopoDS_Shape solid = prism.Solid();
        if (VolumeOf(Minus(solid, _Shape)) > least) continue;
        inside.emplace_back(prism, solid);
        break;
      }
    }
    std::vector<Prism> chosen;
    TopoDS_Shape rest = _Shape;
    // A prism has to gain more than `least` to be taken: with 400 left of 1000, it must leave less
    // than 399.99. Each round therefore makes real progress, and the loop ends either with almost
    // nothing left or, when no prism gains enough, with an empty result. Chosen prisms may
    // overlap, since gains are measured on what is left.
    for (double left = _Volume; left > least;) {
      TopoDS_Shape best;
      double smallest = left - least;
      const Prism* gains = nullptr;
      for (const auto& [prism, solid] : inside) {
        const TopoDS_Shape remains = Minus(rest, solid);
        if (const double volume = VolumeOf(remains); volume < smallest)
          smallest = volume, best = remains, gains = &prism;
      }
      if (!gains) return {};
      chosen.push_back(*gains);
      rest = best, left = smallest;
    }
    return chosen;
  }
  // Of the corners beyond a face, from the farthest.
  std::vector<double> DepthsBelow(const Prism& prism) const {
    std::vector<double> depths;
    for (TopExp_Explorer corner(_Shape, TopAbs_VERTEX); corner.More(); corner.Next())
      depths.push_back(At(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())), prism.direction) - prism.Start());
    // Corners are met once for each edge that uses them, and std::unique drops only neighbours, so
    // sorting has to come first. Heights of 5, 12, 0, 5 and -3 become 12 and 5: corners in the
    // plane of the face or behind it give no depth.
    std::sort(depths.rbegin(), depths.rend());
    const auto isSame = [](double a, double b) { return std::abs(a - b) <= LengthTolerance; };
    depths.erase(std::unique(depths.begin(), depths.end(), isSame), depths.end());
    std::erase_if(depths, [](double depth) { return depth <= LengthTolerance; });
    return depths;
  }

  TopoDS_Shape _Shape;
  FaceGraph _Graph;
  double _Volume;
};

// --- What the body has of a prism
// -------------------------------------------------------------------------------------

class Describer {
 public:
  // The inner points must be there before the forms are gone through, because IsExplained reads
  // them.
  Describer(const FaceGraph& graph, const std::vector<FormFeature>& forms) : _Graph(graph) {
    for (int face = 0; face < graph.NbFaces(); ++face)
      _Inner.push_back(PointAt(graph.Face(face), InnerParameter(graph.Face(face))));
    _Taken.resize(graph.NbFaces());
    for (const FormFeature& form : forms) {
      if (!IsExplained(form)) continue;
      std::vector<int> faces;
      for (const TopoDS_Face& face : form.faces) faces.push_back(graph.FindFace(face));
      // Cut compares these lists with std::includes, which needs both sides sorted.
      std::sort(faces.begin(), faces.end());
      _Closed.push_back(std::move(faces));
    }
  }

  // A face belongs to the first prism that touches it, unless a later one has no other. Nothing for a prism that is a
  // hole or pocket.
  std::optional<Extrusion> Cut(const Prism& prism) {
    Extrusion cut = Swept(prism);
    std::vector<int> own;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      const Prism::Place place = prism.Locate(_Inner[face]);
      if (place == Prism::Apart) continue;
      // Faces on the stock were there before any cut, so a prism that touches them does not own
      // them.
      if (std::find(_Outside.begin(), _Outside.end(), face) != _Outside.end()) continue;
      own.push_back(face);
    }
    // `own` was filled in ascending order, as std::includes requires. With a form of faces 3, 4, 5
    // and 9, a prism on 4 and 9 is part of it and is dropped, while one on 4 and 10 is kept.
    const auto isPart = [&](const std::vector<int>& form) {
      return std::includes(form.begin(), form.end(), own.begin(), own.end());
    };
    // This has to run before taken faces are removed, since the faces that remain could by
    // themselves look like part of a closed form.
    if (own.empty() || std::any_of(_Closed.begin(), _Closed.end(), isPart)) return {};
    const auto isTaken = [&](int face) { return _Taken[face]; };
    // With faces 2 and 5, of which 5 is taken, only 2 stays. If both are taken, both stay, so that
    // the cut is not left without faces; a face can thus appear in several cuts.
    if (!std::all_of(own.begin(), own.end(), isTaken)) std::erase_if(own, isTaken);
    for (int face : own) {
      _Taken[face] = true;
      (prism.Locate(_Inner[face]) == Prism::Wall ? cut.walls : cut.ends).push_back(_Graph.Face(face));
    }
    for (int face : own)
      for (int link : _Graph.LinksOf(face)) {
        const int other = _Graph.Across(link, face);
        if (other < 0 || std::find(own.begin(), own.end(), other) != own.end()) continue;
        // Neighbours are sorted by where the shared edge lies. A flat one square to the sweep is a
        // support when the edge is at the start, and the edge then joins the contour; at the full
        // depth it is an exit. Anything else is a side, which can include faces that an earlier
        // cut took.
        const gp_Pnt border = MiddlePoint(_Graph.Links()[link].edge);
        const double height = At(border, prism.direction) - prism.Start();
        const bool across = FormOf(_Graph.Face(other)).kind == SurfaceKind::Plane &&
                            OutwardNormal(_Graph.Face(other), border).IsParallel(prism.direction, SmoothAngle);
        if (across && std::abs(height) <= LengthTolerance) {
          cut.contour.push_back(_Graph.Links()[link].edge);
          Add(cut.supports, other);
        } else if (across && std::abs(height - prism.depth) <= LengthTolerance) {
          Add(cut.exits, other);
        } else {
          Add(cut.sides, other);
        }
      }
    return cut;
  }

  // Unlike Cut, this marks no face as taken and needs no call of SetOutside.
  Extrusion Stock(const Prism& block) const {
    Extrusion stock = Swept(block);
    stock.adds = true;
    for (int face = 0; face < _Graph.NbFaces(); ++face) switch (block.Locate(_Inner[face])) {
        case Prism::Wall:
          stock.walls.push_back(_Graph.Face(face));
          break;
        case Prism::Begin:
          stock.supports.push_back(_Graph.Face(face));
          break;
        case Prism::End:
          stock.exits.push_back(_Graph.Face(face));
          break;
        case Prism::Apart:
          break;
      }
    stock.sides = stock.walls;
    return stock;
  }
  void SetOutside(const Prism& stock) {
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (stock.Locate(_Inner[face]) != Prism::Apart) _Outside.push_back(face);
  }

 private:
  // A pocket with steps is more than one prism.
  bool IsExplained(const FormFeature& form) const {
    // Holes count without a test. A pocket has to be a single extrusion without blends whose faces
    // all lie on its walls or its floor; a step halfway down inside the profile is Apart and
    // fails. Pockets that fail are not closed, so Cut may describe them.
    if (form.kind == FormKind::Hole) return true;
    const std::optional<Extrusion> extrusion = ExtrusionOf(form);
    if (!extrusion || !extrusion->blends.empty()) return false;
    const BRepBuilderAPI_MakeFace profile(ProfileOf(*extrusion), true);
    if (!profile.IsDone()) return false;
    const Prism prism{profile.Face(), extrusion->direction, extrusion->depth};
    return std::all_of(form.faces.begin(), form.faces.end(), [&](const TopoDS_Face& face) {
      const Prism::Place place = prism.Locate(_Inner[_Graph.FindFace(face)]);
      return place == Prism::Wall || place == Prism::End;
    });
  }
  static Extrusion Swept(const Prism& prism) {
    Extrusion swept;
    swept.direction = prism.direction, swept.depth = prism.depth;
    swept.profile = BRepTools::OuterWire(prism.profile);
    return swept;
  }
  void Add(std::vector<TopoDS_Face>& faces, int face) const {
    const auto isSame = [&](const TopoDS_Face& other) { return other.IsSame(_Graph.Face(face)); };
    if (std::none_of(faces.begin(), faces.end(), isSame)) faces.push_back(_Graph.Face(face));
  }

  // Held by reference, so the graph must outlive the describer.
  const FaceGraph& _Graph;
  std::vector<gp_Pnt> _Inner;  // of each face
  std::vector<bool> _Taken;
  std::vector<int> _Outside;              // faces on the stock itself
  std::vector<std::vector<int>> _Closed;  // faces of holes and pockets that are found as such
};

// One pad of the body is the block already.
bool IsPad(const FaceGraph& graph, const Prism& block) {
  // Only pads along the sweep of the block are looked at, and only volumes are compared: for a
  // block of 1000, a pad of 999.9995 is the same.
  const std::vector<Extrusion> pads = OuterPads(graph, block.direction);
  const double volume = MeasureArea(block.profile).amount * block.depth;
  return std::any_of(pads.begin(), pads.end(), [&](const Extrusion& pad) {
    const BRepBuilderAPI_MakeFace profile(ProfileOf(pad), true);
    return profile.IsDone() && std::abs(MeasureArea(profile.Face()).amount * pad.depth - volume) <= Exact * volume;
  });
}

}  // namespace

OpenForms RecogniseOpenForms(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FormFeature>& forms) {
  OpenForms found;
  std::optional<Prism> stock = BlockAround(solid, graph);
  Describer describer(graph, forms);
  // A block is reported only when no pad of the body equals it. Stock from PadAround is not
  // reported at all, since it is itself a pad; it only serves to find the cuts.
  if (stock && !IsPad(graph, *stock)) found.stock.push_back(describer.Stock(*stock));
  if (!stock) stock = PadAround(solid, graph);
  if (!stock) return found;
  describer.SetOutside(*stock);
  // Numbers rather than truth values, because Explain subtracts one from the other.
  const auto isOpen = [&](const gp_Pnt& point) { return stock->Locate(point) != Prism::Apart ? 1 : 0; };

  const TopoDS_Shape whole = stock->Solid();
  const double least = Exact * VolumeOf(whole);
  const KernelResult rest = Boolean(BooleanKind::Difference, whole, solid, false);
  for (TopExp_Explorer it(rest.shape, TopAbs_SOLID); it.More(); it.Next()) {
    // The limit is a part of the whole stock, not of the piece, so slivers left by the subtraction
    // are skipped before any work is done on them.
    if (VolumeOf(it.Current()) <= least) continue;
    // The try is inside the loop so that a failure leaves the other pieces and the cuts found so
    // far in place. OCC_CATCH_SIGNALS has to stand in the try block for signals to arrive as
    // Standard_Failure.
    try {
      OCC_CATCH_SIGNALS
      for (const Prism& prism : Piece(Simplify(it.Current()).shape).Explain(isOpen))
        if (std::optional<Extrusion> cut = describer.Cut(prism)) found.cuts.push_back(std::move(*cut));
    } catch (const Standard_Failure&) {  // the piece stays unexplained
    } catch (const KernelFailure&) {
    }
  }
  return found;
}
