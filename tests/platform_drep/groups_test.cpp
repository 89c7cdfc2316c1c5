// Patterns and offsets: groups that say what repeats what.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>
#include <vector>

#include "RecognisedScene.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDRepNavigator.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavDynChamferRibbon.h"
#include "ZavFormRecognizers.h"
#include "ZavJexSpecInfra.h"
#include "ZavManifoldParameter.h"
#include "ZavMathStream.h"
#include "ZavOffsetDeclaration.h"
#include "ZavOffsetManifoldAttribute.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavfynManifoldEditorUtilities.h"

namespace {

// Declares that faces of a body repeat along a row or run parallel on two sides of a wall, then
// asks navigators about it, and checks the answers again after an edit, after saving and reading,
// and with edited parameters. The last test instead finds holes and pockets from shape alone.
// Faces and edges are picked by a point near them, so whoever changes a size must move these
// points too. Zav lists count from 1, while instances, sides and standard vectors count from 0.
class Groups : public testing::Test {
 protected:
  // Three holes in a row, 30 apart, declared as a pattern.
  ZavBody* Plate(double thickness = 10) {
    // Each hole is given as x, y and radius, so 20, 25, 5 has its wall at y 20 and y 30, halfway
    // up a plate 10 thick.
    ZavBody* plate =
        scene.Recognised(scene.Drilled(scene.Block(100, 50, thickness), {{20, 25, 5}, {50, 25, 5}, {80, 25, 5}}));
    // A hole goes in as two faces, one for each half of its wall. The order of the holes sets the
    // instance numbers: x 20 is 0, x 50 is 1 and x 80 is 2.
    std::vector<ZavListPtrZavFace> holes;
    for (double x : {20, 50, 80}) holes.push_back({FaceAt(plate, {x, 20, 5}), FaceAt(plate, {x, 30, 5})});
    // The step leads from one hole to the next, not from the first to each, and has to match the
    // distances at which the holes were drilled. Take adopts the reference that comes with new.
    const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
        new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(30, 0, 0), ZavPatternBuilding_Created));
    // A failed declaration only marks the test as failed and goes on, since the ASSERT macros
    // can't be used in a function that returns a value.
    EXPECT_NE(ZavRiloPatternUtilities::DeclarePattern(*plate->GetLiveBody(), holes, row), nullptr);
    return plate;
  }

  RecognisedScene scene;
};

// Goes from the middle hole to the repeated shape kept in the reference body, and from there to
// the third hole. A face outside the pattern, such as the top at 5, 5, 10, answers -1 rather than
// an instance.
TEST_F(Groups, FromOneInstanceOfAPatternToTheOthers) {
  ZavBody* plate = Plate();
  ZavLiveBody* live = plate->GetLiveBody();
  const auto patterns = ZavDRepNavigator(live).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  const ZavCellManifoldPatternNavigator& row = *patterns[0];
  EXPECT_EQ(row.GetNumberOfInstances(), 3);
  EXPECT_EQ(row.GetInstanceOf(FaceAt(plate, {50, 20, 5})), 1);
  EXPECT_EQ(row.GetInstanceOf(FaceAt(plate, {5, 5, 10})), -1);

  // The reference cell manifold belongs to the reference live body, not to the plate, so it can
  // only be compared with what that body contains.
  ZavCellManifold* repeated = row.GetReferenceCellManifold(live->GetCellManifold(FaceAt(plate, {50, 20, 5})));
  ASSERT_NE(repeated, nullptr);
  EXPECT_TRUE(row.GetReferenceLiveBody()->Contains(repeated));
  ZavListPtrZavCellManifold third;
  row.GetReferenceCellManifoldImages(repeated, 2, third);
  // The way in was the half at y 20, yet the half at y 30 is expected on the way out: both halves
  // of a hole belong to one cell manifold.
  EXPECT_EQ(third, (ZavListPtrZavCellManifold{live->GetCellManifold(FaceAt(plate, {80, 30, 5}))}));

  ZavListPtrZavEdge rims;
  // The rim of hole 0 at x 20 moves by two steps of 30 to reach instance 2, hence x 80 with y and
  // z unchanged.
  ZavRiloPatternUtilities::GetImageEdgesFromEdge(row, EdgeNear(plate, {20, 20, 10}), 2, rims);
  ASSERT_EQ(rims.Size(), 1);
  EXPECT_NEAR(rims[1]->GetMiddlePoint().DistanceTo({80, 20, 10}), 0, 1e-6);
}

