#include "ZavRiloExtrudeOpe.h"

#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloExtrudeImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloExtrudeOpe;
using Impl = ZavRiloExtrudeImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloExtrudeOpe", &ZavRiloShapeTransformFaceOpe::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloExtrude;
}

void Front::AppendExtrude(const ZavListPtrZavFace& faces, const ZavListPtrZavBody& bodies) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendExtrude(faces, bodies);
}
void Front::AppendFeatures(const ZavListPtrZavRiloShapeBodySystem& systems) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendFeatures(systems);
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloExtrudeOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                               const ZavMathTransformation& transformation,
                                               ZavRiloShapeRevolPrismMode mode, ZavBody* upTo) {
  if (!factory || !data || mode == ZavRiloShapeRevolPrismMode_None) return ZavHoxnull(), nullptr;
  auto front =
      std::make_unique<Front>(factory, *data,
                              std::make_unique<Impl>(factory, ZavListPtrZavBody(), data->GetSoftwareConfiguration(),
                                                     ZavListPtrZavFace(), transformation, mode));
  if (upTo) front->SetUpToBody(transformation, upTo);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloExtrudeOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                               const ZavListPtrZavFace& faces,
                                               const ZavMathTransformation& transformation,
                                               ZavRiloShapeRevolPrismMode mode) {
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, body, faces, transformation, mode);
}

std::unique_ptr<Front> ZavCreateRiloExtrudeOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,
                                               const ZavListPtrZavFace& faces,
                                               const ZavMathTransformation& transformation, ZavRiloInfra& infra,
                                               ZavRiloShapeRevolPrismMode mode) {
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, body, &infra, faces, transformation, mode);
}

// --- Records ----------------------------------------------------------------------------------------------------

static void GiveTo(Front& front, Impl::Inputs& in) {
  front.SetUpToBody(in.transformation, in.upTo);
  ZavImplementationOf<Impl>(front)->GetRevolPrismData() = in.filling;
  in.others.GiveTo(front);
}

static void GiveLists(Front& front, Impl::Inputs& in) {
  for (const Impl::Extrude& extrude : in.extrudes) front.AppendExtrude(extrude.faces, extrude.bodies);
  ZavImplementationOf<Impl>(front)->Own(in.features);
}

void Front::ReadInput(ZavMathStream& stream, short version, unsigned char first) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation || version != Impl::Inputs::Newest) return ZavHoxnull();
  ZavOperatorRecord record(stream, *GetFactory(), implementation->GetScaleRatio());
  record.SetVersion(version), record.SetFirst(first != 0);
  Impl::Inputs in;
  in.Exchange(record);
  if (first) GiveLists(*this, in);
  GiveTo(*this, in);
}

std::unique_ptr<Front> ZavLoadRiloExtrude(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, Impl::Inputs& in) {
    auto front = in.extrudes.empty()
                     ? ZavCreateRiloExtrudeOpe(recorded.factory, &recorded.data, recorded.GetBody(), in.faces,
                                               in.transformation, in.filling.mode)
                     : ZavCreateRiloExtrudeOpe(recorded.factory, &recorded.data, in.transformation, in.filling.mode);
    if (!front) return front;
    GiveLists(*front, in);
    GiveTo(*front, in);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloExtrude)

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](Impl::Inputs& in) { return GiveTo(*this, in), true; });
}
