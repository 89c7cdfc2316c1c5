/*
 * Finds the values of selected features, keeps them in step with what callers change, and runs one
 * single editor for each part of the bodies that is affected. Before a run, finders made for the
 * input bodies hold the values; for the run, new editors are created for the parts and the changed
 * values are handed to them. These are then spread over mirrors, patterns and walls. As features
 * differ from one description of a body to the next, values are matched by identity first and by
 * their faces otherwise. After the run, values are accepted or restored. Selecting anew drops the
 * finders and the recorded values, so a selection has to come before the values that belong to it.
 */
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
#include "ZavManifoldEditor.h"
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

static ZavListPtrZavFace FacesOf(const ZavManifoldParameter& parameter) {
  // A value belongs to a feature, to a group, or to neither. In the last case the list is empty,
  // and callers take that as not knowing where the value lies.
  ZavListPtrZavFace faces;
  if (parameter.GetDeclaration()) parameter.GetDeclaration()->GetFaces(faces);
  if (parameter.GetDeclarationCMG()) parameter.GetDeclarationCMG()->GetFaces(faces);
  return faces;
}

// The same value of features that lie within these faces.
static ZavListPtrZavManifoldParameter FindLike(const ZavListPtrZavManifoldParameter& all,
                                               const ZavManifoldParameter& value, const ZavListPtrZavFace& faces) {
  ZavListPtrZavManifoldParameter like;
  for (ZavManifoldParameter* each : all) {
    if (each->GetKey() != value.GetKey() || each->GetId() != value.GetId()) continue;
    const ZavListPtrZavFace own = FacesOf(*each);
    // All faces of the candidate have to be among the given ones: {a, b} fits {a, b, c}, but {a,
    // d} does not. The check for empty is needed, as a candidate without faces would otherwise fit
    // everything.
    if (!own.IsEmpty() && own.Difference(faces).IsEmpty()) like.Append(each);
  }
  return like;
}

// Each description of a body has features of its own, and so has each of its volumes: there, faces tell what is meant.
static ZavListPtrZavManifoldParameter FindSame(const ZavListPtrZavManifoldParameter& all,
                                               const ZavManifoldParameter& value) {
  ZavListPtrZavManifoldParameter same;
  for (ZavManifoldParameter* each : all)
    if (each->IsSameParameter(value)) same.Append(each);
  // Faces are asked only when no parameter is the same by identity; an exact match thus wins over
  // others that merely lie in the same faces.
  return same.IsEmpty() ? FindLike(all, value, FacesOf(value)) : same;
}

