#pragma once
#include <map>
#include <vector>

#include "ZavManifoldParameter.h"

// The values that an edit wants its features to have, by the number of the operator that asks for them. Whoever takes
// features off and builds them again reads them here; without a value a feature keeps the one it has.
class ZavJexSpecInfra {
 public:
  // Which list of published parameters an operator works on.
  enum Source : int { Push = 1, Remove = 2 };

  ZavJexSpecInfra();
  virtual ~ZavJexSpecInfra();

  // Holds its own count of each.
  void AppendParameter(int numOperatorId, ZavManifoldParameter* parameter);
  void CleanParameters(int numOperatorId);
  void GetParameterList(int numOperatorId, ZavListPtrZavManifoldParameter& parameters) const;
  void GetParameterList(const ZavManifold* owner, int numOperatorId, ZavListPtrZavManifoldParameter& parameters) const;
  // The active one of a key on a feature or group; null when nobody edits it.
  const ZavManifoldParameter* FindParameter(const ZavManifold* owner, int key, int numOperatorId) const;
  // Lets an operator inside the edit read the same parameters, or those of one key on one feature.
  void SetSecondaryNumOperatorId(const ZavListPtrZavManifoldParameter& parameters, int numOperatorId);
  void SetSecondaryNumOperatorId(const ZavManifold* owner, int key, int numOperatorId);

  // A feature that stands for another one while that is being edited. The parameters of both are the same.
  void SetParameterSecondaryDM(const ZavDeclarativeManifold* feature, ZavDeclarativeManifold* secondary);
  ZavDeclarativeManifold* GetParameterSecondaryDM(const ZavDeclarativeManifold* feature) const;  // null without
  void CleanParameterSecondaryDM(const ZavDeclarativeManifold* feature) { _Secondary.erase(feature); }

  void GetManifoldParamList(int numOperatorId, Source source, ZavListPtrZavManifoldParameter& parameters) const;

 private:
  using Parameters = std::vector<SharedPtr<ZavManifoldParameter>>;
  bool BelongsTo(const ZavManifoldParameter& parameter, const ZavManifold* owner) const;
  std::map<int, Parameters> _Parameters;
  std::map<std::pair<int, Source>, Parameters> _Published;
  std::map<const ZavDeclarativeManifold*, ZavDeclarativeManifold*> _Secondary;
};
