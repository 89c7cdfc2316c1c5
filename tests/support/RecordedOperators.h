/*
 * Pairs, for one kind of operator after another, a function that makes it on a small sample block
 * with one that loads it back from a stream. A Maker supplies the scene, the block and the inputs,
 * and the makers pass pointers to its members on to the operators. So the Maker has to outlive
 * what was made from it, and a stream has to go to the loader of the kind that wrote it.
 */
#pragma once
// Every operator that can be written to a record and run again from it.

#include <functional>
#include <memory>

#include "RecognisedScene.h"
#include "ZavDeclarativeOperator.h"
#include "ZavDraftGroupRecognizerOpe.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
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

namespace recorded {

using Operator = std::unique_ptr<ZavTopOperator>;

// A block with one rounded edge, and an operator of each kind on it.
struct Maker {
  // Members are built in this order and rely on it: the block needs the scene, the faces need the
  // block, and the infra takes the scene's factory and configuration.
  RecognisedScene scene;
  ZavBody* block = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  // The rounding of radius 5 has its axis at y = 5, z = 35, so halfway round it passes y = 1.46, z
  // = 38.54, next to the second point. The first lies on the flat side at y = 0, which now ends at
  // z = 35.
  ZavListPtrZavFace side{FaceAt(block, {50, 0, 10})}, round{FaceAt(block, {50, 1.5, 38.5})};
  ZavMathTransformation outwards{ZavMathVector(0, -10, 0)};
  ZavDynFilletRadius two{2};
  ZavRiloInfra infra{scene.factory, &scene.configuration};

  // Lists count from 1, so this is the one face in the list; its declaration comes from the
  // recognition of the block.
  ZavListPtrZavDeclarativeManifold Fillets() const { return {block->GetLiveBody()->GetDeclarativeManifold(round[1])}; }
  // The vertical edge at a corner away from the rounding, which leaves it sharp.
  ZavEdge* Upright() const { return EdgeNear(block, {100, 60, 20}); }
};

struct Kind {
  const char* name;
  std::function<Operator(Maker&)> make;
  std::function<Operator(ZavMathStream&)> load;
};

inline const Kind kinds[] = {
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
       // The ribbon takes the address of the radius in the Maker, not a number.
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
       // The body goes into the infra first, since this operator takes the persistent body that
       // comes back, and the same infra with it.
       auto op = ZavCreateRiloShapeSingleFilletOpe(&m.scene.factory, &m.scene.topData, m.infra.AppendInputBody(m.block),
                                                   {m.Upright()}, &m.infra);
       op->AppendRibbon(new ZavDynEdgeFilletRibbon({m.Upright()}, {&m.two}), nullptr);
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeSingleFillet(in); }},
    {"redo",
     [](Maker& m) -> Operator {
       // A redo needs something that came off, so the removal is really carried out here. The
       // number 3 is the same in the cleaning, the removal and the redo, and the input goes along
       // as the body from before the removal.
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
       // Held as the general type from the start; the cast is needed to reach the setters, and
       // holds because this creator makes that class. The inputs are set before the general type
       // is handed out.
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
       // The body stands before the top data here, the other way round than for the other kinds.
       auto op = ZavCreateRiloShapeButtonRecognizerOpe(&m.scene.factory, m.block, &m.scene.topData);
       op->SetInputCell(m.side[1]);
       return op;
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeButtonRecognizer(in); }},
    {"stamp",
     [](Maker& m) -> Operator {
       // The stamp works on a body of its own made from the flat side, not on the block. The
       // helper that makes it is gone when the statement ends, so the body must not lean on it.
       return ZavCreateRiloShapeAdvancedStampOpe(
           &m.scene.factory, &m.scene.topData,
           ZavPersistentUtilities(&m.scene.factory, &m.scene.configuration).CreateBodyFromCellPack({m.side[1]}),
           {{0, -1, 0}, 0.1, 8, 1});
     },
     [](ZavMathStream& in) { return ZavLoadRiloShapeAdvancedStamp(in); }},
};

}  // namespace recorded
