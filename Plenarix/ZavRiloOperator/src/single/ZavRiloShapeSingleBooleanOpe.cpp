/*
 * Puts a front before the single boolean implementation: two creators build the pair, setters pass
 * values on to the implementation, and a loader rebuilds the whole from a recorded stream. One
 * creator takes plain bodies, the other persistent bodies together with an infra. Whether
 * untouched domains are kept has to be set before the run, which reads it.
 */
#include "ZavRiloShapeSingleBooleanOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleBooleanImpl.h"

using Front = ZavRiloShapeSingleBooleanOpe;
using Impl = ZavRiloShapeSingleBooleanImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built on the first call and kept from then on, so every caller gets the same object.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSingleBooleanOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleBoolean;
}

void Front::SetKeepUntouchedDomains(bool keep) {
  // The cast is unchecked and relies on the creators below, which both put an Impl behind the
  // front. Without an implementation the value is dropped silently.
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->keepUntouchedDomains = keep;
}
void Front::SetFacesToModify(const ZavListPtrZavFace& faces) {
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->SetInputFacesToModify(faces);
}
void Front::SetFromReferenceEdition(bool fromReference) {
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->isFromReference = fromReference;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleBooleanOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* part,
                                                          ZavBody* tool, int option) {
  // A missing argument gives a null front, so callers have to test what they get.
  if (!factory || !data || !part || !tool) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{part, tool}, data->GetSoftwareConfiguration(), option));
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleBooleanOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                          ZavPersistentBody* part, ZavPersistentBody* tool, int option,
                                                          ZavRiloInfra* infra) {
  if (!factory || !data || !part || !tool || !infra) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<Impl>(factory, ZavListPtrZavPersistentBody{part, tool},
                                                        data->GetSoftwareConfiguration(), *infra, option));
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleBoolean(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    // Body 1 is the part and body 2 the tool, in the order in which the creators list them.
    // Exchanging them would turn part minus tool into tool minus part.
    auto front = ZavCreateRiloShapeSingleBooleanOpe(recorded.factory, &recorded.data, recorded.GetBody(1),
                                                    recorded.GetBody(2), inputs.option);
    // Returned before the setters, which would otherwise be called through a null pointer.
    if (!front) return front;
    front->SetFromReferenceEdition(inputs.isFromReference);
    front->SetKeepUntouchedDomains(inputs.keepUntouchedDomains);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleBoolean)
