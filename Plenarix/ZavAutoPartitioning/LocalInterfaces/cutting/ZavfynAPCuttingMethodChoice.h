#pragma once
#include "ZavfynAPFeatureCondition.h"
#include "ZavfynAutoPartition_Configuration.h"

// Rules that tell how to cut along an element. A line is the word of a method and, after a comma, a condition:
// "neighbourextrapolation,protrusion". The first line that holds for the element counts.
class ZavfynAPCuttingMethodChoice {
 public:
  explicit ZavfynAPCuttingMethodChoice(const std::vector<std::string>& lines);
  static const ZavfynAPCuttingMethodChoice& GetBuiltIn(ZavfynAutoPartition_Configuration configuration);

  int Choose(const ZavfynSweepableElement& element, const std::vector<int>& excluded) const;  // 0 when none is left

 private:
  struct Line {
    int method;
    ZavfynAPFeatureCondition condition;
  };
  std::vector<Line> _Lines;
};