HRESULT Impl::RetrieveManifoldUpdaters(const ZavListPtrZavFace& faces) {
  if (!GetDRepBehavior()) SetDRepBehavior(&_OwnBehavior);
  SetDirectEditingMode();
  // Cell manifolds come from the live bodies, so the input bodies are described before any face is
  // looked up.
  DescribeInputBodies();
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  ZavListPtrZavCellManifold selected;
  for (const ZavFace* face : faces) {
    ZavCellManifold* manifold = nullptr;
    for (const ZavBody* body : bodies)
      if (!manifold && body->GetLiveBody()) manifold = body->GetLiveBody()->GetCellManifold(face);
    // One face that no described body knows fails the whole call, and the selection made before
    // stays in place.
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
  // Checked before anything is changed: an empty selection, or one with a null or foreign
  // manifold, leaves the old one as it was.
  if (selected.IsEmpty() || !std::all_of(selected.begin(), selected.end(), isKnown)) return E_FAIL;
  SetInputListOfCellManifold(selected);
  if (create) FindValues();
  return S_OK;
}

void Impl::SetInputListOfCellManifold(const ZavListPtrZavCellManifold& selected) {
  // The old values are kept alive in this list, because the finders that hold them go next and
  // callers may still have pointers to them. It has to be filled before the clearing, which would
  // leave nothing to collect.
  for (const auto& value : GetValues()) _HandedOut.push_back(value);
  _Finders.clear(), _Recorded.clear();
  _Given = selected;
  SetInputFacesToModify(ZavfynFaceUtil::FacesOf(_Given));
}

// Those that are known already stay the same objects: the caller may hold them.
void Impl::FindValues() {
  // The copy holds references, so the values outlive the finders that are cleared on the next
  // line.
  const Parameters known = GetValues();
  _Finders.clear(), _Recorded.clear();
  for (ZavPersistentBody* body : GetInputPersistentBodies()) {
    const ZavLiveBody* live = body->GetBody()->GetLiveBody();
    ZavListPtrZavCellManifold own;
    for (ZavCellManifold* manifold : _Given)
      if (live && live->Contains(manifold)) own.Append(manifold);
    // A body without any part of the selection, or without a live description, gets no finder.
    if (own.IsEmpty()) continue;
    const ZavTopData data = CreateTopDataForSon();
    _Finders.push_back(ZavCreateSingleManifoldEditor(GetFactory(), &data, body, &GetLiveInfra()));
    _Finders.back()->GetImpl()->RetrieveManifoldUpdaters(own, true);
  }
  // The new finders have made values of their own by now; sharing puts the known objects into
  // them, with the state their callers gave them.
  for (const auto& value : known) Share(*value);
}

void Impl::Share(ZavManifoldParameter& value) {
  const ZavListPtrZavFace faces = FacesOf(value);
  for (const auto& finder : _Finders) {
    ZavListPtrZavManifoldParameter own;
    finder->GetImpl()->GetManifoldParameters(own);
    const ZavListPtrZavManifoldParameter same = FindSame(own, value);
    // The known object takes over the owner of the value it replaces, as it now stands for a
    // feature in the new finder.
    if (!same.IsEmpty()) value.SetOwner(*same[1]);
    // Without a counterpart, the first face of the value decides whether this finder's body is the
    // right one. A value with neither a counterpart nor faces is not shared at all.
    if (same.IsEmpty() && (faces.IsEmpty() || !finder->GetImpl()->GetInputBody()->Contains(faces[1]))) continue;
    return finder->GetImpl()->ShareParameter(value);
  }
}

Impl::Parameters Impl::GetValues() const {
  Parameters values = _Recorded;
  for (const auto& finder : _Finders) {
    ZavListPtrZavManifoldParameter own;
    finder->GetImpl()->GetManifoldParameters(own);
    for (ZavManifoldParameter* each : own) values.emplace_back(each);
  }
  return values;
}

bool Impl::IsOfSelection(const ZavManifoldParameter& value) const {
  // Finders may also know values of features beside the selection; one common face with the input
  // faces is enough to count as selected.
  return !FacesOf(value).Intersection(GetInputFacesToModify()).IsEmpty();
}

void Impl::GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) {
  // The place where values are found late: a selection made without them gets them on the first
  // request.
  if (_Finders.empty()) FindValues();
  for (const auto& value : GetValues())
    if (IsOfSelection(*value)) parameters.Append(value.get());
}

HRESULT Impl::UpdateParameters(const ZavManifoldParameter& parameter) {
  ZavListPtrZavManifoldParameter values;
  GetManifoldParameters(values);
  HRESULT taken = E_FAIL;
  // All matching values take the state, and a single one that accepts it makes the call succeed.
  for (ZavManifoldParameter* same : FindSame(values, parameter))
    if (same->TakeState(parameter) == S_OK) taken = S_OK;
  return taken;
}

void Impl::UpdateParameters() {
  for (const auto& finder : _Finders) finder->GetImpl()->PropagateParameterChanges();
}

// Of a feature that was not picked the values are found first.
void Impl::AppendParameter(ZavManifoldParameter& parameter) {
  const ZavListPtrZavFace faces = FacesOf(parameter);
  // A value that is known already just takes the new state. One without faces cannot be placed on
  // any body and is dropped.
  if (UpdateParameters(parameter) == S_OK || faces.IsEmpty()) return;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  for (const ZavBody* body : bodies)
    if (body->GetLiveBody() && body->Contains(faces[1]))
      body->GetLiveBody()->GetCellManifolds(ZavListPtrZavCell(faces), _Given);
  _Given.RemoveDuplicates();
  SetInputFacesToModify(ZavfynFaceUtil::FacesOf(_Given));
  FindValues();
  Share(parameter);
}

