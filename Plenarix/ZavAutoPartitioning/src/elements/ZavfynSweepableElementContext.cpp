/*
 * Builds sweepable elements from the sides of one body and sorts them into groups. Callers add
 * sides first; ComputeSweepableElements then works out how the sides neighbour one another, lets
 * the valid ones join or start elements, and combines elements that end on each other. The
 * elements live in the context's chain, from which GetSweepableElements takes a list, while the
 * sides are owned here. Groups are made on first request and kept until ForgetGroups drops them.
 * Sides and elements can also be compared, traced to a file, coloured, and exchanged with a
 * record, after which a reading context computes the neighbourhoods again.
 */
#include "ZavfynSweepableElementContext.h"

#include <ctime>
#include <filesystem>

#include "RecordPart.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTemporaryFile.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynSideHashTable.h"
#include "ZavfynUtilDebug.h"

using Context = ZavfynSweepableElementContext;
using Element = ZavfynSweepableElement;

Context::ZavfynSweepableElementContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                                       ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&body, op, configuration) {
  AttachChainMaster("SweepableElement");
}
Context::~ZavfynSweepableElementContext() = default;

// An interruption seen by the operator's own persistent context is first turned into a request on
// this one, and the base class then gives the answer. Without an operator, as in a context made by
// Exchange, the base class decides alone.
bool Context::IsInterrupted(bool report, int checkpoint, const char* file) {
  const ZavPersistentExtTopOperator* op = GetPersistentExtTopOperator();
  ZavfynPersistentContext* run = op ? op->GetPersistentContext() : nullptr;
  if (run && run->IsInterrupted(report, checkpoint, file)) SetInterruptionRequested(true);
  return ZavfynPersistentContext::IsInterrupted(report, checkpoint, file);
}

// Built at the first call, although the method is const, and returned unchanged by later calls.
const ZavfynAugmentedBody& Context::GetAugmentedBody() const {
  if (!_AugmentedBody) _AugmentedBody.emplace(*GetBody(), GetSoftwareConfiguration());
  return *_AugmentedBody;
}

// --- Sides ------------------------------------------------------------------------------------------------------

void Context::AddSide(const ZavListPtrZavFace& faces, const ZavfynSweepableElementSideStoppingZone& fillets,
                      Side::Kind kind) {
  // Numbers start at 1: the size is read before the new side is stored, so the first side gets 0 +
  // 1.
  _Sides.push_back(std::make_unique<Side>(faces, fillets, kind, static_cast<int>(_Sides.size()) + 1));
}

void Context::RemoveStoppingFaces(const ZavListPtrZavFace& faces) {
  for (const auto& side : _Sides) side->RemoveStoppingFaces(faces);
}

// The list holds plain pointers; _Sides keeps the ownership, so they must not be deleted or
// outlive the context.
Context::Sides Context::GetSides() const {
  Sides sides;
  for (const auto& side : _Sides) sides.Append(side.get());
  return sides;
}

Context::Side* Context::GetSide(int number) const {
  const auto found =
      std::find_if(_Sides.begin(), _Sides.end(), [&](auto& side) { return side->GetNumber() == number; });
  return found == _Sides.end() ? nullptr : found->get();
}

// Sides match when their faces form the same set; kind and stopping zone are not compared. If none
// matches, a copy of the given side is stored, so the result belongs to this context and may
// differ from the argument.
Context::Side* Context::RequireSide(const Side& like) {
  const auto found = std::find_if(_Sides.begin(), _Sides.end(),
                                  [&](auto& side) { return side->GetFaces().IsSameSet(like.GetFaces()); });
  if (found != _Sides.end()) return found->get();
  _Sides.push_back(std::make_unique<Side>(like));
  // The size is read after the push, so there is no + 1 as in AddSide: with three sides held
  // before, the copy becomes number 4.
  _Sides.back()->SetNumber(static_cast<int>(_Sides.size()));
  return _Sides.back().get();
}

