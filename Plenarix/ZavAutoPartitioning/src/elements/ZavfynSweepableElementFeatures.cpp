// What sweepable elements are called in cutting rules and dumps, and how two of them compare.

#include "ZavHoxOutput.h"
#include "ZavJexTopoUtilities.h"
#include "ZavSurface.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElement.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

using Element = ZavfynSweepableElement;

// --- Words ------------------------------------------------------------------------------------------------------

namespace {

// The keyword is what cutting rules use and the label is what dumps print. A null test marks an
// entry that cannot be answered for one element alone.
struct Feature {
  const char *keyword, *label;
  bool (Element::*test)() const = nullptr;
};

// By number, from 1. 41 names nothing; the words after it put elements in order.
constexpr Feature Features[] = {
    {"protrusion", "Protrusion", &Element::IsProtrusion},
    {"depression", "Depression", &Element::IsDepression},
    {"revolution", "Revolution", &Element::IsRevolution},
    {"cylinder", "Cylinder", &Element::IsCylinder},
    {"sphere", "Sphere", &Element::IsSphere},
    {"tore", "Tore", &Element::IsTore},
    {"neighbourrevolution", "Neighbour Revolution", &Element::IsNeighbourRevolution},
    {"closed", "Closed", &Element::IsClosed},
    {"small", "Small", &Element::IsSmall},
    {"large", "Large", &Element::IsLarge},
    {"ribbonlargeimpact", "Ribbon Large Impact", &Element::HasRibbonLargeImpact},
    {"ribbonsmallimpact", "Ribbon Small Impact", &Element::HasRibbonSmallImpact},
    {"neighbourlargeimpact", "Neighbour Large Impact", &Element::HasNeighbourLargeImpact},
    {"neighboursmallimpact", "Neighbour Small Impact", &Element::HasNeighbourSmallImpact},
    {"floor", "Floor", &Element::IsFloor},
    {"roof", "Roof", &Element::IsRoof},
    {"thin", "Thin", &Element::IsThin},
    {"smooth", "Smooth", &Element::IsSmooth},
    {"smoothout", "SmoothOut", &Element::IsSmoothOut},
    {"ribbonimpactltneighbourimpact", "Ribbon Impact lower than Neighbour Impact",
     &Element::HasRibbonImpactLtNeighbourImpact},
    {"neighbourimpactltribbonimpact", "Neighbour Impact lower than Ribbon Impact",
     &Element::HasNeighbourImpactLtRibbonImpact},
    {"bordedbyfillet", "Borded By Fillet", &Element::IsBordedByFillet},
    {"neighbourbordedbyfillet", "Neighbour Borded By Fillet", &Element::IsNeighbourBordedByFillet},
    {"oneinterfaceissue", "One Interface Issue", &Element::HasOneInterfaceIssue},
    {"twointerfaceissues", "Two Interface Issues", &Element::HasTwoInterfaceIssues},
    {"inconsistentsweepdir", "Inconsistent Sweep Direction", &Element::HasInconsistentSweepDirection},
    {"gridpatternlack", "Grid Pattern Lack", &Element::HasGridPatternLack},
    {"nonplanar", "Non Planar", &Element::IsNonPlanar},
    {"planar", "Planar", &Element::IsPlanar},
    {"in", "In", &Element::IsIn},
    {"out", "Out", &Element::IsOut},
    {"thick", "Thick", &Element::IsThick},
    {"opposedneighbours", "Opposed Neighbours", &Element::HasOpposedNeighbours},
    {"connectedneighbours", "Connected Neighbours", &Element::HasConnectedNeighbours},
    {"pseudosharp", "Pseudo Sharp", &Element::IsPseudoSharp},
    {"orthogonalconvexneighbours", "Orthogonal Convex Neighbours", &Element::HasOrthogonalConvexNeighbours},
    {"orthogonalconcaveneighbours", "Orthogonal Concave Neighbours", &Element::HasOrthogonalConcaveNeighbours},
    {"hasneighbours", "Has Neighbours", &Element::HasNeighbours},
    {"hasonlyonelooponneighbours", "Has OnlyOne Loop On Neighbours", &Element::HasOnlyOneLoopOnNeighbours},
    {"hasbothconvexandconcaveneighbour", "Has Both Convex And Concave Neighbour",
     &Element::HasBothConvexAndConcaveNeighbour},
    {"", ""},
    {"smallest", ""},
    {"largest", ""},
    {"ribbonlargestimpact", ""},
    {"ribbonsmallestimpact", ""},
    {"neighbourlargestimpact", ""},
    {"neighboursmallestimpact", ""},
    {"thinnest", ""},
    {"minconcavedivto90", ""},
    {"minconvexdivto90", ""},
    {"planarest", ""}};

// The position is the method's number, from 1 for "ribbonextrapolation" to 13 for
// "starttargetconnection". Inserting a word before the end would shift the numbers after it.
constexpr const char* CuttingMethods[] = {"ribbonextrapolation",
                                          "neighbourextrapolation",
                                          "convexneighbourextrapolation",
                                          "starttargetextrapolation",
                                          "starttargetneighbourextrapolation",
                                          "axial",
                                          "neighbouroffset",
                                          "ribbonoffset",
                                          "fromdrawing",
                                          "meetingzone",
                                          "convexfillettrack",
                                          "starttargetneighbourborder",
                                          "starttargetconnection"};

// Serves both tables; the name function picks the keyword out of an entry. The comparison is
// exact, including case: "thin" is found among the features, "Thin" is not.
template <class Words, class Name>
int NumberOf(const Words& words, const char* kind, const std::string& keyword, Name name) {
  const auto found =
      std::find_if(std::begin(words), std::end(words), [&](auto& word) { return keyword == name(word); });
  // The empty keyword has to be refused separately, because it would match entry 41 of the
  // features, whose keyword is empty.
  if (keyword.empty() || found == std::end(words)) {
    ZavHoxOutput::GetOut() << "ERROR: Unrecognized " << kind << ": " << keyword << "\n";
    ZAV_THROW(InvalidInternalData);
  }
  // Turns the index into a number counted from 1: "thin" stands at index 16 and gives 17.
  return static_cast<int>(found - std::begin(words)) + 1;
}

}  // namespace

