#include "ToleranceGuard.h"

#include <BRep_TEdge.hxx>
#include <BRep_TVertex.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>

inline namespace kernel {

static std::vector<double> TolerancesOf(const TopTools_IndexedMapOfShape& vertices,
                                        const TopTools_IndexedMapOfShape& edges) {
  std::vector<double> tolerances;
  for (int i = 1; i <= vertices.Extent(); i++) tolerances.push_back(BRep_Tool::Tolerance(TopoDS::Vertex(vertices(i))));
  for (int i = 1; i <= edges.Extent(); i++) tolerances.push_back(BRep_Tool::Tolerance(TopoDS::Edge(edges(i))));
  return tolerances;
}

ToleranceGuard::ToleranceGuard(const TopoDS_Shape& input) {
  TopExp::MapShapes(input, TopAbs_VERTEX, _Vertices);
  TopExp::MapShapes(input, TopAbs_EDGE, _Edges);
  _Were = TolerancesOf(_Vertices, _Edges);
}

bool ToleranceGuard::HaveChanged() const {
  return TolerancesOf(_Vertices, _Edges) != _Were;
}

ToleranceGuard::~ToleranceGuard() {
  if (_Accepted) return;
  auto was = _Were.begin();
  for (int i = 1; i <= _Vertices.Extent(); i++)
    Handle(BRep_TVertex)::DownCast(_Vertices(i).TShape())->Tolerance(*was++);
  for (int i = 1; i <= _Edges.Extent(); i++) Handle(BRep_TEdge)::DownCast(_Edges(i).TShape())->Tolerance(*was++);
}

}  // namespace kernel
