/*
 * Holds what one defeature operation works with: its settings, its request, and the chains of
 * working objects, which are attached by name on construction and emptied on destruction. From
 * these it answers which faces are to stop the removal, which were reached by it and which could
 * not be removed. It also builds diagnoses, names bodies for debugging and turns an interruption
 * into a thrown error.
 */
#include "ZavfynDefeatureContext.h"

#include "ZavError.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavPersistentUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynDftrFaceToRemove.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

ZavfynDefeatureContext::ZavfynDefeatureContext(ZavBody* body, ZavPersistentExtTopOperator& op)
    : ZavfynPersistentContext(body, &op), _Owner(op), _BehaviourManager(*this) {
  for (const char* name : {"FaceToRemove", "RecognizedFeature", "FeatureRecognizer", "WorkBody", "DefeatureEngine",
                           "ManiPair", "SecondaryDom"})
    AttachChainMaster(name);
  _Settings.Load(GetHoxLevel(GetSoftwareConfiguration(), "Defeature"));
}

ZavfynDefeatureContext::~ZavfynDefeatureContext() {
  // Done here because the chains are still reachable; once this body ends, the members and then
  // the base class are destroyed.
  DeleteAllElements();
}

bool ZavfynDefeatureContext::IsRecognizeOnly() const {
  return _Request.recognizeOnly || _Settings[ZavfynDefeatureSettings::ForceRecognitionOnly];
}

void ZavfynDefeatureContext::DeleteAllElements() {
  for (int chain = 0; chain < GetNbChains(); ++chain) GetAdmin(chain)->DeleteAllObjects();
  // Emptied together with the chains, so that the list does not outlast the objects deleted above.
  _FacesToRemove.clear();
}

ZavListPtrZavFace ZavfynDefeatureContext::GetStoppingFacesIn(ZavPersistentBody* body) const {
  ZavListPtrZavFace faces;
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_Request.stopping, body, faces);
  return faces;
}

ZavListPtrZavFace ZavfynDefeatureContext::GetPropagatedFaces() const {
  return ZavfynDftrFaceToRemove::GetFaces(*this, _Owner.GetInputPersistentBody(), [](const auto&) { return true; });
}

// Takes each face whose status is anything but Removed, whatever the reason, and so a part of what
// GetPropagatedFaces returns.
ZavListPtrZavFace ZavfynDefeatureContext::GetUnremovableFaces() const {
  return ZavfynDftrFaceToRemove::GetFaces(*this, _Owner.GetInputPersistentBody(), [](const auto& face) {
    return face.GetStatus() != ZavfynDftrFaceToRemove::Removed;
  });
}

void ZavfynDefeatureContext::CheckInterruption(int checkpoint) {
  if (IsInterrupted(false, checkpoint, "ZavRiloService/defeature")) ZAV_THROW(Interrupt);
}

SharedPtr<ZavHoxDiagnosis> ZavfynDefeatureContext::Diagnose(const char* key, const ZavListPtrZavCell& faces) const {
  // Without faces there is nothing to point at, and the caller gets an empty pointer instead of a
  // diagnosis.
  if (faces.IsEmpty()) return {};
  auto diagnosis = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis(key));
  ZavBody* shown = ZavPersistentUtilities(GetFactory()).CreateBodyFromCellPack(faces);
  PutName(shown, "DFTR::DIAG");
  diagnosis->SetLocation({shown});
  diagnosis->SetRequest(ZavMessageText(ZavError("TopOpInDefeature_ERR_9100")));
  return diagnosis;
}

bool ZavfynDefeatureContext::HasDebugNames() const {
  // Both are needed: the setting switched on and the environment variable at 0. Otherwise PutName
  // does nothing.
  return _Settings[ZavfynDefeatureSettings::CreateDebugBodies] && ZavGetEnvInteger("ZavHox_SHL_PCSMode") == 0;
}

void ZavfynDefeatureContext::PutName(ZavBody* body, const char* name) const {
  if (HasDebugNames()) ZavfynUtilDebug::PutNameOnBody(body, name);
}

void ZavfynDefeatureContext::PutName(const ZavPersistentBody* body, const char* name) const {
  if (body) PutName(body->GetBody(), name);
}
