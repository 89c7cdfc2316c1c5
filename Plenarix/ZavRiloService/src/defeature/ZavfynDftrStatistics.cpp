/*
 * Counts what a defeaturing run recognized and removed, passes the counts through an operator
 * record and prints them, on request beside reference counts. Tables of member pointers steer
 * this, so that one loop serves all kinds of feature, another all recorded counts and another all
 * rates. Dump computes the counts afresh from the context and hands them to DumpRates. A new count
 * has to be entered in each table that should know it.
 */
#include "ZavfynDftrStatistics.h"

#include <algorithm>
#include <cmath>

#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavTolerance.h"
#include "ZavfynDftrRecognizedFeature.h"

using Counts = ZavDefeatureRunCounts;
using Count = int Counts::*;

namespace {

struct Kind {
  Count features, removedFeatures, faces, removedFaces;  // null where faces are not counted
};
// Compute picks the row by the numeric value of the feature's kind, so the rows have to keep the
// order of that enumeration, and a kind added there needs a row here. Null face counts, as for
// drafts, make Compute skip the faces.
constexpr Kind Kinds[] = {  // by kind of feature
    {&Counts::NbFilletRibbons, &Counts::NbRemovedFilletRibbons, &Counts::NbFilletFaces, &Counts::NbRemovedFilletFaces},
    {&Counts::NbChamferRibbons, &Counts::NbRemovedChamferRibbons, &Counts::NbChamferFaces,
     &Counts::NbRemovedChamferFaces},
    {&Counts::NbHoles, &Counts::NbRemovedHoles, &Counts::NbHoleFaces, &Counts::NbRemovedHoleFaces},
    {&Counts::NbDrafts, &Counts::NbRemovedDrafts, nullptr, nullptr},
    {&Counts::NbLogos, &Counts::NbRemovedLogos, &Counts::NbLogoFaces, &Counts::NbRemovedLogoFaces},
    {&Counts::NbSlots, &Counts::NbRemovedSlots, &Counts::NbSlotFaces, &Counts::NbRemovedSlotFaces}};

}  // namespace

Counts ZavfynDftrStatistics::Compute(const ZavfynDefeatureContext& context) {
  const ZavListPtrZavFace left = context.GetUnremovableFaces();
  Counts counts;
  counts.NbInputFaces = context.GetRequest().faces.Size();
  counts.NbPropagatedFaces = context.GetPropagatedFaces().Size();
  counts.NbUnremovableFaces = left.Size();
  for (const ZavfynDftrRecognizedFeature* feature : context.GetAll<ZavfynDftrRecognizedFeature>()) {
    const Kind& kind = Kinds[static_cast<int>(feature->GetKind())];
    ++(counts.*kind.features);
    // The status decides about the feature only. Its faces are judged one by one below, so a
    // feature that is still pending can add removed faces.
    if (feature->GetStatus() == ZavfynDftrRecognizedFeature::Removed) ++(counts.*kind.removedFeatures);
    if (!kind.faces) continue;
    const ZavListPtrZavFace faces = feature->GetFaces(context.GetOwner().GetInputPersistentBody());
    counts.*kind.faces += faces.Size();
    // A face counts as removed when it is not among the unremovable ones: of 5 faces with 2 in
    // left, 5 are added to the faces and 3 to the removed ones.
    counts.*kind.removedFaces += faces.Difference(left).Size();
  }
  return counts;
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

// A count with the value that the record is asked about before the count is exchanged.
struct Recorded {
  Count count;
  short since = 0;
};
// The record gets the values one after the other in this order, so moving an entry or inserting
// one would shift all that follow against records stored before. The since values need not rise:
// drafts with 15 stand behind slots with 19.
constexpr Recorded Order[] = {{&Counts::NbInputFaces},           {&Counts::NbPropagatedFaces},
                              {&Counts::NbUnremovableFaces},     {&Counts::NbFilletRibbons},
                              {&Counts::NbChamferRibbons},       {&Counts::NbHoles},
                              {&Counts::NbRemovedFilletRibbons}, {&Counts::NbRemovedChamferRibbons},
                              {&Counts::NbRemovedHoles},         {&Counts::NbFilletFaces},
                              {&Counts::NbChamferFaces},         {&Counts::NbHoleFaces},
                              {&Counts::NbRemovedFilletFaces},   {&Counts::NbRemovedChamferFaces},
                              {&Counts::NbRemovedHoleFaces},     {&Counts::NbLogos, 12},
                              {&Counts::NbRemovedLogos, 12},     {&Counts::NbLogoFaces, 12},
                              {&Counts::NbRemovedLogoFaces, 12}, {&Counts::NbSlots, 19},
                              {&Counts::NbRemovedSlots, 19},     {&Counts::NbSlotFaces, 19},
                              {&Counts::NbRemovedSlotFaces, 19}, {&Counts::NbDrafts, 15},
                              {&Counts::NbRemovedDrafts, 15}};

}  // namespace

