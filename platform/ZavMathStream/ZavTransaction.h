#pragma once

// A stretch of work that inner operators can find: whether they may be interrupted, and who shows the progress. Lives
// on the stack of the operator that opens it.
//
//   ZavTransaction run(ZavTransaction::Run);
//   ...
//   if (ZavTransaction* outer = ZavTransaction::TrueSearch(ZavTransaction::Run)) outer->SetNoInterruptMode(true);
class ZavTransaction {
 public:
  static constexpr int Run = 0x4000;

  explicit ZavTransaction(int kind);
  ~ZavTransaction();
  ZavTransaction(const ZavTransaction&) = delete;
  ZavTransaction& operator=(const ZavTransaction&) = delete;

  // The innermost of its kind in this thread, or null.
  static ZavTransaction* TrueSearch(int kind, bool = false);

  bool SetNoInterruptMode(bool on);  // the mode before
  bool GetNoInterruptMode() const { return _NoInterrupt; }

  // The progress belongs to one operator at a time.
  bool IsProgressValueLocked(int& identifier) const { return identifier = _ProgressOwner, _ProgressOwner != 0; }
  bool LockProgressValue(int identifier);  // false when another one has it
  void ReleaseProgressValue(int identifier);

 private:
  int _Kind;
  ZavTransaction* _Outer;
  bool _NoInterrupt = false;
  int _ProgressOwner = 0;
};
