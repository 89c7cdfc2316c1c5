// Bodies whose points go where a map says.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavError.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"

namespace {

// Makes a map out of a lambda, whose type is deduced from the constructor argument. The function
// is kept by value, but whatever it captures by reference must outlive the map.
template <class Function>
struct MapOf : ZavSpaceDeformationTopoMap {
  explicit MapOf(Function given) : function(given) {}
  ZavMathPoint Map(const ZavMathPoint& point) const override {
    return function(point.GetX(), point.GetY(), point.GetZ());
  }
  Function function;
};

class Deformation : public testing::Test {
 protected:
  // The map is a local that the operator gets by address, so it has to stay until the run is over.
  // The result is used after both have gone.
  template <class Function>
  ZavBody* Deform(ZavBody* body, Function function) {
    const MapOf map(function);
    const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, body, &map);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    return op->GetResult();
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

TEST_F(Deformation, FollowsTheMap) {
  EXPECT_TRUE(IsSolid(Deform(block,
                             [](double x, double y, double z) {
                               // The section grows from 1 at the floor to 1.5 at the top, so the
                               // volume is 6000 * 80 / 3 * (1.5^3 - 1) = 380000.
                               const double wider = 1 + z / 80;
                               return ZavMathPoint(x * wider, y * wider, z);
                             }),
                      380000, 6));
  EXPECT_TRUE(IsSolid(Deform(block, [](double x, double y, double z) { return ZavMathPoint(x, y, z); }), 240000, 6));
  // A mirror that also bends.
  EXPECT_TRUE(IsSolid(Deform(block, [](double x, double y, double z) { return ZavMathPoint(-x, y, z + x * x / 500); }),
                      240000, 6, 1));
  // A turn about z that grows with the height keeps the volume.
  const auto twist = [](double x, double y, double z) {
    const double angle = z / 100, c = std::cos(angle), s = std::sin(angle);
    return ZavMathPoint(c * x - s * y, s * x + c * y, z);
  };
  // The bore takes away 100 * pi * 40 = 4000 * pi. Its wall consists of two halves, which gives 6
  // + 2 = 8 faces.
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 10}});
  EXPECT_TRUE(IsSolid(Deform(plate, twist), 240000 - std::numbers::pi * 4000, 8, 1));
}

TEST_F(Deformation, RefusesMapsThatFoldTheBody) {
  const struct {
    const char* what;
    // std::function gives the lambdas one common type, so that they fit into one table.
    std::function<ZavMathPoint(double, double, double)> map;
  } cases[] = {{"back on itself", [](double x, double y, double z) { return ZavMathPoint(std::abs(x - 30), y, z); }},
               {"in waves", [](double x, double y, double z) { return ZavMathPoint(x + 30 * std::sin(x / 8), y, z); }},
               {"its top below its floor",
                [](double x, double y, double z) { return ZavMathPoint(x, y, z > 20 ? z - 60 : z); }}};
  for (const auto& [what, function] : cases) {
    const MapOf map(function);
    const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, block, &map);
    // All three maps turn the order of points round somewhere. The wave has a slope of 1 + 30 / 8
    // * cos(x / 8), which falls to -2.75; the last map takes the top from z = 40 to -20, under the
    // floor at 0.
    EXPECT_NE(op->Run(), 0) << what;
    EXPECT_FALSE(op->GetResult()) << what;
  }
}

TEST_F(Deformation, AlsoTakesSkins) {
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(block, {50, 30, 0}), FaceAt(block, {0, 30, 20})}, block);
  const auto fold = [](double x, double y, double z) { return ZavMathPoint(x + z, 2 * y, z - x / 2); };
  const ZavBody* folded = Deform(skin, fold);
  // On the floor x is stretched by sqrt(1 + 1 / 4), on the side z by sqrt(2), and y doubles from
  // 60 to 120 on both. As the map is linear, planes stay planes.
  EXPECT_NEAR(Area(folded), 120 * 100 * std::sqrt(1.25) + 120 * 40 * std::sqrt(2), 0.01);
  EXPECT_TRUE(FaceAt(folded, fold(50, 30, 0))->GetSurface()->IsPlane());
}

