/*
 * Keeps a list of skins to close, each with the body it belongs to, and makes the operator that
 * closes a single domain. Skins come in through Append, called from outside or by ReplicateParam,
 * which looks for the image of an input in another body. Just before the run, a skin that is
 * already closed stops everything with an error. Records and dumps are written from the same list.
 */
#include "ZavRiloShapeCloseImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleCloseOpe.h"

using Impl = ZavRiloShapeCloseImpl;

Impl::ZavRiloShapeCloseImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                            ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration) {
  SetAllowRemoveRedoFeature(false);
}

Impl::ZavRiloShapeCloseImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                            ZavRiloInfra& infra)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra) {
  SetAllowRemoveRedoFeature(false);
}

// --- Skins ------------------------------------------------------------------------------------------------------

bool Impl::Contains(const ZavDomain* skin) const {
  // Skins are compared by address, so two domain objects with equal faces count as different
  // skins.
  return std::any_of(_Skins.begin(), _Skins.end(), [&](const SkinToClose& each) { return each.skin == skin; });
}

// E_FAIL means a null argument or a domain that is no shell, S_FALSE a skin that is already
// listed. Neither changes the list.
HRESULT Impl::Append(ZavBody* body, ZavDomain* skin) {
  if (!body || !skin || !skin->IsShell()) return E_FAIL;
  if (Contains(skin)) return S_FALSE;
  // The skin is recorded whether or not the body was newly appended; only the selection of cells
  // depends on that.
  if (AppendInputBodyInPersistentCellInfra(body)) AddSelectedCellsFromBody({}, body);
  _Skins.push_back({skin, body});
  return S_OK;
}

void Impl::JustBeforeRunPersistentOperator() {
  // The test is made here and not in Append, so a closed skin can be listed but not run. The first
  // one found ends the loop. Its faces go into the last error before the throw, because nothing
  // after the throw is reached.
  for (const SkinToClose& each : _Skins) {
    if (!each.skin->IsClosed()) continue;
    ZavListPtrZavCell faces;
    each.skin->GetCells(faces, 2);
    GetLiveInfra().SetLastError("TopOpIntInvalidInput", faces);
    ZAV_THROW(InvalidInputData);
  }
  ZavRiloShapeInputsImpl::JustBeforeRunPersistentOperator();
}

// Only a whole skin has an image that can be closed.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavCell faces, images;
  GetInputCells(i, faces);
  ZavListPtrZavBody bodies;
  // These lists count from 1, so bodies[1] is the first body and must not be read when the list is
  // empty.
  if (!navigator.ReplicateCells_MultiBody(faces, images, bodies) || bodies.IsEmpty() || !bodies[1]) return false;
  ZavListPtrZavDomain skins;
  bodies[1]->GetDomains(2, 2, skins);
  for (ZavDomain* skin : skins) {
    ZavListPtrZavCell held;
    skin->GetCells(held, 2);
    // The match has to be exact. If a skin has 6 faces and images holds 5 of them, the sets differ
    // and the search goes on. A skin that is already listed gives S_FALSE, which counts as failure
    // here.
    if (held.IsSameSet(images)) return Append(bodies[1], skin) == S_OK;
  }
  return false;
}

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  // The son works on one domain, so a part with 0 or 2 domains is an internal error.
  if (part->GetBody()->GetNbDomains() != 1) ZAV_THROW(InternalOperator);
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleCloseOpe(GetFactory(), &data, part, &GetLiveInfra());
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeClose;
}

void Impl::SkinToClose::Exchange(ZavOperatorRecord& record) {
  record.Object(skin, "ElemTag");
  record.Object(body, "AssocTag");
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Items(skins, "MapSize");
  // A record older than version 2 ends after the skins, and others then stays as it was
  // constructed.
  if (record.Since(2)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Skins, ZavRiloShapeModifyFaceInputs(*this)});
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "RiloShapeClose");
  output << "_InputDomainToClose.Size = " << GetNbInput() << "\n";
  for (int i = 0; i < GetNbInput(); ++i)
    output << "   _InputDomainToClose[" << i << "] = tag" << _Skins[i].skin->GetTag() << "  [ZavShell] \n";
  output << "\n";
  ZavRiloShapeInputsImpl::Dump(output);
}
