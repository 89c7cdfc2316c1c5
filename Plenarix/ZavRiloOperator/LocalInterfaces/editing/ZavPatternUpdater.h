#pragma once
#include <map>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavManifoldUpdater.h"
#include "ZavRiloPatternRepeater.h"
#include "ZavRiloShapeHyperNavigator.h"

// How many instances a pattern has, how far apart they stand, which of them are there. The first one that is not
// switched off stays where it is (in a mirrored pattern its image does), in a ring all around the selected one; the
// others are copies of it. A pattern that stands across a plane of symmetry keeps its middle there instead. Instances
// that would hang over the border of what they stand on are left out. Several in one place are refused.
class ZavPatternUpdater : public ZavManifoldUpdater {
 public:
  // The values are read as those of an operator.
  ZavPatternUpdater(ZavPersistentBody* body, const ZavListPtrZavCellManifoldGroup& patterns,
                    const ZavListPtrZavCellManifold& selected, int numOperatorId)
      : ZavManifoldUpdater(body, {}), _Patterns(patterns), _Selected(selected), _NumOperatorId(numOperatorId) {}

  void SetMirrors(const std::vector<ZavRiloShapeHyperNavigator>& mirrors) { _Mirrors = mirrors; }
  void ComputeParameters() override;
  ZavPersistentBody* ModifyWithFeatures(ZavPersistentBody* body, ZavfynPersistentContext* context) override;
  void UpdateDeclaration(ZavPersistentBody* result) override;
  ZavPersistentBody* ShowInstances() const override;
  // After a run: whether a feature belonged to an instance that is not there any more.
  bool HasLeft(const ZavDeclarativeManifold& feature) const;
  ZavListPtrZavFace GetFacesThatLeft() const;  // of such instances, with their ribbons

 private:
  struct Edited {
    ZavCellManifoldPatternNavigator pattern;
    SharedPtr<ZavPatternManifoldSpecificationAttribute> specification = {};
    std::unique_ptr<ZavRiloPatternRepeater> repeater = nullptr;
    std::map<short, short> numbers = {};  // now, by those that the repeater knows
    short model = 0, shift = 0;           // the instance that stays; between its numbers before and now
    ZavMathTransformation back = {};      // from there to the start of the pattern
    ZavMathTransformation aside = {};     // the way of the instance that stays, for the sake of symmetry
    ZavMathTransformation WayTo(short instance) const {
      return aside * specification->GetInstanceTransformation(instance) * back;
    }
    bool HasLeft(short before) const;
  };
  std::vector<std::unique_ptr<Edited>> GetEdited() const;  // by the new values
  bool Prepare(Edited& edited) const;                      // false for values that no pattern can have
  bool KeepSymmetry(Edited& edited) const;                 // false when there is no way
  short GetKeptInstance(const ZavCellManifoldGroup* pattern) const;
  ZavPersistentBody* Modify(Edited& edited, ZavPersistentBody* body, ZavfynPersistentContext* context) const;

  short GetSelectedInstance(ZavCellManifoldGroup* ring) const;

  ZavListPtrZavCellManifoldGroup _Patterns;
  ZavListPtrZavCellManifold _Selected;
  int _NumOperatorId;
  std::vector<ZavRiloShapeHyperNavigator> _Mirrors;
  std::vector<std::unique_ptr<Edited>> _Edited;  // of this run
};
