/*
 * Writes values as text through _Stream, which points either to a stream held in _Owned or to one
 * that belongs to somebody else, such as std::cout. The operators end in Write, and those for
 * points and vectors are built from the ones for numbers. A capture swaps the _Stream of the
 * thread's GetOut object for that of its own text and puts the former one back at its end, so
 * captures may nest if they end in reverse order.
 */
#include "ZavHoxOutput.h"

#include <fstream>
#include <iostream>
#include <sstream>
#include <utility>

#include "ZavMathPoint.h"
#include "ZavMathTransformation.h"

ZavHoxOutput::ZavHoxOutput() : _Owned(std::make_unique<std::ostringstream>()), _Stream(_Owned.get()) {}
ZavHoxOutput::ZavHoxOutput(const std::string& fileName)
    : _Owned(std::make_unique<std::ofstream>(fileName)), _Stream(_Owned.get()) {}
ZavHoxOutput::ZavHoxOutput(std::ostream& stream) : _Stream(&stream) {}
ZavHoxOutput::~ZavHoxOutput() = default;

// One object per thread, so that a capture redirects only what its own thread writes through it.
ZavHoxOutput& ZavHoxOutput::GetOut() {
  static thread_local ZavHoxOutput out(std::cout);
  return out;
}

bool ZavHoxOutput::IsValid() const {
  return _Stream->good();
}

void ZavHoxOutput::Close() {
  if (auto* file = dynamic_cast<std::ofstream*>(_Stream)) file->close();
}

std::string ZavHoxOutput::GetText() const {
  const auto* memory = dynamic_cast<const std::ostringstream*>(_Stream);
  return memory ? memory->str() : std::string();
}

void ZavHoxOutput::Clear() {
  if (auto* memory = dynamic_cast<std::ostringstream*>(_Stream)) memory->str("");
}

template <class T>
ZavHoxOutput& ZavHoxOutput::Write(const T& value) {
  *_Stream << value;
  return *this;
}

// Null is written as nothing, because the standard streams do not accept a null character pointer.
ZavHoxOutput& ZavHoxOutput::operator<<(const char* text) {
  return Write(text ? text : "");
}
ZavHoxOutput& ZavHoxOutput::operator<<(const std::string& text) {
  return Write(text);
}
ZavHoxOutput& ZavHoxOutput::operator<<(char character) {
  return Write(character);
}
ZavHoxOutput& ZavHoxOutput::operator<<(bool flag) {
  return Write(flag ? "TRUE" : "FALSE");
}
ZavHoxOutput& ZavHoxOutput::operator<<(int number) {
  return Write(number);
}
ZavHoxOutput& ZavHoxOutput::operator<<(unsigned number) {
  return Write(number);
}
ZavHoxOutput& ZavHoxOutput::operator<<(long number) {
  return Write(number);
}
ZavHoxOutput& ZavHoxOutput::operator<<(unsigned long number) {
  return Write(number);
}
ZavHoxOutput& ZavHoxOutput::operator<<(double number) {
  return Write(number);
}
ZavHoxOutput& ZavHoxOutput::operator<<(const void* address) {
  return Write(address);
}

// Subtracting the origin gives a vector with the same coordinates, so that both are written alike.
ZavHoxOutput& ZavHoxOutput::operator<<(const ZavMathPoint& point) {
  return *this << point - ZavMathPoint();
}
ZavHoxOutput& ZavHoxOutput::operator<<(const ZavMathVector& vector) {
  return *this << vector.GetX() << " " << vector.GetY() << " " << vector.GetZ();
}

// _Text is declared before _Before and therefore exists already when its stream is handed over.
ZavHoxOutputCapture::ZavHoxOutputCapture() : _Before(std::exchange(ZavHoxOutput::GetOut()._Stream, _Text._Stream)) {}
bool ZavHoxOutputCapture::IsActive() {
  return ZavHoxOutput::GetOut()._Stream != &std::cout;
}
ZavHoxOutputCapture::~ZavHoxOutputCapture() {
  ZavHoxOutput::GetOut()._Stream = _Before;
}

// The mathematics below know no output.
void ZavMathTransformation::Dump(ZavHoxOutput& output) const {
  // Each row ends with its part of the translation, which makes three lines of four numbers.
  for (int row = 0; row < 3; ++row)
    output << _Linear(row, 0) << " " << _Linear(row, 1) << " " << _Linear(row, 2) << " " << _Translation[row] << "\n";
}
