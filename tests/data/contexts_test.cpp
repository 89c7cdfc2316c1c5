/*
 * Fills several kinds of context with inputs on one 100 x 60 x 40 block and checks what they give
 * back, through their written records and through their getters. The Receiver behind the operator
 * collects what a reading hands over as text in its taken field, so a whole reading is compared as
 * one string. Take is the path for that: it clears the text, reads, and turns a ZavError into
 * "refused". The later tests pin down return codes, entry numbers that count from 1, what a second
 * call in the same run does, and which bodies go when a context dies.
 */
#include <gtest/gtest.h>

#include <functional>

#include "Receiver.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAgentInputDataCarrier.h"
#include "ZavfynBodyUtil.h"

namespace {

using Stream = ZavMathStream;

// Members are built from top to bottom: the bodies need scene, the Receiver needs block, and front
// takes the Receiver over. The order of these declarations must therefore stay as it is.
class Contexts : public testing::Test {
 protected:
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* other = scene.Block(10, 10, 10);
  std::unique_ptr<Receiver> made = std::make_unique<Receiver>(scene, block);
  // Refers to the object and not to the pointer, so it stays valid when made is moved into front
  // on the next line. From then on made is null, and tests must go through op.
  Receiver& op = *made;
  ZavRiloShapeOperator front{&scene.factory, scene.topData, std::move(made)};
  // Cells are picked by a point on them: top lies at z = 40, side at x = 100, and edge is the
  // border of top along y = 0.
  ZavFace* top = FaceAt(block, {50, 30, 40});
  ZavFace* side = FaceAt(block, {100, 30, 20});
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});
  ZavVertex* corner = VertexNear(block, {0, 0, 0});

  // What the operator gets from a record; a refused one must leave nothing behind.
  std::string Take(const std::function<void(Stream&)>& read, const std::string& bytes) {
    // Text of an earlier reading would otherwise count as left over from this one, since a test
    // calls Take many times on the same operator.
    op.taken.clear();
    try {
      Stream stream(bytes);
      read(stream);
    } catch (const ZavError&) {
      // Not fatal, so the caller still gets "refused" and can go on with its other rows or
      // lengths.
      EXPECT_EQ(op.taken, "") << "half a record was added";
      return "refused";
    }
    return op.taken;
  }
  // Goes through the bytes, so a stream that has just been written is read from its start and is
  // itself left unchanged.
  std::string Take(const std::function<void(Stream&)>& read, const Stream& stream) {
    return Take(read, stream.GetBytes());
  }
};

template <class Context>
std::string DumpOf(const Context& context) {
  ZavHoxOutput text;
  context.Dump(text);
  return text.GetText();
}

}  // namespace

