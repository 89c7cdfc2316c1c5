#pragma once
#include <vector>

class ZavCellManifold;
class ZavFace;
class ZavRiloShapeButtonData;

// Answers which buttons of a body a face or a cell manifold belongs to. What is handed out stays the navigator's, as
// long as it lives.
class ZavRiloShapeGlobalButtonNavigatorInterface {
 public:
  virtual ~ZavRiloShapeGlobalButtonNavigatorInterface() = default;
  virtual std::vector<const ZavRiloShapeButtonData*> GetButtonDataListOfCellManifold(ZavCellManifold* manifold) = 0;
  virtual std::vector<const ZavRiloShapeButtonData*> GetButtonDataListOfFace(ZavFace* face) = 0;
  virtual const ZavRiloShapeButtonData* GetButtonDataOfCellManifold(ZavCellManifold* manifold) = 0;  // null without one
  virtual const ZavRiloShapeButtonData* GetButtonDataOfFace(ZavFace* face) = 0;
};
