#pragma once
#include <vector>

#include "ZavGeoFactory.h"
#include "ZavGeometry.h"
#include "ZavHoxOutput.h"
#include "ZavListPtrTypes.h"
#include "ZavMathStream.h"
#include "ZavPersistentOperator.h"
#include "ZavfynContext.h"

// What the contexts of the live operators share: how inputs are walked, recorded and dumped. An input that is recorded
// keeps what its record holds in a struct `Data`, whose Exchange names the fields once for both directions.

// The inputs of one chain, in the order in which they came; also those that are added on the way.
//
//   for (Input& input : ZavfynInputs<Input>(GetAdmin(0))) input.isProcessed = false;
template <class Input>
class ZavfynInputs {
 public:
  explicit ZavfynInputs(const ZavfynChainMaster* chain) : _Chain(chain) {}

  struct Iterator {
    const ZavfynChainMaster* chain;
    Input* input;
    Input& operator*() const { return *input; }
    Iterator& operator++() { return input = ZavfynAlgoElt::Next(chain, input), *this; }
    bool operator!=(const Iterator& other) const { return input != other.input; }
  };
  Iterator begin() const { return {_Chain, ZavfynAlgoElt::Next<Input>(_Chain, nullptr)}; }
  Iterator end() const { return {_Chain, nullptr}; }

  int Size() const { return _Chain ? _Chain->GetNbElts() : 0; }
  Input* At(int index) const {  // from 1; null outside
    return Find([&](const Input&) { return --index == 0; });
  }
  template <class Is>
  Input* Find(Is is) const {  // the first one; null without any
    for (Input& input : *this)
      if (is(input)) return &input;
    return nullptr;
  }

 private:
  const ZavfynChainMaster* _Chain;
};

// A record whose fields are written from values, or read into them: one description serves both. A missing field leaves
// its value as it was; cells that the record names and the factory does not know are refused.
class ZavfynInputRecord {
 public:
  explicit ZavfynInputRecord(ZavMathStream& toWrite) : _Stream(toWrite) {}
  ZavfynInputRecord(ZavMathStream& toRead, const ZavGeoFactory& factory, double scale = 1)
      : _Stream(toRead), _Factory(&factory), _Scale(scale) {}

  bool IsReading() const { return _Factory != nullptr; }
  ZavMathStream& GetStream() const { return _Stream; }
  const ZavGeoFactory* GetFactory() const { return _Factory; }

  // The version found, -1 without one; or the newest, which is written.
  short Version(short newest, const char* key = "iVersion");
  int Count(int count, const char* key);  // of records that follow
  void Short(int& value, const char* key);
  void Long(int& value, const char* key);
  void Flag(bool& value, const char* key);
  void Double(double& value, const char* key);
  void Length(double& value, const char* key);  // follows the scale, as a plane does
  void Plane(ZavMathPlane& plane, const char* key = "");
  template <class Value>
  void Any(Value& value, const char* key = "") {  // geometry and lists of numbers
    IsReading() ? void(_Stream.Read(value, key)) : _Stream.Write(value, key);
  }
  template <class T>
  void Object(T*& object, const char* key = "") {  // null for one that is gone or of another kind
    if (IsReading())
      object = _Stream.ReadObject<T>(*_Factory, key);
    else
      _Stream.WriteObject(object, key);
  }
  template <class T>
  void Objects(ZavListPtr<T>& objects, const char* key = "") {
    if (!IsReading()) return _Stream.WriteObjects(objects, key);
    objects.RemoveAll();
    for (const std::int64_t tag : _Stream.ReadTags(key)) {
      objects.Append(tag ? _Factory->FindByTag<T>(static_cast<unsigned long>(tag)) : nullptr);
      if (tag && !objects[objects.Size()]) ZAV_THROW(InvalidInputData);
    }
  }

 private:
  ZavMathStream& _Stream;
  const ZavGeoFactory* _Factory = nullptr;
  double _Scale = 1;
};

// The record of a context: version, number of inputs, and the inputs; internal ones are left out. All are read before
// the first is handed on, so that a damaged record adds none.
template <class Input>
void ZavWriteInputs(ZavMathStream& stream, short version, const char* countKey, const ZavfynInputs<Input>& inputs) {
  std::vector<typename Input::Data> recorded;
  for (const Input& input : inputs)
    if (!input.isInternal) recorded.push_back(input.GetData());
  ZavfynInputRecord record(stream);
  record.Version(version);
  record.Count(static_cast<int>(recorded.size()), countKey);
  for (typename Input::Data& data : recorded) data.Exchange(record);
}

template <class Data>
std::vector<Data> ZavReadInputs(ZavfynInputRecord record, const char* countKey, short* version = nullptr) {
  const short found = record.Version(0);
  if (version) *version = found;
  std::vector<Data> inputs;
  for (int left = record.Count(0, countKey); left > 0; --left) inputs.emplace_back().Exchange(record);
  return inputs;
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
// A title between two rules.
void ZavDumpBanner(ZavHoxOutput& output, int ruleLength, const char* title);
// What a context writes: its banner, the inputs, an empty line.
void ZavDumpInputs(ZavHoxOutput& output, const ZavfynContext& context, int ruleLength, const char* title);
