/*
 * Compares a body before and after a change: which faces came, went or changed, what became of
 * each volume, which volumes joined or lost touch, and how much volume and area were gained.
 * ImagesOf is the base of the face and volume answers: it follows a face by itself, by its
 * identity or by its geometry. GetPieces builds volumes and contacts on top of it. Faces, pieces
 * and kernel data are worked out on the first request and kept, so a body that changes afterwards
 * would not be seen.
 */
#include "ChangeReport.h"

#include <algorithm>
#include <map>
#include <utility>

#include "ChangeReportKernel.h"
#include "ShapeQueriesKernel.h"
#include "VolumeKernel.h"
#include "ZavBodyChecker.h"
#include "ZavBodyKernel.h"
#include "ZavPersistentUtilities.h"

// Contacts hold pointers into volumes, so that vector must not grow once the first contact is
// made.
struct ChangeReport::Pieces {
  std::vector<Volume> volumes;
  std::vector<Contact> contacts;  // before; their volumes are those above
};

ChangeReport::ChangeReport(ZavPersistentBody& before, ZavPersistentBody& after)
    : _From(&before), _To(&after), _Before(*before.GetBody()), _After(*after.GetBody()) {}
ChangeReport::ChangeReport(const ZavBody& before, const ZavBody& after) : _Before(before), _After(after) {}
// Stands here because Pieces is a complete type only from its definition above.
ChangeReport::~ChangeReport() = default;

const ChangeReport::Kernel& ChangeReport::GetKernel() const {
  if (!_Kernel) _Kernel = std::make_unique<const Kernel>(ZavShapeOf(_Before), ZavShapeOf(_After));
  return *_Kernel;
}

// --- Faces ------------------------------------------------------------------------------------------------------

static ZavListPtrZavFace Follow(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavListPtrZavFace images;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, from, to, images);
  return images;
}

const ChangeReport::Faces& ChangeReport::ImagesOf(ZavFace* face) const {
  // The entry is made before the search, so a face without images is also looked for only once.
  const auto [known, isNew] = _Images.try_emplace(face);
  Faces& images = known->second;
  if (!isNew) return images;
  if (_After.Contains(face)) return images = {face};
  if (images = Follow({face}, _From, _To); !images.IsEmpty()) return images;
  // What lost its identity on the way may still be there.
  for (ZavFace* other : GetNew())
    if (other->GetSurface()->IsSameAs(face->GetSurface()) && other->Locate(face->GetInnerPoint()) < 0)
      images.Append(other);
  return images;
}

ChangeReport::Faces ChangeReport::ImagesOf(const Faces& faces) const {
  Faces images;
  for (ZavFace* face : faces) images.AppendIfAbsent(ImagesOf(face));
  return images;
}

ChangeReport::Faces ChangeReport::OriginsOf(const Faces& faces) const {
  if (_From) return Follow(faces, _To, _From);
  // Without identities the way back is found from the way there: faces that stayed are their own
  // origins, and a changed face is one when its images meet those asked for.
  Faces origins;
  for (ZavFace* face : faces)
    if (_Before.Contains(face)) origins.AppendIfAbsent(Faces{face});
  for (ZavFace* face : GetChanged())
    if (!ImagesOf(face).Intersection(faces).IsEmpty()) origins.AppendIfAbsent(Faces{face});
  return origins;
}

const ChangeReport::Faces& ChangeReport::GetNew() const {
  if (_New) return *_New;
  Faces after;
  _After.GetAllFaces(after);
  // Made even when no face is new, so that an empty answer is remembered as well.
  _New.emplace();
  for (ZavFace* face : after)
    if (!_Before.Contains(face)) _New->Append(face);
  return *_New;
}

void ChangeReport::FindFaces() const {
  // The flag is set before the work; a second pass would append the same faces again.
  if (std::exchange(_HasFaces, true)) return;
  Faces before;
  _Before.GetAllFaces(before);
  for (ZavFace* face : before)
    if (!_After.Contains(face)) (ImagesOf(face).IsEmpty() ? _Gone : _Changed).Append(face);
}

const ChangeReport::Faces& ChangeReport::GetGone() const {
  FindFaces();
  return _Gone;
}

const ChangeReport::Faces& ChangeReport::GetChanged() const {
  FindFaces();
  return _Changed;
}

// --- Volumes ----------------------------------------------------------------------------------------------------