// Gives a new context with one plain side for each table, followed by the sides that no table
// holds. Stopping zones and kinds are not carried over, and numbers start afresh: from sides 1 to
// 4 with 2 and 3 merged, the merged side becomes 1, old 1 becomes 2 and old 4 becomes 3. Elements
// are not computed here.
std::unique_ptr<Context> Context::CreateMergedSidesContext(const std::vector<ZavfynSideHashTable>& merged) const {
  auto context = std::make_unique<Context>(*GetBody(), GetPersistentExtTopOperator(), GetSoftwareConfiguration());
  ZavfynSideHashTable done;
  for (const ZavfynSideHashTable& sides : merged) {
    context->AddSide(sides.GetFaces(), {}, Side::Plain);
    done.Insert(sides);
  }
  for (const auto& side : _Sides)
    if (!done.Contains(side.get())) context->AddSide(side->GetFaces(), {}, Side::Plain);
  return context;
}

// --- Elements ---------------------------------------------------------------------------------------------------

int Context::ComputeSweepableElements() {
  // Returns 0 when finished and 1 when interrupted. The neighbourhoods need a loop of their own,
  // because creating elements relies on them. An interruption in the second loop leaves the
  // elements made so far in the chain, not yet combined.
  const Sides sides = GetSides();
  for (Side* side : sides) {
    if (IsInterrupted(false, -1)) return 1;
    side->ComputeNeighbourhood(sides);
  }
  for (Side* side : sides) {
    if (IsInterrupted(false, -1)) return 1;
    if (!side->HasValidNeighbourhood()) continue;
    // A valid side is tried in direction 2; with four neighbours it is tried in direction 1 as
    // well, so it can belong to two bands that cross on it.
    CreateSideElements(*side, 2);
    if (side->HasFourNeighbours()) CreateSideElements(*side, 1);
  }
  CombineCrossedElements();
  return 0;
}

// Gives the side to every element that it continues. Elements that become linked through it are merged into the first
// of them; a side that continues none starts an element of its own.
void Context::CreateSideElements(Side& side, int direction) {
  Element* host = nullptr;
  ZavListPtrZavfynSweepableElement linked;
  for (Element* element : GetSweepableElements()) {
    // An element that already has the side in this direction ends the search, so no further
    // element is started for it.
    if (element->HasRibbonSide(&side, direction)) {
      host = element;
      break;
    }
    if (!element->HasRibbonSideAdjacentTo(side) || !element->IsCrossedBySideEdges(side, direction)) continue;
    // A linked element does not get the side itself, since it is about to be merged into the host,
    // which has it. An unlinked one gets it too. If the side continues A, B and C, and just C is
    // linked to A, then A and B both receive the side and C goes into A.
    if (host && element->IsLinkedTo(*host)) {
      linked.AppendIfAbsent(host);
      linked.AppendIfAbsent(element);
      continue;
    }
    element->AddRibbonSide(&side, direction);
    if (!host) host = element;
  }
  // The list counts from 1 and its first entry takes in the others. Merge has to read an element
  // before that element leaves the chain.
  for (int i = 2; i <= linked.Size(); ++i) {
    linked[1]->Merge(*linked[i]);
    linked[i]->RemoveEltFromChain();
  }
  if (!host) (new Element(*this))->AddRibbonSide(&side, direction);  // the chain owns it
  // Groups refer to elements that may just have changed or left the chain.
  ForgetGroups();
}

