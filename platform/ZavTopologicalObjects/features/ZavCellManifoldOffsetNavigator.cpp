/*
 * Answers questions about an offset by reading attributes on a tree of groups. The offset group
 * carries the specification, its children carry skin numbers or the mark of lateral faces, and the
 * children of a skin name the reference manifolds they repeat, with the offset value. The
 * specification is looked up once in the constructor, while the tree is walked anew for each
 * question. Questions about one skin start from GetSkin and find nothing when that skin is
 * missing.
 */
#include "ZavCellManifoldOffsetNavigator.h"

#include <algorithm>
#include <cmath>

#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavOffsetManifoldAttribute.h"

bool ZavCellManifoldOffsetNavigator::IsOffset(const ZavCellManifoldGroup* group) {
  return group && group->GetManifoldAttribute<ZavOffsetManifoldSpecificationAttribute>();
}

ZavCellManifoldOffsetNavigator::ZavCellManifoldOffsetNavigator(ZavLiveBody* liveBody, ZavCellManifoldGroup* offset)
    : _Live(liveBody),
      _Offset(offset),
      _Specification(offset ? offset->GetManifoldAttribute<ZavOffsetManifoldSpecificationAttribute>() : nullptr) {
  // A null group leaves the specification null as well, so this one test also covers it. The other
  // methods use both pointers unchecked.
  if (!_Live || !_Specification) ZAV_THROW(InvalidInternalData);
}

short ZavCellManifoldOffsetNavigator::GetNumberOfSkins() const {
  return _Specification->GetNumberOfSkins();
}

void ZavCellManifoldOffsetNavigator::GetAllSkins(ZavListPtrZavCellManifoldGroup& skins,
                                                 std::vector<short>& numbers) const {
  // Children without a skin number, such as the lateral faces, are passed over. Both lists grow
  // together, so that equal positions belong to the same skin.
  for (ZavCellManifoldGroup* member : _Offset->GetChildren())
    if (const auto* mark = member->GetManifoldAttribute<ZavOffsetManifoldAttribute>()) {
      skins.Append(member);
      numbers.push_back(mark->GetSkinNumber());
    }
}

ZavCellManifoldGroup* ZavCellManifoldOffsetNavigator::GetSkin(short skin) const {
  ZavListPtrZavCellManifoldGroup skins;
  std::vector<short> numbers;
  GetAllSkins(skins, numbers);
  const auto found = std::find(numbers.begin(), numbers.end(), skin);
  // The list of groups counts from 1 and the vector from 0: with numbers {1, 0}, skin 0 is found
  // at position 1 and its group is skins[2].
  return found == numbers.end() ? nullptr : skins[static_cast<int>(found - numbers.begin()) + 1];
}

void ZavCellManifoldOffsetNavigator::GetSkinCellManifolds(short skin, ZavListPtrZavCellManifold& cellManifolds) const {
  if (const ZavCellManifoldGroup* group = GetSkin(skin)) group->GetAllCellManifolds(cellManifolds);
}

void ZavCellManifoldOffsetNavigator::GetSkinFaces(short skin, ZavListPtrZavFace& faces) const {
  if (const ZavCellManifoldGroup* group = GetSkin(skin)) group->GetFaces(faces);
}

bool ZavCellManifoldOffsetNavigator::HasWholeSkin(const ZavListPtrZavFace& faces) const {
  for (short skin = 0; skin < GetNumberOfSkins(); ++skin) {
    ZavListPtrZavFace own;
    GetSkinFaces(skin, own);
    // An empty skin has to be refused, because its difference with any list is empty and it would
    // count as contained.
    if (!own.IsEmpty() && own.Difference(faces).IsEmpty()) return true;
  }
  return false;
}

void ZavCellManifoldOffsetNavigator::GetLateralCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  for (const ZavCellManifoldGroup* member : _Offset->GetChildren())
    if (member->GetManifoldAttribute<ZavOffsetLateralFacesManifoldAttribute>())
      member->GetAllCellManifolds(cellManifolds);
}

// Parts of a skin that repeat some manifolds of the reference.
template <class Visit>
static void VisitParts(const ZavCellManifoldGroup* skin, const Visit& visit) {
  if (!skin) return;
  for (const ZavCellManifoldGroup* part : skin->GetChildren())
    if (const auto* mark = part->GetManifoldAttribute<ZavOffsetReferenceManifoldAttribute>()) visit(*part, *mark);
}