HRESULT Impl::IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const {
  // Set before the checks, so that it is false on failure, too. A null manifold or one without a
  // declaration counts as failure and not as uncovered.
  covered = false;
  for (const ZavCellManifold* manifold : selected)
    if (!manifold || !manifold->GetDeclarativeManifold()) return E_FAIL;
  covered = ZavSingleManifoldEditorImpl::IsSelectionFullyCovered(selected);
  return S_OK;
}

// --- Showing a feature while its values change ------------------------------------------------------------------

HRESULT Impl::SetLocationCell(ZavCell* cell, const ZavManifold* manifold) {
  if (!cell || !manifold) return E_FAIL;
  _Location = cell;
  ZavListPtrZavManifoldParameter parameters;
  GetManifoldParameters(parameters);
  for (ZavManifoldParameter* parameter : parameters) {
    const ZavDeclarativeManifold* feature = parameter->GetDeclaration();
    // Takes the values of the picked feature and also those of others that have the cell among
    // their faces. Repeated calls add to the list without duplicates.
    if (feature && (feature == manifold || ZavListPtrZavCell(FacesOf(*parameter)).Contains(cell)))
      _LocationParameters.AppendIfAbsent(parameter);
  }
  return S_OK;
}

// A skin of the feature, and one of what each of its values is about.
HRESULT Impl::CreateUXDRep(Impl& lastRun, ZavBody*& main, ZavListPtrZavBody& shown,
                           ZavListPtrZavManifoldParameter& parameters) const {
  // The outputs are reset before the first check, so callers do not see those of an earlier call
  // when this one fails.
  main = nullptr;
  shown.RemoveAll();
  parameters = _LocationParameters;
  if (!_Location || parameters.IsEmpty()) return E_FAIL;
  // After a successful run the skins are cut from its result, before that from the input body.
  const bool hasRun = lastRun.GetResultPersistentBody() && lastRun.GetResult();
  ZavBody* body = hasRun ? lastRun.GetResult() : GetInputBodyWithCheck();
  const auto imagesOf = [&](ZavCell* cell) {
    ZavListPtrZavCell images;
    if (hasRun)
      lastRun.GetPersistentCellInfra()->GetCellImages(cell, lastRun.GetInputPersistentBody(),
                                                      lastRun.GetResultPersistentBody(), images);
    // A cell without an image stands for itself, so the list has at least one entry and its first
    // one can be taken below.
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
    // A value without faces there gets no skin. The numbers count the skins, not the values: if
    // the first of three values has none, the other two are #1 and #2.
    if (ZavBody* skin = skinOf(about, "curUXPRepBody#" + std::to_string(shown.Size() + 1))) shown.Append(skin);
  }
  return S_OK;
}

// --- The run ----------------------------------------------------------------------------------------------------

void Impl::Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) {
  Base::Serve(request, runBefore);
  const Impl& asked = static_cast<const Impl&>(request);
  // The selection goes first because setting it clears the recorded values that the next line
  // fills.
  if (!asked._Given.IsEmpty()) SetInputListOfCellManifold(asked._Given);
  _Recorded = asked.GetValues();  // the caller's own objects, as they are now
}

