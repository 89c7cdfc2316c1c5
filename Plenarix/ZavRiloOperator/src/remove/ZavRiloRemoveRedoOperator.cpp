/*
 * Common ground of the remove operators: it sets up the top data and gives checked access to the
 * single input body. One constructor starts from a plain body, the other from a persistent body
 * with a shared infra. The checked getters throw instead of returning null, so their callers use
 * the result directly.
 */
#include "ZavRiloRemoveRedoOperator.h"

#include "ZavError.h"
#include "ZavRiloInfra.h"

ZavRiloRemoveRedoOperator::ZavRiloRemoveRedoOperator(ZavGeoFactory* factory, ZavBody* body,
                                                     ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavBody{body}, configuration) {
  SetTopData(ZavTopData(configuration));
}

ZavRiloRemoveRedoOperator::ZavRiloRemoveRedoOperator(const ZavTopData& data, ZavPersistentBody* body,
                                                     ZavRiloInfra& infra)
    : ZavRiloShapeExtTopOperator(infra.GetFactory(), ZavListPtrZavPersistentBody{body}, data.GetSoftwareConfiguration(),
                                 infra) {
  SetTopData(data);
}

ZavPersistentBody* ZavRiloRemoveRedoOperator::GetInputPersistentBodyWithCheck() const {
  ZavPersistentBody* body = GetInputPersistentBody();
  if (!body) ZAV_THROW(InvalidInternalData);
  return body;
}

// Goes from persistent body to body to live body; a gap at either step throws.
ZavLiveBody* ZavRiloRemoveRedoOperator::GetInputLiveBodyWithCheck() const {
  const ZavBody* body = GetPersistentCellInfra()->GetBodyFromPersistentBody(GetInputPersistentBodyWithCheck());
  ZavLiveBody* live = body ? body->GetLiveBody() : nullptr;
  if (!live) ZAV_THROW(InvalidInternalData);
  return live;
}

// With role "Input" and tags 12 and 7 this gives "Input PersistentBody Tag = 12, InputBody = 7". A
// persistent body without a body shows 0.
std::string ZavRiloRemoveRedoOperator::TagsOf(const std::string& role, const ZavPersistentBody& body) {
  return role + " PersistentBody Tag = " + std::to_string(body.GetTag()) + ", " + role +
         "Body = " + std::to_string(body.GetBody() ? body.GetBody()->GetTag() : 0);
}
