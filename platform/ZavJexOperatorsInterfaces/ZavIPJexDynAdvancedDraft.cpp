#include "ZavIPJexDynAdvancedDraft.h"

#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "DraftKernel.h"
#include "OperatorKernel.h"
#include "ShapeQueriesKernel.h"
#include "ZavMathKernel.h"

namespace {

// What stays where it is: a neutral face, or an edge with a plane that cuts the faces beside it there.
struct Hinge {
  TopoDS_Shape cell;
  gp_Pln plane;
};

gp_Pln PlaneOf(const TopoDS_Face& face) {
  const SurfaceForm form = FormOf(face);
  if (form.kind != SurfaceKind::Plane) throw KernelFailure("the neutral face is not flat", {face});
  return gp_Pln(form.frame);
}

gp_Pln PlaneOf(const TopoDS_Edge& edge, const gp_Dir& direction) {
  const CurveForm form = FormOf(edge);
  if (form.kind == CurveKind::Free) throw KernelFailure("the neutral edge is neither straight nor round", {edge});
  if (form.kind != CurveKind::Line) return gp_Pln(form.frame.Location(), form.frame.Direction());
  const gp_Vec along = form.frame.Direction(), up = direction;
  const gp_Vec across = up - along * along.Dot(up);
  if (across.Magnitude() < 1e-9) throw KernelFailure("the neutral edge runs along the pulling direction", {edge});
  return gp_Pln(form.frame.Location(), across);
}

std::vector<Hinge> HingesOf(const ZavBody& neutral, const gp_Dir& direction) {
  std::vector<Hinge> hinges;
  ZavListPtrZavCell cells;
  neutral.GetAllCells(neutral.GetNbCells(2) ? 2 : 1, cells);
  for (ZavCell* cell : cells) {
    const TopoDS_Shape& shape = ZavShapeOf(*cell);
    hinges.push_back(
        {shape, cell->GetAsFace() ? PlaneOf(TopoDS::Face(shape)) : PlaneOf(TopoDS::Edge(shape), direction)});
  }
  return hinges;
}

const Hinge& FindHinge(const std::vector<Hinge>& hinges, const TopoDS_Face& face) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(face, TopAbs_EDGE, edges);
  const auto touches = [&](const Hinge& hinge) {
    TopTools_IndexedMapOfShape others;
    TopExp::MapShapes(hinge.cell, TopAbs_EDGE, others);
    return std::any_of(others.cbegin(), others.cend(), [&](const TopoDS_Shape& edge) { return edges.Contains(edge); });
  };
  const auto hinge = std::find_if(hinges.begin(), hinges.end(), touches);
  if (hinge != hinges.end()) return *hinge;
  const auto continuesFirst = [&](const Hinge& other) {
    return other.cell.ShapeType() == TopAbs_FACE &&
           OnSameSurface(TopoDS::Face(other.cell), TopoDS::Face(hinges[0].cell));
  };
  if (hinges.empty() || !std::all_of(hinges.begin(), hinges.end(), continuesFirst))
    throw KernelFailure("the face touches nothing that it could be hinged on", {face});
  return hinges[0];
}

}  // namespace

ZavBody* ZavIPJexDynAdvancedDraft::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Draft", "TopOpIntBadTopology", [&] {
    std::vector<FaceDraft> drafts;
    for (const ZavDynDraftDomain& domain : _Domains) {
      const gp_Dir direction(KernelVector(domain.pullingDirection));
      const double angle = domain.ribbon.angle.angle;
      const std::vector<TopoDS_Face> faces = ZavFacesOf(*_Body, domain.ribbon.angle.faces);
      if (domain.neutralPlane) {
        drafts.push_back({faces, gp_Pln(KernelAxes(*domain.neutralPlane)), direction, angle});
        continue;
      }
      if (!domain.neutralBody) throw KernelFailure("nothing is neutral");
      const std::vector<Hinge> hinges = HingesOf(*domain.neutralBody, direction);
      for (const TopoDS_Face& face : faces) drafts.push_back({{face}, FindHinge(hinges, face).plane, direction, angle});
    }
    return Draft(ZavShapeOf(*_Body), drafts);
  });
}
