#pragma once
#include <vector>

#include "ZavHashTable.h"
#include "ZavRfoLists.h"
#include "ZavRibMeeting.h"

// Finds fillets that run down onto others, as where the round of an upper step meets that of a lower one, and the
// bundles at the top of these cascades: they were built last.
class ZavRfoCasc : public ZavRibCascades {
 public:
  explicit ZavRfoCasc(ZavRibContainer* container) : ZavRibCascades(container, Cascade) {}

  // Judges a convex edge between two bundles, once; true when one of them lies over the other.
  bool CheckEdge(ZavRibBFil* a, ZavRibBFil* b, ZavTopRfoEdg* edge) override;
  void ComputeResult();
  const ZavListPtrZavRibBFil& GetResult() const { return _Result; }
  void Propagate();

 private:
  struct Found {
    ZavRibBFil* upper;
    ZavTopRfoFac *first, *second;  // supports of the lower and of the upper fillet
  };
  struct Rail {  // a smooth border along a support, and the end at which it was met
    ZavTopRfoEdg* edge = nullptr;
    ZavTopRfoVtx* vertex = nullptr;
  };
  bool Record(ZavRibBFil* upper, ZavRibBFil* lower, ZavTopRfoFac* first, ZavTopRfoFac* second);
  bool CheckStraight(const ZavRfoMeeting& meeting);
  bool CheckSide(const ZavRfoMeeting& meeting);
  bool CheckCross(const ZavRfoMeeting& meeting);
  bool CheckSingleEdge(const ZavRfoMeeting& meeting);
  bool CheckStaircase(const ZavRfoMeeting& meeting);
  bool CheckCorner(const ZavRfoMeeting& meeting);
  bool RecordAlongRails(const ZavRfoMeeting& upperFirst, const Rail& upperRail, const Rail& lowerRail,
                        const ZavTopRfoFac* beside);
  ZavTopRfoFac* FindSupportBeside(ZavRfoBone* bone, const ZavTopRfoFac* face, const ZavTopRfoFac* except);
  // Four faces around the vertex, all of the two bundles.
  static bool IsFourFaceVertex(const ZavTopRfoVtx* vertex, const ZavRfoMeeting& meeting);
  bool IsStepVertex(const ZavTopRfoVtx* vertex, const ZavRfoMeeting& meeting) const;
  static ZavTopRfoEdg* FindNextStep(const ZavTopRfoVtx* stepVertex, const ZavTopRfoEdg* from);

  ZavHashTable<ZavTopRfoEdg> _Judged;
  std::vector<Found> _Found;
  ZavListPtrZavRibBFil _Result;
};
