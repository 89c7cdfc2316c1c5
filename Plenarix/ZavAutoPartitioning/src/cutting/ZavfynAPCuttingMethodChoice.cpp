/*
 * Picks the method to cut an element with from an ordered list of rules. Each rule text is split
 * at its comma into a method word and an optional condition, once on construction; Choose then
 * returns the first method whose condition fits the element. A caller that adds each failed method
 * to the excluded ones gets the next best at every call, until 0 says that none is left.
 */
#include "ZavfynAPCuttingMethodChoice.h"

#include "RuleFiles.h"
#include "ZavError.h"

using Choice = ZavfynAPCuttingMethodChoice;

Choice::ZavfynAPCuttingMethodChoice(const std::vector<std::string>& lines) {
  for (const std::string& line : lines) {
    // A text without a comma gives a rule with an empty condition.
    const std::vector<std::string> fields = ZavfynAPFeatureCondition::Separate(line, ',');
    if (fields.empty() || fields.size() > 2) ZAV_THROW(InvalidInternalData);
    _Lines.push_back({ZavfynSweepableElement::GetCuttingMethodNumber(fields[0]),
                      ZavfynAPFeatureCondition(fields.size() == 2 ? fields[1] : "")});
  }
}

// An excluded method is skipped on all its lines: once axial has failed, none of the axial rules
// further down comes up again.
int Choice::Choose(const ZavfynSweepableElement& element, const std::vector<int>& excluded) const {
  for (const Line& line : _Lines)
    if (std::find(excluded.begin(), excluded.end(), line.method) == excluded.end() && line.condition.Evaluate(element))
      return line.method;
  return 0;
}

const Choice& Choice::GetBuiltIn(ZavfynAutoPartition_Configuration configuration) {
  // Order is priority. The two texts that end in a comma go on in the next literal, which the
  // language joins to them, so a comma between the literals would make two rules out of one.
  static const Choice normal({
      "convexfillettrack,roof&bordedbyfillet&closed",
      "fromdrawing,twointerfaceissues",
      "ribbonoffset,"
      "connectedneighbours&roof&smooth&large&thin&!closed&!orthogonalconvexneighbours&!revolution",
      "neighbouroffset,depression&closed&ribbonlargeimpact",
      "ribbonextrapolation,depression",
      "ribbonextrapolation,floor&ribbonimpactltneighbourimpact",
      "neighbourextrapolation,floor",
      "ribbonextrapolation,protrusion&ribbonimpactltneighbourimpact&bordedbyfillet",
      "neighbourextrapolation,protrusion",
      "starttargetextrapolation,"
      "roof&thin&revolution&in&!bordedbyfillet&!neighbourbordedbyfillet&closed&!neighbourrevolution",
      "starttargetneighbourextrapolation,roof",
      "axial,revolution&out&closed&nonplanar&hasneighbours",
      "axial,closed&smoothout&nonplanar&hasneighbours",
      "axial,revolution&out&closed&roof&thin",
      "axial,sphere&out&roof&connectedneighbours|sphere&out&!hasneighbours",
      "axial,tore&out&roof&connectedneighbours|tore&out&!hasneighbours",
      "fromdrawing,gridpatternlack",
      "starttargetneighbourborder,revolution&closed&in&roof&thick&nonplanar",
      "starttargetconnection,closed&roof&thin&nonplanar&!revolution",
      "starttargetneighbourborder,closed&roof&thin&nonplanar&opposedneighbours&small&!smooth",
      "starttargetneighbourborder,cylinder&roof&thin&nonplanar&!opposedneighbours&hasonlyonelooponneighbours&small",
  });
  static const Choice finalCheck({"fromdrawing,twointerfaceissues", "fromdrawing,gridpatternlack"});
  static const Choice inconsistent(
      {"axial,revolution&out&closed", "fromdrawing,oneinterfaceissue", "fromdrawing,twointerfaceissues"});
  return GetRulesOf(configuration, normal, finalCheck, inconsistent);
}