// Another body has features of its own: faces tell which of them the values are for.
std::unique_ptr<ZavRiloShapeOperator> Impl::RepeatOn(const Images& images) {
  ZavBody* const given = GetGivenBody(GetInputBody());
  const ZavListPtrZavGeometry now = images(*given);
  // Null means that no new editor is made: several bodies are involved, or the one body is still
  // itself.
  if (GetInputPersistentBodies().Size() != 1 || now == ZavListPtrZavGeometry{given}) return nullptr;
  const auto refuse = [&] { ZavRefuseInput("An earlier edit took away what this one is to work on.", {}); };
  ZavBody* const body = now.Size() == 1 ? ZavCast<ZavBody>(now[1]) : nullptr;
  if (!body) refuse();
  const auto facesNow = [&](const ZavListPtrZavFace& faces) {
    ZavListPtrZavFace found;
    for (ZavFace* face : faces)
      for (ZavGeometry* image : images(*face))
        if (ZavFace* each = ZavCast<ZavFace>(image)) found.AppendIfAbsent(each);
    return found;
  };
  const ZavTopData data(GetSoftwareConfiguration());
  std::unique_ptr<ZavManifoldEditor> again = ZavCreateManifoldEditor(GetFactory(), &data, body);
  // Settings go over before the values are looked for, since that step installs a behaviour of its
  // own where none was given.
  ZavRiloShapeModifyFaceInputs(*this).GiveTo(*again);
  if (GetWumBaseServices()) again->SetWumBaseServices(GetWumBaseServices());
  // The own behaviour is a member of this object and is not passed on; the new editor falls back
  // on its own one.
  if (GetDRepBehavior() && GetDRepBehavior() != &_OwnBehavior) again->SetDRepBehavior(GetDRepBehavior());
  if (!GetAllowRemoveRedoFeature()) again->SetNoTopologicalBuild();
  if (again->RetrieveManifoldUpdaters(facesNow(ZavfynFaceUtil::FacesOf(_Given))) != S_OK) refuse();
  ZavListPtrZavManifoldParameter own;
  again->GetManifoldParameters(own);
  for (const auto& value : GetValues()) {
    if (!value->GetHasChanged()) continue;
    // Identity would not help between two bodies, so faces alone decide. The images may be many:
    // if a face was split in two, features within both pieces are considered.
    const ZavListPtrZavManifoldParameter same = FindLike(own, *value, facesNow(FacesOf(*value)));
    // A changed value that finds no counterpart stops the repetition, rather than being lost
    // without notice.
    if (same.IsEmpty()) refuse();
    for (ZavManifoldParameter* each : same) each->TakeState(*value);
  }
  return again;
}

void Impl::JustBeforeRunPersistentOperator() {
  Base::JustBeforeRunPersistentOperator();
  // Settles dependent values before the parts read them.
  UpdateParameters();
  // Starts as the picked manifolds and grows with their images while the selection itself stays as
  // the user made it.
  _Selected = _Given;
  if (HasWumMirror()) DescribeBodiesInSession();
}

int Impl::RunPersistentOperator() {
  const auto settle = [&](void (ZavManifoldParameter::*how)()) {
    // Settles the caller's values, not those of the parts, which are separate objects unless they
    // were shared.
    for (const auto& value : GetValues()) (value.get()->*how)();
  };
  // Whatever fails gives the old values back. A run that was stopped goes on with the new ones.
  try {
    const int status = Base::RunPersistentOperator();
    // A requested interruption leaves the values open, neither accepted nor restored, so that the
    // run can be taken up again with them.
    if (!GetInterruptionRequested())
      settle(status == 0 ? &ZavManifoldParameter::Accept : &ZavManifoldParameter::Restore);
    return status;
  } catch (const ZavError& error) {
    // An error that is itself an interruption leaves the new values in place as well; both
    // handlers pass the error on.
    if (!error.IsInterruption()) settle(&ZavManifoldParameter::Restore);
    throw;
  } catch (...) {
    settle(&ZavManifoldParameter::Restore);
    throw;
  }
}

// Values have images only among features that somebody has found.
void Impl::DescribeBodiesInSession() {
  if (!GetBodiesInSession()) return;
  const ZavRiloMirrorUtilities sides(*GetBodiesInSession());
  ZavListPtrZavCell images;
  for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes())
    sides.MirrorCells(ZavListPtrZavCell(GetInputFacesToModify()), *plane, images);
  for (const ZavCell* image : images) {
    // Brings in bodies that hold mirrored faces but are not described yet. The body of the input
    // is excluded, since it would otherwise come in a second time.
    ZavBody* const body = sides.GetBody(image);
    if (!body->GetLiveBody() && body != GetGivenBody(GetInputBody())) AppendInputBody(body);
  }
  // Comes last, so that the bodies appended above are described along with the rest.
  DescribeInputBodies();
}

bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavCellManifold images;
  navigator.ReplicateCellManifolds({_Selected[i]}, images);
  // What is selected already does not count as new. A pattern instance whose images are all known
  // therefore gives false, and the selection stops growing.
  images.Remove(_Selected);
  StoreImagesOnOtherBodies(ZavListPtrZavCell(ZavfynFaceUtil::FacesOf(images)));
  _Selected.Append(images);
  return !images.IsEmpty();
}

