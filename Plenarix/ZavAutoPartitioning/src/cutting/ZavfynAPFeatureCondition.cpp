/*
 * Turns a text such as sphere&out|tore&!in into a tree of conditions and evaluates it for an
 * element. The constructor calls itself for each operand, down to single feature words, and
 * Evaluate walks the same tree.
 */
#include "ZavfynAPFeatureCondition.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"

using Condition = ZavfynAPFeatureCondition;

// Empty pieces are dropped, so !closed split at ! gives just closed, and an empty text gives no
// pieces.
std::vector<std::string> Condition::Separate(const std::string& text, char separator) {
  std::vector<std::string> pieces(1);
  for (const char letter : text)
    if (letter == separator)
      pieces.emplace_back();
    else
      pieces.back() += letter;
  std::erase(pieces, "");
  return pieces;
}

Condition::ZavfynAPFeatureCondition(const std::string& text) {
  if (text.empty()) return;
  constexpr std::pair<char, Operator> Loosest[] = {{'|', Operator::Or}, {'&', Operator::And}, {'!', Operator::Not}};
  // The loosest sign splits first, which makes & bind tighter than | and ! tighter than both;
  // there are no brackets.
  for (const auto& [sign, meaning] : Loosest) {
    if (text.find(sign) == std::string::npos) continue;
    _Operator = meaning;
    for (const std::string& operand : Separate(text, sign)) _Operands.emplace_back(operand);
    return;
  }
  _Operator = Operator::Feature;
  _Feature = ZavfynSweepableElement::GetFeatureNumber(text);
}

static bool HasFeature(const ZavfynSweepableElement& element, int feature) {
  try {
    return element.HasFeature(feature);
  } catch (const ZavError& error) {
    // An interruption must get through to stop the run; other errors count as a feature that is
    // not there, so its negation holds.
    if (error.IsInterruption()) throw;
    ZavHoxOutput::GetOut() << "ERROR: Unrecognized Feature in ZavfynAPFeatureConditionTree::CheckFeature : " << feature
                           << "\n";
    return false;
  }
}

bool Condition::Evaluate(const ZavfynSweepableElement& element) const {
  const auto holds = [&](const Condition& operand) { return operand.Evaluate(element); };
  switch (_Operator) {
    case Operator::Or:
      return std::any_of(_Operands.begin(), _Operands.end(), holds);
    case Operator::And:
      return std::all_of(_Operands.begin(), _Operands.end(), holds);
    case Operator::Not:
      return _Operands.size() == 1 && !holds(_Operands.front());
    case Operator::Feature:
      return HasFeature(element, _Feature);
    default:
      return true;
  }
}

void Condition::FilterElements(ZavListPtrZavfynSweepableElement& elements) const {
  ZavListPtrZavfynSweepableElement kept;
  for (ZavfynSweepableElement* element : elements)
    if (Evaluate(*element)) kept.Append(element);
  elements = kept;
}