// Each context keeps a few inputs, one of them internal; its record gives the others back, and no damaged form of it a
// part.
TEST_F(Contexts, RecordsGiveTheInputsBackOrNothing) {
  const ZavGeoFactory& factory = scene.factory;
  // The last argument marks an input as internal. The one on side is therefore missing from the
  // text expected for the thickness rows, and the same holds for the circular shape and the
  // replaced face.
  ZavfynThicknessFaceContext thickness(*block, &op);
  thickness.AppendThicknessFaceInputData({top}, 2.5, false);
  thickness.AppendThicknessFaceInputData({side}, 1, true);
  ZavfynCircularShapeContext circular(*block, &scene.configuration);
  circular.AppendCircularShapeInputData({top, side}, 7, false, ZavfynCircularShapeInputData::Height);
  circular.AppendCircularShapeInputData({side}, 1, true, ZavfynCircularShapeInputData::Radius);
  ZavfynReplaceFaceContext replace(*block, &op);
  ZavPersistentCellInfra* infra = op.GetPersistentCellInfra();
  // The replacement and the split below share this persistent body; the expected texts name other,
  // the body it was made from.
  ZavPersistentBody* skin = infra->AppendInputBody(other);
  const ZavListPtrZavFace further{side};
  // Gives the journal an entry before the replacement is appended with it, so that the record has
  // one to carry.
  scene.journal.ReportModification(top, side);
  replace.AppendReplaceFaceInputData({top}, infra, {skin, &further, &scene.journal});
  // An internal replacement may come without body, further faces and journal.
  replace.AppendReplaceFaceInputData({side}, infra, {nullptr, nullptr, nullptr, true});
  replace.SetTrustMatterSideMode(true);
  ZavfynLiveCornerFaceContext corners(*block, &op);
  corners.AppendInputData({corner}, 4, ZavfynLiveCellsInputData::Vertices);
  // The closing false keeps this edge out of the record: only the corner with its 4 is expected
  // back.
  corners.AppendInputData({edge}, 9, ZavfynLiveCellsInputData::Edges, nullptr, false);
  ZavfynLiveExtrapolContext extrapol(*block, &op);
  extrapol.AppendInputData({corner}, 4, ZavfynLiveCellsInputData::Vertices);
  // Appended after the corner, yet the expected text has the edge first, so a record does not
  // follow the order of appending.
  extrapol.AppendUpToTargetInputData({edge}, other);

  ZavfynDraftContext drafts(*block, &op);
  // The first three drafts take their neutral element from a face, an edge and a plane in turn.
  // The fourth is appended with false and must not show up in the record.
  drafts.AppendDraftInputData({{side}, {0, 0, 1}, 0.1, {top}}, true);
  drafts.AppendDraftInputData({{top}, {0, 0, 1}, 0.2, {}, {edge}}, true);
  // The plane at z = 7 is expected back as the number 7.
  drafts.AppendDraftInputData(
      {{FaceAt(block, {0, 30, 20})}, {0, 0, 1}, 0.3, {}, {}, ZavMathPlane({0, 0, 7}, {0, 0, 1})}, true);
  drafts.AppendDraftInputData({{FaceAt(block, {50, 0, 20})}, {0, 0, 1}, 0.4, {top}}, false);
  ZavfynSplitContext split(*block, &op);
  split.AppendSplitInputData(skin, op.GetInputPersistentBody(), {1, 2, 1});
  ZavListPtrZavFace cut;
  // The context itself says how many faces are cut, and the split row compares with that number
  // instead of a fixed one.
  split.GetAllInputFaces(cut);
  ZavfynPersistentContext fills(block, &op);
  fills.AttachChainMaster("Fill");
  // Needs the chain attached on the line before. No pointer is kept here, because the fill row
  // finds the element again with Next on the same admin.
  new ZavfynFillInputData(&fills, fills.GetAdmin(0), {{block}, {edge}, {1}, {EdgeNear(block, {100, 30, 40})}, {0}});

  // Each row writes a record, reads it and names the text expected from it. ReadInput of thickness
  // and circular shape takes a factor, here 2, so 2.5 becomes 5 and 7 becomes 14, while the
  // streamed thickness has no factor and stays at 2.5. The functions capture the contexts by
  // reference, so those must live as long as the rows are used.
  const struct {
    const char* name;
    std::function<void(Stream&)> write, read;
    std::string taken;
  } rows[] = {
      {"thickness", [&](Stream& to) { thickness.WriteInput(to); },
       [&](Stream& from) { ZavfynThicknessFaceContext::ReadInput(factory, from, op, 2); },
       Receiver::Line(ZavListPtrZavFace{top}, 5.)},
      {"circular shape", [&](Stream& to) { circular.WriteInput(to); },
       [&](Stream& from) { ZavfynCircularShapeContext::ReadInput(factory, from, op, 2); },
       Receiver::Line(ZavListPtrZavFace{top, side}, 14., 1)},
      {"replace face", [&](Stream& to) { replace.WriteInput(to); },
       [&](Stream& from) { ZavfynReplaceFaceContext::ReadInput(factory, from, op); },
       Receiver::Line(ZavListPtrZavFace{top}, other, 1, 1) + Receiver::Line(1)},
      {"streamed thickness", [&](Stream& to) { ZavfynPersistentContext::WriteMultiInputData(&thickness, to); },
       [&](Stream& from) { thickness.ReadMultiInputData(&front, from); }, Receiver::Line(ZavListPtrZavFace{top}, 2.5)},
      {"corner faces", [&](Stream& to) { ZavfynPersistentContext::WriteMultiInputData(&corners, to); },
       [&](Stream& from) { corners.ReadMultiInputData(&front, from); },
       Receiver::Line(ZavListPtrZavVertex{corner}, 4.)},
      {"extrapolation", [&](Stream& to) { ZavfynPersistentContext::WriteMultiInputData(&extrapol, to); },
       [&](Stream& from) { extrapol.ReadMultiInputData(&front, from); },
       Receiver::Line(ZavListPtrZavEdge{edge}, other) + Receiver::Line(ZavListPtrZavVertex{corner}, 4., 1)},
      {"drafts", [&](Stream& to) { ZavfynPersistentContext::WriteMultiInputData(&drafts, to); },
       [&](Stream& from) { drafts.ReadMultiInputData(&front, from); },
       Receiver::Line(ZavListPtrZavFace{side}, .1, ZavListPtrZavFace{top}, ZavListPtrZavEdge{}, -1, 1) +
           Receiver::Line(ZavListPtrZavFace{top}, .2, ZavListPtrZavEdge{edge}, -1, 1) +
           Receiver::Line(ZavListPtrZavFace{FaceAt(block, {0, 30, 20})}, .3, 7, 1)},
      {"split", [&](Stream& to) { split.WriteInput(to); },
       [&](Stream& from) { ZavfynSplitContext::ReadInput(factory, from, op); },
       Receiver::Line(cut.Size(), other, 1, 2, 1)},
      {"fill",
       [&](Stream& to) { ZavfynAlgoElt::Next<ZavfynFillInputData>(fills.GetAdmin(0), nullptr)->WriteInputData(to); },
       [&](Stream& from) { ZavfynFillInputData(&fills, nullptr).ReadInputData(from, &scene.factory, &front); },
       Receiver::Line(ZavListPtrZavEdge{edge}, 1, ZavListPtrZavEdge{EdgeNear(block, {100, 30, 40})}, 1)},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    Stream record;
    row.write(record);
    EXPECT_EQ(Take(row.read, record), row.taken);
    const std::string bytes = record.GetBytes();
    // Tries every length from a quarter of the record to one byte short of it; 100 bytes would
    // give 25 to 99. The result need not be "refused", it just may not pass for the whole record,
    // and Take checks that a refused one added nothing.
    for (std::size_t length = bytes.size() / 4; length < bytes.size(); ++length)
      EXPECT_NE(Take(row.read, bytes.substr(0, length)), row.taken) << "cut off after " << length;
  }
}

