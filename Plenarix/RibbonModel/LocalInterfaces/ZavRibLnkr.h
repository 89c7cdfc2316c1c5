#pragma once
#include <set>

#include "ZavHashTable.h"
#include "ZavRibMeeting.h"
#include "ZavRibPhoto.h"

// Decides at every edge between two ribbons which of them goes first, and links the ribbons and their bundles
// accordingly. Each edge is judged once for each kind of reason. Every operation takes the bundles on both sides and
// tells whether it linked them.
class ZavRibLnkr : public ZavRibPhoto {
 public:
  explicit ZavRibLnkr(ZavRibContainer* container);

  bool LinkNtch(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge);  // one ribbon is cut out by the other
  bool LinkPpln(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge);  // they roll on parallel planes
  bool LinkRSCO(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge);  // built in one go
  bool LinkSRad(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge);  // the smaller radius goes first
  bool LinkStep(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge);  // one runs smoothly into the other
  bool LinkTrtg(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge);  // tritangent ones wait

 private:
  using Meeting = ZavRibMeeting;
  struct Kind;
  using Edges = ZavHashTable<ZavTopRibEdg>;
  bool Meet(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge, Edges& judged, Meeting& meeting) const;
  static bool IsLinked(const Meeting& meeting, const Kind& kind);
  static bool Link(const Meeting& meeting, const Kind& kind, const ZavRibBone* first);

  bool CheckNotch(ZavRibBone* notched, ZavRibBone* other, const ZavTopRibEdg* edge) const;
  bool IsNotchVertex(const ZavTopRibVtx* vertex, const ZavRibBone* notched, const ZavRibBone* other,
                     const ZavTopRibEdg* edge) const;
  ZavRibBone* FindPplnWinner(const Meeting& meeting);
  ZavRibBone* FindStepWinner(ZavRibBone* a, ZavRibBone* b) const;
  static int CountFacesBeyond(const ZavRibBone* ring, const ZavRibBone* other);
  bool LinkTritangentPair(const Meeting& meeting);

  Edges _Ntch, _Ppln, _RSCO, _SRad, _Step, _Trtg;
  std::set<std::pair<const ZavRibBone*, const ZavRibBone*>> _StepPairs;
  int _PhotoLevel;
};
