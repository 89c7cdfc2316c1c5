#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ZavHoxJournalList.h"
#include "ZavPersistentCell.h"
#include "ZavTopData.h"

class ZavDRepBehavior;
class ZavfynAlgoElt;
class ZavfynContext;
class ZavfynLiveContext;
class ZavfynPersistentContext;
class ZavfynStreamableAlgoElt;
class ZavHoxOutput;
class ZavLiveBody;
class ZavMathStream;
class ZavMathTransformation;
class ZavPersistentCellInfra;
class ZavPersistentExtTopOperator;
class ZavPersistentOperator;

// A named chain of a context. Owns its elements; walks them in order of creation, also those added during the walk.
class ZavfynChainMaster {
 public:
  ZavfynChainMaster(int, int, const char* name) : _Name(name) {}
  ~ZavfynChainMaster();
  const std::string& GetName() const { return _Name; }
  int GetNbElts() const { return static_cast<int>(_Elements.size()); }
  void DeleteAllObjects();
  ZavfynAlgoElt* FindByNumber(int number) const;  // null when it was removed
  void DumpChain(ZavHoxOutput& output) const;

 private:
  friend class ZavfynAlgoElt;
  std::string _Name;
  std::vector<ZavfynAlgoElt*> _Elements;
  int _LastNumber = 0;
};

// An element of a chain: one input or one record of an operator. Its constructor appends it; numbers count from 1 and
// never change. Without chain it belongs to whoever made it.
class ZavfynAlgoElt : public ZavHoxVirtual {
 public:
  ZavfynAlgoElt(ZavfynContext* context, ZavfynChainMaster* chain);
  ~ZavfynAlgoElt() override;

  static ZavfynAlgoElt* NextElt(const ZavfynChainMaster* chain, const ZavfynAlgoElt* previous);
  template <class T>
  static T* Next(const ZavfynChainMaster* chain, const T* previous) {
    return static_cast<T*>(NextElt(chain, previous));
  }
  static void DeleteAllObjects(ZavfynChainMaster* chain) {
    if (chain) chain->DeleteAllObjects();
  }
  void RemoveEltFromChain(bool alsoDelete = true);

  int GetNumber() const { return _Number; }
  ZavfynContext* GetContext() const { return _Context; }
  ZavfynChainMaster* GetChain() const { return _Chain; }

  virtual void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const;
  virtual int CheckValid(short mode = 0) const { return 0; }
  virtual ZavfynStreamableAlgoElt* GetAsfynStreamableAlgoElt() { return nullptr; }

 private:
  friend class ZavfynChainMaster;
  ZavfynContext* _Context;
  ZavfynChainMaster* _Chain;
  int _Number = 0;
};

// The inputs of one chain, in the order in which they came; also those that are added on the way.
//
//     for (Input& input : ZavfynInputs<Input>(GetAdmin(0))) input.isProcessed = false;
template <class Input>
class ZavfynInputs {
 public:
  explicit ZavfynInputs(ZavfynChainMaster* chain) : _Chain(chain) {}
  ZavfynChainMaster* GetChain() const { return _Chain; }  // for new ones

  struct Iterator {
    const ZavfynChainMaster* chain;
    Input* input;
    Input& operator*() const { return *input; }
    Iterator& operator++() { return input = ZavfynAlgoElt::Next(chain, input), *this; }
    bool operator!=(const Iterator& other) const { return input != other.input; }
  };
  Iterator begin() const { return {_Chain, ZavfynAlgoElt::Next<Input>(_Chain, nullptr)}; }
  Iterator end() const { return {_Chain, nullptr}; }

  int Size() const { return _Chain ? _Chain->GetNbElts() : 0; }
  Input* At(int index) const {  // from 1; null outside
    return Find([&](const Input&) { return --index == 0; });
  }
  template <class Is>
  Input* Find(Is is) const {  // the first one; null without any
    for (Input& input : *this)
      if (is(input)) return &input;
    return nullptr;
  }

 private:
  ZavfynChainMaster* _Chain;
};

