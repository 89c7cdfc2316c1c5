#pragma once
#include "ZavMathStream.h"
#include "ZavOperatorRecord.h"

// As ZavWriteInputs, for operators on several bodies: their records give the version another name, and count it from 0.
template <class Inputs>
void WriteSystemInputs(ZavMathStream& stream, Inputs inputs) {
  stream.OpenWriteStreamHeader(1, "");
  ZavOperatorRecord record(stream);
  record.Version(Inputs::Newest, "version");
  inputs.Exchange(record);
  stream.CloseWriteStreamHeader();
}
