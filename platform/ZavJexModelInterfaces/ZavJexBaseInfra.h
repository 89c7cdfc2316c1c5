#pragma once
#include <memory>
#include <string>

#include "ZavCell.h"
#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavDRepBehavior;
class ZavError;
class ZavGeoFactory;
class ZavJexSpecInfra;
class ZavSoftwareConfiguration;
class ZavTopOperator;

// What every infrastructure of an edit carries: factory, configuration, how features are recognised, edited parameter
// values, and the error and warning that the caller of the edit will read, with the cells to show.
class ZavJexBaseInfra : public ZavHoxVirtual {
 public:
  ZavJexBaseInfra(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration);
  ~ZavJexBaseInfra() override;

  ZavGeoFactory* GetFactory(int = 1) const { return _Factory; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  virtual void SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration) { _Configuration = configuration; }

  // Stays the caller's; null when nothing asks for features.
  ZavDRepBehavior* GetDRepBehavior() const { return _DRepBehavior; }
  void SetDRepBehavior(ZavDRepBehavior* behavior) { _DRepBehavior = behavior; }
  void TransfertDRepBehavior(ZavTopOperator* op) const;

  // Set before a refusal is thrown. Catalogue "ZavTopologicalOperators" unless said otherwise; level 3 is an error.
  void SetLastError(const std::string& key, const ZavListPtrZavCell& cells = {},
                    const std::string& catalogue = "ZavTopologicalOperators", int level = 3);
  void SetLastError(std::unique_ptr<ZavError> error, const ZavListPtrZavCell& cells = {}, int level = 3);
  ZavError* GetLastError() const { return _LastError.get(); }
  const ZavListPtrZavCell& GetLastErrorCells() const { return _LastErrorCells; }
  bool LastErrorContains(const std::string& key) const;
  void CleanLastError();

  // Kept for the caller while the run goes on; null clears it.
  void SetLastWarning(const std::string& key, const ZavListPtrZavCell& cells = {});
  void SetLastWarning(std::unique_ptr<ZavError> warning, const ZavListPtrZavCell& cells = {});
  ZavError* GetLastWarning() const { return _LastWarning.get(); }
  const ZavListPtrZavCell& GetLastWarningCells() const { return _LastWarningCells; }

  // Target values of edited parameters; null when nothing is being edited.
  ZavJexSpecInfra* GetSpecInfra() const { return _SpecInfra.get(); }
  void SetSpecInfra(std::unique_ptr<ZavJexSpecInfra> specInfra);
  // The edited parameters of an operator, and those of one feature or group; none when nothing is being edited.
  void GetParameterList(int numOperatorId, ZavListPtrZavManifoldParameter& parameters) const;
  void GetParameterList(const ZavManifold* owner, int numOperatorId, ZavListPtrZavManifoldParameter& parameters) const;

 private:
  ZavGeoFactory* _Factory;
  ZavSoftwareConfiguration* _Configuration;
  ZavDRepBehavior* _DRepBehavior = nullptr;
  std::unique_ptr<ZavError> _LastError, _LastWarning;
  ZavListPtrZavCell _LastErrorCells, _LastWarningCells;
  std::unique_ptr<ZavJexSpecInfra> _SpecInfra;
};
