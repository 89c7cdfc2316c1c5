#pragma once
#include "HRESULT.h"
#include "ZavListPtrTypes.h"

class ZavGeoFactory;
class ZavJexJsonObject;
class ZavJexJsonParser;
class ZavTopData;

// Root of the parametric model: what every feature knows of the solid that it was found on. Owns none of it.
class QelCADFeature {
 public:
  virtual ~QelCADFeature() = default;

  // The faces that the feature made, those that decorate it, and its walls. All answer S_OK.
  HRESULT GetFeatureBrepFaces(ZavListPtrZavFace& faces) const { return Copy(_BrepFaces, faces); }
  HRESULT SetFeatureBrepFaces(const ZavListPtrZavFace& faces) { return Copy(faces, _BrepFaces); }
  HRESULT GetFeatureDecoBrepFaces(ZavListPtrZavFace& faces) const { return Copy(_DecoBrepFaces, faces); }
  HRESULT SetFeatureDecoBrepFaces(const ZavListPtrZavFace& faces) { return Copy(faces, _DecoBrepFaces); }
  HRESULT GetFeatureLateralBrepFaces(ZavListPtrZavFace& faces) const { return Copy(_LateralBrepFaces, faces); }
  HRESULT SetFeatureLateralBrepFaces(const ZavListPtrZavFace& faces) { return Copy(faces, _LateralBrepFaces); }

  void SetTopData(ZavTopData* topData) { _TopData = topData; }
  void SetFactory(ZavGeoFactory* factory) { _GeoFactory = factory; }

  // Importing reads the whole feature; bad input throws std::runtime_error.
  virtual ZavJexJsonObject exportToJson() const = 0;
  virtual void importFromJson(const ZavJexJsonParser& json) = 0;

 protected:
  QelCADFeature() = default;
  QelCADFeature(const QelCADFeature&) = default;
  QelCADFeature& operator=(const QelCADFeature&) = default;
  ZavTopData* GetTopData() const { return _TopData; }
  ZavGeoFactory* GetFactory() const { return _GeoFactory; }

 private:
  static HRESULT Copy(const ZavListPtrZavFace& from, ZavListPtrZavFace& to) {
    to = from;
    return S_OK;
  }
  ZavListPtrZavFace _BrepFaces, _DecoBrepFaces, _LateralBrepFaces;
  ZavTopData* _TopData = nullptr;
  ZavGeoFactory* _GeoFactory = nullptr;
};
