#pragma once
#include "ZavPersistentCell.h"

class ZavfynDefeatureContext;

// Prepares the input of a run: its features are recognised, as those of the kind of part that it is.
class ZavfynDftrDRepUtil {
 public:
  // Shares all cells with the input. Throws when the features cannot be recognised.
  static ZavPersistentBody* CreateDRep(ZavfynDefeatureContext& context, ZavPersistentBody* input);

 private:
  static int ChooseIndustry(ZavfynDefeatureContext& context, const ZavBody& live);
};
