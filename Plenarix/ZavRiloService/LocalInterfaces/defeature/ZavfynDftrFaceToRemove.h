#pragma once
#include "ZavfynDftrElement.h"

class ZavfynDftrRecognizedFeature;

// A face that shall go: the caller picked it, or it belongs to a recognised feature. Known by its identity, so that it
// is found on every body of the run.
class ZavfynDftrFaceToRemove : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::FaceToRemove;
  enum Status { Pending, PendingThroughDraft, Removed };

  // Made when missing; one that was picked stays so.
  static ZavfynDftrFaceToRemove* FindOrCreate(ZavfynDefeatureContext& context, ZavPersistentFace* face, bool picked);
  // Appends what stands for them on a body.
  using Condition = std::function<bool(const ZavfynDftrFaceToRemove&)>;
  static ZavListPtrZavFace GetFaces(const ZavfynDefeatureContext& context, ZavPersistentBody* body,
                                    const Condition& condition);
  static void UpdateAll(const ZavfynDefeatureContext& context, ZavPersistentBody* body);  // those not there are removed

  // Why the last attempt to take these off has failed, in a sentence.
  static void SetReason(const ZavfynDefeatureContext& context, ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                        const std::string& reason);
  void SetReason(const std::string& reason) { _Reason = reason; }
  std::string GetReason() const;  // or that of its feature

  // How far a run has got, in percent, when it has dealt with so many more of them.
  static double GetProgressAfter(const ZavfynDefeatureContext& context, int count);

  bool IsPropagated() const { return !_Picked; }
  Status GetStatus() const { return _Status; }
  void SetStatus(Status status);  // its features learn of it
  void GetFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const;

  void AttachFeature(ZavfynDftrRecognizedFeature* feature) { _Features.AppendIfAbsent(feature); }
  bool HasFeature() const { return !_Features.IsEmpty(); }

 private:
  ZavfynDftrFaceToRemove(ZavfynDefeatureContext& context, ZavPersistentFace* face, bool picked)
      : ZavfynDftrElement(context, InChain), _Face(face), _Picked(picked) {}

  ZavPersistentFace* _Face;
  bool _Picked;
  Status _Status = Pending;
  std::string _Reason;
  ZavListPtr<ZavfynDftrRecognizedFeature> _Features;
};
using ZavListPtrZavfynDftrFaceToRemove = ZavListPtr<ZavfynDftrFaceToRemove>;