void Impl::CreateSingleOperators() {
  _FacesToModify.AppendIfAbsent(ZavfynFaceUtil::FacesOf(_Selected));
  // Both lists are filled again by CreateSon; entries from an earlier run would belong to other
  // sons.
  _OfParts.RemoveAll(), _Behind.RemoveAll();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
    ZavListPtrZavFace faces;
    GetLocalListOfFacesToModify(part, faces);
    // A part without faces to modify still gets its entry, but a null one, so that parts and
    // operators keep the same index.
    AppendInteface(faces.IsEmpty() ? nullptr : CreateSon(GetSingleInputPBodyWithLiveCheck(i), faces), part);
  }
  // The three steps build on each other. Given values have to be in the sons before they can
  // spread, and walls come last because they copy what the front side has in the end.
  GiveValues();
  SpreadValues();
  GiveValuesOfWalls();
}

std::unique_ptr<ZavSingleManifoldEditor> Impl::CreateSon(ZavPersistentBody* part, const ZavListPtrZavFace& faces) {
  const ZavLiveBody* live = part->GetBody()->GetLiveBody();
  // Refuses the input, since without a live body the faces cannot be turned into features.
  if (!live) ZavRefuseInput("Nobody knows the features of a selected body.", ZavListPtrZavCell(faces));
  const ZavTopData data = CreateTopDataForSon();
  auto son = ZavCreateSingleManifoldEditor(GetFactory(), &data, part, &GetLiveInfra());
  ZavListPtrZavCellManifold local;
  live->GetCellManifolds(ZavListPtrZavCell(faces), local);
  son->GetImpl()->RetrieveManifoldUpdaters(local, true);
  if (!GetAllowRemoveRedoFeature()) son->GetImpl()->SetNoTopologicalBuild();
  // Faces that this part sees from behind a wall. Values on them are kept apart, as they must
  // follow the front side and not be set directly.
  const ZavListPtrZavFace behind = GetChangeOn(part, GetFacesToModify()).behind;
  ZavListPtrZavManifoldParameter own;
  son->GetImpl()->GetManifoldParameters(own);
  _OfParts.Append(own);
  for (ZavManifoldParameter* parameter : own)
    if (!FacesOf(*parameter).Intersection(behind).IsEmpty()) _Behind.Append(parameter);
  return son;
}

std::vector<ZavSingleManifoldEditor*> Impl::GetSons() const {
  std::vector<ZavSingleManifoldEditor*> sons;
  // Parts without an operator are skipped, so the positions in this list are not part numbers.
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (ZavRiloShapeOperator* op = GetSingleOperator(i)) sons.push_back(op->CastToSingleManifoldEditor());
  return sons;
}

void Impl::GiveValues() {
  for (const auto& value : GetValues()) {
    if (!value->GetHasChanged()) continue;
    // Values behind a wall are left out here and get theirs in GiveValuesOfWalls.
    const ZavListPtrZavManifoldParameter same = FindSame(_OfParts, *value).Difference(_Behind);
    for (ZavManifoldParameter* each : same) each->TakeState(*value);
    const ZavListPtrZavFace faces = FacesOf(*value);
    // Runs just for a value that no part has found itself. It is then shared with the sons whose
    // part contains its first face.
    for (int i = 1; same.IsEmpty() && !faces.IsEmpty() && i <= GetNbSingleInputPBodies(); ++i)
      if (ZavRiloShapeOperator* son = GetSingleOperator(i);
          son && GetSingleInputPBodyWithoutLiveCheck(i)->Contains(faces[1]))
        son->CastToSingleManifoldEditor()->GetImpl()->ShareParameter(*value);
  }
}

