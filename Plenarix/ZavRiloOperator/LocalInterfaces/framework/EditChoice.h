#pragma once
#include "EditWays.h"

// Tries the ways of an edit one after the other. The first one whose result lacks nothing wins, else the best one. What
// that one lacks is named in the warning; without any, the first refusal stands. The winner stays with the operator, so
// that a further run, as when a user drags, need not prepare it again.
class EditChoice {
 public:
  EditChoice(ZavRiloShapeSingleModifyFaceImpl& op, EditWays& ways) : _Op(op), _Ways(ways) {}
  int Run();  // 0 on success

 private:
  int Answer() const;
  void Run(EditWay way, bool isLast, double most) const;
  void Judge(EditTry& now, bool hasOthers) const;  // other ways to compare it with
  void Refuse(EditTry& now) const;                 // for its faults
  void WarnOf(const EditFaults& faults) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  EditWays& _Ways;
};
