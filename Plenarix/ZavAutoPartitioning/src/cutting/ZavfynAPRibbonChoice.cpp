#include "ZavfynAPRibbonChoice.h"

#include <array>
#include <cmath>

#include "ZavError.h"
#include "ZavfynSweepableElementContext.h"

using Choice = ZavfynAPRibbonChoice;
using Element = ZavfynSweepableElement;
using Elements = ZavListPtrZavfynSweepableElement;

Choice::ZavfynAPRibbonChoice(const std::vector<std::string>& lines) {
  for (const std::string& line : lines) {
    const std::vector<std::string> fields = ZavfynAPFeatureCondition::Separate(line, ',');
    if (fields.empty() || fields.size() > 2) ZAV_THROW(InvalidInternalData);
    _Lines.push_back(
        {ZavfynAPFeatureCondition(fields[0]), fields.size() == 2 ? Element::GetFeatureNumber(fields[1]) : 0});
  }
}

// --- Order ------------------------------------------------------------------------------------------------------

namespace {

int Compare(double a, double b) {
  return ZavGetDefaultTolerance().IsEqual(a, b) ? 0 : a < b ? -1 : 1;
}
int CompareAngles(double a, double b) {
  return std::abs(a - b) <= ZavGetDefaultTolerance().GetEpsilonAngle() ? 0 : a < b ? -1 : 1;
}

struct Selector {
  double (Element::*measure)() const;
  bool greatestFirst;
};

// By number from 42, the word "smallest".
constexpr int FirstSelector = 42;
constexpr Selector Selectors[] = {{&Element::GetSize, false},
                                  {&Element::GetSize, true},
                                  {&Element::GetRibbonImpact, true},
                                  {&Element::GetRibbonImpact, false},
                                  {&Element::GetNeighbourImpact, true},
                                  {&Element::GetNeighbourImpact, false},
                                  {&Element::GetThickness, false},
                                  {&Element::GetMaxConcaveDivTo90, false},
                                  {&Element::GetMaxConvexDivTo90, false},
                                  {&Element::GetAveragePlanarDeviation, true}};

void SortBySelector(int number, Elements& elements) {
  if (number < FirstSelector) return;  // a feature orders nothing
  const Selector& selector = Selectors[number - FirstSelector];
  const bool isByFlatness = selector.measure == &Element::GetAveragePlanarDeviation;
  elements.QuickSort([&](const Element* a, const Element* b) {
    int first = (isByFlatness ? CompareAngles : Compare)((a->*selector.measure)(), (b->*selector.measure)());
    if (!first && isByFlatness) first = CompareAngles(a->GetMaxPlanarDeviation(), b->GetMaxPlanarDeviation());
    if (first) return selector.greatestFirst ? -first : first;
    for (const auto measure :
         {&Element::GetSize, &Element::GetThickness, &Element::GetRibbonImpact, &Element::GetNeighbourImpact})
      if (const int next = Compare((a->*measure)(), (b->*measure)())) return next;
    return 0;
  });
}

// Along the directions of the body that have a sense, and along its inertia axes where the last one has none.
void SortByPosition(const ZavfynSweepableElementContext& context, Elements& elements) {
  const ZavfynAPAxisSystem& own = context.GetBodyAxisSystem();
  const ZavMathAxis& inertia = context.GetInertiaAxis();
  std::vector<ZavMathVector> directions(std::begin(own.directions), std::end(own.directions));
  if (own.directions[2].Norm() == 0)
    for (const ZavMathVector& each :
         {inertia.GetFirstDirection(), inertia.GetSecondDirection(), inertia.GetThirdDirection()})
      directions.push_back(each);
  ZavHoxHashTableWithAssoc<Element, std::vector<double>> places;
  for (Element* element : elements) {
    const ZavMathVector at = element->GetCenter() - own.origin;
    for (const ZavMathVector& direction : directions) places[element].push_back(at.Dot(direction));
  }
  elements.QuickSort([&](const Element* a, const Element* b) {
    const std::vector<double>&ofA = *places.Find(a), &ofB = *places.Find(b);
    for (std::size_t i = 0; i < ofA.size(); ++i)
      if (const int order = Compare(ofA[i], ofB[i])) return order;
    return 0;
  });
}

}  // namespace

Elements Choice::Choose(const ZavfynSweepableElementContext& context, const Elements& excluded) const {
  Elements candidates = context.GetSweepableElements().Difference(excluded);
  SortByPosition(context, candidates);
  for (const Line& line : _Lines) {
    Elements chosen = candidates;
    line.condition.FilterElements(chosen);
    if (chosen.IsEmpty()) continue;
    SortBySelector(line.selector, chosen);
    return chosen;
  }
  return {};
}

// --- Built-in rules ---------------------------------------------------------------------------------------------

const Choice& Choice::GetBuiltIn(ZavfynAutoPartition_Configuration configuration) {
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
  return configuration == ZavfynAutoPartition_Configuration::Normal       ? normal
         : configuration == ZavfynAutoPartition_Configuration::FinalCheck ? finalCheck
                                                                          : inconsistent;
}
