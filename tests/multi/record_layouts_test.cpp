// Records are read by other programs, too: every operator writes its fields in their order, under their names. What
// came later stands behind them and only where it is used.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "RecordFields.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "VariationalInputs.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavRiloExtrudeOpe.h"
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavRiloShapeExtrapolOpe.h"
#include "ZavRiloShapeRunnerOpe.h"
#include "ZavRiloShapeSolveSystemOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavfynBodyUtil.h"

namespace {

// Holds what the operators below take as input. The factory and data are references into the
// scene, and the operators get pointers to the part and the widening, so these are members that
// outlive them.
class RecordLayouts : public testing::Test {
 protected:
  // A map that changes lengths, as a plain move would not: x is doubled, y and z stay.
  struct Widening : ZavSpaceDeformationTopoMap {
    ZavMathPoint Map(const ZavMathPoint& point) const override { return {2 * point[0], point[1], point[2]}; }
  };
  Scene scene;
  ZavGeoFactory& factory = scene.factory;
  const ZavTopData& data = scene.topData;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {100, 30, 20});
  ZavRiloShapeBodySystem part{nullptr, nullptr, nullptr, block};
  Widening widening;
};

}  // namespace

TEST_F(RecordLayouts, AreThoseOfEachOperator) {
  // The first two operators differ by one further transformation. That is what shows that its
  // field is written when used and is absent otherwise.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, block, {top}, Up(5));
  const auto further = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, block, {top}, Up(5));
  further->AppendOtherTransformation({side}, By(5, 0));
  const auto extrude = ZavCreateRiloExtrudeOpe(&factory, &data, Up(5), ZavRiloShapeRevolPrismMode_Prism);
  extrude->AppendExtrude({top}, {block});
  const auto deform = ZavCreateRiloTopDeformationOpe(factory, data, *block, &widening);
  const auto variational = ZavCreateRiloShapeVariationalTransformCellOpe(&factory, &data, block, {top}, Up(5));
  variational->AppendOtherTransformation({EdgeNear(block, {50, 0, 0})}, By(0, -5));
  // The list holds a bare pointer. The move keeps its owner here and has to outlive the runner and
  // the preview.
  const ZavListPtr<ZavRiloShapeOperator> operators{move.get()};
  const auto runner = ZavCreateRiloShapeRunnerOpe(&factory, &data, operators, {&part}, true, false);
  const auto preview = ZavCreateRiloShapeRunnerOpe(&factory, &data, operators, {&part}, true, true);
  const auto clashes = ZavCreateRiloShapeClashStatusOpe(&factory, &data, {&part}, {&part}, nullptr);
  const auto repair = ZavCreateRiloShapeSolveSystemOpe(&factory, &data, {&part});

  // The letter before the colon tells the kind of the field, as s for a short and l for a long,
  // and the name follows. Fields without a name count, too. The blank at the end makes the last
  // name match in full and not just as the start of a longer one.
  const std::string moved =
      "s:iVersion l:NbFacesToTransform u: D:FaceTransformation b:DuplicateMode l:NbInstances b:PasteMode u: l: "
      "b:GetTryToCloseForPasteMode b:DrepPattern l:RevolPrismMode b:CloningMode u: s:iVersion ";
  const struct {
    const char* name;
    std::string fields, begin;
    const char* last = "";  // what came later and is used here
  } cases[] = {
      {"move", FieldsOf(*move), moved},
      {"moves", FieldsOf(*further), moved, "s:OtherTransformations"},
      {"extrude", FieldsOf(*extrude), "s:iVersion l: I: l: I: "},
      {"deformation", FieldsOf(*deform), "s:iVersion s:RigidZone s:BodyStore "},
      {"variational move", FieldsOf(*variational),
       "s:iVersion I: D:Transformation l:NbCellsToFix b:NoTopologicalBuild b:IsoTopologicalBuildOnly u: "},
      {"runner", FieldsOf(*runner), "s:version b: b: b: b: l:NbOperator r: "},
      {"preview of a runner", FieldsOf(*preview), "s:version"},
      {"clashes", FieldsOf(*clashes), "s:version "},
      {"repair", FieldsOf(*repair), "s:version "},
  };
  for (const auto& [name, fields, begin, last] : cases) {
    SCOPED_TRACE(name);
    EXPECT_THAT(fields, testing::StartsWith(begin));
    EXPECT_THAT(fields, testing::HasSubstr(last));
  }
  // The plain move never got a second transformation, so the later field must not show up in its
  // record.
  EXPECT_THAT(FieldsOf(*move), testing::Not(testing::HasSubstr("OtherTransformations")));
  EXPECT_THAT(FieldsOf(*variational), testing::HasSubstr(" l:nbInputFaceList l:nbInputEdgeList I: D:Transformation "));
  // Compared as a whole and not by its beginning: with the last flag set, nothing may follow the
  // version.
  EXPECT_EQ(FieldsOf(*preview), "s:version");
  EXPECT_THAT(FieldsOf(*deform), testing::HasSubstr(" s:NbCurveOnSurf s:NbPointOnSurf"));
}

