#pragma once
#include <unordered_map>

#include "ZavHoxDiagnosis.h"
#include "ZavMathConstants.h"
#include "ZavfynContext.h"
#include "ZavfynDefeatureSettings.h"
#include "ZavfynDftrDRepBehaviourManager.h"

class ZavDefeatureImpl;
class ZavDefeatureRunOptions;
class ZavfynDftrFaceToRemove;

// Everything that one run of defeaturing knows: what it found and made, in chains, and the switches.
//
//   for (ZavfynDftrRecognizedFeature* feature : context.GetAll<ZavfynDftrRecognizedFeature>()) ...
class ZavfynDefeatureContext : public ZavfynPersistentContext {
 public:
  enum Chain { FaceToRemove, RecognizedFeature, FeatureRecognizer, WorkBody, DefeatureEngine, ManiPair, SecondaryDom };

  ZavfynDefeatureContext(ZavBody* body, ZavDefeatureImpl& op);
  ~ZavfynDefeatureContext() override;

  ZavDefeatureImpl& GetOwner() const { return _Owner; }
  const ZavDefeatureRunOptions& GetRunOptions() const;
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

  // What counts as equal when features are measured: lengths in mm, angles in radians.
  static constexpr double LengthTolerance = ZavResolution, AngleTolerance = 1e-3;

  void CheckInterruption(int checkpoint);  // throws when the caller wants to stop

  // Shows faces that stay, with the reason of this key. Null without any.
  SharedPtr<ZavHoxDiagnosis> Diagnose(const char* key, const ZavListPtrZavCell& faces) const;

  // Names for whoever watches a run; nothing unless debug bodies are asked for.
  bool HasDebugNames() const;
  void PutName(const ZavPersistentBody* body, const char* name) const;

 private:
  friend class ZavfynDftrFaceToRemove;
  ZavDefeatureImpl& _Owner;
  ZavfynDefeatureSettings _Settings;
  ZavfynDftrDRepBehaviourManager _BehaviourManager;
  std::unordered_map<const ZavPersistentFace*, ZavfynDftrFaceToRemove*> _FacesToRemove;
};
