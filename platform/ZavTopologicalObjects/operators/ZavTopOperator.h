#pragma once
#include "ZavExtTopOperator.h"

class ZavExtHoxReplay;
class ZavHoxVirtualMetaClass;
class ZavPersistentExtTopOperator;

// The front of every operator: what callers create, configure, run, read and delete. Holds no state of its own; the
// implementation that it owns does.
//
//   ZavHoxJournalList journal(configuration);
//   ZavTopData data(configuration, &journal);
//   std::unique_ptr<ZavTopOperator> op(ZavCreate...(&factory, &data, body, ...));
//   if (op->Run() == 0) result = op->GetResult();  // in the caller's factory; the input is untouched
class ZavTopOperator : public ZavHoxVirtual {
 public:
  // Everything stays the caller's but the implementation.
  ZavTopOperator(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavExtTopOperator> implementation);
  ~ZavTopOperator() override;
  static ZavHoxVirtualMetaClass& StaticMetaClass();

  int Run();  // records when asked, then RunOperator. 0 on success; platform errors pass through
  virtual int RunOperator();

  virtual ZavBody* GetResult();
  ZavBody* GetLiveResult() { return GetResult(); }
  ZavHoxJournalList* GetJournal() const { return _TopData.GetJournal(); }
  const ZavTopData& GetTopData() const { return _TopData; }
  ZavGeoFactory* GetFactory() const { return _Factory; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _TopData.GetSoftwareConfiguration(); }

  virtual void SetDRepBehavior(ZavDRepBehavior* behavior);
  ZavDRepBehavior* GetDRepBehavior() const;
  void SetWarningMode(int mode);
  int GetWarningMode() const;

  // The implementation, or null: a front without one reports the null condition and answers neutral values.
  virtual ZavExtTopOperator* RequireExtensible() const { return _Implementation.get(); }

  virtual const ZavString* GetOperatorId() const;
  // Null when runs of this operator are never recorded.
  virtual ZavExtHoxReplay* IsRecordable(short& first, short& second);
  virtual void RequireDefinitionOfInputAndOutputObjects();
  virtual void WriteInput(ZavMathStream& stream);
  // Takes over what a further record of the stream says, after the first one made the operator. False when it cannot be
  // read; most operators write no such records.
  virtual bool CreateOrUpdate(ZavMathStream& stream) { return false; }
  virtual void Dump(ZavHoxOutput& output);
  virtual void DumpOutput(ZavHoxOutput& output);
  virtual int CheckInput(ZavHoxOutput& output);  // 0: nothing to complain of
  virtual int CheckOutput(ZavHoxOutput& output);
  // 0 when the result matches the recorded one.
  virtual int ValidateOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output);
  void SetHoxXJWScaleManager(ZavHoxXJWScaleManager* manager);

  // Start of every replay loader: reads the recorded bodies and objects into a new factory, which the
  // stream's replay object keeps. False without one; a damaged record throws.
  struct Recorded {
    ZavGeoFactory* factory = nullptr;
    ZavTopData data;
    ZavListPtrZavGeometry inputs;
    ZavBody* GetBody(int i = 1) const;  // i-th body among the inputs; null when there is none
  };
  static bool LoadInOutput(ZavMathStream& stream, Recorded& recorded, double scale = 1);
  void DefineInputAndOutputObjects(const ZavListPtrZavGeometry& inputs);

 private:
  ZavGeoFactory* _Factory;
  ZavTopData _TopData;
  std::unique_ptr<ZavExtTopOperator> _Implementation;
};
