#pragma once
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

struct ZavRmbSettings;

// A group of faces that belong together, grown from a first one over its neighbours. Derived classes decide who may
// join, and what the group is good for.
class ZavRmbPpg : public ZavRmbObj {
 public:
  ZavRmbPpg(ZavRmbContainer* container, unsigned type, ZavTopRmbFac* seed);

  // Once; a face that was refused is not asked again.
  void Propagate();
  bool IsValid() const { return _Done && _Valid && !IsEmpty(); }
  bool IsEmpty() const { return _Group.IsEmpty(); }                  // another group took its faces
  const ZavListPtrZavTopRmbFac& GetFaces() const { return _Group; }  // the first one leads
  ZavListPtrZavTopRmbFac GetSolidFaces() const;                      // those that are not too narrow to measure
  void RemoveFace(ZavTopRmbFac* face);

 protected:
  virtual int GetLoopMode() const { return 0; }  // 1: over outer borders only
  virtual bool Accept(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) = 0;
  virtual void Finish() = 0;

  void RequireValid() const {
    if (!IsValid()) ThrowInvalidInput();
  }
  void SetValid(bool valid) { _Valid = valid; }
  ZavTopRmbFac* GetSeed() const { return _Seed; }
  const ZavRmbSettings& GetSettings() const;
  ZavListPtrZavSpcRmbFac GetTargets() const;  // what the group's faces become, each once
  // Title and shares of the faces, for the trace.
  void TraceFaces(const char* name) const;

 private:
  ZavTopRmbFac* _Seed;
  ZavListPtrZavTopRmbFac _Group;
  bool _Done = false, _Valid = true;
};
