#include "ZavfynBodyPartitionSignature.h"

#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"

void ZavfynBodyPartitionSignature::Dump(ZavHoxOutput& output) const {
  if (element) output << "Signature | SE : " << element->GetNumber() << " - Cutting Method : " << method;
}

// Elements that were merged into others leave gaps in the numbers, and none once they are read: the place holds.
void ZavfynBodyPartitionSignature::Exchange(ZavOperatorRecord& record, const ZavfynSweepableElementContext& elements) {
  const ZavListPtrZavfynSweepableElement all = elements.GetSweepableElements();
  int place = all.Locate(element);
  bool hasElement = place > 0;
  record.Flag(hasElement, "");
  if (hasElement) record.Long(place, "");
  record.Long(method, "");
  if (hasElement && (place < 1 || place > all.Size())) ZAV_THROW(InvalidInputData);
  element = hasElement ? all[place] : nullptr;
}
