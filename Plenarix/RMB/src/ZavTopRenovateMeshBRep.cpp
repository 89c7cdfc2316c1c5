/*
 * Gives callers the renovation operator and passes its settings on to the
 * ZavTopRenovateMeshBRepImp that does the work. Creation checks its arguments and joins the two
 * objects; the setters then reach the implementation through Of. A recorded run is loaded by
 * taking the stored objects and inputs apart and calling the same creation function and setters
 * again, so the setters' own checks apply there too.
 */
#include "ZavTopRenovateMeshBRep.h"

#include "OperatorIdentifiers.h"
#include "ZavDomain.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRenovationInputs.h"
#include "ZavTopOpInError.h"
#include "ZavTopRenovateMeshBRepImp.h"

using Front = ZavTopRenovateMeshBRep;

Front::ZavTopRenovateMeshBRep(ZavGeoFactory* factory, const ZavTopData& data,
                              std::unique_ptr<ZavExtTopOperator> extension)
    : ZavTopOperator(factory, data, std::move(extension)) {}

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavTopRenovateMeshBRep", &ZavTopOperator::StaticMetaClass());
  return metaClass;
}
ZavHoxVirtualMetaClass& ZavTopRenovateMeshBRep_MetaClass() {
  return Front::StaticMetaClass();
}

const ZavString* Front::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RenovateMeshBRep;
}

ZavExtHoxReplay* Front::IsRecordable(short& first, short& second) {
  first = second = 1;
  return ZavCreateExtHoxReplay();
}

std::unique_ptr<ZavTopOpInError> Front::GetWarning() const {
  std::unique_ptr<ZavTopOpInError> warning = ZavTopOperator::GetWarning();
  if (!warning) return nullptr;
  int nbFaces = 0;
  // Adds up over all diagnoses, so a face located by two of them counts twice.
  for (const auto& diagnosis : warning->GetDiagnoses())
    for (const ZavBody* faces : diagnosis->GetLocation()) nbFaces += faces->GetNbCells(2);
  warning->AddParameter(std::to_string(nbFaces));
  return warning;
}

static ZavTopRenovateMeshBRepImp& Of(const Front& front) {
  // The cast is unchecked: it holds because ZavCreateTopRenovateMeshBRep builds the operator with
  // this implementation.
  return static_cast<ZavTopRenovateMeshBRepImp&>(*front.RequireExtensible());
}
void Front::SetShell(ZavDomain* shell) {
  Of(*this).SetShell(shell);
}
void Front::SetMode(ZavRmbMode mode) {
  Of(*this).SetMode(mode);
}
void Front::SetAdjustMode(ZavRmbAdjustMode mode) {
  Of(*this).SetAdjustMode(mode);
}
void Front::SetFacesToIgnore(const ZavListPtrZavFace& faces) {
  Of(*this).SetFacesToIgnore(faces);
}
void Front::SetGapCreationTolerance(double tolerance) {
  Of(*this).SetGapCreationTolerance(tolerance);
}
void Front::SetAdjustLinTolerance(double tolerance) {
  Of(*this).SetAdjustLinTolerance(tolerance);
}
void Front::SetAdjustAngTolerance(double degrees) {
  Of(*this).SetAdjustAngTolerance(degrees);
}
void Front::AllowUsageOfCanonicalDirections() {
  Of(*this).AllowUsageOfCanonicalDirections();
}

ZavTopRenovateMeshBRep* ZavCreateTopRenovateMeshBRep(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  // A null argument ends in a null operator, so callers have to test the result.
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new Front(factory, *data, std::make_unique<ZavTopRenovateMeshBRepImp>(factory, *data, body));
}

std::unique_ptr<Front> ZavLoadRenovateMeshBRep(ZavMathStream& stream, double scale) {
  using Inputs = ZavRenovationInputs;
  return ZavLoadOperator<Front, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) -> std::unique_ptr<Front> {
    const ZavListPtrZavGeometry& objects = recorded.inputs;  // the body, the shell, the faces to ignore
    // Lists count from 1: with 5 objects the shell is objects[2] and the faces are objects[3] to
    // objects[5].
    ZavDomain* shell = objects.Size() > 1 ? ZavCast<ZavDomain>(objects[2]) : nullptr;
    ZavListPtrZavFace faces;
    for (int i = 3; i <= objects.Size(); ++i)
      if (ZavFace* face = ZavCast<ZavFace>(objects[i])) faces.Append(face);
    // Objects that are no faces were left out above, so the count tells whether one got lost.
    if (!shell || faces.Size() != inputs.nbFacesToIgnore) return ZavHoxnull(), nullptr;

    std::unique_ptr<Front> front(ZavCreateTopRenovateMeshBRep(recorded.factory, &recorded.data, recorded.GetBody()));
    if (!front) return nullptr;
    front->SetShell(shell);
    front->SetMode(inputs.mode);
    // SetAdjustMode throws where renovation is not enabled, so a record without an adjust mode
    // does not call it.
    if (inputs.adjustMode != ZavRmbAdjustMode_None) front->SetAdjustMode(inputs.adjustMode);
    if (inputs.canonicalDirections) front->AllowUsageOfCanonicalDirections();
    // A negative tolerance stands for one never set; leaving it out lets Init choose the default.
    if (inputs.gapTolerance > 0) front->SetGapCreationTolerance(inputs.gapTolerance);
    if (inputs.linearTolerance > 0) front->SetAdjustLinTolerance(inputs.linearTolerance);
    if (inputs.angularTolerance > 0) front->SetAdjustAngTolerance(inputs.angularTolerance);
    // SetFacesToIgnore refuses an empty list.
    if (!faces.IsEmpty()) front->SetFacesToIgnore(faces);
    return front;
  });
}
ZAV_REPLAY_LOADER(RenovateMeshBRep)
