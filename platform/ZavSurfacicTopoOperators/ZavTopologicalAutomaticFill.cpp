#include "ZavTopologicalAutomaticFill.h"

#include <BRepBuilderAPI_MakeWire.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "ZavCellKernel.h"

static TopoDS_Edge EdgeOf(const ZavEdge* edge) {
  return TopoDS::Edge(edge->GetKernel().shape);
}

static TopoDS_Wire WireOf(const ZavBody& body, const ZavListPtrZavEdge& edges) {
  const TopoDS_Shape& shape = ZavShapeOf(body);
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
  wire.Add(all);
  if (!wire.IsDone()) throw KernelFailure("the edges do not make one wire", {all.begin(), all.end()});
  return wire.Wire();
}

ZavBody* ZavTopologicalAutomaticFill::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Fill", "TopOpIntBadTopology", [&] {
    std::vector<FillingContact> contacts;
    for (const Contact& contact : _Contacts)
      contacts.push_back({EdgeOf(contact.edge), TopoDS::Face(contact.face->GetKernel().shape), contact.continuity});
    std::vector<TopoDS_Edge> through;
    for (const ZavEdge* edge : _InnerEdges)
      if (edge) through.push_back(EdgeOf(edge));
    return FillWire(WireOf(*_Body, _Edges), contacts, through);
  });
}
