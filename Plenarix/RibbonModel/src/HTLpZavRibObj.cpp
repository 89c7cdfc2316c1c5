/*
 * Keeps objects in a list or in a hash table, both indexed from 1, so that callers need not know
 * which one is in use. In automatic mode the table takes over once the list has reached its
 * threshold, and nothing here switches back.
 */
#include "HTLpZavRibObj.h"

#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavTopOpIntError.h"

void HTLpZavRibObj::Insert(ZavRibObj* object) {
  // With a threshold of 3, the fourth insertion first moves the three entries to the table.
  if (_CurrentMode == List && _RequestedMode == Automatic && _List.Size() == _Threshold) {
    _CurrentMode = HashTable;
    _HashTable.Insert(_List);
    _List.RemoveAll();
  }
  // A duplicate is reported only in the list branch, and does not throw there.
  if (_CurrentMode == HashTable)
    _HashTable.Insert(object);
  else if (_CurrentMode != List)
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  else if (!_List.AppendIfAbsent(object))
    ZavHoxOutput::GetOut() << "\nPb HTLpZav" << _Model << "Obj: doublon detecte!!\n";
}

ZavRibObj* HTLpZavRibObj::Get(int i) const {
  if (_CurrentMode != List && _CurrentMode != HashTable) return ZavHoxnull(), nullptr;
  if (i < 1 || i > Size()) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  return _CurrentMode == List ? _List[i] : _HashTable[i];
}

int HTLpZavRibObj::Size() const {
  if (_CurrentMode == List) return _List.Size();
  if (_CurrentMode == HashTable) return _HashTable.Size();
  return ZavHoxnull(), 0;
}
