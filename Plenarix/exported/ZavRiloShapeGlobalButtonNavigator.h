#pragma once
#include <deque>
#include <memory>
#include <unordered_set>
#include <vector>

#include "ZavRiloShapeButtonRecognizerOpe.h"
#include "ZavRiloShapeGlobalButtonNavigatorInterface.h"

// The buttons of one live body. Looks for them when it is asked, and remembers what it found, also where there is none.
//
//   const auto buttons = ZavCreateRiloShapeGlobalButtonNavigator(live, configuration, &factory);
//   if (const ZavRiloShapeButtonData* button = buttons->GetButtonDataOfFace(face)) button->GetSphereRadius();
class ZavRiloShapeGlobalButtonNavigator : public ZavRiloShapeGlobalButtonNavigatorInterface {
 public:
  ZavRiloShapeGlobalButtonNavigator(ZavLiveBody& live, ZavSoftwareConfiguration* configuration, ZavGeoFactory& factory);

  std::vector<const ZavRiloShapeButtonData*> GetButtonDataListOfCellManifold(ZavCellManifold* manifold) override;
  std::vector<const ZavRiloShapeButtonData*> GetButtonDataListOfFace(ZavFace* face) override;
  const ZavRiloShapeButtonData* GetButtonDataOfCellManifold(ZavCellManifold* manifold) override;
  const ZavRiloShapeButtonData* GetButtonDataOfFace(ZavFace* face) override;

  int GetNbSearches() const { return _NbSearches; }  // how often it had to look

 private:
  ZavLiveBody& _Live;
  std::unique_ptr<ZavRiloShapeButtonRecognizerOpe> _Recognizer;
  std::deque<ZavRiloShapeButtonData> _Buttons;  // callers hold pointers to them
  std::unordered_set<const ZavCellManifold*> _Asked;
  int _NbSearches = 0;
};

// Throws without live body.
std::unique_ptr<ZavRiloShapeGlobalButtonNavigator> ZavCreateRiloShapeGlobalButtonNavigator(
    ZavLiveBody* live, ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory);
// The same for callers that need not know the class.
std::unique_ptr<ZavRiloShapeGlobalButtonNavigatorInterface> ZavCreateRiloShapeGlobalButtonNavigatorInterface(
    ZavLiveBody* live, ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory);