TEST_F(Contexts, OlderRecordsAreReadAndUnknownCellsRefused) {
  // Writes the head of a list: the list's own version, the number of inputs, and the version of
  // the first input. Any further input has to write its version itself, as the damaged record
  // below does.
  const auto writeHead = [](Stream& to, const char* count, int inputs, short version) {
    to.WriteShort(1, "iVersion"), to.WriteLong(inputs, count), to.WriteShort(version, "iVersion");
  };
  Stream radius;
  writeHead(radius, "NbCircularShapeInputData", 1, 1);
  // An input of version 1 has a radius and no mode. The reader supplies mode 0 and applies the
  // factor 3, so 6 comes out as 18.
  radius.WriteObjects(ZavListPtrZavFace{top}), radius.WriteDouble(6, "RadiusValue");
  const auto readCircular = [&](Stream& from) { ZavfynCircularShapeContext::ReadInput(scene.factory, from, op, 3); };
  EXPECT_EQ(Take(readCircular, radius), Receiver::Line(ZavListPtrZavFace{top}, 18., 0));

  Stream distances;
  writeHead(distances, "nbExtrapolInputData", 1, 1);
  distances.WriteObjects(ZavListPtrZavCell{edge}), distances.WriteDouble(6, "ExtrapolValue");
  // In this older form the type follows the value. Both come back unscaled, as 6 and 2, since
  // ReadSingleInput takes no factor.
  distances.WriteShort(2, "InputDataType");
  EXPECT_EQ(Take([&](Stream& from) { ZavfynLiveExtrapolContext::ReadSingleInput(scene.factory, from, op); }, distances),
            Receiver::Line(ZavListPtrZavEdge{edge}, 6., 2));

  Stream replaced;  // without further faces and mode
  writeHead(replaced, "NbReplaceFaceInputData", 1, 1);
  replaced.WriteObjects(ZavListPtrZavFace{top}), replaced.WriteObject(other, "SubstituteSkinBodyTag");
  ZavfynBodyUtil::StreamJournal(replaced, nullptr);
  // The last two numbers are -1 where the full record in the test above gives 1, and no second
  // line for the mode follows.
  EXPECT_EQ(Take([&](Stream& from) { ZavfynReplaceFaceContext::ReadInput(scene.factory, from, op); }, replaced),
            Receiver::Line(ZavListPtrZavFace{top}, other, -1, -1));

  Stream hole;  // without inner edges
  hole.WriteShort(1, "iVersion"), hole.WriteObjects(ZavListPtrZavBody{block}),
      hole.WriteObjects(ZavListPtrZavEdge{edge});
  // One mode for the one edge. The expected 1 is the number of modes, not the 2 written here, and
  // the closing 0 says that inner edges have none.
  hole.Write(ZavRawCollint{2});
  ZavfynPersistentContext fills(block, &op);
  const auto readHole = [&](Stream& from) {
    ZavfynFillInputData(&fills, nullptr).ReadInputData(from, &scene.factory, &front);
  };
  EXPECT_EQ(Take(readHole, hole), Receiver::Line(ZavListPtrZavEdge{edge}, 1, ZavListPtrZavEdge{}, 0));
  Stream newer;
  newer.WriteShort(3, "iVersion");
  EXPECT_EQ(Take(readHole, newer), "refused");

  // Damage 0 has the right count of 2, but its second input points to a tag no cell has. Damage 1
  // claims -5 inputs and damage 2 claims 1000000, far more than follow.
  for (const int damage : {0, 1, 2}) {
    Stream damaged;
    writeHead(damaged, "NbCircularShapeInputData", damage == 1 ? -5 : damage == 2 ? 1000000 : 2, 2);
    // This first input is complete and readable. A reader that handed it over before meeting the
    // damage would fail the check in Take.
    damaged.WriteObjects(ZavListPtrZavFace{top}), damaged.WriteDouble(6, "Value"), damaged.WriteShort(0, "ValueMode");
    damaged.WriteShort(2, "iVersion"), damaged.WriteTags({987654321}), damaged.WriteDouble(6, "Value");
    EXPECT_EQ(Take(readCircular, damaged), "refused") << damage;
  }
}

