#pragma once
#include <memory>

#include "ZavRecognizerBridges.h"

class ZavGeoFactory;
class ZavSoftwareConfiguration;

// Recognisers of buttons, stamps and planes of symmetry for other libraries.
//
//   const auto stamps = ZavCreateJexLocalAdvancedStampRecognizerAdvBridge(factory, *body, configuration, manifold);
//   if (stamps->Run() == 0) stamps->GetResultAdvancedStampLiveData();
std::unique_ptr<ZavRiloShapeButtonRecognizerBridge> ZavCreateRiloShapeButtonRecognizerAdvBridge(
    ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration);  // throws without factory or body
std::unique_ptr<ZavJexLocalAdvancedStampRecognizerBridge> ZavCreateJexLocalAdvancedStampRecognizerAdvBridge(
    ZavGeoFactory& factory, ZavBody& body, ZavSoftwareConfiguration* configuration, ZavCellManifold* manifold);
extern "C" std::unique_ptr<ZavRiloMirrorUtilitiesBridge> ZavCreateRiloMirrorUtilitiesAdvBridge(
    ZavBody& body, ZavSoftwareConfiguration* configuration = nullptr);
