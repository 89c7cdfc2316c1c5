#include "ZavError.h"

#include <cctype>
#include <cstdlib>

namespace {

const char InterruptKey[] = "MathInteruptedOperator_ERR_110";

int NumberOf(const std::string& key) {
  const auto last = key.rfind('_');
  if (last == std::string::npos || last + 1 == key.size()) return 0;
  const std::string digits = key.substr(last + 1);
  if (digits.size() > 9 || digits.find_first_not_of("0123456789") != std::string::npos) return 0;
  return std::atoi(digits.c_str());
}

// The file's name without folders and extension, so that messages are the same in every checkout.
std::string PlainName(const std::string& source) {
  const auto folder = source.find_last_of('/');
  const std::string name = folder == std::string::npos ? source : source.substr(folder + 1);
  return name.substr(0, name.rfind('.'));
}

template <class Error>
std::unique_ptr<ZavError> Create(const char* key, const char* catalogue, const char* source, int line) {
  auto error = std::make_unique<Error>(key, catalogue);
  error->SetPlace(source ? source : "", line);
  return error;
}

}  // namespace

ZavError::ZavError(std::string key, std::string catalogue, int number)
    : _Key(std::move(key)), _Catalogue(std::move(catalogue)), _Number(number ? number : NumberOf(_Key)) {
  UpdateText();
}

void ZavError::Throw(std::unique_ptr<ZavError> error) {
  if (error) error->Raise();
  ZavFatalErrorSimple("error", __FILE__, __LINE__);
}

bool ZavError::IsInterruption() const {
  return _Key == InterruptKey;
}

void ZavError::AddParameter(std::string value) {
  _Parameters.push_back(std::move(value));
  UpdateText();
}

void ZavError::AddReason(const ZavReason& reason) {
  _Refusal = reason.GetKind();
  AddParameter(reason.GetText());
}

void ZavError::SetPlace(std::string source, int line) {
  _Source = PlainName(source);
  _Line = line;
  UpdateText();
}

void ZavError::UpdateText() {
  _Text = _Key;
  for (const std::string& parameter : _Parameters) _Text += " " + parameter;
  if (!_Source.empty()) _Text += " (" + _Source + ":" + std::to_string(_Line) + ")";
}

std::unique_ptr<ZavError> ZavfynCreateInvalidInternalDataError(const char* source, int line) {
  return Create<ZavInternalError>("InvalidInternalData", "ZavTopologicalOperators", source, line);
}

std::unique_ptr<ZavError> ZavfynCreateInternalOperatorError(const char* source, int line, const char* operatorName) {
  auto error = Create<ZavInternalError>("InternalOperator", "ZavTopologicalOperators", source, line);
  if (operatorName) error->AddParameter(operatorName);
  return error;
}

std::unique_ptr<ZavError> ZavfynCreateInvalidInputDataError(const char* source, int line) {
  return Create<ZavHoxInputError>("InvalidInputData", "ZavTopologicalOperators", source, line);
}

std::unique_ptr<ZavError> ZavfynCreateInterruptError(const char* source, int line) {
  return Create<ZavHoxInputError>(InterruptKey, "ZavMathematics", source, line);
}

void ZavFatalErrorSimple(const char* condition, const char* source, int line) {
  auto error = Create<ZavInternalError>("BrokenCondition", "ZavTopologicalOperators", source, line);
  error->AddParameter(condition);
  error->Raise();
  std::abort();  // Raise never returns
}