TEST_F(Contexts, AThicknessIsGivenOnceInARun) {
  ZavfynThicknessFaceContext context(*block, &op);
  EXPECT_TRUE(context.AppendThicknessFaceInputData({top, side}, 2, false));
  // The same faces in another order are still the same input, so the 3 is turned down and side
  // keeps its 2.
  EXPECT_FALSE(context.AppendThicknessFaceInputData({side, top}, 3, false));
  EXPECT_TRUE(context.AppendThicknessFaceInputData({FaceAt(block, {0, 30, 20})}, 8, true));
  EXPECT_EQ(context.GetValueOfFace(side), 2);
  // Begins a new run, after which the same faces are accepted again with another value.
  context.ResetValueSetFlags();
  EXPECT_TRUE(context.AppendThicknessFaceInputData({top, side}, 3, false));
  // Changes the user's input alone: entry 1 becomes 4 while the internal entry 2 keeps its 8.
  context.SetValue(4);
  EXPECT_EQ(context.GetFirstUserValue(), 4);
  EXPECT_EQ(context.GetInputValue(2), 8) << "internal inputs keep theirs";
  // There are two entries, and asking for a third gives 0 instead of an error.
  EXPECT_EQ(context.GetInputValue(3), 0);
  const ZavListPtrZavFace bottom{FaceAt(block, {50, 30, 0})};
  // For a face without thickness the two getters differ: this one answers 0, the next one throws.
  EXPECT_EQ(context.GetValueOfFaceList(bottom), 0);
  EXPECT_THROW(context.GetValueOfFaces(bottom), ZavError);
}