TEST_F(Groups, APatternFollowsItsBodyThroughAnEdit) {
  ZavBody* before = Plate();
  // The same plate, 4 thicker: every hole is another face now.
  ZavBody* after = scene.Drilled(scene.Block(100, 50, 14), {{20, 25, 5}, {50, 25, 5}, {80, 25, 5}});
  // The journal is what ties the old faces to the new ones. Each old face is paired with the new
  // face found at its inner point, which works for the holes because they keep their axes and
  // radii.
  ZavHoxJournalList journal;
  ZavListPtrZavFace faces;
  before->GetAllFaces(faces);
  for (ZavFace* face : faces) journal.ReportModification(face, FaceAt(after, face->GetInnerPoint()));
  ASSERT_EQ(ZavCellManifoldsManager(after, {before}, &journal).CreateImageManifolds(), S_OK);

  // Navigators are made afresh on each call, so that the second call sees the updated reference.
  // Should there not be exactly one pattern, the area is 0 and the comparison fails without
  // reading past the end.
  const auto areaOfReference = [&] {
    const auto patterns = ZavDRepNavigator(after->GetLiveBody()).GetCellManifoldPatternNavigators();
    return patterns.size() == 1 ? patterns[0]->GetReferenceLiveBody()->GetBody()->GetArea() : 0;
  };
  // Carrying the pattern over leaves its reference as it was: a wall of radius 5 and height 10 has
  // 2 x pi x 5 x 10 = 314.159. Only the update below brings it to height 14, which gives 439.823.
  EXPECT_NEAR(areaOfReference(), 314.159, 0.001);
  ASSERT_EQ(ZavRiloPatternUtilities::UpdatePatternReferences(after), S_OK);
  EXPECT_NEAR(areaOfReference(), 439.823, 0.001);
  // The images are made for the new body without taking the pattern away from the old one.
  EXPECT_TRUE(ZavDRepNavigator(before->GetLiveBody()).LiveBodyHasPatterns());
}

TEST_F(Groups, APatternIsSavedWithItsFactory) {
  // Pointers mean nothing in the second factory, so the plate is found there by its tag, which has
  // to survive writing and reading.
  const unsigned long tag = Plate()->GetTag();
  std::stringstream file;
  scene.factory.Write(file);
  ZavGeoFactory other;
  other.Read(file);
  ZavBody* plate = other.FindByTag<ZavBody>(tag);
  const auto patterns = ZavDRepNavigator(plate->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  // The pattern alone is not enough: its reference body must come back as well, with the links
  // from the holes of the plate to it.
  ASSERT_NE(patterns[0]->GetReferenceLiveBody(), nullptr);
  EXPECT_NE(patterns[0]->GetReferenceCellManifold(plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {50, 20, 5}))),
            nullptr);
}

