#include "ZavManifoldEditorImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavCellManifoldGroup.h"
#include "ZavError.h"
#include "ZavGivenValues.h"
#include "ZavHoxOutput.h"
#include "ZavLeftOutOfRecords.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloReplicatorOpe.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavSingleManifoldEditor.h"
#include "ZavVariationalUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynInputs.h"
#include "ZavfynUtilDebug.h"

using Impl = ZavManifoldEditorImpl;
using Base = ZavRiloShapeModifyFaceImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::ManifoldEditor;
}

// --- Values -----------------------------------------------------------------------------------------------------

HRESULT Impl::RetrieveManifoldUpdaters(const ZavListPtrZavFace& faces) {
  if (!GetDRepBehavior()) SetDRepBehavior(&_OwnBehavior);
  SetDirectEditingMode();
  DescribeInputBodies();
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  ZavListPtrZavCellManifold selected;
  for (const ZavFace* face : faces) {
    ZavCellManifold* manifold = nullptr;
    for (const ZavBody* body : bodies)
      if (!manifold && body->GetLiveBody()) manifold = body->GetLiveBody()->GetCellManifold(face);
    if (!manifold) return E_FAIL;
    selected.AppendIfAbsent(manifold);
  }
  return RetrieveManifoldUpdaters(selected, true);
}

HRESULT Impl::RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create) {
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  const auto isKnown = [&](const ZavCellManifold* manifold) {
    return manifold && std::any_of(bodies.begin(), bodies.end(), [&](const ZavBody* body) {
             return body->GetLiveBody() && body->GetLiveBody()->Contains(manifold);
           });
  };
  if (selected.IsEmpty() || !std::all_of(selected.begin(), selected.end(), isKnown)) return E_FAIL;
  SetInputListOfCellManifold(selected);
  if (!create) return S_OK;
  if (HasWumMirror()) DescribeBodiesInSession();
  StartOver();
  SetInputFacesToModify(ZavfynFaceUtil::FacesOf(_Given));
  _IsRetrieving = true;
  RunReplicator();
  _IsRetrieving = false;
  SetInputFacesToModify(ZavfynFaceUtil::FacesOf(_Selected));
  RunFirstPassBeforeRegularRun();
  for (ZavManifoldParameter* parameter : GetAllParameters()) _HandedOut.emplace_back(parameter);
  _Earlier.RemoveAll();
  _Surroundings = GetSurroundings();
  return S_OK;
}

// Where images of the selection may lie.
std::string Impl::GetSurroundings() const {
  ZavMathStream services;
  ZavVariationalUtilities::StreamHoxBaseServices(services, GetWumBaseServices());
  std::string all = services.GetBytes();
  if (GetBodiesInSession())
    for (const ZavBody* body : *GetBodiesInSession()) all += " " + std::to_string(body->GetTag());
  return all;
}

// Values have images only among features that somebody has found.
void Impl::DescribeBodiesInSession() {
  if (!GetBodiesInSession()) return;
  const ZavRiloMirrorUtilities sides(*GetBodiesInSession());
  ZavListPtrZavCell images;
  for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes())
    sides.MirrorCells(ZavListPtrZavCell(ZavfynFaceUtil::FacesOf(_Given)), *plane, images);
  for (const ZavCell* image : images) {
    ZavBody* const body = sides.GetBody(image);
    if (!body->GetLiveBody() && body != GetGivenBody(GetInputBody()) && _Described.AppendIfAbsent(body))
      AppendInputBody(body);
  }
  DescribeInputBodies();
}

void Impl::FindValuesAgain() {
  ZavListPtrZavManifoldParameter before, earlier = _Earlier;
  GetManifoldParameters(before);
  earlier.AppendIfAbsent(before);
  if (RetrieveManifoldUpdaters(ZavListPtrZavCellManifold(_Given), true) != S_OK) ZAV_THROW(InvalidInternalData);
  for (ZavManifoldParameter* parameter : before)
    if (parameter->GetHasChanged()) AppendParameter(*parameter);
  _Earlier = earlier;
}

bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavCellManifold images;
  navigator.ReplicateCellManifolds({_Selected[i]}, images);
  images.Remove(_Selected);
  StoreImagesOnOtherBodies(ZavListPtrZavCell(ZavfynFaceUtil::FacesOf(images)));
  _Selected.Append(images);
  return !images.IsEmpty();
}

static ZavListPtrZavFace FacesOf(const ZavManifoldParameter& parameter) {
  ZavListPtrZavFace faces;
  if (parameter.GetDeclaration()) parameter.GetDeclaration()->GetFaces(faces);
  if (parameter.GetDeclarationCMG()) parameter.GetDeclarationCMG()->GetFaces(faces);
  return faces;
}

