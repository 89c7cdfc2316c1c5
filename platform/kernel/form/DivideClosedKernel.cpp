/*
 * Divides closed faces and edges, such as the wall of a full cylinder, and reworks what the
 * ShapeUpgrade tools leave behind. DivideFaces and DivideEdges set up a tool and hand it to
 * DivideBy, which runs it, takes the pieces off their trimmed surfaces, replaces splines along the
 * cuts by simple curves, completes the edges and notes the history. These steps work in place and
 * tell what is new by comparing with the given shape. RoundSurfaces is shared by the splitters of
 * one run, so that pieces of one spline surface stay on one.
 */
#include "DivideClosedKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepLib.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SweptSurface.hxx>
#include <ShapeAnalysis_Edge.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeExtend.hxx>
#include <ShapeExtend_CompositeSurface.hxx>
#include <ShapeUpgrade_ClosedFaceDivide.hxx>
#include <ShapeUpgrade_ShapeDivideClosed.hxx>
#include <ShapeUpgrade_ShapeDivideClosedEdges.hxx>
#include <ShapeUpgrade_SplitSurface.hxx>
#include <TColGeom_HArray2OfSurface.hxx>
#include <TColStd_HSequenceOfReal.hxx>
#include <TopTools_MapOfShape.hxx>
#include <type_traits>

#include "Cells.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"
#include "StoredCurves.h"

inline namespace kernel {

namespace {

constexpr double ROUGH_IMAGE = 1e-6;  // how far the image of an edge may lie from it without being made anew

// A degenerated edge begins and ends in one vertex too, but has no curve in space that could be
// divided.
bool IsClosedEdge(const TopoDS_Edge& edge) {
  return !BRep_Tool::Degenerated(edge) && TopExp::FirstVertex(edge).IsSame(TopExp::LastVertex(edge));
}

// Whether an edge lies twice on the face.
bool HasSeam(const TopoDS_Face& face) {
  TopTools_MapOfShape seen;
  // The map ignores orientation, so the second run of a seam counts as seen although it is
  // reversed. A flat face may hold an edge twice as well, at a slit, but is not closed by it.
  return !IsFlat(face) && std::ranges::any_of(EachEdge(face), [&](auto& edge) { return !seen.Add(edge); });
}

// What the context of a dividing tool put in place of each face, edge and vertex of `before`.
void NoteReplacements(const TopoDS_Shape& before, const Handle(ShapeBuild_ReShape) & context,
                      BRepTools_History& history) {
  for (TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    TopTools_IndexedMapOfShape shapes;
    TopExp::MapShapes(before, type, shapes);
    for (int i = 1; i <= shapes.Extent(); ++i) {
      const TopoDS_Shape& old = shapes(i);
      // Null stands for a removed shape, the same shape for no change. A divided one comes as a
      // shape that holds its pieces, and each of them is noted.
      TopoDS_Shape next = context->Apply(old);
      if (next.IsNull()) history.Remove(old);
      if (next.IsNull() || next.IsSame(old)) continue;
      for (TopExp_Explorer image(next, type); image.More(); image.Next()) history.AddModified(old, image.Current());
    }
  }
}

// The images of an edge, made anew from its curve.
void RenewImages(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  const auto [curve, first, last] = PieceOf(edge);
  for (const TopoDS_Shape& face : faces)
    for (const TopoDS_Edge& side : EachEdge(face.Oriented(TopAbs_FORWARD))) {
      TopLoc_Location place;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face), place);
      // Planes are passed over, as an image there can be derived from the curve when it is needed.
      if (!side.IsSame(edge) || !place.IsIdentity() || surface->IsKind(STANDARD_TYPE(Geom_Plane))) continue;
      // Read before the image is removed: on a surface that goes round, images a period apart fit
      // the same curve, and the old middle tells which one was meant.
      const gp_Pnt2d middle = ImageOn(TopoDS::Face(face.Oriented(TopAbs_FORWARD)), side).Middle();
      const Handle(Geom2d_Curve) image = ImageOn(Sheet(surface), {curve, first, last}, middle);
      // A null curve removes the image that the edge has on this surface.
      BRep_Builder().UpdateEdge(edge, Handle(Geom2d_Curve)(), surface, place, BRep_Tool::Tolerance(edge));
      AddImage(side, image, surface, place);
    }
}

