#pragma once
#include <memory>

#include "ZavRecognizerBridges.h"

class ZavGeoFactory;
class ZavSoftwareConfiguration;

// Recognisers of buttons and stamps for other libraries.
//
//   const auto stamps = ZavCreateJexLocalAdvancedStampRecognizerAdvBridge(factory, body, configuration, manifold);
//   if (stamps->Run() == 0) stamps->GetResultAdvancedStampLiveData()->drafts;
std::unique_ptr<ZavRiloShapeButtonRecognizerBridge> ZavCreateRiloShapeButtonRecognizerAdvBridge(
    ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration);  // throws without factory or body
std::unique_ptr<ZavJexLocalAdvancedStampRecognizerBridge> ZavCreateJexLocalAdvancedStampRecognizerAdvBridge(
    ZavGeoFactory& factory, ZavBody& body, ZavSoftwareConfiguration* configuration, ZavCellManifold* manifold);
