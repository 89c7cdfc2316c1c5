#pragma once
#include <vector>

#include "SharedPtr.h"
#include "ZavListPtrTypes.h"

// One wished change of a parameter of a manifold.
class ZavOneDRepModification : public ZavCounted {
 public:
  ZavOneDRepModification(ZavBody* body, ZavManifold* manifold, int parameterId, int value = 0)
      : _Body(body), _Manifold(manifold), _ParameterId(parameterId), _Value(value) {}
  ZavBody* GetBody() const { return _Body; }
  ZavManifold* GetManifold() const { return _Manifold; }
  int GetParameterId() const { return _ParameterId; }
  int GetValue() const { return _Value; }

 private:
  ZavBody* _Body;
  ZavManifold* _Manifold;
  int _ParameterId, _Value;
};

// All changes of parameters that one edit asks for. Appending answers how many were taken; a change that is there
// already counts for none.
class ZavGlobalDRepModification {
 public:
  int AppendModification(ZavOneDRepModification* modification);
  int AppendGlobalModification(const ZavGlobalDRepModification& other);
  int Size() const { return static_cast<int>(_Modifications.size()); }
  ZavOneDRepModification* Get(int i) const;  // from 1; null outside
  // Those on a body whose manifold holds one of the faces; without faces all of the body.
  void RetrieveModifications(const ZavBody* body, const ZavListPtrZavFace& faces,
                             std::vector<ZavOneDRepModification*>& found) const;

 private:
  std::vector<SharedPtr<ZavOneDRepModification>> _Modifications;
};
