#pragma once
#include <functional>

#include "ZavListPtrTypes.h"
#include "ZavRfoObj.h"

class ZavMathPlane;

// Ribbons and corners that were built in one go. Every ribbon starts in a bundle of its own; bundles grow across
// corners, and checks take out those that cannot come next. A bundle that is no longer valid never becomes valid again.
class ZavRfoBFil : public ZavRfoBFilBase {
 public:
  explicit ZavRfoBFil(ZavRfoContainer* container) : ZavRfoBFilBase(container, Bundle) {}
  ZavRfoBFil* CastToBFil() override { return this; }

  // --- Members. A ribbon is in one bundle only ------------------------------------------------------------------
  void AddRibbon(ZavRfoRibbon* ribbon);
  void RemoveRibbon(ZavRfoRibbon* ribbon);
  void Merge(ZavRfoBFil* other);  // while this bundle grows
  bool Contains(ZavRfoRibbon* ribbon) const;
  // From 1, null past the end; while the bundle grows, what it found so far follows.
  ZavRfoBone* GetBone(int i) const { return GetMember(_RBones, _New.bones, i); }
  ZavRfoJoin* GetJoin(int i) const { return GetMember(_RJoins, _New.joins, i); }
  int GetNbBones() const { return _RBones.Size(); }
  int GetNbJoins() const { return _RJoins.Size(); }
  bool IsEmpty() const { return _RBones.IsEmpty() && _RJoins.IsEmpty(); }
  bool HasBifurcationJoins() const { return !_RJBifs.IsEmpty(); }
  int GetNbFaces() const;
  ZavRfoBone* GetBoneOnFace(const ZavTopRfoFac* face) const;
  // Replace the list.
  void GetManifolds(ZavListPtrZavDeclarativeManifold& manifolds) const;
  void GetFaceWrappers(ZavListPtrZavTopRfoFac& faces) const;

  bool IsValid() const { return _Valid; }
  void Invalidate() { _Valid = false; }
  bool IsMerged() const { return _Merged; }
  void SetMerged() { _Merged = true; }
  void SetBoss(ZavRfoBoss* boss);  // once
  void SetStiffener(ZavRfoStif* stiffener);
  void SetBifurcationFace(ZavTopRfoFac* face);

  // --- Skin -----------------------------------------------------------------------------------------------------
  void CreateSkin();
  void UpdateSkin();
  bool IsClosed();  // a ring
  bool SkinContainsFace(const ZavTopRfoFac* face) const;

  // --- Which bundle goes first, by kind of reason. "Hi" ones go before this one, "Lo" ones after it -------------
  void AddRSCO(ZavRfoBFil* other) { _RSCO.AppendIfAbsent(other); }
  bool IsRSCO(const ZavRfoBFil* other) const { return _RSCO.Contains(other); }
  void AddStepLo(ZavRfoBFil* other) { Link(_StepLo, other); }
  void AddStepHi(ZavRfoBFil* other) { Link(_StepHi, other); }
  void AddPplnLo(ZavRfoBFil* other) { Link(_PplnLo, other); }
  void AddPplnHi(ZavRfoBFil* other) { Link(_PplnHi, other); }
  void AddTrtgLo(ZavRfoBFil* other) { Link(_TrtgLo, other); }
  void AddTrtgHi(ZavRfoBFil* other) { Link(_TrtgHi, other); }
  void AddSRadLo(ZavRfoBFil* other) { Link(_SRadLo, other); }
  void AddSRadHi(ZavRfoBFil* other) { Link(_SRadHi, other); }
  void AddNtchLo(ZavRfoBFil* other) { Link(_NtchLo, other); }
  void AddNtchHi(ZavRfoBFil* other) { Link(_NtchHi, other); }
  void AddCascadeNext(ZavRfoBFil* lower) { Link(_CascNext, lower); }
  void AddCascadePrev(ZavRfoBFil* upper);
  bool IsCascadePrev(const ZavRfoBFil* upper) const { return _CascPrev.Contains(upper); }
  bool HasCascadePrev() const { return !_CascPrev.IsEmpty(); }
  void TracePriorityLinks();  // of those that contradict each other
  // Judge every edge between the bundle and its neighbours.
  void LinkCascades();
  void LinkNtch();
  void LinkPpln();
  void LinkRSCO();
  void LinkSRad();
  void LinkStep();
  void LinkTrtg();

