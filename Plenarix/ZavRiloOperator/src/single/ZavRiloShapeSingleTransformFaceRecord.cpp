// Records and dumps of moved faces.

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynInputs.h"

using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;
using Front = ZavRiloShapeSingleTransformFaceOpe;
using Impl = ZavRiloShapeSingleTransformFaceImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleTransformFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), _Context->options.cloningMode ? 32 : 33);
  AddInputBody(GetFixedBodyForRebuildLimitation(), 33);
  for (const FaceList& list : _Context->GetFaceLists()) AddInputBody(list.skin, 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

namespace {

using Context = ZavfynTransformFaceContext;

// One list of faces on its way to or from a stream. When writing, journal is borrowed from the
// context; when reading, readJournal owns what was read until AddTo hands it on.
struct FaceRecord {
  ZavMathTransformation transformation;
  ZavListPtrZavFace faces;
  ZavBody* skin = nullptr;
  const ZavHoxJournalList* journal = nullptr;  // to write
  std::unique_ptr<ZavHoxJournalList> readJournal;
  ZavSurface* surface = nullptr;
  ZavListValDouble limits;
  int orientation = 1;
  ZavfynRevolPrismData filling;
  ZavListPtrZavFace skinFaces;

  FaceRecord() = default;
  explicit FaceRecord(const FaceList& list);
  void Exchange(ZavOperatorRecord& record);
  void AddTo(Context& context);
};

// Shared by edges and vertices, which differ in the dimension passed in: 1 uses the curve and its
// limits, 0 uses the point. With neither of them the cells are only moved.
struct CellRecord {
  ZavMathTransformation transformation;
  ZavListPtrZavCell cells;
  std::optional<ZavMathPoint> point;  // of a vertex
  ZavCurve* curve = nullptr;          // of an edge
  ZavListValDouble limits;
  int orientation = 1;
  ZavfynRevolPrismData filling = {};  // of an edge, recorded behind the lists

  void Exchange(ZavOperatorRecord& record, int dimension);
  void AddTo(Context& context, int dimension) const;
};
// Fixes the dimension, so that edges and vertices have the same one-argument Exchange as the other
// records.
struct EdgeRecord : CellRecord {
  void Exchange(ZavOperatorRecord& record) { CellRecord::Exchange(record, 1); }
};
struct VertexRecord : CellRecord {
  void Exchange(ZavOperatorRecord& record) { CellRecord::Exchange(record, 0); }
};

// Body and manifold are both required, when writing as well as when reading; the numbers are taken
// as they come.
struct WishRecord {
  ZavBody* body = nullptr;
  ZavManifold* manifold = nullptr;
  int parameter = 0, value = 0;

  void Exchange(ZavOperatorRecord& record) {
    record.Object(body);
    record.Object(manifold);
    record.Long(parameter, "ParameterId");
    record.Long(value, "Value");
    if (!body || !manifold) ZAV_THROW(InvalidInputData);
  }
};

struct InstanceRecord {
  int number = 0;
  ZavMathTransformation place;
};

// All that a record holds, between stream and operator. Exchange runs the same steps for writing
// and reading, so the order of its calls is the format.
struct Inputs {
  // The highest version asked for by Since below. A new field needs a higher number here and its
  // own Since, or older streams would be read out of step.
  static constexpr short Newest = 16;
  ZavListPtrZavFace faces;  // in the first record of a stream
  Context::Options options;
  int instances = 0;  // to copy, or that are given
  ZavBody* fixedBody = nullptr;
  ZavfynRevolPrismData filling;  // of old records; today the lists of faces have it
  std::vector<FaceRecord> faceLists;
  std::vector<EdgeRecord> edgeLists;
  std::vector<VertexRecord> vertexLists;
  std::vector<WishRecord> wishes;

  void Exchange(ZavOperatorRecord& record);
  void GiveTo(Front& front);

 private:
  void ExchangeOptions(ZavOperatorRecord& record);
  void ExchangeInstances(ZavOperatorRecord& record);
};

FaceRecord::FaceRecord(const FaceList& list)
    : transformation(list.transformation),
      faces(list.given),  // others join them again in each run
      skin(list.skin),
      journal(list.journal.get()),
      surface(list.surface),
      orientation(list.orientation),
      filling(list.revolPrism),
      skinFaces(list.skinFaces) {
  // The four ends are kept in the order in which GetExtremities gives them; AddTo hands them to
  // ZavSurLimits in that same order.
  double ends[4];
  list.limits.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  limits = {ends[0], ends[1], ends[2], ends[3]};
}

void FaceRecord::Exchange(ZavOperatorRecord& record) {
  record.Move(transformation, "Transfo");
  record.Objects(faces);
  // Tested in both directions, so a null face is neither recorded nor passed on to the context.
  if (faces.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  record.Object(skin);
  // The journal has its own format and goes straight through the stream, so it must stay at this
  // position between skin and surface.
  if (record.IsReading())
    readJournal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
  else
    ZavfynBodyUtil::StreamJournal(record.GetStream(), journal);
  record.Object(surface);
  if (surface) {
    record.Any(limits, "SurLimits");
    record.Long(orientation, "SurfOrientation");
    // AddTo reads the entries 1 to 4 without a test, so a damaged record has to stop here.
    if (limits.Size() != 4) ZAV_THROW(InvalidInputData);
  }
  // Up to version 10 a list holds only the mode of its filling, with the angle added in 10 itself.
  // Version 9 reads the mode, 10 the mode and the angle, 11 the whole filling.
  record.Since(11) ? filling.Exchange(record) : filling.ExchangeMode(record);
  if (record.GetVersion() == 10) record.Double(filling.angle, "RevolModeAngle");
  // Faces of the skin exist only with a skin and since version 12. This is the end of the record,
  // so returning early skips nothing else.
  if (!skin || !record.Since(12)) return;
  // When writing, the flag tells whether faces follow; when reading, it is overwritten by what the
  // stream says.
  bool follow = !skinFaces.IsEmpty();
  record.Flag(follow, "");
  if (follow) record.Objects(skinFaces);
}

void FaceRecord::AddTo(Context& context) {
  // A skin goes before a surface. A surface with the identity is a plain Surface; with another
  // transformation it is SurfaceAndTransformation; without either the faces are just moved.
  const FaceList::Kind kind = skin                           ? FaceList::Skin
                              : !surface                     ? FaceList::Transformation
                              : !transformation.IsIdentity() ? FaceList::SurfaceAndTransformation
                                                             : FaceList::Surface;
  FaceList& list = context.RecordFaces(faces, kind);
  list.transformation = transformation;
  list.revolPrism = filling;
  // The journal is moved out, so a record can be added to a context once only.
  list.skin = skin, list.skinFaces = skinFaces, list.journal = std::move(readJournal);
  list.surface = surface, list.orientation = static_cast<short>(orientation);
  // The list counts from 1. Without a surface it may be empty, hence the test.
  if (surface) list.limits = ZavSurLimits(limits[1], limits[2], limits[3], limits[4]);
}

void CellRecord::Exchange(ZavOperatorRecord& record, int dimension) {
  record.Move(transformation, "Transfo");
  record.Objects(cells);
  // An edge list that contains a vertex fails here, as 0 is not 1. Later code relies on the
  // dimension alone to tell the two apart.
  for (const ZavCell* cell : cells)
    if (!cell || cell->GetDimension() != dimension) ZAV_THROW(InvalidInputData);
  if (dimension == 0) {
    bool follows = point.has_value();
    record.Flag(follows, "MathPointType");
    // When reading, the point does not exist yet and is made here to be filled; when writing, the
    // one at hand goes out.
    if (follows) record.Point(point ? *point : point.emplace(), "MathPoint");
    return;
  }
  record.Object(curve);
  // No curve means that the edges only move, and neither limits nor orientation are in the stream.
  if (!curve) return;
  record.Any(limits, "CrvLimits");
  record.Long(orientation, "ECOrientation");
  // Two ends are needed, since AddTo reads the entries 1 and 2.
  if (limits.Size() != 2) ZAV_THROW(InvalidInputData);
}

void CellRecord::AddTo(Context& context, int dimension) const {
  CellList& list = context.RecordCells(cells, dimension);
  list.transformation = transformation;
  list.revolPrism = filling;
  // Cells that only move keep the kind given by RecordCells. A point or a curve states the outcome
  // itself and makes the kind Result.
  if (!point && !curve) return;
  list.kind = CellList::Result;
  list.point = point;
  list.curve = curve;
  if (curve) list.limits = ZavCrvLimits(limits[1], limits[2]);
  list.orientation = static_cast<short>(orientation);
}

void Inputs::ExchangeInstances(ZavOperatorRecord& record) {
  // Places are recorded only for pasting at several given places; for other copies the number of
  // instances is enough.
  if (!options.pasteMode || !options.duplicateMode) return;
  auto& places = options.instanceTransformations;
  auto& numbers = options.instanceNumbers;
  for (int i = 0; i < instances; ++i) {
    // The number comes from the stream. If it is too large, reading stops at the end of the data
    // instead of growing the lists on and on.
    if (record.IsReading() && record.GetStream().IsAtEnd()) ZAV_THROW(InvalidInputData);
    // Both lists grow together by one entry, so that index i exists in each before it is filled.
    // When writing, they must already have the same length.
    if (record.IsReading()) places.emplace_back(), numbers.push_back(0);
    record.Short(numbers[i], "");
    record.Move(places[i]);
  }
}

void Inputs::ExchangeOptions(ZavOperatorRecord& record) {
  record.Move(options.faceTransformation, "FaceTransformation");
  record.Flag(options.duplicateMode, "DuplicateMode");
  record.Long(instances, "NbInstances");
  record.Flag(options.pasteMode, "PasteMode");
  record.Object(fixedBody);
  record.Long(options.pasteType, "");
  record.Flag(options.tryToCloseForPasteMode, "GetTryToCloseForPasteMode");
  // Must follow the two modes and the number of instances, which decide whether places are read
  // here and how many.
  ExchangeInstances(record);
  record.Flag(options.drepPattern, "DrepPattern");
  record.Flag(options.isoTopologicalBuildOnly, "IsoTopologicalBuildOnly");
  record.Flag(options.powerClosedMode, "powerClosedMode");
  // Before version 11 one filling served the whole operator; since then each list of faces has its
  // own, read in FaceRecord.
  if (record.Before(11)) filling.ExchangeMode(record), record.Double(filling.angle, "RevolAngle");
}

void Inputs::Exchange(ZavOperatorRecord& record) {
  // Later records in the same stream leave the faces out, so faces stays empty when such a record
  // is read.
  if (record.IsFirst()) record.Objects(faces);
  if (faces.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  ExchangeOptions(record);
  record.Items(faceLists, "NbOtherFacesList");
  record.Items(edgeLists, "NbOtherEdgesList");
  record.Items(vertexLists, "NbOtherVertexList");
  // What an older version does not have keeps its default when read.
  if (record.Since(13)) record.Flag(options.patternPowerClosedMode, "patternPowerClosedMode");
  // Before version 14 the flag is not in the stream. When reading it then stays false, as wishes
  // is still empty, and no items are expected.
  bool hasWishes = !wishes.empty();
  if (record.Since(14)) record.Flag(hasWishes, "GlobalDRepModificationExists");
  if (hasWishes) record.Items(wishes, "NbModifications");
  if (record.Since(15)) record.Flag(options.cloningMode, "CloningMode");
  if (record.Since(16)) record.Flag(options.trustMatterSideMode, "trustMatterSideMode");
  record.Option(options.intersectionSolving, "IntersectionSolving");
  record.Option(options.alwaysWallForSmoothContact, "AlwaysWallForSmoothContact");
  record.Option(options.needLaydownInitMode, "NeedLaydownInitMode");
  record.Option(options.hasToReplicate, "HasToReplicate");
  record.Option(options.fromNonManifoldLump, "FromNonManifoldLump");
  const auto isFilled = [](const EdgeRecord& list) { return list.filling.IsOn(); };
  // One filled edge list is enough for the section, and then all lists write theirs, filled or
  // not. Reading goes through the lists in the same order, so edgeLists has to be complete by now.
  record.OptionalSection(std::ranges::any_of(edgeLists, isFilled), "EdgeFillings", [&] {
    for (EdgeRecord& list : edgeLists) list.filling.Exchange(record);
  });
}

void Inputs::GiveTo(Front& front) {
  front.SetTryToCloseForPasteMode(options.tryToCloseForPasteMode);
  front.SetInputForInstances(options.instanceTransformations, options.instanceNumbers);
  // The number of instances has a meaning for the operator only when duplicating.
  if (options.duplicateMode) front.SetNbDuplicatedInstances(instances, options.drepPattern);
  front.SetIsoTopologicalBuildOnly(options.isoTopologicalBuildOnly);
  // Either mode switches this on. That it was the one for patterns is kept apart in the context
  // below.
  front.SetPowerClosedMode(options.powerClosedMode || options.patternPowerClosedMode);
  front.SetIntersectionSolving(options.intersectionSolving);
  front.SetAlwaysWallForSmoothContact(options.alwaysWallForSmoothContact);
  front.SetNeedLaydownInitMode(options.needLaydownInitMode);
  if (options.hasToReplicate) front.SetHasToReplicate();
  front.SetFromNonManifoldLump(options.fromNonManifoldLump);

  Impl& implementation = *front.GetImpl();
  Context& context = implementation.GetContext();
  // Not const, because AddTo moves the journal out of the record.
  for (FaceRecord& list : faceLists) {
    list.AddTo(context);
    // Faces that are only moved are also given to the implementation as faces to modify; those
    // with a skin or a surface are known to the context alone.
    if (!list.skin && !list.surface) implementation.AddInputFacesToModify(list.faces);
  }
  for (const CellRecord& list : edgeLists) list.AddTo(context, 1);
  for (const CellRecord& list : vertexLists) list.AddTo(context, 0);
  context.options.patternPowerClosedMode = options.patternPowerClosedMode;
  context.options.cloningMode = options.cloningMode;
  context.options.trustMatterSideMode = options.trustMatterSideMode;
  // The temporary pointer gives up its reference at the end of the statement, so the
  // implementation has to hold its own.
  for (const WishRecord& wish : wishes)
    implementation.AppendDRepModification(
        SharedPtr<ZavOneDRepModification>::Take(
            new ZavOneDRepModification(wish.body, wish.manifold, wish.parameter, wish.value))
            .get());
}

}  // namespace

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  // The data of the base class stands once in a stream, in front of the first record.
  if (isFirst) ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  Inputs inputs;
  const auto& options = inputs.options = _Context->options;
  inputs.faces = _InputFacesForReplay;
  // When pasting at given places their number is what counts, as ExchangeInstances walks that many
  // entries: 3 places are written as 3, whatever nbInstances says.
  const bool given = options.pasteMode && options.duplicateMode;
  inputs.instances = given ? static_cast<int>(options.instanceTransformations.size()) : options.nbInstances;
  if (options.fixedBody) inputs.fixedBody = options.fixedBody->GetBody();
  // Lists that repeat others on a pattern come back by themselves.
  for (const FaceList& list : _Context->GetFaceLists())
    if (!list.repeats) inputs.faceLists.emplace_back(list);
  // The values follow the order of the members of CellRecord, so a new member there has to be
  // added here too. The empty braces stand for the point, which edges do not have.
  for (const CellList& list : _Context->GetEdgeLists())
    inputs.edgeLists.push_back({{list.transformation,
                                 list.cells,
                                 {},
                                 list.curve,
                                 {list.limits.GetLow(), list.limits.GetHigh()},
                                 list.orientation,
                                 list.revolPrism}});
  // Vertices have no curve and no limits, and the orientation keeps its default of 1.
  for (const CellList& list : _Context->GetVertexLists())
    inputs.vertexLists.push_back({{list.transformation, list.cells, list.point, nullptr, {}, 1}});
  const ZavGlobalDRepModification* wishes = GetGlobalDRepModification();
  // The list counts from 1, and without a list of modifications the loop does not run.
  for (int i = 1; wishes && i <= wishes->Size(); ++i) {
    const ZavOneDRepModification& wish = *wishes->Get(i);
    inputs.wishes.push_back({wish.GetBody(), wish.GetManifold(), wish.GetParameterId(), wish.GetValue()});
  }
  ZavWriteLiveInputs(stream, std::move(inputs), *this, isFirst);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleTransformFace(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    const ZavMathTransformation& move = inputs.options.faceTransformation;
    // Pasting starts from a fixed body and a type, a plain move from the faces and the filling.
    // The rest is the same for both and comes through GiveTo.
    auto front = inputs.options.pasteMode
                     ? ZavCreateRiloShapeSingleTransformFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                                inputs.fixedBody, move, inputs.options.pasteType)
                     : ZavCreateRiloShapeSingleTransformFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                                inputs.faces, move, inputs.filling);
    // Creation may fail; the null pointer goes back to the caller before anything is set on it.
    if (!front) return front;
    front->GetImpl()->SetReadHoxReplayMode(true);
    inputs.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleTransformFace)

static void Set(Front& front, Inputs& inputs) {
  // For an operator that exists already: what the loader passes at creation goes through setters
  // here. The faces of the first record are not given again.
  front.SetMathTransformation(inputs.options.faceTransformation, inputs.filling);
  if (inputs.options.pasteMode) front.SetFixedBodyForPasteMode(inputs.fixedBody);
  front.SetExplicitPasteType(inputs.options.pasteType);
  inputs.GiveTo(front);
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateLiveOperator<Inputs>(stream, *this, [&](Inputs& inputs) { return Set(*this, inputs), true; });
}

void Front::ReadInput(ZavMathStream& stream, short version) {
  const Impl* implementation = GetImpl();
  // A version outside 0 to 16 is not read at all: for 17 the order of the fields would be unknown.
  // The operator then stays as it was.
  if (!implementation || version < 0 || version > Inputs::Newest) return ZavHoxnull();
  ZavOperatorRecord record(stream, *GetFactory(), implementation->GetScaleRatio());
  record.SetVersion(version);
  Inputs inputs;
  inputs.Exchange(record);
  Set(*this, inputs);
}

// --- Dumps ------------------------------------------------------------------------------------------------------

static constexpr const char* Dashes = "# -----------------------------\n";

// Works for lists that count from 1 and whose entries have a tag; the size comes first, then one
// line per entry.
template <class Cells>
static void DumpCells(ZavHoxOutput& output, const char* name, const Cells& cells) {
  output << "  " << name << ".Size = " << cells.Size() << "\n" << Dashes;
  for (int i = 1; i <= cells.Size(); ++i) output << "  " << name << "[" << i << "] = " << cells[i]->GetTag() << "\n";
  output << "\n";
}

static void DumpMove(ZavHoxOutput& output, const ZavMathTransformation& transformation) {
  output << "  Other Transformation      ";
  transformation.Dump(output);
  output << "\n";
}

static void DumpFaces(ZavHoxOutput& output, const FaceList& list) {
  output << "  Other inputFaceList          \n" << Dashes;
  DumpCells(output, "InputFacesToModify", list.faces);
  // The other kinds carry a transformation too, but it plays no part in them and is left out of
  // the dump.
  if (list.kind == FaceList::Transformation || list.kind == FaceList::SurfaceAndTransformation)
    DumpMove(output, list.transformation);
  if (list.skin) {
    output << "  Other ResultSkinBody      " << list.skin->GetTag() << "\n\n  JournalFromInputBodyToSkinBody      \n";
    if (list.journal) list.journal->Dump(output);
  }
  if (list.surface) output << "  Other Surface      " << list.surface->GetTag() << "\n";
  list.revolPrism.Dump(output);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  _Context->Dump(output);
  DumpCells(output, "_InputFacesToModify", GetInputFacesToModify());
  for (const FaceList& list : _Context->GetFaceLists()) DumpFaces(output, list);
  for (const CellList& list : _Context->GetEdgeLists()) {
    output << "  Other inputEdgeList          \n" << Dashes;
    DumpCells(output, "InputEdgesToModify", list.cells);
    // A list of kind Result is described by its curve, or for vertices by its point, instead of a
    // move.
    if (list.kind == CellList::Transformation) DumpMove(output, list.transformation);
    if (list.curve) output << "  EdgeCurve " << list.curve->GetTag() << "\n";
  }
  for (const CellList& list : _Context->GetVertexLists()) {
    DumpCells(output, "InputVerticesToModify", list.cells);
    if (list.kind == CellList::Transformation) DumpMove(output, list.transformation);
    if (list.point)
      output << "  MathPoint " << list.point->GetX() << " " << list.point->GetY() << " " << list.point->GetZ() << "\n";
  }
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  static constexpr const char* line = "------------------------------\n";
  ZavRiloShapeSingleModifyFaceImpl::DumpOutput(output);
  const auto& options = _Context->options;
  // A plain move adds nothing to what the base class has written. Copies without pasting get the
  // two lines only, as the domains are computed for pasting alone.
  if (!options.pasteMode && !options.duplicateMode) return;
  output << line << "\n";
  if (options.pasteMode) {
    ZavListPtrZavDomain domains;
    ComputeTransformedDomainList(domains);
    output << "tranformedDomainList";
    for (const ZavDomain* domain : domains) output << " " << domain->GetTag();
    output << "\n\n";
  }
  output << line;
}
