/*
 * Checks how values are written to JSON text and read back by the parser. Tests of reading back
 * build a document, turn it into text and parse that text, so writer and reader are tested against
 * each other; literal texts pin the format itself and supply malformed input. Geometry is compared
 * through its written form, which avoids comparing the types member by member.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "ZavJexBinary.h"
#include "ZavJexJsonParser.h"
#include "ZavMathAxis.h"
#include "ZavMathLine.h"
#include "ZavMathPlane.h"
#include "ZavMathPoint.h"
#include "ZavMathPoint2D.h"
#include "ZavMathTransformation.h"
#include "ZavMathVector.h"
#include "ZavSoftwareConfiguration.h"

using testing::ElementsAre;

namespace {

// Uses EXPECT because ASSERT can't be used in a function that returns a value. After a failed
// parse the caller still gets the parser, and the text is printed with the failure.
ZavJexJsonParser Parsed(const std::string& text) {
  ZavJexJsonParser parser;
  EXPECT_EQ(parser.Parse(text), S_OK) << text;
  return parser;
}
// Takes the detour through text, so what is read afterwards has passed through both the writer and
// the parser.
ZavJexJsonParser Parsed(const ZavJexJsonObject& document) {
  return Parsed(document.ToString());
}

// The list of doubles that a geometric value is written as.
template <class Value>
std::string Written(const Value& value) {
  // One member called "v" is enough to show the format, so expected texts have the form {"v":...}.
  ZavJexJsonObject document;
  document.Add("v", value);
  return document.ToString();
}

}  // namespace

// Pins the layout: two blanks for each level, no blank after a colon, one list element per line,
// while empty objects and lists stay on one line.
TEST(JsonDocument, PrintsIndentedForPeople) {
  ZavJexJsonObject document;
  EXPECT_EQ(document.PrettyStringify(), "{}");
  document.Add("a", 1);
  document.Add("b", std::vector<int>{3, 4});
  EXPECT_EQ(document.PrettyStringify(), "{\n  \"a\":1,\n  \"b\":[\n    3,\n    4\n  ]\n}");
  document = ZavJexJsonObject();
  document.Add("none", std::vector<int>());
  document.Add("quote", "\"");
  EXPECT_EQ(document.PrettyStringify(), "{\n  \"none\":[],\n  \"quote\":\"\"\"\n}") << "texts are not escaped";
}

TEST(JsonDocument, PlainMembersReadBackWithTheirKind) {
  ZavJexJsonObject nested, document;
  nested.Add("deep", "ä\"\n");
  document.Add("flag", static_cast<unsigned char>(1));
  // 2 to the power of 40 doesn't fit into 32 bits, so a reader that narrows on the way would lose
  // it. The small one next to it checks that a number short enough for an int still reads as 64
  // bits.
  document.Add("int64", std::int64_t{1} << 40);
  document.Add("small64", std::int64_t{2});
  document.Add("double", 3.0);
  document.Add("object", nested);
  document.Add("flags", std::vector<unsigned char>{1, 0});
  document.Add("objects", std::vector<ZavJexJsonObject>{nested, nested});
  document.Add("texts", std::vector<std::string>{"x", ""});
  document.AddNullValue("null");
  // Removing is answered with E_NOTIMPL and must leave the member in place: the flag is still read
  // below. A null key is refused and adds nothing that would disturb the parse.
  EXPECT_EQ(document.Remove("flag"), E_NOTIMPL);
  EXPECT_EQ(document.Add(nullptr, 1), E_FAIL);

  const ZavJexJsonParser parser = Parsed(document);
  unsigned char flag = 0;
  std::int64_t wide = 0, small = 0;
  double real = 0;
  std::string text;
  ZavJexJsonParser object;
  // Starts with one element to show that reading appends instead of replacing: 7 stays in front of
  // 1 and 0.
  std::vector<unsigned char> flags{7};
  std::vector<ZavJexJsonParser> objects;
  std::vector<std::string> texts;
  EXPECT_EQ(parser.ReadBoolean("flag", flag), S_OK);
  EXPECT_EQ(parser.ReadInt64("int64", wide), S_OK);
  EXPECT_EQ(parser.ReadInt64("small64", small), S_OK);
  EXPECT_EQ(parser.ReadDouble("double", real), S_OK);
  EXPECT_EQ(parser.ReadObject("object", object), S_OK);
  EXPECT_EQ(object.ReadString("deep", text), S_OK);
  EXPECT_EQ(parser.ReadBooleans("flags", flags), S_OK);
  EXPECT_EQ(parser.ReadObjects("objects", objects), S_OK);
  EXPECT_EQ(parser.ReadStrings("texts", texts), S_OK);
  EXPECT_TRUE(flag == 1 && wide == std::int64_t{1} << 40 && small == 2 && real == 3.0 && text == "ä\"\n");
  EXPECT_THAT(flags, ElementsAre(7, 1, 0)) << "lists are appended to";
  EXPECT_EQ(objects.size(), 2u);
  EXPECT_THAT(texts, ElementsAre("x", ""));
  EXPECT_TRUE(parser.IsNullValue("null") && !parser.IsNullValue("flag") && !parser.Exist(nullptr));

  // Filling a new document from the parser must give the same text, so the order of members and
  // the kind of each number have to survive, for instance 3.0 not turning into 3.
  ZavJexJsonObject copy;
  EXPECT_EQ(parser.Fill(copy), S_OK);
  EXPECT_EQ(copy.ToString(), document.ToString());
}

TEST(JsonDocument, GeometryReadsBackEqual) {
  const ZavMathPoint origin(1, 2, 3);
  const ZavMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  ZavJexJsonObject document;
  document.Add("plane", ZavMathPlane(origin, y, z));
  document.Add("axis", ZavMathAxis(origin, z, x, y));
  document.Add("line", ZavMathLine(origin, z));
  document.Add("move", ZavMathTransformation(ZavMathVector(4, 5, 6)));
  document.Add("points", std::vector<ZavMathPoint>{origin, {4, 5, 6}, {7, 8, 9}});
  document.Add("flat", std::vector<ZavMathPoint2D>{{1, 2}});

  const ZavJexJsonParser parser = Parsed(document);
  ZavMathPlane plane;
  ZavMathAxis axis;
  ZavMathLine line;
  ZavMathTransformation move;
  std::vector<ZavMathPoint> points;
  std::vector<ZavMathPoint2D> flat;
  EXPECT_EQ(parser.ReadPlane("plane", plane), S_OK);
  EXPECT_EQ(parser.ReadAxis("axis", axis), S_OK);
  EXPECT_EQ(parser.ReadLine("line", line), S_OK);
  EXPECT_EQ(parser.ReadTransfo("move", move), S_OK);
  EXPECT_EQ(parser.ReadPoints("points", points), S_OK);
  EXPECT_EQ(parser.Read2DPoints("flat", flat), S_OK);
  // The values read are written once more under the same keys and in the same order, because the
  // comparison is between whole texts.
  ZavJexJsonObject again;
  again.Add("plane", plane);
  again.Add("axis", axis);
  again.Add("line", line);
  again.Add("move", move);
  again.Add("points", points);
  again.Add("flat", flat);
  EXPECT_EQ(again.ToString(), document.ToString());
  // A plane is stored as two directions and an origin. It was built from y and z, which therefore
  // appear as first and second direction.
  EXPECT_EQ(Written(plane),
            "{\"v\":{\"FirstDir\":[0.0,1.0,0.0],\"SecondDir\":[0.0,0.0,1.0],\"Origin\":[1.0,2.0,3.0]}}");
  EXPECT_EQ(Written(flat), "{\"v\":{\"Number of 2D Points\":1,\"Point0\":[1.0,2.0]}}");
}

TEST(JsonDocument, WrongShapesFailAndLeaveSingleValuesAlone) {
  // Every member is well-formed JSON, so parsing succeeds and it is the typed reads that have to
  // refuse the wrong shapes.
  const ZavJexJsonParser parser = Parsed(
      R"({"four":[1.0,2.0,3.0,4.0],"text":"true","whole":3.0,"mixed":[1,2,"x",4],
          "gap":{"Number of Points":3,"Point0":[0,0,0],"Point1":[1,1,1]},"huge":{"Number of Points":4000000000000}})");
  // Holds values that don't occur in the text, so a partial write by the failed read would show.
  ZavMathPoint point(7, 8, 9);
  EXPECT_EQ(parser.ReadPoint("four", point), E_FAIL);
  EXPECT_EQ(Written(point), "{\"v\":[7.0,8.0,9.0]}");
  unsigned char flag = 5;
  EXPECT_EQ(parser.ReadBoolean("text", flag), E_FAIL);
  EXPECT_EQ(flag, 5);
  // A number written with a decimal point is accepted as an integer when it is whole, as 3.0 is.
  std::int64_t whole = 0;
  EXPECT_EQ(parser.ReadInt64("whole", whole), S_OK);
  EXPECT_EQ(whole, 3);
  // Unlike single values, lists keep what was read before the failure: 1 and 2 are in, and reading
  // stops at "x", so 4 never arrives.
  std::vector<int> values;
  EXPECT_EQ(parser.ReadIntegers("mixed", values), E_FAIL);
  EXPECT_THAT(values, ElementsAre(1, 2));
  std::vector<ZavMathPoint> points;
  // Three points are announced but only two exist. Both are kept, and the missing third makes the
  // read fail.
  EXPECT_EQ(parser.ReadPoints("gap", points), E_FAIL);
  EXPECT_EQ(points.size(), 2u);
  // The announced count is far larger than the data, so it has to end in a plain failure rather
  // than in an attempt to make room for that many points.
  EXPECT_EQ(parser.ReadPoints("huge", points), E_FAIL);
  EXPECT_EQ(parser.ReadPoints("absent", points), E_FAIL);
}

TEST(JsonDocument, BytesAreStoredAsBase64) {
  // The lengths 1, 2 and 3 cover two, one and no padding signs. For example "M" is 01001101, split
  // into 010011 and 010000, which are T and Q, followed by "==". The bytes above 127 would go
  // wrong if they were sign-extended, and they also reach the "/" of the alphabet.
  const std::pair<std::string, std::string> cases[] = {{"\x4D", R"({"Length":1,"ValueB64":"TQ=="})"},
                                                       {"Ma", R"({"Length":2,"ValueB64":"TWE="})"},
                                                       {"Man", R"({"Length":3,"ValueB64":"TWFu"})"},
                                                       {"\xff\xfe\xfd", R"({"Length":3,"ValueB64":"//79"})"},
                                                       {"", R"({"Length":0,"ValueB64":null})"}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(Written(ZavJexBinary(bytes.data(), bytes.size())), "{\"v\":" + text + "}");
    ZavJexBinary read;
    EXPECT_EQ(Parsed("{\"v\":" + text + "}").ReadBinary("v", read), S_OK);
    EXPECT_EQ(std::string(read.Data(), read.Size()), bytes);
  }
  // Length has to be present and agree with the decoded bytes: too small, too large, negative and
  // enormous ones are refused, and so is a blank inside the encoded text.
  for (const char* text :
       {R"({"Length":0,"ValueB64":"TQ=="})", R"({"Length":2,"ValueB64":"TQ=="})", R"({"Length":-1,"ValueB64":"TQ=="})",
        R"({"Length":1,"ValueB64":""})", R"({"Length":3,"ValueB64":"TW Fu"})",
        R"({"Length":9000000000000000000,"ValueB64":"TQ=="})", R"({"ValueB64":"TQ=="})"}) {
    ZavJexBinary read;
    EXPECT_EQ(Parsed(std::string("{\"v\":") + text + "}").ReadBinary("v", read), E_FAIL) << text;
  }
}

TEST(JsonDocument, ConfigurationKeepsItsModifications) {
  ZavSoftwareConfiguration modified;
  modified.SetHoxLevel("RemoveFeature", 7);
  ZavJexJsonObject document;
  document.Add("current", ZavSoftwareConfiguration());
  document.Add("modified", modified);
  const ZavJexJsonParser parser = Parsed(document);
  // Used for all three reads: the second replaces what the first put there, and the last one must
  // not touch it.
  SharedPtr<ZavSoftwareConfiguration> read;
  ASSERT_EQ(parser.ReadConfig("modified", read), S_OK);
  EXPECT_EQ(read->GetHoxLevel("RemoveFeature"), 7);
  ASSERT_EQ(parser.ReadConfig("current", read), S_OK);
  EXPECT_EQ(read->GetModificationNb(), 0);
  // Valid JSON and valid Base64, but the three bytes are not a stored configuration.
  const auto forged = Parsed(R"({"c":{"NbModifs":1,"Binary":{"Length":3,"ValueB64":"TWFu"}}})");
  EXPECT_EQ(forged.ReadConfig("c", read), E_FAIL);
  EXPECT_TRUE(read) << "a refusal leaves what was held";
}

TEST(JsonDocument, TextOfAnyLanguageIsWhole) {
  ZavJexJsonObject document;
  document.Add("größe", "面");
  const std::string text = "{\"größe\":\"面\"}";
  EXPECT_EQ(document.ToString(), text);
  std::uint64_t size = 0;
  // The caller owns the buffer and frees it as an array. It must end with a zero that size doesn't
  // count, since the string below is built from the pointer alone.
  const std::unique_ptr<char[]> buffer(document.ToBuffer(size));
  EXPECT_EQ(size, text.size());
  EXPECT_EQ(std::string(buffer.get()), text);
}