// What is changed on one side of a mirror, on an instance of a pattern or on a wall goes to the others.
void Impl::SpreadValues() {
  // Built before the sons get them and used by all; without mirrors the sons get an empty list.
  std::vector<ZavRiloShapeHyperNavigator> mirrors;
  if (HasWumMirror())
    for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes())
      mirrors.emplace_back(GetMirrorUtil(), *plane);
  // The starting values for spreading: those of the selection on the front side. The list is fixed
  // before the first pass, so values reached by replication do not turn into given ones.
  ZavListPtrZavManifoldParameter given;
  for (ZavManifoldParameter* each : _OfParts.Difference(_Behind))
    if (IsOfSelection(*each)) given.Append(each);
  for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->SetMirrors(mirrors);
  RepeatWhileNew([&](ZavRiloReplicatorOpe& replicator) {
    // Comes before the replicator in each pass, so that dependent values, such as the ends of a
    // fillet, are settled before they go to other instances.
    for (const ZavSingleManifoldEditor* son : GetSons()) son->GetImpl()->PropagateParameterChanges();
    return replicator.UpdateManifoldParameterList(_OfParts, given);
  });
}

// What a wall gives to one of its volumes it takes from the other one, and a hole is as large as the pin that fills it.
void Impl::GiveValuesOfWalls() {
  for (ZavManifoldParameter* behind : _Behind)
    for (ZavManifoldParameter* front : _OfParts) {
      // The two sides are the same wall if key and id agree and they have a face in common.
      const bool isSameWall = front->GetKey() == behind->GetKey() && front->GetId() == behind->GetId() &&
                              !FacesOf(*front).Intersection(FacesOf(*behind)).IsEmpty();
      // Skips partners that are behind a wall themselves and those that have not changed.
      if (!isSameWall || _Behind.Contains(front) || !front->GetHasChanged()) continue;
      const ZavManifoldValue* way =
          front->GetKey() == ZavManifoldParameter::PlaneOffset ? front->GetAsValue() : nullptr;
      if (way)
        behind->GetAsValue()->SetValue(-way->GetValue(), ZavManifoldParameter::BySystem);
      else
        behind->ReplicateValue(*front);
    }
}

// Instances that come and go make previews look odd until the last run.
void Impl::GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  Base::GetParametersForDynFilteringOfAnomalies(anomalies);
  const auto changesInstances = [](const auto& each) {
    return each->GetHasChanged() && (each->GetKey() == ZavManifoldParameter::PatternCount ||
                                     each->GetKey() == ZavManifoldParameter::PatternActivation);
  };
  if (anomalies && std::ranges::any_of(GetValues(), changesInstances)) anomalies->AllowPreviewAnomalies();
}
// --- Records ----------------------------------------------------------------------------------------------------

// The values are those of features that only the described copy of a plain body has.
void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputObject(GetInputBody(), 33);
  RequireDefinitionOfOtherInputBodies();
  Base::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  // The order of the entries is the format of the record, and reading has to follow writing. Faces
  // are part of the first record alone; later ones carry changes of values.
  if (record.IsFirst()) record.CountedObjects(faces, "NbFacesToTransform", "FaceToModifyTag");
  ZavfynManifoldEditorUtilities::RecordParameters(record, changed);
  // Entries added later are guarded by the number of the format, so that records without them can
  // still be read.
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
  // Settled first, so that the record holds the values that a run would use, including dependent
  // ones.
  UpdateParameters();
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) {
    // Leaves the bodies out while the base writes its input; the effect is bound to this block.
    const ZavLeftOutOfRecords without(*GetFactory(), GetOtherDescribedBodies());
    Base::WriteInput(stream);
  }
  Inputs inputs{ZavfynFaceUtil::FacesOf(_Given), {}, !GetAllowRemoveRedoFeature(), ZavRiloShapeModifyFaceInputs(*this)};
  // Unchanged values are not recorded, since finding the features again yields them anyway.
  for (const auto& value : GetValues())
    if (value->GetHasChanged()) inputs.changed.push_back(value);
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "Manifold Editor");
  ZavDumpSelectedFaces(output, ZavfynFaceUtil::FacesOf(_Given));
  output << "\n";
  for (const auto& value : GetValues())
    if (value->GetHasChanged()) value->Dump(output);
  // The flag is the opposite of what the implementation stores: 1 when removing and redoing
  // features is not allowed.
  output << "  _NoTopologicalBuild  = " << (GetAllowRemoveRedoFeature() ? 0 : 1) << "\n";
  Base::Dump(output);
}
