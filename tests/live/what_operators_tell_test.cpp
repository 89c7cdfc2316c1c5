// What programs read about operators beside their results: which bodies and cells went in, and the text of dumps and
// traces.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>

#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavRiloExtrudeOpe.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCornerFaceOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtrapolOpe.h"
#include "ZavRiloShapeParallelOpe.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTrace.h"

namespace {

using Edit = std::unique_ptr<ZavRiloShapeOperator>;
using testing::HasSubstr;

// Members are built in the order they are declared: the references need scene, and the faces and
// sheet need block. Moving one up would read a member that is not yet set.
class WhatOperatorsTell : public testing::Test {
 protected:
  // Tests also pass temporaries here. They live until the full expression ends, and by then the
  // text has been returned as a string of its own.
  static std::string DumpOf(ZavRiloShapeOperator& op) {
    ZavHoxOutput text;
    op.Dump(text);
    return text.GetText();
  }
  ZavBody* Sheet(const ZavBody* solid, const ZavMathPoint& on) {
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(solid, on)}, solid);
  }

  Scene scene;
  ZavGeoFactory& factory = scene.factory;
  const ZavTopData& data = scene.topData;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {100, 30, 20}),
          *ground = FaceAt(block, {50, 30, 0});
  ZavBody* sheet = Sheet(block, {50, 30, 40});
  // The box reaches 10 past the block on every side, so that the skin at x = 30 crosses the whole
  // block and can cut or limit it.
  ZavBody* skin = ZavBodyOf(
      factory, PlaneThrough({{30, 0, 0}, {1, 0, 0}}, BoxOf(ZavShapeOf(*scene.Block({-10, -10, -10}, {110, 70, 50})))));
};

}  // namespace

// 33: the result takes its place; 32: only looked at; 34: ended at.
TEST_F(WhatOperatorsTell, WhichObjectsWentInAndHow) {
  // Operators that need further settings are made ahead of the table, which takes them over by
  // std::move and leaves these variables empty. None is run, so the answers come from the inputs
  // alone.
  auto upTo =
      ZavCreateRiloShapeTransformFaceOpe(factory, data, *block, {side}, By(50, 0), ZavRiloShapeRevolPrismMode_Prism);
  upTo->SetUpToBody(By(50, 0), skin);
  auto draft = ZavCreateRiloShapeDraftFaceOpe(factory, data, *block, {side}, 0.1);
  draft->SetNeutral({ground});
  // The skin is a limit here as it is for upTo, yet it is expected under kind 33 beside the block
  // and not under 34.
  auto limited = ZavCreateRiloShapeThicknessFaceOpe(factory, data, *block, {top}, 5);
  limited->SetUpToSurface(skin);
  auto cut = ZavCreateRiloShapeSplitOpe(factory, data, *block);
  cut->AppendSplitInputData(skin, ZavDynSplit_BothSides);
  auto longer = ZavCreateRiloShapeExtrapolOpe(factory, data, *sheet);
  longer->AppendEdge(EdgeNear(sheet, {100, 30, 40}), skin);
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});

  const struct {
    const char* name;
    Edit edit;
    ZavListPtrZavGeometry replaced, read, endedAt;
  } cases[] = {
      {"prism up to a skin", std::move(upTo), {block}, {}, {skin}},
      {"copy", ZavCreateRiloShapeTransformFaceOpe(&factory, &data, block, By(200, 0)), {}, {block}, {}},
      {"draft", std::move(draft), {block}, {ground}, {}},
      {"offset", std::move(limited), {block, skin}, {}, {}},
      {"cut", std::move(cut), {block}, {skin}, {}},
      {"erasing", ZavCreateRiloShapeEraseFaceOpe(factory, data, *block, ZavListPtrZavFace{top}), {block}, {}, {}},
      {"longer skin", std::move(longer), {sheet}, {skin}, {}},
      {"bevel",
       ZavCreateRiloShapeChamferOpe(&factory, &data, block, {edge}, {top}, ZavDynChamfer_TwoLengths, 2, 3),
       {block, edge, top},
       {},
       {}},
      {"boolean", ZavCreateRiloShapeSingleBooleanOpe(&factory, &data, block, skin, 0), {block, skin}, {}, {}},
  };
  for (const auto& [name, edit, replaced, read, endedAt] : cases) {
    SCOPED_TRACE(name);
    // The first pair spells out its type and the other two take it from there. A kind without
    // objects must still come back as defined, with an empty list.
    for (const auto& [kind, expected] : {std::pair{33, &replaced}, {32, &read}, {34, &endedAt}}) {
      bool isDefined = false;
      ZavListPtrZavGeometry objects;
      edit->GetInputObjectsForJournal(isDefined, objects, kind);
      EXPECT_TRUE(isDefined);
      EXPECT_EQ(objects, *expected) << kind;
    }
  }
}

