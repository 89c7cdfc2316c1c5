/*
 * Turns draft domains into kernel drafts and runs them together on the solid. A domain with a
 * neutral plane gives one draft for all its faces. With a neutral body, Hinges gathers the neutral
 * faces or edges once for the domain and then finds for each face the plane or the edges that it
 * turns about. A face without any hinge makes the whole operation fail.
 */
#include "ZavIPJexDynAdvancedDraft.h"

#include <BRepAdaptor_Curve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <array>
#include <cmath>

#include "DraftKernel.h"
#include "FaceGraph.h"
#include "OperatorKernel.h"
#include "ShapeQueriesKernel.h"
#include "SlopeKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavBevelsToKeep.h"
#include "ZavMathKernel.h"

namespace {

// The plane that cuts the faces beside an edge there.
gp_Pln PlaneOf(const TopoDS_Edge& edge, const gp_Dir& direction) {
  // A line lies in many planes, so the one square to the rest of the pulling direction is taken:
  // for a line along x and a pull of (0.6, 0, 0.8), the part along x is dropped and the normal is
  // z. Other curves bring their own plane. A pull along the line leaves no normal, hence the
  // check.
  const CurveForm form = FormOf(edge);
  if (form.kind != CurveKind::Line) return gp_Pln(form.frame.Location(), form.frame.Direction());
  const gp_Vec along = form.frame.Direction(), up = direction;
  const gp_Vec across = up - along * along.Dot(up);
  if (across.Magnitude() < 1e-9) throw KernelFailure("the neutral edge runs along the pulling direction", {edge});
  return gp_Pln(form.frame.Location(), across);
}

// What stays where it is: faces, or edges. A face is hinged on the plane of the flat one that it touches, else on the
// edges where it meets it.
class Hinges {
 public:
  // The edges of the neutral body count only when it has no faces. A curved face that belongs to
  // the solid brings the faces that continue it.
  Hinges(const TopoDS_Shape& solid, const ZavBody& neutral, const gp_Dir& direction)
      : _Graph(solid), _Direction(direction) {
    ZavListPtrZavCell cells;
    neutral.GetAllCells(neutral.GetNbCells(2) ? 2 : 1, cells);
    for (const ZavCell* cell : cells) {
      const TopoDS_Shape& shape = ZavShapeOf(*cell);
      // Both halves of a round ground.
      if (!IsFlat(shape) && _Graph.FindFace(shape) >= 0)
        for (const TopoDS_Face& part : ContinuedFace(_Graph, TopoDS::Face(shape))) AddOnce(part);
      else
        AddOnce(shape);
    }
  }

  // Looks for a hinge in a fixed order: a flat neutral face that shares an edge, then shared
  // edges, then edges that merely lie on the face, and last the common plane of all neutral faces.
  // The result holds either a plane or edges, not both.
  SlopeHinge For(const TopoDS_Face& face) const {
    TopTools_IndexedMapOfShape own;
    const auto isNeutral = [&](const TopoDS_Face& part) {
      return std::ranges::any_of(_Cells, [&](const TopoDS_Shape& cell) { return cell.IsSame(part); });
    };
    // Neutral parts are left out, because their own edges would otherwise all pass for edges
    // shared with the face.
    for (const TopoDS_Face& part : ContinuedFace(_Graph, face))
      if (!isNeutral(part)) TopExp::MapShapes(part, TopAbs_EDGE, own);
    SlopeHinge hinge;
    for (const TopoDS_Shape& cell : _Cells) {
      TopTools_IndexedMapOfShape edges;
      TopExp::MapShapes(cell, TopAbs_EDGE, edges);
      for (int i = 1; i <= edges.Extent(); i++) {
        if (!own.Contains(edges(i))) continue;
        // Wins at once, even over edges already collected from other cells. An upright face is
        // passed over here because its plane runs along the pulling direction; its shared edge
        // serves instead.
        if (IsFlat(cell) && !IsUpright(cell)) return {FlatPlane(cell), {}};
        hinge.edges.push_back(TopoDS::Edge(edges(i)));
      }
    }
    // Fixed before the loop, so that the search for edges lying on the face collects all of them
    // and does not stop at the first.
    const bool touches = !hinge.edges.empty();
    for (const TopoDS_Shape& cell : _Cells)
      for (TopExp_Explorer edge(cell, TopAbs_EDGE); edge.More() && !touches; edge.Next())
        if (!IsFlat(cell) && LiesOn(TopoDS::Edge(edge.Current()), face))
          hinge.edges.push_back(TopoDS::Edge(edge.Current()));
    // The first edge alone decides whether a plane can stand for the hinge.
    if (!hinge.edges.empty() && HasPlane(hinge.edges[0], face)) return {PlaneOf(hinge.edges[0], _Direction), {}};
    if (!hinge.edges.empty()) return hinge;
    const auto continuesFirst = [&](const TopoDS_Shape& other) {
      return IsFlat(other) && OnSameSurface(TopoDS::Face(other), TopoDS::Face(_Cells[0]));
    };
    // Without any edge, one plane must serve for all neutral cells. The first cell is tested as
    // well, so a single curved face or a bare edge is refused too. The test for an empty list
    // comes first, as the lambda reads the first cell.
    if (_Cells.empty() || !std::all_of(_Cells.begin(), _Cells.end(), continuesFirst))
      throw KernelFailure("the face touches nothing that it could be hinged on", {face});
    return {FlatPlane(_Cells[0]), {}};
  }