void ZavfynDftrStatistics::Exchange(Counts& counts, ZavOperatorRecord& record) {
  for (const Recorded& each : Order)
    if (record.Since(each.since)) record.Long(counts.*each.count, "");
}

// --- Texts ------------------------------------------------------------------------------------------------------

namespace {

// A row of the success rate. An empty script keeps it out of the script lines, and null remark
// members mean that the remark shows the same counts as the row.
struct Rate {
  const char* label;
  Count removed, all;       // of all faces those are counted that stayed
  const char* script = "";  // as a line of a test script, where it has one
  const char* remark = "";
  Count remarkRemoved = nullptr, remarkAll = nullptr;  // where these are others
};
constexpr Rate Rates[] = {
    {"DEFEATURED FACES \t: ", &Counts::NbUnremovableFaces, &Counts::NbPropagatedFaces, "DEFEATURED_FACES",
     "DEFEATURED FACES : "},
    {"FILLET RIBBONS \t: ", &Counts::NbRemovedFilletRibbons, &Counts::NbFilletRibbons},
    {"FILLET FACES \t: ", &Counts::NbRemovedFilletFaces, &Counts::NbFilletFaces, "REMOVED_FILLET_FACES",
     "FILLET FACES : "},
    {"CHAMFER RIBBONS \t: ", &Counts::NbRemovedChamferRibbons, &Counts::NbChamferRibbons},
    {"CHAMFER FACES \t: ", &Counts::NbRemovedChamferFaces, &Counts::NbChamferFaces, "REMOVED_CHAMFER_FACES",
     "CHAMFER FACES : "},
    {"HOLES \t\t: ", &Counts::NbRemovedHoles, &Counts::NbHoles, "REMOVED_HOLES", "HOLES : "},
    {"HOLE FACES \t: ", &Counts::NbRemovedHoleFaces, &Counts::NbHoleFaces},
    {"LOGOS \t\t: ", &Counts::NbRemovedLogos, &Counts::NbLogos, "REMOVED_LOGOS",
     "LOGO FACES : ", &Counts::NbRemovedLogoFaces, &Counts::NbLogoFaces},
    {"LOGO FACES \t: ", &Counts::NbRemovedLogoFaces, &Counts::NbLogoFaces},
    {"SLOTS \t\t: ", &Counts::NbRemovedSlots, &Counts::NbSlots, "REMOVED_SLOTS",
     "SLOT FACES : ", &Counts::NbRemovedSlotFaces, &Counts::NbSlotFaces},
    {"SLOT FACES \t: ", &Counts::NbRemovedSlotFaces, &Counts::NbSlotFaces},
    {"DRAFTS \t\t: ", &Counts::NbRemovedDrafts, &Counts::NbDrafts, "REMOVED_DRAFTS", "DRAFTS : "}};

// Unremovable faces are the ones that stayed, so they are taken off the total: 40 propagated and 3
// unremovable faces give 37 removed. The other counts are of removed things already.
int RemovedOf(const Counts& counts, Count removed, Count all) {
  return removed == &Counts::NbUnremovableFaces ? counts.*all - counts.*removed : counts.*removed;
}

// The factor is a double, so that the division is not one of integers. A total of 0 gives 0%
// instead of a division by zero.
void PutShare(ZavHoxOutput& output, int removed, int all) {
  output << removed << "/" << all << " (" << (all ? 100. * removed / all : 0) << "%)";
}

// Values within the slack count as equal. If the counts behind them differ all the same, as 2/4
// and 3/6 do, differs makes that visible.
const char* Verdict(double value, double reference, double slack, bool differs) {
  if (value < reference - slack) return " ( < REFERENCE )";
  if (value > reference + slack) return " (  > REFERENCE )";
  return differs ? " ( != REFERENCE )" : "";
}

void PutTitle(ZavHoxOutput& output, const std::string& title) {
  output << title << "\n" << std::string(title.size(), '-') << "\n\n";
}

void PutFaces(ZavHoxOutput& output, const char* what, const char* script, const ZavListPtrZavFace& faces,
              const int* reference) {
  output << "  # Nb " << what << " faces = " << faces.Size();
  // A negative reference count is taken as not known and gets no verdict. The slack is 0, as whole
  // numbers are compared.
  if (reference && *reference >= 0) output << Verdict(faces.Size(), *reference, 0, false);
  output << "\n";
  for (const ZavFace* face : faces) output << "  SET " << script << "_FACE   tag" << face->GetTag() << "\n";
  output << "\n";
}

}  // namespace