TEST_F(Groups, APatternGrowsWithABodyThatIsReadLarger) {
  const unsigned long tag = Plate()->GetTag();
  std::stringstream file;
  scene.factory.Write(file);
  ZavGeoFactory other;
  // The second argument scales all lengths by 2. The step of 30 becomes 60, the radius 5 becomes
  // 10, and the point 50, 20, 5 on the middle hole is now at 100, 40, 10.
  other.Read(file, 2);
  ZavBody* plate = other.FindByTag<ZavBody>(tag);
  const auto patterns = ZavDRepNavigator(plate->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_NEAR(patterns[0]->GetSpecification().GetTranslation().Norm(), 60, 1e-6);
  const auto* hole =
      ZavCast<ZavCanonicManifold>(plate->GetLiveBody()->GetDeclarativeManifold(FaceAt(plate, {100, 40, 10})));
  ASSERT_NE(hole, nullptr);
  EXPECT_NEAR(hole->GetRadius(), 10, 1e-6);
}

TEST_F(Groups, TellWhereInstancesWillBeWithTheValuesOfAnEdit) {
  ZavBody* plate = Plate();
  ZavListPtrZavCellManifoldGroup groups;
  plate->GetLiveBody()->GetCellManifoldGroups(groups);
  // The group of the whole row is the last one in the list. Its first value is the count and its
  // second the step, an order that the indices below rely on.
  const auto values = ZavfynManifoldEditorUtilities::CreateParameters(plate->GetLiveBody(), groups[groups.Size()]);
  values.at(0)->GetAs<ZavManifoldIntValue>()->SetValue(2);
  values.at(1)->GetAs<ZavManifoldVector>()->SetValue({25, 0, 0});
  ZavJexSpecInfra wanted;
  // The infrastructure takes plain pointers, so values has to outlive the questions asked below.
  // The number 7 must be the same here and in SetManifoldParameters, or the edit isn't found.
  for (const auto& value : values) wanted.AppendParameter(7, value.get());

  ZavCellManifoldPatternNavigator row(plate->GetLiveBody(), groups[groups.Size()]);
  row.SetManifoldParameters(&wanted, 7);
  std::vector<short> active;
  row.GetActiveInstances_EditionMode(active);
  EXPECT_EQ(active, (std::vector<short>{0, 1}));
  // The transformation leads from where an instance is now to where it will be, not from instance
  // 0. Instance 1 stands at 30 and is wanted at 25, so it moves by -5; the plate itself stays
  // unchanged.
  EXPECT_EQ(row.GetEditionTransformation(1).GetTranslation(), ZavMathVector(-5, 0, 0));
}

TEST_F(Groups, ValuesThatUsersCanEdit) {
  using Editor = ZavfynManifoldEditorUtilities;
  ZavBody* plate = Plate();
  ZavListPtrZavCellManifoldGroup groups;
  plate->GetLiveBody()->GetCellManifoldGroups(groups);
  const auto row = Editor::CreateParameters(plate->GetLiveBody(), groups[groups.Size()]);
  ASSERT_EQ(row.size(), 5u);  // how many, how far apart, and each of the three
  EXPECT_EQ(row[0]->GetAs<ZavManifoldIntValue>()->GetValue(), 3);
  EXPECT_EQ(row[1]->GetAs<ZavManifoldVector>()->GetValue(), ZavMathVector(30, 0, 0));
  const auto hole = Editor::CreateParameters(scene.FeatureAt(plate, {20, 20, 5}));
  ASSERT_EQ(hole.size(), 1u);
  // The single value of a hole is its radius, 5, not its diameter.
  EXPECT_NEAR(hole[0]->GetAsValue()->GetValue(), 5, 1e-9);

  // A record carries them to another session; lengths follow its scale.
  hole[0]->GetAsValue()->SetValue(6);
  ZavMathStream record;
  hole[0]->WriteParameter(record);
  row[0]->WriteParameter(record);
  // Records have no index here, so they are read in the order in which they were written: the hole
  // first, then the count of the row.
  ZavMathStream read(record.GetBytes());
  const auto again = Editor::ReadParameter(read, scene.factory);
  ASSERT_TRUE(again);
  EXPECT_TRUE(again->IsSameParameter(*hole[0]));
  // The mark that the value was edited, from 5 to 6, travels with the record. Scaling comes after
  // the comparison with the original, since it turns 6 into 12.
  EXPECT_TRUE(again->GetHasChanged());
  again->Scale(2);
  EXPECT_EQ(again->GetAsValue()->GetValue(), 12);
  EXPECT_EQ(Editor::ReadParameter(read, scene.factory)->GetAs<ZavManifoldIntValue>()->GetValue(), 3);
}

// A row of other holes is no pattern, and nothing is left behind.
TEST_F(Groups, WhatDoesNotRepeatIsNoPattern) {
  // With a step of 30 the second hole would have to be at x 50. It is at 52, so the declaration is
  // refused although both holes have the same radius.
  ZavBody* plate = scene.Recognised(scene.Drilled(scene.Block(100, 50, 10), {{20, 25, 5}, {52, 25, 5}}));
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(2, ZavMathVector(30, 0, 0), ZavPatternBuilding_Created));
  EXPECT_EQ(ZavRiloPatternUtilities::DeclarePattern(*plate->GetLiveBody(),
                                                    {{FaceAt(plate, {20, 20, 5}), FaceAt(plate, {20, 30, 5})},
                                                     {FaceAt(plate, {52, 20, 5}), FaceAt(plate, {52, 30, 5})}},
                                                    row),
            nullptr);
  EXPECT_FALSE(ZavDRepNavigator(plate->GetLiveBody()).LiveBodyHasPatterns());
}

