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
