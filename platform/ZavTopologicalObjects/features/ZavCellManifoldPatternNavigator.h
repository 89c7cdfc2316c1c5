#pragma once
#include <map>
#include <optional>
#include <vector>

#include "HRESULT.h"
#include "ZavCellManifoldGroup.h"
#include "ZavMathTransformation.h"
#include "ZavPatternManifoldAttribute.h"

class ZavJexSpecInfra;

// Reads one pattern of a live body: a shape, its reference, and the instances that repeat it. Instances count from 0,
// which stands where the reference stands. The reference is a body of its own; its cell manifolds are what the elements
// of the instances are images of.
//
//   ZavCellManifoldPatternNavigator pattern(body->GetLiveBody(), group);
//   short instance = pattern.GetInstanceOf(face);
//   ZavCellManifold* repeated = pattern.GetReferenceCellManifold(live->GetCellManifold(face));  // see ZavLiveBody.h
//   pattern.GetReferenceCellManifoldImages(repeated, 2, manifolds);
class ZavCellManifoldPatternNavigator {
 public:
  // Throws an internal error for a group that is no pattern.
  ZavCellManifoldPatternNavigator(ZavLiveBody* liveBody, ZavCellManifoldGroup* pattern);
  static bool IsPattern(const ZavCellManifoldGroup* group);

  ZavLiveBody* GetLiveBody() const { return _Live; }
  ZavCellManifoldGroup* GetNetworkGroup() const { return _Pattern; }  // the key of the pattern
  const ZavPatternManifoldSpecificationAttribute& GetSpecification() const { return *_Specification; }
  int GetPatternBuildingType() const;  // 3: an iso pattern, whose reference is never edited
  int GetExplicitType() const;

  // --- Instances ------------------------------------------------------------------------------------------------
  short GetNumberOfInstances() const;
  ZavCellManifoldGroup* GetInstanceGroup(short instance) const;  // null for one that is missing
  void GetInstanceCellManifolds(short instance, ZavListPtrZavCellManifold& cellManifolds) const;
  void GetInstanceCells(short instance, ZavListPtrZavCell& cells, int dimension = 2) const;  // -1 of all dimensions
  short GetInstanceOf(const ZavCellManifold* manifold) const;                                // -1 outside the instances
  short GetInstanceOf(const ZavCell* cell) const;  // of an edge or a vertex: that of a face that it bounds
  bool BelongsToPattern(const ZavCellManifold* manifold, short* instance = nullptr) const;
  void GetAllCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const;
  int GetActivationStatus(short instance) const;  // 1 active; -1 switched off, -2 outside the support, -3 missing
  bool IsActive(short instance) const { return GetActivationStatus(instance) == 1; }
  // Instances that a redo must build again: those that are there.
  HRESULT GetInstancesToReconstruct(std::vector<short>& instances) const;
  int GetUpToDateStatus(const ZavCellManifoldGroup* instanceGroup) const;  // negative when nothing is left of it
  // Instances whose presence differs from what the pattern says.
  bool CheckActivationStatus(std::vector<short>& toAdd, std::vector<short>& toRemove) const;

  // From the reference to an instance; from one instance to another; from one to the next.
  HRESULT GetInstanceTransformation(short instance, ZavMathTransformation& transformation) const;
  ZavMathTransformation GetTransformation(short from, short to) const;
  ZavMathTransformation GetUnitaryTransformation() const;

  // --- Reference ------------------------------------------------------------------------------------------------
  ZavLiveBody* GetReferenceLiveBody() const;     // null without one
  ZavLiveBody* CreateReferenceLiveBody() const;  // a copy for the caller, in the same factory; null without one
  void GetReferenceCellManifolds(ZavListPtrZavCellManifold& references) const;
  void GetReferenceEdgeManifolds(ZavListPtrZavCellManifold& references) const;
  // What an element of an instance repeats; null for one that repeats nothing.
  ZavCellManifold* GetReferenceCellManifold(const ZavCellManifold* manifold) const;
  // What repeats it in one instance, -1 in all of them.
  void GetReferenceCellManifoldImages(const ZavCellManifold* reference, short instance,
                                      ZavListPtrZavCellManifold& images) const;

  // --- Surroundings ---------------------------------------------------------------------------------------------
  void GetNeighbourFaces(ZavListPtrZavFace& faces) const;  // of the instances, not in them
  // Fillets and chamfers between the instances and what they stand on.
  void GetBaseRibbonCellManifolds(ZavListPtrZavCellManifold& ribbons) const;

  // --- While the pattern itself is edited -----------------------------------------------------------------------
  // On: numbers and places follow the values that an edit asks for. Off by default.
  bool GetEditionMode() const { return _EditionMode; }
  void SetEditionMode(bool on) { _EditionMode = on; }
  void SetManifoldParameters(const ZavJexSpecInfra* specInfra, int numOperatorId);
  bool PatternEditorContext() const {
    return _EditedCount || _EditedStep || _EditedGrid || !_EditedActivation.empty();
  }  // such values were given
  // The pattern as the values want it; the reference stays the old one.
  SharedPtr<ZavPatternManifoldSpecificationAttribute> CreateEditedSpecification() const;
  void GetActiveInstances_EditionMode(std::vector<short>& instances) const;
  ZavMathTransformation GetEditionTransformation(short instance) const;  // from the old to the new place

 private:
  ZavMathTransformation PlaceOf(short instance, bool edited) const;

  ZavLiveBody* _Live;
  ZavCellManifoldGroup* _Pattern;
  ZavPatternManifoldSpecificationAttribute* _Specification;
  bool _EditionMode = false;
  std::optional<short> _EditedCount;
  std::optional<ZavMathVector> _EditedTranslation;
  std::optional<double> _EditedAngle;
  std::optional<ZavMathTransformation> _EditedStep;
  std::optional<ZavPatternManifoldSpecificationAttribute::Grid> _EditedGrid;
  std::map<short, int> _EditedActivation;
};

// Under this name where a follower keeps one for itself.
using ZavCellManifoldPatternNavigator2 = ZavCellManifoldPatternNavigator;
