#pragma once
#include "ZavCellManifoldGroup.h"

class ZavfynPersistentContext;
class ZavGeoFactory;
class ZavHoxOutput;
class ZavMathStream;

// How features are to be taken off a body: which may go, how far the removal spreads, on whose behalf it runs. A value
// that operators copy. The context and the manifolds stay their owners'.
class ZavfynRemoveFeatureSettings {
 public:
  using Layers = ZavListPtr<const ZavCellManifoldGroupLayer>;

  explicit ZavfynRemoveFeatureSettings(int numOperatorId = 0, ZavfynPersistentContext* context = nullptr);
  void SetParameters(int numOperatorId, ZavfynPersistentContext* context) {
    _NumOperatorId = numOperatorId, _Context = context;
  }
  int GetNumOperatorID() const { return _NumOperatorId; }
  ZavfynPersistentContext* GetPersistentContext() const { return _Context; }

  // Spread as little as possible; a removal that succeeds in part is accepted. Default: no.
  bool GetMinimumPropagation() const { return _MinPropagation; }
  void SetMinimumPropagation(bool minimum) { _MinPropagation = minimum; }
  // Selected features stay, unless something else takes them along. Default: no.
  bool GetKeepAllSelectedFeatures() const { return _KeepAllSelectedFeatures; }
  void SetKeepAllSelectedFeatures(bool keep) { _KeepAllSelectedFeatures = keep; }
  // Default: yes.
  bool GetAllowFilletChamferRemoveRedo() const { return _AllowFilletChamferRemoveRedo; }
  void SetAllowFilletChamferRemoveRedo(bool allow) { _AllowFilletChamferRemoveRedo = allow; }
  // Exactly the features of the selected faces, whatever rests on them. Default: no.
  bool GetStraightRemoval() const { return _StraightRemoval; }
  void SetStraightRemoval(bool straight) { _StraightRemoval = straight; }
  // Remember what went, so that it can come back. Default: yes.
  bool GetFollowersCreation() const { return _FollowersCreation; }
  void SetFollowersCreation(bool create) { _FollowersCreation = create; }
  // Only find out which faces would go. Default: no.
  bool GetSimulationMode() const { return _SimulationMode; }
  void SetSimulationMode(bool simulate) { _SimulationMode = simulate; }
  // The features go for good, to simplify the body. Default: no.
  bool GetDefeatureModePropagation() const { return _DefeatureModePropagation; }
  void SetDefeatureModePropagation(bool defeature) { _DefeatureModePropagation = defeature; }
  // All at once instead of in the order in which they were built. Default: no. Not recorded.
  bool GetInOnePass() const { return _InOnePass; }
  void SetInOnePass(bool on) { _InOnePass = on; }
  // What lies on the other side of a thin wall stays on. Default: no. Not recorded.
  bool GetStopsAtWalls() const { return _StopsAtWalls; }
  void SetStopsAtWalls(bool stop) { _StopsAtWalls = stop; }
  // The removal reads the history of a body out of its features. Default: no.
  bool GetMorvanexMode() const { return _MorvanexMode; }
  void SetMorvanexMode(bool on) { _MorvanexMode = on; }

  // Kinds of groups that may go as a whole. Default: patterns and advanced stamps.
  void AllowGroupToRemove(const ZavCellManifoldGroupLayer* layer) { _AllowedGroups.AppendIfAbsent(layer); }
  void ForbidGroupToRemove(const ZavCellManifoldGroupLayer* layer) { _AllowedGroups.Remove(layer); }
  void GetAllowedGroupToRemove(Layers& layers) const { layers = _AllowedGroups; }
  bool GetAllowPatternRemoveRedo() const;
  void SetAllowPatternRemoveRedo(bool allow);
  void SetMainOptions(bool minimumPropagation, bool keepAllSelected, bool allowFilletChamfer, bool allowPattern);

  // Features whose removal may fail while the rest succeeds.
  void AppendNotMandatoryManifoldsToRemove(const ZavListPtrZavManifold& manifolds) { Add(manifolds, _NotMandatory); }
  void AppendNotMandatoryManifoldsToRemove(ZavManifold* manifold) { Add({manifold}, _NotMandatory); }
  void RemoveNotMandatoryManifoldsToRemove(const ZavListPtrZavManifold& manifolds) { _NotMandatory.Remove(manifolds); }
  const ZavListPtrZavManifold& GetNotMandatoryManifoldsToRemove() const { return _NotMandatory; }
  // Features that stay whatever the removal would take. Not recorded.
  void AppendIgnoredManifoldsToRemove(const ZavListPtrZavManifold& manifolds) { Add(manifolds, _Ignored); }
  const ZavListPtrZavManifold& GetIgnoredManifoldsToRemove() const { return _Ignored; }

  // A block of its own in the record of whoever uses the settings. Older blocks leave newer options as they are.
  void Stream(ZavMathStream& stream) const;
  void Unstream(ZavMathStream& stream, const ZavGeoFactory& manifolds);
  void Dump(ZavHoxOutput& output) const;

 private:
  static void Add(const ZavListPtrZavManifold& manifolds, ZavListPtrZavManifold& list) {
    list.Append(manifolds);
    list.RemoveDuplicates();
    list.RemoveNulls();
  }

  ZavfynPersistentContext* _Context;
  int _NumOperatorId;
  bool _MinPropagation = false, _KeepAllSelectedFeatures = false, _AllowFilletChamferRemoveRedo = true;
  bool _StraightRemoval = false, _FollowersCreation = true, _SimulationMode = false;
  bool _DefeatureModePropagation = false, _MorvanexMode = false, _InOnePass = false, _StopsAtWalls = false;
  Layers _AllowedGroups;
  ZavListPtrZavManifold _NotMandatory, _Ignored;
};
