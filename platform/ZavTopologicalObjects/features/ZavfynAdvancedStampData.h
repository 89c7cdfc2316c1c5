#pragma once
#include <vector>

#include "ZavManifold.h"

// One end of a stamp, a wall with draft whose rim is rounded: the rounding, the wall, and the faces that the rounding
// runs out into.
class ZavfynAdvancedStampData {
 public:
  // An edge between rounding and support, with the faces of the stamp along it.
  struct Rim {
    ZavEdge* edge;
    ZavListPtrZavFace faces;
  };
  ZavfynAdvancedStampData(ZavLiveBody* live, ZavBoneFillet* fillet, ZavDraftManifold* draft,
                          const ZavListPtrZavFace& topFaces, std::vector<Rim> rims)
      : _Live(live), _Fillet(fillet), _Draft(draft), _TopFaces(topFaces), _Rims(std::move(rims)) {}

  ZavLiveBody* GetLiveBody() const { return _Live; }
  ZavBoneFillet* GetFillet() const { return _Fillet; }
  ZavDraftManifold* GetDraft() const { return _Draft; }
  const ZavListPtrZavFace& GetTopFaces() const { return _TopFaces; }
  const std::vector<Rim>& GetRims() const { return _Rims; }  // a later edit must keep these edges

 private:
  ZavLiveBody* _Live;
  ZavBoneFillet* _Fillet;
  ZavDraftManifold* _Draft;
  ZavListPtrZavFace _TopFaces;
  std::vector<Rim> _Rims;
};
