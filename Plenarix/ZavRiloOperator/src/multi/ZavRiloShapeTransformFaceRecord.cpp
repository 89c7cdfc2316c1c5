// Records and dumps of moved faces of whole bodies.

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeTransformFaceImpl.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynInputs.h"

using Context = ZavfynTransformFaceContext;
using Front = ZavRiloShapeTransformFaceOpe;
using Impl = ZavRiloShapeTransformFaceImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeTransformFace;
}

// The cloning mode decides how the input body is declared, so it must be set before this is
// called.
void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), _Options.cloningMode ? 32 : 33);
  AddInputBody(GetFixedBody(), 33);
  AddInputBody(GetUpToBody(), 34);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

namespace {

// One layout serves both kinds: an entry with a skin carries a default transformation, and GiveTo
// tells the kinds apart by the skin being null or not. The order of the three calls is the order
// in the stream.
struct Move {  // of further faces, or the skin that takes their place
  ZavListPtrZavFace faces;
  ZavMathTransformation transformation;
  ZavBody* skin = nullptr;
  void Exchange(ZavOperatorRecord& record) {
    record.Objects(faces);
    record.Move(transformation, "Transfo");
    record.Object(skin);
  }
};

struct Inputs {
  // The highest version that Exchange knows. A new field needs a higher number here and a matching
  // Since test there, or older streams would be read out of step.
  static constexpr short Newest = 10;
  ZavListPtrZavFace faces;  // in the first record of a stream
  Context::Options options;
  ZavBody *fixedBody = nullptr, *upTo = nullptr;
  ZavfynRevolPrismData filling;
  std::vector<Move> moves;
  ZavRiloShapeModifyFaceInputs others;

  void Exchange(ZavOperatorRecord& record);
  void GiveTo(Front& front);
};

}  // namespace

// The order of these calls is the stream format, for writing and for loading alike, so a line may
// not be moved even where the version numbers are out of sequence. A field missing from an old
// stream keeps its default value.
void Inputs::Exchange(ZavOperatorRecord& record) {
  // From version 2 on the faces stand in the first record alone; before that, each record has
  // them. An update from a newer stream thus carries no faces.
  if (record.IsFirst() && record.Since(2)) record.CountedObjects(faces, "NbFacesToTransform");
  if (record.Before(2)) record.RecordedObjects(faces, "NbFacesToTransform");
  record.Move(options.faceTransformation, "FaceTransformation");
  record.Flag(options.duplicateMode, "DuplicateMode");
  record.Long(options.nbInstances, "NbInstances");
  if (record.Since(2)) {
    record.Flag(options.pasteMode, "PasteMode");
    record.Object(fixedBody);
    record.Long(options.pasteType, "");
  }
  if (record.Since(3)) record.Flag(options.tryToCloseForPasteMode, "GetTryToCloseForPasteMode");
  if (record.Since(4)) record.Flag(options.drepPattern, "DrepPattern");
  // The filling grew in steps and the three tests exclude each other's content: version 6 has the
  // mode, version 7 the mode and then the angle, and from version 8 on the whole filling replaces
  // both.
  if (record.Since(8)) filling.Exchange(record);
  if (record.Since(6) && record.Before(8)) filling.ExchangeMode(record);
  if (record.Since(7) && record.Before(8)) record.Double(filling.angle, "RevolAngle");
  if (record.Since(9)) record.Flag(options.cloningMode, "CloningMode");
  if (record.Since(10)) record.Object(upTo);
  // Introduced with version 5 but placed after the fields of versions 8 to 10, so those must be
  // consumed first.
  if (record.Since(5)) others.Exchange(record);
  record.OptionalSection(!moves.empty(), "OtherTransformations",
                         [&] { record.Items(moves, "NbOtherTransformations"); });
}

