#pragma once
#include <iosfwd>
#include <memory>
#include <string>

class ZavMathPoint;
class ZavMathVector;

// Where dumps and notices are written: a file, a text in memory, or the standard output of the process. Flags are
// written as TRUE and FALSE, points and vectors as three numbers.
//
//   ZavHoxOutput text;
//   op->Dump(text);
//   std::cout << text.GetText();
class ZavHoxOutput {
 public:
  ZavHoxOutput();                                      // in memory
  explicit ZavHoxOutput(const std::string& fileName);  // IsValid tells whether the file could be opened
  ~ZavHoxOutput();

  static ZavHoxOutput& GetOut();

  bool IsValid() const;
  void Close();                 // of a file; what is written later is lost
  std::string GetText() const;  // what was written so far; empty unless in memory
  void Clear();

  ZavHoxOutput& operator<<(const char* text);
  ZavHoxOutput& operator<<(const std::string& text);
  ZavHoxOutput& operator<<(char character);
  ZavHoxOutput& operator<<(bool flag);
  ZavHoxOutput& operator<<(int number);
  ZavHoxOutput& operator<<(unsigned number);
  ZavHoxOutput& operator<<(long number);
  ZavHoxOutput& operator<<(unsigned long number);
  ZavHoxOutput& operator<<(double number);
  ZavHoxOutput& operator<<(const void* address);
  ZavHoxOutput& operator<<(const ZavMathPoint& point);
  ZavHoxOutput& operator<<(const ZavMathVector& vector);
  template <class Text>
  requires requires(const Text& text) { text.ToStdString(); }
  ZavHoxOutput& operator<<(const Text& text) { return *this << text.ToStdString(); }

 private:
  friend class ZavHoxOutputCapture;
  explicit ZavHoxOutput(std::ostream& stream);
  template <class T>
  ZavHoxOutput& Write(const T& value);

  std::unique_ptr<std::ostream> _Owned;
  std::ostream* _Stream;
};

// While it lives, what its thread writes to the standard output is kept in a text instead.
class ZavHoxOutputCapture {
 public:
  ZavHoxOutputCapture();
  ~ZavHoxOutputCapture();
  ZavHoxOutputCapture(const ZavHoxOutputCapture&) = delete;
  ZavHoxOutputCapture& operator=(const ZavHoxOutputCapture&) = delete;
  std::string GetText() const { return _Text.GetText(); }
  static bool IsActive();  // for this thread

 private:
  ZavHoxOutput _Text;
  std::ostream* _Before;
};
