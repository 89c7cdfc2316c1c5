/*
 * Finds one straight prism that encloses a given piece and stays clear of the solid beside it. The
 * faces of the piece that lie on the solid are gathered first and decide which directions are
 * worth a try. For each direction the solid is taken out of a flat sheet through the piece, and
 * the part left around the middle of the piece is swept over its length. The first prism that
 * passes both checks, for having the piece and for being free, is the answer, so the order of the
 * tries matters.
 */
#include "PrismAroundKernel.h"

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <Bnd_Box.hxx>

#include "FaceGraph.h"
#include "KernelBasics.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Beyond = 0.1;  // of the piece's size

class Around {
 public:
  Around(const TopoDS_Shape& piece, const TopoDS_Shape& solid)
      : _Piece(piece), _Solid(solid), _Graph(piece), _Whole(MeasureVolume(piece)) {
    // One inner point stands for its whole face: zero means that it lies on the border of the
    // solid.
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (LocateInSolid(solid, PointAt(_Graph.Face(face), InnerParameter(_Graph.Face(face)))) == 0)
        _Sides.push_back(_Graph.Face(face));
  }

  std::optional<Prism> Find() const {
    constexpr std::size_t Most = 4;  // sides: a piece between more of them takes more than one prism
    if (_Sides.size() > Most) return {};
    // Earlier tries win: a prism that reaches beyond the piece goes before one that ends flush
    // with it, and a sheet at half height before those near the two ends.
    for (const gp_Dir& along : Directions())
      for (const double reach : {Beyond, 0.})
        for (const double height : {0.5, 0.02, 0.98})
          if (const std::optional<Prism> prism = OrNone([&] { return SweptAlong(along, reach, height); })) return prism;
    return {};
  }