TEST_F(Contexts, OffsetFacesAreTheirFeaturesButNotTheFilletsBetweenThem) {
  ZavBody* round = scene.Filleted(block, {{100, 0, 20}}, 5);
  const std::unique_ptr<ZavBRepToDRepOperator> recognise(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, round));
  ASSERT_EQ(recognise->Run(), 0);
  ZavBody* known = recognise->GetResult();
  Receiver onKnown(scene, known);
  ZavfynThicknessFaceContext context(*known, &onKnown);
  // Middle of the rounding of radius 5 about the axis x = 95, y = 5. Going 5 along the diagonal
  // gives about (98.54, 1.46), a point on the fillet and on no other face.
  ZavFace* fillet = FaceAt(known, {100 - 5 + 5 * std::sqrt(.5), 5 - 5 * std::sqrt(.5), 20});
  const ZavListPtrZavFace faces{FaceAt(known, {50, 30, 40}), fillet};
  context.AppendThicknessFaceInputData(faces, 2, false);
  context.AppendThicknessFaceInputData({FaceAt(known, {50, 30, 0})}, 3, false);
  // Three faces were given. Without the flag the fillet is left out and 2 manifolds remain; with
  // it there are 3.
  for (const auto& [all, count] : {std::pair(false, 2), std::pair(true, 3)}) {
    ZavListPtrZavCellManifold manifolds;
    context.GetInputCellManifolds(manifolds, known->GetLiveBody(), all);
    EXPECT_EQ(manifolds.Size(), count);
  }
  ZavfynAgentInputDataCarrier carrier(&onKnown);
  context.FillOffsetCarrier(carrier);
  EXPECT_EQ(carrier.inputFaces.Size(), 3);
  // Values run parallel to the faces: top and fillet share the 2 of their common input, and the
  // bottom has 3. Unlike the manifolds above, the carrier includes the fillet.
  EXPECT_EQ(carrier.offsetValues, (std::vector<double>{2, 2, 3}));
}

TEST_F(Contexts, ACircularShapeKeepsTheMeaningOfItsValue) {
  ZavfynCircularShapeContext context(*block, &scene.configuration);
  EXPECT_EQ(context.AppendCircularShapeInputData({top}, 5, false, 0), 1);
  // A face that already has an input is answered with 0, and its value stays 5, as the checks
  // below show.
  EXPECT_EQ(context.AppendCircularShapeInputData({top}, 6, false, 0), 0);
  // The input was given with mode 0, a radius. Setting or asking for a value in mode 1 would give
  // the number another meaning, so both throw.
  EXPECT_THROW(context.SetValue(7, 1), ZavError);
  EXPECT_THROW(context.GetValueOfFaces({top}, 1), ZavError);
  // One known face in the list is enough to find the value; side alone has none and gives 0.
  EXPECT_EQ(context.GetValueOfFaces({top, side}, 0), 5);
  EXPECT_EQ(context.GetValueOfFaces({side}, 0), 0);
  EXPECT_NE(DumpOf(context).find("  Value Mode : \n  Radius \n  Value : 5\n"), std::string::npos);
}

