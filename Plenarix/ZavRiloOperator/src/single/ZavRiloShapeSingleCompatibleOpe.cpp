/*
 * Gives clients the front object for making bodies compatible, with one factory for plain bodies
 * and one for persistent bodies in an infra. Both check their arguments and hand a new
 * implementation to the front, which passes settings on to it. The replay loader collects the
 * recorded bodies, uses the plain factory and then restores the reference flag.
 */
#include "ZavRiloShapeSingleCompatibleOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleCompatibleImpl.h"

using Front = ZavRiloShapeSingleCompatibleOpe;
using Impl = ZavRiloShapeSingleCompatibleImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built on the first call and shared by all later ones.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSingleCompatibleOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleCompatible;
}

void Front::SetFacesToModify(const ZavListPtrZavFace& faces) {
  // The cast is unchecked; it holds because both factories below give the front an Impl.
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->SetInputFacesToModify(faces);
}
void Front::SetFromReferenceEdition(bool fromReference) {
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->isFromReference = fromReference;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleCompatibleOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                             const ZavListPtrZavBody& bodies) {
  // The comma runs ZavHoxnull() first and then returns an empty pointer. A list with one body
  // passes here, but the implementation's own check asks for two.
  if (!factory || !data || bodies.IsEmpty() || bodies.Contains(nullptr)) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<Impl>(factory, bodies, data->GetSoftwareConfiguration()));
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleCompatibleOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                             ZavRiloInfra* infra,
                                                             const ZavListPtrZavPersistentBody& bodies) {
  if (!factory || !data || !infra || bodies.IsEmpty() || bodies.Contains(nullptr)) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<Impl>(factory, bodies, data->GetSoftwareConfiguration(), *infra));
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleCompatible(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    ZavListPtrZavBody bodies;
    // Recorded objects that are not bodies are skipped. If none is left, the factory gets an empty
    // list and returns an empty front, hence the test before the flag is set.
    for (ZavGeometry* object : recorded.inputs)
      if (ZavBody* body = ZavCast<ZavBody>(object)) bodies.Append(body);
    auto front = ZavCreateRiloShapeSingleCompatibleOpe(recorded.factory, &recorded.data, bodies);
    if (front) front->SetFromReferenceEdition(inputs.isFromReference);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleCompatible)
