#include "ZavfynDftrSecondaryDomain.h"

SharedPtr<ZavHoxDiagnosis> ZavfynDftrSecondaryDomain::CreateUntouchedDomainsDiagnosis(
    const ZavfynDefeatureContext& context) {
  ZavListPtrZavCell faces;
  for (const ZavfynDftrSecondaryDomain* each : context.GetAll<ZavfynDftrSecondaryDomain>())
    each->_Shell->GetCells(faces, 2);
  return context.Diagnose("TopOpInDefeature_ERR_9103", faces);
}