TEST_F(Deformation, OfAffineMapsIsExact) {
  const auto shear = [](double x, double y, double z) { return ZavMathPoint(2 * x, y + z, z); };
  ZavBody* sheared = Deform(scene.Cylinder(0, 0, 10, 20), shear);
  EXPECT_TRUE(IsValid(sheared));
  ZavListPtrZavFace faces;
  sheared->GetAllFaces(faces);
  EXPECT_EQ(faces.Size(), 4);
  for (double angle = 0.1; angle < 6; angle += 0.7) {
    // Points on the old wall at height 7 are sent through the same map. They must lie on the new
    // surface within 1e-9, so a mere approximation of the ellipse would not do.
    const ZavMathPoint there = shear(10 * std::cos(angle), 10 * std::sin(angle), 7);
    ZavSurParam at;
    ASSERT_TRUE(FaceAt(sheared, there)->GetSurface()->GetParamOfPoint(there, at));
    EXPECT_NEAR(FaceAt(sheared, there)->GetSurface()->EvalPoint(at).DistanceTo(there), 0, 1e-9);
  }
}

// Twice as wide above as below.
const MapOf Widening([](double x, double y, double z) {
  const double wider = 1 + z / 40;
  return ZavMathPoint(x * wider, y * wider, z);
});

TEST_F(Deformation, LeavesPlainFormsAndWhatDoesNotMove) {
  // A pocket at one end; from x = 50 on, the plate bends up.
  ZavBody* plate = scene.Cut(scene.Drilled(block, {{80, 30, 5}}), scene.Block({10, 10, 30}, {30, 50, 50}));
  // The bend starts with slope and curvature 0 at x = 50. It lifts points by 30^4 / 1e6 = 0.81 at
  // x = 80 and by 50^4 / 1e6 = 6.25 at the end, hence the heights 40.81 and 26.25 below.
  const auto bend = [](double x, double y, double z) {
    return ZavMathPoint(x, y, z + (x > 50 ? std::pow(x - 50, 4) / 1e6 : 0));
  };
  const ZavBody* bent = Deform(plate, bend);
  // Asks for the very face of the input, not for an equal one: what does not move is not built
  // again.
  EXPECT_TRUE(bent->Contains(FaceAt(plate, {20, 30, 30}))) << "the floor of the pocket";
  EXPECT_TRUE(FaceAt(bent, {100, 30, 26.25})->GetSurface()->IsPlane());
  EXPECT_FALSE(FaceAt(bent, {80, 10, 40.81})->GetSurface()->IsPlane());
  // The block has 6 faces, the hole 2 halves and the pocket 4 walls and a floor.
  EXPECT_EQ(Deform(plate, [](double x, double y, double z) { return ZavMathPoint(x, y, z); })->GetNbCells(2), 13);
}

TEST_F(Deformation, KeepsRigidZones) {
  ZavBody* plate = scene.Drilled(block, {{30, 30, 5}});
  ZavBody* hole = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(plate, {35, 30, 20})}, plate);
  const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, plate, &Widening);
  // Without this zone the map would widen the hole towards the top, and its wall would no longer
  // be a cylinder.
  op->SetSubBodiesToMove(hole);
  // Written before the run but after the zone was set, so the replay has to bring the zone back
  // too.
  ZavMathStream record;
  op->WriteInput(record);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsValid(op->GetResult()));
  ZavListPtrZavFace faces;
  op->GetResult()->GetAllFaces(faces);
  int halves = 0;
  for (const ZavFace* face : faces) halves += face->GetSurface()->GetType() == ZavTypeId_Cylinder;
  EXPECT_EQ(halves, 2);
  EXPECT_TRUE(op->GetNotKeptRigidZones().IsEmpty());
  EXPECT_TRUE(op->GetRigidZonesWithSmoothCommonEdges().IsEmpty());
  ZavListPtrZavEdge spoilt;
  EXPECT_EQ(op->GetOpenEdges(spoilt) + op->GetSharpEdges(spoilt), 0);
  EXPECT_TRUE(spoilt.IsEmpty());
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeTopDeformation), Volume(op->GetResult()), 0.1);

  ZavBody* other = scene.Block(5, 5, 10);
  // The face belongs to another body. The run still succeeds and reports that zone as not kept.
  op->SetSubBodiesToMove(ZavfynBodyUtil::CreateBodyByExtract({FaceAt(other, {5, 2, 5})}, other));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetNotKeptRigidZones().Size(), 1) << "it is none of this plate";
}

// Of parts from elsewhere, whose fillets are found on the way.
TEST_F(Deformation, BuildsFilletsAnewOnImportedBodies) {
  ZavDRepBehavior imported(nullptr, ZavDRepBehavior::DirectEditingOfImports);
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, round, &Widening);
  for (ZavDRepBehavior* behavior : {&scene.behavior, &imported}) {
    op->SetDRepBehavior(behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult()));
    // The fillet has radius 5, so its middle lies at y = 5 - 5 / sqrt(2) = 1.46 and z = 38.54. The
    // map leaves y = 0 and z = 40 in place, so a fillet built anew is found at the same spot. Only
    // the behaviour for imports gives a cylinder there.
    const int type = FaceAt(op->GetResult(), {100, 1.46, 38.54})->GetSurface()->GetType();
    EXPECT_EQ(type == ZavTypeId_Cylinder, behavior == &imported);
  }
}

