#include "ZavOffsetManifoldAttribute.h"

#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"

void ZavOffsetManifoldSpecificationAttribute::Write(ZavMathStream& stream) const {
  stream.WriteShort(_Skins, "Skins");
  stream.WriteObject(_Reference ? _Reference->GetBody() : nullptr, "Reference");
}
void ZavOffsetManifoldSpecificationAttribute::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  stream.ReadShort(_Skins, "Skins");
  _Reference = ZavLiveBody::GetLiveBody(stream.ReadObject<ZavBody>(factory, "Reference"));
}

void ZavOffsetManifoldAttribute::Write(ZavMathStream& stream) const {
  stream.WriteShort(_Skin, "Skin");
}
void ZavOffsetManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory&) {
  stream.ReadShort(_Skin, "Skin");
}

void ZavOffsetReferenceManifoldAttribute::Write(ZavMathStream& stream) const {
  stream.WriteObjects(_References, "References");
  stream.WriteDouble(_Value, "Value");
  stream.WriteBoolean(_IsNull, "Null");
}
void ZavOffsetReferenceManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  stream.ReadObjects(factory, _References, "References");
  stream.ReadDouble(_Value, "Value");
  stream.ReadBoolean(_IsNull, "Null");
  _References.RemoveNulls();
}

void ZavOffsetLateralFacesManifoldAttribute::Write(ZavMathStream& stream) const {
  stream.WriteLong(_Kind, "Kind");
}
void ZavOffsetLateralFacesManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory&) {
  stream.ReadLong(_Kind, "Kind");
}
