/*
 * Grades the sweepable volumes of a partitioned body and lets callers print or colour the result.
 * The run judges each part of the body, lets the parts agree on their sweep directions, and then
 * grades what came out of that agreement. The reports, marks and getters of the front read the
 * graded volumes, so they find none before a successful run. Volumes and sweep directions are
 * numbered from 1 there.
 */
#include "ZavfynPartitionQualityCheckerOpe.h"

#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "VolumesInRun.h"
#include "ZavHoxReplay.h"
#include "ZavUnicodeString.h"
#include "ZavfynAPSweepDirectionQualityData.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynUtilDebug.h"

class ZavfynPartitionQualityCheckerImpl : public ZavfynAnalysisImpl {
 public:
  using ZavfynAnalysisImpl::ZavfynAnalysisImpl;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynPartitionQualityChecker; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void DumpOutput(ZavHoxOutput&) override {}  // reports tell it

  // Result of the last run, owned here; empty before a run and after a failed one.
  SweepableBodies graded;

 private:
  const char* GetTitle() const override { return "|        Partition Quality Checker          |"; }
};

int ZavfynPartitionQualityCheckerImpl::RunPersistentOperator() {
  // Clearing first keeps an earlier result from outliving a run that fails.
  graded.clear();
  SweepableBodies volumes;
  ZavListPtrZavPersistentBody parts;
  ZavfynBodyUtil::GetMonoVolumePBodyList(GetInputPersistentBody(), parts);
  for (ZavPersistentBody* part : parts) {
    volumes.push_back(JudgeVolume(*this, *GetInputPersistentBody(), *part, parts));
    // Directions are settled between the parts, so each part has to be judged before the first is
    // graded; one failure ends the run.
    if (!volumes.back()) return 1;
  }
  ZavListPtrZavFace inconsistent;
  const SweepableBodies agreed = AgreeOnDirections(*this, *GetInputPersistentBody(), PointersTo(volumes), inconsistent);
  for (const auto& volume : agreed) {
    graded.push_back(GradeVolume(*this, *volume));
    // No half-graded list is left behind: the volumes graded so far are dropped before status 1 is
    // returned.
    if (!graded.back()) return graded.clear(), 1;
  }
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
// Input type of both WriteInput and the loader, which have to name the same one for a record to be
// read back.
struct NoInputs {  // the body is all
  static constexpr short Newest = 1;
  void Exchange(ZavOperatorRecord&) {}
};
}  // namespace

void ZavfynPartitionQualityCheckerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  ZavWriteInputs(stream, NoInputs());
}

std::unique_ptr<ZavfynPartitionQualityCheckerOpe> ZavLoadfynPartitionQualityChecker(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynPartitionQualityCheckerOpe, NoInputs>(stream, 1, [](auto& recorded, NoInputs&) {
    return ZavCreatefynPartitionQualityCheckerOpe(recorded.factory, recorded.data, *recorded.GetBody());
  });
}
ZAV_REPLAY_LOADER(fynPartitionQualityChecker)

// --- Reports ----------------------------------------------------------------------------------------------------

using Front = ZavfynPartitionQualityCheckerOpe;

int Front::DumpQualityReport(ZavListValZavUnicodeString& lines) const {
  for (const char* line : {"Quality Report", "==========", " ", "Constraint edges", "------------------", " ",
                           "  Smallest constraint edges"})
    lines.Append(line);
  // Starts at infinity so that the first length replaces it. Without constraint edges it stays
  // there, and only the headings are printed.
  double least = ZavMathInfinite;
  // Both passes below walk the same edges: the first finds the least length, the second lists the
  // edges that equal it within the default tolerance, so ties are shown together.
  const auto visit = [&](auto treat) {
    for (const auto& volume : Implementation().graded)
      for (const ZavfynAPSuperEdge& superEdge : volume->GetConstraintSuperEdges())
        treat(superEdge, superEdge.GetLength());
  };
  visit([&](const auto&, double length) { least = std::min(least, length); });
  visit([&](const ZavfynAPSuperEdge& superEdge, double length) {
    if (ZavGetDefaultTolerance().IsEqual(length, least))
      lines.Append("    " + superEdge.ToText() + " Length = " + ZavUnicodeString::FromNumber(length) + " mm");
  });
  return 0;
}

// The heading is written even for a number that names no volume; that case adds a line saying so
// and returns 1.
int Front::DumpSweepableBodyQualityReport(int volume, ZavListValZavUnicodeString& lines) const {
  lines.Append("Sweepable body #" + ZavUnicodeString::FromNumber(volume));
  lines.Append("================");
  if (const ZavfynAPSweepableBody* body = GetSweepableBody(volume)) return body->GetQualityReport(lines);
  lines.Append("Sweepable body not found");
  return 1;
}

int Front::DumpSweepDirectionQualityReport(int volume, int direction, ZavListValZavUnicodeString& lines) const {
  lines.Append("Sweepable body #" + ZavUnicodeString::FromNumber(volume));
  lines.Append("==============");
  if (const ZavfynAPSweepableBody* body = GetSweepableBody(volume))
    return body->GetSweepDirectionReport(direction, lines);
  lines.Append("Sweepable body not found");
  return 1;
}

