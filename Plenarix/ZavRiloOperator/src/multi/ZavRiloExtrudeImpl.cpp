#include "ZavRiloExtrudeImpl.h"

#include <algorithm>

#include "ZavError.h"
#include "ZavGivenValues.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloExtrudeSpecialSingleOpe.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavWumBaseServices.h"

using Impl = ZavRiloExtrudeImpl;

void Impl::AppendExtrude(const ZavListPtrZavFace& faces, const ZavListPtrZavBody& bodies) {
  if (GetNumberOfRun() || bodies.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  _Extrudes.push_back({faces, bodies});
  SetFullyDefinedForInputAndOutputObjects(false);
}

void Impl::Own(const OwnedBodySystems& features) {
  _Owned = features;
  AppendFeatures(features.Get());
}

// --- Which skin goes into which volume --------------------------------------------------------------------------

// Like faces of the skin beyond planes of symmetry are swept, too. One sweep has one way.
void Impl::AppendImages(Feature& pair) const {
  if (!HasWumMirror() || pair.faces.IsEmpty()) return;
  const ZavRiloMirrorUtilities sides({pair.skin});
  for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes()) {
    ZavListPtrZavCell images;
    sides.MirrorCells(ZavListPtrZavCell(pair.faces), *plane, images);
    images = images.Difference(ZavListPtrZavCell(pair.faces));
    const ZavMathTransformation mirror(*plane), &way = GetOptions().faceTransformation;
    if (!images.IsEmpty() && !(mirror * way * mirror).IsSameAs(way))
      ZavRefuseInput("The faces beyond the plane of symmetry would go another way.", images);
    ZavRiloShapeUtilities::GetFaces(images, pair.faces);
  }
}

void Impl::FindPairs() {
  ZavListPtrZavBody bodies;
  for (const Extrude& extrude : _Extrudes) bodies.AppendIfAbsent(extrude.bodies);
  if (_Features.IsEmpty()) {
    Feature last{nullptr, nullptr};
    for (ZavBody* body : bodies) (body->IsVolumic() ? last.volume : last.skin) = body;
    if (last.skin && last.volume) _Pairs.push_back(last);
  }
  for (const ZavRiloShapeBodySystem* system : _Features)
    if (system && system->GetNbBodies() == 4 && system->GetBody(3) && system->GetBody(4))
      _Pairs.push_back({system->GetBody(3), system->GetBody(4)});
  if (!_Pairs.empty()) SetNoSplitInDomains();  // a skin may go into several domains

  // The volumes are edited, and skins that go into none.
  for (const Feature& pair : _Pairs) bodies.AppendIfAbsent(pair.volume);
  const auto facesOn = [&](const ZavBody* body) {
    ZavListPtrZavFace faces;
    for (const Extrude& extrude : _Extrudes)
      for (ZavFace* face : extrude.faces)
        if (face && body->Contains(face)) faces.AppendIfAbsent(face);
    return faces;
  };
  for (Feature& pair : _Pairs) {
    pair.faces = facesOn(pair.skin);
    AppendImages(pair);
    pair.persistentSkin = GetPersistentCellInfra()->AppendInputBody(pair.skin);
    bodies.Remove(pair.skin);
  }
  for (ZavBody* body : bodies) {
    const ZavListPtrZavFace faces = facesOn(body);
    if (!GetInputBody() || GetInputBody() == GetUpToBody()) {
      ReplaceInputPersistentBodyOrder(1, AppendInputBody(body));
      AddOneVectorialBodyInput(body);
      SetInputFacesToModify(faces);
    } else if (body != GetInputBody()) {
      AddSelectedCellsFromBody(ZavListPtrZavCell(faces), body);
    }
  }
}

void Impl::JustBeforeRunPersistentOperator() {
  if (GetNumberOfRun() == 1) FindPairs();
  ZavRiloShapeTransformFaceImpl::JustBeforeRunPersistentOperator();
}

