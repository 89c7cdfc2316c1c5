#pragma once
#include "ZavDynSplitType.h"
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"

// One blade, how it cuts, and the faces that it cuts.
class ZavfynSplitInputData : public ZavfynAlgoElt {
 public:
  struct Modes {
    int splitType = ZavDynSplit_BothSides, selectionMode = 0, extrapolationMode = ZavDynExtrapolation_None;
  };
  struct Data {
    ZavListPtrZavFace faces;
    ZavBody* blade = nullptr;
    Modes modes;
    void Exchange(ZavOperatorRecord& record);
  };
  ZavfynSplitInputData(ZavPersistentBody* blade, const Modes& modes, ZavfynLiveContext* context,
                       ZavfynChainMaster* chain)
      : ZavfynAlgoElt(context, chain), blade(blade), modes(modes), _Context(context) {}
  ~ZavfynSplitInputData() override;
  Data GetData() const;

  // A blade that is to grow does so until it leaves the body; one that cannot stays as it is.
  ZavPersistentBody* GetExtrapolatedBlade(ZavPersistentBody* bodyToSplit);
  ZavPersistentBody* GetStoredExtrapolatedBlade() const { return _Extrapolated; }  // null before it was asked for
  void UpdateFaces(ZavPersistentBody* bodyToSplit);
  void AppendFacesCutIn(ZavPersistentBody* furtherBody);
  void SetModes(const Modes& given, ZavPersistentBody* bodyToSplit);

  ZavPersistentBody* const blade;
  Modes modes;
  ZavListPtrZavFace faces;
  ZavListPtrZavFace picked;                                     // only domains with some of these are cut; none: all
  bool isProcessed = false;                                     // in this run
  bool isInternal = false;                                      // repeats another one elsewhere; never recorded
  ZavListPtrZavPersistentCell firstSideCells, secondSideCells;  // of the last cut

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;

 private:
  void ForgetExtrapolatedBlade();
  ZavListPtrZavFace FindFacesCutIn(ZavPersistentBody* body);
  ZavfynLiveContext* _Context;
  ZavPersistentBody* _Extrapolated = nullptr;  // may be the blade itself
};

// The blades that an operator cuts a body with, each once. Indexes count from 1.
class ZavfynSplitContext : public ZavfynLiveContext {
 public:
  using Input = ZavfynSplitInputData;
  ZavfynSplitContext(ZavBody& body, ZavPersistentExtTopOperator* op);
  ~ZavfynSplitContext() override;

  // False for a blade that was given in this run already.
  bool AppendSplitInputData(ZavPersistentBody* blade, ZavPersistentBody* bodyToSplit, const Input::Modes& modes,
                            const ZavListPtrZavFace& picked = {});
  // The image of a blade, which cuts these bodies. False for one that is there already, and for one that cuts nothing:
  // they are removed.
  bool AppendImage(ZavPersistentBody* blade, const ZavListPtrZavPersistentBody& bodies, const Input::Modes& modes);
  // These change all inputs but internal ones.
  void SetModes(ZavPersistentBody* bodyToSplit, const Input::Modes& modes);
  void UpdateInputFacesFromBlades(ZavPersistentBody* bodyToSplit);
  void AppendFacesCutIn(ZavPersistentBody* furtherBody);  // to those of the body itself
  void ResetProcessedFlags();

  int GetNbInputs() const { return GetInputs().Size(); }
  ZavPersistentBody* GetExtrapolatedBlade(int index, ZavPersistentBody* bodyToSplit);
  ZavPersistentBody* GetStoredExtrapolatedBlade(int index) const;
  ZavPersistentBody* GetBladeBody(int index) const;
  void GetAllBladeBodies(ZavListPtrZavBody& bodies) const;                      // appended, each once
  void GetAllBladePersistentBodies(ZavListPtrZavPersistentBody& bodies) const;  // without internal ones

  // The faces that blades cut take the place of what the list holds; E_FAIL without such an input, and when there are
  // none.
  HRESULT GetAllInputFaces(ZavListPtrZavFace& faces) const;
  HRESULT GetInputFaces(int index, ZavListPtrZavFace& faces) const;
  HRESULT GetInputFacesOfBlade(const ZavPersistentBody* blade, ZavListPtrZavFace& faces) const;

  // What the two sides of a cut became in a later body; appended.
  void SetFirstSideCells(int index, const ZavListPtrZavPersistentCell& cells);
  void SetSecondSideCells(int index, const ZavListPtrZavPersistentCell& cells);
  void GetFirstSideFaces(int index, ZavPersistentBody* body, ZavListPtrZavFace& faces) const;
  void GetSecondSideFaces(int index, ZavPersistentBody* body, ZavListPtrZavFace& faces) const;

  int GetSplitType(int index) const { return GetModes(index).splitType; }
  int GetSelectionMode(int index) const { return GetModes(index).selectionMode; }  // 2 outside
  int GetExtrapolationMode(int index) const { return GetModes(index).extrapolationMode; }
  bool IsInternal(int index) const;
  int GetCommonSplitType() const;  // 0 without input; different ones are broken internal data

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade, const Input::Modes& modes) = 0;
  };
  std::vector<Input::Data> GetInputsToRecord() const { return ZavInputsToRecord(GetInputs()); }
  void WriteInput(ZavMathStream& stream) const;
  static void ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op);
  static void ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op) {
    ReadInput(factory, stream, op);
  }
  void Dump(ZavHoxOutput& output) const override;

 private:
  ZavfynInputs<Input> GetInputs() const { return ZavfynInputs<Input>(GetAdmin(0)); }
  Input::Modes GetModes(int index) const;
  void GetSideFaces(const ZavListPtrZavPersistentCell& cells, ZavPersistentBody* body, ZavListPtrZavFace& faces) const;
};
