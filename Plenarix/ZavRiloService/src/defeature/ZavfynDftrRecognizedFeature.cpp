/*
 * Ties a recognized feature to the faces that are to be removed for it. The constructor attaches
 * the feature to each face; later, decisions on the feature are passed down to its faces as a
 * status or a reason. UpdateStatus goes the other way and derives the feature's status from
 * theirs.
 */
#include "ZavfynDftrRecognizedFeature.h"

#include <algorithm>

#include "ZavfynUtilDebug.h"

// Indexed by the value of the feature kind, so the entries must stay in the order of that
// enumeration.
static constexpr struct {
  const char* name;
  ZavHoxDebug::Color color;
} Kinds[] = {{"FILLET", {15, 0, 15}}, {"CHAMFER", {8, 12, 14}}, {"HOLE", {8, 14, 8}},
             {"DRAFT", {0, 15, 15}},  {"LOGO", {11, 11, 11}},   {"SLOT", {5, 5, 15}}};

ZavfynDftrRecognizedFeature::ZavfynDftrRecognizedFeature(ZavfynDefeatureContext& context, ZavfynDftrFeatureKind kind,
                                                         const ZavListPtrZavfynDftrFaceToRemove& faces)
    : ZavfynDftrElement(context, InChain), _Kind(kind), _Faces(faces) {
  for (ZavfynDftrFaceToRemove* face : _Faces) face->AttachFeature(this);
}

const char* ZavfynDftrRecognizedFeature::GetNameOf(ZavfynDftrFeatureKind kind) {
  return Kinds[static_cast<int>(kind)].name;
}

ZavListPtrZavFace ZavfynDftrRecognizedFeature::GetFaces(ZavPersistentBody* body, bool alsoRemoved) const {
  ZavListPtrZavFace faces;
  for (const ZavfynDftrFaceToRemove* face : _Faces)
    if (alsoRemoved || face->GetStatus() != ZavfynDftrFaceToRemove::Removed) face->GetFaces(body, faces);
  // Several of the faces to remove may contribute the same face of the body.
  faces.RemoveDuplicates();
  return faces;
}

// Only ever sets Removed and doesn't take it back. A feature without faces counts as removed, too.
void ZavfynDftrRecognizedFeature::UpdateStatus() {
  if (std::all_of(_Faces.begin(), _Faces.end(),
                  [](const auto* face) { return face->GetStatus() == ZavfynDftrFaceToRemove::Removed; }))
    _Status = Removed;
}

// Leaves the feature's own status alone until UpdateStatus is called.
void ZavfynDftrRecognizedFeature::SetFacesRemoved() const {
  for (ZavfynDftrFaceToRemove* face : _Faces) face->SetStatus(ZavfynDftrFaceToRemove::Removed);
}

void ZavfynDftrRecognizedFeature::Keep(const std::string& reason) {
  _IsKept = true;
  for (ZavfynDftrFaceToRemove* face : _Faces) face->SetReason(reason);
}

void ZavfynDftrRecognizedFeature::SetDraft(const Draft& draft) {
  _Draft = draft;
  // Pending faces are not Removed, so GetFaces still lists them and UpdateStatus waits for them.
  for (ZavfynDftrFaceToRemove* face : _Faces) face->SetStatus(ZavfynDftrFaceToRemove::PendingThroughDraft);
}

void ZavfynDftrRecognizedFeature::ColorFaces(ZavPersistentBody* body) const {
  const ZavHoxDebug::Color& color = Kinds[static_cast<int>(_Kind)].color;
  ZavfynUtilDebug::PutColorOnList(GetFaces(body), color.red, color.green, color.blue);
}
