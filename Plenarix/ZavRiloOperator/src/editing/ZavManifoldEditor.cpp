/*
 * The public side of the manifold editor, which passes its calls on to the implementation behind
 * it. Without an implementation, calls with a status report failure and the others do nothing.
 * Also here are the functions that create an editor, and those that rebuild or update one from a
 * record. A rebuilt editor gets its settings first, then its selection, then the recorded values.
 */
#include "ZavManifoldEditor.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditorImpl.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavSingleManifoldEditorImpl.h"

using Front = ZavManifoldEditor;
using Impl = ZavManifoldEditorImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::ManifoldEditor;
}

HRESULT Front::RetrieveManifoldUpdaters(const ZavListPtrZavFace& faces) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->RetrieveManifoldUpdaters(faces) : E_FAIL;
}

HRESULT Front::RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->RetrieveManifoldUpdaters(selected, create) : E_FAIL;
}

void Front::SetInputListOfCellManifold(const ZavListPtrZavCellManifold& selected) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetInputListOfCellManifold(selected);
}

void Front::GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->GetManifoldParameters(parameters);
}

// A null parameter is refused here, so that the implementation can take a reference.
HRESULT Front::UpdateParameters(const ZavManifoldParameter* parameter) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation && parameter ? implementation->UpdateParameters(*parameter) : E_FAIL;
}

void Front::UpdateParameters() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->UpdateParameters();
}

void Front::AppendParameter(ZavManifoldParameter* parameter) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (implementation && parameter) implementation->AppendParameter(*parameter);
}

HRESULT Front::IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->IsSelectionFullyCovered(selected, covered) : E_FAIL;
}

void Front::SetNoTopologicalBuild() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetNoTopologicalBuild();
}

HRESULT Front::SetLocationCell(ZavCell* cell, ZavManifold* manifold) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->SetLocationCell(cell, manifold) : E_FAIL;
}
HRESULT Front::CreateUXDRep(ZavBody*& main, ZavListPtrZavBody& shown, ZavListPtrZavManifoldParameter& parameters) {
  // Two implementations take part: this one knows the picked location and its values, and that of
  // the last run supplies the resulting body and the images of cells in it.
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return E_FAIL;
  return implementation->CreateUXDRep(static_cast<Impl&>(*GetLastRun()), main, shown, parameters);
}

static constexpr int TraceNumber = TraceNumbers::ManifoldEditor;

std::unique_ptr<Front> ZavCreateManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

// Unlike the variant above, this one works on a persistent body within an infra that the caller
// provides.
std::unique_ptr<Front> ZavCreateManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,
                                               ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra);
}

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavLoadManifoldEditor(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(
      stream, scale, [](auto& recorded, auto& inputs) -> std::unique_ptr<Front> {
        auto front = ZavCreateManifoldEditor(recorded.factory, &recorded.data, recorded.GetBody());
        if (!front) return ZavHoxnull(), nullptr;
        inputs.others.GiveTo(*front);
        // A record without faces leaves the editor without a selection and needs no live body.
        // With faces, the live body must be there, because the selection is made of its cell
        // manifolds.
        if (!inputs.faces.IsEmpty()) {  // values were asked for
          const ZavLiveBody* live = recorded.GetBody()->GetLiveBody();
          if (!live) return ZavHoxnull(), nullptr;
          ZavListPtrZavCellManifold selected;
          inputs.faces.RemoveNulls();
          live->GetCellManifolds(ZavListPtrZavCell(inputs.faces), selected);
          // Selects without looking for the values, which are found when somebody first asks for
          // them.
          if (front->RetrieveManifoldUpdaters(selected, false) != S_OK) return ZavHoxnull(), nullptr;
        }
        if (inputs.noTopologicalBuild) front->SetNoTopologicalBuild();
        // Has to follow the selection, because selecting clears the recorded values that the
        // implementation holds.
        ZavImplementationOf<Impl>(*front)->SetRecordedValues(std::move(inputs.changed));
        return front;
      });
}
ZAV_REPLAY_LOADER(ManifoldEditor)

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) {
    inputs.others.GiveTo(*this);
    // The flag can be switched on here but not off: a record without it leaves the editor as it
    // is.
    if (inputs.noTopologicalBuild) SetNoTopologicalBuild();
    // Here the editor exists and keeps its selection; just the changed values of the record are
    // taken over.
    return ZavTakeRecordedParameters(*ZavImplementationOf<Impl>(*this), inputs.changed), true;
  });
}
