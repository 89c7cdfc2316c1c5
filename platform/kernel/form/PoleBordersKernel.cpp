/*
 * Mends faces on spheres, tori and surfaces of revolution whose border spans more than half a turn
 * at a pole, by leading it past the pole on the other side. Candidates are picked by the width of
 * their pole edges and kept if they fold back on smooth neighbours. The shape is then copied,
 * images of the copied edges move by whole turns, and each such face is rebuilt reversed. If one
 * border cannot be led so, the given shape is returned.
 */
#include "PoleBordersKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr double Turn = 2 * std::numbers::pi;

struct Stretch {  // of a border, in the parameters of the surface and in the border's direction
  TopoDS_Edge edge;
  Handle(Geom2d_Curve) image;
  double first, last;  // of the edge
  // For a reversed edge, from lies at last and to at first.
  gp_Pnt2d from, to;
  bool IsAtPole() const { return BRep_Tool::Degenerated(edge); }
};

std::vector<Stretch> StretchesOf(const TopoDS_Shape& wire, const TopoDS_Face& face) {
  std::vector<Stretch> stretches;
  for (TopoDS_Iterator it(wire); it.More(); it.Next()) {
    Stretch next{TopoDS::Edge(it.Value()), {}, 0, 0, {}, {}};
    next.image = BRep_Tool::CurveOnSurface(next.edge, face, next.first, next.last);
    // Without all images the border cannot be followed; PassPoles refuses an empty list.
    if (next.image.IsNull()) return {};
    next.from = next.image->Value(next.first), next.to = next.image->Value(next.last);
    if (next.edge.Orientation() == TopAbs_REVERSED) std::swap(next.from, next.to);
    stretches.push_back(next);
  }
  for (size_t i = 1; i < stretches.size(); i++) {  // a border may name its edges in any order
    // The edge named first stays, and the next is the one that starts nearest in parameters.
    // PassPoles needs this order, as its shift carries over from stretch to stretch.
    const gp_Pnt2d end = stretches[i - 1].to;
    std::iter_swap(stretches.begin() + i,
                   std::min_element(stretches.begin() + i, stretches.end(), [&](const Stretch& a, const Stretch& b) {
                     return a.from.Distance(end) < b.from.Distance(end);
                   }));
  }
  return stretches;
}

bool GoesTheLongWay(const TopoDS_Face& face) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  if (type != GeomAbs_Sphere && type != GeomAbs_Torus && type != GeomAbs_SurfaceOfRevolution) return false;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) continue;
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), face, first, last);
    const double way = image.IsNull() ? 0 : std::abs(image->Value(first).X() - image->Value(last).X());
    // A quarter turn led the long way spans 3/2 pi, about 4.71, between 3.14 and 6.28. At half a
    // turn both ways are equally long, and a full turn has no shorter one, so neither counts.
    if (way > Turn / 2 + 1e-6 && way < Turn - 1e-6) return true;
  }
  return false;
}

// Whether the face runs on into its neighbours with the material on the other side, and into none as it should.
bool FoldsBack(const TopoDS_Face& face, const TopTools_IndexedDataMapOfShapeListOfShape& facesOfEdge) {
  constexpr double Smooth = 0.9999;
  int folds = 0;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    const TopTools_ListOfShape& sides = facesOfEdge.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge) || sides.Extent() != 2) continue;
    const auto normalOf = [&](const TopoDS_Shape& side) {
      return OutwardNormal(TopoDS::Face(side), ParameterOn(TopoDS::Face(side), edge, ParameterAt(edge, 0.5)));
    };
    const double both = normalOf(sides.First()).Dot(normalOf(sides.Last()));
    // One smooth neighbour with the same normal is enough to leave the face alone; sharp edges say
    // nothing either way.
    if (both > Smooth) return false;
    if (both < -Smooth) folds++;
  }
  return folds > 0;
}

// Follows the border anew, with each pole passed on its other side; what comes after it moves by a turn.
bool PassPoles(const TopoDS_Shape& wire, const TopoDS_Face& face) {
  const BRep_Builder builder;
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
  double shift = 0;
  const std::vector<Stretch> stretches = StretchesOf(wire, face);
  for (const Stretch& stretch : stretches) {
    const double before = shift;
    // A pole that ran from 0 to 3/2 pi now runs from 0 to -pi/2, and what follows moves by -2 pi.
    // A second pole, back from 3/2 pi to 0, then runs from -pi/2 to 0, and the shift is 0 again.
    if (stretch.IsAtPole()) shift += stretch.to.X() > stretch.from.X() ? -Turn : Turn;
    // The pole that brings the shift back to 0 still needs a new image, so the shift before it
    // counts, too.
    if (before == 0 && shift == 0) continue;
    Handle(Geom2d_Curve) image = Handle(Geom2d_Curve)::DownCast(stretch.image->Copy());
    image->Translate(gp_Vec2d(shift, 0));
    double first = stretch.first, last = stretch.last;
    if (stretch.IsAtPole()) {
      gp_Pnt2d from = stretch.from.Translated(gp_Vec2d(before, 0)), to = stretch.to.Translated(gp_Vec2d(shift, 0));
      if (stretch.edge.Orientation() == TopAbs_REVERSED) std::swap(from, to);
      image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
      // The line is measured by length, so the old range no longer fits.
      first = 0, last = from.Distance(to);
    }
    builder.UpdateEdge(stretch.edge, image, surface, place, BRep_Tool::Tolerance(stretch.edge));
    builder.Range(stretch.edge, surface, place, first, last);
    if (stretch.IsAtPole()) builder.Range(stretch.edge, first, last);
  }
  // With a single pole the shift stays at a whole turn, and the border would not close.
  return !stretches.empty() && std::abs(shift) < 1e-9;
}

}  // namespace

KernelResult WithBordersRoundPoles(const TopoDS_Shape& shape) {
  KernelResult result;
  result.shape = shape;
  std::vector<TopoDS_Face> wrong;
  for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next())
    if (GoesTheLongWay(TopoDS::Face(it.Current()))) wrong.push_back(TopoDS::Face(it.Current()));
  if (wrong.empty()) return result;
  TopTools_IndexedDataMapOfShapeListOfShape facesOfEdge;
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, facesOfEdge);
  std::erase_if(wrong, [&](const TopoDS_Face& face) { return !FoldsBack(face, facesOfEdge); });
  if (wrong.empty()) return result;

  BRepBuilderAPI_Copy copy(shape);  // the given edges keep their images
  BRepTools_ReShape exchanged;
  const BRep_Builder builder;
  for (const TopoDS_Face& old : wrong) {
    const TopoDS_Face face = TopoDS::Face(copy.ModifiedShape(old));
    const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
    TopoDS_Shape turned = forward.EmptyCopied();  // its border runs the other way round, with the same edges
    for (TopoDS_Iterator wire(forward); wire.More(); wire.Next()) {
      // Edges changed so far belong to the copy, so result still holds the given shape.
      if (!PassPoles(wire.Value(), forward)) return result;
      builder.Add(turned, wire.Value().Reversed());
    }
    // Wires and face are both reversed: the edges keep their direction in the shape, while the
    // normal flips to agree with the neighbours.
    exchanged.Replace(face, turned.Oriented(TopAbs::Reverse(face.Orientation())));
  }
  result = StepOf({shape}, copy.Shape(), ImagesOf(copy));
  result.Then(StepOf(result.shape, exchanged));
  return result;
}

}  // namespace kernel
