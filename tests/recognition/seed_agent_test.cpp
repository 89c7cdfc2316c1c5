#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDRepCreator.h"
#include "ZavDRepSeedCreator.h"
#include "ZavDeclarativeManifoldAgentFactories.h"
#include "ZavError.h"
#include "ZavLiveBody.h"

namespace {

class Creator : public ZavDRepCreator {
 public:
  explicit Creator(int type) : _Type(type) {}
  int GetType() const override { return _Type; }
  HRESULT CreateDRep() override { return ++runs, S_OK; }
  int runs = 0;

 private:
  int _Type;
};

}  // namespace

// Nothing finds seeds yet. Whoever asks for them is told so, and the body keeps what it had.
TEST(SeedAgent, NeverPretendsToHaveDescribedABody) {
  Scene scene;
  ZavBody* block = scene.Block(10, 10, 10);
  ASSERT_EQ(ZavCellManifoldsManager(block, {}).CreateImageManifolds(), S_OK);
  const auto run = [&](std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
    ZavCellManifoldsManager manager(block, {});
    manager.AddAgent(std::move(agent));
    return manager.CreateImageManifolds();
  };
  ZavListPtrZavCellManifold before, after;
  block->GetLiveBody()->GetCellManifolds(2, before);

  Creator sheet(ZavDRepCreator::WallAndBend), other(7);
  ZavDRepSoil soil(FaceAt(block, {5, 5, 0})), emptySoil;
  EXPECT_THROW(run(ZavCreateDRepSeedAgent(&sheet, &soil)), ZavInternalError);
  EXPECT_THROW(run(ZavCreateDRepSeedAgent(&sheet, &emptySoil)), ZavInternalError);
  EXPECT_THROW(run(ZavCreateDRepSeedAgent(&other, &soil)), ZavInternalError);  // nobody makes its seeds
  EXPECT_EQ(run(ZavCreateDRepSeedAgent(nullptr, nullptr)), E_FAIL);
  EXPECT_EQ(run(ZavCreateDRepSeedAgent(&sheet, &soil)->Clone()), E_FAIL);  // a copy has no creator
  EXPECT_THROW(run(ZavCreateWallAndBendRecognizer()), ZavInternalError);
  EXPECT_EQ(sheet.runs + other.runs, 0);

  ASSERT_NE(block->GetLiveBody(), nullptr);
  block->GetLiveBody()->GetCellManifolds(2, after);
  EXPECT_EQ(before, after);
}