void Impl::CreateSingleOperators() {
  _Behind.RemoveAll();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
    ZavListPtrZavFace faces;
    GetLocalListOfFacesToModify(part, faces);
    std::unique_ptr<ZavSingleManifoldEditor> son;
    if (!faces.IsEmpty()) {
      part = GetSingleInputPBodyWithLiveCheck(i);
      const ZavLiveBody* live = part->GetBody()->GetLiveBody();
      if (!live) ZavRefuseInput("Nobody knows the features of a selected body.", ZavListPtrZavCell(faces));
      const ZavTopData data = CreateTopDataForSon();
      son = ZavCreateSingleManifoldEditor(GetFactory(), &data, part, &GetLiveInfra());
      ZavListPtrZavCellManifold local;
      live->GetCellManifolds(ZavListPtrZavCell(faces), local);
      son->GetImpl()->RetrieveManifoldUpdaters(local, true);
      if (!GetAllowRemoveRedoFeature()) son->GetImpl()->SetNoTopologicalBuild();
      const ZavListPtrZavFace behind = GetChangeOn(part, GetFacesToModify()).behind;
      ZavListPtrZavManifoldParameter own;
      son->GetImpl()->GetManifoldParameters(own);
      for (ZavManifoldParameter* parameter : own)
        if (!FacesOf(*parameter).Intersection(behind).IsEmpty()) _Behind.Append(parameter);
    }
    AppendInteface(std::move(son), part);
  }
}

std::vector<ZavSingleManifoldEditor*> Impl::GetSons() const {
  std::vector<ZavSingleManifoldEditor*> sons;
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (ZavRiloShapeOperator* op = GetSingleOperator(i)) sons.push_back(op->CastToSingleManifoldEditor());
  return sons;
}

ZavListPtrZavManifoldParameter Impl::GetAllParameters() const {
  ZavListPtrZavManifoldParameter parameters;
  for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->GetManifoldParameters(parameters);
  return parameters;
}

void Impl::GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const {
  const ZavListPtrZavFace given = ZavfynFaceUtil::FacesOf(_Given);
  for (ZavManifoldParameter* parameter : GetAllParameters())
    if (!_Behind.Contains(parameter) && !FacesOf(*parameter).Intersection(given).IsEmpty())
      parameters.Append(parameter);
}

HRESULT Impl::UpdateParameters(const ZavManifoldParameter& parameter) {
  HRESULT taken = E_FAIL;
  for (const ZavSingleManifoldEditor* son : GetSons())
    if (son->GetImpl()->UpdateParameters(parameter) == S_OK) taken = S_OK;
  return taken;
}

void Impl::UpdateParameters() {
  for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->PropagateParameterChanges();
}

// Of a feature that was not picked the values are found first. Each description of a plain body has features of its
// own: there, their faces tell which one is meant.
void Impl::AppendParameter(ZavManifoldParameter& parameter) {
  const ZavListPtrZavFace faces = FacesOf(parameter);
  if (UpdateParameters(parameter) == S_OK || faces.IsEmpty()) return;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  ZavListPtrZavCellManifold feature;
  for (const ZavBody* body : bodies)
    if (body->GetLiveBody() && body->Contains(faces[1]))
      body->GetLiveBody()->GetCellManifolds(ZavListPtrZavCell(faces), feature);
  if (!feature.Difference(_Given).IsEmpty()) _Given.AppendIfAbsent(feature), FindValuesAgain();
  for (const ZavManifoldParameter* own : GetAllParameters()) {
    if (own->GetKey() != parameter.GetKey() || own->GetId() != parameter.GetId() || !FacesOf(*own).IsSameSet(faces))
      continue;
    parameter.SetDeclaration(own->GetDeclaration());
    if (UpdateParameters(parameter) != S_OK) continue;
    _HandedOut.emplace_back(&parameter);
    _Earlier.AppendIfAbsent(&parameter);
    return;
  }
  for (const ZavSingleManifoldEditor* son : GetSons()) {
    if (!son->GetImpl()->GetInputBody()->Contains(faces[1])) continue;
    son->GetImpl()->AppendParameter(parameter);
    return;
  }
}

HRESULT Impl::IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const {
  covered = false;
  for (const ZavCellManifold* manifold : selected)
    if (!manifold || !manifold->GetDeclarativeManifold()) return E_FAIL;
  covered = ZavSingleManifoldEditorImpl::IsSelectionFullyCovered(selected);
  return S_OK;
}

