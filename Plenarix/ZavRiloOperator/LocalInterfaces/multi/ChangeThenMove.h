#pragma once
#include <functional>

#include "VariationalInputs.h"
#include "ZavManifoldModification.h"
#include "ZavRiloShapeSingleCombineImpl.h"

// The features of a domain get their new values first; then what moves there moves.
class ChangeThenMove : public ZavRiloShapeSingleCombineImpl {
 public:
  using Changes = std::vector<SharedPtr<ZavManifoldModification>>;

  // What the edit of all domains does for this one.
  struct Edit {
    ZavRiloInfra& infra;
    std::function<std::unique_ptr<ZavRiloShapeOperator>(ZavPersistentBody*, const std::vector<CellMove>&)> createMover;
    std::function<void(ZavRiloShapeOperator&)> handOver;  // its data, before an operator runs
  };
  ChangeThenMove(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavPersistentBody* body, Edit edit,
                 const Changes& changes, const std::vector<CellMove>& moves);

  // The faces that a feature stood on when it was asked to change.
  static ZavListPtrZavFace FacesOf(const ZavManifoldModification& change);

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  ZavPersistentBody* RunInside(ZavRiloShapeOperator& op);
  ZavPersistentBody* GiveValues(ZavPersistentBody* body);

  Edit _Edit;
  Changes _Changes;
  std::vector<CellMove> _Moves;
};
