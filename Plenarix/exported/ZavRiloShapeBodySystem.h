#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"

class ZavBaseUnknown;
class ZavHoxJournalList;
class ZavHoxOutput;
class ZavMathStream;
class ZavRiloShapeBodySystem;
class ZavSoftwareConfiguration;
class ZavfynDispatchBodyInputData;

using ZavRiloShapeBodySystemImpl = ZavRiloShapeBodySystem;
using ZavListPtrZavRiloShapeBodySystem = ZavListPtr<ZavRiloShapeBodySystem>;

// Bodies that belong together in an edit of several bodies: either one body, or one for each dimension: points, wires,
// skins, volumes, in slots 1 to 4. Slots may be empty. The bodies stay their factory's. Wrong slots and missing bodies
// are errors.
//
//   ZavRiloShapeBodySystem part(nullptr, drawing, nullptr, solid);
//   if (part.GetLastBody() == solid) ...
class ZavRiloShapeBodySystem : public ZavHoxVirtual {
 public:
  explicit ZavRiloShapeBodySystem(ZavBody* body) : _Slots{{body}} {}
  ZavRiloShapeBodySystem(ZavBody* points, ZavBody* wires, ZavBody* skins, ZavBody* volumes)
      : _Slots{{points}, {wires}, {skins}, {volumes}} {}
  // From a record; bodies that the factory does not know leave their slots empty.
  static std::unique_ptr<ZavRiloShapeBodySystem> UnStream(ZavMathStream& stream, const ZavGeoFactory& factory);
  ZavRiloShapeBodySystemImpl* GetImpl() { return this; }

  // The same bodies, allowances and locks; neither modified nor linked to anything.
  std::unique_ptr<ZavRiloShapeBodySystem> Clone() const;
  void Stream(ZavMathStream& stream) const;
  void Dump(ZavHoxOutput& output, int index = 0) const;

  // --- Bodies ---------------------------------------------------------------------------------------------------
  int GetNbBodies() const { return static_cast<int>(_Slots.size()); }  // 1 or 4, empty slots included
  ZavBody* GetBody(int slot) const { return Slot(slot).body; }         // from 1
  void GetSingleBody(ZavBody*& body) const;
  void GetBodiesByDimension(ZavBody*& points, ZavBody*& wires, ZavBody*& skins, ZavBody*& volumes) const;
  ZavBody* GetLastBody() const;                        // of the highest dimension; null when all slots are empty
  void AppendBodies(ZavListPtrZavBody& bodies) const;  // those that the list lacks
  void GetBodyList(ZavListPtrZavBody& bodies) const;   // replaces it: all slots, null for empty ones
  bool HoldsExactlyOneOf(const ZavListPtrZavBody& bodies) const;

  // --- Changes. A frozen system refuses them; every one marks the system as modified ----------------------------
  void SetFrozen(bool frozen) { _Frozen = frozen; }
  bool IsModified() const { return _Modified; }
  void SetBodyAtSlot(int slot, ZavBody* body);  // slot 0: the only one
  void SetBodyOfDimension(ZavBody* body, int dimension) { SetBodyAtSlot(dimension + 1, body); }
  void RemoveBody(const ZavBody* body);
  // Bodies that are in the list, or whose domains all are in bodies of the list, leave the system.
  void RemoveConsumedBodies(const ZavListPtrZavBody& consumed);
  // Takes the result of an edit in: each dimension goes to its slot, together with what the slot holds already. With
  // `makeCompatible` skins and volumes share their cells with it where they meet.
  void DispatchResultBody(ZavBody* result, ZavSoftwareConfiguration* configuration, ZavGeoFactory& factory,
                          bool makeCompatible = false, ZavHoxJournalList* journal = nullptr);

  // --- What callers attach to a body ----------------------------------------------------------------------------
  void SetLinkedObject(ZavBaseUnknown* object, const ZavBody* body);  // not owned; without body: the first empty slot
  ZavBaseUnknown* GetLinkedObject(const ZavBody* body) const;         // null for a body that is not in the system
  void SetClashStatusAllowed(bool allowed, const ZavBody* body);      // on by default
  bool IsClashStatusAllowed(int slot) const { return Slot(slot).clashAllowed; }
  bool IsClashSolved() const { return _ClashSolved; }  // made by solving a clash
  void SetClashSolved(bool solved) { _ClashSolved = solved; }

  // Which bodies of this system became which ones of the other. Null when there is nothing to tell.
  std::unique_ptr<ZavHoxJournalList> CreateSystemJournal(const ZavRiloShapeBodySystem& other,
                                                         const ZavfynDispatchBodyInputData& entry,
                                                         ZavSoftwareConfiguration* configuration) const;

 private:
  struct Entry {
    ZavBody* body = nullptr;
    ZavBaseUnknown* linked = nullptr;
    bool clashAllowed = true;
  };
  ZavRiloShapeBodySystem() = default;
  const Entry& Slot(int slot) const;
  Entry& Find(const ZavBody* body);
  ZavBody* MergeIntoSlot(int dimension, ZavBody* result, ZavSoftwareConfiguration* configuration,
                         ZavGeoFactory& factory, bool makeCompatible, ZavHoxJournalList* journal) const;

  std::vector<Entry> _Slots;
  bool _Modified = false, _Frozen = false, _ClashSolved = false;
};

std::unique_ptr<ZavRiloShapeBodySystem> ZavCreateRiloShapeBodySystem(ZavBody* body);
std::unique_ptr<ZavRiloShapeBodySystem> ZavCreateRiloShapeBodySystem(ZavBody* points, ZavBody* wires, ZavBody* skins,
                                                                     ZavBody* volumes);