std::vector<Impl::Move> Impl::GetFurtherMoves() const {
  std::vector<Move> moves = _Moves.GetGiven(false);
  // The skin for the first faces is kept apart from the other moves. It is turned into one more
  // entry, with the input faces and a default transformation, so that records need no field of
  // their own for it.
  if (_SkinOfFirstFaces) moves.push_back({GetInputFacesToModify(), {}, {}, nullptr, _SkinOfFirstFaces});
  return moves;
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  // The base part goes into the first record only; later records hold just the inputs below.
  if (isFirst) ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  Inputs inputs;
  // Filled for each record, though Exchange writes the faces only in the first one.
  inputs.faces = _InputFacesForReplay;
  inputs.options = _Options;
  inputs.fixedBody = GetFixedBody(), inputs.upTo = GetGivenBody(GetUpToBody());
  inputs.filling = _RevolPrism;
  for (const Impl::Move& move : GetFurtherMoves()) inputs.moves.push_back({move.faces, move.transformation, move.skin});
  inputs.others = ZavRiloShapeModifyFaceInputs(*this);
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

// Applies what the creation does not take. The fixed body and the paste type are creation
// arguments and are not given again here.
void Inputs::GiveTo(Front& front) {
  Impl& implementation = *ZavImplementationOf<Impl>(front);
  implementation.SetCloningMode(options.cloningMode);
  // Replaces the filling as a whole and without the checks of the front's setters, so a recorded
  // filling that is off is accepted.
  implementation.GetRevolPrismData() = filling;
  // The paste mode wins when both flags are recorded; the number of instances is then left out.
  if (options.pasteMode)
    front.SetTryToCloseForPasteMode(options.tryToCloseForPasteMode);
  else if (options.duplicateMode)
    front.SetNbDuplicatedInstances(options.nbInstances, options.drepPattern);
  // Without an up-to body the transformation set by the creation or by SetMathTransformation stays
  // in force.
  if (upTo) front.SetUpToBody(options.faceTransformation, upTo);
  for (const Move& move : moves)
    move.skin ? front.AppendSkinResult(move.faces, move.skin)
              : front.AppendOtherTransformation(move.faces, move.transformation);
  others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeTransformFace(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    const ZavMathTransformation& move = inputs.options.faceTransformation;
    // Null entries are dropped before the faces reach the creation.
    inputs.faces.RemoveNulls();
    // The type of the fourth argument, a body or a list of faces, selects the overload. The
    // cloning flag plays no part in this choice and comes back through GiveTo.
    auto front = inputs.options.pasteMode
                     ? ZavCreateRiloShapeTransformFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                          inputs.fixedBody, move, inputs.options.pasteType)
                     : ZavCreateRiloShapeTransformFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                          inputs.faces, move, inputs.filling.mode);
    if (front) inputs.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeTransformFace)

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Inputs>(stream, *this, [&](Inputs& inputs) {
    // This has to come before GiveTo: it passes a null up-to body, and GiveTo sets one again only
    // if the record has it. In the other order a recorded up-to body would be replaced by null.
    SetMathTransformation(inputs.options.faceTransformation);
    inputs.GiveTo(*this);
    return true;
  });
}

// --- Dumps ------------------------------------------------------------------------------------------------------

static const char* YesNo(bool value) {
  return value ? "TRUE" : "FALSE";
}

void Impl::Dump(ZavHoxOutput& output) {
  const auto& options = _Options;
  DumpOperatorName(output, GetDumpedName());
  if (const ZavBody* upTo = GetUpToBody()) output << "_pUpToBody = tag" << upTo->GetTag() << "\n\n";
  if (options.duplicateMode)
    output << "  _DuplicateMode  = TRUE\n  _NbInstances    = " << options.nbInstances
           << "\n  _DRepPattern    = " << YesNo(options.drepPattern) << "\n\n";
  if (options.cloningMode) output << "  _CloningMode   =  TRUE\n";
  if (options.pasteMode) {
    static const char* const types[] = {"0 : automatic recognition", "1 : depression", "2 : protrusion",
                                        "3 : fullDomain (no sewing)"};
    // The paste type is used directly as an index, so the texts must stay in the order of the
    // constants. A value outside the range, such as -1, prints "input error" instead of reading
    // outside the array.
    const bool known = options.pasteType >= Context::Automatic && options.pasteType <= Context::FullDomain;
    output << "  _PasteMode      =  TRUE\n  _FixedBodyForPasteMode = "
           << (GetFixedBody() ? GetFixedBody()->GetTag() : 0)
           << "\n  _ExplicitConfigurationTypeForPasteMode = " << (known ? types[options.pasteType] : "input error")
           << "\n  _TryToCloseForPasteMode = " << YesNo(options.tryToCloseForPasteMode) << "\n\n";
  }
  _RevolPrism.Dump(output);
  output << "  _Transformation = ";
  options.faceTransformation.Dump(output);
  const ZavListPtrZavFace faces = GetGivenFaces();
  output << "\n  _InputFacesToModify.Size = " << faces.Size() << "\n# -----------------------------\n";
  // The list counts from 1. From 100 faces on only the size is printed: 99 faces give 99 lines,
  // 100 give none.
  for (int i = 1; i <= faces.Size() && faces.Size() < 100; ++i)
    output << "  _InputFacesToModify[" << i << "] = " << faces[i]->GetTag() << "\n";
  output << "\n";
  ZavRiloShapeModifyFaceImpl::Dump(output);
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  static constexpr const char* line = "------------------------------\n";
  ZavRiloShapeModifyFaceImpl::DumpOutput(output);
  const auto& options = _Options;
  // The paste mode is tested first, as in GiveTo, so an operator with both flags prints its
  // domains and no pattern level.
  if (options.pasteMode) {
    ZavListPtrZavDomain domains;
    ComputeTransformedDomainList(domains);
    output << line << "\ntranformedDomainList";
    for (const ZavDomain* domain : domains) output << " " << domain->GetTag();
    output << "\n" << line;
  } else if (options.duplicateMode) {
    output << line << "Level of pattern : " << static_cast<int>(GetDRepPatternLevel()) << "\n" << line;
  }
}
