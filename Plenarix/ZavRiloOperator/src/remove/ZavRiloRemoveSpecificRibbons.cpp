#include "ZavRiloRemoveSpecificRibbons.h"

#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavRemoveFacesInShell.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynLiveContext.h"
#include "ZavfynTrace.h"

static constexpr int TraceNumber = 11;

int ZavRiloRemoveSpecificRibbons::RunPersistentOperator() {
  DeleteFeatureFollowers();
  SetListOfManifoldsFailedToRemove({});
  SetPersistentResultBody(_Ribbons.IsEmpty() ? GetInputPersistentBodyWithCheck() : RemoveDeclarativeManifolds());
  return 0;
}

bool ZavRiloRemoveSpecificRibbons::IsInterruptedAt(int checkpoint) const {
  return GetPersistentContext()->IsInterrupted(false, checkpoint, "ZavRiloRemoveSpecificRibbons");
}

static std::string Tags(const char* what, const ZavPersistentBody& body) {
  return std::string(what) + " PersistentBody Tag = " + std::to_string(body.GetTag()) + ", " + what +
         "Body = " + std::to_string(body.GetBody() ? body.GetBody()->GetTag() : 0);
}

ZavPersistentBody* ZavRiloRemoveSpecificRibbons::RemoveDeclarativeManifolds() {
  ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
  const Faces faces = PrepareRibbonsToRemove(*GetInputLiveBodyWithCheck());
  _PropagatedFaces = faces.toClose;
  if (GetSimulationMode() || IsInterruptedAt(7003001)) return nullptr;
  FYNTraceLevelN(TraceNumber, 1, Tags("Input", *input));

  ZavPersistentBody* result = nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  if (!faces.toCutOut.IsEmpty()) {
    result = CutOutOfSkin(input, faces.toCutOut);
    if (!result) return nullptr;
  }
  if (!faces.toClose.IsEmpty()) {
    ZavListPtrZavFace going = faces.toClose;
    if (!GetFollowersCreation())
      for (const ZavDeclarativeManifold* ribbon : _Ribbons)
        ZavRiloBoneUtilities::GetCapFaces(*GetInputLiveBodyWithCheck(), ribbon, faces.toClose, going);
    ZavPersistentBody* closed = RemoveAndClose(result ? result : input, going, journal);
    if (IsInterruptedAt(7003004)) return nullptr;
    if (closed) result = closed;
  }
  if (result && GetFollowersCreation()) CreateRibbonFollowers(result, journal);
  FYNTraceLevelN(TraceNumber, 1, result ? Tags("Result", *result) : "Result KO");
  return result;
}

static void AddPatches(const ZavLiveBody& live, const ZavListPtrZavDeclarativeManifold& ribbons,
                       ZavListPtrZavFace& faces) {
  ZavListPtrZavFace patches, between;
  ZavRiloBoneUtilities::GetPatches(live, ribbons, patches);
  for (ZavFace* patch : patches) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(patch, live.GetBody(), around);
    if (around.Intersection(faces).Size() > 1) between.Append(patch);
  }
  // Where the corner cut off a piece of a flat side, that side grows over it again.
  ZavListPtrZavFace pieces, beside, corners = between;
  for (ZavFace* face : faces)
    if (face->GetSurface()->GetCanonicalType() == 0) corners.Append(face);
  faces.AppendIfAbsent(between);
  if (!corners.IsEmpty()) ZavRiloShapeUtilities::GetAdjacentFaces(corners, live.GetBody(), beside);
  for (ZavFace* face : beside.Difference(faces)) {
    ZavListPtrZavFace around, others;
    ZavListPtrZavEdge common;
    ZavRiloShapeUtilities::GetAdjacentFaces(face, live.GetBody(), around);
    for (ZavFace* other : around.Difference(faces))
      if (!ZavRiloBoneUtilities::IsRibbon(live.GetDeclarativeManifold(other))) others.Append(other);
    if (others.Size() == 1) ZavRiloShapeUtilities::GetCommonEdges({face}, others, common);
    if (!common.IsEmpty() && ZavRiloShapeUtilities::GetEdgeContinuity(common[1], live.GetBody()) == 2 &&
        others[1]->GetSurface()->IsPlane() && face->GetSurface()->GetCanonicalType() == ZavTypeId_Plane)
      pieces.Append(face);
  }
  faces.Append(pieces);
}

ZavRiloRemoveSpecificRibbons::Faces ZavRiloRemoveSpecificRibbons::PrepareRibbonsToRemove(const ZavLiveBody& live) {
  ZavListPtrZavFace all;
  Faces faces;
  for (const ZavDeclarativeManifold* ribbon : _Ribbons) {
    ribbon->GetFaces(all);
    if (ZavRiloFilletUtilities::GetElementsToRemoveInRibbonDM(&live, ribbon, faces.toClose, faces.toCutOut) != S_OK)
      return {};
  }
  all.RemoveDuplicates();
  AddPatches(live, _Ribbons, faces.toClose);
  all.AppendIfAbsent(faces.toClose);
  SetAllFacesToRemove(all);
  faces.toClose.Remove(faces.toCutOut);
  return faces;
}

// --- Removal ----------------------------------------------------------------------------------------------------

ZavPersistentBody* ZavRiloRemoveSpecificRibbons::CutOutOfSkin(ZavPersistentBody* from, const ZavListPtrZavFace& faces) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  try {
    const auto cut = ZavCreateRemoveFacesInShell(infra.GetFactory(), &data, from->GetBody(), faces);
    ZavPersistentBody* result = infra.RunTopOperatorRethrowingError(cut.get(), {from}, GetPersistentContext());
    if (result) Describe(result, from);
    return result;
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}

ZavPersistentBody* ZavRiloRemoveSpecificRibbons::RemoveAndClose(ZavPersistentBody* from, const ZavListPtrZavFace& faces,
                                                                ZavHoxJournalList& journal) {
  if (IsInterruptedAt(7003002)) return nullptr;
  ZavListPtrZavFace left;
  ZavPersistentBody* result = RemoveFaces(from, faces, journal, left);
  ZavListPtrZavGeometry there;
  for (ZavFace* face : left) there.Append(face);
  ZavListPtrZavDeclarativeManifold failed;
  ZavRiloShapeUtilities::GetDeclManifolds(there, GetInputLiveBodyWithCheck(), failed);
  SetListOfManifoldsFailedToRemove(failed.Intersection(_Ribbons));
  return result;
}