double ZavCellManifoldOffsetNavigator::GetOffsetValue(short skin) const {
  // Stays 0 when the skin is missing or has no marked part, which looks the same as a skin on the
  // reference. With several marked parts the last one decides.
  double value = 0;
  VisitParts(GetSkin(skin), [&](const auto&, const auto& mark) { value = mark.GetOffsetValue(); });
  return value;
}

bool ZavCellManifoldOffsetNavigator::IsNullOffset(short skin) const {
  bool isNull = false;
  VisitParts(GetSkin(skin), [&](const auto&, const auto& mark) { isNull = mark.IsNullOffset(); });
  return isNull;
}

short ZavCellManifoldOffsetNavigator::GetLeadingSkin() const {
  // Tries the skins from the highest number down and stops at 0 without testing it: of three skins
  // it tests 2, then 1, and otherwise answers 0. Without any skins the result is -1.
  short leading = GetNumberOfSkins();
  while (--leading > 0 && !IsNullOffset(leading)) continue;
  return leading;
}

bool ZavCellManifoldOffsetNavigator::BelongsToOffsetGroup(const ZavCellManifold* manifold, short* skin) const {
  // Set before the early return, so the caller never reads an old number. A manifold of the offset
  // that is in no numbered skin gives true and still leaves -1 here.
  if (skin) *skin = -1;
  if (!manifold || !_Offset->Contains(manifold)) return false;
  for (const ZavCellManifoldGroup* member : _Offset->GetChildren())
    if (const auto* mark = member->GetManifoldAttribute<ZavOffsetManifoldAttribute>();
        mark && skin && member->Contains(manifold))
      *skin = mark->GetSkinNumber();
  return true;
}

bool ZavCellManifoldOffsetNavigator::BelongsToOffsetGroup(const ZavCell* cell, short* skin) const {
  return BelongsToOffsetGroup(_Live->GetCellManifold(cell), skin);
}

const SharedPtr<ZavOffsetReference>& ZavCellManifoldOffsetNavigator::GetReferenceOffset() const {
  return _Specification->GetReferenceOffset();
}

ZavLiveBody* ZavCellManifoldOffsetNavigator::GetReferenceLiveBody() const {
  return GetReferenceOffset() ? ZavLiveBody::GetLiveBody(GetReferenceOffset()->GetBody()) : nullptr;
}

void ZavCellManifoldOffsetNavigator::GetReferenceCellManifold(const ZavCellManifold* manifold,
                                                              ZavListPtrZavCellManifold& references) const {
  // All children are searched, so the references from several skins can come together, each of
  // them once.
  for (const ZavCellManifoldGroup* skin : _Offset->GetChildren())
    VisitParts(skin, [&](const auto& part, const auto& mark) {
      if (part.GetCellManifolds().Contains(manifold)) references.AppendIfAbsent(mark.GetReferences());
    });
}

void ZavCellManifoldOffsetNavigator::GetReferenceCellManifoldImages(const ZavCellManifold* reference, short skin,
                                                                    ZavListPtrZavCellManifold& images) const {
  // The way back from GetReferenceCellManifold, limited to one skin. One reference may have
  // several images there.
  VisitParts(GetSkin(skin), [&](const auto& part, const auto& mark) {
    if (mark.GetReferences().Contains(reference)) images.AppendIfAbsent(part.GetCellManifolds());
  });
}

double ZavCellManifoldOffsetNavigator::GetDistance(short skin, short other) const {
  return std::abs(GetOffsetValue(skin) - GetOffsetValue(other));
}

double ZavCellManifoldOffsetNavigator::GetFilletParameterImage(double radius, const ZavEdge* edge, short skin) const {
  const short own = GetSkinAround(edge);
  // Without a common skin around the edge there is no distance to measure, and the answer is the
  // same 0 as for a fillet that vanishes.
  if (own < 0) return 0;
  // The distance has no sign, so the convexity alone decides the direction. A radius of 5 and a
  // distance of 2 give 3 with convexity 1 and 7 with convexity -1.
  return radius - TopologicalBasic::GetGlobalSharpness(edge, _Live->GetBody()).GetConvexity() * GetDistance(own, skin);
}

short ZavCellManifoldOffsetNavigator::GetSkinAround(const ZavEdge* edge) const {
  ZavListPtrZavFace sides;
  _Live->GetBody()->GetBnddFaces(edge, sides);
  short common = -1;
  for (const ZavFace* side : sides) {
    short skin = -1;
    // The first face sets the skin and each further one must agree: faces on skins 0 and 1, or one
    // lateral face, give -1. An edge without faces gives -1 too.
    if (!BelongsToOffsetGroup(side, &skin) || skin < 0 || (common >= 0 && skin != common)) return -1;
    common = skin;
  }
  return common;
}