// The volumes that faces belong to. A wall tells nothing: it belongs to the neighbour as well.
static ZavListPtrZavCell VolumesAt(const ZavListPtrZavFace& faces, const ZavBody& body) {
  ZavListPtrZavCell volumes;
  for (const ZavFace* face : faces) {
    ZavListPtrZavCell beside;
    body.GetBoundedCells(face, beside);
    if (beside.Size() == 1) volumes.AppendIfAbsent(beside);
  }
  return volumes;
}

static ZavListPtrZavFace FacesOf(const ZavCell& volume) {
  ZavListPtrZavCell cells;
  volume.GetCells(2, cells);
  ZavListPtrZavFace faces;
  for (ZavCell* cell : cells) faces.Append(cell->GetAsFace());
  return faces;
}

// A face may have come to lie where a neighbour had one. What most of a volume's faces came from is what it was, and
// counts for no other volume that is still there.
static void LeaveToTheirOrigins(std::vector<ChangeReport::Volume>& volumes,
                                const std::vector<std::map<const ZavCell*, int>>& facesIn) {
  // Only a greater count takes a volume away, so on a tie both keep it. Where five faces of A and
  // one of B lie on X, X is A's, and B drops it if it has another of its own.
  const auto isOf = [&](const ZavCell* after, size_t volume) {
    return std::ranges::none_of(facesIn, [&](const auto& faces) {
      const auto found = faces.find(after);
      return found != faces.end() && found->second > facesIn[volume].at(after);
    });
  };
  for (size_t i = 0; i < volumes.size(); i++) {
    ZavListPtrZavCell own;
    for (ZavCell* after : volumes[i].after)
      if (!facesIn[i].contains(after) || isOf(after, i)) own.Append(after);
    // A volume that would be left with nothing keeps what it had: this is how one that was merged
    // into a larger one still shows in GetJoined.
    if (!own.IsEmpty()) volumes[i].after = own;
  }
}

// Among others, a volume may have no other faces than walls: it is the one that most of them bound.
ZavListPtrZavCell ChangeReport::FindByWalls(const Volume& volume, const ZavListPtrZavCell& others) const {
  std::map<ZavCell*, int> bounded;
  ZavListPtrZavCell found;
  for (ZavFace* face : FacesOf(*volume.before)) {
    ZavListPtrZavCell beside;
    for (const ZavFace* image : ImagesOf(face)) _After.GetBoundedCells(image, beside);
    // Each face counts once for a volume, however many of its images bound it. On a tie the first
    // to reach the count stays.
    beside.RemoveDuplicates();
    for (ZavCell* each : beside.Difference(others))
      if (bounded[each]++; found.IsEmpty() || bounded[each] > bounded[found[1]]) found = {each};
  }
  return found;
}

// Those that stay as they are have no part in what changed.
ChangeReport::VolumesByFace ChangeReport::NewVolumesByFace() const {
  ZavListPtrZavCell after;
  _After.GetAllCells(3, after);
  VolumesByFace volumes;
  for (ZavCell* volume : after)
    if (!_Before.Contains(volume))
      for (const ZavFace* face : FacesOf(*volume)) volumes[face].AppendIfAbsent(volume);
  return volumes;
}

