// Which element of a solid is cut first, and how.

#include <cmath>

#include "RevolutionAxis.h"
#include "RuleFiles.h"
#include "ZavGeoFactory.h"
#include "ZavfynAPCuttingMethodChoice.h"
#include "ZavfynAPRibbonChoice.h"
#include "ZavfynSweepableElementContext.h"

using Context = ZavfynSweepableElementContext;
using Element = ZavfynSweepableElement;

// --- Rules ------------------------------------------------------------------------------------------------------

int Context::ChooseCuttingMethod(const Element* element, const std::vector<int>& excluded, Configuration configuration,
                                 int& method) const {
  // Without an element the method is 0, and the result 1 reports that just as it does when no rule
  // fits.
  method = element ? GetCuttingRules<ZavfynAPCuttingMethodChoice>("CuttingMethodChoice", configuration)
                         .Choose(*element, excluded)
                   : 0;
  return method ? 0 : 1;
}

// When no rule fits, elements keeps what it held, and the result is 0 all the same.
int Context::ChooseSweepableElements(const Elements& excluded, Configuration configuration, Elements& elements) const {
  const Elements chosen = GetCuttingRules<ZavfynAPRibbonChoice>("RibbonChoice", configuration).Choose(*this, excluded);
  if (!chosen.IsEmpty()) elements = chosen;
  return 0;
}

int Context::FilterByFeature(int feature, Elements& elements) const {
  Element::CheckFeature(feature);
  Elements kept;
  for (Element* element : elements)
    if (element->HasFeature(feature)) kept.Append(element);
  elements = kept;
  return 0;
}

// --- Order ------------------------------------------------------------------------------------------------------

static int Compare(double a, double b) {
  // Values within the tolerance count as equal, which hands the decision to the next criterion
  // instead of to rounding noise.
  return ZavGetDefaultTolerance().IsEqual(a, b) ? 0 : a < b ? -1 : 1;
}
static int CompareAngles(double a, double b) {
  return std::abs(a - b) <= ZavGetDefaultTolerance().GetEpsilonAngle() ? 0 : a < b ? -1 : 1;
}

// Settles ties after a selector: by size, then thickness, then the two impacts, with the smaller
// first each time. 0 means that all four agree.
int Context::CompareMeasures(const Element* first, const Element* second) const {
  for (const auto measure :
       {&Element::GetSize, &Element::GetThickness, &Element::GetRibbonImpact, &Element::GetNeighbourImpact})
    if (const int order = Compare((first->*measure)(), (second->*measure)())) return order;
  return 0;
}

int Context::SortBySelector(int selector, Elements& elements) const {
  // The position in the table is the selector's number less First, so the entries must keep the
  // order of the numbers. 42 sorts by size with the smallest first, 44 by ribbon impact with the
  // greatest first, and 51 is the last one allowed.
  constexpr struct {
    double (Element::*measure)() const;
    bool greatestFirst;
  } Selectors[] = {{&Element::GetSize, false},
                   {&Element::GetSize, true},
                   {&Element::GetRibbonImpact, true},
                   {&Element::GetRibbonImpact, false},
                   {&Element::GetNeighbourImpact, true},
                   {&Element::GetNeighbourImpact, false},
                   {&Element::GetThickness, false},
                   {&Element::GetMaxConcaveDivTo90, false},
                   {&Element::GetMaxConvexDivTo90, false},
                   {&Element::GetAveragePlanarDeviation, true}};
  constexpr int First = 42;  // the word "smallest"
  if (selector < First || selector >= First + static_cast<int>(std::size(Selectors))) ZAV_THROW(InvalidInternalData);
  const auto& [measure, greatestFirst] = Selectors[selector - First];
  const bool isByFlatness = measure == &Element::GetAveragePlanarDeviation;
  elements.QuickSort([&, &value = measure, &falls = greatestFirst](const Element* a, const Element* b) {
    int order = (isByFlatness ? CompareAngles : Compare)((a->*value)(), (b->*value)());
    if (!order && isByFlatness) order = CompareAngles(a->GetMaxPlanarDeviation(), b->GetMaxPlanarDeviation());
    // Only what the selector itself compares is turned round for greatest first; the ties left
    // after that still go to the smaller.
    return !order ? CompareMeasures(a, b) : falls ? -order : order;
  });
  return 0;
}

// Goes through the directions until the places differ in one by more than the tolerance. Places at
// (1, 5, 0) and (1, 2, 9) tie in the first direction, and 5 against 2 puts the second place first.
// A null direction gives 0 for both and decides nothing, so the inertia axes are added when the
// third one is null.
static int ComparePlaces(const Context& context, const ZavMathPoint& first, const ZavMathPoint& second) {
  const ZavfynAPAxisSystem& own = context.GetBodyAxisSystem();
  const ZavMathAxis& inertia = context.GetInertiaAxis();
  std::vector<ZavMathVector> directions(std::begin(own.directions), std::end(own.directions));
  if (own.directions[2].Norm() == 0)
    for (const ZavMathVector& each :
         {inertia.GetFirstDirection(), inertia.GetSecondDirection(), inertia.GetThirdDirection()})
      directions.push_back(each);
  for (const ZavMathVector& direction : directions)
    if (const int order = Compare((first - own.origin).Dot(direction), (second - own.origin).Dot(direction)))
      return order;
  return 0;
}

int Context::ComparePositions(const Element* first, const Element* second) const {
  return first && second ? ComparePlaces(*this, first->GetCenter(), second->GetCenter()) : 0;
}

void Context::GetCandidateElements(const Elements& excluded, Elements& elements) const {
  // Appends to what the list holds, and then sorts it all. Nulls have to go before the centres are
  // asked for, and each centre is worked out once instead of at every comparison. Sorting by place
  // keeps later choices from hanging on the order in which the elements were listed.
  elements.Append(GetSweepableElements().Difference(excluded));
  elements.RemoveNulls();
  ZavHoxHashTableWithAssoc<Element, ZavMathPoint> centres;  // which take a while
  for (Element* element : elements) centres.Insert(element, element->GetCenter());
  elements.QuickSort(
      [&](const Element* a, const Element* b) { return ComparePlaces(*this, *centres.Find(a), *centres.Find(b)); });
}

// --- Turned bodies ----------------------------------------------------------------------------------------------

bool Context::GetFaceAxis(const ZavFace* face, ZavMathLine& axis) const {
  const auto found = face ? FindRevolutionAxis(*face, *GetBody()->GetFactory()->GetTolerance()) : std::nullopt;
  // Without an axis the caller's line keeps its value.
  if (found) axis = ZavMathLine(found->GetOrigin(), found->GetThirdDirection());
  return found.has_value();
}

void Context::GetFacesOffAxis(const ZavMathLine& axis, ZavListPtrZavFace& faces) const {
  const ZavTolerance& tolerance = *GetBody()->GetFactory()->GetTolerance();
  ZavListPtrZavFace all;
  GetBody()->GetAllFaces(all);
  for (ZavFace* face : all) {
    ZavMathLine own;
    // Both tests are needed: a tilted axis may pass through the same point, and a parallel one may
    // run beside it. A face without an axis of its own counts as off it too.
    if (!GetFaceAxis(face, own) || axis.DistanceTo(own.GetOrigin()) > tolerance.GetResolution() ||
        !own.GetDirection().IsParallel(axis.GetDirection(), tolerance.GetEpsilonAngle()))
      faces.Append(face);
  }
}