// Those of the domains are there already when values have been asked for.
void Impl::SetNoTopologicalBuild() {
  SetAllowRemoveRedoFeature(false);
  for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->SetNoTopologicalBuild();
}

// --- Showing a feature while its values change ------------------------------------------------------------------

HRESULT Impl::SetLocationCell(ZavCell* cell, const ZavManifold* manifold) {
  if (!cell || !manifold) return E_FAIL;
  _Location = cell;
  ZavListPtrZavManifoldParameter parameters;
  GetManifoldParameters(parameters);
  for (ZavManifoldParameter* parameter : parameters) {
    const ZavDeclarativeManifold* feature = parameter->GetDeclaration();
    if (feature && (feature == manifold || ZavListPtrZavCell(FacesOf(*parameter)).Contains(cell)))
      _LocationParameters.AppendIfAbsent(parameter);
  }
  return S_OK;
}

// A skin of the feature, and one of what each of its values is about.
HRESULT Impl::CreateUXDRep(ZavBody*& main, ZavListPtrZavBody& shown, ZavListPtrZavManifoldParameter& parameters) {
  main = nullptr;
  shown.RemoveAll();
  parameters = _LocationParameters;
  if (!_Location || parameters.IsEmpty()) return E_FAIL;
  const bool hasRun = GetResultPersistentBody() && GetResult();
  ZavBody* body = hasRun ? GetResult() : GetInputBodyWithCheck();
  const auto imagesOf = [&](ZavCell* cell) {
    ZavListPtrZavCell images;
    if (hasRun)
      GetPersistentCellInfra()->GetCellImages(cell, GetInputPersistentBody(), GetResultPersistentBody(), images);
    return images.IsEmpty() ? ZavListPtrZavCell{cell} : images;
  };
  const auto skinOf = [&](const ZavListPtrZavCell& faces, const std::string& name) {
    ZavBody* skin = faces.IsEmpty() ? nullptr : ZavfynBodyUtil::CreateBodyByExtract(faces, body);
    ZavfynUtilDebug::PutNameOnBody(skin, name);
    return skin;
  };
  const ZavLiveBody* live = body->GetLiveBody();
  const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(imagesOf(_Location)[1]) : nullptr;
  ZavListPtrZavFace faces;
  if (feature) feature->GetFaces(faces);
  main = skinOf(ZavListPtrZavCell(faces), "UXMRepBody");
  if (!main) return E_FAIL;
  for (const ZavManifoldParameter* parameter : parameters) {
    ZavListPtrZavCell about;
    for (ZavFace* face : FacesOf(*parameter))
      for (ZavCell* image : imagesOf(face))
        if (body->Contains(image)) about.AppendIfAbsent(image);
    if (ZavBody* skin = skinOf(about, "curUXPRepBody#" + std::to_string(shown.Size() + 1))) shown.Append(skin);
  }
  return S_OK;
}

// --- The run ----------------------------------------------------------------------------------------------------

// Planes of symmetry and bodies that were named after the values were found count, too.
void Impl::JustBeforeRunPersistentOperator() {
  if (!GetSons().empty() && GetSurroundings() != _Surroundings) FindValuesAgain();
  for (const ZavManifoldParameter* parameter : _Earlier)
    if (parameter->GetHasChanged()) UpdateParameters(*parameter);
  Base::JustBeforeRunPersistentOperator();
}

int Impl::RunPersistentOperator() {
  ZavListPtrZavManifoldParameter parameters = GetAllParameters();
  parameters.AppendIfAbsent(_Earlier);
  const auto settle = [&](void (ZavManifoldParameter::*how)()) {
    for (ZavManifoldParameter* parameter : parameters) (parameter->*how)();
  };
  // Whatever fails gives the old values back. A run that was stopped goes on with the new ones.
  try {
    const int status = Base::RunPersistentOperator();
    if (!GetInterruptionRequested())
      settle(status == 0 ? &ZavManifoldParameter::Accept : &ZavManifoldParameter::Restore);
    return status;
  } catch (const ZavError& error) {
    if (!error.IsInterruption()) settle(&ZavManifoldParameter::Restore);
    throw;
  } catch (...) {
    settle(&ZavManifoldParameter::Restore);
    throw;
  }
}

// Instances that come and go make previews look odd until the last run.
void Impl::GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  Base::GetParametersForDynFilteringOfAnomalies(anomalies);
  const ZavListPtrZavManifoldParameter parameters = GetAllParameters();
  const auto changesInstances = [](const ZavManifoldParameter* each) {
    return each->GetHasChanged() && (each->GetKey() == ZavManifoldParameter::PatternCount ||
                                     each->GetKey() == ZavManifoldParameter::PatternActivation);
  };
  if (!anomalies || std::none_of(parameters.begin(), parameters.end(), changesInstances)) return;
  anomalies->AllowPreviewAnomalies();
}

