#include "VariationalInputs.h"

#include "ZavGeoFactory.h"
#include "ZavManifold.h"
#include "ZavOperatorRecord.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynManifoldEditorUtilities.h"

void CellMove::Exchange(ZavOperatorRecord& record) {
  record.Objects(cells);
  record.Move(transformation, "Transformation");
  filling.Exchange(record);
}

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

void VariationalInputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst()) record.Objects(moved);
  record.Move(transformation, "FaceTransformation");
  if (record.IsFirst()) record.CountedObjects(fixed, "NbCellsToFix");
  record.Flag(noTopologicalBuild, "NoTopologicalBuild");
  record.Flag(isoTopologicalBuildOnly, "IsoTopologicalBuildOnly");
  record.Object(workBody);
  if (record.IsReading())
    workJournal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
  else
    ZavfynBodyUtil::StreamJournal(record.GetStream(), workJournal.get());
  record.Flag(fixOnlyIfPossible, "FixIfPossible");
  record.Object(upTo);
  filling.Exchange(record);
  record.Kind(callingMode, "CallingMode");
  systems.Exchange(record);
  record.Items(publish, "");
  record.Items(remove, "");
  record.Items(changes, "");
  record.Items(others, "nbInputFaceList");
  driver.Exchange(record);
}
