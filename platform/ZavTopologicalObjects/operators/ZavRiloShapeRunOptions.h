#pragma once

class ZavHoxOutput;
class ZavMathStream;

// How one run of an interactive edit differs from the others. A caller that runs an operator once needs none.
class ZavRiloShapeRunOptions {
 public:
  // The last, final run of an operator that was run as a preview before. Default: no.
  void SetLastRun(bool last) { _LastRun = last; }
  bool IsLastRun() const { return _LastRun; }
  // An interrupted run shall leave the best result that it had. Default: no.
  void SetBestResultAsked(bool asked) { _BestResultAsked = asked; }
  bool IsBestResultAsked() const { return _BestResultAsked; }
  // Complains when the operator dies while these options are still set. Default: no.
  void SetCheckAtDeletion(bool check) { _CheckAtDeletion = check; }
  bool IsCheckedAtDeletion() const { return _CheckAtDeletion; }
  // Kept by the operator from one run to the next.
  void SetPreviousRunInterrupted(bool interrupted) { _PreviousRunInterrupted = interrupted; }
  bool IsPreviousRunInterrupted() const { return _PreviousRunInterrupted; }

  bool HasDefaultValues() const {
    return !_LastRun && !_BestResultAsked && !_CheckAtDeletion && !_PreviousRunInterrupted;
  }
  void Dump(ZavHoxOutput& output) const;
  void Stream(ZavMathStream& stream) const;
  void UnStream(ZavMathStream& stream);

 private:
  bool _LastRun = false, _BestResultAsked = false, _CheckAtDeletion = false, _PreviousRunInterrupted = false;
};
