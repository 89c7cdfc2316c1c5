/*
 * Joins the volumes of a body across given faces and, if a journal is set, reports which old
 * volumes went into each new one.
 */
#include "ZavJexVolumeMergerOpe.h"

#include "JoinVolumesKernel.h"
#include "OperatorKernel.h"
#include "ZavfynVolumeUtil.h"

ZavBody* ZavJexVolumeMergerOpe::Compute() {
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "VolumeMerger", "TopOpIntBadTopology",
                                    [&] { return JoinAcross(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Between)); });
  if (!result || !_VolumeJournal) return result;
  ZavListPtrZavCell volumes, before;
  result->GetAllCells(3, volumes);
  _Body->GetAllCells(3, before);
  for (ZavCell* volume : volumes) {
    // A volume that kept its cell was not merged and gets no entry.
    if (before.Contains(volume)) continue;
    ZavListPtrZavCell parts;
    // The origins are found by which of the old volumes lie inside the new one, not from the
    // history of the join.
    ZavfynVolumeUtil::GetVolumesInside(volume, before, parts);
    _VolumeJournal->Report(ZavJournal_Merge, parts, {volume});
  }
  return result;
}
