/*
 * Picks the elements to try next, best first, from an ordered list of rules. Each rule is a
 * condition and, after a comma, an optional selector that orders what fits. Choose takes the
 * candidates in the order of their places, and the first rule that fits any of them settles the
 * answer; later rules are not asked.
 */
#include "ZavfynAPRibbonChoice.h"

#include "RuleFiles.h"
#include "ZavError.h"
#include "ZavfynSweepableElementContext.h"

using Choice = ZavfynAPRibbonChoice;
using Element = ZavfynSweepableElement;
using Elements = ZavListPtrZavfynSweepableElement;

Choice::ZavfynAPRibbonChoice(const std::vector<std::string>& lines) {
  for (const std::string& line : lines) {
    const std::vector<std::string> fields = ZavfynAPFeatureCondition::Separate(line, ',');
    if (fields.empty() || fields.size() > 2) ZAV_THROW(InvalidInternalData);
    // Selectors are looked up like features and share their numbers; 0 stands for no selector.
    _Lines.push_back(
        {ZavfynAPFeatureCondition(fields[0]), fields.size() == 2 ? Element::GetFeatureNumber(fields[1]) : 0});
  }
}

Elements Choice::Choose(const ZavfynSweepableElementContext& context, const Elements& excluded) const {
  Elements candidates;
  context.GetCandidateElements(excluded, candidates);
  for (const Line& line : _Lines) {
    // Each rule filters a fresh copy, since filtering drops what does not fit and the next rule
    // needs all candidates again.
    Elements chosen = candidates;
    line.condition.FilterElements(chosen);
    if (chosen.IsEmpty()) continue;
    if (context.IsSelector(line.selector)) context.SortBySelector(line.selector, chosen);  // a feature orders nothing
    return chosen;
  }
  return {};
}

// --- Built-in rules ---------------------------------------------------------------------------------------------

const Choice& Choice::GetBuiltIn(ZavfynAutoPartition_Configuration configuration) {
  // Narrow rules come before broad ones: what fits closed&protrusion&nonplanar also fits
  // protrusion, so with protrusion moved to the top the narrow rule would never decide.
  // Alternatives joined by | share one rank and are sorted together.
  static const Choice normal({
      "connectedneighbours&roof&smooth&large&thin&!closed&!orthogonalconvexneighbours",
      "roof&bordedbyfillet&closed",
      "closed&protrusion&small&nonplanar",
      "closed&protrusion&nonplanar",
      "closed&depression,smallest",
      "protrusion&large&ribbonimpactltneighbourimpact,ribbonsmallestimpact",
      "floor&opposedneighbours&planar&thin&bordedbyfillet&neighbourlargeimpact&!closed",
      "twointerfaceissues&thin&closed&roof&opposedneighbours",
      "cylinder&roof&closed&in&!neighbourbordedbyfillet|revolution&opposedneighbours&roof&closed&in",
      "twointerfaceissues&thin&closed&roof&out",
      "protrusion&connectedneighbours&small&planar",
      "protrusion&neighboursmallimpact&ribbonimpactltneighbourimpact&!bordedbyfillet&!closed,minconcavedivto90",
      "protrusion&neighboursmallimpact&ribbonimpactltneighbourimpact",
      "floor&large&smooth&thin&neighboursmallimpact",
      "protrusion&neighboursmallimpact",
      "protrusion",
      "depression",
      "floor",
      "roof&thin&small",
      "closed&revolution&out&large",
      "roof&closed&thin,minconvexdivto90",
      "roof&closed",
      "closed&revolution&out",
      "revolution&out",
      "roof&opposedneighbours",
      "roof&thin",
      "roof",
      "gridpatternlack",
      "twointerfaceissues",
  });
  static const Choice finalCheck({"twointerfaceissues", "gridpatternlack"});
  static const Choice inconsistent({
      "revolution&out&closed",
      "roof&oneinterfaceissue&thin|roof&twointerfaceissues&thin",
  });
  return GetRulesOf(configuration, normal, finalCheck, inconsistent);
}
