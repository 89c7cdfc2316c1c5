/*
 * Holds the edges of a fillet, its own copies of the radii given along them, and its settings. The
 * radii live twice: _Radii owns them and _RadiusList shows the same objects as plain pointers, so
 * both must change together. MoveTo carries the radii over to other edges, GetPosition places one
 * along the whole chain, and Stream and UnStream agree on one order of fields.
 */
#include "ZavDynEdgeFilletRibbon.h"

#include "ZavCell.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavMathTransformation.h"
#include "ZavTopOpIntError.h"

ZavDynEdgeFilletRibbon::ZavDynEdgeFilletRibbon(const ZavListPtrZavEdge& edges,
                                               const ZavListPtrZavDynFilletRadius& radii, int propagation,
                                               const ZavListPtrZavEdge& edgesToKeep, int edgeCrossing)
    : _Edges(edges), _EdgesToKeep(edgesToKeep), _Propagation(propagation), _EdgeCrossing(edgeCrossing) {
  SetRadii(radii);
}

// Goes through the assignment because the owned radii have to be cloned, not copied as pointers.
ZavDynEdgeFilletRibbon::ZavDynEdgeFilletRibbon(const ZavDynEdgeFilletRibbon& other) {
  *this = other;
}

ZavDynEdgeFilletRibbon& ZavDynEdgeFilletRibbon::operator=(const ZavDynEdgeFilletRibbon& other) {
  ZavDynFilletRibbon::operator=(other);
  _Edges = other._Edges, _EdgesToKeep = other._EdgesToKeep;
  // Clones again, so that two ribbons share no radius and each can be moved or destroyed alone.
  SetRadii(other._RadiusList);
  _Propagation = other._Propagation, _EdgeCrossing = other._EdgeCrossing;
  _RadiusType = other._RadiusType, _SectionType = other._SectionType, _ConicParameter = other._ConicParameter;
  _Variable = other._Variable, _KeepEdge = other._KeepEdge, _Options = other._Options;
  return *this;
}

void ZavDynEdgeFilletRibbon::SetRadii(const ZavListPtrZavDynFilletRadius& radii) {
  std::vector<std::unique_ptr<ZavDynFilletRadius>> copies;
  // All clones are made before the old radii are released, because the given list may be this
  // ribbon's own _RadiusList, as in a self-assignment. A null entry stays null and keeps its
  // place.
  for (const ZavDynFilletRadius* radius : radii) copies.push_back(radius ? radius->Clone() : nullptr);
  _Radii = std::move(copies);
  _RadiusList.RemoveAll();
  for (const auto& radius : _Radii) _RadiusList.Append(radius.get());
}

// The one that is nearest to a place.
template <class Cell, class Place>
static Cell* NearestOf(const ZavListPtr<Cell>& cells, const ZavMathPoint& to, const Place& placeOf) {
  // Stays null for an empty list; of equally near cells the first one wins, as only a smaller
  // distance replaces it.
  Cell* nearest = nullptr;
  for (Cell* cell : cells)
    if (!nearest || placeOf(cell).DistanceTo(to) < placeOf(nearest).DistanceTo(to)) nearest = cell;
  return nearest;
}

// The way leads from the old places to the new ones. Each radius looks for the new vertex or edge
// nearest to where its old location lands, so the new edges need not come in the old order. They
// must not be empty if a radius sits on an edge.
void ZavDynEdgeFilletRibbon::MoveTo(const ZavListPtrZavEdge& edges, const ZavMathTransformation& way) {
  _Edges = edges;
  ZavListPtrZavVertex vertices;
  for (ZavEdge* edge : edges) vertices.Append(edge->GetStartVertex()), vertices.Append(edge->GetEndVertex());
  for (const auto& radius : _Radii) {
    ZavCell* location = radius ? radius->GetLocation() : nullptr;
    if (!location) continue;
    if (const ZavVertex* vertex = location->GetAsVertex())
      radius->SetLocation(
          NearestOf(vertices, way * vertex->GetPoint(), [](const ZavVertex* each) { return each->GetPoint(); }));
    // Asks the old location, not the new one, so a radius on a vertex is finished here.
    const ZavEdge* edge = location->GetAsEdge();
    if (!edge) continue;
    ZavEdge* now =
        NearestOf(edges, way * edge->GetMiddlePoint(), [](const ZavEdge* each) { return each->GetMiddlePoint(); });
    const ZavMathPoint start = way * edge->GetStartVertex()->GetPoint();
    // The new edge may run the other way. If the old start lands at 100 and the new edge runs from
    // 110 to 100, its end is nearer, so it is turned and a ratio of 0.3 becomes 0.7.
    const bool turned =
        now->GetEndVertex()->GetPoint().DistanceTo(start) < now->GetStartVertex()->GetPoint().DistanceTo(start);
    radius->SetLocation(now);
    if (turned && radius->HasRatio()) radius->SetRatio(1 - radius->GetRatio());
    if (turned && radius->HasDirection()) radius->SetDirection(-radius->GetDirection());
  }
}

