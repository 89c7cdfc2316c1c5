/*
 * Runs the sweepability operators on volumes of a partition within one analysis run and hands
 * their results on as owned objects. Volumes can be searched for elements, judged together with
 * their neighbours, brought to agree on sweep directions and graded. Hunting, judging and grading
 * give null when their operator fails. FindVolume and FindPieces match volumes between bodies,
 * first by common cells and then by an inner point.
 */
#include "VolumesInRun.h"

#include "ZavPersistentCellInfra.h"
#include "ZavfynAPSweepableBodyQualityCheckerOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynSweepDirectionCheckerOpe.h"
#include "ZavfynSweepabilityCheckerOpe.h"
#include "ZavfynVolumeUtil.h"

std::unique_ptr<ZavfynSweepableElementContext> HuntElements(ZavfynAnalysisImpl& run, ZavPersistentBody& volume,
                                                            ZavfynAutoPartitioningDefeaturingMode mode) {
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(run.GetFactory(), run.GetOwnTopData(), volume,
                                                             *run.GetPersistentCellInfra());
  hunter->SetDefeaturingMode(mode);
  return run.RunInside(*hunter) == 0 ? hunter->GetOutputContext() : nullptr;
}

// The pointers do not own the volumes and hold only as long as the vector passed in keeps them.
ZavListPtrZavfynAPSweepableBody PointersTo(const SweepableBodies& volumes) {
  ZavListPtrZavfynAPSweepableBody pointers;
  for (const auto& volume : volumes) pointers.Append(volume.get());
  return pointers;
}

ZavCell* FindVolume(const ZavBody& partition, const ZavBody& alone) {
  ZavListPtrZavCell volumes, own;
  partition.GetAllCells(3, volumes);
  alone.GetAllCells(3, own);
  // With no volume or several there is no single one to look for.
  if (own.Size() != 1) return nullptr;
  // A cell that is in both bodies is its own answer and needs no geometry. Otherwise the volume of
  // the partition that contains an inner point is taken.
  if (volumes.Contains(own[1])) return own[1];
  ZavMathPoint inside;
  if (!ZavfynVolumeUtil::GetInnerPoint(own[1], inside)) return nullptr;
  const auto found = std::find_if(volumes.begin(), volumes.end(),
                                  [&](const ZavCell* volume) { return ZavfynVolumeUtil::Contains(volume, inside); });
  return found == volumes.end() ? nullptr : *found;
}

std::vector<ZavListPtrZavCell> FindPieces(const ZavListPtrZavCell& replaced, const ZavListPtrZavCell& made) {
  // With a single volume replaced, all that was made comes from it, and no search is needed.
  if (replaced.Size() == 1) return {made};
  const auto facesOf = [](const ZavCell* volume) {
    ZavListPtrZavCell faces;
    volume->GetCells(2, faces);
    return faces;
  };
  // Lists for each face the replaced volumes it bounds. A face between A and B has two owners and
  // settles nothing, while an outer face of A has one, so a new volume that kept it is a piece of
  // A.
  ZavHoxHashTableWithAssoc<ZavCell, ZavListPtrZavCell> owners;
  for (ZavCell* each : replaced)
    for (ZavCell* face : facesOf(each)) owners[face].Append(each);
  const auto findWhole = [&](ZavCell* volume) -> const ZavCell* {
    // Who has a face that only one had before is a piece of that one. This costs far less than looking for a point.
    for (ZavCell* face : facesOf(volume))
      if (const ZavListPtrZavCell before = owners.Locate(face); before.Size() == 1) return before[1];
    ZavMathPoint inside;
    if (!ZavfynVolumeUtil::GetInnerPoint(volume, inside)) return nullptr;
    const auto whole = std::find_if(replaced.begin(), replaced.end(),
                                    [&](const ZavCell* each) { return ZavfynVolumeUtil::Contains(each, inside); });
    return whole == replaced.end() ? nullptr : *whole;
  };
  // The result follows the order of the replaced volumes. List places count from 1 and the vector
  // from 0, and place 0 stands for not found, which leaves the volume out.
  std::vector<ZavListPtrZavCell> pieces(replaced.Size());
  for (ZavCell* volume : made)
    if (const int place = replaced.Locate(findWhole(volume))) pieces[place - 1].Append(volume);
  return pieces;
}

