/*
 * Turns an operator into a record that carries its own name, and a record back into an operator.
 * The name under "Operator" is the key into one table of loaders, which static objects fill as
 * libraries load; the inputs follow in a nested stream, "Record", and are read in the same order.
 * The replay object goes from the outer stream to the nested one, and the loaded operator is kept
 * together with it.
 */
#include "ZavHoxReplay.h"

#include <map>

#include "ZavError.h"
#include "ZavFillDictionary.h"
#include "ZavICreateInstance.h"
#include "ZavMathStream.h"

// Made by the first library that enters a loader.
static std::map<std::string, ZavHoxReplayLoader::Load*>& Loaders() {
  // Local to the function, so it exists at the first call, even when that comes from a static
  // initializer that runs before those of this library.
  static std::map<std::string, ZavHoxReplayLoader::Load*> loaders;
  return loaders;
}

ZavHoxReplayLoader::ZavHoxReplayLoader(const char* identifier, Load* load) {
  // A second loader under the same identifier takes the place of the first.
  Loaders()[identifier] = load;
}

bool ZavSaveHoxReplay(ZavTopOperator& op, ZavMathStream& stream) {
  short first = 0, second = 0;
  const auto factory = SharedPtr<ZavExtHoxReplay>::Take(op.IsRecordable(first, second));
  if (!factory || !op.GetKindIdentifier()) return false;
  // Inputs are gathered apart, so when WriteInput throws, the outer stream has neither name nor
  // record.
  ZavMathStream record;
  record.SetReplay(stream.GetReplay());
  op.WriteInput(record);
  stream.WriteString(op.GetKindIdentifier()->ToStdString(), "Operator");
  stream.WriteStream(record, "Record");
  op.CountReplay();
  return true;
}

ZavExtHoxReplay* ZavCreateExtHoxReplay() {
  void *creator = nullptr, *factory = nullptr;
  if (FAILED(ZavFillDictionary::Create("ZavDeclOpFactoryCreate", IID_ZavICreateInstance, &creator))) return nullptr;
  SharedPtr<ZavICreateInstance>::Take(static_cast<ZavICreateInstance*>(creator))->CreateInstance(&factory);
  return static_cast<ZavExtHoxReplay*>(factory);
}

static SharedPtr<ZavExtHoxReplay> CreateFactory(ZavExtHoxReplay* current) {
  // A replay object without a session is not used again; a new one takes its place.
  if (current && current->GetSession()) return SharedPtr<ZavExtHoxReplay>(current);
  return SharedPtr<ZavExtHoxReplay>::Take(ZavCreateExtHoxReplay());
}

std::unique_ptr<ZavHoxReplay> ZavRebindOnLoadHoxReplay(ZavMathStream& stream) {
  std::string identifier;
  stream.ReadString(identifier, "Operator");
  ZavMathStream record = stream.ReadStream("Record");
  const auto factory = CreateFactory(stream.GetReplay());
  const auto loader = Loaders().find(identifier);
  if (!factory || loader == Loaders().end()) {
    ZavHoxInputError error("UnknownOperator");
    error.AddParameter(identifier);
    ZavString* library = nullptr;
    if (factory) factory->GetSharedlibOfOperator(ZavString(identifier), library);
    if (const std::unique_ptr<ZavString> owner(library); library) error.AddParameter("of " + library->ToStdString());
    throw error;
  }
  record.SetReplay(factory.get());
  std::unique_ptr<ZavTopOperator> op = loader->second(record);
  // The operator's record saw the factory only as a raw pointer, so the replay has to share it. As
  // its first member it also outlives the operator.
  return op ? std::make_unique<ZavHoxReplay>(factory, std::move(op)) : nullptr;
}
