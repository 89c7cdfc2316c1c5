/*
 * Collects wished parameter changes in one list and hands them out by place or by body and faces.
 * Both ways of adding end in AppendModification, so merging lists follows the same rule on
 * duplicates as adding a single change.
 */
#include "ZavGlobalDRepModification.h"

#include <algorithm>

#include "ZavManifold.h"

int ZavGlobalDRepModification::AppendModification(ZavOneDRepModification* modification) {
  if (!modification) return 0;
  const bool known = std::any_of(_Modifications.begin(), _Modifications.end(), [&](const auto& each) {
    return each->GetManifold() == modification->GetManifold() &&
           each->GetParameterId() == modification->GetParameterId() && each->GetBody() == modification->GetBody();
  });
  // The value is not compared: with radius 2 listed, a wish for 3 on the same parameter counts as
  // known, and the first stays.
  if (known) return 0;
  _Modifications.emplace_back(modification);
  return 1;
}

int ZavGlobalDRepModification::AppendGlobalModification(const ZavGlobalDRepModification& other) {
  int taken = 0;
  for (const auto& each : other._Modifications) taken += AppendModification(each.get());
  return taken;
}

ZavOneDRepModification* ZavGlobalDRepModification::Get(int i) const {
  return i >= 1 && i <= Size() ? _Modifications[i - 1].get() : nullptr;
}

void ZavGlobalDRepModification::RetrieveModifications(const ZavBody* body, const ZavListPtrZavFace& faces,
                                                      std::vector<ZavOneDRepModification*>& found) const {
  for (const auto& each : _Modifications) {
    if (each->GetBody() != body) continue;
    ZavListPtrZavFace own;
    // A manifold that is not declarative leaves own empty, so it is found only when no faces are
    // given.
    if (const auto* feature = ZavCast<ZavDeclarativeManifold>(each->GetManifold())) feature->GetFaces(own);
    if (faces.IsEmpty() || !own.Intersection(faces).IsEmpty()) found.push_back(each.get());
  }
}
