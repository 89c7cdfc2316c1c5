#include "ZavRiloShapeHyperNavigator.h"

#include "ZavLiveBody.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloPatternUtilities.h"

ZavRiloShapeHyperNavigator::ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavRiloMirrorUtilities> utilities,
                                                       const ZavMathPlane& mirror)
    : _Mirrors(std::move(utilities)), _Mirror(mirror) {}

ZavRiloShapeHyperNavigator::ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavCellManifoldPatternNavigator> pattern,
                                                       short instance)
    : _Pattern(std::move(pattern)), _Instance(instance) {}

bool ZavRiloShapeHyperNavigator::ReplicateCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const {
  if (_Mirrors) return _Mirrors->MirrorCells(cells, *_Mirror, images);
  bool hasAll = true;
  for (ZavCell* cell : cells) {
    ZavListPtrZavFace faces;
    ZavListPtrZavEdge edges;
    if (ZavFace* face = cell->GetAsFace())
      ZavRiloPatternUtilities::GetImageFacesFromFaces(*_Pattern, {face}, _Instance, faces);
    if (const ZavEdge* edge = cell->GetAsEdge())
      ZavRiloPatternUtilities::GetImageEdgesFromEdge(*_Pattern, edge, _Instance, edges);
    hasAll &= !faces.IsEmpty() || !edges.IsEmpty();
    images.AppendIfAbsent(ZavListPtrZavCell(faces));
    images.AppendIfAbsent(ZavListPtrZavCell(edges));
  }
  return hasAll;
}

bool ZavRiloShapeHyperNavigator::ReplicateCells(const ZavListPtrZavFace& faces, ZavListPtrZavFace& images) const {
  ZavListPtrZavCell cells;
  const bool hasAll = ReplicateCells(ZavListPtrZavCell(faces), cells);
  for (ZavCell* cell : cells) images.AppendIfAbsent(cell->GetAsFace());
  return hasAll;
}

ZavMathTransformation ZavRiloShapeHyperNavigator::GetTransformation(const ZavListPtrZavCell& cells) const {
  if (_Mirrors) return ZavMathTransformation(*_Mirror);
  ZavListPtrZavFace from, images;
  for (ZavCell* cell : cells)
    if (const ZavEdge* edge = cell->GetAsEdge())
      _Pattern->GetLiveBody()->GetBody()->GetBnddFaces(edge, from);
    else if (ZavFace* face = cell->GetAsFace())
      from.Append(face);
  return _Pattern->GetTransformation(
      ZavRiloPatternUtilities::GetImageFacesFromFaces(*_Pattern, from, _Instance, images), _Instance);
}

static ZavListPtrZavEdge ImagesOf(const ZavRiloShapeHyperNavigator& navigator, const ZavListPtrZavEdge& edges) {
  ZavListPtrZavCell cells;
  ZavListPtrZavEdge images;
  if (navigator.ReplicateCells(ZavListPtrZavCell(edges), cells))
    for (ZavCell* cell : cells) images.Append(cell->GetAsEdge());
  return images;
}

std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRiloShapeHyperNavigator::ReplicateEdgeFilletRibbon(
    const ZavDynEdgeFilletRibbon& ribbon) const {
  const ZavListPtrZavEdge edges = ImagesOf(*this, ribbon.GetSupport());
  if (edges.IsEmpty()) return nullptr;
  auto image = std::make_unique<ZavDynEdgeFilletRibbon>(ribbon);
  image->MoveTo(edges, GetTransformation(ZavListPtrZavCell(ribbon.GetSupport())));
  return image;
}

std::unique_ptr<ZavDynChamferRibbon> ZavRiloShapeHyperNavigator::ReplicateChamferRibbon(
    const ZavDynChamferRibbon& ribbon) const {
  const ZavListPtrZavEdge edges = ImagesOf(*this, ribbon.GetEdge());
  if (edges.IsEmpty()) return nullptr;
  ZavListPtrZavFace supports;
  for (ZavFace* face : ribbon.GetSupport())
    if (!ReplicateCells(ZavListPtrZavFace{face}, supports)) supports.Append(face);  // what all instances stand on
  return std::make_unique<ZavDynChamferRibbon>(edges, supports, ribbon.GetTypeChamfer(), ribbon.GetLeftValue(),
                                               ribbon.GetRightValue(), ribbon.GetPropagationType());
}
