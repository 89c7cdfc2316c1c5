#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Puts holes, pockets and bosses back that were taken off a body, on what an edit made of it since then.
class ZavTopRestoreFaces : public ZavBodyOperator {
 public:
  // A face beside the forms, and what stands in its place on the edited body.
  struct Support {
    ZavFace *before, *now;
  };
  // Forms that stand on a support that has moved get longer or shorter. With `alongWithSupport`, those that stand on
  // one support only keep their shape and move along with it.
  ZavTopRestoreFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* edited, ZavBody* before,
                     const ZavListPtrZavFace& faces, const std::vector<Support>& supports, bool alongWithSupport)
      : ZavBodyOperator(factory, data),
        _Edited(edited),
        _Before(before),
        _Faces(faces),
        _Supports(supports),
        _AlongWithSupport(alongWithSupport) {}

  // After the run: from the faces that were taken off to those that stand for them now.
  const ZavHoxJournalList& GetRestoredFaces() const { return _Restored; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Edited, *_Before;
  ZavListPtrZavFace _Faces;
  std::vector<Support> _Supports;
  bool _AlongWithSupport;
  ZavHoxJournalList _Restored;
};

inline std::unique_ptr<ZavTopRestoreFaces> ZavCreateTopRestoreFaces(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* edited, ZavBody* before, const ZavListPtrZavFace& faces,
    const std::vector<ZavTopRestoreFaces::Support>& supports, bool alongWithSupport) {
  return ZavCreateBodyOperator<ZavTopRestoreFaces>(factory, data, edited, before, faces, supports, alongWithSupport);
}
