#include "ZavCanonicUpdater.h"

#include "ZavError.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeConvexityUtilities.h"
#include "ZavThick.h"

ZavPersistentBody* ZavCanonicUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavThick thick(infra.GetFactory(), &data, body->GetBody());
  bool any = false;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    const ZavManifoldValue* value = parameter->GetAsValue();
    ZavDeclarativeManifold* feature = parameter->GetDeclaration();
    if (!value || value->GetValue() == value->GetInitialValue()) continue;
    // A larger hole leaves less material.
    const short side = parameter->GetKey() == ZavManifoldParameter::PlaneOffset
                           ? 1
                           : ZavRiloShapeConvexityUtilities::ComputeMatterConvexity(infra.GetSoftwareConfiguration(),
                                                                                    feature, GetBody(), &infra);
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    faces = GetFacesNow(faces, body);
    if (side == 0 || faces.IsEmpty()) ZAV_THROW(InvalidInternalData);
    thick.Append(faces, side * (value->GetValue() - value->GetInitialValue()));
    any = true;
  }
  return any ? infra.RunTopOperator(&thick, {body}, context) : body;
}
