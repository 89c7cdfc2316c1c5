/*
 * Reads and writes the inputs of a variational operator through one record object, so that the
 * same sequence of calls serves both directions. The order of the calls is the format, and the
 * version tests decide which fields a record has. Lists are regrouped before they are exchanged
 * and joined again afterwards.
 */
#include "VariationalInputs.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "ZavCell.h"
#include "ZavGeoFactory.h"
#include "ZavManifold.h"
#include "ZavOperatorRecord.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynManifoldEditorUtilities.h"

void FeatureLabel::Exchange(ZavOperatorRecord& record) {
  record.Object(body);
  record.Object(manifold);
  if (record.IsReading())
    record.GetStream().ReadString(name);
  else
    record.GetStream().WriteString(name);
  record.Long(key, "");
  ZavfynManifoldEditorUtilities::RecordParameters(record, wanted);
}

// New values of features stand apart from names alone, both of those that are published and of those that go.
void VariationalInputs::ExchangeLabels(ZavOperatorRecord& record) {
  const auto hasValue = [](const FeatureLabel& label) { return !label.wanted.empty(); };
  // Labels without values are taken out and exchanged in lists of their own from version 18 on.
  // With A and C bare and B with a value, publish holds B while names holds A and C; afterwards
  // the order is B, A, C, which is also what a reader gets.
  std::vector<FeatureLabel> names[2];
  for (const int list : {0, 1}) {
    std::vector<FeatureLabel>& all = list == 0 ? publish : remove;
    std::copy_if(all.begin(), all.end(), std::back_inserter(names[list]), std::not_fn(hasValue));
    std::erase_if(all, std::not_fn(hasValue));
  }
  if (record.Since(15)) record.Items(publish, "");
  if (record.Since(16)) record.Items(remove, "");
  if (record.Since(17)) record.Items(changes, "");
  for (std::vector<FeatureLabel>& list : names)
    if (record.Since(18)) record.Items(list, "");
  publish.insert(publish.end(), names[0].begin(), names[0].end());
  remove.insert(remove.end(), names[1].begin(), names[1].end());
}

// Faces have the way in which their gap is filled; all else about that is told behind the other fields.
void VariationalInputs::ExchangeOthers(ZavOperatorRecord& record) {
  const auto areFaces = [](const CellMove& move) { return !move.cells.IsEmpty() && move.cells[1]->GetAsFace(); };
  // The first cell decides for the whole move, and a move without cells goes with the edges. The
  // partition is stable, so the order within both groups survives.
  std::stable_partition(others.begin(), others.end(), areFaces);
  const auto firstOfEdges = std::find_if_not(others.begin(), others.end(), areFaces);
  std::vector<CellMove> faces(others.begin(), firstOfEdges), edges(firstOfEdges, others.end());
  for (std::vector<CellMove>* list : {&faces, &edges}) {
    if (!record.Since(list == &faces ? 7 : 8)) continue;
    list->resize(record.Count(static_cast<int>(list->size()), list == &faces ? "nbInputFaceList" : "nbInputEdgeList"));
    for (CellMove& move : *list) {
      record.Objects(move.cells);
      record.Move(move.transformation, "Transformation");
      if (list == &faces) move.filling.ExchangeMode(record);
    }
  }
  others = std::move(faces);
  others.insert(others.end(), edges.begin(), edges.end());
}

void VariationalInputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst()) record.Objects(moved);
  // Relies on the moved cells having been exchanged just before: a first entry without them has no
  // transformation in the record.
  if (!record.IsFirst() || !moved.IsEmpty()) record.Move(transformation, "Transformation");
  if (record.IsFirst()) record.CountedObjects(fixed, "NbCellsToFix");
  if (record.Since(2)) record.Flag(noTopologicalBuild, "NoTopologicalBuild");
  if (record.Since(5)) record.Flag(isoTopologicalBuildOnly, "IsoTopologicalBuildOnly");
  if (record.Since(4)) {
    record.Object(workBody);
    if (record.IsReading())
      workJournal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
    else
      ZavfynBodyUtil::StreamJournal(record.GetStream(), workJournal.get());
  }
  if (record.Since(6)) record.Flag(fixOnlyIfPossible, "FixIfPossible");
  if (record.Since(19)) record.Object(upTo);
  if (record.Since(12)) filling.Exchange(record);
  // Versions 10 and 11 hold the mode alone, and 11 adds the angle. From 12 on both are left to the
  // full exchange above.
  if (record.Since(10) && record.Before(12)) filling.ExchangeMode(record);
  if (record.Since(11) && record.Before(12)) record.Double(filling.angle, "RevolAngle");
  if (record.Since(13)) record.Kind(callingMode, "CallingMode");
  if (record.Since(14)) systems.Exchange(record);
  ExchangeLabels(record);
  ExchangeOthers(record);
  if (record.Since(3)) driver.Exchange(record);
  const auto isFilled = [](const CellMove& move) { return move.filling.IsOn(); };
  // Must come after the moves, because the section holds no count: a reader goes through the moves
  // it already has, in the same order.
  record.OptionalSection(std::any_of(others.begin(), others.end(), isFilled), "Fillings", [&] {
    for (CellMove& move : others) move.filling.Exchange(record);
  });
}
