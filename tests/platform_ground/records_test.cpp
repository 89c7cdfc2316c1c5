/*
 * Writes records into streams and reads them back whole, shortened and damaged. Fields lie one
 * after the other within nested headers, so the reader has to ask in the order of writing and
 * close what it opens; bad input ends in a ZavHoxInputError. ZavOperatorRecord uses one function
 * for both directions, and objects travel as tags that a factory turns into pointers again. The
 * software configuration makes the same round trip through its own bytes.
 */
#include <gmock/gmock.h>

#include <map>

#include "ZavGeoFactory.h"
#include "ZavMathStream.h"
#include "ZavMathTransformation.h"
#include "ZavOperatorRecord.h"
#include "ZavSoftwareConfiguration.h"

namespace {

struct Thing {
  std::uint64_t tag;
  std::uint64_t GetTag() const { return tag; }
};
struct Factory {
  std::map<std::uint64_t, Thing*> things;
  // An unknown tag gives null, which is how the reading of objects reports one that no longer
  // exists.
  Thing* FindByTag(std::uint64_t tag) const {
    const auto found = things.find(tag);
    return found == things.end() ? nullptr : found->second;
  }
};

// A header within a header, fields of many kinds and a last one outside both. The tests of cut and
// damaged bytes start from this record as well, so ReadSample has to follow any change made here.
std::string Sample() {
  ZavMathStream out;
  out.OpenWriteStreamHeader(1, "Operator");
  out.WriteShort(2, "iVersion");
  // This value needs 40 bits, so it would not survive a 32-bit field.
  out.WriteULong(0xffffffffffu, "Tag");
  out.OpenWriteStreamHeader(3, "");
  out.WriteDouble(2.5, "Radius");
  out.WriteBoolean(true, "New");
  out.CloseWriteStreamHeader();
  out.WriteString("side", "Name");
  out.Write(ZavRawCollint{3, -4}, "Ranks");
  out.CloseWriteStreamHeader();
  out.WriteLong(-7);
  return out.GetBytes();
}

TEST(MathStream, GivesFieldsBackInOrder) {
  ZavMathStream in(Sample());
  short version = -1;
  std::uint64_t tag = 0;
  double radius = 0;
  std::string name;
  ZavRawCollint ranks;
  std::int32_t last = 0;
  // The reader passes the newest version it knows and gets the one that was written; further down
  // it knows 5 and gets 3.
  EXPECT_EQ(in.OpenReadStreamHeader(1, ""), 1);
  EXPECT_TRUE(in.ReadShort(version, "version"));  // renamed since
  EXPECT_TRUE(in.ReadULong(tag));
  EXPECT_EQ(in.OpenReadStreamHeader(5, ""), 3);
  EXPECT_TRUE(in.ReadDouble(radius, "Radius"));
  // Closing skips what was not read, so the next field is again the one behind the inner header.
  in.CloseReadStreamHeader();  // without the flag that an older reader does not know
  EXPECT_TRUE(in.ReadString(name, "Name"));
  EXPECT_TRUE(in.Read(ranks, "Ranks"));
  in.CloseReadStreamHeader();
  EXPECT_TRUE(in.ReadLong(last));
  EXPECT_TRUE(in.IsAtEnd());
  EXPECT_EQ(version, 2);
  EXPECT_EQ(tag, 0xffffffffffu);
  EXPECT_EQ(radius, 2.5);
  EXPECT_EQ(name, "side");
  EXPECT_THAT(ranks, testing::ElementsAre(3, -4));
  EXPECT_EQ(last, -7);
}

// Options that records had no place for leave those alone that were made without them.
TEST(OperatorRecord, HoldsAnOptionOnlyWhenItDiffersFromItsDefault) {
  struct Options {
    int count = 3;
    bool keepsSides = true, closes = false;
    double gap = 0.5;
    // The same function writes and reads, depending on how the record was made, so both directions
    // keep one order of fields. The default passed for an option equals the member's initial
    // value; otherwise an option left out would come back changed.
    void Exchange(ZavOperatorRecord& record) {
      record.Long(count, "Count");
      record.Option(keepsSides, "KeepsSides", true);
      record.Option(closes, "Closes");
      record.Option(gap, "Gap", 0.5);
    }
  };
  const ZavGeoFactory factory;
  const auto written = [](Options options) {
    ZavMathStream out;
    ZavOperatorRecord record(out);
    options.Exchange(record);
    // A boolean right behind the options shows whether a reader looking for an absent one takes a
    // field that is not its own.
    out.WriteBoolean(true, "Behind");
    return out.GetBytes();
  };
  // With {4, true, true} just Closes is written. The reader asks for KeepsSides first and meets a
  // boolean of another name, so an option has to go by its name and not by its type alone.
  for (const Options& given : {Options{}, Options{4, false}, Options{4, true, true}, Options{4, true, false, 2}}) {
    ZavMathStream in(written(given));
    ZavOperatorRecord record(in, factory);
    Options found;
    found.Exchange(record);
    EXPECT_EQ(std::tie(found.count, found.keepsSides, found.closes, found.gap),
              std::tie(given.count, given.keepsSides, given.closes, given.gap));
    EXPECT_TRUE(in.IsNext("Behind"));
  }
  ZavMathStream plain;
  plain.WriteLong(3, "Count");
  plain.WriteBoolean(true, "Behind");
  // With defaults throughout, the bytes are exactly those of a record without options.
  EXPECT_EQ(written({}), plain.GetBytes());
}

TEST(MathStream, MissingFieldsKeepTheirPreset) {
  ZavMathStream out;
  out.OpenWriteStreamHeader(1, "");
  out.WriteLong(12, "Count");
  out.CloseWriteStreamHeader();
  out.WriteDouble(1, "Behind");

  ZavMathStream in(out.GetBytes());
  in.OpenReadStreamHeader(1, "");
  short version = -1;
  // Neither name nor type fits the next field, so this one counts as absent and Count stays
  // unread. A fitting type under another name is accepted, as in the test of order above; the
  // right name with the wrong type throws, as further below.
  EXPECT_FALSE(in.ReadShort(version, "iVersion"));
  EXPECT_EQ(version, -1);
  std::int32_t count = 0;
  EXPECT_TRUE(in.ReadLong(count, "Count"));
  double behind = 5;
  EXPECT_FALSE(in.ReadDouble(behind, "Behind"));  // not in this header
  EXPECT_EQ(behind, 5);
  in.CloseReadStreamHeader();
  EXPECT_TRUE(in.ReadDouble(behind, "Behind"));
}

// Reads Sample in full and drops the values, because its callers watch for nothing but exceptions.
void ReadSample(ZavMathStream& in) {
  short version;
  std::uint64_t tag;
  double radius;
  bool isNew;
  std::string name;
  ZavRawCollint ranks;
  std::int32_t last;
  in.OpenReadStreamHeader(1, "");
  in.ReadShort(version, "iVersion"), in.ReadULong(tag, "Tag");
  in.OpenReadStreamHeader(3, "");
  in.ReadDouble(radius, "Radius"), in.ReadBoolean(isNew, "New");
  in.CloseReadStreamHeader();
  in.ReadString(name, "Name"), in.Read(ranks, "Ranks");
  in.CloseReadStreamHeader();
  in.ReadLong(last);
}

TEST(MathStream, CutOffRecordsAreRefused) {
  const std::string whole = Sample();
  const std::size_t inner = whole.size() - 10;  // the last field may be missing altogether
  for (std::size_t length = 0; length < whole.size(); ++length) {
    // Cut exactly here, the stream ends between two fields, and ReadLong may answer false for an
    // absent field instead of throwing.
    if (length == inner) continue;
    // The stream is built inside the checked block, so a refusal by its constructor counts as
    // well.
    EXPECT_THROW(
        {
          ZavMathStream in(whole.substr(0, length));
          ReadSample(in);
        },
        ZavHoxInputError)
        << length;
  }
}

TEST(MathStream, DamagedBytesNeverCrashTheReader) {
  const std::string whole = Sample();
  for (std::size_t at = 0; at < whole.size(); ++at)
    for (char damage : {'\0', '\x7f', '\xff', 'h', 'I'}) {
      std::string bytes = whole;
      bytes[at] = damage;
      // Damage may also go unnoticed, for instance when it merely changes a value, so both
      // outcomes pass. An exception of another type would leave the loop and fail the test.
      try {
        ZavMathStream in(bytes);
        ReadSample(in);
      } catch (const ZavHoxInputError&) {
      }
    }
}

TEST(MathStream, RefusesWhatItCannotTrust) {
  ZavMathStream out;
  out.OpenWriteStreamHeader(2, "");
  out.CloseWriteStreamHeader();
  EXPECT_THROW(ZavMathStream(out.GetBytes()).OpenReadStreamHeader(1, ""), ZavHoxInputError);  // newer

  ZavMathStream counts;
  // The count promises a million elements, but a single short follows. It is refused when read,
  // before a caller can reserve room for them.
  counts.WriteLong(1000000, "Count");
  counts.WriteShort(1);
  EXPECT_THROW(ZavMathStream(counts.GetBytes()).ReadCount("Count"), ZavHoxInputError);
  short small;
  EXPECT_THROW(ZavMathStream(counts.GetBytes()).ReadShort(small, "Count"), ZavHoxInputError);

  ZavMathStream open;
  open.OpenWriteStreamHeader(1, "");
  // A header left open is a mistake of the writing program, hence an internal error and not an
  // input error.
  EXPECT_THROW(open.GetBytes(), ZavInternalError);
}

TEST(MathStream, CarriesGeometryAndObjects) {
  const ZavMathTransformation turn(ZavMathLine({1, 2, 3}, {0, 1, 1}), 0.3);
  const ZavMathPlane plane({1, 2, 3}, {0, 1, 1});
  Thing kept{5}, gone{6};
  ZavMathStream out;
  out.Write(turn, "Move");
  out.Write(plane, "Plane");
  out.WriteObject(&kept, "Body");
  // The tag of the last one is unknown to the factory below, so it comes back as null, just like
  // the null that was written. The list keeps its length, and positions still match.
  out.WriteObjects(ZavListPtr<Thing>{&kept, nullptr, &gone}, "Bodies");
  ZavMathStream nested;
  nested.WriteStream(out, "Inner");

  ZavMathStream in = ZavMathStream(nested.GetBytes()).ReadStream("Inner");
  const Factory factory{{{5, &kept}}};
  ZavMathTransformation turnRead;
  ZavMathPlane planeRead;
  ZavListPtr<Thing> things;
  EXPECT_TRUE(in.Read(turnRead, "Move"));
  EXPECT_TRUE(in.Read(planeRead, "Plane"));
  EXPECT_TRUE(turnRead.IsSameAs(turn, 0));
  // The normal alone leaves the frame free to turn about it, so the second direction is compared.
  EXPECT_LT((planeRead.GetSecondDirection() - plane.GetSecondDirection()).Norm(), 1e-12);
  EXPECT_EQ(in.ReadObject<Thing>(factory, "Body"), &kept);
  in.ReadObjects(factory, things, "Bodies");
  EXPECT_THAT(things, testing::ElementsAre(&kept, nullptr, nullptr));
}

TEST(SoftwareConfiguration, OlderOnesSurviveStreaming) {
  ZavSoftwareConfiguration configuration;
  EXPECT_EQ(configuration.GetModificationNb(), 0);
  EXPECT_TRUE(configuration.IsActive(ZavHoxVersionLevel_AllHox_DeploySoftwareConfigurationV15));
  // This sets the level to which names without an entry of their own fall back, as "anything"
  // shows below. Both calls count as modifications, hence the 2 after reading.
  configuration.SetHoxLevel("", ZavHoxVersionLevel_RiloShapeLevelJ);
  configuration.SetHoxLevel("RemoveFeature", ZavHoxVersionLevel_RemoveFeature_001);

  const std::string bytes = configuration.Stream();
  const ZavSoftwareConfiguration read(bytes.data(), bytes.size());
  EXPECT_EQ(read.GetModificationNb(), 2);
  EXPECT_EQ(read.GetHoxLevel("RemoveFeature"), ZavHoxVersionLevel_RemoveFeature_001);
  EXPECT_EQ(read.GetHoxLevel("anything"), ZavHoxVersionLevel_RiloShapeLevelJ);
  EXPECT_FALSE(read.IsActive(ZavHoxVersionLevel_RiloShapeLevelK));
  // Nine bytes are just the beginning of the stream; an incomplete configuration is refused, and
  // so is none at all.
  EXPECT_THROW(ZavSoftwareConfiguration(bytes.data(), 9), ZavError);
  EXPECT_THROW(ZavSoftwareConfiguration(nullptr, 0), ZavError);
}

}  // namespace
