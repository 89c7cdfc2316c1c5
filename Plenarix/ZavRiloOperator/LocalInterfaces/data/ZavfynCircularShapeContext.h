#pragma once
#include "ZavfynInputs.h"

// Faces that become circular together, with a radius or a height.
class ZavfynCircularShapeInputData : public ZavfynAlgoElt {
 public:
  enum ValueMode : int { Radius = 0, Height = 1 };
  struct Data {
    ZavListPtrZavFace faces;
    double value = 0;
    int mode = Radius;
    void Exchange(ZavOperatorRecord& record);
  };
  ZavfynCircularShapeInputData(const Data& given, ZavfynContext* context, ZavfynChainMaster* chain)
      : ZavfynAlgoElt(context, chain), data(given) {}
  const Data& GetData() const { return data; }

  Data data;
  bool isValueSet = false;  // in this run
  bool isInternal = false;  // made by the operator itself; never recorded

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
};

// What an operator makes circular. A value given for a radius where a height is kept, or the other way, is broken
// internal data.
class ZavfynCircularShapeContext : public ZavfynPersistentContext {
 public:
  ZavfynCircularShapeContext(ZavBody& body, ZavSoftwareConfiguration* configuration);

  // 0 when the same faces got a value in this run already; that one stays. Else 1.
  int AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, bool internal, int mode);
  void SetValue(double value, int mode);  // of all inputs but internal ones
  void ResetValueSetFlags();

  // Indexes count from 1; outside there are no faces and the rest is 0.
  int GetNbInputs() const { return GetInputs().Size(); }
  void GetInputFaces(int index, ZavListPtrZavFace& faces) const;
  void GetAllInputFaces(ZavListPtrZavFace& faces) const;
  double GetInputValue(int index) const;
  int GetInputValueMode(int index) const;
  // Of the one input that holds some of the faces; 0 without any.
  double GetValueOfFaces(const ZavListPtrZavFace& faces, int mode) const;

  // For an operator that records them itself.
  std::vector<ZavfynCircularShapeInputData::Data> GetInputsToRecord() const { return ZavInputsToRecord(GetInputs()); }

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) = 0;
  };
  void WriteInput(ZavMathStream& stream) const;
  static void ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale = 1);
  static void ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op) {
    ReadInput(factory, stream, op);
  }
  void Dump(ZavHoxOutput& output) const override;

 private:
  using Input = ZavfynCircularShapeInputData;
  ZavfynInputs<Input> GetInputs() const { return ZavfynInputs<Input>(GetAdmin(0)); }
};
