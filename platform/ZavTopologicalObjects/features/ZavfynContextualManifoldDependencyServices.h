#pragma once
#include "ZavLiveBody.h"

// Which features refer to a feature: the corner of a fillet, the fillet that runs over it.
class ZavfynContextualManifoldDependencyServices {
 public:
  explicit ZavfynContextualManifoldDependencyServices(const ZavLiveBody* liveBody) : _Live(liveBody) {}

  void GetDependencies(const ZavDeclarativeManifold* feature, ZavListPtrZavDeclarativeManifold& dependent) const {
    ZavListPtrZavDeclarativeManifold all;
    if (feature && _Live) _Live->GetDeclarativeManifolds(all);
    for (ZavDeclarativeManifold* each : all) {
      ZavListPtrZavCellManifold context;
      each->GetContextCellManifolds(context);
      if (!context.Intersection(feature->GetCellManifolds()).IsEmpty()) dependent.AppendIfAbsent(each);
    }
  }

 private:
  const ZavLiveBody* _Live;
};
