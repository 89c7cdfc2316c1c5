#pragma once
#include "ZavDomain.h"
#include "ZavHoxDiagnosis.h"
#include "ZavfynDftrElement.h"

// An inner skin of the input, which a run leaves as it is. Those of small voids are put aside meanwhile.
class ZavfynDftrSecondaryDomain : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::SecondaryDom;

  ZavfynDftrSecondaryDomain(ZavfynDefeatureContext& context, ZavDomain* shell, bool isBubble);
  ZavDomain* GetShell() const { return _Shell; }
  bool IsBubble() const { return _IsBubble; }
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;

  // Null when there is none.
  static SharedPtr<ZavHoxDiagnosis> CreateUntouchedDomainsDiagnosis(const ZavfynDefeatureContext& context);

 private:
  ZavDomain* _Shell;
  bool _IsBubble;
};