// An element that operators record: one record of its own, read back into an empty element of the same kind.
class ZavfynStreamableAlgoElt : public ZavfynAlgoElt {
 public:
  ZavfynStreamableAlgoElt(ZavfynPersistentContext* context, ZavfynChainMaster* chain, bool streamed);
  ZavfynStreamableAlgoElt* GetAsfynStreamableAlgoElt() override { return this; }
  bool IsStreamed() const { return _Streamed; }
  void SetStreamed(bool streamed) { _Streamed = streamed; }

  virtual void WriteInputData(ZavMathStream& stream) const = 0;
  // Reads one record and appends what it says to the operator, in two steps: several inputs are all read before the
  // first is appended. A missing operator is broken internal data.
  void ReadInputData(ZavMathStream& stream, ZavGeoFactory* factory, ZavPersistentOperator* op);
  virtual void ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) = 0;
  virtual void AppendTo(ZavPersistentOperator& op) const = 0;
  virtual int GetInputDataType() const { return 0; }  // what GetInputDataObject of the context is asked for

  ZavfynPersistentContext* GetPersistentContext() const;
  ZavPersistentCellInfra* GetPersistentCellInfra() const;

 private:
  bool _Streamed;
};

// What an operator remembers during its runs: chains of inputs, kept bodies, and whether the caller asked to stop.
class ZavfynContext : public ZavHoxVirtual {
 public:
  ZavfynContext(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration);
  ~ZavfynContext() override;

  virtual ZavfynPersistentContext* CastToPeristentContext() { return nullptr; }
  virtual ZavfynLiveContext* CastToLiveContext() { return nullptr; }
  virtual class ZavfynTransformFaceContext* CastToTransformFaceContext() { return nullptr; }
  virtual class ZavfynRemoveFaceContext* CastToRemoveFaceContext() { return nullptr; }
  virtual class ZavfynVariationalTransformCellContext* CastToVariationalTransformCellContext() { return nullptr; }
  virtual class ZavfynSingleModifyFaceContext* CastToSingleModifyFaceContext() { return nullptr; }
  virtual class ZavfynModifyFaceContext* CastToModifyFaceContext() { return nullptr; }
  virtual class ZavfynRemoveDraftContext* CastToRemoveDraftContext() { return nullptr; }
  virtual class ZavfynRedoDraftContext* CastToRedoDraftContext() { return nullptr; }
  virtual class ZavfynSweepableElementContext* CastTofynSweepableElementContext() { return nullptr; }
  virtual class ZavfynMidSurfaceJunctionSolverContext* CastToMidSurfaceJunctionSolverContext() { return nullptr; }

  ZavGeoFactory* GetFactory(int = 1) const { return _Factory; }
  virtual ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  virtual ZavTopData GetTopData() const { return ZavTopData(GetSoftwareConfiguration()); }
  bool IsActive(const char* level) const;
  void Remove(ZavGeometry* object, int mode = 1);  // drops a temporary body; null is allowed

  // Chains, addressed from 0; a derived constructor appends its own.
  int GetNbChains() const { return static_cast<int>(_Chains.size()); }
  ZavfynChainMaster* GetAdmin(int i) const { return i >= 0 && i < GetNbChains() ? _Chains[i].get() : nullptr; }
  ZavfynChainMaster* AttachChainMaster(const char* name);

  // True when the caller asked to stop. `report` only tells that a checkpoint was passed.
  virtual bool IsInterrupted(bool report, int checkpoint, const char* file = "");
  bool GetInterruptionRequested(int = 0) const { return _InterruptionRequested; }
  void SetInterruptionRequested(bool requested) { _InterruptionRequested = requested; }
  using InterruptCallback = std::function<bool(int checkpoint)>;
  void SetInterruptCallback(InterruptCallback callback) { _Callback = std::move(callback); }
  const InterruptCallback& GetInterruptCallback() const { return _Callback; }

