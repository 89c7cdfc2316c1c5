/*
 * Gathers thickness offsets for faces of a body and prepares the operators that carry them out.
 * Each offset in _Offsets ties faces to a value and possibly a skin to reach, while options hold
 * what concerns the whole run. Just before the run, a shell or thickened surface is turned into an
 * offset entry of its own. One mover can serve all domains if each offset equals a simple
 * transformation; otherwise CreateSon and the HandOver methods supply an operator for a single
 * domain. The inputs are also recorded, in a layout that depends on the record's version.
 */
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
    : ZavRiloShapeInputsImpl(factory, bodies, configuration), _FacesGivenAtCreation(faces) {
  // The faces are kept twice: as the faces to modify, and in _FacesGivenAtCreation so that a value
  // set later still finds them.
  SetInputFacesToModify(faces);
  SetKeepAllSelectedRibbons(true);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::Offset::Carry(ZavCarried& way) {
  // A field added to Offset has to be passed on here too, or it would keep its former state while
  // the others are carried along.
  way.Edited(faces);
  way.Edited(whole);
  way.Offset(value);
  way.Skin(skin);
}

void Impl::SetThicknessValue(double value, bool ofAll) {
  // Say the creation faces have 2 and appended ones 3. Setting 5 with ofAll false concerns the
  // creation faces; with ofAll true both offsets become 5. Without creation faces the second way
  // is taken in either case.
  if (!ofAll && !_FacesGivenAtCreation.IsEmpty())
    return _Offsets.GiveAtCreation({{_FacesGivenAtCreation, value}, options.upToSurface});
  _Offsets.ChangeGiven([&](Offset& offset) { offset.value = value; });
}

double Impl::GetThicknessValue() const {
  const std::vector<Offset> offsets = _Offsets.GetGiven();
  if (offsets.size() > 1) ZAV_THROW(InvalidInternalData);  // which one is meant?
  // Zero can mean that no offset was given as well as an offset of zero.
  return offsets.empty() ? 0 : offsets[0].value;
}

void Impl::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) {
  // The offset takes the skin set so far; a later SetUpToSurface replaces it in the offsets
  // already given.
  _Offsets.Give({{faces, value}, options.upToSurface});
  Select(ZavListPtrZavCell(faces));
}

void Impl::SetUpToSurface(ZavBody* skin) {
  options.upToSurface = skin;
  _Offsets.ChangeGiven([&](Offset& offset) { offset.skin = skin; });
  // A new skin is a further input body that still has to be defined, see
  // RequireDefinitionOfInputAndOutputObjects. Taking the skin away with null needs no such step.
  if (skin) SetFullyDefinedForInputAndOutputObjects(false);
}

bool Impl::HasOpenings() const {
  return !GetInputFacesToModify().IsEmpty();
}

// What changes the whole domain opens at the selected faces.
void Impl::JustBeforeRunPersistentOperator() {
  if (options.ChangesWholeDomain()) {
    // Offsets 2 and 2 would enclose nothing and are refused; 1 and 3 leave a wall of 2.
    if (options.offset1 == options.offset2) ZavRefuseInput("The wall would have no thickness.", {});
    // The value stays 0 because the wall's two offsets reach the sons through the options. Without
    // openings the entry holds all faces of the body in whole, which makes HandOver pass over it.
    Offset wall{{_FacesGivenAtCreation, 0}};
    if (!HasOpenings()) GetInputBodyWithCheck()->GetAllCells(2, wall.whole);
    _Offsets.GiveAtCreation(wall);
  }
  ZavRiloShapeInputsImpl::JustBeforeRunPersistentOperator();
}

// --- One move for all domains -----------------------------------------------------------------------------------

