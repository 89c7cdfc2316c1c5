#pragma once
#include <string>
#include <vector>

#include "HRESULT.h"
#include "ZavLiveBody.h"

class ZavSoftwareConfiguration;

// Names that programs give to features, and to single values of theirs. They stay with a body and follow its features
// through edits.
//
//   ZavJexDRepLabelUtilities labels(configuration);
//   labels.PushLabelRequest(live, "Clearance", {fillet}, {ZavManifoldParameter::FilletRadius});
//   ... edits ...
//   ZavManifold* fillet = labels.GetManifold("Clearance", {result});
class ZavJexDRepLabelUtilities {
 public:
  explicit ZavJexDRepLabelUtilities(ZavSoftwareConfiguration* = nullptr) {}

  // E_FAIL without body, name or manifolds. A name that is taken moves over to the new manifolds.
  HRESULT PushLabelRequest(ZavLiveBody* live, const std::string& name, const ZavListPtr<ZavManifold>& manifolds,
                           const std::vector<int>& parameterKeys = {}) const;
  // Takes the names off; with keys only from these values. E_FAIL when there was none.
  HRESULT RemoveLabelRequest(ZavLiveBody* live, const ZavListPtr<ZavManifold>& manifolds,
                             const std::vector<int>& parameterKeys = {}) const;

  HRESULT HasPersistentName(const ZavLiveBody* live) const;  // S_OK or S_FALSE
  void GetPublishedManifoldList(const ZavLiveBody* live, ZavListPtr<ZavManifold>& manifolds) const;
  // The keys of its published values; none when it is named as a whole.
  bool IsPublishedManifold(const ZavLiveBody* live, const ZavManifold* manifold,
                           std::vector<int>* parameterKeys = nullptr) const;
  std::string GetDRepName(const ZavLiveBody* live, const ZavManifold* manifold) const;  // empty without name
  ZavManifold* GetManifold(const std::string& name, const ZavListPtr<ZavBody>& bodies, ZavBody** body = nullptr) const;
};
