/*
 * Finds the wire to fill, sorts the requested contacts into those on the border and those on inner
 * edges, and lets the kernel build the filling. The result is then tested against the fill type
 * and the flat mode. Whatever does not fit is thrown as a KernelFailure with the shapes concerned,
 * from within ZavRunAlgorithm.
 */
#include "ZavTopologicalAutomaticFill.h"

#include <BRepBuilderAPI_MakeWire.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "FaceGraph.h"
#include "FillWireKernel.h"
#include "OperatorKernel.h"
#include "OutcomeKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavCellKernel.h"

static TopoDS_Edge EdgeOf(const ZavEdge* edge) {
  return TopoDS::Edge(edge->GetKernel().shape);
}

static TopoDS_Wire WireOf(const ZavBody& body, const ZavListPtrZavEdge& edges) {
  const TopoDS_Shape& shape = ZavShapeOf(body);
  // Without edges the body itself has to hold a wire, and the first one found is taken.
  if (edges.IsEmpty()) {
    const TopExp_Explorer wire(shape, TopAbs_WIRE);
    if (!wire.More()) throw KernelFailure("the wire is not closed", {shape});
    return TopoDS::Wire(wire.Current());
  }
  ZavCheckCells(body, edges);
  TopTools_ListOfShape all;
  for (const ZavEdge* edge : edges)
    if (edge) all.Append(EdgeOf(edge));
  BRepBuilderAPI_MakeWire wire;
  // MakeWire accepts the edges of a list in any order, as long as they connect.
  wire.Add(all);
  if (!wire.IsDone()) throw KernelFailure("the edges do not make one wire", {all.begin(), all.end()});
  return wire.Wire();
}

ZavBody* ZavTopologicalAutomaticFill::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Fill", "TopOpIntBadTopology", [&] {
    std::vector<FillingContact> contacts, through;
    for (const ZavEdge* edge : _InnerEdges)
      if (edge) through.push_back({EdgeOf(edge)});
    for (const Contact& contact : _Contacts) {
      const FillingContact smooth{EdgeOf(contact.edge), TopoDS::Face(contact.face->GetKernel().shape),
                                  contact.continuity};
      // IsSame ignores orientation, so an edge is recognised also when it runs the other way.
      const auto isInner = [&](const FillingContact& inner) { return inner.edge.IsSame(smooth.edge); };
      const auto inner = std::find_if(through.begin(), through.end(), isInner);
      // A contact on an inner edge replaces the plain entry; otherwise the edge would count as
      // border too.
      if (inner != through.end())
        *inner = smooth;
      else
        contacts.push_back(smooth);
    }
    const TopoDS_Wire wire = WireOf(*_Body, _Edges);
    // The surrounding faces are consulted only when the caller set neither contacts nor inner
    // edges.
    if (contacts.empty() && through.empty()) contacts = WallAround(ZavShapeOf(*_Body), wire);
    const bool isSimple = _Type == ZavTopologicalFillType_analytic;
    const KernelResult result = _FlatFaceMode ? FillWire(wire) : FillWire(wire, contacts, through);
    const TopoDS_Face face = TopoDS::Face(TopExp_Explorer(result.shape, TopAbs_FACE).Current());
    if (!IsSound(face, [](auto&) { return false; })) throw KernelFailure("the wire cannot be filled", {wire});
    const SurfaceKind kind = FormOf(face).kind;
    // The kind is that of the first face alone, so a single plane also needs the count of faces.
    const bool isOnePlane = kind == SurfaceKind::Plane && FacesIn(result.shape).size() == 1;
    if ((_FlatFaceMode || _Type == ZavTopologicalFillType_powerplane) && !isOnePlane)
      throw KernelFailure("no plane fills the hole", {wire});
    if (isSimple && kind == SurfaceKind::Free) throw KernelFailure("no simple surface fills the hole", {wire});
    return result;
  });
}
