// Every method of the builder makes what it is named after. Rows that are left out here have a test of their own.

#include "Builder.h"

#include <gtest/gtest.h>

#include "ZavDRepCreator.h"
#include "ZavError.h"
#include "ZavIPJexBRepToDRepOperator.h"
#include "ZavIPJexContextualFeatureFollower.h"
#include "ZavIPJexContextualRedo.h"
#include "ZavIPJexContextualRemove.h"
#include "ZavIPJexDeclarativeOperator.h"
#include "ZavIPJexDefeatureOpe.h"
#include "ZavIPJexManifoldEditor.h"
#include "ZavIPJexRefeatureOpe.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPJexfynAutoPartitioningOpe.h"
#include "ZavIPRiloExtrudeOpe.h"
#include "ZavIPRiloSelectionAnalyzerOpe.h"
#include "ZavIPRiloShapeAdvancedStampOpe.h"
#include "ZavIPRiloShapeChamferOpe.h"
#include "ZavIPRiloShapeCircularShapeOpe.h"
#include "ZavIPRiloShapeClashStatusOpe.h"
#include "ZavIPRiloShapeCloseOperator.h"
#include "ZavIPRiloShapeCornerFaceOpe.h"
#include "ZavIPRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavIPRiloShapeDRepGroupOpe.h"
#include "ZavIPRiloShapeDraftFaceOpe.h"
#include "ZavIPRiloShapeEraseFaceOpe.h"
#include "ZavIPRiloShapeExtrapolOpe.h"
#include "ZavIPRiloShapeFillOpe.h"
#include "ZavIPRiloShapeFilletOpe.h"
#include "ZavIPRiloShapeParallelOpe.h"
#include "ZavIPRiloShapePatternDRepCreatorOpe.h"
#include "ZavIPRiloShapeReplaceFaceOpe.h"
#include "ZavIPRiloShapeRunnerOpe.h"
#include "ZavIPRiloShapeSolveClashOpe.h"
#include "ZavIPRiloShapeSolveSystemOpe.h"
#include "ZavIPRiloShapeSplitOpe.h"
#include "ZavIPRiloShapeThicknessFaceOpe.h"
#include "ZavIPRiloShapeTransformFaceOpe.h"
#include "ZavIPRiloShapeValidateOpe.h"
#include "ZavIPRiloShapeVariationalTransformCellOpe.h"
#include "ZavIPRiloTopDeformationOpe.h"
#include "ZavLiveBody.h"
#include "ZavMathPlane.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopDeformation.h"
#include "ZavfynBodyUtil.h"

