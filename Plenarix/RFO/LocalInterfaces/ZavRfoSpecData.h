#pragma once
#include <cstdint>

#include "ZavHoxVirtual.h"

class ZavMathStream;

// The ordering mode that a caller hands to a run, and its place in the run's record. Modes are those of
// ZavRibFilOrder::Spec; another number throws "TopOpIntInvalidInput".
class ZavRfoSpecData : public ZavHoxVirtual {
 public:
  explicit ZavRfoSpecData(std::int32_t mode);

  std::uint32_t GetSerial() const { return _Serial; }  // counts the objects of the process
  std::int32_t GetMode() const { return _Mode; }

  virtual void Write(ZavMathStream& stream) const;
  virtual void Read(ZavMathStream& stream);

 private:
  static std::int32_t Checked(std::int32_t mode);
  std::uint32_t _Serial;
  std::int32_t _Mode;
};

// Of the extended mode. Nothing fills its values yet: the flag says whether a cascade was found.
class ZavRfoSpecData_CascadingProto : public ZavRfoSpecData {
 public:
  using ZavRfoSpecData::ZavRfoSpecData;

  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream) override;

  virtual void* GetPointer() const { return _Pointer; }
  virtual int GetInteger() const { return _Integer; }
  virtual bool GetFlag() const { return _Flag; }
  virtual void SetPointer(void* pointer) {
    if (pointer) _Pointer = pointer;
  }
  virtual void SetInteger(int integer) { _Integer = integer; }
  virtual void SetFlag(bool flag) { _Flag = flag; }

 private:
  void* _Pointer = nullptr;
  int _Integer = 0;
  bool _Flag = false;
};