// A plate bent over an edge: its outer side with a rounded edge, and the inner side 4 below it.
TEST_F(Groups, FromOneSideOfAWallToTheOther) {
  // Leaves an L of thickness 4: upright at x 0 to 4 and flat at z 46 to 50. The tool sticks out by
  // 1 at the open sides so that no faces coincide.
  ZavBody* wall = scene.Cut(scene.Block(50, 30, 50), scene.Block({4, -1, -1}, {51, 31, 46}));
  // Radii 6 and 2 differ by the thickness 4, which puts both axes at x 6, z 44. Other radii would
  // make the two rounds no offsets of each other.
  wall = scene.Recognised(scene.Filleted(scene.Filleted(wall, {EdgeAt{0, 15, 50}}, 6), {EdgeAt{4, 15, 46}}, 2));
  ZavLiveBody* live = wall->GetLiveBody();
  ZavBody* reference = nullptr;
  ZavHoxJournalList copied;
  // The copy is made before the groups are added, and the journal records which cell manifold of
  // the copy came from which one of the wall.
  ASSERT_EQ(live->Duplicate(&scene.factory, nullptr, reference, &copied), S_OK);

  const ZavCellManifoldGroupLayer* layer = ZavCellManifoldGroupLayerCatalog::GetCellManifoldOffsetLayer();
  // Groups are built from the bottom up, as each needs its children when it is made. The plain
  // pointer returned relies on the live body holding the group.
  const auto add = [&](const ZavListPtrZavCellManifold& own, const ZavListPtrZavCellManifoldGroup& children,
                       ZavManifoldAttribute* mark) {
    const auto group = std::make_shared<ZavCellManifoldGroup>(&scene.factory, 0, layer, own, children);
    group->SetManifoldAttribute(SharedPtr<ZavManifoldAttribute>::Take(mark).get());
    live->AddGroup(group);
    return group.get();
  };
  // The middle points lie on the rounds at 45 degrees: 6 - 6/√2 = 1.757 and 44 + 6/√2 = 48.243
  // outside, 4.586 and 45.414 with radius 2 inside.
  const ZavMathPoint sides[2][3] = {{{0, 15, 20}, {1.757, 15, 48.243}, {30, 15, 50}},
                                    {{4, 15, 20}, {4.586, 15, 45.414}, {30, 15, 46}}};
  ZavListPtrZavCellManifoldGroup skins;
  for (short side : {0, 1}) {
    ZavListPtrZavCellManifoldGroup parts;
    for (int i = 0; i < 3; ++i) {
      ZavListPtrZavGeometry original;
      // Both sides look up the copy of the outer face, so the inner one is described as that same
      // face moved by -4, and the outer one by 0.
      copied.FindLasts(live->GetCellManifold(FaceAt(wall, sides[0][i])), original);
      parts.Append(add(
          {live->GetCellManifold(FaceAt(wall, sides[side][i]))}, {},
          new ZavOffsetReferenceManifoldAttribute({ZavCast<ZavCellManifold>(original[1])}, side == 0, -4.0 * side)));
    }
    skins.Append(add({}, parts, new ZavOffsetManifoldAttribute(side)));
  }
  add({}, skins, new ZavOffsetManifoldSpecificationAttribute(2));

  const auto offsets = ZavDRepNavigator(live).GetCellManifoldOffsetNavigators();
  ASSERT_EQ(offsets.size(), 1u);
  const ZavCellManifoldOffsetNavigator& offset = *offsets[0];
  short skin = -1;
  EXPECT_TRUE(offset.BelongsToOffsetGroup(FaceAt(wall, {30, 15, 46}), &skin));
  EXPECT_EQ(skin, 1);
  EXPECT_EQ(offset.GetOffsetValue(1), -4);
  ZavListPtrZavEdge images;
  // The edge where the outer round meets the upright side lies at the height of the common axis,
  // 44, and so does its image on the inner side.
  ZavRiloOffsetUtilities::GetImageEdgesFromEdge(offset, EdgeNear(wall, {0, 15, 44}), 1, images);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_NEAR(images[1]->GetMiddlePoint().GetZ(), 44, 1e-6);

  // Both fillets turn about one axis, so the inner one is 4 smaller; it follows when the outer one is edited.
  ZavBoneFillet *outer = scene.FilletAt(wall, sides[0][1]), *inner = scene.FilletAt(wall, sides[1][1]);
  ASSERT_TRUE(outer && inner);
  const auto radiusOf = [](ZavBoneFillet* fillet) {
    return SharedPtr<ZavManifoldValue>::Take(
        new ZavManifoldValue(ZavManifoldParameter::FilletRadius, fillet, fillet->GetRadius()));
  };
  const auto outerRadius = radiusOf(outer), innerRadius = radiusOf(inner);
  outerRadius->SetValue(9);
  // The outer radius is wanted at 9 and the wall is 4 thick, so 5 is written into the inner
  // parameter. The fillets themselves aren't rebuilt.
  EXPECT_TRUE(ZavRiloOffsetUtilities::UpdateManifoldParameter(offset, 1, outerRadius.get(), innerRadius.get()));
  EXPECT_NEAR(innerRadius->GetValue(), 5, 1e-6);
}

