#pragma once
#include "ZavfynAPFeatureCondition.h"
#include "ZavfynAutoPartition_Configuration.h"

class ZavfynSweepableElementContext;

// Rules that tell which element of a solid to cut along first. A line is a condition and, after a comma, perhaps a word
// that puts the elements in order: "closed&depression,smallest". The first line that holds for any element counts.
class ZavfynAPRibbonChoice {
 public:
  explicit ZavfynAPRibbonChoice(const std::vector<std::string>& lines);
  static const ZavfynAPRibbonChoice& GetBuiltIn(ZavfynAutoPartition_Configuration configuration);

  // The one to cut first comes first. Elements without order go along the axes of the body.
  ZavListPtrZavfynSweepableElement Choose(const ZavfynSweepableElementContext& context,
                                          const ZavListPtrZavfynSweepableElement& excluded) const;

 private:
  struct Line {
    ZavfynAPFeatureCondition condition;
    int selector = 0;
  };
  std::vector<Line> _Lines;
};