// Two bands that are each other's end make one that bends a little where they meet. The new one may be combined again.
void Context::CombineCrossedElements() {
  // This list grows during the loops, and both bounds are read again on each pass. If 1 and 2 of
  // three elements combine into 4, the pairs 1-4, 2-4 and 3-4 are tried later. IsNewBand keeps the
  // same band from being appended again and again.
  ZavListPtrZavfynSweepableElement elements = GetSweepableElements();
  for (int i = 1; i <= elements.Size(); ++i)
    for (int j = i + 1; j <= elements.Size(); ++j) {
      const Element &first = *elements[i], &second = *elements[j];
      const Element::Crossing crossing = GetCrossing(first, second);
      if (crossing == Element::NotCrossing) continue;
      ZavListPtrZavEdge between;
      ZavRiloShapeUtilities::GetCommonEdges(first.GetRibbonFaces(), second.GetRibbonFaces(), between);
      if (!ZavfynAPUtilities::AreSlightlyConvex(between, GetBody())) continue;
      auto* combined = new Element(*this);  // the chain owns it
      combined->Combine(first, second, crossing);
      if (IsNewBand(*combined))
        elements.Append(combined);
      else
        combined->RemoveEltFromChain();
    }
}

// Several bands in a row are found in more than one way. One that ends on itself is none.
bool Context::IsNewBand(const Element& combined) const {
  // A band is refused if a face of its ribbon is also one of its end faces, or if another element
  // has the same ribbon faces and the same ends, in either order. With bands A, B and C in a row,
  // joining AB to C and A to BC gives the same faces. The candidate is already in the chain, so it
  // has to be skipped in the search.
  ZavListPtrZavFace ends = combined.GetStartFaces();
  ends.Append(combined.GetTargetFaces());
  if (ZavRiloShapeUtilities::HaveCommonElements(ends, combined.GetRibbonFaces())) return false;
  const ZavListPtrZavfynSweepableElement elements = GetSweepableElements();
  return std::none_of(elements.begin(), elements.end(), [&](const Element* element) {
    return element != &combined && element->HasSameStartTargetAs(combined) &&
           element->GetRibbonFaces().IsSameSet(combined.GetRibbonFaces());
  });
}

// One band is the whole end of the other, which in turn ends it. That one may have been combined before, so that only a
// part of it does.
Element::Crossing Context::GetCrossing(const Element& first, const Element& second) {
  // Both ends must lie entirely within the other ribbon, and at least one must be the whole of it.
  // Take ribbons {1, 3} and {2, 4}: ends {2} and {1, 3} join, because the second is a whole
  // ribbon; ends {2} and {1} do not.
  const Sides &ribbon = first.GetRibbonSides(), &otherRibbon = second.GetRibbonSides();
  const auto join = [&](const Sides& end, const Sides& otherEnd) {
    return !end.IsEmpty() && !otherEnd.IsEmpty() && otherRibbon.Contains(end[1]) && ribbon.Contains(otherEnd[1]) &&
           end.Difference(otherRibbon).IsEmpty() && otherEnd.Difference(ribbon).IsEmpty() &&
           (end.IsSameSet(otherRibbon) || otherEnd.IsSameSet(ribbon));
  };
  // The result names the two ends left free, the first element's before the second's: when both
  // starts meet, the combined band runs from target to target.
  if (join(first.GetStartSides(), second.GetStartSides())) return Element::TargetToTarget;
  if (join(first.GetStartSides(), second.GetTargetSides())) return Element::TargetToStart;
  if (join(first.GetTargetSides(), second.GetStartSides())) return Element::StartToTarget;
  if (join(first.GetTargetSides(), second.GetTargetSides())) return Element::StartToStart;
  return Element::NotCrossing;
}

// Returns a snapshot of the chain, so callers can create or remove elements while they go through
// it.
ZavListPtrZavfynSweepableElement Context::GetSweepableElements() const {
  ZavListPtrZavfynSweepableElement elements;
  for (Element* element = nullptr; (element = Element::Next(GetElementChain(), element));) elements.Append(element);
  return elements;
}

Element* Context::GetElementWithFaces(const ZavListPtrZavFace& faces) const {
  for (Element* element : GetSweepableElements())
    if (element->GetAllFaces().IsSameSet(faces)) return element;
  return nullptr;
}

