#pragma once
#include <functional>
#include <vector>

#include "ZavCellManifoldPatternCreator.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentCell.h"

class ZavCellManifoldGroup;
class ZavPatternManifoldSpecificationAttribute;
class ZavPersistentCellInfra;
class ZavPersistentCellsBasedCellManifoldsManager;
class ZavSoftwareConfiguration;

// Declares features that an edit has repeated as a pattern: instances in equal steps along a line or around an axis,
// and a copy of the repeated faces as their reference.
//
// Within an edit, each pattern is told by the faces that were copied, one step, and how many instances there are with
// the first one; the history of the edit tells what became of them:
//
//   auto agent = std::make_unique<ZavCellManifoldSimplePatternCreator>(&infra);
//   agent->SetInstanceObjects({pocket});
//   agent->SetInstanceTransformations({&step});
//   agent->SetInstanceNumbers({3});
//
// On a finished body, a journal tells which cell manifolds repeat those of another body, with the number of the
// instance on each item: SetInstanceDefinition, then CreateImageManifolds.
class ZavCellManifoldSimplePatternCreator : public ZavCellManifoldPatternCreator {
 public:
  // The explicit type is kept as the caller's wish: 1 or 2, anything else counts as 3.
  explicit ZavCellManifoldSimplePatternCreator(ZavPersistentCellInfra* infra = nullptr, int explicitType = 3);
  ZavCellManifoldSimplePatternCreator(short instanceCount, const ZavMathTransformation& step,
                                      ZavPersistentCellInfra* infra = nullptr, int explicitType = 3);

  // E_FAIL when the values do not fit together or the faces were not repeated as told. A set that has not become two
  // instances is no pattern; that is no failure.
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 24; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override;

  void SetPatternMode(int explicitType);  // other values than 1 and 2 change nothing
  int GetExplicitType() const { return _ExplicitType; }
  void SetInstanceDefinition(ZavBody* body, ZavBody* instance, ZavHoxJournalList* journal,
                             ZavSoftwareConfiguration* configuration);
  // One entry for each pattern.
  void SetInstanceObjects(const ZavListPtrZavPersistentBody& objects) { _InstanceObjects = objects; }
  void SetInstanceNumbers(const std::vector<short>& counts) { _InstanceCounts = counts; }
  void SetMissingHaveNoPlace() { _MissingHaveNoPlace = true; }  // all copies were tried; closer ones may come back
  void SetPatternBuildingTypes(const std::vector<int>& types) { _BuildingTypes = types; }  // default: created
  void SetInstanceTransformations(const ZavListPtrZavMathTransformation& steps);           // copies; throws for null
  void AppendNoPatternFaces(const ZavListPtrZavFace& faces) override { _NoPatternFaces.Append(faces); }

 private:
  // What repeats a cell manifold of the reference, with the number of its instance: -1 for what belongs to no single
  // one.
  struct Image {
    ZavCellManifold* manifold;
    int instance;
  };
  using FindImages = std::function<std::vector<Image>(const ZavCellManifold& reference)>;

  HRESULT CreateFromDefinition();
  struct RepeatedByEdit;
  HRESULT CreateFromHistory();
  HRESULT CreateFromHistory(ZavPersistentCellsBasedCellManifoldsManager& manager, size_t place) const;  // one pattern
  HRESULT Declare(ZavLiveBody& live, const ZavLiveBody& instance, const FindImages& find,
                  ZavPatternManifoldSpecificationAttribute* specification, ZavCellManifoldGroup*& pattern) const;

  ZavPersistentCellInfra* _Infra;
  int _ExplicitType = 3;
  short _InstanceCount = 0;
  ZavMathTransformation _Step;
  std::vector<short> _InstanceCounts;
  bool _MissingHaveNoPlace = false;
  std::vector<int> _BuildingTypes;
  std::vector<ZavMathTransformation> _Steps;
  ZavListPtrZavPersistentBody _InstanceObjects;
  ZavListPtrZavFace _NoPatternFaces;
  struct Definition {
    ZavBody *body = nullptr, *instance = nullptr;
    ZavHoxJournalList* journal = nullptr;
    ZavSoftwareConfiguration* configuration = nullptr;
  } _Definition;
};
