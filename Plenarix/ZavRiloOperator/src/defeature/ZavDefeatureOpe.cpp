/*
 * Wraps a defeaturing implementation as an operator that can be recorded and replayed. The setters
 * hand their input to the ZavDefeatureImpl that the constructor gives to the base class, and the
 * getters read faces, reasons and counts back from it, each fetching it through GetImpl. Two
 * factory functions build the operator, and a loader rebuilds it from a recorded stream. On
 * replay, ValidateTopOutput compares bodies, while ValidateOutput compares the propagated faces
 * and, depending on the record's version, the counts and the industry.
 */
#include "ZavDefeatureOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavDeclOpFactory.h"
#include "ZavDefeatureImpl.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorOutputs.h"
#include "ZavTopCheckJournal.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynDefeatureDebug.h"
#include "ZavfynDftrStatistics.h"
#include "ZavfynUtilDebug.h"

using Front = ZavDefeatureOpe;
using LooseCheck = ZavfynDefeatureDebug;

Front::ZavDefeatureOpe(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavDefeatureImpl> implementation)
    : ZavPersistentOperator(factory, data, std::move(implementation)) {}

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built once, on the first call; asking the base class for its meta class here makes sure that
  // the parent exists before it is linked.
  static ZavHoxVirtualMetaClass metaClass("ZavDefeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::ZavDefeatureOpe;
}

ZavDefeatureImpl* Front::GetImpl() const {
  // The cast is unchecked: it relies on the constructor, which accepts nothing but a
  // ZavDefeatureImpl. Callers still test the result, since null is passed on after ZavHoxnull.
  auto* implementation = static_cast<ZavDefeatureImpl*>(RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}

ZavExtHoxReplay* Front::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

void Front::AppendSelectionFilter(ZavPJexDefeatureSelectionFilter* filter) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->AppendFilter(filter);
}
void Front::SetInputFaceList(const ZavListPtrZavFace& faces) {
  // The faces go into the request, as recognizeOnly does; stopping faces, work area and expected
  // counts are members of the implementation itself.
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->GetRequest().faces = faces;
}
void Front::SetStoppingFaceList(const ZavListPtrZavFace& faces) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->stoppingFaces = faces;
}
void Front::SetWorkArea(const ZavListPtrZavFace& faces, bool frozen) {
  if (ZavDefeatureImpl* implementation = GetImpl())
    implementation->workArea = faces, implementation->workAreaFrozen = frozen;
}
void Front::SetRecognizeOnly(bool only) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->GetRequest().recognizeOnly = only;
}
void Front::DeleteRunOptionsByDestructor(bool on) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->DeleteRunOptionsByDestructor(on);
}

void Front::GetPropagatedFaceList(ZavListPtrZavFace& faces) const {
  // Emptied first, so that without an implementation the caller gets an empty list and not the
  // faces it came with.
  faces.RemoveAll();
  if (const ZavDefeatureImpl* implementation = GetImpl())
    faces = implementation->GetDefeatureContext().GetPropagatedFaces();
}
void Front::GetUnremovableFaceList(ZavListPtrZavFace& faces) const {
  faces.RemoveAll();
  if (const ZavDefeatureImpl* implementation = GetImpl())
    faces = implementation->GetDefeatureContext().GetUnremovableFaces();
}
std::string Front::GetReason(const ZavFace* face) const {
  const ZavDefeatureImpl* implementation = GetImpl();
  // An empty reason is also the answer where there is no implementation.
  return implementation ? implementation->GetReason(face) : "";
}
int Front::GetChosenIndustry() const {
  const ZavDefeatureImpl* implementation = GetImpl();
  // Without an implementation the answer is 0, which a caller can't tell from a chosen industry of
  // 0.
  return implementation ? implementation->GetDefeatureContext().GetBehaviourManager().GetChosenIndustry() : 0;
}
void Front::GetDefeatureRunCounts(ZavDefeatureRunCounts& counts) const {
  counts.Reset();
  if (const ZavDefeatureImpl* implementation = GetImpl())
    counts = ZavfynDftrStatistics::Compute(implementation->GetDefeatureContext());
}

void Front::SetExpectedRunCounts(const ZavDefeatureRunCounts& counts) {
  // Only stored here; ValidateOutput compares with the counts from the record, not with these.
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->expectedCounts = counts;
}
HRESULT Front::ColorizeInputBody() const {
  const ZavDefeatureImpl* implementation = GetImpl();
  return implementation ? implementation->ColorizeInputBody() : E_POINTER;
}
HRESULT Front::ColorizeResultBody() const {
  const ZavDefeatureImpl* implementation = GetImpl();
  return implementation ? implementation->ColorizeResultBody() : E_POINTER;
}