  // How far a run has got, from 0 to 100. A run within another one reports into its share of that.
  using ProgressCallback = std::function<void(double percent)>;
  void SetProgressCallback(ProgressCallback callback) { _ProgressCallback = std::move(callback); }
  void SetProgress(double percent);  // tells only what is further than before; 0 starts anew
  double GetProgress() const { return _Progress; }
  ProgressCallback CreateAChildProgressBar(double from, double to);

  // 3 variational transform cell, 5 modify face, 6 single modify face.
  int GetKind() const { return _Kind; }
  void SetKind(int kind) { _Kind = kind; }

  virtual void Dump(ZavHoxOutput& output) const;

 private:
  ZavGeoFactory* _Factory;
  ZavSoftwareConfiguration* _Configuration;
  std::vector<std::unique_ptr<ZavfynChainMaster>> _Chains;
  bool _InterruptionRequested = false;
  InterruptCallback _Callback;
  ProgressCallback _ProgressCallback;
  double _Progress = 0;
  int _Kind = 0;
};

// The context of an operator that runs in an infrastructure.
class ZavfynPersistentContext : public ZavfynContext {
 public:
  // The configuration is the operator's where there is one.
  ZavfynPersistentContext(ZavBody* body, ZavPersistentExtTopOperator* op,
                          ZavSoftwareConfiguration* configuration = nullptr);
  ZavfynPersistentContext(ZavGeoFactory* factory, ZavPersistentExtTopOperator* op,
                          ZavSoftwareConfiguration* configuration);
  ~ZavfynPersistentContext() override;
  ZavfynPersistentContext* CastToPeristentContext() override { return this; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const override;

  ZavPersistentExtTopOperator* GetPersistentExtTopOperator() const { return _Operator; }
  void SetOperator(ZavPersistentExtTopOperator* op) { _Operator = op; }
  ZavPersistentCellInfra* GetPersistentCellInfra() const;
  ZavBody* GetInputBody() const;
  ZavPersistentBody* GetInputPersistentBody() const;
  void GetInputPersistentBodies(ZavListPtrZavPersistentBody& bodies) const;
  ZavLiveBody* GetLiveBodyHox(const ZavBody* body) const;
  ZavDRepBehavior* GetDRepBehavior() const;
  int GetDeclarativeApplication() const;  // -1 without behaviour
  void MyRemoveBodyWithCheck(ZavPersistentBody*& body);

  // Gives a tracked body its declarative representation from the bodies that it came from. 0 on success.
  virtual int RunCreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal,
                                 const ZavListPtrZavPersistentBody& references,
                                 const ZavListPtr<ZavLiveBody>* livifications = nullptr,
                                 const ZavMathTransformation* transformation = nullptr, bool isLastRun = false);

  // The best result so far, for a run that is interrupted.
  bool IsBestResultRequired() const { return _BestResultRequired; }
  void SetBestResultRequired(bool required) { _BestResultRequired = required; }
  virtual void SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal);
  void SetBestResultPersistentBodyForLive(ZavPersistentBody* body, ZavHoxJournalList* journal);  // without filter
  ZavPersistentBody* GetBestResultPersistentBody() const { return _BestBody; }
  ZavHoxJournalList* GetJournalForBestResult() const { return _BestJournal.get(); }
  void CleanBestResultPersistentBody();

  // Records of all streamed elements, framed so that a reader finds the kind of each.
  static void WriteMultiInputData(const ZavfynPersistentContext* context, ZavMathStream& stream);
  virtual void ReadMultiInputData(ZavPersistentOperator* op, ZavMathStream& stream);
  virtual std::unique_ptr<ZavfynStreamableAlgoElt> GetInputDataObject(int type) { return nullptr; }

  ZavListPtrZavPersistentBody& GetResultBodies() { return _ResultBodies; }

  void Dump(ZavHoxOutput& output) const override;

 private:
  ZavPersistentExtTopOperator* _Operator;
  ZavBody* _InputBody = nullptr;
  ZavPersistentBody* _BestBody = nullptr;
  std::unique_ptr<ZavHoxJournalList> _BestJournal;
  bool _BestResultRequired = false;
  ZavListPtrZavPersistentBody _ResultBodies;
};
