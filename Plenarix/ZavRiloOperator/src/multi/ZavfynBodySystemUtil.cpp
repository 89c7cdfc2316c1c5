#include "ZavfynBodySystemUtil.h"

#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavfynDispatchBodyInputData.h"

namespace {

template <class T>
void DeleteAll(ZavListPtr<T>& list) {
  list.RemoveDuplicates();
  for (T* object : list) delete object;
  list.RemoveAll();
}

ZavListPtrZavBody BodiesOf(const ZavRiloShapeBodySystem* system) {
  ZavListPtrZavBody bodies;
  if (system) system->AppendBodies(bodies);
  return bodies;
}

// A list is its length, then for each entry whether there is one and its own record.
template <class T, class Write>
void WriteList(const ZavListPtr<T>& list, ZavMathStream& stream, Write write) {
  stream.WriteLong(list.Size());
  for (const T* object : list) {
    stream.WriteBoolean(object != nullptr);
    if (object) write(*object);
  }
}

template <class T, class Read>
void ReadList(ZavListPtr<T>& list, ZavMathStream& stream, Read read) {
  std::vector<std::unique_ptr<T>> found;
  for (int left = stream.ReadCount(); left > 0; --left) {
    bool present = false;
    stream.ReadBoolean(present);
    found.push_back(present ? read() : nullptr);
  }
  for (std::unique_ptr<T>& object : found) list.Append(object.release());
}

}  // namespace

void ZavfynBodySystemUtil::CleanCopyList(Systems& systems) {
  DeleteAll(systems);
}
void ZavfynBodySystemUtil::CleanList(Entries& entries) {
  DeleteAll(entries);
}

void ZavfynBodySystemUtil::CopyList(const Systems& systems, Systems& copies) {
  for (const ZavRiloShapeBodySystem* system : systems) copies.Append(system ? system->Clone().release() : nullptr);
  CleanTwinSystem(copies);
}

void ZavfynBodySystemUtil::CleanTwinSystem(Systems& systems) {
  Systems merged;
  for (int i = 1; i <= systems.Size(); ++i) {
    const ZavListPtrZavBody bodies = BodiesOf(systems[i]);
    for (int j = i + 1; !bodies.IsEmpty() && j <= systems.Size(); ++j) {
      if (systems[j] == systems[i] || BodiesOf(systems[j]) != bodies) continue;
      merged.AppendIfAbsent(systems[j]);
      systems[j] = systems[i];
    }
  }
  DeleteAll(merged);
}

ZavBody* ZavfynBodySystemUtil::GetBodyForOperatorConstructor(const Systems& systems) {
  for (const ZavRiloShapeBodySystem* system : systems)
    if (ZavBody* body = system ? system->GetLastBody() : nullptr) return body;
  return nullptr;
}

ZavBody* ZavfynBodySystemUtil::GetBodyForOperatorConstructor(const Systems& systems, const Systems& otherwise) {
  ZavBody* body = GetBodyForOperatorConstructor(systems);
  return body ? body : GetBodyForOperatorConstructor(otherwise);
}

ZavBody* ZavfynBodySystemUtil::GetBodyForOperatorConstructor(const Entries& entries) {
  for (const ZavfynDispatchBodyInputData* entry : entries)
    if (ZavBody* body = entry ? entry->GetBodyForOperatorConstructor() : nullptr) return body;
  return nullptr;
}

ZavBody* ZavfynBodySystemUtil::GetBodyForOperatorConstructor(const ZavListPtrZavBody* bodies,
                                                             const ZavListPtrZavBody* otherwise) {
  ZavListPtrZavBody all;
  if (bodies) all.Append(*bodies);
  if (otherwise) all.Append(*otherwise);
  all.RemoveNulls();
  return all.IsEmpty() ? nullptr : all[1];
}

ZavListPtrZavBody ZavfynBodySystemUtil::GetBodiesForOperatorConstructor(const Systems& systems) {
  ZavListPtrZavBody bodies;
  GetBodyList(systems, bodies);
  return bodies;
}

void ZavfynBodySystemUtil::GetBodyList(const Systems& systems, ZavListPtrZavBody& bodies) {
  for (const ZavRiloShapeBodySystem* system : systems)
    if (system) system->AppendBodies(bodies);
}

void ZavfynBodySystemUtil::GetBodyList(const Entries& entries, ZavListPtrZavBody& bodies) {
  for (const ZavfynDispatchBodyInputData* entry : entries) {
    if (!entry) continue;
    bodies.Append(entry->GetCopiedBodies());
    bodies.Append(entry->GetNotCopiedBodies());
    if (entry->GetResultBody()) bodies.Append(entry->GetResultBody());
  }
}

void ZavfynBodySystemUtil::DumpList(const Systems& systems, ZavHoxOutput& output) {
  for (int i = 1; i <= systems.Size(); ++i) DumpSystem(systems[i], output, i);
}

void ZavfynBodySystemUtil::DumpList(const Entries& entries, ZavHoxOutput& output) {
  for (int i = 1; i <= entries.Size(); ++i)
    if (entries[i]) entries[i]->Dump(output, i);
}

void ZavfynBodySystemUtil::DumpSystem(const ZavRiloShapeBodySystem* system, ZavHoxOutput& output, int index) {
  system ? system->Dump(output, index) : void(output << " No Body System\n");
}

void ZavfynBodySystemUtil::StreamList(const Systems& systems, ZavMathStream& stream) {
  WriteList(systems, stream, [&](const ZavRiloShapeBodySystem& system) { system.Stream(stream); });
}

void ZavfynBodySystemUtil::StreamList(const Entries& entries, ZavMathStream& stream) {
  WriteList(entries, stream, [&](const ZavfynDispatchBodyInputData& entry) { entry.Stream(stream); });
}

void ZavfynBodySystemUtil::StreamSystem(const ZavRiloShapeBodySystem* system, ZavMathStream& stream) {
  stream.WriteBoolean(system != nullptr);
  if (system) system->Stream(stream);
}

void ZavfynBodySystemUtil::UnStreamList(Systems& systems, ZavMathStream& stream, const ZavGeoFactory& factory) {
  ReadList(systems, stream, [&] { return ZavRiloShapeBodySystem::UnStream(stream, factory); });
  CleanTwinSystem(systems);
}

void ZavfynBodySystemUtil::UnStreamList(Entries& entries, ZavMathStream& stream, const ZavGeoFactory& factory,
                                        ZavSoftwareConfiguration* configuration) {
  ReadList(entries, stream, [&] {
    auto entry = std::make_unique<ZavfynDispatchBodyInputData>();
    entry->UnStream(stream, factory, configuration);
    return entry;
  });
}

std::unique_ptr<ZavRiloShapeBodySystem> ZavfynBodySystemUtil::UnStreamSystem(ZavMathStream& stream,
                                                                             const ZavGeoFactory& factory) {
  bool present = false;
  stream.ReadBoolean(present);
  return present ? ZavRiloShapeBodySystem::UnStream(stream, factory) : nullptr;
}