std::unique_ptr<ZavfynAPSweepableBody> JudgeVolume(ZavfynAnalysisImpl& run, ZavPersistentBody& partition,
                                                   ZavPersistentBody& volume, ZavListPtrZavPersistentBody others,
                                                   ZavfynSweepableElementContext* elements) {
  ZavListPtrZavFace shared, faces;
  ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(partition.GetBody(), shared);
  volume.GetBody()->GetAllFaces(faces);
  // The list came in by value, so taking the volume out of its own neighbours does not touch the
  // caller's list.
  others.Remove(&volume);
  const auto checker = ZavCreatefynSweepabilityCheckerOpe(run.GetFactory(), run.GetOwnTopData(), volume,
                                                          *run.GetPersistentCellInfra(), elements);
  // The partition reports interfaces between all its volumes; the intersection keeps those on this
  // one.
  checker->SetInterfaces(faces.Intersection(shared));
  checker->SetNeighbourBodies(others);
  checker->SetComputeSweepDirections(true);
  return run.RunInside(*checker) == 0 ? checker->GetSweepableBody() : nullptr;
}

std::shared_ptr<ZavfynSweepableElementContext> GetElementsToRecord(const ZavfynAnalysisImpl& run,
                                                                   ZavfynSweepableElementContext* elements) {
  // This shared pointer has no owner behind it and will not delete the context, so the caller must
  // keep it alive. Without a context a new, owned one is made.
  if (elements) return {std::shared_ptr<void>(), elements};
  return std::make_shared<ZavfynSweepableElementContext>(*run.GetInputBodyWithCheck(), nullptr,
                                                         run.GetSoftwareConfiguration());
}

static SweepableBodies RemoveMisfits(ZavfynAnalysisImpl& run, ZavPersistentBody& partition,
                                     const ZavListPtrZavfynAPSweepableBody& volumes, ZavListPtrZavFace& inconsistent) {
  const auto agreement = ZavCreatefynSweepDirectionCheckerOpe(run.GetFactory(), run.GetOwnTopData(), partition,
                                                              *run.GetPersistentCellInfra(), volumes);
  run.RunInside(*agreement);
  agreement->GetInconsistentInterfaceList(inconsistent);
  return agreement->GetOutputSweepableBodyList();
}

// Whether none of the volumes lost its last direction.
static bool DoAllGoTogether(const ZavListPtrZavfynAPSweepableBody& volumes, const SweepableBodies& agreed) {
  // Relies on the result having the order of the input. A volume that had no direction to begin
  // with cannot fail the test.
  for (int i = 1; i <= volumes.Size(); ++i)
    if (volumes[i]->HasSweepDirection() && !agreed[i - 1]->HasSweepDirection()) return false;
  return true;
}

SweepableBodies AgreeOnDirections(ZavfynAnalysisImpl& run, ZavPersistentBody& partition,
                                  const ZavListPtrZavfynAPSweepableBody& volumes, ZavListPtrZavFace& inconsistent) {
  SweepableBodies agreed = RemoveMisfits(run, partition, volumes, inconsistent);
  if (DoAllGoTogether(volumes, agreed)) return agreed;
  // Who loses is no matter of order: one by one, the largest first, they join those that go together.
  std::vector<std::pair<double, int>> bySize;
  SweepableBodies joined;
  for (int i = 1; i <= volumes.Size(); ++i) {
    joined.push_back(std::make_unique<ZavfynAPSweepableBody>(*volumes[i]));
    // All volumes start without directions, so those not yet admitted have no direction to lose in
    // a trial.
    joined.back()->SetSweepDirections({});
    // The volume is negated so that an ascending sort puts the largest first: 2, 5, 3 become -5,
    // -3, -2. Equal sizes follow their place in the list.
    if (volumes[i]->HasSweepDirection()) bySize.emplace_back(-volumes[i]->GetBody()->GetVolume(), i);
  }
  std::sort(bySize.begin(), bySize.end());
  for (const auto& [size, place] : bySize) {
    // Puts the volume in with its directions and keeps the bare copy, to restore it if the trial
    // costs any volume its last direction. Say A, B and C come in this order and B clashes with A:
    // A joins, B is taken out again, and C is tried with A alone.
    auto alone = std::exchange(joined[place - 1], std::make_unique<ZavfynAPSweepableBody>(*volumes[place]));
    // Interfaces found in the trials are dropped, so the caller keeps the inconsistent ones from
    // the first run over all volumes.
    ZavListPtrZavFace known;
    SweepableBodies together = RemoveMisfits(run, partition, PointersTo(joined), known);
    if (DoAllGoTogether(PointersTo(joined), together))
      agreed = std::move(together);
    else
      joined[place - 1] = std::move(alone);
  }
  return agreed;
}

std::unique_ptr<ZavfynAPSweepableBody> GradeVolume(ZavfynAnalysisImpl& run, const ZavfynAPSweepableBody& volume,
                                                   const ZavEdgeHashTable& ignored) {
  const auto grader =
      ZavCreatefynAPSweepableBodyQualityCheckerOpe(run.GetFactory(), run.GetOwnTopData(), *volume.GetBody(), &volume);
  grader->SetToIgnoreEdgeHT(ignored);
  return run.RunInside(*grader) == 0 ? grader->GetOutputSweepableBodyCopy() : nullptr;
}
