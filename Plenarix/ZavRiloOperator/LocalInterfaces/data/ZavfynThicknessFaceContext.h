#pragma once
#include "ZavfynInputs.h"

class ZavfynAgentInputDataCarrier;

// Faces that are offset together, by one thickness.
class ZavfynThicknessFaceInputData : public ZavfynStreamableAlgoElt {
 public:
  struct Data {
    ZavListPtrZavFace faces;
    double value = 0;
    short Exchange(ZavOperatorRecord& record);  // the version
  };
  ZavfynThicknessFaceInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given)
      : ZavfynStreamableAlgoElt(context, chain, false), data(given) {}
  const Data& GetData() const { return data; }

  Data data;
  bool isValueSet = false;  // in this run
  bool isInternal = false;  // repeats another one elsewhere; never recorded

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  void WriteInputData(ZavMathStream& stream) const override;
  void ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) override;
  void AppendTo(ZavPersistentOperator& op) const override;
};

// The groups of faces that an operator offsets, each by a value that can be given once in a run.
class ZavfynThicknessFaceContext : public ZavfynPersistentContext {
 public:
  using Input = ZavfynThicknessFaceInputData;
  ZavfynThicknessFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                             ZavSoftwareConfiguration* configuration = nullptr);

  // False when the same faces got a value in this run already; that one stays.
  bool AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value, bool internal);
  void ResetValueSetFlags();
  void SetValue(double value);  // of all inputs but internal ones
  void SetInputFaces(int index, const ZavListPtrZavFace& faces);

  // Indexes count from 1; outside there are no faces and the value is 0.
  int GetNbInputs() const { return GetInputs().Size(); }
  void GetInputFaces(int index, ZavListPtrZavFace& faces) const;
  void GetAllInputFaces(ZavListPtrZavFace& faces) const;
  double GetInputValue(int index) const;
  double GetFirstUserValue() const;
  double GetValueOfFace(const ZavFace* face) const;
  // Of the one input that holds some of the faces; two are broken internal data. Without any: 0, and for cells an
  // error.
  double GetValueOfFaceList(const ZavListPtrZavFace& faces) const;
  double GetValueOfFaces(const ZavListPtrZavCell& cells) const;

  // What the agents of the result need to know: each face as it was at the start, with its value.
  void FillOffsetCarrier(ZavfynAgentInputDataCarrier& carrier) const;
  // Appended, each once. Fillets and chamfers are left out unless all are asked for: they follow their neighbours.
  void GetInputCellManifolds(ZavListPtrZavCellManifold& manifolds, const ZavLiveBody* liveBody, bool all) const;

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) = 0;
  };
  std::vector<Input::Data> GetInputsToRecord() const { return ZavInputsToRecord(GetInputs()); }
  void WriteInput(ZavMathStream& stream) const;
  static void ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale = 1);
  static void ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op) {
    ReadInput(factory, stream, op);
  }
  std::unique_ptr<ZavfynStreamableAlgoElt> GetInputDataObject(int type) override;

  void SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  ZavfynInputs<Input> GetInputs() const { return ZavfynInputs<Input>(GetAdmin(0)); }
  const Input* FindMeeting(const ZavListPtrZavFace& faces) const;
};