TEST_F(Deformation, LeavesItsBestResultWhenItIsStopped) {
  ZavRiloShapeRunOptions options;
  options.SetBestResultAsked(true);
  for (const int stop : {7000012, 7000001}) {  // before and after fillets came off
    SCOPED_TRACE(stop);
    const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, block, &Widening);
    op->SetRunOptions(&options);
    // The run is interrupted at the one checkpoint for which this returns true. As the best result
    // is asked for, Run must still report success.
    op->GetLiveImplementation()->GetPersistentContext()->SetInterruptCallback(
        [=](int checkpoint) { return checkpoint == stop; });
    ASSERT_EQ(op->Run(), 0);
    // Widening doubles the section at z = 40, so the volume is 6000 * 40 / 3 * (2^3 - 1) = 560000.
    EXPECT_TRUE(IsSolid(op->GetResult(), 560000, 6));
    op->SetRunOptions(nullptr);
  }
}

TEST_F(Deformation, TellsHowWellFacesMeet) {
  ZavBody* plate = scene.Drilled(block, {{50, 30, 10}});
  const MapOf wave(
      [](double x, double y, double z) { return ZavMathPoint(x, y, z + 3 * std::sin(x / 5) * std::cos(y / 7)); });
  for (const double tolerance : {0., 1.}) {
    const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, plate, &wave);
    const ZavApproxStrategy strategy{tolerance};
    op->SetApproxStrategy(&strategy);
    op->SetWarningForNewGap();
    ZavEdge* edge = EdgeNear(plate, {50, 40, 40});
    double gap = -1, bend = -1;
    // Errors are measured by the run, so before it the question is answered with 1. Afterwards the
    // edge of the input body still serves as the key.
    EXPECT_EQ(op->G0MaxError(edge, gap), 1) << "before a run";
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->G0MaxError(edge, gap), 0);
    EXPECT_EQ(op->G1MaxError(edge, bend), 0);
    ZavListPtrZavEdge open;
    op->GetOpenEdges(open);
    // With tolerance 0 the faces meet within 0.001, no edge is open and no warning is left. With 1
    // all three turn round.
    EXPECT_EQ(gap <= 0.001, tolerance == 0) << gap;
    EXPECT_EQ(open.IsEmpty(), tolerance == 0);
    EXPECT_EQ(op->GetLastWarning() == nullptr, tolerance == 0);
    // The wave moves points along z only, so the wall of the hole stays upright. The top tilts by
    // at most atan(3 / 5) = 0.54, which is within 0.7.
    EXPECT_NEAR(bend, std::numbers::pi / 2, 0.7) << "it was a right angle";
  }
}

TEST_F(Deformation, IsRefusedWhereTheBodyWouldRunIntoItself) {
  ZavBody* bar = scene.Block(200, 5, 5);
  const struct {
    const char* what;
    double turns, wider, aside;  // by the other end
    bool isRefused;
  } cases[] = {{"a ring that stays open", 0.95, 0, 0, false},
               {"a ring whose ends lie in each other", 1.2, 0, 0, true},
               {"more than once around", 2.5, 0, 0, true},
               {"a spiral that is too tight", 1.5, 2, 0, true},
               {"a spiral", 1.5, 12, 0, false},
               {"a spring", 1.2, 0, 12, false}};
  for (const auto& [what, turns, wider, aside, isRefused] : cases) {
    const auto rollUp = MapOf([&](double x, double y, double z) {
      // The bar is 5 thick, so after one turn it must have moved by more than that. With 1.5 turns
      // a growth of 2 gives 1.33 and clashes, 12 gives 8 and passes. The spring moves aside by 12
      // / 1.2 = 10 in one turn, more than its width of 5.
      const double part = x / 200, angle = part * turns * 2 * std::numbers::pi, radius = 10 + z + part * wider;
      return ZavMathPoint(radius * std::cos(angle), y + part * aside, radius * std::sin(angle));
    });
    const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, bar, &rollUp);
    EXPECT_EQ(op->Run() != 0, isRefused) << what;
    EXPECT_EQ(op->GetResult() == nullptr, isRefused) << what;
  }
}

TEST_F(Deformation, IsRefusedWithoutAMap) {
  // A missing map is accepted when the operator is made. It is the run that fails, with a text and
  // without a result.
  const ZavSpaceDeformationTopoMap* const none = nullptr;
  const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, block, none);
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  EXPECT_FALSE(op->GetLastErrorText().empty());
}

}  // namespace
