#pragma once
#include "ZavHashTable.h"
#include "ZavHoxVirtual.h"
#include "ZavRibLists.h"

// Objects in the order of insertion, numbered from 1, each once. A list while it is small, so that the search for
// duplicates is cheap; in automatic mode a hash table once it holds as many objects as the threshold says.
class HTLpZavRibObj : public ZavHoxVirtual {
 public:
  enum Mode : int { List = 1, HashTable = 2, Automatic = 3 };
  // Traces name the model.
  HTLpZavRibObj(int mode, int threshold, const char* model = "Rfo")
      : _Model(model),
        _RequestedMode(mode),
        _CurrentMode(mode == Automatic ? static_cast<int>(List) : mode),
        _Threshold(threshold) {}

  void Insert(ZavRibObj* object);
  ZavRibObj* Get(int i) const;  // throws outside 1 to Size
  int Size() const;
  int GetCurrentMode() const { return _CurrentMode; }

 private:
  const char* _Model;
  int _RequestedMode, _CurrentMode, _Threshold;
  ZavListPtrZavRibObj _List;
  ZavHoxHashTable<ZavRibObj> _HashTable;
};