void Context::AddInconsistentSweepDirectionFaces(const ZavListPtrZavFace& faces) {
  for (Element* element : GetSweepableElements()) element->AddInconsistentSweepDirectionFaces(faces);
}

bool Context::IsSameAs(const Context& other) const {
  const ZavListPtrZavfynSweepableElement own = GetSweepableElements(), others = other.GetSweepableElements();
  return std::all_of(own.begin(), own.end(), [&](const Element* element) {
    return std::any_of(others.begin(), others.end(), [&](const Element* each) { return element->IsSameAs(*each); });
  });
}

// --- Groups -----------------------------------------------------------------------------------------------------

void Context::ForgetGroups() {
  // An empty optional means not computed, which differs from computed without finding a group.
  // References and group pointers handed out earlier are invalid after this.
  for (std::optional<Groups>& groups : _Groups) groups.reset();
}

const Context::Groups& Context::GetGroups(int type) {
  // Types count from 1, the array from 0.
  if (type < 1 || type > ZavfynSweepableElementGroup::NbTypes) ZAV_THROW(InvalidInternalData);
  if (!_Groups[type - 1]) ComputeGroups(type);
  return *_Groups[type - 1];
}

void Context::ComputeGroups(int type) {
  Groups groups;
  for (Element* element : GetSweepableElements()) {
    std::vector<std::size_t> joined;
    // An element is offered to every existing group and may join several. For type 2 the groups it
    // joins become one instead.
    for (std::size_t i = 0; i < groups.size(); ++i)
      if (groups[i]->AddIfCompatible(element)) joined.push_back(i);
    if (type == 2)  // touching is handed on
      while (joined.size() > 1) {
        // The indices in joined ascend, so erasing from the back keeps the remaining ones valid:
        // with {0, 2, 3}, group 3 goes into 0 first, then 2.
        groups[joined.front()]->Merge(*groups[joined.back()]);
        groups.erase(groups.begin() + joined.back());
        joined.pop_back();
      }
    // Types 1 to 3 let any element start a group, type 4 a cylinder, higher types a revolution.
    // Others can still join an existing group.
    const bool mayStart = type <= 3 || (type == 4 ? element->IsCylinder() : element->IsRevolution());
    if (!joined.empty() || !mayStart) continue;
    groups.push_back(std::make_unique<ZavfynSweepableElementGroup>(type));
    groups.back()->AddIfCompatible(element);
  }
  _Groups[type - 1] = std::move(groups);
}

ZavListPtr<ZavfynSweepableElementGroup> Context::GetGroupsOf(const Element& element, int type) {
  ZavListPtr<ZavfynSweepableElementGroup> holding;
  for (const auto& group : GetGroups(type))
    if (group->Contains(&element)) holding.Append(group.get());
  return holding;
}

// A partner met in several groups is listed once, and the element itself is left out.
ZavListPtrZavfynSweepableElement Context::GetGroupPartners(const Element& element, int type) {
  ZavListPtrZavfynSweepableElement partners;
  for (const ZavfynSweepableElementGroup* group : GetGroupsOf(element, type))
    partners.AppendIfAbsent(group->GetOtherElements(&element));
  return partners;
}

// --- Dumps and records ------------------------------------------------------------------------------------------

void Context::Dump(ZavHoxOutput& output) const {
  output << "#   <~~ SweepableElementContext ~~>  \n# -----------------------------------\n\n";
  ZavfynPersistentContext::Dump(output);
  // Groups that have not been computed are skipped; a dump does not compute them.
  for (const std::optional<Groups>& groups : _Groups)
    if (groups)
      for (const auto& group : *groups) group->Dump(output);
  output << "\n";
}

