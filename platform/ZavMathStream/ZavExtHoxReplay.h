#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "ZavBaseUnknown.h"
#include "ZavHoxVirtual.h"
#include "ZavListVal.h"
#include "ZavString.h"

class ZavGeoFactory;
class ZavSoftwareConfiguration;

// Tells a replay which operators a library can run again, and keeps what their loaders made until the replay is over.
class ZavExtHoxReplay : public ZavBaseUnknown {
 public:
  static ZavMetaClass* MetaObject();
  ZavMetaClass* GetMetaObject() const override { return MetaObject(); }

  virtual HRESULT GetAvailableOperators(ZavListValZavString& identifiers) = 0;  // appended
  // The library that has the operator's loader, in a new string that the caller deletes.
  virtual HRESULT GetSharedlibOfOperator(const ZavString& identifier, ZavString*& library) = 0;

  // A record may be read where its objects still are, or what became of them: see ZavSessionReplay. Null elsewhere.
  struct Session {
    ZavGeoFactory* factory;
    ZavSoftwareConfiguration* configuration;
  };
  virtual const Session* GetSession() const { return nullptr; }
  // With which objects of the session a recorded one goes on: none when it is gone, several when it was split.
  virtual std::vector<std::int64_t> FindImages(std::int64_t tag) const { return {tag}; }

  void AddToolsToDelete(std::unique_ptr<ZavHoxVirtual> tool) { _Tools.push_back(std::move(tool)); }

 protected:
  ~ZavExtHoxReplay() override;

 private:
  std::vector<std::unique_ptr<ZavHoxVirtual>> _Tools;
};