// Where a turned or extruded outline was divided: the outline or a straight line, as far as the surface reaches.
CurvePiece OutlineAt(const Handle(Geom_Surface) & surface, const Handle(Geom2d_Curve) & image, double first,
                     double last) {
  const gp_Pnt2d start = image->Value(first), middle = image->Value((first + last) / 2), end = image->Value(last);
  // Three points tell whether the image runs along v at one u. An image that runs across gives an
  // empty piece, and so no simple curve.
  if (std::abs(start.X() - end.X()) > Precision::PConfusion() ||
      std::abs(start.X() - middle.X()) > Precision::PConfusion())
    return {};
  const Handle(Geom_Curve) outline = surface->UIso(start.X());
  if (start.Y() < end.Y()) return {outline, start.Y(), end.Y()};
  // The parameter of a piece has to rise, so a falling image takes the reversed curve: on a
  // straight line, 5 down to 2 becomes -5 up to -2.
  return {outline->Reversed(), outline->ReversedParameter(start.Y()), outline->ReversedParameter(end.Y())};
}

// An edge as it runs around the forward face on one side, and where its image was.
struct DividedSide {
  TopoDS_Edge edge;
  Handle(Geom_Surface) surface;
  TopLoc_Location place;
  gp_Pnt2d middle;
};

// The simple curve along which the surface was divided; null where there is none.
CurvePiece CurveOfDivision(const Handle(Geom_Surface) & surface, const Handle(Geom2d_Curve) & image, double first,
                           double last) {
  // A swept surface has the cut as one of its own lines of constant u. For others, CurveThrough
  // gets places along the image, with a share of 0 at its start and 1 at its end.
  if (surface->IsKind(STANDARD_TYPE(Geom_SweptSurface))) return OutlineAt(surface, image, first, last);
  CurvePiece piece = CurveThrough([&](double share) {
    const gp_Pnt2d at = image->Value(first + share * (last - first));
    return surface->Value(at.X(), at.Y());
  });
  // A spline would be no gain over the curve that the edge has already.
  if (piece.curve->IsKind(STANDARD_TYPE(Geom_BSplineCurve))) piece.curve.Nullify();
  return piece;
}

// Collects both sides without touching the edge, so that an early return leaves it as it was. Then
// the curve is exchanged, and the images are made anew from it, since the old ones follow the
// parameters of the spline.
void StraightenCurve(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  std::vector<DividedSide> sides;
  CurvePiece piece;
  for (const TopoDS_Shape& face : faces)
    for (const TopoDS_Edge& own : EachEdge(face.Oriented(TopAbs_FORWARD))) {
      if (!own.IsSame(edge)) continue;
      DividedSide side{own, {}, {}, {}};
      side.surface = BRep_Tool::Surface(TopoDS::Face(face), side.place);
      const bool isSimple = side.surface->IsKind(STANDARD_TYPE(Geom_SweptSurface)) ||
                            side.surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface));
      // A free form or a moved face adds no side, and with fewer than two sides the edge keeps its
      // curve.
      if (!isSimple || !side.place.IsIdentity()) continue;
      double first = 0, last = 0;
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(own, side.surface, side.place, first, last);
      if (image.IsNull()) continue;  // the division may lose one at a pole
      side.middle = image->Value((first + last) / 2);
      sides.push_back(side);
      if (piece.curve.IsNull()) piece = CurveOfDivision(side.surface, image, first, last);
    }
  const auto isFlat = [](const DividedSide& side) { return side.surface->IsKind(STANDARD_TYPE(Geom_Plane)); };
  if (sides.size() != 2 || piece.curve.IsNull() || std::ranges::any_of(sides, isFlat)) return;
  DropImages(edge);
  const BRep_Builder builder;
  builder.UpdateEdge(edge, piece.curve, Precision::Confusion());
  builder.Range(edge, piece.first, piece.last);
  for (const DividedSide& side : sides)
    AddImage(side.edge, ImageOn(Sheet(side.surface), piece, side.middle), side.surface, side.place);
}

