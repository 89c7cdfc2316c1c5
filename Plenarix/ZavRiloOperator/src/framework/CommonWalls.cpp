/*
 * Works out, volume by volume, which faces an edit changes directly and which it changes from
 * behind, where volumes share walls. Follow enters the faces that are no walls first, then gives
 * each named wall an owner, and Enter carries a change through walls into the volumes beyond.
 */
#include "CommonWalls.h"

#include "ZavBody.h"

// The faces that continue one on its surface.
CommonWalls::Faces CommonWalls::SideOf(size_t volume, ZavFace* face) const {
  Faces side{face};
  // The list grows while it is walked: Size() is read anew each round, so faces found across edges
  // are searched in turn until none is new. Without _AreSidesWhole the side is the face alone.
  for (int i = 1; _AreSidesWhole && i <= side.Size(); ++i) {
    ZavListPtrZavCell edges;
    side[i]->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      Faces beside;
      _Volumes[volume]->GetBnddFaces(edge->GetAsEdge(), beside);
      for (ZavFace* other : beside)
        if (other->GetSurface()->IsSameAs(face->GetSurface())) side.AppendIfAbsent(other);
    }
  }
  return side;
}

void CommonWalls::Enter(size_t volume, ZavFace* face, bool isBehind, const Faces& faces, const Faces& others,
                        std::vector<Change>& changes) const {
  Change& change = changes[volume];
  // Ends the recursion between volumes that share a wall; whichever role a face gets first in a
  // volume, it keeps.
  if (change.faces.Contains(face) || change.behind.Contains(face)) return;
  const Faces side = SideOf(volume, face), walls = side.Intersection(_Walls);
  if (isBehind && !side.Intersection(others).IsEmpty()) return;
  Faces& changed = isBehind ? change.behind : change.faces;
  changed.AppendIfAbsent(side.Intersection(faces));
  changed.AppendIfAbsent(walls);
  // Each crossing flips the role: a wall changed directly here is changed from behind in the other
  // volume.
  for (ZavFace* wall : walls)
    for (size_t other = 0; other < _Volumes.size(); ++other)
      if (other != volume && _Volumes[other]->Contains(wall)) Enter(other, wall, !isBehind, faces, others, changes);
}

// The volume for which a wall is edited, while the other one has to give way: the one that the edit changes elsewhere,
// too, else the one that the wall's own normal leaves. Walls in one plane go the same way as the first of them.
size_t CommonWalls::OwnerOf(const ZavFace& wall, const Faces& named, const std::vector<Change>& changes) const {
  std::vector<size_t> sides;
  for (size_t volume = 0; volume < _Volumes.size(); ++volume)
    if (_Volumes[volume]->Contains(&wall)) sides.push_back(volume);
  if (sides.size() != 2) return sides.empty() ? 0 : sides[0];
  const Change &one = changes[sides[0]], &other = changes[sides[1]];
  // The comparison serves as index: if sides[0] has no changed faces, true picks sides[1]. Below,
  // the volume without faces changed from behind wins.
  if (one.faces.IsEmpty() != other.faces.IsEmpty()) return sides[one.faces.IsEmpty()];
  if (one.behind.IsEmpty() != other.behind.IsEmpty()) return sides[other.behind.IsEmpty()];
  const auto isInPlane = [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(wall.GetSurface()); };
  // The search needs the wall itself among the named ones, as Follow passes them; otherwise end()
  // would be dereferenced.
  const ZavFace* first = wall.GetSurface()->IsPlane() ? *std::ranges::find_if(named, isInPlane) : &wall;
  ZavMathVector own, outwards;
  first->EvalNormal(first->GetInnerParam(), own);
  _Volumes[sides[0]]->GetOutwardNormal(&wall, wall.GetInnerParam(), outwards);
  return sides[own * outwards < 0];
}

std::vector<CommonWalls::Change> CommonWalls::Follow(const Faces& faces, const Faces& all) const {
  std::vector<Change> changes(_Volumes.size());
  const Faces others = all.Difference(_Walls), walls = faces.Intersection(_Walls);
  for (ZavFace* face : faces.Difference(_Walls))
    for (size_t volume = 0; volume < _Volumes.size(); ++volume)
      if (_Volumes[volume]->Contains(face)) Enter(volume, face, false, faces, others, changes);
  // Order counts: OwnerOf reads what the other faces and earlier walls have entered.
  for (ZavFace* wall : walls) {
    const size_t owner = OwnerOf(*wall, walls, changes);
    for (size_t volume = 0; volume < _Volumes.size(); ++volume)
      if (_Volumes[volume]->Contains(wall)) Enter(volume, wall, volume != owner, faces, others, changes);
  }
  return changes;
}
