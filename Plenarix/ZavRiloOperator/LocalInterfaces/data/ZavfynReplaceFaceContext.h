#pragma once
#include <optional>

#include "ZavHoxJournalList.h"
#include "ZavfynInputs.h"

// Faces that give way to a skin.
class ZavfynReplaceFaceInputData : public ZavfynAlgoElt {
 public:
  struct Data {
    ZavListPtrZavFace faces;
    ZavBody* skin = nullptr;
    std::shared_ptr<ZavHoxJournalList> journal = {};     // may be null
    std::optional<ZavListPtrZavFace> furtherFaces = {};  // that the caller handed in with them
    void Exchange(ZavOperatorRecord& record);
  };
  // What can be given again for the same faces.
  struct Substitute {
    ZavPersistentBody* body = nullptr;
    const ZavListPtrZavFace* furtherFaces = nullptr;
    const ZavHoxJournalList* journal = nullptr;
    bool isInternal = false;
    bool isShared = false;  // with another input; else the body of an internal one goes with it
  };
  ZavfynReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavPersistentCellInfra* infra, ZavfynContext* context,
                             ZavfynChainMaster* chain)
      : ZavfynAlgoElt(context, chain), faces(faces), _Infra(infra) {}
  ~ZavfynReplaceFaceInputData() override;

  void Take(const Substitute& substitute);  // copies the lists
  Data GetData() const;

  const ZavListPtrZavFace faces;
  ZavPersistentBody* substitute = nullptr;
  std::optional<ZavListPtrZavFace> furtherFaces;
  std::shared_ptr<ZavHoxJournalList> journal;
  bool isProcessed = false;  // in this run
  bool isInternal = false;   // repeats another one elsewhere; never recorded
  bool needLaydownInit = false;

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;

 private:
  ZavPersistentCellInfra* _Infra;
  bool _OwnsSubstitute = false;
};

// The faces that an operator replaces, and by what.
class ZavfynReplaceFaceContext : public ZavfynPersistentContext {
 public:
  using Input = ZavfynReplaceFaceInputData;
  ZavfynReplaceFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                           ZavSoftwareConfiguration* configuration = nullptr);

  // Faces that meet those of an earlier input give that one a new substitute. False when it has got one in this run
  // already, and when an internal one would push out what the user gave.
  bool AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavPersistentCellInfra* infra,
                                  const Input::Substitute& substitute);
  void ResetProcessedFlags();

  // Indexes count from 1; null outside.
  int GetNbInputs() const { return GetInputs().Size(); }
  ZavListPtrZavFace GetInputFaces(int index) const;                        // none outside
  void GetAllSubstituteBodies(ZavListPtrZavPersistentBody& bodies) const;  // appends them
  ZavPersistentBody* GetSubstituteBody(int index) const;
  void SetSubstituteBody(int index, ZavPersistentBody* body);
  const ZavHoxJournalList* GetInputJournal(int index) const;
  const ZavListPtrZavFace* GetInputFaceList(int index) const;  // the further faces

  void SetNeedLaydownInitMode(bool need);
  bool GetNeedLaydownInitMode() const;  // false without inputs
  bool GetTrustMatterSideMode() const { return _TrustMatterSide; }
  void SetTrustMatterSideMode(bool trust) { _TrustMatterSide = trust; }

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavBody* skin,
                                            const ZavListPtrZavFace* furtherFaces,
                                            const ZavHoxJournalList* journal) = 0;
    virtual void SetTrustMatterSideMode(bool trust) = 0;
  };
  std::vector<Input::Data> GetInputsToRecord() const { return ZavInputsToRecord(GetInputs()); }
  void WriteInput(ZavMathStream& stream) const;
  static void ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op,
                        ZavSoftwareConfiguration* configuration = nullptr);
  void Dump(ZavHoxOutput& output) const override;

 private:
  ZavfynInputs<Input> GetInputs() const { return ZavfynInputs<Input>(GetAdmin(0)); }
  bool _TrustMatterSide = false;
};
