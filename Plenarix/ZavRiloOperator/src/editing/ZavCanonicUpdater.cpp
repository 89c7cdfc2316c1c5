#include "ZavCanonicUpdater.h"

#include "ZavError.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavThick.h"

std::unique_ptr<ZavCanonicUpdater> ZavCreateCanonicUpdater(ZavPersistentBody* body,
                                                           const ZavListPtrZavDeclarativeManifold& features) {
  return ZavManifoldUpdater::Create<ZavCanonicUpdater>(body, features);
}

ZavPersistentBody* ZavCanonicUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavThick thick(infra.GetFactory(), &data, body->GetBody());
  thick.SetBevelsFollow(true);
  bool any = false;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    const ZavManifoldValue* value = parameter->GetAsValue();
    if (!value || value->GetValue() == value->GetInitialValue()) continue;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    faces = GetFacesNow(faces, body);
    if (faces.IsEmpty()) ZAV_THROW(InvalidInternalData);
    // A larger hole leaves less material.
    const short side = parameter->GetKey() == ZavManifoldParameter::PlaneOffset
                           ? 1
                           : ZavRiloFilletUtilities::GetFilletFaceConvexity(faces[1], body->GetBody());
    thick.Append(faces, side * (value->GetValue() - value->GetInitialValue()));
    any = true;
  }
  return any ? infra.RunTopOperator(&thick, {body}, context) : body;
}
