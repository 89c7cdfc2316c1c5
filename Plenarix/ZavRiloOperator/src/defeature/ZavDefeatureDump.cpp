// What a run of defeaturing tells of itself: a script that runs it again, its result, and colours on the bodies.

#include <algorithm>

#include "ZavDefeatureImpl.h"
#include "ZavDefeatureSelectionFilter.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorOutputs.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynDftrPairingManifolds.h"
#include "ZavfynDftrStatistics.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

using Filter = ZavDefeatureFilterForms;
using Faces = ZavListPtrZavFace;

// Null entries count in the size but get no line of their own: three entries with one null say 3
// and list two tags.
static void DumpFaces(ZavHoxOutput& output, const char* list, const char* script, const Faces& faces) {
  output << "  # _" << list << "FaceList.Size() = " << faces.Size() << "\n";
  for (const ZavFace* face : faces)
    if (face) output << "  SET " << script << "_FACE   tag" << face->GetTag() << "\n";
}

void ZavDefeatureImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line(47, '-');
  output << "\n" << line << "\n                   DEFEATURE                   \n";
  for (ZavPJexDefeatureSelectionFilter* filter : _Filters)
    output << "  " << Filter::Of(filter)->GetName() << "s : " << Filter::Of(filter)->ToString() << "\n";
  output << line << "\n\n";
  // The body is bound to the name MyBody ahead of the block, because INITBODY refers to it by that
  // name.
  if (const ZavBody* body = GetInputBody()) output << "SET MyBody   tag" << body->GetTag() << "\n";
  output << "\nBEGIN DEFEATURE\n  INITBODY     MyBody\n\n";
  GetDefeatureContext().GetBehaviourManager().Dump(output);
  output << "\n";
  if (GetRequest().recognizeOnly) output << "  SET RECOGNIZE_ONLY\n\n";
  _Options->Dump(output);
  for (ZavPJexDefeatureSelectionFilter* filter : _Filters) {
    std::string kind = Filter::Of(filter)->GetName();
    // The letters pass as unsigned char because toupper is undefined for negative values other
    // than EOF.
    std::transform(kind.begin(), kind.end(), kind.begin(), [](unsigned char letter) { return std::toupper(letter); });
    output << "\n  SET ADD_FILTER  " << kind << "S\n";
    Filter::Of(filter)->Dump(output);
  }
  output << "\n";
  DumpFaces(output, "Input", "INPUT", GetRequest().faces);
  output << "\n";
  if (!stoppingFaces.IsEmpty()) {
    DumpFaces(output, "Stopping", "STOPPING", stoppingFaces);
    output << "\n";
  }
  if (!workArea.IsEmpty()) {
    DumpFaces(output, "WorkArea", "WORK_AREA", workArea);
    output << "  SET IS_FROZEN_AREA   " << (workAreaFrozen ? 1 : 0) << "\n\n";
  }
  output << "  COMPUTE      0\nEND DEFEATURE\n\n";
}

// Besides writing text this paints the bodies. The general colours of the input body go on first,
// so that ColorizeInputBody can paint over them.
void ZavDefeatureImpl::DumpOutput(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::DumpOutput(output);
  output << "\nDREP BEHAVIOR\n-------------\n\n";
  GetDefeatureContext().GetBehaviourManager().DumpChosen(output);
  // The expected counts come from DumpRecordedOutput, so that has to run earlier if the statistics
  // are to show a comparison.
  ZavfynDftrStatistics::Dump(GetDefeatureContext(), expectedCounts ? &*expectedCounts : nullptr, output);
  if (ZavGetEnvInteger("ZavHox_SHL_PCSMode")) return;
  ColorizeCells(GetInputBody());
  ColorizeInputBody();
  if (!GetRequest().recognizeOnly) ColorizeResultBody();
}

static void DumpExpected(ZavHoxOutput& output, const std::string& what, const char* name, const Faces& faces) {
  const std::string title = "EXPECTED LIST OF " + what + " FACES";
  output << "\n" << title << "\n" << std::string(title.size(), '-') << "\n\n";
  output << "  # Nb " << name << " faces = " << faces.Size() << "\n";
  for (const ZavFace* face : faces)
    if (face) output << "  SET " << what << "_FACE   tag" << face->GetTag() << "\n";
}

// Shows what a recorded run gave, for comparison with this one. The version tells how much the
// record holds: one of version 12 prints the face lists and the success rates and stops before the
// industry. A negative version prints nothing.
void ZavDefeatureImpl::DumpRecordedOutput(ZavMathStream& recorded, ZavHoxOutput& output) {
  ZavDefeatureOutputs expected;
  const short version = ZavReadOutputs(recorded, *GetFactory(), expected);
  if (version < 0) return;
  DumpExpected(output, "PROPAGATED", "propagated", expected.propagatedFaces);
  if (!expected.unremovableFaces.IsEmpty() && !GetRequest().recognizeOnly)
    DumpExpected(output, "UNREMOVABLE", "unremovable", expected.unremovableFaces);
  // Below version 9 the counts stay as they were and are not overwritten with those of the record.
  if (version >= 9) expectedCounts = expected.counts;
  if (expectedCounts) {
    output << "\nEXPECTED SUCCESS RATE\n---------------------\n\n";
    ZavfynDftrStatistics::DumpRates(*expectedCounts, nullptr, output);
  }
  if (version < 18) return;
  output << "\nEXPECTED INDUSTRIAL CONTEXT\n---------------------------\n\n";
  if (const char* name = ZavDeclarativeContext::GetContextIndustryName(expected.industry))
    output << "  SET CHOSEN_INDUSTRY  " << name << "\n";
}

