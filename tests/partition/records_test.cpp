// Operators that judge volumes can be made again from what they recorded, and find the same.

#include <gtest/gtest.h>

#include <algorithm>

#include "RecordToRead.h"
#include "Solids.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorRecord.h"
#include "ZavfynAPAutoMergerOpe.h"
#include "ZavfynAPSweepableBodyQualityCheckerOpe.h"
#include "ZavfynAutoPartitioningOpe.h"
#include "ZavfynAutoPartitioningQualityCheckerOpe.h"
#include "ZavfynBodyPartitionSignature.h"
#include "ZavfynPartitionQualityCheckerOpe.h"
#include "ZavfynSweepDirectionCheckerOpe.h"
#include "ZavfynSweepabilityCheckerOpe.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"
#include "ZavfynSweepableElementsSawyerOpe.h"

// What the operator found must be what it finds when it is run again elsewhere.
static void ExpectSameReplay(ZavfynAnalysisOpe& op) {
  // Many operators go through this helper, so a failure has to name the one at hand. A failed
  // ASSERT leaves only the helper, and the calling test goes on.
  SCOPED_TRACE(op.GetOperatorId()->ToStdString());
  ZavMathStream record, output;
  // The record is taken before the run, so the replay starts from the inputs and settings alone
  // and cannot borrow results. Whatever a test sets on the operator must therefore be set before
  // this call.
  ASSERT_TRUE(ZavSaveHoxReplay(op, record));
  ASSERT_EQ(op.Run(), 0);
  op.WriteOutput(output);
  // What was written is read through new streams made from the same bytes.
  ZavMathStream recordToRead(record.GetBytes()), outputToRead(output.GetBytes());
  const auto replay = ZavRebindOnLoadHoxReplay(recordToRead);
  ASSERT_TRUE(replay);
  // The cast is unchecked: it relies on the replay giving back an operator of the same family as
  // the one recorded.
  auto& again = static_cast<ZavfynAnalysisOpe&>(*replay->GetReplayDefinition());
  ASSERT_EQ(again.Run(), 0);
  ZavHoxOutput differences;
  // The second operator compares its own results with the output of the first; the text of the
  // differences is shown only on failure.
  EXPECT_TRUE(again.ValidateOutput(outputToRead, differences)) << differences.GetText();
}

TEST(RecordedAnalyses, FindTheSameAgain) {
  Scene scene;
  ZavBody* body = scene.Glued({scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20)});
  const auto partition = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *body);
  // This also runs the operator, which has to happen before its sweepable bodies are fetched
  // below.
  ExpectSameReplay(*partition);
  ZavListPtrZavfynAPSweepableBody volumes;
  // Bodies are numbered from 1: the plate and the cylinder that stands on it.
  for (int i : {1, 2}) volumes.Append(const_cast<ZavfynAPSweepableBody*>(partition->GetSweepableBody(i)));
  ZavfynAPSweepableBody::ComputeInterfaces(volumes);
  // This has to be the plate, since the points looked up below, such as (50, 0, 10) in the middle
  // of a side wall, lie on its faces.
  ZavBody* plate = volumes[1]->GetBody();

  ExpectSameReplay(*ZavCreatefynSweepDirectionCheckerOpe(&scene.factory, scene.topData, *body, volumes));
  ExpectSameReplay(*ZavCreatefynAPSweepableBodyQualityCheckerOpe(&scene.factory, scene.topData, *plate, volumes[1]));
  ExpectSameReplay(*ZavCreatefynAutoPartitioningQualityCheckerOpe(&scene.factory, scene.topData, *plate,
                                                                  {FaceAt(plate, {50, 0, 10})}));
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *plate);
  ExpectSameReplay(*hunter);

  ZavBody* rounded = scene.Filleted(scene.Block(100, 60, 20), {{50, 0, 20}}, 5);
  const auto aroundFillets = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *rounded);
  // Set before the helper records the operator, so that the replay has to take the mode from the
  // record.
  aroundFillets->SetDefeaturingMode(ZavfynAutoPartitioningDefeaturingMode::OnlyFillets);
  ExpectSameReplay(*aroundFillets);

  // The hunter was run by the helper above, so its elements are there to be handed on.
  const auto elements = hunter->GetOutputContext();
  const auto checker = ZavCreatefynSweepabilityCheckerOpe(&scene.factory, scene.topData, *plate);
  checker->SetSEContext(elements.get());
  // The point (50, 50, 20) is the centre of the disc on which the cylinder stands, where the two
  // volumes meet.
  checker->SetInterfaces(ZavListPtrZavFace{FaceAt(plate, {50, 50, 20})});
  ExpectSameReplay(*checker);
  ExpectSameReplay(*ZavCreatefynAPAutoMergerOpe(&scene.factory, scene.topData, *body));
}

