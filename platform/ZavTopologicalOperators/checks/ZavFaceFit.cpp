/*
 * Measures how far the two faces of an edge gape and bend, at points along it, on a face graph
 * built once per body.
 */
#include "ZavFaceFit.h"

#include <algorithm>
#include <cmath>

#include "FaceGraph.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"

struct ZavFaceFit::Graph : FaceGraph {
  using FaceGraph::FaceGraph;
};

ZavFaceFit::ZavFaceFit(const ZavBody& body) : _Graph(std::make_unique<Graph>(ZavShapeOf(body))) {}
ZavFaceFit::~ZavFaceFit() = default;

bool ZavFaceFit::Measure(const ZavEdge& edge, double& gap, double& bend) const {
  constexpr int Steps = 16;
  const int link = _Graph->FindLink(ZavEdgeOf(edge));
  // An unknown edge or one with a single face leaves gap and bend untouched.
  if (link < 0 || _Graph->Links()[link].second < 0) return false;
  const FaceGraph::Link& at = _Graph->Links()[link];
  const TopoDS_Face &first = _Graph->Face(at.first), &second = _Graph->Face(at.second);
  gap = bend = 0;
  // Both ends count, which makes 17 points.
  for (int i = 0; i <= Steps; i++) {
    const double fraction = double(i) / Steps, parameter = ParameterAt(at.edge, fraction);
    // Each face is evaluated at the same edge parameter, so the distance is what separates the
    // surfaces there.
    const gp_Pnt one = PointAt(first, ParameterOn(first, at.edge, parameter));
    gap = std::max(gap, one.Distance(PointAt(second, ParameterOn(second, at.edge, parameter))));
    bend = std::max(bend, std::abs(BendAt(*_Graph, link, fraction)));
  }
  return true;
}
