#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "ZavListPtrTypes.h"

// What an operation made of a body: the facts, found by the first who asks, once for all who judge the result. Looks at
// what changed, not at the whole body. Whether that is right says an `Expectation`.
//
//   const ChangeReport change(before, after, [&](ZavFace* face) { return journal.ImagesOf(face); });
//   if (!change.GetLostContacts().empty()) …
class ChangeReport {
 public:
  using Faces = ZavListPtrZavFace;
  // What became of a face that only the body before holds: nothing where it is gone.
  using Images = std::function<Faces(ZavFace*)>;

  ChangeReport(const ZavBody& before, const ZavBody& after, Images images = {});
  ~ChangeReport();
  const ZavBody& GetBefore() const { return _Before; }
  const ZavBody& GetAfter() const { return _After; }

  // --- Faces of the body before; both lists leave out what the body after holds as it was --------------------------
  const Faces& GetGone() const;     // nothing stands in their place
  const Faces& GetChanged() const;  // something does
  Faces ImagesOf(ZavFace* face) const;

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
  void FindFaces() const;
  const Pieces& GetPieces() const;

  const ZavBody &_Before, &_After;
  const Images _Images;
  mutable std::unique_ptr<const Kernel> _Kernel;
  mutable std::unique_ptr<const Pieces> _Pieces;
  mutable bool _HasFaces = false;
  mutable Faces _Gone, _Changed;
};