// Ordering words get a number here too, such as 42 for "smallest", but HasFeature throws for them.
// A keyword that can be looked up is therefore not necessarily one that can be tested.
int Element::GetFeatureNumber(const std::string& keyword) {
  return NumberOf(Features, "Feature", keyword, [](const Feature& feature) { return feature.keyword; });
}
void Element::CheckFeature(int number) {
  // Lets 1 to 40 through; 41 to 51 are in the table but have no test. The range is checked first,
  // so the table is not read outside its bounds.
  if (number < 1 || number > static_cast<int>(std::size(Features)) || !Features[number - 1].test)
    ZAV_THROW(InvalidInternalData);
}
bool Element::HasFeature(int number) const {
  CheckFeature(number);
  return (this->*Features[number - 1].test)();
}
int Element::GetCuttingMethodNumber(const std::string& keyword) {
  return NumberOf(CuttingMethods, "Cutting Method", keyword, [](const char* method) { return method; });
}
// An unknown number gives an empty string, whereas GetCuttingMethodNumber throws on an unknown
// word, the empty one included.
std::string Element::GetCuttingMethodKeyword(int number) {
  return number >= 1 && number <= static_cast<int>(std::size(CuttingMethods)) ? CuttingMethods[number - 1] : "";
}

// --- Features ---------------------------------------------------------------------------------------------------

bool Element::HasRibbonKind(Side::Kind kind) const {
  // One side of the kind is enough; an element without ribbon sides has none.
  return std::any_of(_RibbonSides.begin(), _RibbonSides.end(),
                     [&](const Side* side) { return side->GetKind() == kind; });
}
// Testing the largest deviation is enough, since smaller ones then lie within the angle tolerance
// as well.
bool Element::HasOrthogonalConvexNeighbours() const {
  return GetMaxConvexDivTo90() <= ZavGetDefaultTolerance().GetEpsilonAngle();
}
bool Element::HasOrthogonalConcaveNeighbours() const {
  return GetMaxConcaveDivTo90() <= ZavGetDefaultTolerance().GetEpsilonAngle();
}

