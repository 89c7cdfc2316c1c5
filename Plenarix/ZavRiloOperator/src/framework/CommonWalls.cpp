#include "CommonWalls.h"

#include "ZavBody.h"

// The faces that continue one on its surface.
CommonWalls::Faces CommonWalls::SideOf(size_t volume, ZavFace* face) const {
  Faces side{face};
  for (int i = 1; i <= side.Size(); ++i) {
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
  if (change.faces.Contains(face) || change.behind.Contains(face)) return;
  const Faces side = SideOf(volume, face), walls = side.Intersection(_Walls);
  if (isBehind && !side.Intersection(others).IsEmpty()) return;
  Faces& changed = isBehind ? change.behind : change.faces;
  changed.AppendIfAbsent(side.Intersection(faces));
  changed.AppendIfAbsent(walls);
  for (ZavFace* wall : walls)
    for (size_t other = 0; other < _Volumes.size(); ++other)
      if (other != volume && _Volumes[other]->Contains(wall)) Enter(other, wall, !isBehind, faces, others, changes);
}

// Whether the normal of a wall itself leads into the volume.
static bool LeadsInto(const ZavBody& volume, const ZavFace& wall) {
  ZavMathVector own, outwards;
  return wall.EvalNormal(wall.GetInnerParam(), own) && volume.GetOutwardNormal(&wall, wall.GetInnerParam(), outwards) &&
         own * outwards < 0;
}

std::vector<CommonWalls::Change> CommonWalls::Follow(const Faces& faces, const Faces& all) const {
  std::vector<Change> changes(_Volumes.size());
  const Faces others = all.Difference(_Walls);
  const auto enter = [&](ZavFace* face, bool isWall) {
    for (size_t volume = 0; volume < _Volumes.size(); ++volume)
      if (_Volumes[volume]->Contains(face))
        Enter(volume, face, isWall && LeadsInto(*_Volumes[volume], *face), faces, others, changes);
  };
  for (ZavFace* face : faces.Difference(_Walls)) enter(face, false);
  for (ZavFace* wall : faces.Intersection(_Walls)) enter(wall, true);
  return changes;
}