namespace {

// The fixture asks the builder for one operator after the other and passes each to Expect, which
// examines and then releases it. Operators that a test goes on to use are wrapped in Held instead
// and do not pass through Expect. Many methods exist in a form with pointers and one with
// references, so the tests call them with `factory` and `data` as well as with `f` and `d`. Most
// calls check creation only; where something is run, its results are read after Run has returned
// 0.
class Builder : public BuilderTest {
 protected:
  // Every call has a number; each must give an operator of the interface that it promises, held once.
  template <class Interface>
  void Expect(Interface* op) {
    // The number tells which of many similar calls failed. Only calls of Expect count: in
    // MakesOperatorsOnBodies the variational operator made with `true` is number 7, the held `fix`
    // has none, and the first thickness operator is number 8.
    SCOPED_TRACE(testing::Message() << "operator " << ++count);
    // A null operator ends only this call of Expect, before the lines below use it. The test goes
    // on with its next operator.
    ASSERT_TRUE(op);
    // Interface is deduced from the return type of the builder's method, so this compares the
    // promised interface with the one that the object reports when it runs. Addresses are
    // compared, hence a derived interface would not pass.
    EXPECT_EQ(&op->GetItfMetaClass(), &Interface::ItfMetaClass);
    // This looks behind the interface, at the operator itself. Its class may be the one that the
    // interface names or one derived from it.
    EXPECT_TRUE(
        op->GetInternalData().GetObject()->GetMetaClass().IsAKindOf(Interface::ItfMetaClass.GetOperatorClass()));
    EXPECT_TRUE(op->GetOperatorId());
    // The count must fall from one to zero. A second holder would leave 1 and fail here. The
    // operator must not be used after this line.
    EXPECT_EQ(op->Release(), 0u);
  }
  // Googletest makes a new fixture for each test, so the numbers start again at 1 in each.
  int count = 0;
  ZavGeoFactory& f = scene.factory;
  const ZavTopData& d = scene.topData;
  // The point is the middle of the upper face of the block, which measures 100 by 60 by 40. These
  // initializers run while the fixture is constructed, so `block` has to exist by the end of the
  // base class's constructor; its SetUp would be too late.
  ZavListPtrZavFace top{FaceAt(block, {50, 30, 40})};
  // The middle of the upper edge at y = 0, which borders the face in `top`.
  ZavListPtrZavEdge edge{EdgeNear(block, {50, 0, 40})};
};

TEST_F(Builder, MakesOperatorsOnBodies) {
  // A body made of the upper face alone, for the operators below that are given a skin or a second
  // body. Lists count from 1, so `top[1]` is their first and here their only element.
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({top[1]}, block);
  ZavBody& b = *block;
  const auto none = ZavRiloShapeRevolPrismMode_None;
  Expect(builder->CreateRiloShapeTransformFaceOpe(factory, data, block, top, Up(1), none));
  Expect(builder->CreateRiloShapeTransformFaceOpe(f, d, b, top, Up(1), none));
  // A body takes the place of the face list here, which selects another form of the method.
  Expect(builder->CreateRiloShapeTransformFaceOpe(factory, data, block, scene.Block(5, 5, 50), Up(1), 0));
  Expect(builder->CreateRiloShapeTransformFaceOpe(factory, data, block, Up(1)));
  Expect(builder->CreateRiloExtrudeOpe(factory, data, Up(1), ZavRiloShapeRevolPrismMode_Prism));
  // The last argument decides between the forms: a transformation here, a yes or no in the next
  // call.
  Expect(builder->CreateRiloShapeVariationalTransformCellOpe(factory, data, block, {edge[1]}, Up(1)));
  Expect(builder->CreateRiloShapeVariationalTransformCellOpe(factory, data, block, {edge[1]}, true));
  // Held and not passed to Expect, because the operator has to survive until the call below.
  const auto fix = Held(builder->CreateRiloShapeVariationalTransformCellOpe(factory, data, block, {edge[1]}, true,
                                                                            ZavRiloShapeRevolPrismMode_Prism));
  // The mode given at creation is what this call depends on. Whoever drops it above has to expect
  // a refusal here.
  EXPECT_EQ(fix->SetBothSideParam(true, ZavMathPlane()), S_OK) << "refused without mode";
  Expect(builder->CreateRiloShapeThicknessFaceOpe(f, d, b, top));
  Expect(builder->CreateRiloShapeThicknessFaceOpe(factory, data, block, top, 1));
  Expect(builder->CreateRiloShapeThicknessFaceOpe(f, d, b, top, 1));
  Expect(builder->CreateRiloShapeDraftFaceOpe(factory, data, block));
  Expect(builder->CreateRiloShapeDraftFaceOpe(f, d, b));
  Expect(builder->CreateRiloShapeDraftFaceOpe(factory, data, block, top, 0.1));
  Expect(builder->CreateRiloShapeDraftFaceOpe(f, d, b, top, 0.1));
  Expect(builder->CreateRiloShapeEraseFaceOpe(factory, data, block, top));
  Expect(builder->CreateRiloShapeEraseFaceOpe(f, d, b, top));
  Expect(builder->CreateRiloShapeReplaceFaceOpe(factory, data, block, top));
  Expect(builder->CreateRiloShapeSplitOpe(factory, data, block, skin, ZavDynSplit_BothSides, ZavDynSelection_KeptSide,
                                          ZavDynExtrapolation_None));
  Expect(builder->CreateRiloShapeCircularShapeOpe(f, d, b));
  Expect(builder->CreateRiloShapeCircularShapeOpe(f, d, b, top, 1, true));
  Expect(builder->CreateRiloShapeCircularShapeOpe(f, d, b, top, 1));
  Expect(builder->CreateRiloShapeFilletOpe(factory, data, block));
  Expect(builder->CreateRiloShapeFilletOpe(factory, data, block, edge));
  Expect(builder->CreateRiloShapeChamferOpe(factory, data, block));
  Expect(builder->CreateRiloShapeChamferOpe(factory, data, block, edge, {}, ZavDynChamfer_TwoLengths, 1, 1));
  // Domains count from 1 as well, so this is the first one of the skin.
  Expect(builder->CreateRiloShapeCloseOperator(factory, data, skin, {skin->GetDomain(1)}));
  Expect(builder->CreateRiloShapeFillOpe(factory, data, ZavTopologicalFillType_analytic));
  Expect(builder->CreateRiloShapeParallelOpe(factory, data));
  Expect(builder->CreateRiloShapeExtrapolOpe(factory, data, skin));
  Expect(builder->CreateRiloShapeExtrapolOpe(f, d, *skin));
  Expect(builder->CreateRiloShapeCornerFaceOpe(factory, data, skin));
  Expect(builder->CreateRiloShapeCornerFaceOpe(f, d, *skin));
  Expect(builder->CreateRiloShapeValidate(factory, data, {block, skin}));
  Expect(builder->CreateRiloShapeValidateForDraw(factory, data, {block}, skin));
  Expect(builder->CreateRefeatureOpe(factory, data, block));
  // Made once without the last argument and once with an empty one; both have to give an operator.
  Expect(builder->CreatefynAutoPartitioningOpe(f, d, b));
  Expect(builder->CreatefynAutoPartitioningOpe(f, d, b, {}));
  Expect(builder->CreateAdvancedBRepToDRepOperator(factory, data, block, ZavDRepBehavior::Patterns));
  Expect(builder->CreateRiloShapeDRepDependencyUpdaterOpe(factory, data, block, top));
  Expect(builder->CreateRiloShapeDRepGroupOpe(factory, data, block));
  Expect(builder->CreateRiloShapeAdvancedStampOpe(factory, data, skin, 1, true, {0, 0, 1}, 0.1, 8));
  Expect(builder->CreateRiloShapePatternDRepCreatorOpe(factory, data, block, skin, &scene.journal, 3, Up(1), 3));
  Expect(builder->CreateRiloShapePatternDRepCreatorOpe(factory, data, block, skin, &scene.journal, 3, Up(1)));
  Expect(builder->CreateRiloSelectionAnalyzer(factory, data));
  // The operator is given the address of this list, one list for the one body. It must live as
  // long as the operator, which Expect releases within the same statement.
  ZavListPtrZavCell picked{top[1]};
  Expect(builder->CreateRiloSelectionAnalyzer(factory, data, {block}, {&picked}));
  // A deformation that leaves every point where it is. Nothing is run here, so it only has to be
  // an object of the right class.
  struct Still : ZavSpaceDeformationTopoMap {
    ZavMathPoint Map(const ZavMathPoint& point) const override { return point; }
  } still;
  Expect(builder->CreateRiloTopDeformationOpe(factory, data, block, &still));
  Expect(builder->CreateRiloTopDeformationOpe(f, d, b, &still));
  // It has no map to give, so the operators below can be made only if their creation does without
  // one.
  struct Definition : ZavSpaceDeformationMapDefine {
    const ZavSpaceDeformationTopoMap* GetTopoMap() const override { return nullptr; }
  } definition;
  Expect(builder->CreateRiloTopDeformationOpe(factory, data, block, &definition));
  Expect(builder->CreateRiloTopDeformationOpe(f, d, b, &definition));
  // One object serves both forms, by pointer and by reference, and stays alive until both
  // operators are released.
  const auto options = builder->CreateDefeatureRunOptions();
  Expect(builder->CreateDefeatureOpe(factory, data, block, options.get()));
  Expect(builder->CreateDefeatureOpe(f, d, b, *options));
  Expect(builder->CreateManifoldEditor(f, d, b));
  Expect(builder->CreateDeclarativeOperator(factory, d, block));
  Expect(builder->CreateContextualRemoveOpe(factory, data, block));
  // It answers false and leaves the pointer that it was given untouched. That suffices, as the
  // operator is made and not run.
  struct Follower : ZavIPJexContextualFeatureFollower {
    bool GetLiveFollower(ZavRiloContextualFeatureFollower*&) const override { return false; }
  } follower;
  Expect(builder->CreateContextualRedoOpe(factory, data, block, &follower));
}

TEST_F(Builder, MakesOperatorsOnSeveralBodies) {
  const auto part = builder->CreateRiloShapeBodySystem(block);
  // Places without a body count too: three null pointers and the block make 4, whereas the form
  // with a single body makes 1.
  const auto parts = builder->CreateRiloShapeBodySystem(nullptr, nullptr, nullptr, block);
  ASSERT_TRUE(part && parts);
  EXPECT_EQ(std::pair(part->GetNbBodies(), parts->GetNbBodies()), std::pair(1, 4));
  const ZavListPtrZavRiloShapeBodySystem systems{parts.get()};
  // The operator and its runner interface are held until the end of the test, since the two lists
  // below take bare pointers from them.
  const auto move = Held(builder->CreateRiloShapeTransformFaceOpe(factory, data, block, top, Up(1)));
  const auto runs = Ask<ZavIPJexRunnerOperator>(*move, IID_ZavIPJexRunnerOperator);
  const ZavListPtrZavIPJexTopOperator operators{move.get()};
  const ZavListPtrZavIPJexRunnerOperator runners{runs.get()};
  Expect(builder->CreateRiloShapeRunnerOpe(f, d, operators, systems, true, false));
  Expect(builder->CreateRiloShapeRunnerOpe(f, d, runners, systems, true, false));
  ZavRiloInfra infra(f, &scene.configuration);
  // With an infra, both kinds of list must lead to an exception and not to a null pointer.
  EXPECT_THROW(builder->CreateRiloShapeRunnerOpe(f, d, operators, systems, true, infra, false), ZavError);
  EXPECT_THROW(builder->CreateRiloShapeRunnerOpe(f, d, runners, systems, true, infra, false), ZavError);
  Expect(builder->CreateRiloShapeSolveSystemOpe(f, d, systems));

  // Without journal the same as with a null one. The second volume moves into the first.
  const auto with = [&](double x) {
    // The merged body holds the block and a cube of side 9 that starts at x. Both systems have it
    // in the fourth place with three null places before it, so that they match place by place.
    ZavBody* both =
        ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList({block, scene.Block({x, 0, 0}, {x + 9, 9, 9})});
    return builder->CreateRiloShapeBodySystem(nullptr, nullptr, nullptr, both);
  };
  // The block ends at x = 100. With 200 the cube spans 200 to 209 and stands clear; with 95 it
  // spans 95 to 104 and reaches 5 into the block. Only the second system has a clash, and
  // comparing it with the first shows it as new.
  const auto apart = with(200), clashing = with(95);
  std::shared_ptr<ZavRiloShapeClashStatus> found[2];
  // The flag is also the index into `found`: false fills place 0 and true fills place 1.
  for (const bool given : {false, true}) {
    const auto compare =
        Held(given ? builder->CreateRiloShapeClashStatusOpe(f, d, {apart.get()}, {clashing.get()}, nullptr)
                   : builder->CreateRiloShapeClashStatusOpe(f, d, {apart.get()}, {clashing.get()}));
    // The status is asked for only after a run that returned 0; otherwise the test ends here.
    ASSERT_EQ(compare->Run(), 0);
    found[given] = compare->GetClashStatus();
    ASSERT_TRUE(found[given]);
    EXPECT_TRUE(found[given]->ClashDetected());
    // What this operator yields is the status, not a body.
    EXPECT_FALSE(compare->GivesBodyAsResult());
  }
  // The status is shared, so it is still there although the operator that found it was released at
  // the end of its turn of the loop.
  Expect(builder->CreateRiloShapeSolveClashOpe(f, d, found[0]));
}

TEST_F(Builder, MakesOperatorsWithinALargerEdit) {
  ZavRiloInfra infra(f, &scene.configuration);
  // The behavior is set before the body goes in and before manifolds are created from it. Keep
  // this order when adding to the test.
  infra.SetDRepBehavior(&scene.behavior);
  ZavPersistentBody* body = infra.AppendInputBody(block);
  // The lookup of a manifold below relies on this step, so the test stops if it fails.
  ASSERT_EQ(infra.CreateManifolds(body, nullptr, nullptr, ZavRiloInfra::ManifoldCreation()), S_OK);
  // The face is looked up in the body that the infra works on and not taken from `top`, because
  // the live body of that body is then asked for its manifold.
  const ZavFace* known = FaceAt(body->GetBody(), {50, 30, 40});
  const ZavListPtrZavManifold manifolds{body->GetBody()->GetLiveBody()->GetCellManifold(known)};
  // This form takes a plain body with manifolds. The two after it take the persistent body
  // together with the infra, once with faces and once with manifolds.
  Expect(builder->CreateRiloShapeEraseFaceOpe(f, d, *body->GetBody(), manifolds));
  Expect(builder->CreateRiloShapeEraseFaceOpe(f, d, *body, top, infra));
  Expect(builder->CreateRiloShapeEraseFaceOpe(f, d, *body, manifolds, infra));
  Expect(builder->CreateRiloShapeChamferOpe(factory, data, body, infra));
  Expect(builder->CreateRiloShapeChamferOpe(factory, data, body, edge, {}, ZavDynChamfer_TwoLengths, 1, 1, infra));
  Expect(builder->CreateManifoldEditor(f, d, *body, infra));
  Expect(builder->CreateDeclarativeOperator(factory, d, *body, infra));
  const auto sides = builder->CreateRiloMirrorUtilities(body, infra);
  ASSERT_TRUE(sides);
  // Given only a face, the utilities must lead back to the body that contains it.
  EXPECT_EQ(sides->GetBody(known), body->GetBody());
}

TEST_F(Builder, MakesWhatOperatorsTake) {
  EXPECT_TRUE(builder->CreateDefeatureFilletSelectionFilter() && builder->CreateDefeatureHoleSelectionFilter() &&
              builder->CreateDefeatureChamferSelectionFilter() && builder->CreateDefeatureDraftSelectionFilter() &&
              builder->CreateDefeatureLogoSelectionFilter() && builder->CreateDefeatureSlotSelectionFilter());
  // The least that a creator has to provide: a type and a step that reports success without doing
  // anything. The seed agent below is made with it and never asked to create.
  struct Creator : ZavDRepCreator {
    int GetType() const override { return WallAndBend; }
    HRESULT CreateDRep() override { return S_OK; }
  } creator;
  // Like the creator it is passed by address, so both are declared before the statement that uses
  // them.
  ZavDRepSoil soil(top[1]);
  // The splitter and the pattern creator get a null pointer as their last argument and must be
  // made all the same.
  EXPECT_TRUE(builder->CreatePatternAdvancedRecognizer() && builder->CreateBRepCopyAdvancedRecognizer(top) &&
              builder->CreateCutoutAdvancedRecognizer() && builder->CreateWallAndBendRecognizer() &&
              builder->CreateStampRecognizer() && builder->CreateDRepSeedAgent(&creator, &soil) &&
              builder->CreateCellManifoldGroupSplitter(nullptr) &&
              builder->CreateCellManifoldSimplePatternCreator(3, Up(1), nullptr));
  // The identifiers come as pointers to strings, and an empty one would not tell operators apart.
  for (const ZavString* identifier :
       {builder->GetRiloShapeTransformFaceOpeDefaultOperatorId(),
        builder->GetRiloShapeThicknessFaceOpeDefaultOperatorId(), builder->GetRiloShapeDraftFaceOpeDefaultOperatorId(),
        builder->GetRiloShapeEraseFaceOpeDefaultOperatorId(), builder->GetDefeatureOpeDefaultOperatorId()})
    EXPECT_FALSE(identifier->ToStdString().empty());
}

TEST_F(Builder, AnswersQuestionsAboutBodies) {
  ZavMathPlane plane;
  // The two corners lie at x = 0 and x = 100, so the plane between them has its origin at x = (0 +
  // 100) / 2 = 50.
  const ZavListPtrZavCell corners{VertexNear(block, {0, 0, 0}), VertexNear(block, {100, 0, 0})};
  // The utilities are made without a body here; the corners alone suffice for this question.
  EXPECT_EQ(builder->CreateRiloMirrorUtilities()->ComputePlaneOfSymmetry(corners, plane), S_OK);
  EXPECT_NEAR(plane.GetOrigin().GetX(), 50, 1e-6);
  ASSERT_TRUE(builder->CreateRiloMirrorUtilities(block));

  const auto describe =
      Held(builder->CreateAdvancedBRepToDRepOperator(factory, data, block, ZavDRepBehavior::Patterns));
  ASSERT_EQ(describe->Run(), 0);
  // From here on the questions go to the result of the run and no longer to the block.
  ZavBody* body = describe->GetResult();
  const auto buttons =
      builder->CreateRiloShapeGlobalButtonNavigatorInterface(body->GetLiveBody(), &scene.configuration, factory);
  // The face is looked up in the result, whose live body the navigator was made for. On a plain
  // box it belongs to no button, and the answer to that is null.
  EXPECT_EQ(buttons->GetButtonDataOfFace(FaceAt(body, {50, 30, 40})), nullptr);

  ZavListPtrZavCellManifold candidates;
  // With a null pointer in the third place there is nothing to find candidates for. One method
  // reports this as a failure, the next simply as no.
  EXPECT_EQ(builder->GetContextCandidates(&scene.configuration, body, nullptr, candidates), E_FAIL);
  EXPECT_FALSE(builder->IsContextCandidate(&scene.configuration, body, nullptr, nullptr));
  std::unique_ptr<ZavfynAdvancedStampData> stamp;
  // An empty list gives no top to keep, so the answer is false.
  EXPECT_FALSE(builder->IsATopToKeep(factory, body, {}, stamp));
}

}  // namespace