void Impl::GetSelectedCells(ZavListPtrZavCell& cells) const {
  ZavRiloShapeTransformFaceImpl::GetSelectedCells(cells);
  for (const Extrude& extrude : _Extrudes)
    for (ZavFace* face : extrude.faces)
      if (!face || std::none_of(extrude.bodies.begin(), extrude.bodies.end(),
                                [&](const ZavBody* body) { return body->Contains(face); }))
        cells.Append(face);  // refused there
}

// --- The run ----------------------------------------------------------------------------------------------------

void Impl::CreateSingleOperators() {
  ZavRiloShapeTransformFaceImpl::CreateSingleOperators();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
    Bodies skins;
    ZavListPtrZavFace all;
    for (const Feature& pair : _Pairs) {
      // The part may be a copy that knows its features; it shares the cells.
      ZavListPtrZavFace faces;
      pair.volume->GetAllFaces(faces);
      if (pair.faces.IsEmpty() || !part->GetBody()->Contains(faces[1])) continue;
      skins.AppendIfAbsent(pair.persistentSkin);
      all.AppendIfAbsent(pair.faces), all.AppendIfAbsent(GetFacesToModify().Intersection(faces));
    }
    if (skins.IsEmpty()) continue;
    const ZavTopData data = CreateTopDataForSon();
    part = GetSingleInputPBodyWithLiveCheck(i);
    AppendInteface(ZavCreateRiloExtrudeSpecialSingleOpe(GetFactory(), &data, part, skins, all, GetLiveInfra()), part);
  }
  HandOverMoves();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (auto* son = dynamic_cast<ZavRiloExtrudeSpecialSingleOpe*>(GetSingleOperator(i)))
      son->SetMove(GetOptions().faceTransformation, GetRevolPrismData(), GetUpToPersistentBody());
}

void Impl::GetFurtherSourcesOfResult(Bodies& sources) const {
  ZavRiloShapeTransformFaceImpl::GetFurtherSourcesOfResult(sources);
  for (const Feature& pair : _Pairs)
    if (!pair.faces.IsEmpty()) sources.AppendIfAbsent(pair.persistentSkin);
}

void Impl::ReportFurtherBodies(ZavHoxJournalList& bodies) const {
  ZavRiloShapeTransformFaceImpl::ReportFurtherBodies(bodies);
  for (const Feature& pair : _Pairs)
    if (!pair.faces.IsEmpty()) bodies.Report(ZavJournal_Absorption, {pair.skin}, {});
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloExtrude;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  if (GetInputBody()) AddInputBody(GetInputBody(), 32);
  for (const Extrude& extrude : _Extrudes)
    for (ZavBody* body : extrude.bodies) AddInputBody(body, 32);
  if (GetUpToBody()) AddInputBody(GetUpToBody(), 34);
  RequireDefinitionOfOtherInputBodies();
}

ZavListPtrZavFace Impl::GetGivenFaces() const {
  ZavListPtrZavFace faces = _Extrudes.empty() ? GetInputFacesToModify() : ZavListPtrZavFace();
  for (const Extrude& extrude : _Extrudes) faces.AppendIfAbsent(extrude.faces);
  return faces;
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst()) {  // all lists of faces, then those of bodies
    extrudes.resize(record.Count(static_cast<int>(extrudes.size()), ""));
    for (Extrude& extrude : extrudes) record.Objects(extrude.faces);
    if (record.Count(static_cast<int>(extrudes.size()), "") != static_cast<int>(extrudes.size()))
      ZAV_THROW(InternalOperator);
    for (Extrude& extrude : extrudes) record.Objects(extrude.bodies);
    features.Exchange(record);
  }
  record.Move(transformation, "FaceTransformation");
  filling.Exchange(record);
  record.Object(upTo);
  others.Exchange(record);
  if (record.IsFirst()) record.Option(faces, "FacesToTransform");
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  Inputs inputs{_Extrudes,           OwnedBodySystems(_Features), GetOptions().faceTransformation,
                GetRevolPrismData(), GetGivenBody(GetUpToBody()), ZavRiloShapeModifyFaceInputs(*this)};
  if (_Extrudes.empty()) inputs.faces = _InputFacesForReplay;
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}
