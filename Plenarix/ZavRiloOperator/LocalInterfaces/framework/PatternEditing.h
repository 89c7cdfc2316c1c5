#pragma once
#include <vector>

class ZavfynLiveContext;
class ZavfynPatternRefFollower;
class ZavfynSingleModifyFaceContext;
class ZavPersistentBody;
class ZavRiloShapeSingleModifyFaceImpl;

// What an edit of one domain does for the patterns that it touches on one instance: the same edit on the pattern's
// reference, before its own; and afterwards the other instances, unless somebody else builds them from the reference.
//
//   patterns.RunDealWithPatternReference();   // refuses what the pattern could not follow
//   … the edit …
//   patterns.UpdateFollowers();
//   patterns.RepeatOnOtherInstances(result);
class PatternEditing {
 public:
  PatternEditing(ZavRiloShapeSingleModifyFaceImpl& op, ZavfynSingleModifyFaceContext& context)
      : _Operator(op), _Context(context) {}

  // -1 leaves the references alone in the next run.
  void SetDealWithPatternReference(int mode) { _DealWithPatternReference = mode; }
  // The operator works on the reference of a pattern too.
  bool GetComputeWithReferenceEdition() const { return _ComputeWithReferenceEdition; }
  bool SomePatternToRedo() const;  // the edit touches one

  void RunDealWithPatternReference();
  void UpdateFollowers();
  // An instance that changed alone would break its pattern: null, with an error, when the others cannot follow.
  void RepeatOnOtherInstances(ZavPersistentBody*& body);
  // The same for the best result of an interrupted run.
  void RunOnlyMovingFacesForBestResult();

 private:
  using Followers = std::vector<ZavfynPatternRefFollower*>;
  Followers GetEditedPatterns() const;  // on their references
  void ComputePatternRefFollowers();
  void RunOnNewReference(ZavfynPatternRefFollower& follower);

  ZavRiloShapeSingleModifyFaceImpl& _Operator;
  ZavfynSingleModifyFaceContext& _Context;
  int _DealWithPatternReference = 0;
  bool _ComputeWithReferenceEdition = false;
  Followers _ToRepeat;  // edited on one instance, with nobody who builds the others
};
