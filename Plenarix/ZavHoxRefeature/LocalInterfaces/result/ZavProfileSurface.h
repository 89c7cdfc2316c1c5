/*
 * Wraps a surface of the model behind the interface of its kind, for the derived classes to
 * complete. Flags and profile are read from the surface at each call, but its two limiting
 * features are wrapped once, on construction.
 */
#pragma once
#include "QelCADProfileSurface.h"
#include "ZavLimitingFeature.h"

// What all kinds of moved profiles answer alike; `Interface` is that of the kind. Refers to the surface.
template <class Interface>
class ZavProfileSurfaceBase : public Interface {
 public:
  explicit ZavProfileSurfaceBase(const QelCADProfileSurface& surface)
      : _Surface(surface),
        _FirstLimit(surface.getLimitingFeatures().first.get()),
        _SecondLimit(surface.getLimitingFeatures().second.get()) {}

  HRESULT IsSolid(bool& solid) const override { return solid = _Surface.isSolid(), S_OK; }
  HRESULT IsRemoveVolume(bool& removes) const override { return removes = _Surface.getRemoveVolume(), S_OK; }
  HRESULT GetProfileBody(ZavBody*& profile) const override {
    return _Surface.getProfile() ? (profile = _Surface.getProfileBody(), S_OK) : E_FAIL;
  }
  HRESULT IsUpToSurface(bool& first, bool& second) const override {
    return std::tie(first, second) = _Surface.getUpToSurfaceModes(), S_OK;
  }
  HRESULT IsProfileSupport(bool& first, bool& second) const override {
    return std::tie(first, second) = _Surface.getProfileSupportModes(), S_OK;
  }
  HRESULT GetLimitingFeatures(ZavIPJexFeature_3D*& first, ZavIPJexFeature_3D*& second) const override {
    // Neither pointer is ever null: where the surface has no limit at an end, the wrapper holds a
    // null feature, and its IsSolid gives E_FAIL. Both belong to this object.
    return first = &_FirstLimit, second = &_SecondLimit, S_OK;
  }

 private:
  const QelCADProfileSurface& _Surface;
  // Mutable because the const GetLimitingFeatures hands out non-const pointers to them.
  mutable ZavLimitingFeature _FirstLimit, _SecondLimit;
};

// A moved profile of no particular kind.
class ZavProfileSurface : public ZavProfileSurfaceBase<ZavIPJexProfileSurface> {
 public:
  using ZavProfileSurfaceBase::ZavProfileSurfaceBase;
  int GetType() const override { return Plain; }
};