void ZavfynDftrStatistics::DumpRates(const Counts& counts, const Counts* reference, ZavHoxOutput& output) {
  for (const Rate& rate : Rates) {
    const int all = counts.*rate.all, removed = RemovedOf(counts, rate.removed, rate.all);
    if (all == 0) continue;
    output << rate.label;
    PutShare(output, removed, all);
    // Both reference counts have to be known, that is, not negative; otherwise the rate is printed
    // without a verdict.
    if (reference && all > 0 && reference->*rate.all >= 0 && reference->*rate.removed >= 0) {
      const int allBefore = reference->*rate.all, removedBefore = RemovedOf(*reference, rate.removed, rate.all);
      const double now = static_cast<double>(removed) / all, before = allBefore ? 1. * removedBefore / allBefore : 0;
      output << Verdict(now, before, ZavfynDefeatureContext::LengthTolerance,
                        all != allBefore || removed != removedBefore);
    }
    output << "\n";
  }
}

void ZavfynDftrStatistics::Dump(const ZavfynDefeatureContext& context, const Counts* reference, ZavHoxOutput& output) {
  const Counts counts = Compute(context);
  output << "\n";
  PutTitle(output, "PROPAGATED FACES");
  // This is the net change only: 10 input and 13 propagated faces give 3.
  const int more = counts.NbPropagatedFaces - counts.NbInputFaces;
  if (more < 0) output << "  # Propagation has lost " << more << " face(s)\n";
  if (more > 0) output << "  # " << more << " new face(s) have been selected\n";
  if (more == 0) output << "  # No new face has been selected\n";
  PutFaces(output, "propagated", "PROPAGATED", context.GetPropagatedFaces(),
           reference ? &reference->NbPropagatedFaces : nullptr);
  // Where features are only recognized, the unremovable faces, the rates and the script lines are
  // left out.
  if (!context.IsRecognizeOnly()) {
    PutTitle(output, "UNREMOVABLE FACES");
    PutFaces(output, "unremovable", "UNREMOVABLE", context.GetUnremovableFaces(),
             reference ? &reference->NbUnremovableFaces : nullptr);
  }
  PutTitle(output, "RECOGNIZED FEATURES");
  for (const ZavfynDftrRecognizedFeature* feature : context.GetAll<ZavfynDftrRecognizedFeature>())
    output << "  SET RECOGNIZED_FEAT " << feature->GetNumber() << "  " << feature->GetName() << "  "
           << feature->GetFacesToRemove().Size() << "  "
           << (feature->GetStatus() == ZavfynDftrRecognizedFeature::Removed ? "REMOVED" : "PENDING") << "\n";
  output << "\n";
  if (context.IsRecognizeOnly()) return;
  PutTitle(output, "SUCCESS RATE");
  DumpRates(counts, reference, output);
  output << "\n";
  PutTitle(output, "REF FOR XJW");
  for (const Rate& rate : Rates) {
    if (!*rate.script || counts.*rate.all == 0) continue;
    output << "  SET " << rate.script << "  " << RemovedOf(counts, rate.removed, rate.all) << "  " << counts.*rate.all
           << "\t# " << rate.remark;
    // For logos and slots the line sets the number of features, while its remark gives the share
    // of faces: 2 of 3 logos with 8 of 12 faces print 2 and 3, then 8/12.
    const Count removed = rate.remarkRemoved ? rate.remarkRemoved : rate.removed;
    const Count all = rate.remarkAll ? rate.remarkAll : rate.all;
    // The row has features here, but the counts of the remark may still be 0, which PutShare copes
    // with.
    PutShare(output, RemovedOf(counts, removed, all), counts.*all);
    output << "\n";
  }
}
