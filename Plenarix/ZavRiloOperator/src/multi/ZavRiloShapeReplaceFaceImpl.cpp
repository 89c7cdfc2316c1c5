/*
 * Replaces faces of a body by skins. AppendSkin stores which faces go with which skin, and
 * HandOver passes each such pair to the transformation operator of a domain: as a plain move or
 * turn where a plane takes the place of a plane, else as a skin with its faces and journal. The
 * skins are also named as bodies needed for the next run and declared as inputs. The record knows
 * several layouts, from a single skin to a list of them.
 */
#include "ZavRiloShapeReplaceFaceImpl.h"

#include <optional>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"

using Impl = ZavRiloShapeReplaceFaceImpl;

// Selects the faces, though no skin is known yet. The copy in _FacesGivenAtCreation is what gets
// recorded, and the front combines it with a skin that comes without faces.
Impl::ZavRiloShapeReplaceFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                  ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration), _FacesGivenAtCreation(faces) {
  SetInputFacesToModify(faces);
  SetKeepAllSelectedRibbons(true);
}

Impl::ZavRiloShapeReplaceFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                                  ZavRiloInfra& infra, const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra), _FacesGivenAtCreation(faces) {
  SetInputFacesToModify(faces);
  SetKeepAllSelectedRibbons(true);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

// The image of the faces gets a copy of the skin, as it looks from there; of that the same faces count.
void Impl::Replacement::Carry(ZavCarried& way) {
  way.Edited(faces);
  // A null pointer says that no faces of the skin were singled out, which differs from an empty
  // list.
  way.Skin(skin, furtherFaces ? &*furtherFaces : nullptr);
  // Only this holder lets go of the shared journal. Without one, HandOver may choose a plain move
  // for the image.
  if (way.GetPlace()) journal.reset();
}

// Refuses a missing skin or an empty list of faces before anything is stored.
bool Impl::AppendSkin(const ZavListPtrZavFace& faces, ZavPersistentBody* skin, const ZavListPtrZavFace* skinFaces,
                      const ZavHoxJournalList* journal) {
  if (!skin || faces.IsEmpty()) return false;
  Replacement replacement{{faces, skin->GetBody()}};
  // The journal is duplicated, so the caller's own is needed for the length of this call only;
  // copies of the replacement share the duplicate.
  if (journal) {
    replacement.journal = std::make_shared<ZavHoxJournalList>(journal->GetConfiguration());
    journal->Duplicate(replacement.journal.get());
  }
  if (skinFaces) replacement.furtherFaces = *skinFaces;
  _Skins.Give(replacement);
  Select(ZavListPtrZavCell(faces));
  SetFullyDefinedForInputAndOutputObjects(false);
  return true;
}

void Impl::GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const {
  // The skins are named here in addition to what the base class adds.
  for (const Replacement& each : _Skins.GetGiven())
    bodies.AppendIfAbsent(GetPersistentCellInfra()->GetPersistentBodyFromBody(each.skin));
  ZavRiloShapeInputsImpl::GetPersistentBodiesNecessaryForNextRun(bodies);
}

// --- One transformation for each domain -------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  auto son = ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, {}, {}, &GetLiveInfra());
  // All instances are edited at once: none has to come off.
  son->GetLiveImplementation()->CastToZavRiloShapeSingleModifyFaceImpl()->SetAllowPatternRemoveRedo(false);
  return son;
}

