#pragma once
#include <optional>
#include <vector>

#include "ZavBodyOperator.h"

inline namespace kernel {
struct KernelResult;
}

// Offsets faces of a solid along their normals; the faces around them are extended or trimmed. Positive distances add
// material: a boss of radius 10 offset by 2 has radius 12. A skin that is offset as a whole, by its default value,
// gives a new one beside it.
class ZavThick : public ZavBodyOperator {
 public:
  ZavThick(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  void Append(const ZavListPtrZavFace& faces, double distance) { _Offsets.push_back({faces, distance}); }
  // The one offset is of all that lies inside a hollow solid, so far from its outside: where that can be hollowed anew,
  // recesses come and go with the thickness of the wall.
  void SetWall(double thickness) { _Wall = thickness; }
  bool HasHollowedAnew() const { return _HasHollowedAnew; }
  // Of every face that no Append names; 0, which leaves them, unless set.
  void SetDefaultOffsetValue(double distance) { _Default = distance; }
  // What the journal says of the faces of a skin that is offset as a whole: that they have changed (the default), or
  // that new ones were made from them.
  void SetJournalTypeForFaceOffset(ZavJournalType type) { _JournalType = type; }
  // As for moved faces (ZavTopMoveFaces). Default: off.
  void SetBevelsFollow(bool follow) { _BevelsFollow = follow; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Offset {
    ZavListPtrZavFace faces;
    double distance;
  };
  std::optional<ZavMathVector> FindMove(const std::vector<Offset>& offsets) const;
  KernelResult OffsetTogether(const std::vector<Offset>& offsets, const KernelResult& from,
                              bool onlyOrderly = false) const;
  bool RunOnSmoothly(const std::vector<Offset>& offsets) const;
  bool AreApart(const std::vector<Offset>& offsets) const;
  std::optional<KernelResult> OffsetOneByOne(const std::vector<Offset>& offsets) const;

  ZavBody* _Body;
  std::vector<Offset> _Offsets;
  double _Default = 0;
  std::optional<double> _Wall;
  bool _BevelsFollow = false, _HasHollowedAnew = false;
  ZavJournalType _JournalType = ZavJournal_Modification;
};
