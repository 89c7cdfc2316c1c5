#pragma once
#include <vector>

#include "ZavListPtrTypes.h"
#include "ZavMathPlane.h"

class ZavRiloShapeButtonData;
struct ZavJexAdvancedStampLiveData;

// Recognisers for libraries that know none of their classes. They belong to who made them; what they hand out stays
// theirs, until the next run.

class ZavRiloShapeButtonRecognizerBridge {
 public:
  virtual ~ZavRiloShapeButtonRecognizerBridge() = default;
  virtual int Run() = 0;
  virtual void SetInputCellManifold(ZavCellManifold* manifold) = 0;
  virtual const ZavRiloShapeButtonData* GetResultButtonData() const = 0;  // null without one
};

class ZavJexLocalAdvancedStampRecognizerBridge {
 public:
  virtual ~ZavJexLocalAdvancedStampRecognizerBridge() = default;
  virtual int Run() = 0;  // 1 for what is no top of a stamp
  virtual void SetInputCellManifold(ZavCellManifold* manifold) = 0;
  virtual const ZavJexAdvancedStampLiveData* GetResultAdvancedStampLiveData() const = 0;
  virtual void GetAnalyzedCellManifoldList(ZavListPtrZavCellManifold& manifolds) const = 0;
};

class ZavRiloMirrorUtilitiesBridge {
 public:
  virtual ~ZavRiloMirrorUtilitiesBridge() = default;
  virtual std::vector<ZavMathPlane> ComputePlaneOfSymmetryList() const = 0;  // square to each other; often none
};
