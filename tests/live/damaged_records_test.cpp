// Records of every operator that can run again: whole ones do, damaged ones are refused by all loaders alike.

#include <gtest/gtest.h>

#include <cstring>
#include <functional>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "ZavDeclOpFactory.h"
#include "ZavDeclarativeOperator.h"
#include "ZavDraftGroupRecognizerOpe.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavError.h"
#include "ZavIntraFeatureOrder.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavMinimalRibbonFinderOpe.h"
#include "ZavPersistentUtilities.h"
#include "ZavRibFilOrder.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoFeatureOpe.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavRiloShapeButtonRecognizerOpe.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavRiloShapeSingleFilletOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

using Operator = std::unique_ptr<ZavTopOperator>;

// A block with one rounded edge, and an operator of each kind on it.
struct Maker {
  RecognisedScene scene;
  ZavBody* block = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  ZavListPtrZavFace side{FaceAt(block, {50, 0, 10})}, round{FaceAt(block, {50, 1.5, 38.5})};
  ZavMathTransformation outwards{ZavMathVector(0, -10, 0)};
  ZavDynFilletRadius two{2};
  ZavRiloInfra infra{scene.factory, &scene.configuration};

  ZavListPtrZavDeclarativeManifold Fillets() const { return {block->GetLiveBody()->GetDeclarativeManifold(round[1])}; }
  ZavEdge* Upright() const { return EdgeNear(block, {100, 60, 20}); }
};

struct Kind {
  const char* name;
  std::function<Operator(Maker&)> make;
  std::function<Operator(ZavMathStream&)> load;
};

const Kind kinds[] = {
    {"move",
     [](Maker& m) -> Operator {
       return ZavCreateRiloShapeTransformFaceOpe(&m.scene.factory, &m.scene.topData, m.block, m.side, m.outwards);
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeTransformFace(in); }},
    {"erase",
     [](Maker& m) -> Operator {
       return ZavCreateRiloShapeEraseFaceOpe(&m.scene.factory, &m.scene.topData, m.block, m.round);
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeEraseFace(in); }},
    {"fillet",
     [](Maker& m) -> Operator {
       auto op = ZavCreateRiloShapeFilletOpe(&m.scene.factory, &m.scene.topData, m.block);
       op->AppendRibbon(new ZavDynEdgeFilletRibbon({m.Upright()}, {&m.two}));
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeFillet(in); }},
    {"chamfer",
     [](Maker& m) -> Operator {
       return ZavCreateRiloShapeChamferOpe(&m.scene.factory, &m.scene.topData, m.block, {m.Upright()}, {},
                                           ZavDynChamfer_TwoLengths, 2, 3);
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeChamfer(in); }},
    {"move in one domain",
     [](Maker& m) -> Operator {
       return ZavCreateRiloShapeSingleTransformFaceOpe(&m.scene.factory, &m.scene.topData, m.block, m.side, m.outwards);
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeSingleTransformFace(in); }},
    {"erase in one domain",
     [](Maker& m) -> Operator {
       return ZavCreateRiloShapeSingleEraseFaceOpe(&m.scene.factory, &m.scene.topData, m.block, m.round);
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeSingleEraseFace(in); }},
    {"declaration",
     [](Maker& m) -> Operator {
       auto op = ZavCreateDeclarativeOperator(&m.scene.factory, m.scene.topData, m.block);
       op->IsNotAFillet(m.Fillets());
       return op;
     },
     [](ZavMathStream& in) { return Operator(ZavLoadDeclarativeOperator(in)); }},
    {"removal",
     [](Maker& m) -> Operator {
       return ZavCreateRiloRemoveFeatureOpe(&m.scene.factory, &m.scene.topData, m.block, m.side,
                                            ZavfynRemoveFeatureSettings(3));
     },
     [](ZavMathStream& in) { return Operator(ZavLoadRiloRemoveFeature(in)); }},
    {"fillet in one domain",
     [](Maker& m) -> Operator {
       auto op = ZavCreateRiloShapeSingleFilletOpe(&m.scene.factory, &m.scene.topData, m.infra.AppendInputBody(m.block),
                                                   {m.Upright()}, &m.infra);
       op->AppendRibbon(new ZavDynEdgeFilletRibbon({m.Upright()}, {&m.two}), nullptr);
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeSingleFillet(in); }},
    {"redo",
     [](Maker& m) -> Operator {
       ZavPersistentBody* input = m.infra.AppendInputBody(m.block);
       m.infra.CleanFollowersForOperator(3);
       ZavListPtrZavPersistentFace picked;
       m.infra.GetListOfPersistentFacesInContainer(m.side, input, picked);
       ZavPersistentBody* bare = m.infra.RemoveFeature(input, picked, ZavfynRemoveFeatureSettings(3));
       return ZavCreateRiloRedoFeatureOpe(&m.scene.factory, &m.scene.topData, bare, &m.infra, {input}, 3);
     },
     [](ZavMathStream& in) { return Operator(ZavLoadRiloRedoFeature(in)); }},
    {"order of removal",
     [](Maker& m) -> Operator {
       Operator op(ZavCreateIntraFeatureOrder(&m.scene.factory, &m.scene.topData, m.block));
       auto& order = static_cast<ZavIntraFeatureOrder&>(*op);
       order.SetContext(ZavIntraFeatureOrder::RemoveFeature);
       order.AddInputDeclarativeManifolds(m.Fillets());
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadIntraFeatureOrder(in); }},
    {"order of ribbons",
     [](Maker& m) -> Operator {
       Operator op(ZavCreateRibFilOrder(&m.scene.factory, &m.scene.topData, m.block));
       auto& order = static_cast<ZavRibFilOrder&>(*op);
       order.SetInputs(m.Fillets());
       order.SetSpec(ZavRibFilOrder::SpecBifurcations);
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadRibFilOrder(in); }},
    {"ribbons that come off by themselves",
     [](Maker& m) -> Operator {
       return ZavCreateMinimalRibbonFinderOpe(&m.scene.factory, &m.scene.topData, m.block, m.Fillets());
     },
     [](ZavMathStream& in) { return ZavLoadZavMinimalRibbonFinderOpe(in); }},
    {"thin walls",
     [](Maker& m) -> Operator {
       return ZavCreateDraftGroupRecognizerOpe(&m.scene.factory, &m.scene.topData, m.block, m.Fillets());
     },
     [](ZavMathStream& in) { return ZavLoadZavDraftGroupRecognizerOpe(in); }},
    {"buttons",
     [](Maker& m) -> Operator {
       auto op = ZavCreateRiloShapeButtonRecognizerOpe(&m.scene.factory, m.block, &m.scene.topData);
       op->SetInputCell(m.side[1]);
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeButtonRecognizer(in); }},
    {"stamp",
     [](Maker& m) -> Operator {
       return ZavCreateRiloShapeAdvancedStampOpe(
           &m.scene.factory, &m.scene.topData,
           ZavPersistentUtilities(&m.scene.factory, &m.scene.configuration).CreateBodyFromCellPack({m.side[1]}),
           {{0, -1, 0}, 0.1, 8, 1});
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeAdvancedStamp(in); }},
};

