#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavDynDraftDomain.h"

// Leans faces of a solid, all domains in one step. Each face is hinged on the neutral face or edge that it touches, or
// else on the plane that all neutral faces lie in. Where a neutral face is not flat, the common edge counts, which must
// be straight or round.
//
// Walls that run on smoothly from the faces lean along where these could not lean alone.
class ZavIPJexDynAdvancedDraft : public ZavBodyOperator {
 public:
  ZavIPJexDynAdvancedDraft(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void Append(const ZavDynDraftDomain& domain) { _Domains.push_back(domain); }
  void SetInitialFacePropagation(bool propagate) { _Propagates = propagate; }  // off: other walls stay. Default: on
  // Chamfers that the body's features know keep their widths beside the faces; refused where they cannot, and where
  // more than the faces would lean. Default: off.
  void SetBevelsFollow(bool follow) { _BevelsFollow = follow; }

 protected:
  ZavBody* Compute() override;  // refused: faces without hinge

 private:
  ZavBody* _Body;
  std::vector<ZavDynDraftDomain> _Domains;
  bool _Propagates = true, _BevelsFollow = false;
};

inline std::unique_ptr<ZavIPJexDynAdvancedDraft> ZavPJexCreateDynAdvancedDraft(ZavGeoFactory* factory,
                                                                               const ZavTopData* data, ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedDraft>(factory, data, body);
}
