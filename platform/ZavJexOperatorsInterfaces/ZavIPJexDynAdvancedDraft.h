#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavDynDraftDomain.h"

// Leans faces of a solid, all domains in one step. Each face is hinged on the neutral face or edge that it touches, or
// else on the plane that all neutral faces lie in.
class ZavIPJexDynAdvancedDraft : public ZavBodyOperator {
 public:
  ZavIPJexDynAdvancedDraft(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void Append(const ZavDynDraftDomain& domain) { _Domains.push_back(domain); }

 protected:
  ZavBody* Compute() override;  // refused: faces without hinge, and neutral faces that are not flat

 private:
  ZavBody* _Body;
  std::vector<ZavDynDraftDomain> _Domains;
};

inline std::unique_ptr<ZavIPJexDynAdvancedDraft> ZavPJexCreateDynAdvancedDraft(ZavGeoFactory* factory,
                                                                               const ZavTopData* data, ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedDraft>(factory, data, body);
}
