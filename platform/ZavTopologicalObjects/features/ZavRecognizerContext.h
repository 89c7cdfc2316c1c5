#pragma once
#include "ZavDeclarativeContext.h"
#include "ZavHoxVirtual.h"

class ZavGeoFactory;
class ZavSoftwareConfiguration;

// Within what limits and how exactly features are recognised.
class ZavRecognizerParams {
 public:
  ZavRecognizerParams(ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory)
      : _Configuration(configuration), _Factory(factory) {}
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  ZavGeoFactory* GetFactory() const { return _Factory; }

 private:
  ZavSoftwareConfiguration* _Configuration;
  ZavGeoFactory* _Factory;
};

// Must outlive the runs that use it.
//
//   ZavRecognizerContext context(configuration, ZavRecognizerParams(configuration, &factory));
//   context.InitWithDeclarativeContext(behavior.GetDeclarativeContext());
//   op->AppendDeclarativeManifoldAgent(ZavCreateFilletAdvancedRecognizer(&context));  // see ZavRecognizers.h
class ZavRecognizerContext : public ZavHoxVirtual {
 public:
  ZavRecognizerContext(ZavSoftwareConfiguration*, const ZavRecognizerParams& params) : _Params(params) {}

  void InitWithDeclarativeContext(ZavDeclarativeContext* context) {
    _Context = SharedPtr<ZavDeclarativeContext>(context);
  }
  void InitWithIndustry(int industry, ZavGeoFactory* factory) {
    _Context = SharedPtr<ZavDeclarativeContext>::Take(
        ZavDeclarativeContext::ZavCreateDeclarativeContext(industry, _Params.GetSoftwareConfiguration(), factory));
  }
  void InitContextSystemForeign() { _Context = {}; }  // of a body from another system: no limits

  ZavDeclarativeContext* GetDeclarativeContext() const { return _Context.get(); }  // null without limits
  double GetMergeTol() const { return _MergeTolerance; }                           // 0: the factory's
  void SetMergeTol(double tolerance) { _MergeTolerance = tolerance; }

 private:
  ZavRecognizerParams _Params;
  SharedPtr<ZavDeclarativeContext> _Context;
  double _MergeTolerance = 0;
};
