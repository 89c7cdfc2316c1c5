#pragma once
#include "ZavfynDftrRecognizedFeature.h"
#include "ZavfynDftrWorkBody.h"

// Recognises what the options ask for on a prepared body, and takes it off: features first, then the picked faces that
// belong to none. Bodies are cut in pieces for that only where ForceSplitBody asks for it: cutting and joining costs
// more than it saves, also with ten thousand faces.
class ZavfynDftrDefeatureEngine : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::DefeatureEngine;

  explicit ZavfynDftrDefeatureEngine(ZavfynDftrWorkBody& input)
      : ZavfynDftrElement(input.GetDefeatureContext(), InChain), _Current(&input) {}
  void Run();  // throws when the caller wants to stop

 private:
  using Features = std::vector<ZavfynDftrRecognizedFeature*>;
  template <class Stage>
  void Name(const char* name, const Stage& stage);
  void Recognize();
  void Heal();
  ZavListPtrZavFace GetFaces(const Features& features) const;  // that are still there
  ZavListPtrZavFace WithLedges(const ZavListPtrZavFace& faces) const;
  ZavListPtrZavFace WithBends(const ZavListPtrZavFace& faces) const;
  bool IsEnough(const ZavListPtrZavFace& faces) const;  // whether the effort is spent; says so of these faces
  void RemoveFeatures(const Features& features);
  bool IsTooMuch(const ZavfynDftrRecognizedFeature& feature) const;  // says so of its faces
  void RemoveFeatures(const Features& features, bool areAlone);
  std::vector<ZavListPtrZavPersistentFace> GetRibbons(const Features& features) const;
  bool CloseOver(const ZavListPtrZavFace& faces, bool quick = false);
  void RemoveBesideRibbons(const Features& features, bool quick);
  void RemoveInTurn(const Features& features);
  void RemoveQuickly(const Features& features);
  void RemoveKindByKind(const Features& features);
  void RemoveWithPatience(const Features& features);
  void RemoveWithMouths(const ZavfynDftrRecognizedFeature& feature);
  bool NeedsSplit() const;
  void RemoveFeaturesInSplitBody(const Features& features);
  void RemoveSingleFaces();
  ZavListPtrZavManifold GetDraftManifolds(const ZavfynDftrRecognizedFeature& draft,
                                          const ZavfynDftrWorkBody& body) const;
  ZavListPtrZavCellManifold GetSupportsOfStuckRibbons() const;
  bool BeginInSides(const Features& drafts) const;
  void RemoveDrafts(const Features& drafts);
  ZavfynDftrWorkBody& MergeWithSides(ZavfynDftrWorkBody& body, const Features& drafts) const;
  void StraightenWithoutRounds(const Features& drafts);
  ZavfynDftrWorkBody* Straighten(ZavfynDftrWorkBody& body, const ZavfynDftrRecognizedFeature& draft) const;
  std::vector<Features> GetSidesOfWalls(const Features& drafts) const;
  void StraightenWall(const Features& sides);
  void StraightenDraft(const ZavfynDftrRecognizedFeature& draft);
  void MergeSplitEdges(const ZavfynDftrWorkBody& input);
  void CreateDebugBodies() const;
  bool Remove(const ZavListPtrZavFace& faces, bool isAlone);
  bool RemoveAtOnce(const ZavListPtrZavFace& faces, bool isAlone);
  bool Take(ZavfynDftrWorkBody* next);

  ZavfynDftrWorkBody* _Current;
};
