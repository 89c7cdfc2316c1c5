#pragma once
#include <functional>
#include <vector>

#include "ZavTopHealPerf.h"
#include "ZavTopRefeaturing.h"
#include "ZavTopRftContainer.h"

class ZavRefeatureSeedFactory;

// What refeaturing does: recognises features, makes specifications of them, and takes them off one after the other.
//
// ZavTopRefeaturingImp.cpp holds the settings and the record, …Recognition.cpp the way from a body to specifications,
// …Steps.cpp what callers do step by step.
class ZavTopRefeaturingImp : public ZavExtTopOperator {
 public:
  ZavTopRefeaturingImp(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);
  ~ZavTopRefeaturingImp() override;
  const ZavString* GetOperatorId() const override { return ZavTopRefeaturing::GetDefaultOperatorId(); }

  void SetShell(ZavDomain* shell);
  void SetFeatureType(ZavRftFeatType type);
  void SetMode(ZavRftModeType mode);
  void SetFilletSeedFactory(ZavRefeatureSeedFactory* factory) { _SeedFactory = factory; }
  void SetOnSeed() { _OnSeed = true; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

  int InitInteractiveRefeaturing();
  void InitInteractiveRefeaturing_Inc();
  int RecognizeInc();
  int BuildGraphInc();
  void DefeatureAll();
  int GetNbRekFeatures() const;
  void GetRootDftBodyAndSpec(int index, ZavRftStatusType& status, ZavHoxFeatSpec*& spec);
  void GetUpdatedSpec(int index, ZavBody* body, ZavRftStatusType& status, ZavHoxFeatSpec*& spec);
  void SetFeatureResult(int index, ZavBody* body, ZavBody* result, ZavHoxJournalList* journal);

 private:
  enum Status { New = 0, UnderWay = 1, Done = 80 };
  void Start(bool inPasses);
  static bool IsDebugMode();
  static void Trace(const char* what, const ZavPersistentBody* body);
  void DumpJournal(ZavPersistentBody* before, ZavPersistentBody* without, ZavPersistentBody* again) const;
  // Runs a step and measures it. False when it refused; its error ends there.
  static bool Guard(ZavTopHealPerf& time, const std::function<void()>& step);

  // --- From a body to specifications ----------------------------------------------------------------------------
  void Recognize(ZavPersistentBody* body);
  bool IsKnown(const ZavListPtrZavPersistentFace& faces) const;
  void BuildGraph(bool inPasses);

  // --- Features come off ----------------------------------------------------------------------------------------
  ZavPersistentBody* GetBodyBefore(std::size_t index) const { return index > 1 ? _Defeatured[index - 2] : _Root; }
  ZavPersistentBody* GetCurrentBody() const { return GetBodyBefore(_Defeatured.size() + 1); }
  void TakeAllOff();
  void RefuseToLeaveSome() const;  // in strict mode
  void DefeatureNext(bool othersFollow);
  ZavPersistentBody* TakeOff(ZavPstFeatSpec& spec, ZavPersistentBody* body);
  void TryNeighborsAgain(const ZavPstFeatSpec& off);
  ZavPersistentBody* Defeature(ZavPstFeatSpec& spec, ZavPersistentBody* body);
  void RefeatureBySeed(ZavPstFeatSpec& spec, ZavPersistentBody* before, ZavPersistentBody* without);
  void AcceptResult(const ZavPstFeatSpec& spec, ZavPersistentBody* before, ZavPersistentBody* without, ZavBody* result,
                    const ZavHoxJournalList* journal);

  ZavBody* _Body;
  ZavDomain* _Shell = nullptr;
  ZavRftModeType _Mode = ZavRftModeType_Strict;
  ZavRawCollint _FeatureTypes;
  ZavRefeatureSeedFactory* _SeedFactory = nullptr;
  bool _OnSeed = false, _IsRun = false;  // not step by step
  Status _Status = New;

  std::unique_ptr<ZavPersistentCellInfra> _Infra;
  ZavPersistentBody* _Root = nullptr;
  std::unique_ptr<ZavTopRftContainer> _Container;
  std::vector<ZavPersistentBody*> _Defeatured;  // by specification; the same body again where the feature stays

  ZavTopHealPerf _TotalTime, _RunTime, _RecognitionTime, _GraphTime, _DefeatureTime, _RefeatureTime, _CheckTime;
};