// --- Marks ------------------------------------------------------------------------------------------------------

template <class Cell>
static void PutGradeOn(const ZavListPtr<Cell>& cells, double grade) {
  // Maps grade 0 to brightness 5 and grade 1 to 15, cutting off decimals in between: 0.55 gives
  // 2.25 + 8.25 = 10.5, hence 10. The same value in all three channels makes a grey that gets
  // lighter as the grade rises.
  const int brightness = static_cast<int>((1 - grade) * 5 + grade * 15);
  ZavfynUtilDebug::PutColorOnList(cells, brightness, brightness, brightness);
}

int Front::DisplayQualityGrade() const {
  for (const auto& volume : Implementation().graded) {
    double grade;
    // The grade is read only when the call returns true. A volume without one has no place on the
    // grey scale and gets a colour of its own.
    if (volume->GetBestQualityGrade(grade))
      PutGradeOn(volume->GetFaces(), grade);
    else
      ZavfynUtilDebug::PutColorOnList(volume->GetFaces(), 15, 8, 2);
  }
  return 0;
}

int Front::DisplayConstraintEdges() const {
  for (int number = 1; number <= GetSweepableBodyNumber(); ++number) {
    const ZavfynAPSweepableBody& volume = *GetSweepableBody(number);
    for (const ZavfynAPSuperEdge& superEdge : volume.GetConstraintSuperEdges()) {
      ZavfynUtilDebug::PutColorOnList(superEdge.GetEdges(), 15, 0, 0);
      ZavfynUtilDebug::PutColorOnList(superEdge.GetExtremities(), 0, 0, 15);
    }
    // The smallest edge is painted after the others so that its colour replaces theirs. It is
    // taken from the first direction, hence the test that there is one.
    if (volume.HasSweepDirection()) {
      const auto& quality = *volume.GetSweepDirections()[1]->GetQualityData();
      ZavfynUtilDebug::PutColorOnList(quality.smallestConstraintSuperEdge.GetEdges(), 15, 15, 0);
    }
    ThickenSweepableBodyEdges(number);
  }
  return 0;
}

// Shades faces by grade: each ribbon entry by its own, start and target faces by the one grade
// they share. Returns 1 for an unknown volume or direction, before anything is coloured.
int Front::DisplaySweepDirectionQuality(int volume, int direction) const {
  const ZavfynAPSweepableBody* body = GetSweepableBody(volume);
  if (!body || direction < 1 || direction > body->GetNbSweepDirections()) return 1;
  const ZavfynAPSweepDirection& shown = *body->GetSweepDirections()[direction];
  const ZavfynAPSweepDirectionQualityData& quality = *shown.GetQualityData();
  for (const ZavfynAPLimitingSuperEdges& entry : quality.ribbonEntries) PutGradeOn(entry.ribbonSide, entry.grade);
  PutGradeOn(shown.GetStartFaces(), quality.startTargetMaxDivergenceGrade);
  PutGradeOn(shown.GetTargetFaces(), quality.startTargetMaxDivergenceGrade);
  for (ZavVertex* worst : {quality.ribbonMaxDivergenceVertex, quality.startTargetMaxDivergenceVertex})
    ZavHoxDebug::PutColor(worst, 15, 0, 0);
  return 0;
}

// An unknown number is passed over here and in the next two methods and still returns 0, unlike in
// the reports.
int Front::ShowSweepableBody(int volume) const {
  if (const ZavfynAPSweepableBody* body = GetSweepableBody(volume)) ZavHoxDebug::Show(body->GetBody());
  return 0;
}
int Front::HideSweepableBody(int volume) const {
  if (const ZavfynAPSweepableBody* body = GetSweepableBody(volume)) ZavHoxDebug::NoShow(body->GetBody());
  return 0;
}
int Front::ThickenSweepableBodyEdges(int volume) const {
  if (const ZavfynAPSweepableBody* body = GetSweepableBody(volume))
    for (const ZavfynAPSuperEdge& superEdge : body->GetConstraintSuperEdges())
      for (ZavEdge* edge : superEdge.GetEdges()) edge->PutAttribute("Thickness", 3);
  return 0;
}

// --- The front --------------------------------------------------------------------------------------------------

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynPartitionQualityChecker;
}
int Front::GetSweepableBodyNumber() const {
  return static_cast<int>(Implementation().graded.size());
}
// The methods above rely on this range check. Numbers count from 1 while graded counts from 0, so
// 1 gives graded[0], and 0 or a number past the end gives null. The volume stays owned by the
// checker and is destroyed by the next run, so the pointer must not be kept beyond that.
const ZavfynAPSweepableBody* Front::GetSweepableBody(int volume) const {
  return volume >= 1 && volume <= GetSweepableBodyNumber() ? Implementation().graded[volume - 1].get() : nullptr;
}
int Front::GetSweepDirectionsNumber(int volume) const {
  const ZavfynAPSweepableBody* body = GetSweepableBody(volume);
  return body ? body->GetNbSweepDirections() : 0;
}

std::unique_ptr<Front> ZavCreatefynPartitionQualityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                              ZavBody& body) {
  return CreateAnalysis<Front, ZavfynPartitionQualityCheckerImpl>(factory, data, body);
}
