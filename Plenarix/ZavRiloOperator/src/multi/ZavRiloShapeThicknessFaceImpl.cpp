#include "ZavRiloShapeThicknessFaceImpl.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"
#include "ZavRiloShapeSingleThicknessFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavfynInputs.h"

using Impl = ZavRiloShapeThicknessFaceImpl;

Impl::ZavRiloShapeThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                    ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration),
      _FacesGivenAtCreation(faces),
      _Offsets(*GetInputBodyWithCheck(), this, configuration) {
  SetInputFacesToModify(faces);
  SetKeepAllSelectedRibbons(true);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

// Faces of further bodies move as those of the first one, also when they were selected before.
void Impl::SetThicknessValue(double value) {
  if (GetNumberOfRun() > 0 || _FacesGivenAtCreation.IsEmpty()) return _Offsets.SetValue(value);
  AppendThicknessFaceInputData(_FacesGivenAtCreation, value);
  ZavListPtrZavBody bodies;
  std::vector<ZavListPtrZavCell> selections;
  GetSelectionOnOtherBodies(bodies, selections);
  for (const ZavListPtrZavCell& cells : selections) {
    ZavListPtrZavFace faces;
    ZavRiloShapeUtilities::GetFaces(cells, faces);
    if (!faces.IsEmpty()) AppendThicknessFaceInputData(faces, value);
  }
}

void Impl::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) {
  _Offsets.ResetValueSetFlags();  // so that the last value counts
  _Offsets.AppendThicknessFaceInputData(faces, value, false);
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
}

void Impl::SetUpToSurface(ZavBody* skin) {
  options.upToSurface = skin;
  options.imagesOfSkin.clear();
  if (skin) SetFullyDefinedForInputAndOutputObjects(false);
}

// Faces of a further body move as those of the first one.
void Impl::AddSelectedCellsInSpecificInputData(const ZavListPtrZavCell& cells) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  if (!faces.IsEmpty()) AppendThicknessFaceInputData(faces, _Offsets.GetFirstUserValue());
}

// Forms that are edited as a whole get one value.
void Impl::FillSpecificInputDataWithCellManifoldData() {
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i) {
    ZavListPtrZavFace faces;
    _Offsets.GetInputFaces(i, faces);
    FillInInputFaceListWithCellManifoldData(faces);
    const ZavListPtrZavFace further =
        ZavFurtherFacesOfForms(GetSoftwareConfiguration(), GetInputBodyWithCheck(), faces).Difference(_FacesToModify);
    faces.Append(further);
    _FacesToModify.Append(further);
    _Offsets.SetInputFaces(i, faces);
  }
}

// What changes the whole domain has one input for each of its faces.
int Impl::GetNbInput() const {
  return options.ChangesWholeDomain() ? GetFacesToModify().Size() : _Offsets.GetNbInputs();
}

void Impl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  if (options.ChangesWholeDomain())
    faces.Append(GetFacesToModify()[i]);
  else
    _Offsets.GetInputFaces(i, faces);
  cells = ZavListPtrZavCell(faces);
}

bool Impl::ReplicateUpToSurface(const ZavRiloShapeHyperNavigator& navigator, const ZavListPtrZavCell& cells,
                                const ZavListPtrZavFace& images) {
  if (!options.upToSurface || options.GetSkinOf(images) != options.upToSurface) return true;
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  ZavPersistentBody* skin = GetPersistentCellInfra()->AppendInputBody(options.GetSkinOf(faces));
  skin = navigator.ReplicateSkin(skin, faces);
  if (skin) options.imagesOfSkin.push_back({images, skin->GetBody()});
  return skin;
}

// Faces that the caller has named himself keep the value that he gave them.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavCell cells, images;
  GetInputCells(i, cells);
  navigator.ReplicateCells(cells, images);
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(images, faces);
  faces.Remove(options.ChangesWholeDomain() ? GetFacesToModify() : GetInputFacesToModify());
  if (faces.IsEmpty()) return false;
  if (!options.ChangesWholeDomain()) {
    if (!ReplicateUpToSurface(navigator, cells, faces)) return false;
    const double value = navigator.ReplicateThicknessValue(cells[1]->GetAsFace(), _Offsets.GetInputValue(i));
    if (!_Offsets.AppendThicknessFaceInputData(faces, value, true)) return false;
  }
  _FacesToModify.AppendIfAbsent(faces);
  StoreImagesOnOtherBodies(ZavListPtrZavCell(faces));
  return true;
}