TEST_F(Contexts, CellsKeepTheirRankWhenTheirValueChanges) {
  ZavfynLiveExtrapolContext context(*block, &op);
  using Type = ZavfynLiveCellsInputData::Type;
  int index = 0, edges = 0, vertices = 0;
  ZavVertex* second = VertexNear(block, {100, 0, 0});
  // The result tells what happened: 2 for a new entry, 1 for a changed one, 0 when nothing
  // changed. The index receives the entry's rank, counted from 1.
  EXPECT_EQ(context.AppendInputData({corner}, 1, Type::Vertices, &index), 2);
  EXPECT_EQ(context.AppendInputData({second}, 1, Type::Vertices, &index), 2);
  EXPECT_EQ(context.AppendInputData({edge}, 1, Type::Edges, &index), 2);
  EXPECT_EQ(index, 3);
  EXPECT_EQ(context.AppendInputData({second}, 1, Type::Vertices), 0);
  // Only the value differs, so the entry is changed in place and keeps rank 2 although the edge
  // was appended after it.
  EXPECT_EQ(context.AppendInputData({second}, 5, Type::Vertices, &index), 1);
  EXPECT_EQ(index, 2);
  // An edge that runs up to a target needs that target, which this method has no argument for;
  // AppendUpToTargetInputData is the way in.
  EXPECT_THROW(context.AppendInputData({edge}, 5, Type::EdgesUpToTarget), ZavError);
  EXPECT_EQ(context.AppendUpToTargetInputData({edge}, other), 1) << "in place of the distance";
  EXPECT_EQ(context.AppendUpToTargetInputData({edge}, other), 0);
  EXPECT_EQ(context.AppendUpToTargetInputData({EdgeNear(block, {50, 60, 40})}, other), 2);
  // The edge that got a target still counts once: two edges and two vertices make 4, so entry 5 is
  // null.
  EXPECT_EQ(context.GetNbInputData(&edges, &vertices), 4);
  EXPECT_EQ(edges, 2);
  EXPECT_EQ(vertices, 2);
  EXPECT_EQ(context.GetInputData(3)->data.target, other);
  EXPECT_EQ(context.GetInputData(4)->data.type, Type::EdgesUpToTarget);
  EXPECT_EQ(context.GetInputData(5), nullptr);
  EXPECT_EQ(context.GetInputData(1)->GetPersistentCells().Size(), 1);
}

TEST_F(Contexts, OptionsOfAnExtrapolationAreDumpedAndRead) {
  ZavfynLiveExtrapolContext context(*block, &op), copy(*block, &op);
  // Pins the defaults and the exact text, including the spelling of the keys, the trailing blanks
  // and the single byte before "Options".
  EXPECT_EQ(DumpOf(context),
            "# ------------------------------\n#     LiveExtrapolContext       \n# ------------------------------\n"
            "\x95 Options \n - ContiuityMode : 2\n - PropagationMode : 1\n - NormalExtrapolation : 0\n"
            " - TargetBodiesTrimmingMode : 0\n - ManageAutoIntersections = TRUE\n\n\n");
  context.options = {3, 1, false, 2, 3};
  Stream record;
  context.WriteOptions(record);
  Stream read(record.GetBytes());
  copy.ReadOptions(read);
  EXPECT_EQ(copy.options.propagationMode, 3);
  EXPECT_EQ(copy.options.targetBodiesTrimmingMode, 2);
  // The value 3 is written but not taken over: copy ends up with 2, which is also the default
  // dumped above.
  EXPECT_EQ(copy.options.continuityMode, 2) << "3 is no continuity";
  Stream newer;
  newer.WriteShort(2, "iVersion");
  // The stream is built anew from the bytes so that reading starts at the front. A record that
  // announces version 2 and then ends must throw.
  Stream refused(newer.GetBytes());
  EXPECT_THROW(copy.ReadOptions(refused), ZavError);
}

