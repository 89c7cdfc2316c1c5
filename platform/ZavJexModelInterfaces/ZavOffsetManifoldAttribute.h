#pragma once
#include <memory>

#include "ZavManifoldAttribute.h"

class ZavBody;

// The body that the skins of an offset are measured from, which nobody else knows. It goes with the last offset that
// refers to it.
class ZavOffsetReference : public ZavCounted {
 public:
  explicit ZavOffsetReference(ZavBody* body);
  static SharedPtr<ZavOffsetReference> Of(ZavBody* body);  // the one that others have already, or a new one
  ZavOffsetReference(const ZavOffsetReference&) = delete;
  ~ZavOffsetReference() override;
  ZavBody* GetBody() const;  // null once somebody has removed it

 private:
  ZavGeoFactory* _Factory;
  std::weak_ptr<const char> _FactoryLives;
  unsigned long _Tag;
};

// Of the group that holds all skins of an offset: faces at constant distances from a reference skin.
class ZavOffsetManifoldSpecificationAttribute : public ZavManifoldAttribute {
 public:
  explicit ZavOffsetManifoldSpecificationAttribute(short skins = 0) : _Skins(skins) {}
  short GetNumberOfSkins() const { return _Skins; }
  const SharedPtr<ZavOffsetReference>& GetReferenceOffset() const { return _Reference; }
  void SetReferenceOffset(const SharedPtr<ZavOffsetReference>& reference) { _Reference = reference; }

  const char* GetName() const override { return "OffsetSpecification"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  short _Skins;
  SharedPtr<ZavOffsetReference> _Reference;
};

// Of the group of one skin.
class ZavOffsetManifoldAttribute : public ZavManifoldAttribute {
 public:
  explicit ZavOffsetManifoldAttribute(short skin = 0) : _Skin(skin) {}
  short GetSkinNumber() const { return _Skin; }

  const char* GetName() const override { return "OffsetSkin"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  short _Skin;
};

// Of a group inside a skin: what lies at one distance from some cell manifolds of the reference.
class ZavOffsetReferenceManifoldAttribute : public ZavManifoldAttribute {
 public:
  ZavOffsetReferenceManifoldAttribute() = default;
  ZavOffsetReferenceManifoldAttribute(const ZavListPtrZavCellManifold& references, bool isNull, double value)
      : _References(references), _Value(value), _IsNull(isNull) {}
  const ZavListPtrZavCellManifold& GetReferences() const { return _References; }
  double GetOffsetValue() const { return _Value; }
  bool IsNullOffset() const { return _IsNull; }  // the skin is the reference itself

  const char* GetName() const override { return "OffsetReference"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  ZavListPtrZavCellManifold _References;
  double _Value = 0;
  bool _IsNull = false;
};

// Of the group of faces that close the wall between the skins.
class ZavOffsetLateralFacesManifoldAttribute : public ZavManifoldAttribute {
 public:
  explicit ZavOffsetLateralFacesManifoldAttribute(int kind = 0) : _Kind(kind) {}
  int GetKind() const { return _Kind; }

  const char* GetName() const override { return "OffsetLateralFaces"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  int _Kind;
};