 private:
  // Along which all sides run, or lie across it.
  std::vector<gp_Dir> Directions() const {
    std::vector<gp_Dir> found;
    const auto add = [&](const gp_Dir& along) {
      const auto fits = [&](const TopoDS_Face& side) {
        return RunsAlong(side, along) || IsAcross(FormOf(side), along);
      };
      // Opposite directions count as parallel too, so a direction is not tried again the other way
      // round.
      const auto isSame = [&](const gp_Dir& other) { return other.IsParallel(along, NearlySameDirection); };
      if (std::ranges::all_of(_Sides, fits) && std::ranges::none_of(found, isSame)) found.push_back(along);
    };
    std::vector<gp_Dir> normals;
    for (const TopoDS_Face& side : _Sides)
      if (const SurfaceForm form = FormOf(side); form.kind == SurfaceKind::Plane)
        normals.push_back(form.frame.Direction());
      else if (form.kind == SurfaceKind::Cylinder)
        add(form.frame.Direction());
    // Two planes both run along the line in which they cross. Parallel normals have no cross
    // product to make a direction of, hence the check.
    for (std::size_t i = 0; i < normals.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (!normals[i].IsParallel(normals[j], SmoothAngle)) add(normals[i].Crossed(normals[j]));
    for (const TopoDS_Face& side : _Sides) AddEdgesOf(FaceUnder(side), add);
    for (const gp_Dir& normal : normals) add(normal);
    // Without sides there is nothing that a direction must fit, so the piece's own edges have to
    // offer some.
    if (_Sides.empty()) AddEdgesOf(_Piece, add);
    return found;
  }
  // The longest first.
  template <class Add>
  static void AddEdgesOf(const TopoDS_Shape& shape, const Add& add) {
    constexpr std::size_t Most = 3;
    std::vector<std::pair<double, gp_Dir>> lines;
    if (shape.IsNull()) return;
    for (TopExp_Explorer it(shape, TopAbs_EDGE); it.More(); it.Next())
      if (const CurveForm form = FormOf(TopoDS::Edge(it.Current())); form.kind == CurveKind::Line)
        lines.emplace_back(MeasureLength(it.Current()).amount, form.frame.Direction());
    std::ranges::stable_sort(lines, std::greater(), [](const auto& line) { return line.first; });
    for (std::size_t i = 0; i < std::min(Most, lines.size()); ++i) add(lines[i].second);
  }
  // The face of the solid on which a side lies.
  TopoDS_Face FaceUnder(const TopoDS_Face& side) const {
    const gp_Pnt place = PointAt(side, InnerParameter(side));
    for (const TopoDS_Face& face : FacesIn(_Solid))
      if (!WideBoxOf(face).IsOut(place) && LocateInFace(face, place) < 0) return face;
    return {};
  }

  // What is free beside the solid at a height, given as a part of the piece's, over the whole length of the piece.
  std::optional<Prism> SweptAlong(const gp_Dir& along, double reach, double height) const {
    // The sheet is turned to line up with a flat side that runs along the direction; without one,
    // its turn about the direction is arbitrary.
    gp_Ax3 frame(gp::Origin(), along);
    for (const TopoDS_Face& side : _Sides)
      if (const SurfaceForm form = FormOf(side); form.kind == SurfaceKind::Plane && !IsAcross(form, along))
        frame = gp_Ax3(gp::Origin(), along, form.frame.Direction());
    gp_Trsf into;
    into.SetTransformation(frame);
    const Bnd_Box box = BoxOf(_Piece.Moved(into));
    gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    // A piece of 30 x 40 x 120 has a diagonal of 130, so a reach of 0.1 adds 13 on each free side.
    const double more = reach * low.Distance(high);
    const auto ends = [&](double at) {
      return std::ranges::any_of(_Sides, [&](const TopoDS_Face& side) {
        const SurfaceForm form = FormOf(side);
        return IsAcross(form, along) && std::abs(Along(form.frame.Location(), along) - at) <= LengthTolerance;
      });
    };
    // An end that lies flat on the solid stays where it is, as going on would enter the solid.
    // With the piece from 0 to 120 and a side across at 0, the prism runs from 0 to 133.
    const double from = low.Z() - (ends(low.Z()) ? 0 : more), to = high.Z() + (ends(high.Z()) ? 0 : more);
    const double middle = low.Z() + height * (high.Z() - low.Z());
    const auto corner = [&](double x, double y) { return gp_Pnt(x, y, middle).Transformed(into.Inverted()); };
    const TopoDS_Face all =
        FlatFaceIn(BRepBuilderAPI_MakePolygon(
                       corner(low.X() - more, low.Y() - more), corner(high.X() + more, low.Y() - more),
                       corner(high.X() + more, high.Y() + more), corner(low.X() - more, high.Y() + more), true)
                       .Wire());
    const gp_Pnt inner = _Whole.centre.Translated(gp_Vec(along) * (middle - Along(_Whole.centre, along)));
    // A part with a hole has the solid standing inside it, and a part without the inner point lies
    // elsewhere beside the solid.
    for (const TopoDS_Face& free : FacesIn(Minus(all, _Solid))) {
      if (free.NbChildren() != 1 || LocateInFace(free, inner) > 0) continue;
      gp_Trsf toStart;
      toStart.SetTranslation(gp_Vec(along) * (from - middle));
      const Prism prism{TopoDS::Face(BRepBuilderAPI_Transform(free, toStart, true).Shape()), along, to - from};
      if (HasPiece(prism) && IsFree(prism)) return prism;
    }
    return {};
  }
  // Corners and the middles of edges stand for the piece.
  bool HasPiece(const Prism& prism) const {
    return std::ranges::all_of(_Graph.Points(), [&](const gp_Pnt& corner) { return prism.Holds(corner); }) &&
           std::ranges::all_of(_Graph.Links(), [&](const auto& link) { return prism.Holds(MiddlePoint(link.edge)); });
  }
  // Touching the solid leaves no common solid; a sliver is let pass when it is tiny against the
  // piece.
  bool IsFree(const Prism& prism) const {
    const TopoDS_Shape common = Overlap(_Solid, prism.Solid());
    return !TopExp_Explorer(common, TopAbs_SOLID).More() || MeasureVolume(common).amount <= ExactVolume * _Whole.amount;
  }

  // References, so both shapes must outlive this object.
  const TopoDS_Shape &_Piece, &_Solid;
  const FaceGraph _Graph;
  const Measure _Whole;
  std::vector<TopoDS_Face> _Sides;  // of the piece, on faces of the solid
};

}  // namespace

std::optional<Prism> PrismAround(const TopoDS_Shape& piece, const TopoDS_Shape& solid) {
  return Around(piece, solid).Find();
}

}  // namespace kernel
