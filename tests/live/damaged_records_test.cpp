// Records of every operator that can run again: whole ones do, damaged ones are refused by all loaders alike.

#include <gtest/gtest.h>

#include <cstring>

#include "IsSolid.h"
#include "RecordedOperators.h"
#include "ZavDeclOpFactory.h"
#include "ZavError.h"

using namespace recorded;

namespace {

class Records : public testing::TestWithParam<Kind> {
 protected:
  // What was loaded lives as long as this object.
  Operator Load(const std::string& bytes) {
    ZavMathStream stream(bytes);
    stream.SetReplay(keeper.get());
    return GetParam().load(stream);
  }
  bool IsRefused(const std::string& bytes) {
    try {
      return Load(bytes) == nullptr;
    } catch (const ZavError&) {
      return true;
    }
  }
  SharedPtr<ZavDeclOpFactory> keeper = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
  Maker maker;
};

}  // namespace

TEST_P(Records, RunAgainWhenWholeAndAreRefusedWhenDamaged) {
  const Operator op = GetParam().make(maker);
  ZavMathStream record;
  op->WriteInput(record);
  const std::string whole = record.GetBytes();

  ASSERT_EQ(op->Run(), 0);
  const Operator again = Load(whole);
  ASSERT_TRUE(again);
  ASSERT_EQ(again->Run(), 0);
  ASSERT_EQ(again->GetResult() != nullptr, op->GetResult() != nullptr);
  if (op->GetResult()) {
    EXPECT_TRUE(IsSolid(again->GetResult(), Volume(op->GetResult()), FaceCount(op->GetResult()), 1e-6));
  }

  ZavListPtrZavBody before, after;
  maker.scene.factory.GetBodies(before);
  size_t accepted = 0;
  for (size_t length = 0; length < whole.size(); length += length < 200 || whole.size() - length < 1500 ? 1 : 97)
    accepted += !IsRefused(whole.substr(0, length));
  EXPECT_EQ(accepted, 0u) << "cut records";

  for (size_t at = 0; at < whole.size(); at += 499) {
    std::string changed = whole;
    changed[at] ^= 4;
    EXPECT_TRUE(IsRefused(changed)) << "changed at " << at;
  }

  // Older records have no checksum: what they say is looked at field by field.
  ZavMathStream nothing;
  const std::string old = "PLXR\1" + whole.substr(nothing.GetBytes().size());
  ASSERT_FALSE(IsRefused(old));
  // A field is its kind, the length of its name, the name, and a value of eight bytes; that of a list is its length.
  const auto with = [&](char kind, const std::string& name, std::int64_t value, size_t skip = 0, size_t from = 0) {
    std::string changed = old;
    const size_t at = changed.find(std::string{kind, static_cast<char>(name.size())} + name, from);
    EXPECT_NE(at, std::string::npos) << name;
    if (at != std::string::npos) std::memcpy(&changed[at + 2 + name.size() + skip], &value, sizeof value);
    return changed;
  };
  for (size_t at = 0; (at = old.find("\x08iVersion", at)) != std::string::npos; ++at)
    EXPECT_TRUE(IsRefused(with(old[at - 1], "iVersion", 99, 0, at - 1))) << "newer version at " << at;
  EXPECT_TRUE(IsRefused(with('t', "Model", 1'000'000'000'000)));
  EXPECT_TRUE(IsRefused(with('t', "Model", -1)));
  EXPECT_TRUE(IsRefused(with('I', "Objects", 1'000'000'000)));
  EXPECT_TRUE(IsRefused(with('I', "Objects", 999'999, 8))) << "the tag of the body";

  maker.scene.factory.GetBodies(after);
  EXPECT_EQ(after, before) << "a refused record touches nothing";
}

INSTANTIATE_TEST_SUITE_P(OfEveryOperator, Records, testing::ValuesIn(kinds), [](const auto& each) {
  std::string name = each.param.name;
  std::replace(name.begin(), name.end(), ' ', '_');
  return name;
});
