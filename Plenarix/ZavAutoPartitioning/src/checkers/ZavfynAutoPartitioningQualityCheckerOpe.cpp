/*
 * Measures the faces of a body to show how good a partition is: the angles between neighbouring
 * faces, the volume of the body and the lengths of the edges. A run collects all this in a new
 * status object, of which callers get a copy. The faces can be restricted, and an empty list
 * stands for the whole body. The same list is what gets recorded, so that a run can be replayed
 * and its status compared with the earlier one.
 */
#include "ZavfynAutoPartitioningQualityCheckerOpe.h"

#include <numbers>

#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "TopologicalBasic.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAnalysisImpl.h"

using Utilities = ZavRiloShapeUtilities;

namespace {
struct MeasuredBody {
  static constexpr short Newest = 1;
  std::shared_ptr<ZavfynAutoPartitioningQualityStatus> status;  // none before a run

  void Exchange(ZavOperatorRecord& record) { ExchangeObject(record, status); }
  // Two missing results do not count as the same, since there is nothing that could confirm it.
  bool IsSameAs(const MeasuredBody& before, ZavHoxOutput&, int) const {
    return status && before.status && status->IsEqual(*before.status);
  }
  void Dump(ZavHoxOutput& output) const {
    if (status) status->Dump(output);
  }
};
}  // namespace

class ZavfynAutoPartitioningQualityCheckerImpl : public ZavfynRecordedAnalysis<MeasuredBody> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynAutoPartitioningQualityChecker; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  // Borrows the status, which the next run replaces, so findings must be used before that.
  MeasuredBody GetFindings() const override { return {Lent(status.get())}; }

  ZavListPtrZavFace faces;  // none: all
  std::unique_ptr<ZavfynAutoPartitioningQualityStatus> status;

 private:
  const char* GetTitle() const override { return "|   Auto Partitioning Quality Checker Operator  |"; }
  int GetTraceNumber() const override { return 76; }
  void MeasureAngles(const ZavListPtrZavFace& measured);
};

int ZavfynAutoPartitioningQualityCheckerImpl::RunPersistentOperator() {
  ZavBody* body = GetInputBodyWithCheck();
  // A copy, so that filling in all faces does not alter the member. An empty selection would
  // otherwise turn into a fixed list, which WriteInput would then record.
  ZavListPtrZavFace measured = faces;
  if (measured.IsEmpty()) body->GetAllFaces(measured);
  // Must exist before MeasureAngles, which takes the body from it and adds the angles to it.
  status = std::make_unique<ZavfynAutoPartitioningQualityStatus>(body);
  MeasureAngles(measured);
  // The volume is that of the whole body, even when just some faces are measured.
  status->SetVolume(body->GetVolume());
  ZavListPtrZavEdge edges;
  // Lengths are taken from the edges of the measured faces alone, while the angles also need the
  // faces around them.
  Utilities::GetEdgesFromFaces(measured, edges);
  for (ZavEdge* edge : edges) status->AppendEdgeSize(edge, edge->GetLength());
  return 0;
}

// Also at the edges towards faces around the measured ones. Where more than two faces meet there is no single angle.
void ZavfynAutoPartitioningQualityCheckerImpl::MeasureAngles(const ZavListPtrZavFace& measured) {
  const ZavBody* body = status->GetInputBody();
  ZavListPtrZavFace around = measured;
  // With the surrounding faces added, an edge on the rim of the measured ones has both its faces
  // in the list and so becomes an internal edge.
  Utilities::GetConnectedFaces(measured, body, around);
  ZavListPtrZavEdge edges;
  Utilities::GetInternalEdges(around, edges);
  for (ZavEdge* edge : edges) {
    ZavListPtrZavFace sides;
    // Asks the whole body, so a further face at the edge is noticed even if it is not in the list.
    // Edges with one face are skipped as well.
    body->GetBnddFaces(edge, sides);
    double bend;
    // The angle is taken at the middle of the edge and stands for its whole length. If it cannot
    // be computed, the edge gets no entry.
    if (sides.Size() == 2 && TopologicalBasic::GetAngle(edge, sides[1], sides[2], edge->GetLimits().GetMiddle(), bend,
                                                        body->GetShell(sides[1])))
      status->AppendAngle(edge, std::numbers::pi - bend);
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
// Holds the selection as it was set, so an empty list is restored as empty and again means all
// faces.
struct CheckerInputs {
  static constexpr short Newest = 1;
  ZavListPtrZavFace faces;
  void Exchange(ZavOperatorRecord& record) { record.Objects(faces); }
};
}  // namespace

void ZavfynAutoPartitioningQualityCheckerImpl::WriteInput(ZavMathStream& stream) {
  // The input common to all analyses goes first, then the faces.
  ZavfynAnalysisImpl::WriteInput(stream);
  ZavWriteInputs(stream, CheckerInputs{faces});
}

std::unique_ptr<ZavfynAutoPartitioningQualityCheckerOpe> ZavLoadfynAutoPartitioningQualityChecker(
    ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynAutoPartitioningQualityCheckerOpe, CheckerInputs>(
      stream, 1, [](auto& recorded, CheckerInputs& inputs) {
        // The faces are passed on by value to the new checker, so unlike the body they need not be
        // kept for it.
        return ZavCreatefynAutoPartitioningQualityCheckerOpe(recorded.factory, recorded.data, *recorded.GetBody(),
                                                             inputs.faces);
      });
}
ZAV_REPLAY_LOADER(fynAutoPartitioningQualityChecker)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynAutoPartitioningQualityCheckerOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynAutoPartitioningQualityChecker;
}
// Copies the list. A status from an earlier run remains until the next run.
void Front::SetFaces(const ZavListPtrZavFace& faces) {
  Implementation().faces = faces;
}
// Null before the first run. Otherwise the caller owns a copy that later runs do not change.
std::unique_ptr<ZavfynAutoPartitioningQualityStatus> Front::GetResultQualityStatus() const {
  const auto& status = Implementation().status;
  return status ? std::make_unique<ZavfynAutoPartitioningQualityStatus>(*status) : nullptr;
}

std::unique_ptr<Front> ZavCreatefynAutoPartitioningQualityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                                     ZavBody& body, const ZavListPtrZavFace& faces) {
  auto checker = CreateAnalysis<Front, ZavfynAutoPartitioningQualityCheckerImpl>(factory, data, body);
  checker->SetFaces(faces);
  return checker;
}
