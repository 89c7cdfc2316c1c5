#pragma once
#include "ZavfynDefeatureContext.h"

// Base of everything in the chains of a defeature context, which own it. Derived classes name their chain: InChain.
class ZavfynDftrElement : public ZavfynAlgoElt {
 public:
  ZavfynDftrElement(ZavfynDefeatureContext& context, ZavfynDefeatureContext::Chain chain)
      : ZavfynAlgoElt(&context, context.GetAdmin(chain)), _Context(context) {}
  ZavfynDefeatureContext& GetDefeatureContext() const { return _Context; }

 private:
  ZavfynDefeatureContext& _Context;
};
