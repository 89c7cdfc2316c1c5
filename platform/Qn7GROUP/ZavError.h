#pragma once
#include <exception>
#include <memory>
#include <string>
#include <vector>

#include "ZavRefusals.h"

// What platform operations throw, and what an infrastructure keeps for the caller of an edit: a message key of a
// catalogue, its number, the values that the message names, and the place in the source. Caught by reference; kept with
// Clone.
//
//   try { op->Run(); }
//   catch (const ZavError& error) { if (error.IsInterruption()) ...; why = error.Clone(); }
class ZavError : public std::exception {
 public:
  // Without a number of its own an error takes the one at the end of its key: "..._ERR_8417" is 8417.
  explicit ZavError(std::string key, std::string catalogue = "ZavTopologicalOperators", int number = 0);

  virtual const char* IsA() const { return "ZavError"; }
  virtual bool IsAKindOf(const std::string& className) const { return className == "ZavError"; }
  virtual std::unique_ptr<ZavError> Clone() const { return std::make_unique<ZavError>(*this); }
  [[noreturn]] virtual void Raise() const { throw *this; }
  [[noreturn]] static void Throw(std::unique_ptr<ZavError> error);

  const std::string& GetKey() const { return _Key; }
  const std::string& GetCatalogue() const { return _Catalogue; }
  int GetNumber() const { return _Number; }
  bool IsInterruption() const;                                                 // the caller of the run asked to stop
  virtual bool Contains(const std::string& key) const { return key == _Key; }  // also among its details

  const std::vector<std::string>& GetParameters() const { return _Parameters; }
  void AddParameter(std::string value);
  void AddReason(const ZavReason& reason);  // its sentence; callers go on by its kind
  ZavRefusal GetRefusal() const { return _Refusal; }
  const std::string& GetSource() const { return _Source; }
  int GetLine() const { return _Line; }
  void SetPlace(std::string source, int line);

  const char* what() const noexcept override { return _Text.c_str(); }  // key, parameters and place on one line

 private:
  void UpdateText();
  std::string _Key, _Catalogue, _Source, _Text;
  std::vector<std::string> _Parameters;
  int _Number, _Line = 0;
  ZavRefusal _Refusal = ZavRefusal::Other;
};

// The members that every kind of error repeats: its name, and copies that keep their class.
#define ZAV_ERROR_KIND(Class, Base)                        \
  const char* IsA() const override {                       \
    return #Class;                                         \
  }                                                        \
  bool IsAKindOf(const std::string& name) const override { \
    return name == #Class || Base::IsAKindOf(name);        \
  }                                                        \
  std::unique_ptr<ZavError> Clone() const override {       \
    return std::make_unique<Class>(*this);                 \
  }                                                        \
  [[noreturn]] void Raise() const override {               \
    throw *this;                                           \
  }

// The system found its own state broken, or was called in a way that it forbids.
class ZavInternalError : public ZavError {
 public:
  using ZavError::ZavError;
  ZAV_ERROR_KIND(ZavInternalError, ZavError)
};

// The input cannot be used, or the user ended the run.
class ZavHoxInputError : public ZavError {
 public:
  using ZavError::ZavError;
  ZAV_ERROR_KIND(ZavHoxInputError, ZavError)
};

// Broken state that no caller can mend. `source` is the file's name without extension.
std::unique_ptr<ZavError> ZavfynCreateInvalidInternalDataError(const char* source, int line);
// A refused run or result; what the user reads stands in the infrastructure's last error.
std::unique_ptr<ZavError> ZavfynCreateInternalOperatorError(const char* source, int line,
                                                            const char* operatorName = nullptr);
std::unique_ptr<ZavError> ZavfynCreateInvalidInputDataError(const char* source, int line);
std::unique_ptr<ZavError> ZavfynCreateInterruptError(const char* source = "", int line = 0);

// Creates and throws in one go, with the place of the call: ZAV_THROW(InvalidInternalData);
#define ZAV_THROW(Kind) ZavError::Throw(ZavfynCreate##Kind##Error(__FILE__, __LINE__))

// A condition of the program itself does not hold. Throws an internal error that names it.
[[noreturn]] void ZavFatalErrorSimple(const char* condition, const char* source, int line);