  std::vector<TopoDS_Face> GetFaces() const {
    std::vector<TopoDS_Face> faces;
    for (const TopoDS_Shape& cell : _Cells)
      if (cell.ShapeType() == TopAbs_FACE) faces.push_back(TopoDS::Face(cell));
    return faces;
  }

 private:
  void AddOnce(const TopoDS_Shape& cell) {
    // IsSame ignores orientation, so a cell met again the other way round is not added twice.
    if (std::ranges::none_of(_Cells, [&](auto& known) { return known.IsSame(cell); })) _Cells.push_back(cell);
  }
  // As the border of a skin between two walls does, which may reach beyond them.
  static bool LiesOn(const TopoDS_Edge& edge, const TopoDS_Face& face) {
    const auto at = [&](double share) { return BRepAdaptor_Curve(edge).Value(ParameterAt(edge, share)); };
    // Only the middle has to lie within the face; the other four points need just be close to its
    // surface.
    return LocateInFace(face, at(0.5)) <= 0 && std::ranges::all_of(std::array{0.1, 0.3, 0.7, 0.9}, [&](double share) {
             return ProjectOnSurface(face, at(share)).distance < LengthTolerance;
           });
  }
  // Whether the wall meets a plane there that it can turn about.
  static bool HasPlane(const TopoDS_Edge& edge, const TopoDS_Face& face) {
    // A circle gives a plane only to a curved wall, such as a cone standing on it. For a flat wall
    // the edge itself is handed on.
    const CurveKind kind = FormOf(edge).kind;
    return kind == CurveKind::Line || (kind == CurveKind::Circle && FormOf(face).kind != SurfaceKind::Plane);
  }
  // A wall that the face bends away from.
  bool IsUpright(const TopoDS_Shape& cell) const {
    return FlatPlane(cell).Axis().Direction().IsNormal(_Direction, SmoothAngle);
  }
  static bool IsFlat(const TopoDS_Shape& cell) {
    return cell.ShapeType() == TopAbs_FACE && FormOf(TopoDS::Face(cell)).kind == SurfaceKind::Plane;
  }
  static gp_Pln FlatPlane(const TopoDS_Shape& cell) { return gp_Pln(FormOf(TopoDS::Face(cell)).frame); }

  FaceGraph _Graph;
  gp_Dir _Direction;
  std::vector<TopoDS_Shape> _Cells;
};

}  // namespace

ZavBody* ZavIPJexDynAdvancedDraft::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Draft", "TopOpIntBadTopology", [&] {
    std::vector<FaceDraft> drafts;
    for (const ZavDynDraftDomain& domain : _Domains) {
      const gp_Dir direction(KernelVector(domain.pullingDirection));
      const double angle = domain.ribbon.angle.angle;
      const std::vector<TopoDS_Face> faces = ZavFacesOf(*_Body, domain.ribbon.angle.faces),
                                     limits = ZavFacesOf(*_Body, domain.limitingFaces);
      if (domain.neutralPlane) {
        drafts.push_back({faces, gp_Pln(KernelAxes(*domain.neutralPlane)), direction, angle, {}, limits});
        continue;
      }
      if (!domain.neutralBody) throw KernelFailure("nothing is neutral");
      const Hinges hinges(ZavShapeOf(*_Body), *domain.neutralBody, direction);
      // One draft for each face, since neighbours may have different hinges.
      for (const TopoDS_Face& face : faces) {
        const SlopeHinge hinge = hinges.For(face);
        drafts.push_back({{face}, hinge.plane, direction, angle, hinges.GetFaces(), limits, hinge.edges});
      }
    }
    const TopoDS_Shape& solid = ZavShapeOf(*_Body);
    // This way ignores the setting for propagation, which is applied only to the plain draft
    // below.
    if (_BevelsFollow) return DraftWithBevels(solid, drafts, ZavBevelsToKeep(*_Body));
    for (FaceDraft& draft : drafts) draft.alone = !_Propagates;
    return Draft(solid, drafts);
  });
}
