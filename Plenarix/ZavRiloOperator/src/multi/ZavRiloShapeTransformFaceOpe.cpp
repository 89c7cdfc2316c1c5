#include "ZavRiloShapeTransformFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeTransformFaceImpl.h"

using Front = ZavRiloShapeTransformFaceOpe;
using Impl = ZavRiloShapeTransformFaceImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeTransformFaceOpe",
                                          &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeTransformFace;
}

void Front::SetMathTransformation(const ZavMathTransformation& transformation) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToBody(transformation, nullptr);
}

void Front::GetMathTransformation(ZavMathTransformation& transformation) const {
  if (const Impl* implementation = ZavImplementationOf<Impl>(*this))
    transformation = implementation->GetTransformContext().options.faceTransformation;
}

void Front::AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendOtherTransformation(faces, transformation);
}

void Front::SetNbDuplicatedInstances(int count, bool drepPattern) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  auto& options = implementation->GetTransformContext().options;
  options.duplicateMode = true, options.nbInstances = count, options.drepPattern = drepPattern;
}

void Front::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToBody(transformation, body);
}

void Front::SetRevolModeAngle(double angle) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  if (angle != 0 && implementation->GetRevolPrismData().mode == ZavRiloShapeRevolPrismMode_None)
    ZAV_THROW(InternalOperator);
  implementation->GetRevolPrismData().angle = angle;
}

void Front::SetRevolParam(double angle, const ZavMathAxis& axis) {
  SetRevolModeAngle(angle);
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->GetRevolPrismData().axis = axis;
}

// --- Creation
// -----------------------------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = 4;

std::unique_ptr<Front> ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavListPtrZavFace& faces,
                                                          const ZavMathTransformation& transformation,
                                                          ZavRiloShapeRevolPrismMode mode) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body, faces, transformation, mode);
}

std::unique_ptr<Front> ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                          ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                          const ZavMathTransformation& transformation,
                                                          ZavRiloInfra& infra, ZavRiloShapeRevolPrismMode mode) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body, infra, faces, transformation, mode);
}

std::unique_ptr<Front> ZavLoadRiloShapeTransformFace(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, 10, scale)) return nullptr;
  const ZavGeoFactory& factory = *record.inputs.factory;
  ZavListPtrZavFace faces;
  ZavMathTransformation transformation;
  bool duplicate = false, drepPattern = false;
  std::int32_t instances = 0;
  ZavfynRevolPrismData revolPrism;
  stream.ReadObjects(factory, faces, "FacesToTransform");
  stream.Read(transformation, "FaceTransformation");
  ZavXScale(transformation, scale);
  stream.ReadBoolean(duplicate, "DuplicateMode");
  stream.ReadLong(instances, "NbInstances");
  stream.ReadBoolean(drepPattern, "DrepPattern");
  revolPrism.Read(stream, scale);
  ZavBody* upTo = stream.ReadObject<ZavBody>(factory, "UpToBody");

  auto front = ZavCreateRiloShapeTransformFaceOpe(record.inputs.factory, &record.inputs.data, record.inputs.GetBody(),
                                                  faces, transformation, revolPrism.mode);
  if (!front) return nullptr;
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  ZavImplementationOf<Impl>(*front)->GetRevolPrismData() = revolPrism;
  if (duplicate) front->SetNbDuplicatedInstances(instances, drepPattern);
  if (upTo) front->SetUpToBody(transformation, upTo);
  for (int left = stream.ReadCount("NbOtherTransformations"); left > 0; --left) {
    ZavListPtrZavFace others;
    ZavMathTransformation other;
    stream.ReadObjects(factory, others, "");
    stream.Read(other, "Transfo");
    ZavXScale(other, scale);
    front->AppendOtherTransformation(others, other);
  }
  ZavRiloShapeModifyFaceImpl::ReadModifyFaceInput(*front, stream, factory);
  stream.CloseReadStreamHeader();
  return front;
}
