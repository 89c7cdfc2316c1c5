#pragma once
#include <functional>

#include "ZavHoxReplay.h"

// Makes an operator once more in the session that it belongs to, on what became of its input meanwhile. Records that
// are written for such a replay hold no bodies.
//
//   auto session = SharedPtr<ZavSessionReplay>::Take(new ZavSessionReplay(factory, configuration, findImages));
//   const auto again = session->Repeat(*op);
//   again->GetReplayDefinition()->Run();
class ZavSessionReplay : public ZavExtHoxReplay {
 public:
  // Appends what stands for an object now: none when it is gone, several when it was split.
  using Images = std::function<void(ZavGeometry&, ZavListPtr<ZavGeometry>&)>;
  ZavSessionReplay(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration, Images images = {})
      : _Session{&factory, configuration}, _Images(std::move(images)) {}

  // Null for an operator that is never recorded. Throws when something that it was given is gone.
  std::unique_ptr<ZavHoxReplay> Repeat(ZavTopOperator& op);

  const Session* GetSession() const override { return &_Session; }
  std::vector<std::int64_t> FindImages(std::int64_t tag) const override;
  HRESULT GetAvailableOperators(ZavListValZavString&) override { return S_OK; }
  HRESULT GetSharedlibOfOperator(const ZavString&, ZavString*&) override { return E_FAIL; }

 private:
  Session _Session;
  Images _Images;
};
