/*
 * Finds drafted walls on one work body, with the kind fixed to Draft for the base class; its
 * private helpers each look at a single draft.
 */
#pragma once
#include <vector>

#include "ZavfynDftrFeatureRecognizer.h"

// Walls that lean for a mould. They are not taken off but put upright.
class ZavfynDftrDraftRecognizer : public ZavfynDftrFeatureRecognizer {
 public:
  explicit ZavfynDftrDraftRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrFeatureRecognizer(body, ZavfynDftrFeatureKind::Draft) {}
  void Recognize() override;

 protected:
  // The base refuses each pair, so only this override can admit two drafts.
  bool MayPair(ZavDeclarativeManifold& a, ZavDeclarativeManifold& b, ZavFacePairing pairing) const override;

 private:
  ZavMathDirection GetPull(const ZavDraftManifold& draft) const;
  std::vector<const ZavDraftManifold*> GetOtherSides(const ZavDraftManifold& draft) const;
  bool IsRejected(const ZavDraftManifold& draft) const;
  bool IsHeldByFillet(const ZavDraftManifold& draft) const;
};
