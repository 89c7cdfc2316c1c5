#include <gtest/gtest.h>

#include "HoxTkCompatCtx.h"
#include "ZavReturnManager.h"

TEST(Errors, KeepClassKeyAndNumberOnTheirWayThroughGuards) {
  HoxTkCompatCtx inner, outer;
  EXPECT_FALSE(inner.Run([] { throw ZavHoxInputError("TopOpInDirectEditEraseOpe_ERR_8805"); }));
  EXPECT_FALSE(outer.Run([&] { inner.Rethrow(); }));
  EXPECT_TRUE(outer.GetError()->IsAKindOf("ZavHoxInputError"));
  EXPECT_EQ(outer.GetError()->GetKey(), "TopOpInDirectEditEraseOpe_ERR_8805");
  EXPECT_EQ(outer.GetError()->GetNumber(), 8805);
  EXPECT_NO_THROW(inner.Rethrow());  // handed on already
  EXPECT_THROW(outer.Run([] { throw 7; }), int);
}

TEST(Errors, TellWhereTheyWereRaised) {
  const auto error = ZavfynCreateInternalOperatorError("/some/where/ZavThing.cpp", 12, "RiloThing");
  EXPECT_STREQ(error->what(), "InternalOperator RiloThing (ZavThing:12)");
  EXPECT_FALSE(error->IsInterruption());
  EXPECT_TRUE(ZavfynCreateInterruptError()->IsInterruption());
}

TEST(Errors, LoopGoesOnAndRaisesItsFirstErrorAtTheEnd) {
  ZavReturnManager manager;
  int done = 0;
  for (int i = 1; i <= 4; ++i)
    manager.Run([&] {
      if (i % 2 == 0) throw ZavError("Item", "ZavTopologicalOperators", i);
      ++done;
    });
  EXPECT_EQ(done, 2);
  try {
    manager.Return();
    FAIL() << "no error raised";
  } catch (const ZavError& error) {
    EXPECT_EQ(error.GetNumber(), 2);
  }
}