TEST_F(Contexts, TheSystemNeverReplacesWhatTheUserReplaces) {
  ZavPersistentCellInfra* infra = op.GetPersistentCellInfra();
  ZavPersistentBody* users = infra->AppendInputBody(other);
  ZavPersistentBody* systems = infra->DuplicatePersistentBody(users);
  {
    // The inner block ends the context's life before the bodies are looked at again below.
    ZavfynReplaceFaceContext context(*block, &op);
    EXPECT_TRUE(context.AppendReplaceFaceInputData({top}, infra, {users}));
    // The call is refused as a whole because top already has a replacement in this run. Side is
    // not taken along: it can still be appended as entry 2 further down.
    EXPECT_FALSE(context.AppendReplaceFaceInputData({top, side}, infra, {systems})) << "once in a run";
    context.ResetProcessedFlags();
    // Even in a new run an internal replacement does not displace the user's one on top, while
    // side is still free for it.
    EXPECT_FALSE(context.AppendReplaceFaceInputData({top}, infra, {systems, nullptr, nullptr, true}));
    EXPECT_TRUE(context.AppendReplaceFaceInputData({side}, infra, {systems, nullptr, nullptr, true}));
    EXPECT_EQ(context.GetSubstituteBody(2), systems);
    EXPECT_EQ(context.GetSubstituteBody(3), nullptr);
    EXPECT_FALSE(context.GetNeedLaydownInitMode());
    context.SetNeedLaydownInitMode(true);
    EXPECT_TRUE(context.GetNeedLaydownInitMode());
  }
  EXPECT_EQ(users->GetBody(), other);
  EXPECT_EQ(systems->GetBody(), nullptr) << "what the system made goes with the context";
}

TEST_F(Contexts, ASmallBladeGrowsUntilItCutsThrough) {
  ZavPersistentCellInfra* infra = op.GetPersistentCellInfra();
  const ZavBody* cube = scene.Block({30, 25, 15}, {40, 35, 25});
  // One 10 x 10 face at x = 30, with y from 25 to 35 and z from 15 to 25. It lies wholly inside
  // the block and reaches none of its faces.
  ZavPersistentBody* blade = infra->AppendInputBody(ZavfynBodyUtil::CreateBodyByExtract({FaceAt(cube, {30, 30, 20})}));
  ZavPersistentBody* body = op.GetInputPersistentBody();
  ZavListPtrZavFace faces;
  {
    ZavfynSplitContext context(*block, &op);
    EXPECT_FALSE(context.AppendImage(infra->CreatePersistentBodyFromTransfo(blade, {}), {body}, {})) << "cuts nothing";
    EXPECT_EQ(context.GetNbInputs(), 0);
    EXPECT_TRUE(context.AppendSplitInputData(blade, body, {}));
    // The split is accepted as an input, but without extrapolation the blade cuts no face, so
    // asking for the faces fails.
    EXPECT_EQ(context.GetAllInputFaces(faces), E_FAIL);
    EXPECT_FALSE(context.AppendSplitInputData(blade, body, {0, 0, 2})) << "once in a run";
    context.ResetProcessedFlags();
    for (const int mode : {ZavDynExtrapolation_Fuzzy, ZavDynExtrapolation_Skin}) {
      context.SetModes(body, {0, 0, mode});
      EXPECT_EQ(context.GetInputFaces(1, faces), S_OK);
      // Extended in its plane x = 30, the blade meets the four faces at y = 0, y = 60, z = 0 and z
      // = 40.
      EXPECT_EQ(faces.Size(), 4);
      // The grown blade is stored as a body of its own, and the given one is kept.
      EXPECT_NE(context.GetStoredExtrapolatedBlade(1), blade);
    }
    // There is only one entry; asking for the mode of a second one answers 2.
    EXPECT_EQ(context.GetSelectionMode(2), 2);
  }
  EXPECT_NE(blade->GetBody(), nullptr) << "the blade is the operator's";
}

