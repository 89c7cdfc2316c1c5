/*
 * Ties the life of an offset's reference body to counted ZavOffsetReference objects and records
 * the offset attributes. The factory's kernel maps body tags to these objects, so Of can hand the
 * same one to every attribute that refers to the body. When the last holder lets go, the
 * destructor takes the entry out of the map and removes the body. Reading an attribute goes
 * through Of as well, which restores the sharing.
 */
#include "ZavOffsetManifoldAttribute.h"

#include "ZavBody.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavOperatorRecord.h"

// Enters itself in the map under the body's tag and would replace an entry already there, so Of is
// the way to get one.
ZavOffsetReference::ZavOffsetReference(ZavBody* body)
    : _Factory(body->GetFactory()), _FactoryLives(_Factory->GetKernel().alive), _Tag(body->GetTag()) {
  _Factory->GetKernel().offsetReferences[_Tag] = this;
}

SharedPtr<ZavOffsetReference> ZavOffsetReference::Of(ZavBody* body) {
  const auto& known = body->GetFactory()->GetKernel().offsetReferences;
  const auto found = known.find(body->GetTag());
  return found == known.end() ? SharedPtr<ZavOffsetReference>::Take(new ZavOffsetReference(body))
                              : SharedPtr<ZavOffsetReference>(found->second);
}

ZavOffsetReference::~ZavOffsetReference() {
  // With the factory gone, _Factory dangles and must not be touched.
  if (_FactoryLives.expired()) return;
  _Factory->GetKernel().offsetReferences.erase(_Tag);
  _Factory->Remove(GetBody());
}

// Looks the body up by tag each time instead of keeping a pointer, which would dangle once the
// body is removed.
ZavBody* ZavOffsetReference::GetBody() const {
  return _FactoryLives.expired() ? nullptr : _Factory->FindByTag<ZavBody>(_Tag);
}

void ZavOffsetManifoldSpecificationAttribute::Write(ZavMathStream& stream) const {
  stream.WriteShort(_Skins, "Skins");
  stream.WriteObject(_Reference ? _Reference->GetBody() : nullptr, "Reference");
}
void ZavOffsetManifoldSpecificationAttribute::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  stream.ReadShort(_Skins, "Skins");
  ZavBody* reference = stream.ReadObject<ZavBody>(factory, "Reference");
  _Reference = reference ? ZavOffsetReference::Of(reference) : SharedPtr<ZavOffsetReference>();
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
  // The distance is a length and is read with the factory's readScale; the flag after it has no
  // unit.
  ZavOperatorRecord(stream, factory, factory.GetKernel().readScale).Length(_Value, "Value");
  stream.ReadBoolean(_IsNull, "Null");
  _References.RemoveNulls();
}

void ZavOffsetLateralFacesManifoldAttribute::Write(ZavMathStream& stream) const {
  stream.WriteLong(_Kind, "Kind");
}
void ZavOffsetLateralFacesManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory&) {
  stream.ReadLong(_Kind, "Kind");
}