TEST_F(RecordLayouts, VersionsThatNobodyKnowsAreRefused) {
  // The reader is told that 1 is the newest version known. 0 and 1 come back as they were written,
  // while 2 and 77 throw.
  for (const short version : {short{0}, short{1}, short{2}, short{77}}) {
    ZavMathStream out;
    out.WriteShort(version, "iVersion");
    ZavMathStream in(out.GetBytes());
    ZavOperatorRecord fields(in, factory);
    if (version > 1)
      EXPECT_THROW(fields.Version(1), ZavError) << version;
    else
      EXPECT_EQ(fields.Version(1), version);
  }
}

// Each version has the fields that there were then; the others keep their defaults.
TEST_F(RecordLayouts, OldVariationalMovesLackTheLaterFields) {
  // The record is written by hand, field by field, and read back by the code under test. The order
  // of the lines is the layout: a field of a later version may stand before one of an earlier
  // version, as that of 5 before those of 4. Moving a line here changes what the reader finds.
  for (short version = 1; version <= 18; ++version) {
    SCOPED_TRACE(version);
    ZavMathStream out;
    out.WriteObjects(ZavListPtrZavFace{top});
    out.Write(Up(5), "FaceTransformation");
    out.WriteLong(1, "NbCellsToFix"), out.WriteObject(side);
    if (version >= 2) out.WriteBoolean(true, "NoTopologicalBuild");
    if (version >= 5) out.WriteBoolean(true, "IsoTopologicalBuildOnly");
    if (version >= 4) out.WriteObject(block), ZavfynBodyUtil::StreamJournal(out, nullptr);
    if (version >= 6) out.WriteBoolean(true, "FixIfPossible");
    // Versions 10 and 11 carry the mode 2, later ones 0. The angle stood behind it in version 11
    // alone, so the checks below expect 0.5 there and 0 elsewhere.
    if (version >= 10) out.WriteLong(version >= 12 ? 0 : 2, "RevolPrismMode");
    if (version == 11) out.WriteDouble(0.5, "RevolAngle");
    if (version >= 13) out.WriteShort(2, "CallingMode");
    if (version >= 14) out.WriteLong(0);
    // Version 18 brought two fields at once and is listed twice. A record of version 16 gets two
    // zeros here, one of version 18 gets five.
    for (const short since : {15, 16, 17, 18, 18})
      if (version >= since) out.WriteLong(0);
    if (version >= 7) {
      // The mode 1 of this further move differs from the mode written above for the main one, so
      // mixing them up would be seen.
      out.WriteLong(1, "nbInputFaceList"), out.WriteObjects(ZavListPtrZavFace{side});
      out.Write(By(5, 0), "Transformation"), out.WriteLong(1, "RevolPrismMode");
    }
    if (version >= 8) {
      out.WriteLong(1, "nbInputEdgeList"), out.WriteObjects(ZavListPtrZavEdge{EdgeNear(block, {50, 0, 0})});
      out.Write(By(0, -5), "Transformation");
    }
    ZavOperatorRecord written(out);
    // A record built on a stream alone writes, so the same exchange that reads these common inputs
    // puts their defaults at the end.
    if (version >= 3) ZavRiloShapeModifyFaceInputs().Exchange(written);

    ZavMathStream in(out.GetBytes());
    ZavOperatorRecord fields(in, factory, 2);
    // The stream starts with the faces and has no version in it, so the version is set by hand
    // before the exchange. The 2 above is the scale: the move by 5 comes back as 10.
    fields.SetVersion(version);
    VariationalInputs read;
    read.Exchange(fields);
    // A field that was skipped, or one that was read though its version lacks it, would leave the
    // stream at another place.
    EXPECT_TRUE(in.IsAtEnd());
    EXPECT_EQ(read.transformation.GetTranslation().GetZ(), 10) << "lengths follow the scale";
    EXPECT_EQ(read.noTopologicalBuild, version >= 2);
    EXPECT_EQ(read.workBody, version >= 4 ? block : nullptr);
    EXPECT_EQ(read.filling.mode, version == 10 || version == 11 ? 2 : 0);
    EXPECT_EQ(read.filling.angle, version == 11 ? 0.5 : 0);
    EXPECT_EQ(read.callingMode, version >= 13 ? VariationalInputs::InternalUpdate : VariationalInputs::MoveCell);
    // Faces with a move of their own came with version 7 and edges with version 8, so version 6
    // gives none, 7 gives one and 8 gives two.
    ASSERT_EQ(read.others.size(), version < 7 ? 0u : version < 8 ? 1u : 2u);
    if (version >= 7) {
      EXPECT_EQ(read.others[0].filling.mode, 1);
    }
  }
}