// What the offset of a plane, a cylinder or a sphere comes to.
std::optional<ZavMathTransformation> Impl::ComputeOneEquivalentMove(const ZavFace* face, const ZavBody& body) const {
  // A face in no offset gets 0, and a face in several gets the value of the last one.
  double value = 0;
  for (int i = 1; i <= _Offsets.Size(); ++i)
    if (_Offsets[i].faces.Contains(face)) value = _Offsets[i].value;
  ZavMathVector outwards;
  if (!body.GetOutwardNormal(face, face->GetInnerParam(), outwards)) return {};
  if (face->GetSurface()->IsPlane()) return ZavMathTransformation(outwards * value);
  double radius;
  ZavMathAxis axis;
  if (!face->GetSurface()->GetRadius(radius) || !face->GetSurface()->GetAxisSystem(axis)) return {};
  // The outward normal points away from the axis on a shaft and towards it in a hole.
  const bool isOuter = (face->GetInnerPoint() - axis.GetOrigin()) * outwards > 0;
  // Scaling about a point of the axis changes the radius by the offset. With radius 10 and value
  // 2, a shaft gets the ratio 1.2 and radius 12, a hole 0.8 and radius 8.
  return ZavMathTransformation(axis.GetOrigin(), 1 + (isOuter ? value : -value) / radius);
}

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateTheAllDomainsOperatorSpecificPart(const ZavTopData& data) {
  const ZavBody& body = *GetInputBody();
  if (options.ChangesWholeDomain() || options.upToSurface || !body.IsVolumic()) return nullptr;
  std::vector<std::pair<ZavMathTransformation, ZavListPtrZavFace>> moves;
  for (ZavFace* face : GetFacesToModify()) {
    const auto move = ComputeOneEquivalentMove(face, body);
    // One face without an equivalent transformation rules out the common mover for all of them.
    if (!move) return nullptr;
    auto same = std::find_if(moves.begin(), moves.end(), [&](const auto& each) { return each.first.IsSameAs(*move); });
    // Faces with the same move share one entry. The iterator is taken from insert because growing
    // the vector can invalidate the old one.
    if (same == moves.end()) same = moves.insert(same, {*move, {}});
    same->second.Append(face);
  }
  if (moves.empty()) return nullptr;
  // The first group goes in at creation, which is why moves must not be empty here; the loop below
  // starts with the second.
  auto mover =
      ZavCreateRiloShapeVariationalTransformCellOpe(GetFactory(), &data, GetInputPersistentBody(),
                                                    ZavListPtrZavCell(moves[0].second), moves[0].first, GetLiveInfra());
  for (std::size_t i = 1; i < moves.size(); ++i) mover->AppendOtherTransformation(moves[i].second, moves[i].first);
  return mover;
}

// --- One offset for each domain ---------------------------------------------------------------------------------

// Solids beside skins that become thick stay as they are.
std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  // Null leaves this solid without an operator. It takes a thickened surface, no shell, no
  // openings and at least one skin in the body; otherwise the solid gets a son like any other
  // part.
  if (options.thickSurface && !options.shell && !HasOpenings() && part->GetBody()->IsVolumic()) {
    ZavListPtrZavDomain skins;
    GetInputBody()->GetDomains(2, 2, skins);
    if (!skins.IsEmpty()) return nullptr;
  }
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleThicknessFaceOpe(GetFactory(), &data, part, &GetLiveInfra());
}

static void Move(const ZavListPtrZavCell& cells, double value, ZavRiloShapeOperator& son) {
  // The son has to be a single thickness operator, as CreateSon makes them.
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  son.CastToSingleThicknessFaceOpe()->AppendThicknessFaceInputData(faces, value);
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  // An entry that covers the whole domain has no value of its own to give; HandOverOptions brings
  // the thickness instead.
  if (_Offsets[i].whole.IsEmpty()) Move(cells, _Offsets[i].value, son);
}

// What a wall between two volumes adds to one of them, the other one loses.
void Impl::HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
  Move(walls, -_Offsets[i].value, son);
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  // The list of skins is added to a copy, so that it doesn't grow in the shared options with each
  // son.
  ZavRiloShapeThicknessOptions all = options;
  // An offset's skin may differ from the one in the options once Carry has passed it on, so the
  // son is told which faces go with which skin.
  for (int i = 1; i <= _Offsets.Size(); ++i)
    if (_Offsets[i].skin != options.upToSurface) all.imagesOfSkin.push_back({_Offsets[i].faces, _Offsets[i].skin});
  son.CastToSingleThicknessFaceOpe()->SetOptions(all);
}

bool Impl::GetUpToSurfaceSuccess() const {
  // Parts without an operator don't count as failures, so with no sons at all the answer is true.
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
  // The order of these steps is the layout of the record. A version 6 record has one value and no
  // list of offsets; version 7 has the list in a section and no single value; from 8 on the list
  // is exchanged as run inputs.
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
  // The single value is 0 since the offsets are written as a list. The entry of a whole-domain
  // change is left out, because JustBeforeRunPersistentOperator makes it again from the options.
  Inputs inputs{_InputFacesForReplay, 0, options, {}, ZavRiloShapeModifyFaceInputs(*this)};
  if (!options.ChangesWholeDomain()) inputs.offsets = _Offsets.GetGiven();
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "ThicknessFace");
  options.Dump(output);
  ZavDumpSelectedFaces(output, GetInputFacesToModify());
  // This context serves the printing alone; the contexts of the sons are not touched.
  ZavfynThicknessFaceContext offsets(*GetInputBodyWithCheck(), this, GetSoftwareConfiguration());
  for (const Offset& offset : _Offsets.GetGiven())
    offsets.AppendThicknessFaceInputData(offset.faces, offset.value, false);
  offsets.Dump(output);
  output << "\n";
  ZavRiloShapeInputsImpl::Dump(output);
}
