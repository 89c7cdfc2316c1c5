#pragma once
#include "ZavManifold.h"

class ZavfynPersistentContext;

// How features are to be taken off a body: which may go, how far the removal spreads, on whose behalf it runs. A value
// that operators copy. The context and the manifolds stay their owners'.
class ZavfynRemoveFeatureSettings {
 public:
  explicit ZavfynRemoveFeatureSettings(int numOperatorId = 0, ZavfynPersistentContext* context = nullptr)
      : _Context(context), _NumOperatorId(numOperatorId) {}
  void SetParameters(int numOperatorId, ZavfynPersistentContext* context) {
    _NumOperatorId = numOperatorId, _Context = context;
  }
  int GetNumOperatorID() const { return _NumOperatorId; }
  ZavfynPersistentContext* GetPersistentContext() const { return _Context; }

  // Spread as little as possible; a removal that succeeds in part is accepted. Default: no.
  bool GetMinimumPropagation() const { return _MinPropagation; }
  void SetMinimumPropagation(bool minimum) { _MinPropagation = minimum; }
  // Every selected feature goes. Default: no.
  bool GetKeepAllSelectedFeatures() const { return _KeepAllSelectedFeatures; }
  void SetKeepAllSelectedFeatures(bool keep) { _KeepAllSelectedFeatures = keep; }
  // Default: yes.
  bool GetAllowFilletChamferRemoveRedo() const { return _AllowFilletChamferRemoveRedo; }
  void SetAllowFilletChamferRemoveRedo(bool allow) { _AllowFilletChamferRemoveRedo = allow; }
  // Whether whole patterns may go. Default: yes.
  bool GetAllowPatternRemoveRedo() const { return _AllowPatternRemoveRedo; }
  void SetAllowPatternRemoveRedo(bool allow) { _AllowPatternRemoveRedo = allow; }
  void SetMainOptions(bool minimumPropagation, bool keepAllSelected, bool allowFilletChamfer, bool allowPattern) {
    _MinPropagation = minimumPropagation, _KeepAllSelectedFeatures = keepAllSelected;
    _AllowFilletChamferRemoveRedo = allowFilletChamfer, _AllowPatternRemoveRedo = allowPattern;
  }

  // Features that stay whatever the removal would take.
  void AppendIgnoredManifoldsToRemove(const ZavListPtrZavManifold& manifolds) {
    _Ignored.Append(manifolds);
    _Ignored.RemoveDuplicates();
    _Ignored.RemoveNulls();
  }
  const ZavListPtrZavManifold& GetIgnoredManifoldsToRemove() const { return _Ignored; }

 private:
  ZavfynPersistentContext* _Context;
  int _NumOperatorId;
  bool _MinPropagation = false, _KeepAllSelectedFeatures = false, _AllowFilletChamferRemoveRedo = true;
  bool _AllowPatternRemoveRedo = true;
  ZavListPtrZavManifold _Ignored;
};
