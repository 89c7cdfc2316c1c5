#include "ZavfynDefeatureContext.h"

#include "ZavDefeatureImpl.h"
#include "ZavError.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

ZavfynDefeatureContext::ZavfynDefeatureContext(ZavBody* body, ZavDefeatureImpl& op)
    : ZavfynPersistentContext(body, &op), _Owner(op), _BehaviourManager(*this) {
  for (const char* name : {"FaceToRemove", "RecognizedFeature", "FeatureRecognizer", "WorkBody", "DefeatureEngine",
                           "ManiPair", "SecondaryDom"})
    AttachChainMaster(name);
  _Settings.Load(GetHoxLevel(GetSoftwareConfiguration(), "Defeature"));
}

ZavfynDefeatureContext::~ZavfynDefeatureContext() {
  DeleteAllElements();
}

const ZavDefeatureRunOptions& ZavfynDefeatureContext::GetRunOptions() const {
  return _Owner.GetRunOptions();
}

void ZavfynDefeatureContext::DeleteAllElements() {
  for (int chain = 0; chain < GetNbChains(); ++chain) GetAdmin(chain)->DeleteAllObjects();
  _FacesToRemove.clear();
}

void ZavfynDefeatureContext::CheckInterruption(int checkpoint) {
  if (IsInterrupted(false, checkpoint, "ZavRiloService/defeature")) ZAV_THROW(Interrupt);
}

SharedPtr<ZavHoxDiagnosis> ZavfynDefeatureContext::Diagnose(const char* key, const ZavListPtrZavCell& faces) const {
  if (faces.IsEmpty()) return {};
  auto diagnosis = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis(key));
  diagnosis->SetLocation({ZavPersistentUtilities(GetFactory()).CreateBodyFromCellPack(faces)});
  diagnosis->SetRequest(ZavMessageText(ZavError("TopOpInDefeature_ERR_9100")));
  return diagnosis;
}

bool ZavfynDefeatureContext::HasDebugNames() const {
  return _Settings[ZavfynDefeatureSettings::CreateDebugBodies] && ZavGetEnvInteger("ZavHox_SHL_PCSMode") == 0;
}

void ZavfynDefeatureContext::PutName(const ZavPersistentBody* body, const char* name) const {
  if (body && HasDebugNames()) ZavfynUtilDebug::PutNameOnBody(body->GetBody(), name);
}