// The other side of a chamfer has another length and another angle.
TEST_F(Groups, AChamferMeasuredFromItsOtherSideFollowsAcrossAWall) {
  ZavBody* wall = scene.Cut(scene.Block(50, 30, 50), scene.Block({4, -1, -1}, {51, 31, 46}));
  wall = scene.Recognised(scene.Chamfered(scene.Chamfered(wall, {EdgeAt{0, 15, 50}}, 6), {EdgeAt{4, 15, 46}}, 2));
  const auto at = [&](const ZavMathPoint& point) { return wall->GetLiveBody()->GetCellManifold(FaceAt(wall, point)); };
  ZavCellManifold* const outer[] = {at({0, 15, 20}), at({3, 15, 47}), at({30, 15, 50})};
  ZavCellManifold* const inner[] = {at({4, 15, 20}), at({5, 15, 45}), at({30, 15, 46})};
  ZavOffsetDeclaration sides(2);
  for (const int i : {0, 1, 2}) {
    sides.Append(0, {{outer[i]}, {outer[i]}, 0});
    sides.Append(1, {{inner[i]}, {outer[i]}, 4});
  }
  sides.AddTo(*wall->GetLiveBody(), {});
  const auto offsets = ZavDRepNavigator(wall->GetLiveBody()).GetCellManifoldOffsetNavigators();
  ASSERT_EQ(offsets.size(), 1u);

  // These chamfers carry values of their own instead of those of the wall. The edited one measures
  // its length on the flat side, the other on the upright side, so that neither length nor angle
  // can simply be copied.
  ZavBoneChamfer edited(&scene.factory, 0, {outer[1]}, {{outer[2]}, {outer[0]}, ZavDynChamfer_LengthAngle, 5, 30, 1});
  ZavBoneChamfer follows(&scene.factory, 0, {inner[1]}, {{inner[0]}, {inner[2]}, ZavDynChamfer_LengthAngle, 2, 45, -1});
  ZavListPtrZavManifoldParameter all;
  // The list holds plain pointers; this vector keeps the parameters alive until the end of the
  // test.
  std::vector<SharedPtr<ZavManifoldParameter>> parameters;
  for (ZavBoneChamfer* chamfer : {&edited, &follows})
    for (const auto& parameter : ZavfynManifoldEditorUtilities::CreateParameters(chamfer)) {
      parameters.push_back(parameter);
      all.Append(parameter.get());
    }
  ASSERT_EQ(all.Size(), 4);
  all[1]->GetAsValue()->SetValue(6);
  // The edited chamfer is 6 x sin 30 = 3 from its corner, and its offset 7. The inner corner, 4
  // further in both ways, is at 4 x (sin 30 + cos 30) = 5.464, which leaves 1.536. Divided by cos
  // 30 this gives 1.7735 along the upright side, where the angle is 90 - 30 = 60.
  EXPECT_TRUE(ZavRiloOffsetUtilities::UpdateManifoldParameter(*offsets[0], 1, all[1], all[3], all));
  EXPECT_NEAR(all[3]->GetAsValue()->GetValue(), 1.7735, 1e-4);
  EXPECT_NEAR(all[4]->GetAsValue()->GetValue(), 60, 1e-9);
}

