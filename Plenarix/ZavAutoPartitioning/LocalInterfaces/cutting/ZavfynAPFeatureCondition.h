#pragma once
#include <string>
#include <vector>

#include "ZavfynSweepableElement.h"

// A condition on sweepable elements, written in the words of their features: "closed&depression|!thin". "|" means or
// and binds loosest, then "&" for and, then "!" for not; there are no blanks and no parentheses. An empty text holds
// for every element, an unknown word is broken internal data.
class ZavfynAPFeatureCondition {
 public:
  explicit ZavfynAPFeatureCondition(const std::string& text = "");
  bool Evaluate(const ZavfynSweepableElement& element) const;             // a feature that cannot be told is none
  void FilterElements(ZavListPtrZavfynSweepableElement& elements) const;  // leaves those that it holds for

  static std::vector<std::string> Separate(const std::string& text, char separator);  // pieces that are not empty

 private:
  enum class Operator { Always, Or, And, Not, Feature };
  Operator _Operator = Operator::Always;
  int _Feature = 0;
  std::vector<ZavfynAPFeatureCondition> _Operands;
};