// --- Colours ----------------------------------------------------------------------------------------------------

// Blue faces with black borders, on which the others stand out.
void ZavDefeatureImpl::ColorizeCells(const ZavBody* body) const {
  if (!body || !GetDefeatureContext().HasDebugNames()) return;
  // Dimensions 0 and 1, the vertices and edges, get black; faces, at dimension 2, get blue at 15.
  for (int dimension = 0; dimension <= 2; ++dimension) {
    ZavListPtrZavCell cells;
    body->GetAllCells(dimension, cells);
    ZavfynUtilDebug::PutColorOnList(cells, 0, 0, dimension == 2 ? 15 : 0);
  }
}

// Those that the caller picked, those that it wanted to keep, and all others.
void ZavDefeatureImpl::Colorize(const Faces& faces, ZavPersistentBody* body,
                                const ZavHoxDebug::Color (&colors)[3]) const {
  const auto put = [](const Faces& some, const ZavHoxDebug::Color& color) {
    ZavfynUtilDebug::PutColorOnList(some, color.red, color.green, color.blue);
  };
  Faces picked;
  ZavListPtrZavPersistentFace identities;
  // The picked faces belong to the input body, while body may be the result. The way leads through
  // their persistent faces to the faces that represent them in body; comparing the input faces
  // directly would miss them on another body.
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(GetRequest().faces, GetInputPersistentBody(),
                                                                identities);
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(identities, body, picked);
  // Each call paints over the one before, so the order sets the priority: a face that is both
  // picked and stopping ends up with colors[0].
  put(faces, colors[2]);
  put(faces.Intersection(GetDefeatureContext().GetStoppingFacesIn(body)), colors[1]);
  put(faces.Intersection(picked), colors[0]);
}

HRESULT ZavDefeatureImpl::ColorizeInputBody() const {
  const auto put = [](const Faces& faces, int red, int green, int blue) {
    ZavfynUtilDebug::PutColorOnList(faces, red, green, blue);
  };
  // The work area is painted first, as a background for the colours that follow.
  workAreaFrozen ? put(workArea, 15, 8, 8) : put(workArea, 8, 8, 15);
  Colorize(GetDefeatureContext().GetPropagatedFaces(), GetInputPersistentBody(),
           {{15, 15, 15}, {15, 8, 0}, {15, 0, 15}});
  // Covers the stopping faces that are not among the propagated ones too, in the same colour that
  // Colorize gives them.
  put(stoppingFaces, 15, 8, 0);
  // A run that only recognises was not meant to remove anything, so it shows no faces as
  // unremovable.
  if (!GetRequest().recognizeOnly)
    Colorize(GetDefeatureContext().GetUnremovableFaces(), GetInputPersistentBody(),
             {{15, 0, 0}, {15, 8, 0}, {15, 5, 5}});
  // Features and pairs come last, so their colours win over those of the face lists.
  for (const ZavfynDftrRecognizedFeature* feature : GetDefeatureContext().GetAll<ZavfynDftrRecognizedFeature>())
    feature->ColorFaces(GetInputPersistentBody());
  for (const ZavfynDftrPairingManifolds* pair : GetDefeatureContext().GetAll<ZavfynDftrPairingManifolds>())
    pair->ColorPairing();
  return S_OK;
}

// What is left of a removed draft is green.
HRESULT ZavDefeatureImpl::ColorizeResultBody() const {
  ZavPersistentBody* result = GetResultPersistentBody();
  if (!result) return E_FAIL;
  ColorizeCells(result->GetBody());
  // Looks up, on the result body, the faces of those entries whose status is Removed, or of those
  // with another status. Both calls below share this test, so an entry falls into exactly one of
  // the two groups.
  const auto facesOf = [&](bool areRemoved) {
    return ZavfynDftrFaceToRemove::GetFaces(GetDefeatureContext(), result, [&](const ZavfynDftrFaceToRemove& face) {
      return areRemoved == (face.GetStatus() == ZavfynDftrFaceToRemove::Removed);
    });
  };
  ZavfynUtilDebug::PutColorOnList(facesOf(true), 0, 15, 0);
  // The same three colours as for unremovable faces on the input body, so that both bodies can be
  // read alike.
  Colorize(facesOf(false), result, {{15, 0, 0}, {15, 8, 0}, {15, 5, 5}});
  return S_OK;
}