TEST(RecordedCuts, AreMadeAgain) {
  Scene scene;
  // Joined, not glued as in the test above: plate and cylinder are one volume, which leaves
  // something to cut.
  ZavBody* plate = scene.Joined(scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20));
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *plate);
  ASSERT_EQ(hunter->Run(), 0);
  const auto elements = hunter->GetOutputContext();
  const auto first = ZavCreatefynSweepableElementsSawyerOpe(&scene.factory, scene.topData, *plate);
  first->SetInputContext(elements.get());
  ExpectSameReplay(*first);
  // One cut parts the cylinder from the plate, which gives two cells of dimension 3.
  EXPECT_EQ(first->GetResult()->GetNbCells(3), 2);

  const auto other = ZavCreatefynSweepableElementsSawyerOpe(&scene.factory, scene.topData, *plate);
  other->SetInputContext(elements.get());
  // With the first cut forbidden, the operator must find another. The list has to come back from
  // the record too, or the replay would be free to make the first cut again.
  other->SetForbiddenSignatureList({first->GetResultCuttingSignature()});
  ExpectSameReplay(*other);
  EXPECT_FALSE(other->GetResultCuttingSignature() == first->GetResultCuttingSignature());

  const auto all = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *plate);
  ExpectSameReplay(*all);
  ZavMathStream findings;
  all->WriteOutput(findings);
  // DumpOutput takes its findings from a stream, not from the operator, so they are written out
  // and read back first.
  ZavMathStream toRead(findings.GetBytes());
  ZavHoxOutput text;
  all->DumpOutput(toRead, text, 1);
  EXPECT_NE(text.GetText().find("->Size () = 0\n"), std::string::npos) << text.GetText();
  EXPECT_NE(text.GetText().find("##Reference Sweepable domains : 100 %"), std::string::npos) << text.GetText();
}

// The four walls of the pad were merged into one element, which leaves a gap in the numbers.
TEST(RecordedCuts, ForbidTheSameElementsAgain) {
  Scene scene;
  // The pad reaches from 15 to 26 in height: it sinks 5 into the plate and stands 6 above it.
  ZavBody* plate = scene.Joined(scene.Block(60, 60, 20), scene.Block({30, 20, 15}, {40, 30, 26}));
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *plate);
  ASSERT_EQ(hunter->Run(), 0);
  const auto elements = hunter->GetOutputContext();
  // Makes the operator without running it, so that the caller can record it first. It is given a
  // bare pointer to the elements, which the test keeps alive.
  const auto saw = [&](const std::vector<ZavfynBodyPartitionSignature>& forbidden) {
    auto op = ZavCreatefynSweepableElementsSawyerOpe(&scene.factory, scene.topData, *plate);
    op->SetInputContext(elements.get());
    op->SetForbiddenSignatureList(forbidden);
    return op;
  };
  const auto first = saw({});
  ASSERT_EQ(first->Run(), 0);
  // The test needs a cut whose element is not at the place its tag names. If the two agreed, a
  // record that mixed up tag and place would pass unnoticed.
  ASSERT_NE(first->GetResultCuttingSignature().element,
            elements->GetSweepableElements()[first->GetResultCuttingSignature().GetSweepableElementTag()]);

  const auto other = saw({first->GetResultCuttingSignature()});
  ZavMathStream record;
  ASSERT_TRUE(ZavSaveHoxReplay(*other, record));
  ASSERT_EQ(other->Run(), 0);
  ZavMathStream recorded(record.GetBytes());
  const auto replay = ZavRebindOnLoadHoxReplay(recorded);
  ASSERT_TRUE(replay);
  auto& again = static_cast<ZavfynSweepableElementsSawyerOpe&>(*replay->GetReplayDefinition());
  ASSERT_EQ(again.Run(), 0);
  // Only the method is compared, because the element is a pointer and means nothing outside its
  // own context.
  EXPECT_EQ(again.GetResultCuttingSignature().method, other->GetResultCuttingSignature().method);
}

