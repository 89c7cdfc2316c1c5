#pragma once
#include <unordered_map>

#include "ZavHoxDiagnosis.h"
#include "ZavMathConstants.h"
#include "ZavfynContext.h"
#include "ZavfynDefeatureSettings.h"
#include "ZavfynDftrDRepBehaviourManager.h"
#include "ZavfynDftrRequest.h"

class ZavPersistentExtTopOperator;
class ZavfynDftrFaceToRemove;

// Everything that one run of defeaturing knows: what it found and made, in chains, and the switches.
//
//   for (ZavfynDftrRecognizedFeature* feature : context.GetAll<ZavfynDftrRecognizedFeature>()) ...
class ZavfynDefeatureContext : public ZavfynPersistentContext {
 public:
  enum Chain { FaceToRemove, RecognizedFeature, FeatureRecognizer, WorkBody, DefeatureEngine, ManiPair, SecondaryDom };

  ZavfynDefeatureContext(ZavBody* body, ZavPersistentExtTopOperator& op);
  ~ZavfynDefeatureContext() override;

  ZavPersistentExtTopOperator& GetOwner() const { return _Owner; }
  ZavfynDftrRequest& GetRequest() { return _Request; }
  const ZavfynDftrRequest& GetRequest() const { return _Request; }
  const ZavDefeatureRunOptions& GetRunOptions() const { return _Request.options; }
  bool IsRecognizeOnly() const;
  const ZavfynDefeatureSettings& GetSettings() const { return _Settings; }
  ZavfynDftrDRepBehaviourManager& GetBehaviourManager() { return _BehaviourManager; }

  // The elements that there are now, in the order of their creation.
  template <class Element>
  std::vector<Element*> GetAll() const {
    std::vector<Element*> all;
    for (Element& each : ZavfynInputs<Element>(GetAdmin(Element::InChain))) all.push_back(&each);
    return all;
  }
  void DeleteAllElements();

  // What must stay, on one of the bodies of the run.
  ZavListPtrZavFace GetStoppingFacesIn(ZavPersistentBody* body) const;
  // Of the input: what should go, and what of it is still there.
  ZavListPtrZavFace GetPropagatedFaces() const;
  ZavListPtrZavFace GetUnremovableFaces() const;

  // What counts as equal when features are measured: lengths in mm, angles in radians.
  static constexpr double LengthTolerance = ZavResolution, AngleTolerance = 1e-3;

  void CheckInterruption(int checkpoint);  // throws when the caller wants to stop

  // Shows faces that stay, with the reason of this key. Null without any.
  SharedPtr<ZavHoxDiagnosis> Diagnose(const char* key, const ZavListPtrZavCell& faces) const;

  // Names for whoever watches a run; nothing unless debug bodies are asked for.
  bool HasDebugNames() const;
  void PutName(const ZavPersistentBody* body, const char* name) const;
  void PutName(ZavBody* body, const char* name) const;

 private:
  friend class ZavfynDftrFaceToRemove;
  ZavPersistentExtTopOperator& _Owner;
  ZavfynDftrRequest _Request;
  ZavfynDefeatureSettings _Settings;
  ZavfynDftrDRepBehaviourManager _BehaviourManager;
  std::unordered_map<const ZavPersistentFace*, ZavfynDftrFaceToRemove*> _FacesToRemove;
};