// True when a exceeds b or equals it within the default tolerance. The tests below use it both
// ways, putting the limit first for an upper bound and the measured value first for a lower one.
// Since equality counts in both directions, two opposite features can hold at once.
static bool IsAtLeast(double a, double b) {
  return !ZavGetDefaultTolerance().IsGreater(b, a);
}

// At most a fifth of the body size, while IsLarge asks for at least half. In a body of size 100,
// elements up to 20 are small, those from 50 are large, and those between are neither.
bool Element::IsSmall() const {
  return IsAtLeast(GetElementContext().GetBodySize() / 5, GetSize());
}
bool Element::IsLarge() const {
  return IsAtLeast(GetSize(), GetElementContext().GetBodySize() / 2);
}
// At most a sixth of the element's oriented size: for 60, a thickness up to 10 is thin.
bool Element::IsThin() const {
  return IsAtLeast(GetOrientedSize() / 6, GetThickness());
}
bool Element::IsThick() const {
  // The versioning switch chooses which size the thickness is measured against, whereas IsThin
  // uses the oriented one regardless. With an oriented size of 60 and a plain size of 90, an
  // element is thick from 12 or from 18, depending on the switch. A change here alters which
  // elements match existing rules.
  const double size = GetWeekVersioning("AP_MaxDiagUsingOBB", 6, false) ? GetOrientedSize() : GetSize();
  return IsAtLeast(GetThickness(), size / 5);
}
// The ribbon's impact is weighed against the element's own size, the neighbours' impact below
// against the body.
bool Element::HasRibbonLargeImpact() const {
  return IsAtLeast(GetRibbonImpact(), GetSize());
}
bool Element::HasRibbonSmallImpact() const {
  return IsAtLeast(GetSize(), GetRibbonImpact());
}
bool Element::HasNeighbourLargeImpact() const {
  // The limit is a third of the body's oriented size, shared with HasNeighbourSmallImpact. For 90
  // the limit is 30, and an impact of exactly 30 is both large and small.
  return IsAtLeast(GetNeighbourImpact(), GetElementContext().GetBodyOrientedSize() / 3);
}
bool Element::HasNeighbourSmallImpact() const {
  return IsAtLeast(GetElementContext().GetBodyOrientedSize() / 3, GetNeighbourImpact());
}
// Equal impacts satisfy this test and its counterpart below, so "lower than" includes equality
// within the tolerance.
bool Element::HasRibbonImpactLtNeighbourImpact() const {
  return IsAtLeast(GetNeighbourImpact(), GetRibbonImpact());
}
bool Element::HasNeighbourImpactLtRibbonImpact() const {
  return IsAtLeast(GetRibbonImpact(), GetNeighbourImpact());
}

// --- Comparison -------------------------------------------------------------------------------------------------

bool Element::IsSameAs(const Element& other) const {
  // Start and target have to agree as they stand; an element with the two swapped is not the same
  // here, although HasSameStartTargetAs accepts it. Directions are compared too, so the same sides
  // swept the other way differ.
  return GetBody() == other.GetBody() && Side::HaveSameSides(_RibbonSides, other._RibbonSides) &&
         Side::HaveSameSides(_StartSides, other._StartSides) && Side::HaveSameSides(_TargetSides, other._TargetSides) &&
         _RibbonDirections == other._RibbonDirections && _CrossingEdges.IsSameAs(other._CrossingEdges) &&
         _LimitingEdges.IsSameAs(other._LimitingEdges);
}

// Accepts the ends straight or swapped: from {1} to {2} matches from {2} to {1}, because a band
// can be run through from either end.
bool Element::HasSameStartTargetAs(const Element& other) const {
  const auto match = [&](const Sides& start, const Sides& target) {
    return Side::HaveSameSides(_StartSides, start) && Side::HaveSameSides(_TargetSides, target);
  };
  return match(other._StartSides, other._TargetSides) || match(other._TargetSides, other._StartSides);
}

