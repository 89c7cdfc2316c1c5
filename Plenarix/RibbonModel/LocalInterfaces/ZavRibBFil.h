#pragma once
#include <functional>

#include "ZavListPtrTypes.h"
#include "ZavRibObj.h"

class ZavMathPlane;

// Ribbons and corners that were built in one go. Every ribbon starts in a bundle of its own; bundles grow across
// corners, and checks take out those that cannot come next. A bundle that is no longer valid never becomes valid again.
class ZavRibBFil : public ZavRibBFilBase {
 public:
  explicit ZavRibBFil(ZavRibContainer* container);
  ZavRibBFil* CastToBFil() override { return this; }

  // --- Members. A ribbon is in one bundle only ------------------------------------------------------------------
  void AddRibbon(ZavRibRibbon* ribbon);
  void RemoveRibbon(ZavRibRibbon* ribbon);
  void Merge(ZavRibBFil* other);  // while this bundle grows
  bool Contains(ZavRibRibbon* ribbon) const;
  // Walks over the members, each from its reset to null. Within a transaction what was found so far follows, also what
  // is added during the walk. The bundle keeps one place for each kind of walk.
  void ResetBoneIterator() const { _BoneCursor = 0; }
  void ResetJoinIterator() const { _JoinCursor = 0; }
  void ResetRibbonIterator() const { _RibbonCursor = 0; }
  ZavRibBone* NextBone() const { return GetBone(Advance(_BoneCursor)); }
  ZavRibJoin* NextJoin() const { return GetJoin(Advance(_JoinCursor)); }
  ZavRibRibbon* NextRibbon() const;  // bones, then joints
  int GetNbBones() const { return _RBones.Size(); }
  int GetNbJoins() const { return _RJoins.Size(); }
  bool IsEmpty() const { return _RBones.IsEmpty() && _RJoins.IsEmpty(); }
  bool HasBifurcationJoins() const { return !_RJBifs.IsEmpty(); }
  int GetNbFaces() const;
  ZavRibBone* GetBoneOnFace(const ZavTopRibFac* face) const;
  // Replace the list.
  void GetManifolds(ZavListPtrZavDeclarativeManifold& manifolds) const;
  void GetFaceWrappers(ZavListPtrZavTopRibFac& faces) const;

  bool IsValid() const { return _Valid; }
  void Invalidate() { _Valid = false; }
  bool IsMerged() const { return _Merged; }
  void SetMerged() { _Merged = true; }
  void SetBifurcationFace(ZavTopRibFac* face);

  // --- Transactions. What is added within one comes in with its commit, all or nothing --------------------------
  void BeginTrans();
  bool Commit();  // false, and nothing comes in, when something was a member already
  void Rollback();
  void EndTrans();  // after a commit or a rollback

  // --- Skin -----------------------------------------------------------------------------------------------------
  void CreateSkin();
  void UpdateSkin();
  bool IsClosed();  // a ring
  bool SkinContainsFace(const ZavTopRibFac* face) const;

  // --- Which bundle goes first, by kind of reason. "Hi" ones go before this one, "Lo" ones after it -------------
  void AddRSCO(ZavRibBFil* other) { _RSCO.AppendIfAbsent(other); }
  bool IsRSCO(const ZavRibBFil* other) const { return _RSCO.Contains(other); }
  void AddStepLo(ZavRibBFil* other) { Link(_StepLo, other); }
  void AddStepHi(ZavRibBFil* other) { Link(_StepHi, other); }
  void AddPplnLo(ZavRibBFil* other) { Link(_PplnLo, other); }
  void AddPplnHi(ZavRibBFil* other) { Link(_PplnHi, other); }
  void AddTrtgLo(ZavRibBFil* other) { Link(_TrtgLo, other); }
  void AddTrtgHi(ZavRibBFil* other) { Link(_TrtgHi, other); }
  void AddSRadLo(ZavRibBFil* other) { Link(_SRadLo, other); }
  void AddSRadHi(ZavRibBFil* other) { Link(_SRadHi, other); }
  void AddNtchLo(ZavRibBFil* other) { Link(_NtchLo, other); }
  void AddNtchHi(ZavRibBFil* other) { Link(_NtchHi, other); }
  void AddCascadeNext(ZavRibBFil* lower) { Link(_CascNext, lower); }
  void AddCascadePrev(ZavRibBFil* upper);
  bool IsCascadePrev(const ZavRibBFil* upper) const { return _CascPrev.Contains(upper); }
  bool HasCascadePrev() const { return !_CascPrev.IsEmpty(); }
  bool HasCascadeNext() const { return !_CascNext.IsEmpty(); }
  void BuildGlobalPriorityLinks();        // of all kinds but parallel planes, once; for bundles without cascade
  void CheckGlobalPriorityLinks() const;  // tells which of them contradict each other
  // Judge every edge between the bundle and its neighbours.
  void LinkCascades();
  void LinkNtch();
  void LinkPpln();
  void LinkRSCO();
  void LinkSRad();
  void LinkStep();
  void LinkTrtg();

