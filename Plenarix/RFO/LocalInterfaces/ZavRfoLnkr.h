#pragma once
#include <set>

#include "ZavHashTable.h"
#include "ZavRfoMeeting.h"
#include "ZavRfoPhoto.h"

// Decides at every edge between two ribbons which of them goes first, and links the ribbons and their bundles
// accordingly. Each edge is judged once for each kind of reason. Every operation takes the bundles on both sides and
// tells whether it linked them.
class ZavRfoLnkr : public ZavRfoPhoto {
 public:
  explicit ZavRfoLnkr(ZavRfoContainer* container);

  bool LinkNtch(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge);  // one ribbon is cut out by the other
  bool LinkPpln(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge);  // they roll on parallel planes
  bool LinkRSCO(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge);  // built in one go
  bool LinkSRad(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge);  // the smaller radius goes first
  bool LinkStep(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge);  // one runs smoothly into the other
  bool LinkTrtg(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge);  // tritangent ones wait

 private:
  using Meeting = ZavRfoMeeting;
  struct Kind;
  using Edges = ZavHashTable<ZavTopRfoEdg>;
  bool Meet(ZavRfoBFil* a, ZavRfoBFil* b, ZavTopRfoEdg* edge, Edges& judged, Meeting& meeting) const;
  static bool IsLinked(const Meeting& meeting, const Kind& kind);
  static bool Link(const Meeting& meeting, const Kind& kind, const ZavRfoBone* first);

  bool CheckNotch(ZavRfoBone* notched, ZavRfoBone* other, const ZavTopRfoEdg* edge) const;
  bool IsNotchVertex(const ZavTopRfoVtx* vertex, const ZavRfoBone* notched, const ZavRfoBone* other,
                     const ZavTopRfoEdg* edge) const;
  ZavRfoBone* FindPplnWinner(const Meeting& meeting);
  ZavRfoBone* FindStepWinner(ZavRfoBone* a, ZavRfoBone* b) const;
  static int CountFacesBeyond(const ZavRfoBone* ring, const ZavRfoBone* other);
  bool LinkTritangentPair(const Meeting& meeting);

  Edges _Ntch, _Ppln, _RSCO, _SRad, _Step, _Trtg;
  std::set<std::pair<const ZavRfoBone*, const ZavRfoBone*>> _StepPairs;
  int _PhotoLevel;
};