bool Impl::Spread(ZavRiloReplicatorOpe* replicator) const {
  for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->PropagateParameterChanges();
  ZavListPtrZavManifoldParameter given;
  GetManifoldParameters(given);
  return replicator && replicator->UpdateManifoldParameterList(GetAllParameters(), given);
}

bool Impl::RunMirrorReplicator() {
  if (_IsRetrieving) return Base::RunMirrorReplicator();
  std::vector<ZavRiloShapeHyperNavigator> mirrors;
  if (HasWumMirror())
    for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes())
      mirrors.emplace_back(GetMirrorUtil(), *plane);
  for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->SetMirrors(mirrors);
  return Spread(GetMirrorReplicator());
}
bool Impl::RunPatternReplicator() {
  return _IsRetrieving ? Base::RunPatternReplicator() : Spread(GetPatternReplicator());
}
bool Impl::RunOffsetReplicator() {
  return _IsRetrieving ? Base::RunOffsetReplicator() : Spread(GetOffsetReplicator());
}

// What a wall gives to one of its volumes it takes from the other one, and a hole is as large as the pin that fills it.
void Impl::TransfertInputToSingleOperators() {
  const ZavListPtrZavManifoldParameter all = GetAllParameters();
  for (ZavManifoldParameter* behind : _Behind)
    for (ZavManifoldParameter* front : all) {
      const bool isSameWall = front->GetKey() == behind->GetKey() && front->GetId() == behind->GetId() &&
                              !FacesOf(*front).Intersection(FacesOf(*behind)).IsEmpty();
      if (!isSameWall || _Behind.Contains(front) || !front->GetHasChanged()) continue;
      const ZavManifoldValue* way =
          front->GetKey() == ZavManifoldParameter::PlaneOffset ? front->GetAsValue() : nullptr;
      if (way)
        behind->GetAsValue()->SetValue(-way->GetValue(), ZavManifoldParameter::BySystem);
      else
        behind->ReplicateValue(*front);
    }
}

// --- Records ----------------------------------------------------------------------------------------------------

// The values are those of features that only the described copy of a plain body has.
void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputObject(GetInputBody(), 33);
  RequireDefinitionOfOtherInputBodies();
  Base::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst()) record.CountedObjects(faces, "NbFacesToTransform", "FaceToModifyTag");
  ZavfynManifoldEditorUtilities::RecordParameters(record, changed);
  if (record.Since(2)) record.Flag(noTopologicalBuild, "NoTopologicalBuild");
  if (record.Since(3)) others.Exchange(record);
}

// Where only images of the values lie: a replay describes these bodies again.
ZavListPtrZavBody Impl::GetOtherDescribedBodies() const {
  const ZavListPtrZavFace given = ZavfynFaceUtil::FacesOf(_Given);
  const auto isSelected = [&](const ZavBody* body) {
    return std::ranges::any_of(given, [&](const ZavFace* face) { return body->Contains(face); });
  };
  ZavListPtrZavBody bodies, described;
  GetRefInputBodies(bodies);
  for (ZavBody* body : bodies)
    if (body != GetInputBody() && GetGivenBody(body) != body && !isSelected(body)) described.Append(body);
  return described;
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) {
    const ZavLeftOutOfRecords without(*GetFactory(), GetOtherDescribedBodies());
    Base::WriteInput(stream);
  }
  Inputs inputs{ZavfynFaceUtil::FacesOf(_Given), {}, !GetAllowRemoveRedoFeature(), ZavRiloShapeModifyFaceInputs(*this)};
  ZavListPtrZavManifoldParameter parameters;
  GetManifoldParameters(parameters);
  for (ZavManifoldParameter* parameter : parameters)
    if (parameter->GetHasChanged()) inputs.changed.emplace_back(parameter);
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "Manifold Editor");
  ZavDumpSelectedFaces(output, ZavfynFaceUtil::FacesOf(_Given));
  output << "\n";
  ZavListPtrZavManifoldParameter parameters;
  GetManifoldParameters(parameters);
  for (const ZavManifoldParameter* parameter : parameters)
    if (parameter->GetHasChanged()) parameter->Dump(output);
  output << "  _NoTopologicalBuild  = " << (GetAllowRemoveRedoFeature() ? 0 : 1) << "\n";
  Base::Dump(output);
}
