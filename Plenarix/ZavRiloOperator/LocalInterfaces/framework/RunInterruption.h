#pragma once

class ZavRiloShapeSingleModifyFaceImpl;

// What becomes of the run of an operator when somebody asks it to stop: it ends at the next checkpoint, with the best
// result that it has where the caller wants one.
class RunInterruption {
 public:
  explicit RunInterruption(ZavRiloShapeSingleModifyFaceImpl& op) : _Op(op) {}

  bool IsAskedAt(int checkpoint) const;
  void ReportAt(int checkpoint) const;  // what a stop made of the run, for whoever reads the trace
  void LeaveAt(int checkpoint) const;   // throws when somebody asked
  bool MayLeavePart() const;            // whether the caller takes the best result that there was
  // Steps are those of GetForceBestResultMode; 0 for none.
  bool IsBestResultRequired(int step) const;
  // A preview that had to make do with moving faces is followed by previews that do so at once.
  bool ForcesOnlyMovingFaces() const;
  [[noreturn]] void LeaveWithMovingFaces() const;

 private:
  ZavRiloShapeSingleModifyFaceImpl& _Op;
};
