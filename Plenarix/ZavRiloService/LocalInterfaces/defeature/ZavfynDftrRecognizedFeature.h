#pragma once
#include "ZavMathDirection.h"
#include "ZavfynDftrFaceToRemove.h"

class ZavHoxOutput;

// A filter's number for a kind is one more.
enum class ZavfynDftrFeatureKind : int { Fillet, Chamfer, Hole, Draft, Logo, Slot };

// A feature that was recognised and shall go: one ribbon with its corners, one hole with its steps.
class ZavfynDftrRecognizedFeature : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::RecognizedFeature;
  enum Status { Pending, Removed };

  ZavfynDftrRecognizedFeature(ZavfynDefeatureContext& context, ZavfynDftrFeatureKind kind,
                              const ZavListPtrZavfynDftrFaceToRemove& faces);

  ZavfynDftrFeatureKind GetKind() const { return _Kind; }
  static const char* GetNameOf(ZavfynDftrFeatureKind kind);  // "FILLET"
  const char* GetName() const { return GetNameOf(_Kind); }
  const ZavListPtrZavfynDftrFaceToRemove& GetFacesToRemove() const { return _Faces; }
  // Those still to be removed, or all.
  ZavListPtrZavFace GetFaces(ZavPersistentBody* body, bool alsoRemoved = true) const;

  Status GetStatus() const { return _Status; }
  void UpdateStatus();           // removed once all its faces are; never back
  void SetFacesRemoved() const;  // for what went although its faces are still there

  void Keep(const std::string& reason);  // nobody shall try to take it off
  bool IsKept() const { return _IsKept; }
  std::string GetReason() const { return _Faces[1]->GetReason(); }  // why it stayed

  void ColorFaces(ZavPersistentBody* body) const;  // each kind in its colour

  // Of a draft: what its walls were turned about, and how. They stay when it goes.
  struct Draft {
    ZavListPtrZavPersistentFace neutral;
    ZavMathDirection pulling;
  };
  void SetDraft(const Draft& draft);
  const Draft& GetDraft() const { return _Draft; }

 private:
  ZavfynDftrFeatureKind _Kind;
  ZavListPtrZavfynDftrFaceToRemove _Faces;
  Status _Status = Pending;
  bool _IsKept = false;
  Draft _Draft;
};