  // --- Growth and checks. Each comes once, in the order of the steps; a bundle that failed one is passed over later
  // ---
  enum Step : int {
    None,
    LoneBoneCheck,
    StepCheck,
    RSCOCheck,
    PplnCheck,
    TrtgCheck,
    SRadCheck,
    NtchCheck,
    BifurcationPropagation,
    Propagation,
    FeaturePropagation,  // around a boss, along a stiffener or a support face; only at first
    NeighbourBones,
  };
  void CheckLoneBone();
  void CheckStep();
  void CheckRSCO();  // takes in the ribbons of the same rank
  void CheckPpln();
  void CheckTrtg();
  void CheckSRad();
  void CheckNtch();
  void CheckJoinsOnly();
  void Propagate();               // over all corners
  void PropagateAtBifurcation();  // not over corners where three equal ribbons meet; these are remembered
  void MergeAtBifurcation();      // with the bundles on the bifurcation face
  void FlushBifurcationJoins();
  bool IsPropagationPending(int step) const;  // of the two propagations

  void PropagateBoss();
  int PropagateStiffener();  // 0 on success
  int PropagateStiffenerCross();
  int AddEndJoins();  // corners that lead nowhere else; gives their number
  void PropagateCascade();
  bool PropagateOnSupportFace(ZavTopRfoFac* support);     // false when it could not run
  int AddNeighbourBonesOnSupport(ZavTopRfoFac* support);  // gives their number
  void MarchBoss();                                       // opens a ring around a boss where it was built last

  // --- Shape ----------------------------------------------------------------------------------------------------
  ZavListPtrZavTopRfoFac GetCommonSupportFaces() const;  // at most two
  int GetConvexity() const;                              // 1 or -1, 2 for both, 8 for an undecided ribbon
  bool HasTritangentBone() const;
  bool GetLoneBoneEnds(ZavTopRfoFac*& first, ZavTopRfoFac*& second, ZavMathPlane& middle) const;
  // Ribbons between a cone and another face: the cones, and the others in parallel.
  void GetConeSupportPairs(ZavListPtrZavTopRfoFac& cones, ZavListPtrZavTopRfoFac& others,
                           bool planesOnly = false) const;

 private:
  template <class T>
  T* GetMember(const ZavListPtr<T>& members, const ZavListPtr<T>& found, int i) const {
    return i <= members.Size() ? members[i] : i <= members.Size() + found.Size() ? found[i - members.Size()] : nullptr;
  }
  // Runs a step of growth: all that it finds is taken in, or nothing when it throws or answers false.
  bool Grow(const std::function<bool()>& body);
  void AddOnce(ZavRfoRibbon* ribbon) {
    if (!Contains(ribbon)) AddRibbon(ribbon);
  }
  void TakeIn(ZavRfoRibbon* ribbon);
  void RequireMembers() const;
  bool Enter(Step step);
  void Spread(Step step);
  void CheckHi(Step step, bool (ZavRfoBone::*hasHi)() const);
  void Link(ZavListPtrZavRfoBFil& links, ZavRfoBFil* other);
  void LinkAll(void (ZavTopRfoSki::*check)(const ZavTopRfoWir*));
  bool EndsInConvexCorners();
  ZavListPtrZavRfoJoin MarchRing(ZavTopRfoWir& wire);
  ZavListPtrZavRfoJoin MarchCrossJoints(ZavTopRfoWir& wire);
  void FindNeighbourBoneOnSupport(ZavTopRfoFac* support, ZavTopRfoFac* end, ZavRfoBone* bone,
                                  ZavListPtrZavRfoBone& found) const;

  ZavListPtrZavRfoBone _RBones;
  ZavListPtrZavRfoJoin _RJoins, _RJBifs;
  struct Found {
    ZavListPtrZavRfoBone bones;
    ZavListPtrZavRfoJoin joins;
  } _New;
  bool _Growing = false;
  int _Step = None, _LastPropagation = None;
  bool _Valid = true, _Merged = false, _SkinUpToDate = false;
  ZavTopRfoFac* _BifFace = nullptr;
  ZavRfoBoss* _Boss = nullptr;
  ZavRfoStif* _Stif = nullptr;
  ZavTopRfoSki* _Skin = nullptr;
  ZavListPtrZavRfoBFil _CascPrev, _CascNext, _RSCO, _StepLo, _StepHi, _PplnLo, _PplnHi, _TrtgLo, _TrtgHi, _SRadLo,
      _SRadHi, _NtchLo, _NtchHi;
};
