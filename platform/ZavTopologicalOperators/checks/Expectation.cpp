#include "Expectation.h"

#include <algorithm>

#include "ZavBody.h"

std::string Expectation::FindFault(const ChangeReport& change) const {
  if (!change.GetBefore().IsVolumic()) return {};
  const std::vector<ChangeReport::Volume>& volumes = change.GetVolumes();
  const auto isGone = [](const ChangeReport::Volume& volume) { return volume.after.IsEmpty(); };
  if (!mayEmpty && std::any_of(volumes.begin(), volumes.end(), isGone)) return "Nothing would be left of a volume.";
  if (!mayJoin && !change.GetJoined().empty()) return "Two volumes would become one.";
  const auto isCut = [](const ChangeReport::Volume& volume) { return volume.after.Size() > 1; };
  if (!mayCut && std::any_of(volumes.begin(), volumes.end(), isCut)) return "The solid would fall into pieces.";
  if (!mayPart && !change.GetLostContacts().empty()) return "Two volumes would lose the wall between them.";
  return {};
}
