#pragma once
#include <memory>
#include <vector>

#include "ZavBaseUnknown.h"
#include "ZavHoxVirtual.h"
#include "ZavListVal.h"
#include "ZavString.h"

// Tells a replay which operators a library can run again, and keeps what their loaders made until the replay is over.
class ZavExtHoxReplay : public ZavBaseUnknown {
 public:
  static ZavMetaClass* MetaObject();
  ZavMetaClass* GetMetaObject() const override { return MetaObject(); }

  virtual HRESULT GetAvailableOperators(ZavListValZavString& identifiers) = 0;  // appended
  // The library that has the operator's loader, in a new string that the caller deletes.
  virtual HRESULT GetSharedlibOfOperator(const ZavString& identifier, ZavString*& library) = 0;

  void AddToolsToDelete(std::unique_ptr<ZavHoxVirtual> tool) { _Tools.push_back(std::move(tool)); }

 protected:
  ~ZavExtHoxReplay() override;

 private:
  std::vector<std::unique_ptr<ZavHoxVirtual>> _Tools;
};
