#include "ZavfynBodyPartitionSignature.h"

#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"

void ZavfynBodyPartitionSignature::Dump(ZavHoxOutput& output) const {
  if (element) output << "Signature | SE : " << element->GetNumber() << " - Cutting Method : " << method;
}

void ZavfynBodyPartitionSignature::Exchange(ZavOperatorRecord& record, const ZavfynSweepableElementContext& elements) {
  bool hasElement = element != nullptr;
  int number = element ? element->GetNumber() : 0;
  record.Flag(hasElement, "");
  if (hasElement) record.Long(number, "");
  record.Long(method, "");
  element = static_cast<const ZavfynSweepableElement*>(elements.GetElementChain()->FindByNumber(number));
  if (hasElement && !element) ZAV_THROW(InvalidInputData);
}
