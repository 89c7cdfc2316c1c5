#include "ZavIPJexDynAdvancedFillet.h"

#include <algorithm>

#include "BlendKernel.h"
#include "OperatorKernel.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavTopOpIntError.h"

namespace {

// Where a radius is given, as a share of the length of the chain from the start of its first edge.
double ShareOf(const ZavDynFilletRadius& radius, const ZavListPtrZavEdge& chain) {
  double total = 0, before = 0;
  for (const ZavEdge* edge : chain) total += edge->GetLength();
  ZavVertex* at = chain[1]->GetStartVertex();
  if (chain.Size() > 1 && (at == chain[2]->GetStartVertex() || at == chain[2]->GetEndVertex()))
    at = chain[1]->GetEndVertex();
  for (const ZavEdge* edge : chain) {
    const bool along = edge->GetStartVertex() == at;
    if (radius.GetLocation() == at) return before / total;
    if (radius.GetLocation() == edge)
      return (before + edge->GetLength() * (along ? radius.GetRatio() : 1 - radius.GetRatio())) / total;
    before += edge->GetLength();
    at = along ? edge->GetEndVertex() : edge->GetStartVertex();
  }
  if (radius.GetLocation() != at) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  return 1;
}

FilletRibbon KernelRibbon(const ZavDynEdgeFilletRibbon& ribbon) {
  const bool round = ribbon.GetRadiusType() == ZavFilletRadiusType_Radius &&
                     ribbon.GetFilletSectionType() == ZavFilletSectionType_Circle;
  if (!round) throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  ZavListPtrZavDynFilletRadius radii = ribbon.GetRadii();
  radii.RemoveNulls();
  if (ribbon.GetSupport().IsEmpty() || ribbon.GetSupport().Contains(nullptr) || radii.IsEmpty())
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  FilletRibbon result;
  for (const ZavEdge* edge : ribbon.GetSupport()) result.edges.push_back(ZavEdgeOf(*edge));
  for (const ZavDynFilletRadius* radius : radii) result.radius = std::max(result.radius, radius->GetRadius());
  if (radii.Size() == 1) return result;
  for (const ZavDynFilletRadius* radius : radii)
    result.radii.emplace_back(ShareOf(*radius, ribbon.GetSupport()), radius->GetRadius());
  std::stable_sort(result.radii.begin(), result.radii.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  return result;
}

}  // namespace

ZavBody* ZavIPJexDynAdvancedFillet::Compute() {
  std::vector<FilletRibbon> ribbons;
  for (const ZavDynEdgeFilletRibbon& ribbon : _Ribbons) ribbons.push_back(KernelRibbon(ribbon));
  KernelResult made;
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "Fillet", "TopOpIntBadTopology",
                                    [&] { return made = Fillet(ZavShapeOf(*_Body), ribbons); });
  if (_Tracker && result)
    for (const FilletRibbon& ribbon : ribbons) {
      ZavListPtrZavFace faces;
      for (const TopoDS_Edge& edge : ribbon.edges)
        for (const TopoDS_Shape& face : made.history->Generated(edge))
          if (ZavCell* cell = ZavCellOf(*GetFactory(), face); cell && cell->GetAsFace())
            faces.AppendIfAbsent(cell->GetAsFace());
      _Tracker->AppendRibbon(faces);
    }
  return result;
}
