#pragma once
#include "ZavExtHoxReplay.h"
#include "ZavOperatorInputs.h"

// A part of a record with a version of its own. A newer one is refused, because its fields may mean something else.
template <class Fields>
void ExchangePart(ZavOperatorRecord& record, short newest, const Fields& fields) {
  record.Section(newest, [&] {
    if (record.GetVersion() < 0 || record.GetVersion() > newest) ZAV_THROW(InvalidInputData);
    fields();
  });
}

// An object that stays the caller's.
template <class T>
std::shared_ptr<T> Lent(T* object) {
  return {std::shared_ptr<void>(), object};
}

// An object with an Exchange of its own, or none; made when it is read.
template <class T>
void ExchangeObject(ZavOperatorRecord& record, std::shared_ptr<T>& object) {
  bool exists = object != nullptr;
  record.Flag(exists, "");
  if (exists && !object) object = std::make_shared<T>();
  if (exists) object->Exchange(record);
}

// Several of them.
template <class T>
void ExchangeObjects(ZavOperatorRecord& record, std::vector<std::shared_ptr<T>>& objects) {
  objects.resize(record.Count(static_cast<int>(objects.size()), ""));
  for (std::shared_ptr<T>& object : objects) {
    if (!object) object = std::make_shared<T>();
    object->Exchange(record);
  }
}

// Lets what an operator was given live as long as its replay.
template <class Inputs>
void KeepForReplay(const ZavMathStream& stream, const Inputs& inputs) {
  struct Kept : ZavHoxVirtual {
    explicit Kept(const Inputs& given) : inputs(given) {}
    Inputs inputs;
  };
  stream.GetReplay()->AddToolsToDelete(std::make_unique<Kept>(inputs));
}