  // --- Growth and checks. Each comes once, in the order of the steps; a bundle that failed one is passed over later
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

  void PropagateCascade();
  bool PropagateOnSupportFace(ZavTopRibFac* support);     // false when it could not run
  int AddNeighbourBonesOnSupport(ZavTopRibFac* support);  // gives their number

  // --- Shape ----------------------------------------------------------------------------------------------------
  ZavListPtrZavTopRibFac GetCommonSupportFaces() const;  // at most two
  int GetConvexity() const;                              // 1 or -1, 2 for both, 8 for an undecided ribbon
  bool HasTritangentBone() const;
  bool GetLoneBoneEnds(ZavTopRibFac*& first, ZavTopRibFac*& second, ZavMathPlane& middle) const;
  // Ribbons between a cone and another face, or a plane: the cones, and the others in parallel.
  void GetConeSupportPairs(ZavListPtrZavTopRibFac& cones, ZavListPtrZavTopRibFac& others) const {
    GetConePairs(cones, others, false);
  }
  void GetConePlaneSupportPairs(ZavListPtrZavTopRibFac& cones, ZavListPtrZavTopRibFac& planes) const {
    GetConePairs(cones, planes, true);
  }

 protected:
  // Runs a step of growth in a transaction. It fails when it throws or answers false.
  bool Grow(const std::function<bool()>& body);
  void AddOnce(ZavRibRibbon* ribbon) {
    if (!Contains(ribbon)) AddRibbon(ribbon);
  }
  void RequireMembers() const;

  ZavListPtrZavRibBone _RBones;
  ZavListPtrZavRibJoin _RJoins;
  int _Step = None;
  bool _Valid = true, _SkinUpToDate = false;
  ZavTopRibSki* _Skin = nullptr;

 private:
  template <class T>
  static T* GetMember(const ZavListPtr<T>& members, const ZavListPtr<T>& found, int i) {
    return i <= members.Size() ? members[i] : i <= members.Size() + found.Size() ? found[i - members.Size()] : nullptr;
  }
  ZavRibBone* GetBone(int i) const { return GetMember(_RBones, _Trans.bones, i); }
  ZavRibJoin* GetJoin(int i) const { return GetMember(_RJoins, _Trans.joins, i); }
  int Advance(int& cursor) const {
    if (cursor < 0) ThrowInvalidInput();
    return ++cursor;
  }
  void TakeIn(ZavRibRibbon* ribbon);
  void GetConePairs(ZavListPtrZavTopRibFac& cones, ZavListPtrZavTopRibFac& others, bool planesOnly) const;
  bool Enter(Step step);
  void Spread(Step step);
  void CheckHi(Step step, bool (ZavRibBone::*hasHi)() const);
  void Link(ZavListPtrZavRibBFil& links, ZavRibBFil* other);
  void LinkAll(void (ZavTopRibSki::*check)(const ZavTopRibWir*));
  void FindNeighbourBoneOnSupport(ZavTopRibFac* support, ZavTopRibFac* end, ZavRibBone* bone,
                                  ZavListPtrZavRibBone& found) const;

  ZavListPtrZavRibJoin _RJBifs;
  struct Found {
    ZavListPtrZavRibBone bones;
    ZavListPtrZavRibJoin joins;
    bool IsEmpty() const { return bones.IsEmpty() && joins.IsEmpty(); }
  } _Trans;
  bool _TransState = false;
  mutable int _BoneCursor = -1, _JoinCursor = -1, _RibbonCursor = -1;
  int _LastPropagation = None;
  bool _Merged = false;
  ZavTopRibFac* _BifFace = nullptr;
  ZavListPtrZavRibBFil _CascPrev, _CascNext, _RSCO, _StepLo, _StepHi, _PplnLo, _PplnHi, _TrtgLo, _TrtgHi, _SRadLo,
      _SRadHi, _NtchLo, _NtchHi, _GlobalLo, _GlobalHi, _GlobalSm;
};
