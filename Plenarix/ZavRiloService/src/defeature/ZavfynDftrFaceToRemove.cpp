/*
 * Keeps one entry for each persistent face that is to go and looks up which faces of a given body
 * still stand for it. Once none are left the entry becomes Removed, and the features that contain
 * it are told to update their own status. Reasons for a failure are stored per face, but are also
 * found through the features that faces share.
 */
#include "ZavfynDftrFaceToRemove.h"

#include <algorithm>

#include "ZavError.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynDftrRecognizedFeature.h"

ZavfynDftrFaceToRemove* ZavfynDftrFaceToRemove::FindOrCreate(ZavfynDefeatureContext& context, ZavPersistentFace* face,
                                                             bool picked) {
  if (!face) ZAV_THROW(InvalidInternalData);
  // The reference points into the context's map, so filling it also registers the new entry. The
  // first call settles picked: a later one for the same face returns the entry unchanged.
  ZavfynDftrFaceToRemove*& known = context._FacesToRemove[face];
  if (!known) known = new ZavfynDftrFaceToRemove(context, face, picked);  // the chain owns it
  return known;
}

ZavListPtrZavFace ZavfynDftrFaceToRemove::GetFaces(const ZavfynDefeatureContext& context, ZavPersistentBody* body,
                                                   const Condition& condition) {
  ZavListPtrZavFace faces;
  for (const ZavfynDftrFaceToRemove* each : context.GetAll<ZavfynDftrFaceToRemove>())
    if (condition(*each)) each->GetFaces(body, faces);
  faces.RemoveDuplicates();
  return faces;
}

void ZavfynDftrFaceToRemove::UpdateAll(const ZavfynDefeatureContext& context, ZavPersistentBody* body) {
  for (ZavfynDftrFaceToRemove* each : context.GetAll<ZavfynDftrFaceToRemove>()) {
    ZavListPtrZavFace left;
    // Removed is final here: such an entry is not looked up again, and SetStatus returns at once.
    if (each->_Status != Removed) each->GetFaces(body, left);
    if (left.IsEmpty()) each->SetStatus(Removed);
  }
}

void ZavfynDftrFaceToRemove::SetReason(const ZavfynDefeatureContext& context, ZavPersistentBody* body,
                                       const ZavListPtrZavFace& faces, const std::string& reason) {
  for (ZavfynDftrFaceToRemove* each : context.GetAll<ZavfynDftrFaceToRemove>()) {
    ZavListPtrZavFace here;
    if (each->_Status != Removed) each->GetFaces(body, here);
    if (!here.Intersection(faces).IsEmpty()) each->_Reason = reason;
  }
}

std::string ZavfynDftrFaceToRemove::GetReason() const {
  if (!_Reason.empty()) return _Reason;
  for (const ZavfynDftrRecognizedFeature* feature : _Features)
    for (const ZavfynDftrFaceToRemove* face : feature->GetFacesToRemove())
      if (!face->_Reason.empty()) return face->_Reason;
  return "Other faces would be lost, or run through each other.";
}

double ZavfynDftrFaceToRemove::GetProgressAfter(const ZavfynDefeatureContext& context, int count) {
  constexpr double ForAll = 85, Most = 95;
  // From a progress of 10, 2 of 4 elements give 10 + 85 * 2 / 4 = 52.5. The result stops at 95,
  // yet does not fall below a progress already higher.
  const int all = context.GetAdmin(InChain)->GetNbElts();
  return all ? std::max(context.GetProgress(), std::min(Most, context.GetProgress() + ForAll * count / all))
             : context.GetProgress();
}

void ZavfynDftrFaceToRemove::SetStatus(Status status) {
  if (status == _Status) return;
  _Status = status;
  for (ZavfynDftrRecognizedFeature* feature : _Features) feature->UpdateStatus();
}

void ZavfynDftrFaceToRemove::GetFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const {
  // Callers gather the faces of many entries in one list, so these are added to what it holds.
  ZavListPtrZavFace here;
  GetDefeatureContext().GetPersistentCellInfra()->GetPersistentFaceRepresentation(_Face, body, here);
  faces.Append(here);
}
