#pragma once
#include <memory>
#include <optional>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavDynChamferRibbon.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavMathPlane.h"

class ZavRiloMirrorUtilities;

// Leads from what an edit is about to what goes with it elsewhere: on the other side of a mirror, or on another
// instance of a pattern.
class ZavRiloShapeHyperNavigator {
 public:
  ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavRiloMirrorUtilities> utilities, const ZavMathPlane& mirror);
  ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavCellManifoldPatternNavigator> pattern, short instance);

  // Copies of a form are instances of a pattern already.
  bool ForbidReplicateForDuplication() const { return _Pattern != nullptr; }

  // Appends the images, each once. False when some cells have none.
  bool ReplicateCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const;
  bool ReplicateCells(const ZavListPtrZavFace& faces, ZavListPtrZavFace& images) const;
  // The way from the cells to their images.
  ZavMathTransformation GetTransformation(const ZavListPtrZavCell& cells) const;
  // The same ribbon on the images of its edges; null without one for each.
  std::unique_ptr<ZavDynEdgeFilletRibbon> ReplicateEdgeFilletRibbon(const ZavDynEdgeFilletRibbon& ribbon) const;
  std::unique_ptr<ZavDynChamferRibbon> ReplicateChamferRibbon(const ZavDynChamferRibbon& ribbon) const;

 private:
  std::shared_ptr<const ZavRiloMirrorUtilities> _Mirrors;
  std::optional<ZavMathPlane> _Mirror;
  std::shared_ptr<const ZavCellManifoldPatternNavigator> _Pattern;
  short _Instance = 0;
};
