#pragma once
#include "ZavBodyOperator.h"

// Leaves faces out of skins without closing the gap. The faces of a volume are refused; null when nothing is left.
class ZavRemoveFacesInShell : public ZavBodyOperator {
 public:
  ZavRemoveFacesInShell(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces)
      : ZavBodyOperator(factory, data), _Body(body), _Faces(faces) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Faces;
};

inline std::unique_ptr<ZavRemoveFacesInShell> ZavCreateRemoveFacesInShell(ZavGeoFactory* factory,
                                                                          const ZavTopData* data, ZavBody* body,
                                                                          const ZavListPtrZavFace& faces) {
  return ZavCreateBodyOperator<ZavRemoveFacesInShell>(factory, data, body, faces);
}
