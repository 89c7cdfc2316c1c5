/*
 * Collects sweepable elements that belong together under one numeric type and answers questions
 * about them as a whole. AddIfCompatible builds the group one element at a time, measuring each
 * newcomer against the members already there. The getters then walk the same list and unite or
 * compare what the members report. The list holds plain pointers, and nothing here creates or
 * deletes the elements behind them.
 */
#include "ZavfynSweepableElementGroup.h"

#include "ZavHoxOutput.h"

using Group = ZavfynSweepableElementGroup;

static bool BelongTogether(int type, const ZavfynSweepableElement& member, const ZavfynSweepableElement& candidate) {
  switch (type) {
    case 1:
      return member.IsAxiallyLinkedTo(candidate, true);
    case 2:
      return member.IsAxiallyTouching(candidate);
    case 3:
      return member.HasSameEndsAs(candidate);
    case 4:
      return member.IsCylinderParallelTo(candidate);
    default:
      return member.IsRevolutionCompatibleWith(candidate);
  }
}

bool Group::AddIfCompatible(ZavfynSweepableElement* element) {
  if (!element || _Type < 1 || _Type > NbTypes) return false;
  // One fitting member is enough, so a group grows like a chain: if B fits A and C fits B, C gets
  // in even when it does not fit A. An empty group takes the element untested.
  const bool fits = _Elements.IsEmpty() || std::any_of(_Elements.begin(), _Elements.end(), [&](auto* member) {
                      return BelongTogether(_Type, *member, *element);
                    });
  if (fits) _Elements.Append(element);
  return fits;
}

void Group::Merge(const Group& other) {
  if (other._Type == _Type) _Elements.AppendIfAbsent(other._Elements);
}

ZavListPtrZavfynSweepableElement Group::GetOtherElements(const ZavfynSweepableElement* element) const {
  // Works on a copy, so the group keeps its element. An element that is no member gives an empty
  // list, not the whole group.
  ZavListPtrZavfynSweepableElement others = _Elements;
  return others.Remove(element) ? others : ZavListPtrZavfynSweepableElement();
}

ZavListPtrZavFace Group::GetAllFaces() const {
  ZavListPtrZavFace faces;
  for (const ZavfynSweepableElement* element : _Elements) faces.AppendIfAbsent(element->GetAllFaces());
  return faces;
}

ZavListPtrZavFace Group::GetRibbonFaces() const {
  ZavListPtrZavFace faces;
  for (const ZavfynSweepableElement* element : _Elements) faces.AppendIfAbsent(element->GetRibbonFaces());
  return faces;
}

double Group::GetMaxRadius() const {
  double greatest = 0;
  for (const ZavfynSweepableElement* element : _Elements) greatest = std::max(greatest, element->GetMaxRadius());
  return greatest;
}

double Group::GetMinRadius() const {
  // Starts from the first member, as starting from 0 would hold the minimum at 0 for positive
  // radii. Lists count from 1.
  double least = _Elements.IsEmpty() ? 0 : _Elements[1]->GetMinRadius();
  for (const ZavfynSweepableElement* element : _Elements) least = std::min(least, element->GetMinRadius());
  return least;
}

bool Group::IsClosed() const {
  // An empty group counts as closed.
  return std::all_of(_Elements.begin(), _Elements.end(), [](auto* element) { return element->IsClosed(); });
}

void Group::Dump(ZavHoxOutput& output) const {
  output << "# ---------------------------\n#      SweepableElementGroup      \n# ---------------------------\n";
  output << " Type of Group: " << _Type << "\nTag Sweepable Elements\n";
  for (const ZavfynSweepableElement* element : _Elements) output << element->GetNumber() << "\n";
}