std::string Context::WriteTraceFile(const std::string& suffix) const {
  // Returns the path, or an empty string when there is no temporary folder or the file cannot be
  // made or opened. Hour and minute are not padded: body tag 12 at 09:05 with suffix "_a" gives
  // SE_Trace_12_9h5_a.txt. Two traces in the same minute with the same suffix share a name.
  std::error_code error;
  const std::filesystem::path folder = std::filesystem::temp_directory_path(error);
  const std::time_t seconds = std::time(nullptr);
  std::tm now{};
  localtime_r(&seconds, &now);
  const std::string name = "SE_Trace_" + std::to_string(GetBody()->GetTag()) + "_" + std::to_string(now.tm_hour) + "h" +
                           std::to_string(now.tm_min) + suffix + ".txt";
  const std::string path = (folder / name).string();
  // On error the folder is an empty path and the name would be relative to the current directory,
  // so this is tested before a file is made.
  if (error || !ZavMakeTemporaryFile(path)) return "";
  ZavHoxOutput file(path);
  if (!file.IsValid()) return "";
  Dump(file);
  for (const Element* element : GetSweepableElements()) {
    constexpr double Length = 50;
    const ZavMathAxis& axis = element->GetAxis();
    file << "#DebugGeometry SE : " << element->GetNumber() << "\n  #AxisLine : " << axis.GetOrigin() << " to "
         << axis.GetOrigin() + axis.GetThirdDirection() * Length << "\n";
  }
  return path;
}

void Context::ShowSidesAndElements() const {
  for (const auto& side : _Sides) {
    const ZavListPtrZavEdge& borders = side->GetBorderEdges().GetList();
    ZavfynUtilDebug::PutColorOnList(borders, 15, 0, 15);
    for (ZavEdge* edge : borders) edge->PutAttribute("Thickness", 5);
  }
  for (const Element* element : GetSweepableElements())
    for (const Side* side : element->GetRibbonSides()) {
      // The colour depends on the side alone, so a side found in several elements is painted the
      // same each time. Sides in no element show just their borders.
      const bool isClear = side->HasValidNeighbourhood();
      ZavfynUtilDebug::PutColorOnList(side->GetFaces(), 0, isClear ? 0 : 15, isClear ? 15 : 0);
    }
}

void Context::Exchange(ZavOperatorRecord& record) {
  ExchangePart(record, 2, [&] {
    // In a record from before 2 the sides are not stored here; the flag tells the elements to
    // bring their own.
    const bool bringElementsTheirSides = record.Before(2);
    if (!bringElementsTheirSides) {
      // Blank sides are added up to the recorded count and then filled by their own Exchange: a
      // count of 4 read into an empty context makes four. Count, sides, elements is the order of
      // the record and must stay the same for writing and reading.
      const int nbSides = record.Count(static_cast<int>(_Sides.size()), "");
      while (static_cast<int>(_Sides.size()) < nbSides) _Sides.push_back(std::make_unique<Side>());
      for (const auto& side : _Sides) side->Exchange(record);
    }
    for (int missing = record.Count(GetNbSweepableElements(), "") - GetNbSweepableElements(); missing > 0; --missing)
      new Element(*this);  // the chain owns it
    for (Element* element : GetSweepableElements()) element->Exchange(record, bringElementsTheirSides);
  });
  if (!record.IsReading()) return;
  // Neighbourhoods are not part of what is exchanged here. They are computed once the sides are
  // complete, including those that elements may have brought.
  const Sides sides = GetSides();
  for (Side* side : sides) side->ComputeNeighbourhood(sides);
}

void Context::Exchange(ZavOperatorRecord& record, std::shared_ptr<Context>& context) {
  // An empty pointer gets a new context on a body that the record must already know; otherwise
  // this throws. That context has neither operator nor configuration.
  if (!context) {
    ZavBody* body = record.GetRecorded<ZavBody>();
    if (!body) ZAV_THROW(InvalidInternalData);
    context = std::make_shared<Context>(*body, nullptr, nullptr);
  }
  context->Exchange(record);
}