TEST_F(WhatOperatorsTell, WhatTheyWereAskedFor) {
  const std::string tag = std::to_string(top->GetTag());
  // The expected layout for a list of one face: its size, a ruled line, then entry 1. The tag is
  // read from the face, so the test does not depend on how tags are given out.
  const std::string topAlone =
      "  _InputFacesToModify.Size = 1\n# -----------------------------\n  _InputFacesToModify[1] = " + tag;
  auto erase = ZavCreateRiloShapeEraseFaceOpe(factory, data, *block, ZavListPtrZavFace{top});
  erase->SetAllowDimensionChange(true);
  erase->SetKeepBoundaries(true);
  auto extrude = ZavCreateRiloExtrudeOpe(&factory, &data, Up(5), ZavRiloShapeRevolPrismMode_Prism);
  extrude->AppendExtrude({top}, {block});
  auto corner = ZavCreateRiloShapeCornerFaceOpe(factory, data, *sheet);
  ZavVertex* vertex = VertexNear(sheet, {100, 60, 40});
  corner->AppendVertex(vertex, 10);

  EXPECT_THAT(DumpOf(*ZavCreateRiloShapeThicknessFaceOpe(factory, data, *block, {top})), HasSubstr(topAlone));
  EXPECT_THAT(DumpOf(*erase), HasSubstr("\n\n" + topAlone + "\n\n"));
  EXPECT_THAT(DumpOf(*erase), HasSubstr("  _AllowPartialErase              = FALSE\n"));
  EXPECT_THAT(DumpOf(*erase), HasSubstr("  _KeepBoundaries                = TRUE\n"));
  EXPECT_THAT(DumpOf(*extrude), testing::StartsWith("RiloExtrude\n"));
  EXPECT_THAT(DumpOf(*extrude), HasSubstr(topAlone));
  EXPECT_THAT(DumpOf(*corner), HasSubstr("------------------------\nInitialInput #1\n"));
  EXPECT_THAT(DumpOf(*corner), HasSubstr(" - RadiusValue : 10\n\n"));
}

TEST_F(WhatOperatorsTell, WhatMovesAreMadeOf) {
  ZavHoxOutput text;
  // Traces go into text while this is in scope. Declared after text, it also ends before it.
  const ZavScopedTrace listening(text);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(factory, data, *block, {top}, Up(5), ZavRiloShapeRevolPrismMode_None);
  move->SetNbDuplicatedInstances(0, false);
  // Has to come before the next call, because text keeps growing: a count of 0 writes no such
  // line, a count of 3 does.
  EXPECT_THAT(text.GetText(), testing::Not(HasSubstr("Duplicate Mode")));
  move->SetNbDuplicatedInstances(3, false);
  ZavCreateRiloShapeTransformFaceOpe(&factory, &data, block, scene.Block(10, 10, 10), Up(40), 2);
  for (const char* told :
       {"MathTransfomation", "RevolPrismMode", "Duplicate Mode : 3 Instances", "Paste Mode ExpliciteType : Protrusion"})
    EXPECT_THAT(text.GetText(), HasSubstr(told));
}

TEST_F(WhatOperatorsTell, HowBodiesAreCutAndPutTogether) {
  // Made before the trace begins, so that text holds only what the run writes.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, block, {top}, Up(5));
  ZavHoxOutput text;
  const ZavScopedTrace listening(text);
  ASSERT_EQ(move->Run(), 0);
  for (const char* told : {"CutPersistBodyToOneDomainBodyList_V2 : Beginning",
                           "CutPersistBodyToOneDomainBodyList_V2 : End", "Global Unify Journal"})
    EXPECT_THAT(text.GetText(), HasSubstr(told));
}

// With rounds at its ends, which come off for another try, and without.
TEST_F(WhatOperatorsTell, WhyABevelCannotBeBuilt) {
  // Two lengths of 9 do not fit a thickness of 8, as the bevel would pass the lower face.
  ZavBody* plate = scene.Block(60, 40, 8);
  for (ZavBody* body : {plate, scene.Filleted(plate, {{0, 0, 4}, {60, 0, 4}}, 3)}) {
    const auto bevel = ZavCreateRiloShapeChamferOpe(&factory, &data, body);
    bevel->AppendRibbon(new ZavDynChamferRibbon({EdgeNear(body, {30, 0, 8})}, {FaceAt(body, {30, 20, 8})},
                                                ZavDynChamfer_TwoLengths, 9, 9));
    bevel->SetDRepBehavior(&scene.behavior);
    EXPECT_NE(bevel->Run(), 0);
    EXPECT_EQ(bevel->GetLastErrorText(), "The edges cannot be chamfered with these lengths.");
  }
}

// The bore comes to run through an upright edge, so that all faces around are cut anew.
TEST_F(WhatOperatorsTell, WhatBecameOfEdgesWhereOthersArise) {
  const ZavBody* wedge = ZavBodyOf(factory, BRepPrimAPI_MakeWedge(100, 60, 40, 0, 0, 80, 40).Solid());
  // The slanted side runs from x = 100 at y = 0 to x = 80 at y = 60. The bore spans x from 81 to
  // 89 and so leaves through it between y = 33 and y = 57. Moved by (6, 2), the side meets y = 60
  // at x = 80 + 6 + 2/3 = 86.67, inside the bore.
  const gp_Ax2 axis({85, -1, 20}, gp::DY());
  ZavBody* body = scene.Cut(wedge, ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(axis, 4, 99).Solid()));
  const auto op = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, body, {FaceAt(body, {90, 30, 35})}, By(6, 2));
  ASSERT_EQ(op->Run(), 0);
  for (const ZavMathPoint& place : {ZavMathPoint(90, 30, 0), {90, 30, 40}, {100, 0, 20}}) {
    ZavListPtrZavGeometry images;
    // The question is asked with edges of the old body, and the journal must lead from them to
    // their images after the run.
    scene.journal.FindLasts(EdgeNear(body, place), images);
    EXPECT_FALSE(images.IsEmpty()) << place.GetX() << " " << place.GetZ();
    // The cast relies on the images of an edge being cells. One that is missing from the result
    // would stem from a step in between.
    for (ZavGeometry* image : images) EXPECT_TRUE(op->GetResult()->Contains(static_cast<ZavCell*>(image)));
  }
}
