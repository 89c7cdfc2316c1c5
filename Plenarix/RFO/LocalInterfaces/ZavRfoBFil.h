#pragma once
#include "ZavRfoLists.h"
#include "ZavRibBFil.h"

// A bundle of fillets that may run around a boss or along a stiffener. All bundles of an order are such.
class ZavRfoBFil : public ZavRibBFil {
 public:
  using ZavRibBFil::ZavRibBFil;
  static ZavRfoBFil* Of(ZavRibBFil* bundle) { return static_cast<ZavRfoBFil*>(bundle); }

  void SetBoss(ZavRfoBoss* boss);  // once
  void SetStiffener(ZavRfoStif* stiffener);

  void PropagateBoss();
  // Joins an open ring around a boss whose two ends have corners that touch in a point. These become a pair.
  bool CloseBossRing();
  bool FindPairedJoin(ZavRfoJoin*& joint);  // two pairs make the bundle invalid
  void MarchBoss();                         // opens a ring around a boss where it was built last
  int PropagateStiffener();                 // 0 on success
  int PropagateStiffenerCross();
  int AddEndJoins();  // corners that lead nowhere else; gives their number

 private:
  bool EndsInConvexCorners();
  bool CheckJoinFaceNeighbours(const ZavTopRfoFac* face, const ZavRfoBone* bone, const ZavRfoBone*& common) const;

  // Each opens the ring at its lowest corners; the first gives their number.
  int MarchRing();
  void MarchPairedJoints();
  void MarchCrossJoints();
  ZavTopRfoWir* FindBossWire();  // the border along the boss; null, and the bundle is invalid, when there are not two
  void MissMarch();
  int Open(const ZavListPtrZavRfoJoin& lowest);

  ZavRfoBoss* _Boss = nullptr;
  ZavRfoStif* _Stif = nullptr;
  bool _MarchFirstMiss = true;  // the next march that fails makes the bundle invalid
};
