/*
 * Checks body systems, which hold either a single body or four slots by dimension. Results are
 * dispatched into the slots, merging with what is there, and consumed bodies are taken out again.
 * Lists of systems and of dispatch entries go through a stream and back, and a journal can be made
 * from the system before and the one after. Slots are read from 1, so a surface body is in slot 3
 * and a solid in slot 4.
 */
#include <gmock/gmock.h>

#include "Solids.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodySystemUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynDispatchBodyInputData.h"

namespace {

using testing::ElementsAre;
using Utilities = ZavfynBodySystemUtil;

struct BodySystems : testing::Test {
  // Takes the faces of the solid into a body of their own, which gives a surface body with the
  // shape of the solid.
  ZavBody* Skin(const ZavBody* solid) {
    ZavListPtrZavCell faces;
    solid->GetAllCells(2, faces);
    return ZavfynBodyUtil::CreateBodyByExtract(faces, solid);
  }
  Scene scene;
  // Members are set up in the order they are declared: the scene first, then the solid that Skin
  // needs.
  ZavBody *solid = scene.Block(10, 10, 10), *far = scene.Block({50, 0, 0}, {60, 10, 10}), *skin = Skin(solid);
};

TEST_F(BodySystems, HoldOneBodyOrOneOfEachDimension) {
  ZavRiloShapeBodySystem single(solid), four(nullptr, nullptr, skin, solid);
  ZavListPtrZavBody bodies;
  four.GetBodyList(bodies);
  EXPECT_THAT(bodies, ElementsAre(nullptr, nullptr, skin, solid));
  EXPECT_EQ(four.GetLastBody(), solid);
  EXPECT_TRUE(four.HoldsExactlyOneOf({skin, far}));
  // Two of its bodies are in the list, which is one too many.
  EXPECT_FALSE(four.HoldsExactlyOneOf({skin, solid}));

  ZavBody* body;
  EXPECT_THROW(four.GetSingleBody(body), ZavHoxInputError);
  EXPECT_THROW(single.GetBody(2), ZavHoxInputError);
  // Slot 0 belongs to the single form. A system of four refuses it, while the single one takes the
  // body and counts as modified.
  EXPECT_THROW(four.SetBodyAtSlot(0, far), ZavInternalError);
  single.SetBodyAtSlot(0, far);
  EXPECT_EQ(single.GetBody(1), far);
  EXPECT_TRUE(single.IsModified());
  // The clone starts out unmodified, even when taken from a modified system.
  EXPECT_FALSE(single.Clone()->IsModified());

  four.SetFrozen(true);
  // Frozen or not, removing a body the system does not hold has no effect. Removing one it holds
  // throws, and the body stays.
  four.RemoveBody(far);
  EXPECT_THROW(four.RemoveBody(skin), ZavInternalError);
  EXPECT_EQ(four.GetBody(3), skin);
}

TEST_F(BodySystems, TakeResultsInByDimension) {
  ZavRiloShapeBodySystem system(nullptr, nullptr, skin, nullptr);
  // Slot 4 is empty, so the solid itself goes in and the skin is left alone.
  system.DispatchResultBody(solid, &scene.configuration, scene.factory);
  EXPECT_EQ(system.GetBody(4), solid);
  EXPECT_EQ(system.GetBody(3), skin);

  system.DispatchResultBody(far, &scene.configuration, scene.factory);
  // Now the slot is taken and the two are merged: 1000 + 1000.
  EXPECT_NEAR(Volume(system.GetBody(4)), 2000, 1e-6);
  EXPECT_EQ(FaceAt(system.GetBody(4), {5, 5, 10}), FaceAt(solid, {5, 5, 10})) << "cells are shared";

  ZavBody* touching = scene.Block({10, 0, 0}, {20, 10, 10});
  ZavRiloShapeBodySystem compatible(nullptr, nullptr, nullptr, solid);
  // The last argument makes touching blocks share the face between them: 6 + 6 - 1 = 11 faces, not
  // 12.
  compatible.DispatchResultBody(touching, &scene.configuration, scene.factory, true);
  EXPECT_EQ(FaceCount(compatible.GetBody(4)), 11) << "one face lies between the two";

  // A body of mixed dimensions is taken apart: the six faces join the six in slot 3, and the 5 x 9
  // x 9 block adds 405 to the 1000 in slot 4.
  ZavBody* mixed =
      ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList({Skin(far), scene.Block({90, 0, 0}, {95, 9, 9})});
  ZavRiloShapeBodySystem both(nullptr, nullptr, skin, solid);
  both.DispatchResultBody(mixed, &scene.configuration, scene.factory, true);
  EXPECT_EQ(FaceCount(both.GetBody(3)), 12);
  EXPECT_FALSE(both.GetBody(3)->IsVolumic());
  EXPECT_NEAR(Volume(both.GetBody(4)), 1405, 1e-6);

  // Slot 4 holds the merged body, not solid itself, yet its share can be taken out.
  system.RemoveConsumedBodies({solid});
  EXPECT_TRUE(system.GetBody(4)) << "the far block is left";
}

TEST_F(BodySystems, ComeBackFromARecord) {
  ZavRiloShapeBodySystem system(nullptr, nullptr, skin, solid), frozen(far);
  system.SetClashStatusAllowed(false, skin);
  system.SetClashSolved(true);
  ZavMathStream out;
  // The null entry must keep its place, or the third system would come back as the second.
  Utilities::StreamList({&system, nullptr, &frozen}, out);

  ZavListPtrZavRiloShapeBodySystem read;
  ZavMathStream in(out.GetBytes());
  Utilities::UnStreamList(read, in, scene.factory);
  ASSERT_EQ(read.Size(), 3);
  EXPECT_EQ(read[1]->GetBody(3), skin);
  // The status was refused for the skin, so it concerns slot 3 and not the solid in slot 4.
  EXPECT_FALSE(read[1]->IsClashStatusAllowed(3));
  EXPECT_TRUE(read[1]->IsClashStatusAllowed(4));
  EXPECT_TRUE(read[1]->IsClashSolved());
  EXPECT_EQ(read[2], nullptr);
  EXPECT_EQ(Utilities::GetBodyForOperatorConstructor({nullptr, read[3]}), far);

  ZavHoxOutput text;
  Utilities::DumpSystem(read[1], text, 2);
  // Empty slots print NULL, and the clash status appears just where it is refused.
  EXPECT_EQ(text.GetText(),
            "  ---------------------  ---------------------\n  LiveShapeBodySystem[2]\n"
            "  The System hasn't been modified.\n  BodyList[1] = NULL\n  BodyList[2] = NULL\n"
            "  BodyList[3] = tag" +
                std::to_string(skin->GetTag()) +
                " _ClashStatusAllowed[3] = FALSE\n"
                "  BodyList[4] = tag" +
                std::to_string(solid->GetTag()) + "\n");

  ZavMathStream hostile;
  // A count of a thousand million with no entries behind it. Reading has to throw and leave the
  // three systems read before in place.
  hostile.WriteLong(1000000000);
  ZavMathStream damaged(hostile.GetBytes());
  EXPECT_THROW(Utilities::UnStreamList(read, damaged, scene.factory), ZavHoxInputError);
  EXPECT_EQ(read.Size(), 3);
  Utilities::CleanCopyList(read);
}

TEST_F(BodySystems, TwinsBecomeOne) {
  auto* first = new ZavRiloShapeBodySystem(nullptr, nullptr, skin, solid);
  // Place 2 is a system of another form, place 4 an equal copy of the first, and place 5 the first
  // itself.
  ZavListPtrZavRiloShapeBodySystem systems{first, new ZavRiloShapeBodySystem(solid), nullptr, first->Clone().release(),
                                           first};
  Utilities::CleanTwinSystem(systems);
  // The copy gives way to the first, while the single form stays although it holds the same solid.
  EXPECT_EQ(systems[4], first);
  EXPECT_NE(systems[2], first);
  ZavListPtrZavBody bodies;
  Utilities::GetBodyList(systems, bodies);
  // Nulls are left out and a body held by two systems is listed once.
  EXPECT_THAT(bodies, ElementsAre(skin, solid));
  Utilities::CleanCopyList(systems);
  EXPECT_TRUE(systems.IsEmpty());
}

TEST_F(BodySystems, TellWhichBodyBecameWhich) {
  const ZavRiloShapeBodySystem before(nullptr, nullptr, skin, nullptr), after(nullptr, nullptr, nullptr, solid);
  // An entry that ties the skin to the solid made from it: dimension 2 goes in and 3 comes out.
  const ZavfynDispatchBodyInputData closed({}, {skin}, solid, nullptr);
  int input = 0, result = 0;
  EXPECT_TRUE(closed.CompareNbDomainsByDimension(&input, &result));
  EXPECT_EQ(input, 2);
  EXPECT_EQ(result, 3);

  // Skin and solid sit in different slots, so the entry is what lets the journal record one
  // modification from one to the other.
  const auto journal = before.CreateSystemJournal(after, closed, &scene.configuration);
  ASSERT_TRUE(journal);
  ASSERT_EQ(journal->GetNbItems(), 1);
  EXPECT_EQ(journal->Next(nullptr)->GetType(), ZavJournal_Modification);
  EXPECT_THAT(journal->Next(nullptr)->GetFirstObjs(), ElementsAre(skin));
  EXPECT_THAT(journal->Next(nullptr)->GetLastObjs(), ElementsAre(solid));
  // Two systems without bodies give no journal at all.
  EXPECT_FALSE(ZavRiloShapeBodySystem(nullptr).CreateSystemJournal(ZavRiloShapeBodySystem(nullptr), closed, nullptr));
}

TEST_F(BodySystems, EntriesComeBackFromARecord) {
  auto journal = std::make_unique<ZavHoxJournalList>(&scene.configuration);
  journal->ReportModification(FaceAt(solid, {5, 5, 10}), FaceAt(far, {55, 5, 10}));
  ZavfynDispatchBodyInputData entry({solid}, {skin}, far, std::move(journal));
  // Null does not clear the result: far is still there after reading.
  entry.SetResultBody(nullptr);
  ZavMathStream out;
  Utilities::StreamList(ZavListPtrZavfynDispatchBodyInputData{&entry}, out);

  ZavListPtrZavfynDispatchBodyInputData read;
  ZavMathStream in(out.GetBytes());
  Utilities::UnStreamList(read, in, scene.factory, &scene.configuration);
  ASSERT_EQ(read.Size(), 1);
  ZavListPtrZavBody bodies;
  Utilities::GetBodyList(read, bodies);
  EXPECT_THAT(bodies, ElementsAre(solid, skin, far));
  EXPECT_EQ(Utilities::GetBodyForOperatorConstructor(read), far);
  EXPECT_EQ(read[1]->GetJournal()->GetNbItems(), 1);
  Utilities::CleanList(read);
}

}  // namespace
