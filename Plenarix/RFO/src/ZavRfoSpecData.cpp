/*
 * Keeps a mode number with a serial taken from an atomic counter, and streams the mode as a short
 * inside a versioned header. The constructor and Read use the same check, so both refuse a mode
 * outside 1 to 10 other than 99.
 */
#include "ZavRfoSpecData.h"

#include <atomic>

#include "ZavMathStream.h"
#include "ZavTopOpIntError.h"

namespace {
std::atomic<std::uint32_t> lastSerial = 0;
constexpr int HeaderVersion = 1;
}  // namespace

std::int32_t ZavRfoSpecData::Checked(std::int32_t mode) {
  constexpr std::int32_t Last = 10, Extended = 99;
  if ((mode < 1 || mode > Last) && mode != Extended)
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  return mode;
}

ZavRfoSpecData::ZavRfoSpecData(std::int32_t mode) : _Mode(Checked(mode)) {
  _Serial = ++lastSerial;
}

void ZavRfoSpecData::Write(ZavMathStream& stream) const {
  stream.OpenWriteStreamHeader(HeaderVersion, "");
  stream.WriteShort(static_cast<short>(_Mode), "");
  stream.CloseWriteStreamHeader();
}

void ZavRfoSpecData::Read(ZavMathStream& stream) {
  stream.OpenReadStreamHeader(HeaderVersion, "");
  short mode = static_cast<short>(_Mode);
  stream.ReadShort(mode, "");
  // A refused mode throws before _Mode changes and before the header is closed.
  _Mode = Checked(mode);
  stream.CloseReadStreamHeader();
}
