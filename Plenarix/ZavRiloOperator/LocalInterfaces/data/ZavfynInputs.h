#pragma once
#include <vector>

#include "ZavGeoFactory.h"
#include "ZavGeometry.h"
#include "ZavHoxOutput.h"
#include "ZavListPtrTypes.h"
#include "ZavOperatorRecord.h"
#include "ZavPersistentOperator.h"
#include "ZavfynContext.h"

// What the contexts of the live operators share: how inputs are recorded and dumped. An input that is recorded
// keeps what its record holds in a struct `Data`, whose Exchange names the fields once for both directions.

// The record of a context: version, number of inputs, and the inputs; internal ones are left out. All are read before
// the first is handed on, so that a damaged record adds none. An operator that records its context itself makes a
// ZavOperatorRecord::Section of the same list.
template <class Input>
std::vector<typename Input::Data> ZavInputsToRecord(const ZavfynInputs<Input>& inputs) {
  std::vector<typename Input::Data> recorded;
  for (const Input& input : inputs)
    if (!input.isInternal) recorded.push_back(input.GetData());
  return recorded;
}

template <class Input>
void ZavWriteContext(ZavMathStream& stream, short version, const char* countKey, const ZavfynInputs<Input>& inputs) {
  ZavOperatorRecord record(stream);
  auto recorded = ZavInputsToRecord(inputs);
  record.Section(version, [&] { record.Items(recorded, countKey); });
}

template <class Data>
std::vector<Data> ZavReadContext(ZavOperatorRecord record, const char* countKey, short* version = nullptr) {
  std::vector<Data> inputs;
  const short found = record.Section(0, [&] { record.Items(inputs, countKey); });
  if (version) *version = found;
  return inputs;
}

// The same in a record that further ones may follow, which change the operator: each input in a block of its own.
template <class Data>
void ZavExchangeRunInputs(ZavOperatorRecord& record, std::vector<Data>& inputs) {
  const int count = record.Count(static_cast<int>(inputs.size()), "NbInputs");
  if (record.IsReading()) inputs.assign(count, Data());
  ZavMathStream& stream = record.GetStream();
  for (Data& input : inputs) {
    int type = 0;
    record.Long(type, "Type");
    record.IsReading() ? void(stream.OpenReadStreamHeader(1, "")) : stream.OpenWriteStreamHeader(1, "");
    const short version = record.GetVersion();
    input.Exchange(record);
    record.SetVersion(version);
    record.IsReading() ? void(stream.CloseReadStreamHeader()) : stream.CloseWriteStreamHeader();
  }
}

template <class Input, class Is>
void ZavDropInputs(const ZavfynInputs<Input>& inputs, Is is) {
  std::vector<Input*> dropped;
  for (Input& input : inputs)
    if (is(input)) dropped.push_back(&input);
  for (Input* input : dropped) input->RemoveEltFromChain();
}

// Of inputs for the same cells the last one counts.
template <class Input, class AreSame>
void ZavDropRepeatedInputs(const ZavfynInputs<Input>& inputs, AreSame areSame) {
  ZavDropInputs(inputs, [&](const Input& input) {
    return inputs.Find(
        [&](const Input& later) { return later.GetNumber() > input.GetNumber() && areSame(input, later); });
  });
}

// Contexts read their records into any operator that implements the context's Receiver, in its front or its
// implementation. Null for an operator of another kind.
template <class Receiver>
Receiver* ZavGetReceiver(ZavPersistentOperator& op) {
  if (auto* front = dynamic_cast<Receiver*>(&op)) return front;
  return dynamic_cast<Receiver*>(op.GetPersistentOperatorImpl());
}

// One line for each object that is not null: label, its place, `sign`, its tag.
template <class T>
void ZavDumpTags(ZavHoxOutput& output, const ZavListPtr<T>& objects, const char* label, const char* sign = "] = ") {
  for (int i = 1; i <= objects.Size(); ++i)
    if (objects[i]) output << label << i << sign << objects[i]->GetTag() << "\n";
}
// The faces that a caller selected, as all operators on faces list them.
void ZavDumpSelectedFaces(ZavHoxOutput& output, const ZavListPtrZavFace& faces);
// A title between two rules.
void ZavDumpBanner(ZavHoxOutput& output, int ruleLength, const char* title);
// What a context writes: its banner, the inputs, an empty line.
void ZavDumpInputs(ZavHoxOutput& output, const ZavfynContext& context, int ruleLength, const char* title);
