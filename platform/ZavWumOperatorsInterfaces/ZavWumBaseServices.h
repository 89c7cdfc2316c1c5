#pragma once
#include <memory>
#include <vector>

#include "ZavHoxVirtual.h"
#include "ZavMathPlane.h"

class ZavHoxOutput;

// What the caller's data model says of a body, so far its planes of symmetry. Operators keep a pointer; the object
// stays the caller's.
class ZavWumBaseServices : public ZavHoxVirtual {
 public:
  static constexpr int MirrorKind = 17;
  struct Definition {
    int kind = MirrorKind;
    bool ignored = false;
    int identifier = 0;
    std::unique_ptr<ZavMathPlane> plane = nullptr;  // null when the definition has no geometry
  };

  int AppendMirrorPlane(const ZavMathPlane& plane);  // its identifier
  int Append(Definition definition);                 // gives it its identifier
  const std::vector<Definition>& GetDefinitions() const { return _Definitions; }
  std::vector<const ZavMathPlane*> GetMirrorPlanes() const;  // that count; one without geometry throws

  void Dump(ZavHoxOutput& output) const;

 private:
  std::vector<Definition> _Definitions;
};
