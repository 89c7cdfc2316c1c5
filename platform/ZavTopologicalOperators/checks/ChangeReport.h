#pragma once
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "ZavListPtrTypes.h"

class ZavPersistentBody;

// What an operation made of a body: the facts, found by the first who asks, once for all who judge the result. Looks at
// what changed, not at the whole body. Whether that is right says an `Expectation`.
//
//   const ChangeReport change(before, after);
//   if (!change.GetLostContacts().empty()) …
class ChangeReport {
 public:
  using Faces = ZavListPtrZavFace;

  // With the edits between them known, or else by the place of each face.
  ChangeReport(ZavPersistentBody& before, ZavPersistentBody& after);
  ChangeReport(const ZavBody& before, const ZavBody& after);
  ~ChangeReport();
  const ZavBody& GetBefore() const { return _Before; }
  const ZavBody& GetAfter() const { return _After; }

  // --- Faces of the body before; both lists leave out what the body after holds as it was --------------------------
  const Faces& GetGone() const;     // nothing stands in their place
  const Faces& GetChanged() const;  // something does
  // What became of them, or what they came from.
  const Faces& ImagesOf(ZavFace* face) const;
  Faces ImagesOf(const Faces& faces) const;
  Faces OriginsOf(const Faces& faces) const;

  // --- Volumes ----------------------------------------------------------------------------------------------------
  // A volume of the body before, and those of the body after that have its faces now: none where it is gone, several
  // where it fell apart. Volumes that became one name the same.
  struct Volume {
    ZavCell* before;
    ZavListPtrZavCell after;
  };
  const std::vector<Volume>& GetVolumes() const;
  // Two volumes that shared a wall, and what they shared.
  struct Contact {
    const Volume *one, *other;
    Faces walls;
  };
  std::vector<Contact> GetJoined() const;        // one volume now
  std::vector<Contact> GetLostContacts() const;  // they touch no more

  // --- Material ---------------------------------------------------------------------------------------------------
  // How much more the body holds, and how much larger its skin is: sooner than by measuring both as a whole.
  double GetVolumeGained() const;
  double GetAreaGained() const;
  // Whether new faces are not sound or run through others, or a void got out of the solid. Takes longest of all. A body
  // that was like that before, where it has changed, may stay so.
  bool IsSpoilt() const;

  struct Kernel;
  const Kernel& GetKernel() const;

 private:
  struct Pieces;
  const Faces& GetNew() const;  // of the body after
  void FindFaces() const;
  using VolumesByFace = std::unordered_map<const ZavFace*, ZavListPtrZavCell>;
  VolumesByFace NewVolumesByFace() const;  // of the body after
  const Pieces& GetPieces() const;
  ZavListPtrZavCell FindByWalls(const Volume& volume, const ZavListPtrZavCell& others) const;

  ZavPersistentBody *const _From = nullptr, *const _To = nullptr;
  const ZavBody &_Before, &_After;
  mutable std::unordered_map<const ZavFace*, Faces> _Images;
  mutable std::unique_ptr<const Kernel> _Kernel;
  mutable std::unique_ptr<const Pieces> _Pieces;
  mutable bool _HasFaces = false;
  mutable Faces _Gone, _Changed;
  mutable std::optional<Faces> _New;
};
