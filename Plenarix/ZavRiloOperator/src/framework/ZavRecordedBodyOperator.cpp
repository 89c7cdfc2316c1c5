#include "ZavRecordedBodyOperator.h"

#include "ZavDeclOpFactory.h"

ZavExtHoxReplay* ZavRecordedBodyOperator::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

void ZavRecordedBodyOperator::WriteInput(ZavMathStream& stream) {
  RequireExtensible()->AddInputBody(_Body, 33);
  ZavBodyOperator::WriteInput(stream);
}
