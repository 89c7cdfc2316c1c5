/*
 * Lays out the recorded inputs and outputs of a defeaturing run, with one Exchange for both
 * reading and writing, so that the order of the calls is the format itself.
 */
#include "ZavDefeatureRecord.h"

#include "ZavGeoFactory.h"
#include "ZavfynDftrStatistics.h"

void ZavDefeatureInputs::Filter::Exchange(ZavOperatorRecord& record) {
  int kind = filter ? ZavDefeatureFilterForms::Of(filter.get())->GetKind() : ZavDefeatureFilterForms::None;
  // The kind goes first, because reading needs it to create the filter that then exchanges its own
  // data.
  record.Short(kind, "");
  if (record.IsReading()) filter = ZavDefeatureFilterForms::Create(kind);
  if (filter) ZavDefeatureFilterForms::Of(filter.get())->Exchange(record);
}

void ZavDefeatureInputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(faces, "");
  // A record of version 10, say, has filters but no stopping faces.
  if (record.Since(16)) record.CountedObjects(stoppingFaces, "");
  record.Flag(recognizeOnly, "");
  options->Exchange(record);
  if (record.Since(6)) record.Items(filters, "");
  record.Option(workArea, "WorkArea");
  record.Option(workAreaFrozen, "FrozenWorkArea");
}

void ZavDefeatureOutputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(propagatedFaces, "");
  if (record.Since(7)) record.CountedObjects(unremovableFaces, "");
  if (record.Since(9)) ZavfynDftrStatistics::Exchange(counts, record);
  if (record.Since(18)) record.Short(industry, "");
}
