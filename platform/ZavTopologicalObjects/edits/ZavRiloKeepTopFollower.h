/*
 * Holds shared stamp data and its own list of persistent faces for a contextual follower; both are
 * set by the constructor and only read afterwards.
 */
#pragma once
#include <memory>

#include "ZavRiloContextualFeatureFollower.h"

class ZavfynAdvancedStampData;

// Keeps the top of a stamp in place while its support moves.
class ZavRiloKeepTopFollower : public ZavRiloContextualFeatureFollower {
 public:
  ZavRiloKeepTopFollower(std::shared_ptr<ZavfynAdvancedStampData> data, ZavPersistentBody* withFeature,
                         ZavPersistentCellInfra* infra, const ZavListPtrZavPersistentFace& faces)
      : ZavRiloContextualFeatureFollower(withFeature, infra), _Data(std::move(data)), _Faces(faces) {}

  ZavRiloKeepTopFollower* GetAsKeepTopFollower() override { return this; }
  // The raw pointer stays valid only as long as this follower or another holder keeps the shared
  // data.
  ZavfynAdvancedStampData* GetAdvancedStampData() const { return _Data.get(); }
  const ZavListPtrZavPersistentFace& GetPersistentFaces() const { return _Faces; }

 private:
  std::shared_ptr<ZavfynAdvancedStampData> _Data;
  ZavListPtrZavPersistentFace _Faces;
};