// A cut along no single element is recorded without one; an element that is not there makes a damaged record.
TEST(RecordedCuts, NameTheirElementByItsPlace) {
  Scene scene;
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *scene.Block(10, 20, 30));
  ASSERT_EQ(hunter->Run(), 0);
  const auto elements = hunter->GetOutputContext();
  // Writes a signature by hand in the order in which Exchange reads it: whether there is an
  // element, its number only if so, then the method.
  const auto reread = [&](bool hasElement, int number) {
    ZavMathStream written;
    written.WriteBoolean(hasElement);
    if (hasElement) written.WriteLong(number);
    written.WriteLong(5);
    ZavMathStream recorded(written.GetBytes());
    ZavOperatorRecord record(recorded, scene.factory);
    ZavfynBodyPartitionSignature signature;
    signature.Exchange(record, *elements);
    return signature;
  };
  // Number 2 must lead to the entry at index 2 of the list, and the 5 must come back as the
  // method.
  EXPECT_EQ(reread(true, 2), (ZavfynBodyPartitionSignature{elements->GetSweepableElements()[2], 5}));
  EXPECT_EQ(reread(false, 0), (ZavfynBodyPartitionSignature{nullptr, 5}));
  EXPECT_THROW(reread(true, 99), ZavError);
}

// In these, each element brings sides of its own, with two numbers that nobody needs.
TEST(RecordedAnalyses, ReadElementsOfOlderRecords) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(10, 20, 30), {{5, 5, 2}});
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *block);
  ASSERT_EQ(hunter->Run(), 0);
  const auto elements = hunter->GetOutputContext();

  ZavMathStream record;
  // Layout of a list of sides: their count, then for each its version, its faces, two numbers and
  // a flag.
  const auto write = [&](const ZavfynSweepableElementSide::Sides& sides) {
    record.WriteLong(sides.Size());
    for (const ZavfynSweepableElementSide* side : sides) {
      record.WriteShort(1, "iVersion");
      record.WriteObjects(side->GetFaces());
      // These are the two unneeded numbers; any values would do.
      record.WriteDouble(1), record.WriteDouble(2);
      record.WriteBoolean(false);
    }
  };
  record.WriteShort(1, "iVersion");
  record.WriteLong(elements->GetNbSweepableElements());
  for (const ZavfynSweepableElement* element : elements->GetSweepableElements()) {
    ZavListVal<int> directions;
    // One entry for each ribbon side, in the order of the sides written next: 1 if the element has
    // it in direction 1, otherwise 2.
    for (const auto* side : element->GetRibbonSides()) directions.Append(element->HasRibbonSide(side, 1) ? 1 : 2);
    record.WriteShort(2, "iVersion");
    write(element->GetRibbonSides());
    record.Write(directions);
    // The comma operator works from left to right, so the start sides come before the target sides
    // in the stream.
    write(element->GetStartSides()), write(element->GetTargetSides());
    record.WriteObjects(element->GetCrossingEdges()), record.WriteObjects(element->GetLimitingEdges());
    record.WriteObject(block);
  }

  ZavMathStream recordToRead(record.GetBytes());
  ZavOperatorRecord fields(recordToRead, scene.factory);
  ZavfynSweepableElementContext again(*block, nullptr, &scene.configuration);
  again.Exchange(fields);
  EXPECT_TRUE(again.IsSameAs(*elements));
  // A side that several elements share was written once for each of them. Equal sizes show that
  // the repeats became one side again.
  EXPECT_EQ(again.GetSides().Size(), elements->GetSides().Size());
  const auto countClear = [](const ZavfynSweepableElementContext& context) {
    const auto sides = context.GetSides();
    return std::count_if(sides.begin(), sides.end(), [](auto* side) { return side->HasValidNeighbourhood(); });
  };
  // The same false was written for every side, yet as many sides as in the hunter's own context
  // must have a valid neighbourhood.
  EXPECT_EQ(countClear(again), countClear(*elements));
}