const ChangeReport::Pieces& ChangeReport::GetPieces() const {
  if (_Pieces) return *_Pieces;
  auto pieces = std::make_unique<Pieces>();
  ZavListPtrZavCell all;
  _Before.GetAllCells(3, all);
  std::vector<std::map<const ZavCell*, int>> facesIn;  // how many of a volume's faces are on each that there is now
  // With a single volume before there is nothing to tell apart, and the map stays empty.
  const auto newVolumes = all.Size() > 1 ? NewVolumesByFace() : VolumesByFace();
  const auto volumesNow = [&](ZavFace* face) {
    ZavListPtrZavCell volumes;
    for (const ZavFace* image : ImagesOf(face))
      if (const auto at = newVolumes.find(image); at != newVolumes.end() && at->second.Size() == 1)
        volumes.AppendIfAbsent(at->second);
    return volumes;
  };
  for (ZavCell* volume : all) {
    // Also made for volumes that need no count, so that facesIn and volumes keep the same index.
    facesIn.emplace_back();
    ZavListPtrZavCell& after = pieces->volumes.emplace_back(Volume{volume, {}}).after;
    if (_After.Contains(volume)) {
      after.Append(volume);
      continue;
    }
    if (all.Size() == 1) {  // what there is came from it
      _After.GetAllCells(3, after);
      continue;
    }
    for (ZavFace* face : FacesOf(*volume))
      if (!VolumesAt({face}, _Before).IsEmpty())
        for (ZavCell* now : volumesNow(face)) after.AppendIfAbsent(now), facesIn.back()[now]++;
  }
  // Comes before the search by walls, which may only choose among volumes that no other has
  // claimed; known grows with each find for the same reason.
  LeaveToTheirOrigins(pieces->volumes, facesIn);
  ZavListPtrZavCell known;
  for (const Volume& volume : pieces->volumes) known.Append(volume.after);
  for (Volume& volume : pieces->volumes)
    if (volume.after.IsEmpty()) volume.after = FindByWalls(volume, known), known.Append(volume.after);
  std::map<std::pair<size_t, size_t>, Faces> walls;
  for (size_t i = 0; i < pieces->volumes.size() && all.Size() > 1; i++) {
    ZavCell* volume = pieces->volumes[i].before;
    // Its walls with a changed neighbour are still found from the neighbour's side.
    if (_After.Contains(volume)) continue;  // two that stay as they are still touch
    for (ZavFace* face : FacesOf(*volume)) {
      ZavListPtrZavCell beside;
      _Before.GetBoundedCells(face, beside);
      for (ZavCell* other : beside.Difference({volume})) {
        // Locate counts from one. The volumes were added in the order of all, so k is an index
        // into them.
        const size_t k = size_t(all.Locate(other)) - 1;
        // The smaller index goes first, so a wall seen from 2 and again from 0 falls under (0, 2)
        // both times and is kept once.
        walls[{std::min(i, k), std::max(i, k)}].AppendIfAbsent(face);
      }
    }
  }
  for (const auto& [pair, shared] : walls)
    pieces->contacts.push_back({&pieces->volumes[pair.first], &pieces->volumes[pair.second], shared});
  _Pieces = std::move(pieces);
  return *_Pieces;
}

const std::vector<ChangeReport::Volume>& ChangeReport::GetVolumes() const {
  return GetPieces().volumes;
}

std::vector<ChangeReport::Contact> ChangeReport::GetJoined() const {
  std::vector<Contact> joined = GetPieces().contacts;
  // Two that touched count as joined when they now have a volume in common.
  std::erase_if(joined, [](const Contact& each) { return each.one->after.Intersection(each.other->after).IsEmpty(); });
  return joined;
}

std::vector<ChangeReport::Contact> ChangeReport::GetLostContacts() const {
  const auto facesOf = [](const Volume& volume) {
    Faces faces;
    for (const ZavCell* each : volume.after) faces.AppendIfAbsent(FacesOf(*each));
    return faces;
  };
  // Volumes that only became shorter beside each other have nothing to touch there any more.
  const auto arePulledApart = [](const Faces& one, const Faces& other, const Faces& walls) {
    const auto hasFaceAt = [](const Faces& faces, const ZavFace* wall) {
      return std::ranges::any_of(faces, [&](auto* face) { return face->GetSurface()->IsSameAs(wall->GetSurface()); });
    };
    // One wall is enough: two blocks whose wall lay on x = 5 are pulled apart when either has no
    // face left on that plane.
    return std::ranges::any_of(walls, [&](auto* wall) { return !hasFaceAt(one, wall) || !hasFaceAt(other, wall); });
  };
  std::vector<Contact> lost = GetPieces().contacts;
  // What stays is a pair that are both still there, share no face, and miss a wall's surface on at
  // least one side.
  std::erase_if(lost, [&](const Contact& each) {
    const Faces one = facesOf(*each.one), other = facesOf(*each.other);  // of what is gone nothing can touch
    return one.IsEmpty() || other.IsEmpty() || !one.Intersection(other).IsEmpty() ||
           !arePulledApart(one, other, each.walls);
  });
  return lost;
}

// --- Material ---------------------------------------------------------------------------------------------------

double ChangeReport::GetVolumeGained() const {
  return VolumeGained(GetKernel().exchanged);
}

double ChangeReport::GetAreaGained() const {
  // Faces that came add, those that went subtract: 12 come and 10 gone give 2, and a loss is
  // negative.
  double gained = 0;
  for (const TopoDS_Face& face : GetKernel().exchanged.come) gained += MeasureArea(face).amount;
  for (const TopoDS_Face& face : GetKernel().exchanged.gone) gained -= MeasureArea(face).amount;
  return gained;
}

// A body that was no better before is not spoilt. When neither is valid, the change is to blame
// only if the cells were sound before and are not now.
bool ChangeReport::IsSpoilt() const {
  return !ZavBodyChecker::IsValid(&_After, &_Before) &&
         (ZavBodyChecker::IsValid(&_Before, &_After) ||
          (!ZavBodyChecker::HasSoundCells(_After, _Before) && ZavBodyChecker::HasSoundCells(_Before, _After)));
}