// The lines along which a surface was divided come as splines even where they are straight or round; others could not
// be extended later.
void StraightenCurves(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_EDGE);
  TopTools_IndexedDataMapOfShapeListOfShape faces;
  TopExp::MapShapesAndAncestors(after, TopAbs_EDGE, TopAbs_FACE, faces);
  for (int i = 1; i <= faces.Extent(); i++) {
    const TopoDS_Edge edge = TopoDS::Edge(faces.FindKey(i).Oriented(TopAbs_FORWARD));
    double first = 0, last = 0;
    // Just edges that the division made between two faces come into question; splines of the given
    // shape stay.
    if (known.Contains(edge) || BRep_Tool::Degenerated(edge) || faces(i).Extent() != 2) continue;
    if (BRep_Tool::Curve(edge, first, last)->IsKind(STANDARD_TYPE(Geom_BSplineCurve))) StraightenCurve(edge, faces(i));
  }
}

// Trimmed surfaces may be nested, so this goes down to one that is not trimmed.
Handle(Geom_Surface) WholeSurface(const Handle(Geom_Surface) & surface) {
  const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface);
  return trimmed.IsNull() ? surface : WholeSurface(trimmed->BasisSurface());
}

// Closed spline surfaces go on round and round from now on, as cylinders do. Faces on one surface stay on one.
class RoundSurfaces {
 public:
  // The change is made to a copy, which leaves the surface of the given shape as it was, and the
  // map hands out the same copy whenever that surface comes again. A spline closed in u alone
  // becomes periodic in u alone; one with nothing left to close comes back itself.
  Handle(Geom_Surface) Of(const Handle(Geom_Surface) & surface) {
    const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface);
    if (spline.IsNull()) return surface;
    const bool inU = spline->IsUClosed() && !spline->IsUPeriodic(), inV = spline->IsVClosed() && !spline->IsVPeriodic();
    if (!inU && !inV) return surface;
    Handle(Geom_BSplineSurface)& round = _Rounds[spline];
    if (!round.IsNull()) return round;
    round = Handle(Geom_BSplineSurface)::DownCast(spline->Copy());
    if (inU) round->SetUPeriodic();
    if (inV) round->SetVPeriodic();
    return round;
  }

 private:
  std::map<Handle(Geom_BSplineSurface), Handle(Geom_BSplineSurface)> _Rounds;
};

// The kernel's own one crashes on extrusions and surfaces of revolution, unless it may make new surfaces for the
// pieces. Those of splines would end where their face does, so that this could not grow.
class SurfaceSplitter : public ShapeUpgrade_SplitSurface {
 public:
  explicit SurfaceSplitter(RoundSurfaces& rounds) : _Rounds(rounds) {}

  // For swept and spline surfaces the pieces are windows on one whole surface, which
  // UntrimSurfaces takes away later. This way is open just without segmenting, which DivideBy
  // turns off.
  void Build(const Standard_Boolean segment) override {
    const Handle(Geom_Surface) given = WholeSurface(mySurface);
    const bool stays =
        given->IsKind(STANDARD_TYPE(Geom_SweptSurface)) || given->IsKind(STANDARD_TYPE(Geom_BSplineSurface));
    if (segment || !stays) return ShapeUpgrade_SplitSurface::Build(segment);
    const Handle(Geom_Surface) whole = _Rounds.Of(given);
    // The split values include both ends: u at 0, 3 and 6 with v at 0 and 1 give two rows and one
    // column.
    const int rows = myUSplitValues->Length() - 1, columns = myVSplitValues->Length() - 1;
    Handle(TColGeom_HArray2OfSurface) pieces = new TColGeom_HArray2OfSurface(1, rows, 1, columns);
    for (int i = 1; i <= rows; i++)
      for (int j = 1; j <= columns; j++)
        pieces->SetValue(
            i, j,
            new Geom_RectangularTrimmedSurface(whole, myUSplitValues->Value(i), myUSplitValues->Value(i + 1),
                                               myVSplitValues->Value(j), myVSplitValues->Value(j + 1)));
    myResSurfaces = new ShapeExtend_CompositeSurface(pieces);
    // Reports a division just where there is more than one piece.
    if (rows * columns > 1) myStatus |= ShapeExtend::EncodeStatus(ShapeExtend_DONE1);
  }

