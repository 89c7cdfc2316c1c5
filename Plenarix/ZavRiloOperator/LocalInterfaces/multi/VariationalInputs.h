#pragma once
#include "OwnedBodySystems.h"
#include "SharedPtr.h"
#include "ZavManifoldParameter.h"
#include "ZavRiloShapeInputs.h"
#include "ZavfynRevolPrismData.h"

class ZavDeclarativeManifold;
class ZavHoxJournalList;
class ZavPersistentBody;

// Cells that move one way.
struct CellMove {
  ZavListPtrZavCell cells;
  ZavMathTransformation transformation;
  ZavfynRevolPrismData filling;
  ZavPersistentBody* upTo = nullptr;  // not recorded: only larger edits give one
};

// The name of a feature, or of one of its values.
struct FeatureLabel {
  ZavBody* body = nullptr;
  ZavDeclarativeManifold* manifold = nullptr;
  std::string name;
  int key = -1;                                              // of one value; -1 for the feature as a whole
  std::vector<SharedPtr<ZavManifoldParameter>> wanted = {};  // its new value, if it is to get one
  void Exchange(ZavOperatorRecord& record);
};

// What ZavRiloShapeVariationalTransformCellOpe records.
struct VariationalInputs {
  enum CallingMode { MoveCell = 1, InternalUpdate = 2, ConstraintUpdate = 3, ChangeOfDRepIndustry = 4 };
  static constexpr short Newest = 19;
  ZavListPtrZavCell moved, fixed;  // these in the first record of a stream only
  ZavMathTransformation transformation;
  bool fixOnlyIfPossible = false, noTopologicalBuild = false, isoTopologicalBuildOnly = false;
  ZavBody *workBody = nullptr, *upTo = nullptr;
  std::shared_ptr<ZavHoxJournalList> workJournal;
  ZavfynRevolPrismData filling;
  CallingMode callingMode = MoveCell;
  OwnedBodySystems systems;
  std::vector<FeatureLabel> publish, remove, changes;
  std::vector<CellMove> others;
  ZavRiloShapeModifyFaceInputs driver;
  void Exchange(ZavOperatorRecord& record);

 private:
  void ExchangeLabels(ZavOperatorRecord& record);
  void ExchangeOthers(ZavOperatorRecord& record);
};