std::unique_ptr<Front> ZavCreateDefeatureOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                             ZavPJexDefeatureRunOptions* options) {
  // The cast gives null both for null options and for options of another class, so the one test
  // below covers both.
  auto* own = dynamic_cast<ZavDefeatureRunOptions*>(options);
  // The comma runs ZavHoxnull first and then returns null, so a caller has to test what it gets.
  if (!factory || !data || !body || !own) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<ZavDefeatureImpl>(factory, body, data->GetSoftwareConfiguration(), *own));
}

std::unique_ptr<Front> ZavCreateDefeatureOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                             ZavPJexDefeatureRunOptions& options) {
  // Addresses of references are not null, so here only options of another class can lead to a null
  // result.
  return ZavCreateDefeatureOpe(&factory, &data, &body, &options);
}

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavLoadZavDefeatureOpe(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, ZavDefeatureInputs>(stream, scale, [](auto& recorded, ZavDefeatureInputs& inputs) {
    // Null entries are dropped before the lists reach the implementation.
    inputs.faces.RemoveNulls(), inputs.stoppingFaces.RemoveNulls();
    // The options are still owned by inputs at this point, so the operator has to be created
    // before inputs is moved away in the next step.
    auto op = ZavCreateDefeatureOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.options.get());
    if (op) static_cast<ZavDefeatureImpl*>(op->RequireExtensible())->SetInputs(std::move(inputs));
    return op;
  });
}
ZAV_REPLAY_LOADER(ZavDefeatureOpe)

void Front::WriteOutput(ZavMathStream& stream) const {
  if (const ZavDefeatureImpl* implementation = GetImpl()) ZavWriteInputs(stream, implementation->GetOutputs());
}

void Front::DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level) {
  // At level 0 or below nothing is written and the recorded stream is not read; above that the
  // level makes no difference.
  if (level <= 0) return;
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->DumpRecordedOutput(recorded, output);
}

bool Front::ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) {
  const ZavDefeatureImpl* implementation = GetImpl();
  // With debug names on, the recorded body is named and coloured before any comparison, so the
  // marks are there whether or not the check succeeds.
  if (recorded && implementation && implementation->GetDefeatureContext().HasDebugNames()) {
    ZavfynUtilDebug::PutNameOnBody(recorded->GetOutputBody(), "DFTR::REF");
    implementation->ColorizeCells(recorded->GetOutputBody());
  }
  LooseCheck::LooseCheckOptions options;
  // The loose comparison needs both a recorded body and loose options; if either is missing, the
  // base class decides. A null journal ends the test before the options are asked for.
  if (!recorded || !LooseCheck::GetLooseCheckOptions(options, output))
    return ZavPersistentOperator::ValidateTopOutput(recorded, output);
  return LooseCheck::CheckLooseBodies(GetResult(), recorded->GetOutputBody(), options, output);
}

// For a face with tag 12 missing now, the line reads "- F_12 does not belong to the list of
// propagated faces".
static void TellMissing(ZavHoxOutput& output, const char* sign, const ZavListPtrZavFace& faces, const char* list) {
  for (const ZavFace* face : faces)
    output << sign << " F_" << face->GetTag() << " does not belong to the list of " << list << " faces\n";
}

bool Front::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int) const {
  const ZavDefeatureImpl* implementation = GetImpl();
  if (!implementation) return false;
  ZavDefeatureOutputs expected;
  const short version = ZavReadOutputs(recorded, *GetFactory(), expected);
  // A negative version means that the outputs could not be read, which counts as a failed
  // validation.
  if (version < 0) return false;

  const ZavDefeatureOutputs now = implementation->GetOutputs();
  // Compared as sets, so a different order of the faces is no mismatch.
  const bool isSame = now.propagatedFaces.IsSameSet(expected.propagatedFaces);
  if (!isSame) {
    output << "\nZavDefeatureImpl::ValidateOutput() MISMATCH - PROPAGATED FACES\n";
    // A minus marks faces that the record has and this run lacks, a plus those that are new in
    // this run.
    TellMissing(output, "-", expected.propagatedFaces.Difference(now.propagatedFaces), "propagated");
    TellMissing(output, "+", now.propagatedFaces.Difference(expected.propagatedFaces), "expected");
    output << "\n";
  }
  bool mismatch = false;
  LooseCheck::LooseCheckOptions loose;
  // Counts are compared in a strict check, and in a loose one only if its Stat option is set.
  const bool alsoCounts = !LooseCheck::GetLooseCheckOptions(loose, output) || loose.Stat;
  // Versions 9 and 18 are the ones from which ZavDefeatureOutputs::Exchange reads counts and
  // industry. For an older record the expected values were never read, so comparing them would
  // report false mismatches.
  if (version >= 9 && alsoCounts) now.counts.Map(expected.counts, mismatch);
  return isSame && !mismatch && (version < 18 || now.industry == expected.industry);
}