 private:
  RoundSurfaces& _Rounds;
};

class ClosedFaceDivider : public ShapeUpgrade_ClosedFaceDivide {
 public:
  // The splitters refer to the surfaces kept here, so the divider has to outlive them. They are
  // mutable because this method is const.
  Handle(ShapeUpgrade_SplitSurface) GetSplitSurfaceTool() const override { return new SurfaceSplitter(_Rounds); }

 private:
  mutable RoundSurfaces _Rounds;
};

template <class Divider>
KernelResult Divide(const TopoDS_Shape& shape) {
  Divider divider(shape);
  // One cut for a closed direction, so that a full cylinder comes out as two halves.
  divider.SetNbSplitPoints(1);
  if constexpr (std::is_same_v<Divider, ShapeUpgrade_ShapeDivideClosed>)
    divider.SetSplitFaceTool(new ClosedFaceDivider);
  return DivideBy(divider, shape);
}

// Whether a closed face runs on in a neighbour on one and the same surface: as a general fuse leaves them, and as files
// have them that were divided where two moulds part.
bool RunsOnInNeighbours(const TopoDS_Shape& shape) {
  // The first curved face met at an edge, and whether that face is closed.
  NCollection_DataMap<TopoDS_Shape, std::pair<TopoDS_Face, bool>, TopTools_ShapeMapHasher> owners;
  for (const TopoDS_Face& face : EachFace(shape)) {
    if (IsFlat(face)) continue;
    TopLoc_Location place, otherPlace;
    const bool isClosed = HasSeam(face);
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      // A seam meets its own face a second time, which must not count as a neighbour. Of two
      // different faces, either may be the closed one, whichever comes first.
      const auto* owner = owners.Seek(edge);
      if (!owner)
        owners.Bind(edge, {face, isClosed});
      else if ((isClosed || owner->second) && !owner->first.IsSame(face) &&
               BRep_Tool::Surface(owner->first, otherPlace) == BRep_Tool::Surface(face, place))
        return true;
    }
  }
  return false;
}

}  // namespace

// The curve in space stays. Remove moves the iterator on to the next entry, so calling Next in
// that branch as well would skip one.
void DropImages(const TopoDS_Edge& edge) {
  BRep_ListOfCurveRepresentation& curves = StoredCurvesOf(edge);
  for (BRep_ListIteratorOfListOfCurveRepresentation it(curves); it.More();)
    if (it.Value()->IsCurveOnSurface())
      curves.Remove(it);
    else
      it.Next();
}

// A full cylinder counts through the seam in its wall; half a cylinder does not.
bool HasClosedFace(const TopoDS_Shape& shape) {
  return std::ranges::any_of(EachFace(shape), HasSeam);
}

bool HasClosedEdge(const TopoDS_Shape& shape) {
  return std::ranges::any_of(EachEdge(shape), IsClosedEdge);
}

// The largest distance found between the curve in space and the images of the edge. Whether the
// check passed does not matter here, so its answer is dropped.
double DeviationOf(const TopoDS_Edge& edge) {
  double deviation = 0;
  ShapeAnalysis_Edge().CheckSameParameter(edge, deviation);
  return deviation;
}

// Makes the curve and the images of new edges agree. Images are made anew beyond a limit: 1e-6 at
// a tolerance of 1e-7, but 1.5e-5 at one of 1e-5. What deviation remains after that is left to
// AdmitDeviation, which therefore comes last.
void CompleteEdges(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_EDGE);
  TopTools_IndexedDataMapOfShapeListOfShape faces;
  TopExp::MapShapesAndAncestors(after, TopAbs_EDGE, TopAbs_FACE, faces);
  for (int i = 1; i <= faces.Extent(); i++) {
    const TopoDS_Edge edge = TopoDS::Edge(faces.FindKey(i).Oriented(TopAbs_FORWARD));
    if (known.Contains(edge) || BRep_Tool::Degenerated(edge)) continue;
    // The deviation is measured at equal parameters, so the curve and the images need the same
    // range first.
    if (!BRep_Tool::SameRange(edge)) BRepLib::SameRange(edge);
    // Sooner than the kernel admits the deviation, and the ends with it.
    if (DeviationOf(edge) > std::max(ROUGH_IMAGE, 1.5 * BRep_Tool::Tolerance(edge))) RenewImages(edge, faces(i));
    if (!BRep_Tool::SameParameter(edge)) BRepLib::SameParameter(edge);
    AdmitDeviation(edge);
  }
}

