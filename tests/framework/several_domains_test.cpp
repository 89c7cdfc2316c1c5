#include <gtest/gtest.h>

#include "FaceMover.h"
#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// Moves the selected plane faces of whole bodies, each domain by an operator of its own.
class BodyFaceMoverImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;
  ZavMathVector move;
  int sons = 0;

 protected:
  void CreateSingleOperators() override {
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
      ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
      ZavListPtrZavFace faces;
      GetLocalListOfFacesToModify(part, faces);
      std::unique_ptr<FaceMover> son;
      if (!faces.IsEmpty())
        son = std::make_unique<FaceMover>(GetFactory(), CreateTopDataForSon(), part, faces, move, GetLiveInfra()),
        ++sons;
      AppendInteface(std::move(son), part);
    }
  }
  void TransfertInputToSingleOperators() override {
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
      if (auto* son = static_cast<FaceMover*>(GetSingleOperator(i))) son->impl.move = move;
  }
};

class BodyFaceMover : public ZavRiloShapeModifyFaceOperator {
 public:
  BodyFaceMover(Scene& scene, ZavBody* body, const ZavListPtrZavFace& faces, const ZavMathVector& move)
      : ZavRiloShapeModifyFaceOperator(
            &scene.factory, scene.topData,
            std::make_unique<BodyFaceMoverImpl>(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration)),
        impl(static_cast<BodyFaceMoverImpl&>(*GetLiveImplementation())) {
    impl.SetInputFacesToModify(faces);
    impl.move = move;
    SetDRepBehavior(&scene.behavior);
  }
  BodyFaceMoverImpl& impl;
};

class SeveralDomains : public testing::Test {
 protected:
  ZavBody* Together(const std::vector<ZavBody*>& bodies) {
    ZavListPtrZavDomain domains;
    for (const ZavBody* body : bodies) ZavfynBodyUtil::GetAllDomains(body, domains);
    return ZavfynBodyUtil::CreateBodyWithDomains(domains, &scene.factory);
  }
  int BodyCount() const {
    ZavListPtrZavBody bodies;
    scene.factory.GetBodies(bodies);
    return bodies.Size();
  }
  Scene scene;
  ZavBody* first = scene.Block({0, 0, 0}, {10, 10, 10});
  ZavBody* second = scene.Block({20, 0, 0}, {40, 10, 10});
  ZavBody* both = Together({first, second});
  ZavFace* top = FaceAt(both, {5, 5, 10});
};

}  // namespace

TEST_F(SeveralDomains, OnlyTheTouchedDomainChanges) {
  const int before = BodyCount();
  auto op = std::make_unique<BodyFaceMover>(scene, both, ZavListPtrZavFace{top}, ZavMathVector(0, 0, 5));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_EQ(op->impl.sons, 1);
  EXPECT_NEAR(Volume(result), 3500, 1e-6);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_EQ(FaceCount(result), 12);
  EXPECT_TRUE(IsValid(result));
  EXPECT_NE(result->GetLiveBody(), nullptr);

  EXPECT_EQ(result->GetDomain(2), both->GetDomain(2));
  ZavListPtrZavFace untouched;
  second->GetAllFaces(untouched);
  for (ZavFace* face : untouched) {
    EXPECT_TRUE(result->Contains(face));
    ZavListPtr<ZavHoxJournalItem> reports;
    scene.journal.SearchReportsAbout(face, reports);
    EXPECT_TRUE(reports.IsEmpty());
  }
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(top, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(result, {5, 5, 15})});

  images.RemoveAll();
  op->GetBodyJournal()->FindLasts(both, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{result});
  op.reset();
  EXPECT_EQ(BodyCount(), before + 1);
}