class Records : public testing::TestWithParam<Kind> {
 protected:
  // What was loaded lives as long as this object.
  Operator Load(const std::string& bytes) {
    ZavMathStream stream(bytes);
    stream.SetReplay(keeper.get());
    return GetParam().load(stream);
  }
  bool IsRefused(const std::string& bytes) {
    try {
      return Load(bytes) == nullptr;
    } catch (const ZavError&) {
      return true;
    }
  }
  SharedPtr<ZavDeclOpFactory> keeper = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
  Maker maker;
};

}  // namespace

TEST_P(Records, RunAgainWhenWholeAndAreRefusedWhenDamaged) {
  const Operator op = GetParam().make(maker);
  ZavMathStream record;
  op->WriteInput(record);
  const std::string whole = record.GetBytes();

  ASSERT_EQ(op->Run(), 0);
  const Operator again = Load(whole);
  ASSERT_TRUE(again);
  ASSERT_EQ(again->Run(), 0);
  ASSERT_EQ(again->GetResult() != nullptr, op->GetResult() != nullptr);
  if (op->GetResult()) {
    EXPECT_TRUE(IsSolid(again->GetResult(), Volume(op->GetResult()), FaceCount(op->GetResult()), 1e-6));
  }

  ZavListPtrZavBody before, after;
  maker.scene.factory.GetBodies(before);
  size_t accepted = 0;
  for (size_t length = 0; length < whole.size(); length += length < 200 || whole.size() - length < 1500 ? 1 : 97)
    accepted += !IsRefused(whole.substr(0, length));
  EXPECT_EQ(accepted, 0u) << "cut records";

  for (size_t at = 0; at < whole.size(); at += 499) {
    std::string changed = whole;
    changed[at] ^= 4;
    EXPECT_TRUE(IsRefused(changed)) << "changed at " << at;
  }

  // Older records have no checksum: what they say is looked at field by field.
  ZavMathStream nothing;
  const std::string old = "PLXR\1" + whole.substr(nothing.GetBytes().size());
  ASSERT_FALSE(IsRefused(old));
  // A field is its kind, the length of its name, the name, and a value of eight bytes; that of a list is its length.
  const auto with = [&](char kind, const std::string& name, std::int64_t value, size_t skip = 0, size_t from = 0) {
    std::string changed = old;
    const size_t at = changed.find(std::string{kind, static_cast<char>(name.size())} + name, from);
    EXPECT_NE(at, std::string::npos) << name;
    if (at != std::string::npos) std::memcpy(&changed[at + 2 + name.size() + skip], &value, sizeof value);
    return changed;
  };
  for (size_t at = 0; (at = old.find("\x08iVersion", at)) != std::string::npos; ++at)
    EXPECT_TRUE(IsRefused(with(old[at - 1], "iVersion", 99, 0, at - 1))) << "newer version at " << at;
  EXPECT_TRUE(IsRefused(with('t', "Model", 1'000'000'000'000)));
  EXPECT_TRUE(IsRefused(with('t', "Model", -1)));
  EXPECT_TRUE(IsRefused(with('I', "Objects", 1'000'000'000)));
  EXPECT_TRUE(IsRefused(with('I', "Objects", 999'999, 8))) << "the tag of the body";

  maker.scene.factory.GetBodies(after);
  EXPECT_EQ(after, before) << "a refused record touches nothing";
}

INSTANTIATE_TEST_SUITE_P(OfEveryOperator, Records, testing::ValuesIn(kinds), [](const auto& each) {
  std::string name = each.param.name;
  std::replace(name.begin(), name.end(), ' ', '_');
  return name;
});