// A trimmed surface has the parameters of the one it was cut from, so the images move over to that
// one unchanged.
void UntrimSurfaces(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_FACE);
  std::set<const Geom_Surface*> given;
  for (int i = 1; i <= known.Extent(); i++) {
    TopLoc_Location place;
    given.insert(BRep_Tool::Surface(TopoDS::Face(known(i)), place).get());
  }
  const BRep_Builder builder;
  for (const TopoDS_Face& each : EachFace(after)) {
    if (known.Contains(each)) continue;
    // Shares its content with the face in the shape, so that the changes below reach `after`.
    const TopoDS_Face face = TopoDS::Face(each.Oriented(TopAbs_FORWARD));
    TopLoc_Location place;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
    const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface);
    if (trimmed.IsNull()) continue;
    const Handle(Geom_Surface) whole = trimmed->BasisSurface();
    for (const TopoDS_Edge& current : EachEdge(face)) {
      // Looked up on the surface that the face has now, so the old image may not be removed
      // sooner, and UpdateFace waits until the loop is done.
      const auto [image, first, last] = ImageOn(face, current);
      if (image.IsNull()) continue;
      // Other faces may still lie on a trimmed surface that came with the given shape, and need
      // the image there.
      if (!given.contains(surface.get()))
        builder.UpdateEdge(current, Handle(Geom2d_Curve)(), surface, place, BRep_Tool::Tolerance(current));
      AddImage(current, image, whole, place);
      builder.Range(current, whole, place, first, last);
    }
    builder.UpdateFace(face, whole, place, BRep_Tool::Tolerance(face));
    // The flag would say that the face fills its surface up to the natural bounds, which need not
    // hold on the whole one.
    builder.NaturalRestriction(face, false);
  }
}

// Faces that run on in a neighbour lose pieces when they are divided: each face gets a surface of its own first.
KernelResult DivideFaces(const TopoDS_Shape& shape) {
  if (!RunsOnInNeighbours(shape)) return Divide<ShapeUpgrade_ShapeDivideClosed>(shape);
  // The history starts with the copying, and that of the division is added, so that it leads from
  // the given shape to the final pieces.
  BRepBuilderAPI_Copy copy(shape);
  KernelResult apart = StepOf({shape}, copy.Shape(), ImagesOf(copy));
  apart.Then(Divide<ShapeUpgrade_ShapeDivideClosed>(apart.shape));
  return apart;
}

KernelResult DivideBy(ShapeUpgrade_ShapeDivide& divider, const TopoDS_Shape& shape) {
  KernelResult result;
  divider.SetSurfaceSegmentMode(false);
  // Also false when there was nothing to divide. The shape then goes back as it came, with no
  // replacements noted.
  if (!divider.Perform()) {
    result.shape = shape;
    return result;
  }
  result.shape = divider.Result();
  // Untrimming comes first, because StraightenCurves knows swept and elementary surfaces just
  // without a window around them. CompleteEdges follows both, so that it also checks the new
  // curves against their images.
  UntrimSurfaces(shape, result.shape);
  StraightenCurves(shape, result.shape);
  CompleteEdges(shape, result.shape);
  // As the steps above changed the pieces in place, the replacements in the context still lead to
  // the finished ones.
  NoteReplacements(shape, divider.GetContext(), *result.history);
  return result;
}

KernelResult DivideEdges(const TopoDS_Shape& shape) {
  return Divide<ShapeUpgrade_ShapeDivideClosedEdges>(shape);
}

}  // namespace kernel
