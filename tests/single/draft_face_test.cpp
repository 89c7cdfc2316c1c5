/*
 * Leans faces of small solids with the single draft operator and compares each result with a
 * volume worked out by hand. Draft() ties an operator to the fixture's scene and to one input
 * domain; the test then runs it before asking for the result. The last test writes an operator's
 * input to a stream, in the current layout and in three older ones, and measures what the replay
 * builds.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "RecordToRead.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavMathStream.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"

namespace {

constexpr double FiveDegrees = 5 * ZavDegreeToRadian;
// Hinged at z = 0, the side at x = 100 moves in by 40 * tan(5 degrees) = 3.5 at the top; the
// triangle lost, 0.5 * 40 * 3.5 = 70, runs along 60 of depth, about 4200 in all.
const double Wedge = 0.5 * 40 * 40 * std::tan(FiveDegrees) * 60;  // that a side of the block loses

class SingleDraft : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeSingleDraftFaceOpe> Draft(ZavBody* body, const ZavfynDraftInputData::Data& domain) {
    auto op = ZavCreateRiloShapeSingleDraftFaceOpe(&scene.factory, &scene.topData, body);
    op->SetDRepBehavior(&scene.behavior);
    op->AppendInputDomain(domain);
    return op;
  }
  // The order of the members matters: scene builds block, and side and ground are looked up on
  // block.
  RecognisedScene scene;
  ZavBody* block = scene.Recognised(scene.Block(100, 60, 40));
  ZavListPtrZavFace side{FaceAt(block, {100, 30, 20})}, ground{FaceAt(block, {50, 30, 0})};
};

}  // namespace

TEST_F(SingleDraft, HingesOnFacesEdgesOrAPlane) {
  // All four describe the same wedge; in the last, direction and angle both change sign, which
  // cancels out.
  const ZavfynDraftInputData::Data cases[] = {
      {side, {0, 0, 1}, FiveDegrees, ground},
      {side, {0, 0, 1}, FiveDegrees, {}, {EdgeNear(block, {100, 30, 0})}},
      {side, {0, 0, 1}, FiveDegrees, {}, {}, ZavMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})},
      {side, {0, 0, -1}, -FiveDegrees, ground},
  };
  for (const auto& domain : cases) {
    const auto op = Draft(block, domain);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), 240000 - Wedge, 0.01);
    const ZavLiveBody* live = op->GetResult()->GetLiveBody();
    ASSERT_TRUE(live);
    // Halfway up, the leaning face has moved in by 20 * tan(5 degrees) = 1.75, hence x = 98.25.
    const auto* draft =
        ZavCast<ZavDraftManifold>(live->GetDeclarativeManifold(FaceAt(op->GetResult(), {98.25, 30, 20})));
    ASSERT_TRUE(draft);
    EXPECT_NEAR(std::abs(draft->GetDraftAngle()), FiveDegrees, 1e-9);
  }
}

TEST_F(SingleDraft, TakesTheFilletsBesideAFaceAlong) {
  ZavBody* rounded = scene.Recognised(scene.Filleted(block, {{100, 0, 20}}, 5));
  const auto op =
      Draft(rounded, {{FaceAt(rounded, {100, 30, 20})}, {0, 0, 1}, FiveDegrees, {FaceAt(rounded, {50, 30, 0})}});
  ASSERT_EQ(op->Run(), 0);
  // When the fillet moves with the side and keeps its radius, a horizontal section loses the same
  // strip, 60 long, as on the sharp block. The seventh face is the fillet.
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(rounded) - Wedge, 7, 10));
}

TEST_F(SingleDraft, AllInstancesOfAPatternLeanWhenOneDoes) {
  ZavBody* plate = scene.Recognised(scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {40, 30, 5}, {60, 30, 5}}));
  std::vector<ZavListPtrZavFace> holes;
  for (const double x : {20, 40, 60}) holes.push_back({FaceAt(plate, {x, 25, 5}), FaceAt(plate, {x, 35, 5})});
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(20, 0, 0), ZavPatternBuilding_Created));
  ASSERT_TRUE(ZavRiloPatternUtilities::DeclarePattern(*plate->GetLiveBody(), holes, row));
  // Picks one half of the middle hole; its other half and both other holes have to follow.
  const auto op = Draft(plate, {{FaceAt(plate, {40, 35, 5})}, {0, 0, 1}, FiveDegrees, {FaceAt(plate, {1, 1, 0})}});
  ASSERT_EQ(op->Run(), 0);
  // A hole turns into a cone of radius 5 at the neutral bottom and about 5.875 at the top, whose
  // volume is pi * h / 3 * (r * r + r * R + R * R).
  const double top = 5 + 10 * std::tan(FiveDegrees);
  EXPECT_NEAR(Volume(op->GetResult()), 60000 - 3 * M_PI * 10 / 3 * (25 + 5 * top + top * top), 0.01);
}

TEST_F(SingleDraft, HingesOnTheEdgeOfARoundNeutralFace) {
  ZavBody* notched = scene.Recognised(scene.Cut(block, scene.Cylinder(0, 0, 20, 40)));
  const auto op =
      Draft(notched, {{FaceAt(notched, {0, 40, 20})}, {0, 1, 0}, FiveDegrees, {FaceAt(notched, {14, 14, 20})}});
  ASSERT_EQ(op->Run(), 0);
  // The hinge is the line x = 0, y = 20, where the notch meets the face; from there the face runs
  // 40 along y and is 40 high.
  EXPECT_NEAR(Volume(op->GetResult()), Volume(notched) - 0.5 * 40 * 40 * std::tan(FiveDegrees) * 40, 0.01);
}

TEST_F(SingleDraft, RefusesFacesWithoutHinge) {
  EXPECT_NE(Draft(block, {side, {0, 0, 1}, 0.1, {}, {EdgeNear(block, {0, 30, 0})}})->Run(), 0);
}

TEST_F(SingleDraft, RecordsOfAllVersionsRunAgain) {
  const auto op = Draft(block, {side, {0, 0, 1}, FiveDegrees, ground});
  ASSERT_EQ(op->Run(), 0);
  ZavMathStream record;
  op->WriteInput(record);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeSingleDraftFace), Volume(op->GetResult()), 1e-6);

  class OldRecord : public ZavRiloShapeSingleDraftFaceImpl {
   public:
    OldRecord(Scene& scene, ZavBody* block, ZavFace* side, ZavFace* ground, short version)
        : ZavRiloShapeSingleDraftFaceImpl(&scene.factory, ZavListPtrZavBody{block}, &scene.configuration),
          _Side(side),
          _Ground(ground),
          _Hinge(EdgeNear(block, {0, 30, 0})),
          _Version(version) {}
    void WriteInput(ZavMathStream& out) override {
      ZavRiloShapeSingleModifyFaceImpl::WriteInput(out);
      out.OpenWriteStreamHeader(1, "");
      out.WriteShort(_Version, "iVersion");
      out.WriteLong(1, "NbFacesToDraft"), out.WriteObject(_Side, "");
      out.WriteDouble(FiveDegrees, "Angle");
      out.WriteShort(1, ""), out.Write(ZavMathDirection(0, 0, 1), "");
      out.WriteLong(0, "");
      out.WriteLong(1, ""), out.WriteObject(_Ground, "");
      out.WriteShort(0, "");
      // This edge does not touch the side, so it cannot be the hinge. The volume expected is the
      // same for all three versions, so the ground face must decide.
      if (_Version >= 2) out.WriteObjects(ZavListPtrZavEdge{_Hinge}, "");
      if (_Version >= 3) {
        ZavOperatorRecord draft(out);
        draft.Version(1), draft.Count(1, "nbDraftInputData");
        ZavfynDraftInputData::Data{{_Side}, {0, 0, 1}, FiveDegrees, {_Ground}}.Exchange(draft);
      }
      out.CloseWriteStreamHeader();
    }

   private:
    ZavFace *_Side, *_Ground;
    ZavEdge* _Hinge;
    short _Version;
  };
  for (const short version : {1, 2, 3}) {
    SCOPED_TRACE(version);
    ZavMathStream old;
    OldRecord(scene, block, side[1], ground[1], version).WriteInput(old);
    EXPECT_NEAR(VolumeOfReplay(old, ZavLoadRiloShapeSingleDraftFace), 240000 - Wedge, 0.01);
  }
}