// A plane in the place of another one is a plain move, or a turn about the line where they cross. None where other
// faces are replaced.
static std::optional<ZavMathTransformation> MoveTo(const ZavBody& skin, const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace skinFaces;
  skin.GetAllFaces(skinFaces);
  ZavMathPlane from, to;
  // Only a skin with a single, plane face can stand for a move.
  if (skinFaces.Size() != 1 || !skinFaces[1]->GetSurface()->GetPlane(to)) return std::nullopt;
  // All faces must lie on one surface, so it doesn't matter which of them leaves its plane in
  // from.
  for (const ZavFace* face : faces)
    if (!face->GetSurface()->IsSameAs(faces[1]->GetSurface()) || !face->GetSurface()->GetPlane(from))
      return std::nullopt;
  // The move leads from the plane's origin to its projection: from height 0 to a plane at height
  // 5, that is 5 along the normal.
  if (from.GetNormal().IsParallel(to.GetNormal()))
    return ZavMathTransformation(to.Project(from.GetOrigin()) - from.GetOrigin());
  ZavMathLine crossing;
  // Brings both normals to the same side, so the turn is never more than a quarter. The plane is a
  // local value, and the skin keeps its own.
  if (from.GetNormal().Dot(to.GetNormal()) < 0) to.ReverseNormal();
  if (from.Intersect(to, crossing) != 1) return std::nullopt;
  // The sign follows the direction of the line. Normals (0, 0, 1) and (0, 0.6, 0.8) with the line
  // along (1, 0, 0) give a turn of -0.6 and a cosine of 0.8, about -37 degrees; with the line
  // reversed it is +37, which is the same rotation.
  const double turn = from.GetNormal().Cross(to.GetNormal()).Dot(crossing.GetDirection());
  return ZavMathTransformation(crossing, std::atan2(turn, from.GetNormal().Dot(to.GetNormal())));
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  const Replacement& by = _Skins[i];
  const bool isSolid = GetInputBody()->IsVolumic();
  // The shortcut needs a solid, no journal and the matter side mode switched off. In all other
  // cases, or when MoveTo finds nothing, the skin itself is handed over.
  if (const auto move = isSolid && !_TrustMatterSide && !by.journal ? MoveTo(*by.skin, faces) : std::nullopt)
    return son.CastToSingleTransformFaceOpe()->AppendOtherTransformation(faces, *move);
  son.CastToSingleTransformFaceOpe()->AppendSkinResult(faces, GetPersistentCellInfra()->AppendInputBody(by.skin),
                                                       by.furtherFaces.value_or(ZavListPtrZavFace()), by.journal.get());
}

void Impl::HandOverOptions(ZavRiloShapeOperator& op) {
  ZavRiloShapeSingleTransformFaceOpe& son = *op.CastToSingleTransformFaceOpe();
  son.SetNeedLaydownInitMode(_NeedLaydownInit);
  son.SetTrustMatterSideMode(_TrustMatterSide);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeReplaceFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  // A skin with a journal is declared with 34, one without with 33.
  for (const Replacement& each : _Skins.GetGiven()) AddInputBody(each.skin, each.journal ? 34 : 33);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(faces, "NbFacesToReplace", "FaceToModifyTag");
  // Layouts before 5 hold one skin for all faces, with a journal since 3. Version 4 holds this and
  // the list below, while 5 holds the list alone.
  if (record.Before(5)) {  // one skin for all of them
    Replacement only{{faces}};
    record.Object(only.skin, "SubstituteSkinBodyTag");
    if (record.Since(3))
      only.journal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
    if (only.skin) skins.push_back(only);
  }
  if (record.Since(4)) {
    // On writing, this copy is what goes out. On reading, the items land in it first and are then
    // put behind a single skin that was read above.
    std::vector<Replacement> further = skins;
    const auto items = [&] { record.Items(further, "NbReplaceFaceInputData"); };
    // The mode is exchanged only if the section has at least version 2; otherwise it keeps its
    // value.
    if (record.Section(2, items) >= 2) record.Flag(trustMatterSide, "TrustMatterSideMode");
    if (record.IsReading()) skins.insert(skins.end(), further.begin(), further.end());
  }
  if (record.Since(2)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(
      stream, Inputs{_FacesGivenAtCreation, _Skins.GetGiven(), _TrustMatterSide, ZavRiloShapeModifyFaceInputs(*this)});
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "ReplaceFace");
  output << "\n";
  ZavDumpSelectedFaces(output, GetInputFacesToModify());
  output << "\n";
  // This context is filled for the dump only; the run works with _Skins.
  ZavfynReplaceFaceContext skins(*GetInputBodyWithCheck(), this, GetSoftwareConfiguration());
  for (const Replacement& each : _Skins.GetGiven())
    skins.AppendReplaceFaceInputData(each.faces, GetPersistentCellInfra(),
                                     {GetPersistentCellInfra()->AppendInputBody(each.skin)});
  skins.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
