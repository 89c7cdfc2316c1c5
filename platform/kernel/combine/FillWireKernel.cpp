#include "FillWireKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepLib.hxx>
#include <BRepLib_FindSurface.hxx>
#include <BRepOffsetAPI_MakeFilling.hxx>
#include <GeomConvert.hxx>
#include <GeomFill_BSplineCurves.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Edge.hxx>
#include <ShapeFix_Shape.hxx>
#include <Standard_ErrorHandler.hxx>

#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimpleFillingsKernel.h"

inline namespace kernel {

namespace {

// A free form that has lost its way leaves its border far behind.
bool LeavesBehind(const TopoDS_Face& face, const TopoDS_Wire& border) {
  Bnd_Box around = BoxOf(border);
  around.Enlarge(std::sqrt(around.SquareExtent()) / 2);
  const Bnd_Box box = BoxOf(face);
  return around.IsOut(box.CornerMin()) || around.IsOut(box.CornerMax());
}

// A plain blend between four edges, which get images on it. Null for other wires, and where it is not sound.
TopoDS_Face BlendBetween(const TopoDS_Wire& wire) {
  std::vector<Handle(Geom_BSplineCurve)> sides;
  for (TopExp_Explorer it(wire, TopAbs_EDGE); it.More(); it.Next()) {
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(it.Current()), first, last);
    if (curve.IsNull()) return {};
    sides.push_back(GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, first, last)));
  }
  if (sides.size() != 4) return {};
  try {
    OCC_CATCH_SIGNALS
    GeomFill_BSplineCurves blend;
    blend.Init(sides[0], sides[1], sides[2], sides[3], GeomFill_StretchStyle);
    for (const TopoDS_Shape& border : {TopoDS_Shape(wire), wire.Reversed()}) {
      TopoDS_Face face;
      BRep_Builder().MakeFace(face, blend.Surface(), LengthTolerance);
      BRep_Builder().Add(face, border);
      for (TopExp_Explorer it(wire, TopAbs_EDGE); it.More(); it.Next()) {
        ShapeFix_Edge().FixAddPCurve(TopoDS::Edge(it.Current()), face, false);
        BRepLib::SameParameter(TopoDS::Edge(it.Current()), 1e-5);
      }
      if (MeasureArea(face).amount > 0 && IsSound(face, [](auto&) { return false; })) return face;
    }
    return {};
  } catch (const Standard_Failure& failure) {  // the ends of the edges are not exactly at one place
    Heed(failure);
    return {};
  }
}

// Where a filling would have to bend far out of the wire's own plane, the kernel gives a sharp one instead.
bool RunsOnSmoothly(const TopoDS_Face& filling, const FillingContact& contact) {
  constexpr double MostBend = 0.05;
  const gp_Pnt middle = MiddlePoint(contact.edge);
  return OutwardNormal(filling, middle).IsParallel(OutwardNormal(contact.face, middle), MostBend);
}

bool IsSmooth(const FillingContact& contact) {
  return contact.continuity > 0 && !contact.face.IsNull();
}

KernelResult FillFreely(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts,
                        const std::vector<FillingContact>& through) {
  return Guarded("the wire cannot be filled", {wire}, [&] {
    const bool isFree = through.empty() && std::ranges::none_of(contacts, IsSmooth);
    BRepBuilderAPI_Copy own(wire);
    const TopoDS_Face blend = isFree ? BlendBetween(TopoDS::Wire(own.Shape())) : TopoDS_Face();
    BRepOffsetAPI_MakeFilling filling;
    const auto add = [&](const FillingContact& contact, bool isBorder) {
      if (!IsSmooth(contact))
        filling.Add(contact.edge, GeomAbs_C0, isBorder);
      else
        filling.Add(contact.edge, contact.face, contact.continuity > 1 ? GeomAbs_G2 : GeomAbs_G1, isBorder);
    };
    for (TopExp_Explorer it(wire, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(it.Current());
      const auto found = std::find_if(contacts.begin(), contacts.end(), [&](auto& c) { return c.edge.IsSame(edge); });
      add(found == contacts.end() ? FillingContact{edge} : *found, true);
    }
    for (const FillingContact& each : through) add(each, false);
    filling.Build();
    // Between edges that bend much the kernel's fillings can lose their way.
    if (!blend.IsNull() &&
        (!filling.IsDone() || MeasureArea(filling.Shape()).amount > 1.02 * MeasureArea(blend).amount))
      return OutcomeOf({wire}, blend, ImagesOf(own));
    if (!filling.IsDone()) throw KernelFailure("the wire cannot be filled", {wire});
    KernelResult result = OutcomeOf({wire}, filling);
    const auto faceOf = [](const TopoDS_Shape& shape) {
      return TopoDS::Face(TopExp_Explorer(shape, TopAbs_FACE).Current());
    };
    if (LeavesBehind(faceOf(result.shape), wire)) throw KernelFailure("the wire cannot be filled", {wire});
    if (!IsSound(faceOf(result.shape), [](auto&) { return false; })) {
      ShapeFix_Shape repair(result.shape);
      repair.Perform();
      const Handle(ShapeBuild_ReShape) changes = repair.Context();
      result.Then(StepOf({result.shape}, repair.Shape(),
                         {[&](const TopoDS_Shape& cell) {
                            TopTools_ListOfShape images;
                            images.Append(changes->Apply(cell));
                            return images;
                          },
                          [](auto&) { return TopTools_ListOfShape(); }}));
    }
    for (const FillingContact& contact : contacts)
      if (IsSmooth(contact) && !RunsOnSmoothly(faceOf(result.shape), contact))
        throw KernelFailure("no face fills the wire that smoothly", {contact.edge});
    return result;
  });
}

}  // namespace

TopoDS_Face PlanarFace(const TopoDS_Wire& wire) {
  const BRepLib_FindSurface finder(wire, -1, Standard_True);
  if (!finder.Found()) return {};
  BRepBuilderAPI_MakeFace maker(wire, Standard_True);
  return maker.IsDone() ? maker.Face() : TopoDS_Face();
}

KernelResult FillWire(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts,
                      const std::vector<FillingContact>& through, bool exact) {
  CheckGiven({wire});
  if (!BRep_Tool::IsClosed(wire)) throw KernelFailure("the wire is not closed", {wire});
  const auto simple = [&](const TopoDS_Shape& filling) {
    const auto grownOut = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape faces;
      for (TopExp_Explorer face(filling, TopAbs_FACE); cell.ShapeType() == TopAbs_EDGE && face.More(); face.Next())
        faces.Append(face.Current());
      return faces;
    };
    return OutcomeOf({wire}, filling, {[](auto&) { return TopTools_ListOfShape(); }, grownOut});
  };
  if (!through.empty()) return FillFreely(wire, contacts, through);
  if (std::ranges::none_of(contacts, IsSmooth))
    if (const TopoDS_Face face = PlanarFace(wire); !face.IsNull()) return simple(face);
  // No free form has the curvature of a ball or cylinder all around.
  const auto keepsCurvature = [](const FillingContact& contact) { return IsSmooth(contact) && contact.continuity > 1; };
  if (exact || std::ranges::any_of(contacts, keepsCurvature))
    if (const TopoDS_Shape face = FillOnCommonSurface(wire, contacts); !face.IsNull()) return simple(face);
  // Free forms over circles come out flat, sharp or not at all, depending on the radius.
  if (const TopoDS_Shape dome = DomeOver(wire, contacts); !dome.IsNull()) return simple(dome);
  return FillFreely(wire, contacts, {});
}

}  // namespace kernel