TEST_F(Contexts, ADraftIsDescribedOnALaterBody) {
  ZavfynDraftContext context(*block, &op);
  // A draft without faces is turned down with -1; a new one gives 1.
  EXPECT_EQ(context.AppendDraftInputData({{}, {0, 0, 1}, 0.1}, true), -1);
  EXPECT_EQ(context.AppendDraftInputData({{side}, {0, 0, 1}, 0.1, {top}}, true), 1);
  // Here 0 does not mean ignored: no entry is added, but the existing one takes the new angle, and
  // the description below has 0.2 instead of 0.1.
  EXPECT_EQ(context.AppendDraftInputData({{side}, {0, 0, 1}, 0.2, {top}}, true), 0);
  EXPECT_EQ(context.AppendDraftInputData({{top}, {0, 0, 1}, 0.2, {}, {edge}}, true), 1);
  EXPECT_EQ(context.GetNbDraftInputData(), 2);
  EXPECT_EQ(context.GetDraftInputData(3), nullptr);
  const auto onFaces = context.GetDraftInputData(1)->CreateDynDraftDescription(op.GetInputPersistentBody());
  ASSERT_TRUE(onFaces);
  EXPECT_EQ(onFaces->ribbon.angle.angle, 0.2);
  EXPECT_EQ(onFaces->ribbon.angle.faces, ZavListPtrZavFace{side});
  // The neutral body is the top face, 100 x 60 = 6000.
  EXPECT_NEAR(Area(onFaces->neutralBody), 6000, 1e-6);
  const auto onEdges = context.GetDraftInputData(2)->CreateDynDraftDescription(op.GetInputPersistentBody());
  ASSERT_TRUE(onEdges);
  EXPECT_EQ(onEdges->ribbon.wire->GetNbCells(1), 1);
}

TEST_F(Contexts, AHoleIsFilledAsSmoothlyAsItsEdgesAsk) {
  const ZavBody* roof = scene.Chamfered(block, {{50, 0, 40}}, 5);
  ZavListPtrZavCell walls;
  roof->GetAllCells(2, walls);
  // Everything but the top face remains. The chamfer has taken 5 off its width, so the opening
  // measures 100 x 55 = 5500.
  walls.Remove(FaceAt(roof, {50, 30, 40}));
  ZavBody* open = ZavfynBodyUtil::CreateBodyByExtract(walls, roof);
  ZavEdge* eaves = EdgeNear(open, {50, 5, 40});
  ZavListPtrZavEdge rim;
  ZavRiloShapeUtilities::GetBorderEdgeList(open, rim);
  // Must hold before the loop, which passes exactly four modes, one for each edge of the rim.
  ASSERT_EQ(rim.Size(), 4);
  ZavfynPersistentContext context(block, &op);
  ZavfynChainMaster* chain = context.AttachChainMaster("Fill");
  for (const int continuity : {ZavfynFillInputData::G0, ZavfynFillInputData::G1}) {
    auto* hole = new ZavfynFillInputData(&context, chain, {{open}, rim, {0, 0, 0, 0}});
    hole->AppendInputPersistentBody(op.GetPersistentCellInfra()->AppendInputBody(open));
    // Answers 1 for an edge of the rim and 0 for one that does not bound the hole.
    EXPECT_EQ(hole->SetTangencyMode(eaves, continuity), 1);
    EXPECT_EQ(hole->SetTangencyMode(EdgeNear(block, {50, 0, 0}), continuity), 0);
    ZavPersistentBody* patch = hole->ComputeFill();
    ASSERT_TRUE(patch);
    if (continuity == ZavfynFillInputData::G0)
      EXPECT_NEAR(Area(patch->GetBody()), 5500, 1e-6);
    else
      EXPECT_GT(Area(patch->GetBody()), 5520) << "it goes on rising";
  }
  // Unlike SetTangencyMode, which answers 0, this throws for an edge that is not on the rim.
  EXPECT_THROW(ZavfynAlgoElt::Next<ZavfynFillInputData>(chain, nullptr)->UpdateTangencyModes({edge}, {1}), ZavError);
}