// --- One move for all domains -----------------------------------------------------------------------------------

// What the offset of a plane, a cylinder or a sphere comes to.
std::optional<ZavMathTransformation> Impl::ComputeOneEquivalentMove(const ZavFace* face, const ZavBody& body) const {
  const double value = _Offsets.GetValueOfFace(face);
  ZavMathVector outwards;
  if (!body.GetOutwardNormal(face, face->GetInnerParam(), outwards)) return {};
  if (face->GetSurface()->IsPlane()) return ZavMathTransformation(outwards * value);
  double radius;
  ZavMathAxis axis;
  if (!face->GetSurface()->GetRadius(radius) || !face->GetSurface()->GetAxisSystem(axis)) return {};
  const bool isOuter = (face->GetInnerPoint() - axis.GetOrigin()) * outwards > 0;
  return ZavMathTransformation(axis.GetOrigin(), 1 + (isOuter ? value : -value) / radius);
}

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateTheAllDomainsOperatorSpecificPart(const ZavTopData& data) {
  const ZavBody& body = *GetInputBody();
  if (options.ChangesWholeDomain() || options.upToSurface || !body.IsVolumic()) return nullptr;
  std::vector<std::pair<ZavMathTransformation, ZavListPtrZavFace>> moves;
  for (ZavFace* face : GetFacesToModify()) {
    const auto move = ComputeOneEquivalentMove(face, body);
    if (!move) return nullptr;
    auto same = std::find_if(moves.begin(), moves.end(), [&](const auto& each) { return each.first.IsSameAs(*move); });
    if (same == moves.end()) same = moves.insert(same, {*move, {}});
    same->second.Append(face);
  }
  if (moves.empty()) return nullptr;
  auto mover =
      ZavCreateRiloShapeVariationalTransformCellOpe(GetFactory(), &data, GetInputPersistentBody(),
                                                    ZavListPtrZavCell(moves[0].second), moves[0].first, GetLiveInfra());
  for (std::size_t i = 1; i < moves.size(); ++i) mover->AppendOtherTransformation(moves[i].second, moves[i].first);
  return mover;
}

// --- One offset for each domain ---------------------------------------------------------------------------------

// Solids beside skins that become thick stay as they are.
std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  if (options.thickSurface && !options.shell && GetFacesToModify().IsEmpty() && part->GetBody()->IsVolumic()) {
    ZavListPtrZavDomain skins;
    GetInputBody()->GetDomains(2, 2, skins);
    if (!skins.IsEmpty()) return nullptr;
  }
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleThicknessFaceOpe(GetFactory(), &data, part, &GetLiveInfra());
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  son.CastToSingleThicknessFaceOpe()->AppendThicknessFaceInputData(
      faces, options.ChangesWholeDomain() ? 0 : _Offsets.GetInputValue(i));
}

// What a wall between two volumes adds to one of them, the other one loses.
void Impl::HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(walls, faces);
  son.CastToSingleThicknessFaceOpe()->AppendThicknessFaceInputData(faces, -_Offsets.GetInputValue(i));
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  son.CastToSingleThicknessFaceOpe()->SetOptions(options);
}

bool Impl::GetUpToSurfaceSuccess() const {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (ZavRiloShapeOperator* son = GetSingleOperator(i))
      if (!son->CastToSingleThicknessFaceOpe()->GetUpToSurfaceSuccess()) return false;
  return true;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeThicknessFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  if (options.upToSurface) AddInputBody(options.upToSurface, 33);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst()) options.ExchangeFaces(record, faces);
  if (record.Before(7)) record.Length(value, "ThicknessValue");
  if (record.Since(2)) record.Object(options.upToSurface);
  options.Exchange(record, 5);
  if (record.Since(8))
    ZavExchangeRunInputs(record, offsets);
  else if (record.Since(7))
    record.Section(1, [&] { record.Items(offsets, "NbThicknessfaceInputData"); });
  if (record.Since(4)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  Inputs inputs{_InputFacesForReplay, 0, options, _Offsets.GetInputsToRecord(), ZavRiloShapeModifyFaceInputs(*this)};
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "ThicknessFace");
  options.Dump(output);
  ZavDumpSelectedFaces(output, GetInputFacesToModify());
  _Offsets.Dump(output);
  output << "\n";
  ZavRiloShapeInputsImpl::Dump(output);
}
