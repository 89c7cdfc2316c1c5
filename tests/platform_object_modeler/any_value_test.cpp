/*
 * Checks how a dynamic value is read from JSON, written back, converted between number types and
 * used as a map. The text tests share one helper that parses and prints, so one comparison of
 * strings covers both directions. The others build values directly and look at return codes as
 * well as outputs, since a refusal must leave the output as it was.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "ZavVugJson.h"
#include "ZavVugTextStream.h"

namespace {

// Gives the text as written back, or the bare word refused. No accepted text can be mistaken for
// it, because a JSON string comes back with its quotes.
std::string Rewritten(const std::string& text) {
  ZavVugAny value;
  if (FAILED(ZavVugJson().ParseString(text.c_str(), value))) return "refused";
  return (ZavVugTextStream() << value).ToUTF8String();
}

}  // namespace

TEST(AnyValue, JsonReadsBackAsWritten) {
  const std::string exact[] = {"{\"b\":1,\"a\":[true,false,null,\"\"],\"c\":{}}",
                               "2147483648",
                               "-9223372036854775808",
                               "3.0",
                               "100000.0",
                               "0.1",
                               "1e-300",
                               "-1.7976931348623157e+308",
                               "\"ä\\\"\\\\\\n\"",
                               "[]"};
  for (const std::string& text : exact) EXPECT_EQ(Rewritten(text), text);
  // The second value of a repeated key wins, and blanks are not kept.
  EXPECT_EQ(Rewritten(" { \"a\" : 1 , \"a\" : 2 } "), "{\"a\":2}");
  EXPECT_EQ(Rewritten("18446744073709551616"), "1.8446744073709552e+19") << "beyond 64 bits";
}

TEST(AnyValue, BrokenAndHostileTextIsRefused) {
  const std::string broken[] = {"",
                                "{",
                                "{\"a\":}",
                                "[1,]",
                                "{} x",
                                "\"\xff\"",
                                "nul",
                                "1e999",
                                std::string(1000000, '['),
                                std::string(501, '[') + std::string(501, ']')};
  for (const std::string& text : broken) EXPECT_EQ(Rewritten(text), "refused") << text.substr(0, 20);
  // Exactly 500 nested arrays are still accepted; the 501 above are one too many.
  EXPECT_NE(Rewritten(std::string(500, '[') + std::string(500, ']')), "refused");
  ZavVugAny kept(7);
  EXPECT_EQ(ZavVugJson().ParseString("[1,", kept), E_FAIL);
  EXPECT_EQ(kept, ZavVugAny(7));
}

TEST(AnyValue, NumbersConvertOnlyWhereNothingIsLost) {
  std::int32_t narrow = 5;
  std::int64_t wide = 5;
  double real = 5;
  EXPECT_EQ(ZavVugAny(std::int64_t{1} << 40).TryGetInt(narrow), E_FAIL);
  EXPECT_EQ(ZavVugAny(2.0).TryGetInt64(wide), E_FAIL);
  EXPECT_EQ(ZavVugAny(true).TryGetInt(narrow), E_FAIL);
  EXPECT_EQ(ZavVugAny("2").TryGetDouble(real), E_FAIL);
  EXPECT_TRUE(narrow == 5 && wide == 5 && real == 5) << "a refusal leaves the output alone";
  EXPECT_EQ(ZavVugAny(3).TryGetDouble(real), S_OK);
  EXPECT_EQ(real, 3);
  // 3.0 has an exact integer and becomes one in place; 3.5, 1e300 and NAN have none.
  ZavVugAny whole(3.0), broken(3.5), huge(1e300), none(NAN);
  EXPECT_EQ(whole.CoerceToInt64(), S_OK);
  EXPECT_EQ(whole, ZavVugAny(std::int64_t{3}));
  for (ZavVugAny* value : {&broken, &huge, &none}) EXPECT_EQ(value->CoerceToInt64(), E_FAIL);
}

TEST(AnyValue, LongMapsKeepOrderAndReplaceByKey) {
  ZavVugAny map = ZavVugAny::BuildDefaultValue(ZavVugKind::Map);
  // The second round replaces all 40 entries, so key 17 ends as 17 + 1 = 18, while 40, the key put
  // first, stays in front.
  for (int round = 0; round < 2; ++round)
    for (int i = 40; i > 0; --i) map.MapSetValue(ZavVugKeyString::put(std::to_string(i)), ZavVugAny(i + round));
  EXPECT_EQ(map.Size(), 40);
  EXPECT_EQ(map.GetKeys().front(), "40");
  EXPECT_EQ(*map.MapGetValue(ZavVugKeyString::put("17")), ZavVugAny(18));
  EXPECT_EQ(map.MapGetValue(ZavVugKeyString::put("41")), nullptr);
}