bool Element::SharesStartTargetFacesWith(const Element& other) const {
  // Start and target faces are pooled on both sides, so one shared face is enough, even if it is
  // at the start of one element and the target of the other.
  ZavListPtrZavFace ends = GetStartFaces(), otherEnds = other.GetStartFaces();
  ends.Append(GetTargetFaces());
  otherEnds.Append(other.GetTargetFaces());
  return ZavRiloShapeUtilities::HaveCommonElements(ends, otherEnds);
}

bool Element::AreRibbonsTouching(const Element& other) const {
  // Ribbons touch when they share a face or when their faces are connected.
  const ZavListPtrZavFace own = GetRibbonFaces(), others = other.GetRibbonFaces();
  return ZavRiloShapeUtilities::HaveCommonElements(own, others) || ZavJexTopoUtilities::AreConnected(own, others);
}

bool Element::IsLinkedTo(const Element& other) const {
  // An element without crossing edges counts as linked to whatever it is compared with. Otherwise
  // one common crossing edge or zone face is needed: edges {4, 7} and {7, 9} are linked through 7.
  // Context::CreateSideElements merges elements on the strength of this, so loosening it joins
  // more bands.
  return _CrossingEdges.IsEmpty() || other._CrossingEdges.IsEmpty() ||
         !_CrossingEdges.Intersection(other._CrossingEdges).IsEmpty() ||
         !_ZoneFaces.Intersection(other._ZoneFaces).IsEmpty();
}

bool Element::HasRibbonSideAdjacentTo(const Side& side) const {
  return std::any_of(_RibbonSides.begin(), _RibbonSides.end(),
                     [&](const Side* ribbon) { return side.IsAdjacentTo(*ribbon); });
}

bool Element::HasRibbonSide(const Side* side, int direction) const {
  // Locate counts from 1 and gives 0 when the side is absent, so the directions are not read in
  // that case. _RibbonDirections runs parallel to _RibbonSides, and both must be changed together.
  // A side held in the other direction does not count.
  const int at = _RibbonSides.Locate(side);
  return at && _RibbonDirections[at] == direction;
}

bool Element::IsAxiallyTouching(const Element& other) const {
  return GetBody() == other.GetBody() && _Axial.HasSameAxis(other._Axial) && AreRibbonsTouching(other);
}

// Through groups: also when one of the elements that either of them touches is related to the other one, or to one that
// the other one touches.
bool Element::IsAxiallyLinkedTo(const Element& other, bool throughGroups) const {
  // Body and axis must agree whatever else holds. After that, touching ribbons suffice, or equal
  // contact kinds together with a shared end face; the groups are asked last, as that may require
  // computing them.
  if (GetBody() != other.GetBody() || !_Axial.HasSameAxis(other._Axial)) return false;
  if (AreRibbonsTouching(other)) return true;
  if (_Contact.HasSameContactKinds(other._Contact) && SharesStartTargetFacesWith(other)) return true;
  if (!throughGroups) return false;
  // Partners come from the groups of type 2. Both lookups go through this element's context, so
  // the other element must belong to it for its partners to be found.
  ZavListPtrZavfynSweepableElement own = GetElementContext().GetGroupPartners(*this, 2),
                                   others = GetElementContext().GetGroupPartners(other, 2);
  // GetGroupPartners leaves out the element asked about, so both are put back to be compared with
  // the other's partners. The casts are there because the list holds non-const pointers; the
  // comparison does not modify the elements.
  own.Append(const_cast<Element*>(this));
  others.Append(const_cast<Element*>(&other));
  return std::any_of(own.begin(), own.end(), [&](const Element* a) {
    // Passing false keeps this to one step through the groups; with true, partners would look up
    // their own partners in turn and the calls might not end.
    return std::any_of(others.begin(), others.end(), [&](const Element* b) { return a->IsAxiallyLinkedTo(*b, false); });
  });
}

