#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavString.h"
#include "ZavTopData.h"

class ZavDRepBehavior;
class ZavHoxDiagnosis;
class ZavHoxOutput;
class ZavHoxXJWScaleManager;
class ZavMathStream;
class ZavTopCheckJournal;

// What an operator does and holds, behind the front that callers see. Derived classes compute in RunOperator and hand
// the body over with SetResult; what became of the cells goes into the journal of the top data.
class ZavExtTopOperator : public ZavHoxVirtual {
 public:
  ZavExtTopOperator(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration);
  ~ZavExtTopOperator() override;

  virtual int RunOperator() = 0;  // 0 on success

  ZavGeoFactory* GetFactory() const { return _Factory; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  virtual void SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration);  // of the runs that follow
  void SetTopData(const ZavTopData& data) { _TopData = data; }
  const ZavTopData& GetTopData() const { return _TopData; }
  virtual ZavBody* GetResult() { return _Result; }
  virtual void SetResult(ZavBody* body) { _Result = body; }

  ZavDRepBehavior* GetDRepBehavior() const { return _DRepBehavior; }
  virtual void SetDRepBehavior(ZavDRepBehavior* behavior) { _DRepBehavior = behavior; }
  static constexpr int NoWarnings = 702;  // as a warning mode
  int GetWarningMode() const { return _WarningMode; }
  void SetWarningMode(int mode) { _WarningMode = mode; }
  void AppendWarning(ZavHoxDiagnosis* warning);  // takes a reference of its own
  const std::vector<ZavHoxDiagnosis*>& GetWarnings() const { return _Warnings; }
  void RemoveAllWarnings();

  // --- Stopping: see ZavTopOperator::EnableInterrupt ------------------------------------------------------------
  using InterruptCheck = std::function<bool(int checkpoint, int percent)>;
  void SetInterruptCheck(InterruptCheck check) { _InterruptCheck = std::move(check); }
  // Long runs tell how far they are. Throws the error of an interruption when the caller wants to stop.
  void PassCheckpoint(int percent);
  void StopIfAsked() const;  // between checkpoints

  // --- Records and dumps. Overrides call the base first. --------------------------------------------------------
  virtual const ZavString* GetOperatorId() const;
  // Declares the objects that a record must carry; called once before the first record is written.
  virtual void RequireDefinitionOfInputAndOutputObjects() { _FullyDefined = true; }
  void AddInputBody(ZavBody* body, int checkJournalType = 32) { AddInputObject(body, checkJournalType); }
  void AddInputObject(ZavGeometry* object, int checkJournalType = 32);
  const ZavListPtrZavGeometry& GetInputObjects() const { return _InputObjects; }
  void GetInputObjects(int checkJournalType, ZavListPtrZavGeometry& objects) const;  // of one type, or 0 for all
  bool IsFullyDefinedForInputAndOutputObjects() const { return _FullyDefined; }
  void SetFullyDefinedForInputAndOutputObjects(bool defined);
  virtual void WriteInput(ZavMathStream& stream);
  // An operator that runs again may write a further record into the same stream, without what the first one told.
  static bool FirstWriteInput(const ZavMathStream& stream);
  virtual void Dump(ZavHoxOutput& output);
  virtual void DumpOutput(ZavHoxOutput& output);
  virtual int CheckInput(ZavHoxOutput& output) { return 0; }
  virtual int CheckOutput(ZavHoxOutput& output) { return 0; }
  void DumpOperatorName(ZavHoxOutput& output, const char* name);

  // On while the operator is filled from a record; lengths read are multiplied by the scale.
  void SetReadHoxReplayMode(bool mode) { _ReadReplayMode = mode; }
  bool GetReadHoxReplayMode() const { return _ReadReplayMode; }
  void SetHoxXJWScaleManager(ZavHoxXJWScaleManager* manager);  // taken over
  double GetScaleRatio() const;

 private:
  ZavGeoFactory* _Factory;
  ZavSoftwareConfiguration* _Configuration;
  ZavTopData _TopData{nullptr};
  ZavBody* _Result = nullptr;
  ZavDRepBehavior* _DRepBehavior = nullptr;
  int _WarningMode = 0;
  InterruptCheck _InterruptCheck;
  int _Checkpoint = 0, _Percent = 0;
  std::vector<ZavHoxDiagnosis*> _Warnings;
  ZavListPtrZavGeometry _InputObjects;
  std::vector<int> _InputTypes;  // parallel
  bool _FullyDefined = false;
  bool _ReadReplayMode = false;
  std::unique_ptr<ZavHoxXJWScaleManager> _ScaleManager;
};
