#include "ZavLiveBody.h"

#include "ZavBody.h"

ZavLiveBody::ZavLiveBody(ZavBody* body) : _Body(body) {}
ZavLiveBody::~ZavLiveBody() = default;

ZavLiveBody* ZavLiveBody::GetLiveBody(const ZavBody* body) {
  return body ? body->GetLiveBody() : nullptr;
}
