/*
 * Keeps definitions in the order they were added, numbered from 1, and picks out the planes of the
 * mirrors among them.
 */
#include "ZavWumBaseServices.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"

int ZavWumBaseServices::AppendMirrorPlane(const ZavMathPlane& plane) {
  return Append({MirrorKind, false, 0, std::make_unique<ZavMathPlane>(plane)});
}

int ZavWumBaseServices::Append(Definition definition) {
  // Replaces whatever identifier the caller filled in.
  definition.identifier = static_cast<int>(_Definitions.size()) + 1;
  _Definitions.push_back(std::move(definition));
  return _Definitions.back().identifier;
}

// The pointers lead to planes held by unique_ptr, so they outlast a growing vector, but not this
// object.
std::vector<const ZavMathPlane*> ZavWumBaseServices::GetMirrorPlanes() const {
  std::vector<const ZavMathPlane*> planes;
  for (const Definition& definition : _Definitions) {
    if (definition.kind != MirrorKind || definition.ignored) continue;
    // Ignored definitions were passed over above and cannot throw.
    if (!definition.plane) ZAV_THROW(InvalidInternalData);
    planes.push_back(definition.plane.get());
  }
  return planes;
}

void ZavWumBaseServices::Dump(ZavHoxOutput& output) const {
  for (const Definition& definition : _Definitions) {
    output << "  Definition " << definition.identifier << ", kind " << definition.kind;
    if (definition.plane) output << ", plane at " << definition.plane->GetOrigin();
    output << "\n";
  }
}