// The body before an edit and the one after it are measured from one reference, which goes with the last of them.
TEST_F(Groups, WallsShareTheirReferenceAfterTheyWereSaved) {
  // One shared holder goes to both walls, and the tag is noted to find its body in the other
  // factory.
  const auto reference = SharedPtr<ZavOffsetReference>::Take(new ZavOffsetReference(scene.Block(100, 60, 10)));
  const unsigned long tag = reference->GetBody()->GetTag();
  std::vector<unsigned long> walls;
  for (const double length : {100, 110}) {
    ZavBody* wall = scene.Recognised(scene.Block(length, 60, 10));
    ZavOffsetDeclaration sides(2);
    for (const int side : {0, 1})
      sides.Append(side,
                   {{wall->GetLiveBody()->GetCellManifold(FaceAt(wall, {50, 30, 10.0 * side}))}, {}, 10.0 * side});
    sides.AddTo(*wall->GetLiveBody(), reference);
    walls.push_back(wall->GetTag());
  }
  std::stringstream file;
  scene.factory.Write(file);
  ZavGeoFactory other;
  other.Read(file);
  // Reading has to restore the sharing, not just the bodies: with one wall gone the reference must
  // remain, as the other still needs it.
  other.Remove(other.FindByTag<ZavBody>(walls[0]));
  EXPECT_NE(other.FindByTag<ZavBody>(tag), nullptr);
  other.Remove(other.FindByTag<ZavBody>(walls[1]));
  EXPECT_EQ(other.FindByTag<ZavBody>(tag), nullptr);
}

TEST_F(Groups, HolesAndPocketsAreReadAsFeatures) {
  // The plate is 20 thick. The wide step takes the upper 5 of the through hole, the blind hole
  // goes from 20 down to 8, and the pocket has its floor at 14, so it is 6 deep.
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 20), {{20, 30, 5}});
  plate = scene.Cut(plate, scene.Cylinder(20, 30, 9, 5, 15));         // a stepped hole
  plate = scene.Cut(plate, scene.Cylinder(80, 45, 4, 12, 8));         // a blind one
  plate = scene.Cut(plate, scene.Block({45, 10, 14}, {70, 25, 30}));  // a pocket
  const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plate));
  // The agents decide what is recognised, so both have to be added before Run.
  op->AddDeclarativeManifoldAgent(std::make_unique<ZavHoleManifoldCreator>());
  op->AddDeclarativeManifoldAgent(std::make_unique<ZavPadPocketManifoldCreator>());
  ASSERT_EQ(op->Run(), 0);

  std::vector<std::string> found;
  for (const auto& group :
       ZavPJexCreateDRepNavigatorInterface(&scene.configuration, op->GetResult())->GetGroupNavigators()) {
    // A group that is neither hole nor pocket stays a question mark and makes the comparison fail,
    // as would one too many.
    char text[99] = "?";
    if (const auto* hole = group->GetAsHoleNavigatorInterface())
      snprintf(text, sizeof text, "hole %d %.0f %.0f deep %.0f %s %.0f", hole->GetDeclarativeType(),
               hole->GetDiameter(), hole->GetSecondDiameter(), hole->GetDepth(),
               hole->IsThrough() ? "through" : "blind", hole->GetAxis().GetDirection().GetZ());
    if (const auto* pocket = group->GetAsPadPocketNavigatorInterface())
      snprintf(text, sizeof text, "pocket %d deep %.0f", pocket->GetPadPocketType(), pocket->GetDepth());
    found.push_back(text);
  }
  // The order of the groups is left open. The last number of a hole is the z of its axis: -1
  // points from the mouth at the top into the plate.
  EXPECT_THAT(found, testing::UnorderedElementsAre("hole 13 10 18 deep 20 through -1", "hole 11 8 8 deep 12 blind -1",
                                                   "pocket 2 deep 6"));
}

}  // namespace