bool Element::HasSameEndsAs(const Element& other) const {
  // Elements lacking a start or a target are ruled out first, so that two of them do not count as
  // having the same ends.
  const auto hasEnds = [](const Element& each) { return !each._StartSides.IsEmpty() && !each._TargetSides.IsEmpty(); };
  return GetBody() == other.GetBody() && hasEnds(*this) && hasEnds(other) && HasSameStartTargetAs(other);
}

bool Element::IsCylinderParallelTo(const Element& other) const {
  // Just the directions of the axes are compared, so cylinders lying apart qualify, as do those of
  // different radius.
  return GetBody() == other.GetBody() && IsCylinder() && other.IsCylinder() &&
         GetAxis().GetThirdDirection().IsParallel(other.GetAxis().GetThirdDirection());
}

bool Element::IsRevolutionCompatibleWith(const Element& other) const {
  return GetBody() == other.GetBody() && other.IsRevolution() && _Axial.HasSameAxis(other._Axial);
}

// --- Dumps ------------------------------------------------------------------------------------------------------

// By number, but thick beside thin.
static std::vector<int> DumpOrder() {
  // These are positions in Features and have to follow if entries are moved there.
  constexpr int Thin = 17, Thick = 32;
  std::vector<int> order;
  // Stops at the first entry without a test, number 41, so DumpFeatures can pass each number to
  // HasFeature without an exception. The order is 1 to 17, 32, 18 to 31, then 33 to 40.
  for (int number = 1; number <= static_cast<int>(std::size(Features)) && Features[number - 1].test; ++number) {
    if (number != Thick) order.push_back(number);
    if (number == Thin) order.push_back(Thick);
  }
  return order;
}

void Element::DumpFeatures(ZavHoxOutput& output) const {
  output << "#Absolute Features\n";
  // Labels are printed for the features that hold; the others leave no line.
  for (const int number : DumpOrder())
    if (HasFeature(number)) output << "  - " << Features[number - 1].label << "\n";
  output << "#Relative Features\n  - Size : " << GetSize() << "\n  - Ribbon Impact : " << GetRibbonImpact()
         << "\n  - Neighbour Impact : " << GetNeighbourImpact() << "\n";
  // A thickness not above the resolution is left out rather than printed as a value near zero.
  if (GetThickness() > ZavGetDefaultTolerance().GetResolution()) output << "  - Thickness : " << GetThickness() << "\n";
  output << "  - Max Concave Div To 90 : " << GetMaxConcaveDivTo90() << "\n";
  output << "  - Max Convex Div To 90 : " << GetMaxConvexDivTo90() << "\n";
  output << "  - Average Planar Deviation : " << GetAveragePlanarDeviation() << "\n";
  output << "  - Max Planar Deviation : " << GetMaxPlanarDeviation() << "\n";
}

void Element::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  output << "# ---------------------------\n#      SweepableElement      \n# ---------------------------\n";
  output << "#Ribbon Sides      \n";
  // Sides and directions are read at the same position, counted from 1; the "#index" printed is
  // the direction, not the place in the list.
  for (int i = 1; i <= _RibbonSides.Size(); ++i) {
    _RibbonSides[i]->Dump(output);
    output << "    #index : " << _RibbonDirections[i] << "\n";
  }
  output << "#Start Sides      \n";
  Side::DumpSides(_StartSides, output);
  output << "#Target Sides      \n";
  Side::DumpSides(_TargetSides, output);
  output << "#Crossing Edges      \n";
  ZavfynUtilDebug::DumpTags(GetCrossingEdges(), output);
  output << "#Limiting Edges      \n";
  ZavfynUtilDebug::DumpTags(GetLimitingEdges(), output);
  DumpFeatures(output);
  output << "#Criteria\n";
  _Contact.Dump(output);
  output << "  #Closure Type\n  - " << (IsClosed() ? "Closed" : "Open") << "\n";
  // "Out" here means not In; IsOut is not asked, unlike in the feature list above.
  output << "  #Side Type\n  - " << (IsIn() ? "In" : "Out") << "\n";
  _Axial.Dump(output);
  output << "  #Size\n  #ExtrapolationImpact\n  #Thickness\n  #Smooth\n";  // their values stand above
}
