#pragma once
#include "ZavPersistentCell.h"

class ZavfynDefeatureContext;

// Cuts a very large body in pieces and puts them together again. Each answers null, or nothing, when it cannot be done;
// the inputs stay.
class ZavfynDftrUtil {
 public:
  using Bodies = ZavListPtrZavPersistentBody;
  enum class Box { AlongAxes = 1, Oriented = 2 };

  // Two planes through the middle of a body, square to the two longest sides of its box.
  static Bodies CreateSplittingBodies(ZavfynDefeatureContext& context, const ZavPersistentBody& body, Box box);
  // Up to four pieces for two tools. What a tool does not cut right through stays whole.
  static Bodies SplitByTools(ZavfynDefeatureContext& context, ZavPersistentBody* body, const Bodies& tools);
  static ZavPersistentBody* MergeBodies(ZavfynDefeatureContext& context, const Bodies& bodies);
  static void RemoveBodies(ZavfynDefeatureContext& context, const Bodies& bodies);
};
