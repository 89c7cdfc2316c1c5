#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavDynDraftDomain.h"

// Leans faces of a solid, all domains in one step. Each face is hinged on the neutral face or edge that it touches, or
// else on the plane that all neutral faces lie in. Where a neutral face is not flat, the common edge counts, which must
// be straight or round.
class ZavIPJexDynAdvancedDraft : public ZavBodyOperator {
 public:
  ZavIPJexDynAdvancedDraft(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void Append(const ZavDynDraftDomain& domain) { _Domains.push_back(domain); }

 protected:
  ZavBody* Compute() override;  // refused: faces without hinge

 private:
  ZavBody* _Body;
  std::vector<ZavDynDraftDomain> _Domains;
};

inline std::unique_ptr<ZavIPJexDynAdvancedDraft> ZavPJexCreateDynAdvancedDraft(ZavGeoFactory* factory,
                                                                               const ZavTopData* data, ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedDraft>(factory, data, body);
}
