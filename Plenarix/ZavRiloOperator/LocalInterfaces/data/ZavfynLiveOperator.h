#pragma once

class ZavRiloShapeRunOptions;
class ZavWumBaseServices;

// What contexts ask of the live operator that they belong to.
class ZavfynLiveOperator {
 public:
  virtual ~ZavfynLiveOperator() = default;
  virtual ZavRiloShapeRunOptions* GetRunOptions() const = 0;   // null without any
  virtual ZavWumBaseServices* GetWumBaseServices() const = 0;  // null without any
};