// Gives the place of a radius as a share of the chain's whole length, from 0 to 1. The edges must
// be listed one after the other, each joined to the next.
double ZavDynEdgeFilletRibbon::GetPosition(const ZavDynFilletRadius& radius) const {
  if (_Edges.IsEmpty()) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  double total = 0, before = 0;
  for (const ZavEdge* edge : _Edges) total += edge->GetLength();
  // Lists count from 1. The walk begins at the end of the first edge that the second does not
  // touch; a single edge begins at its start vertex.
  ZavVertex* at = _Edges[1]->GetStartVertex();
  if (_Edges.Size() > 1 && (at == _Edges[2]->GetStartVertex() || at == _Edges[2]->GetEndVertex()))
    at = _Edges[1]->GetEndVertex();
  for (const ZavEdge* edge : _Edges) {
    const bool along = edge->GetStartVertex() == at;
    if (radius.GetLocation() == at) return before / total;
    // A ratio counts from the edge's own start, so it is reversed where the walk runs against the
    // edge. With edges 10 and 30 long, ratio 0.25 on the second gives (10 + 7.5) / 40 = 0.4375
    // along it and (10 + 22.5) / 40 = 0.8125 against it.
    if (radius.GetLocation() == edge)
      return (before + edge->GetLength() * (along ? radius.GetRatio() : 1 - radius.GetRatio())) / total;
    before += edge->GetLength();
    at = along ? edge->GetEndVertex() : edge->GetStartVertex();
  }
  // Only the last vertex of the chain is left to match; a location off the chain is refused. In a
  // closed chain that vertex was already met at the beginning and gave 0.
  if (radius.GetLocation() != at) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  return 1;
}

void ZavDynEdgeFilletRibbon::Dump(ZavHoxOutput& output) const {
  output << "  Fillet on edges";
  for (const ZavEdge* edge : _Edges) output << " " << (edge ? edge->GetTag() : 0);
  output << "\n";
  for (const ZavDynFilletRadius* radius : _RadiusList)
    if (radius) radius->Dump(output);
  output << "    Propagation = " << _Propagation << ", RadiusType = " << _RadiusType
         << ", SectionType = " << _SectionType << ", ConicParameter = " << _ConicParameter << "\n";
}

void ZavDynEdgeFilletRibbon::Stream(const ZavGeoFactory*, ZavMathStream& stream, int) const {
  stream.OpenWriteStreamHeader(1, "EdgeFilletRibbon");
  stream.WriteObjects(_Edges, "Edges");
  stream.WriteObjects(_EdgesToKeep, "EdgesToKeep");
  ZavListPtrZavDynFilletRadius radii = _RadiusList;
  // Nulls go from a copy of the list before counting, so that the count equals the number of radii
  // that follow.
  radii.RemoveNulls();
  stream.WriteLong(radii.Size(), "Radii");
  for (const ZavDynFilletRadius* radius : radii) radius->Stream(stream);
  stream.WriteDouble(_ConicParameter, "ConicParameter");
  // These numbers carry no names of their own: their order is the format, and UnStream takes them
  // in the same order.
  stream.Write(ZavListVal<int>{_Propagation, _EdgeCrossing, _RadiusType, _SectionType, _Variable, _KeepEdge,
                               _Options.segmentation, _Options.relimitation, _Options.maximum, _Options.sewing,
                               _Options.automaticPropagation, _Options.sameConvexity, _Options.notchRelimitation,
                               GetReconfigFillFunction()},
               "Settings");
  stream.CloseWriteStreamHeader();
}

void ZavDynEdgeFilletRibbon::UnStream(const ZavGeoFactory& factory, ZavMathStream& stream, int, double scale) {
  ZavDynEdgeFilletRibbon read;
  stream.OpenReadStreamHeader(1, "EdgeFilletRibbon");
  stream.ReadObjects(factory, read._Edges, "Edges");
  stream.ReadObjects(factory, read._EdgesToKeep, "EdgesToKeep");
  for (int left = stream.ReadCount("Radii"); left > 0; --left) {
    read._Radii.push_back(ZavDynFilletRadius::CreateFromStream(factory, stream, scale));
    // The plain pointer stays good while _Radii grows, since only the owning pointers move.
    read._RadiusList.Append(read._Radii.back().get());
  }
  stream.ReadDouble(read._ConicParameter, "ConicParameter");
  ZavListVal<int> settings;
  // Without settings the defaults of a new ribbon stay.
  if (stream.Read(settings, "Settings")) {
    int i = 0;
    // Steps first and reads then, because the list counts from 1.
    const auto next = [&] { return settings[++i]; };
    read._Propagation = next(), read._EdgeCrossing = next(), read._RadiusType = next(), read._SectionType = next();
    read._Variable = next(), read._KeepEdge = next();
    // Braces evaluate their entries from left to right, which keeps the calls in step with the
    // written order; arguments in parentheses would not promise that.
    read._Options = {next(), next(), next(), next(), next() != 0, next() != 0, next() != 0};
    read.SetReconfigFillFunction(next() ? ZavDynC1SingleFaceFilling : ZavDynNoFilling);
  }
  stream.CloseReadStreamHeader();
  *this = read;
}
