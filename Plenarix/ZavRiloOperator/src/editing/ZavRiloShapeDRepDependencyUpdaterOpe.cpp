/*
 * Wraps the implementation that removes features and builds them again in an operator for callers,
 * and restores such an operator from a record. The moving faces are fixed at creation, while the
 * pattern option and the edited body are set afterwards; the edited body may also be given between
 * two runs.
 */
#include "ZavRiloShapeDRepDependencyUpdaterOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeDRepDependencyUpdaterImpl.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeDRepDependencyUpdaterOpe;
using Impl = ZavRiloShapeDRepDependencyUpdaterImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeDRepDependencyUpdaterOpe",
                                          &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeDRepDependencyUpdater;
}

void Front::AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal) {
  // The cast is unchecked; it holds because the create function below pairs each Front it makes
  // with an Impl.
  static_cast<Impl&>(*RequireExtensible()).AppendIntermediateBody(body, journal);
}

void Front::SetAllowRemovePattern(bool allow) {
  static_cast<Impl&>(*RequireExtensible()).SetAllowRemovePattern(allow);
}

std::unique_ptr<Front> ZavCreateRiloShapeDRepDependencyUpdaterOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                  ZavBody* body, const ZavListPtrZavFace& movingFaces) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), movingFaces));
}

std::unique_ptr<Front> ZavLoadRiloShapeDRepDependencyUpdater(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    // Null entries are dropped before the list goes to the new operator.
    inputs.faces.RemoveNulls();
    auto front =
        ZavCreateRiloShapeDRepDependencyUpdaterOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
    // This returns front and not nullptr, since all returns of the lambda must have the same type.
    if (!front) return front;
    front->SetAllowRemovePattern(inputs.allowRemovePattern);
    // The journal still belongs to inputs; a plain pointer is enough, as the implementation makes
    // its own copy.
    if (inputs.intermediate) front->AppendIntermediateBody(inputs.intermediate, inputs.journal.get());
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeDRepDependencyUpdater)
