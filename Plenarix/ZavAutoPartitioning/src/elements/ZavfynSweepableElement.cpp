#include "ZavfynSweepableElement.h"

#include "RecordPart.h"
#include "ZavMathBox.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPAxisSystem.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementGroup.h"

using Element = ZavfynSweepableElement;
using Utilities = ZavRiloShapeUtilities;

Element::ZavfynSweepableElement(ZavfynSweepableElementContext& context)
    : ZavfynAlgoElt(&context, context.GetElementChain()) {}

ZavfynSweepableElementContext& Element::GetElementContext() const {
  return *static_cast<ZavfynSweepableElementContext*>(GetContext());
}

// --- Building ---------------------------------------------------------------------------------------------------

static Element::Side::Part EndsOf(int direction) {
  return direction == 1 ? Element::Side::SecondPair : Element::Side::FirstPair;
}

void Element::AddRibbonSide(Side* side, int direction) {
  const Side::Part ends = EndsOf(direction);
  Sides neighbours = side->GetNeighbours(ends);
  const ZavListPtrZavCell contacts = side->GetCells(ends);
  const ZavEdgeHashTable limits = side->GetEdges(ends);
  ZavListPtrZavFace fillets;
  for (ZavCell* cell : contacts)
    if (ZavFace* face = cell->GetAsFace()) fillets.Append(face);
  ZavListPtrZavEdge aroundFillets;
  Utilities::GetBorders(fillets, aroundFillets);

  _ContactCells.Append(contacts);
  _LimitingEdges.Insert(limits);
  _CrossingEdges.Insert(side->GetOuterLoopEdges().Difference(limits.GetList()).Difference(aroundFillets));
  _ZoneFaces.Insert(side->GetStoppingFaces().Difference(fillets));
  _RibbonSides.Append(side);
  _RibbonDirections.Append(direction);

  neighbours.RemoveDuplicates();
  AddEnds(neighbours.IsEmpty() ? Sides() : Sides{neighbours[1]},
          neighbours.Size() < 2 ? Sides() : Sides{neighbours[2]});
}

// Two ends say nothing about which of them is the start; so they go where they continue what is there.
void Element::AddEnds(const Sides& first, const Sides& second) {
  const auto continues = [](const Sides& ends, const Sides& known) {
    return std::any_of(ends.begin(), ends.end(), [&](const Side* end) {
      return std::any_of(known.begin(), known.end(),
                         [&](const Side* side) { return side == end || !side->GetSharedEdges(*end).IsEmpty(); });
    });
  };
  const bool fits = continues(first, _StartSides) || continues(second, _TargetSides);
  const bool isSwapped = !fits && (continues(first, _TargetSides) || continues(second, _StartSides));
  _StartSides.AppendIfAbsent(isSwapped ? second : first);
  _TargetSides.AppendIfAbsent(isSwapped ? first : second);
}

void Element::Merge(const Element& other) {
  _RibbonSides.Append(other._RibbonSides);
  _RibbonDirections.Append(other._RibbonDirections);
  AddEnds(other._StartSides, other._TargetSides);
  _CrossingEdges.Insert(other._CrossingEdges);
  _LimitingEdges.Insert(other._LimitingEdges);
  _ZoneFaces.Insert(other._ZoneFaces);
  _ContactCells.Append(other._ContactCells);
}

void Element::Combine(const Element& first, const Element& second, Crossing crossing) {
  if (crossing == NotCrossing) return;
  Merge(first), Merge(second);
  _StartSides = crossing == TargetToTarget || crossing == TargetToStart ? first._TargetSides : first._StartSides;
  _TargetSides = crossing == TargetToTarget || crossing == StartToTarget ? second._TargetSides : second._StartSides;
  // The end that they share is no end any more.
  _LimitingEdges.Remove(first._LimitingEdges.Intersection(second._LimitingEdges));
  _ContactCells.Remove(first._ContactCells.Intersection(second._ContactCells));
}

// --- Sides, faces, edges ----------------------------------------------------------------------------------------

ZavListPtrZavFace Element::GetAllFaces() const {
  ZavListPtrZavFace faces = GetRibbonFaces();
  faces.AppendIfAbsent(GetStartFaces());
  faces.AppendIfAbsent(GetTargetFaces());
  return faces;
}

ZavListPtrZavFace Element::GetFilletRibbonFaces() const {
  ZavListPtrZavFace faces;
  for (const Side* side : _RibbonSides)
    if (side->GetKind() == Side::Fillet) faces.AppendIfAbsent(side->GetFaces());
  return faces;
}

ZavListPtrZavVertex Element::GetRibbonVertices() const {
  ZavListPtrZavVertex vertices;
  for (const ZavFace* face : GetRibbonFaces()) Utilities::GetVerticesFromFace(face, vertices);
  vertices.RemoveDuplicates();
  return vertices;
}

static ZavListPtrZavFace ConcaveFilletsOf(const Element::Sides& sides) {
  ZavListPtrZavFace faces;
  for (const Element::Side* side : sides) faces.AppendIfAbsent(side->GetConcaveStoppingFaces());
  return faces;
}
ZavListPtrZavFace Element::GetStartConcaveFilletFaces() const {
  return ConcaveFilletsOf(_StartSides);
}
ZavListPtrZavFace Element::GetTargetConcaveFilletFaces() const {
  return ConcaveFilletsOf(_TargetSides);
}

ZavListPtrZavEdge Element::EdgesOf(const ZavListPtrZavCell& cells) {
  ZavListPtrZavEdge edges;
  Utilities::GetEdges(cells, edges);
  return edges;
}

ZavListPtrZavFace Element::GetContactFaces() const {
  ZavListPtrZavFace faces;
  Utilities::GetFaces(_ContactCells, faces);
  return faces;
}

void Element::GetContactFacesByEnd(ZavListPtrZavFace& atStart, ZavListPtrZavFace& atTarget) const {
  const ZavListPtrZavFace start = GetStartFaces(), target = GetTargetFaces();
  for (ZavFace* face : GetContactFaces())
    if (Utilities::AreConnected(face, start))
      atStart.Append(face);
    else if (Utilities::AreConnected(face, target))
      atTarget.Append(face);
}

static ZavListPtrZavCell BorderCellsOf(const Element::Sides& sides) {
  ZavCellHashTable cells, shared;
  for (const Element::Side* side : sides)
    for (ZavCell* cell : side->GetCells(Element::Side::Border))
      if (!cells.Insert(cell)) shared.Insert(cell);
  return cells.Difference(shared).GetList();
}
ZavListPtrZavCell Element::GetStartBorderCells() const {
  return BorderCellsOf(_StartSides);
}
ZavListPtrZavCell Element::GetTargetBorderCells() const {
  return BorderCellsOf(_TargetSides);
}

void Element::GetStartTargetMeetingEdges(ZavListPtrZavEdge& atStart, ZavListPtrZavEdge& atTarget) const {
  ZavListPtrZavEdge band, start, target;
  Utilities::GetBorders(GetRibbonFaces(), band);
  Utilities::GetBorders(_ZoneFaces.GetList(), band);
  Utilities::GetBorders(GetStartFaces(), start);
  Utilities::GetBorders(GetTargetFaces(), target);
  atStart.Append(start.Intersection(band));
  atTarget.Append(target.Intersection(band));
}

int Element::CountSidesAtVertex(const ZavVertex* vertex) const {
  int count = 0;
  for (const Sides* sides : {&_StartSides, &_TargetSides, &_RibbonSides})
    for (const Side* side : *sides) count += side->CountFacesAtVertex(vertex) > 0;
  return count;
}

bool Element::IsCrossedBySideEdges(const Side& side, int direction) const {
  const ZavEdgeHashTable edges = side.GetEdges(static_cast<Side::Part>(direction));
  return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) { return _CrossingEdges.Contains(edge); });
}

// --- Surroundings and measures ----------------------------------------------------------------------------------

ZavBody* Element::GetBody() const {
  return GetElementContext().GetBody();
}

ZavMathBox Element::GetBoundingBox() const {
  ZavMathBox box;
  for (const Side* side : _RibbonSides) box.AddInside(side->GetBoundingBox());
  return box;
}

ZavMathPoint Element::GetCenter() const {
  return GetBoundingBox().GetBoxCenter();
}

const ZavMathOBB& Element::GetOrientedBox() const {
  if (_OrientedBox) return *_OrientedBox;
  ZavGeoFactory* factory = GetBody()->GetFactory();
  ZavBody* body = ZavPersistentUtilities(factory).CreateBodyFromCellPack(GetAllFaces());
  _OrientedBox = body->GetOrientedBox();
  factory->Remove(body);
  return *_OrientedBox;
}

const ZavfynAPAxisSystem& Element::GetBodyAxisSystem() const {
  return GetElementContext().GetBodyAxisSystem();
}
const ZavMathAxis& Element::GetInertiaAxis() const {
  return GetElementContext().GetInertiaAxis();
}

double Element::GetGroupMaxRadius() const {
  double greatest = 0;
  for (const ZavfynSweepableElementGroup* group : GetElementContext().GetGroupsOf(*this, 2))
    greatest = std::max(greatest, group->GetMaxRadius());
  return greatest;
}

double Element::GetGroupMinRadius() const {
  std::optional<double> least;
  for (const ZavfynSweepableElementGroup* group : GetElementContext().GetGroupsOf(*this, 2))
    least = std::min(least.value_or(group->GetMinRadius()), group->GetMinRadius());
  return least.value_or(0);
}

// --- Interface issues -------------------------------------------------------------------------------------------

void Element::AddIssue(const Sides& sides, IssueKind kind, const ZavListPtrZavFace& faces) {
  Sides free = sides;
  for (const Issue& issue : _Issues) free.Remove(issue.sides);
  if (!free.IsEmpty()) _Issues.push_back({kind, free, faces});
}

void Element::AddInconsistentSweepDirectionFaces(const ZavListPtrZavFace& faces) {
  for (const Sides* end : {&_StartSides, &_TargetSides}) {
    const ZavListPtrZavFace atEnd = Side::GetFaces(*end).Intersection(faces);
    if (!atEnd.IsEmpty()) AddIssue(*end, InconsistentSweepDirection, atEnd);
  }
}

bool Element::HasIssue(IssueKind kind) const {
  return std::any_of(_Issues.begin(), _Issues.end(), [&](const Issue& issue) { return issue.kind == kind; });
}

ZavListPtrZavFace Element::GetIssueFaces(const Sides& sides, IssueKind kind) const {
  ZavListPtrZavFace faces;
  for (const Issue& issue : _Issues)
    if (issue.kind == kind && Utilities::HaveCommonElements(issue.sides, sides)) faces.AppendIfAbsent(issue.faces);
  return faces;
}

void Element::GetInterfaceIssueEnds(bool& atStart, bool& atTarget) const {
  atStart = atTarget = false;
  for (const Issue& issue : _Issues)
    for (const Side* side : issue.sides) {
      if (issue.kind != InterfaceIssue) continue;
      const bool isStart = _StartSides.Contains(side);
      atStart = atStart || isStart;
      atTarget = atTarget || (!isStart && _TargetSides.Contains(side));
    }
}

bool Element::HasOneInterfaceIssue() const {
  bool atStart, atTarget;
  GetInterfaceIssueEnds(atStart, atTarget);
  return atStart != atTarget;
}
bool Element::HasTwoInterfaceIssues() const {
  bool atStart, atTarget;
  GetInterfaceIssueEnds(atStart, atTarget);
  return atStart && atTarget;
}

// --- Records ----------------------------------------------------------------------------------------------------

static void ReadOwnSides(ZavOperatorRecord& record, ZavfynSweepableElementContext& context, Element::Sides& sides) {
  for (int left = record.Count(0, ""); left > 0; --left) {
    Element::Side side;
    side.Exchange(record);
    sides.Append(context.RequireSide(side));
  }
}

// Sides are named by their numbers in the context.
static void ExchangeSides(ZavOperatorRecord& record, const ZavfynSweepableElementContext& context,
                          Element::Sides& sides) {
  std::vector<int> numbers;
  for (const Element::Side* side : sides) numbers.push_back(side->GetNumber());
  numbers.resize(record.Count(sides.Size(), ""));
  sides.RemoveAll();
  for (int& number : numbers) {
    record.Long(number, "");
    sides.Append(context.GetSide(number));
  }
  if (sides.Contains(nullptr)) ZAV_THROW(InvalidInputData);
}

void Element::Exchange(ZavOperatorRecord& record, bool bringsSides) {
  const auto sides = [&](Sides& list) {
    if (bringsSides) return ReadOwnSides(record, GetElementContext(), list);
    ExchangeSides(record, GetElementContext(), list);
  };
  const auto cells = [&](auto& table) {
    auto list = table.GetList();
    record.Objects(list);
    table = list;
  };
  ExchangePart(record, 4, [&] {
    if (record.Since(2)) {
      sides(_RibbonSides);
      record.Any(_RibbonDirections);
      if (_RibbonDirections.Size() != _RibbonSides.Size()) ZAV_THROW(InvalidInputData);
      sides(_StartSides);
      sides(_TargetSides);
    } else {  // faces, which say nothing of sides
      ZavListPtrZavFace unused;
      for (int i = 0; i < 3; ++i) record.Objects(unused);
    }
    cells(_CrossingEdges);
    cells(_LimitingEdges);
    ZavBody* body = GetBody();
    record.Object(body);
    if (body != GetBody()) ZAV_THROW(InvalidInputData);
    if (record.Since(3)) record.Objects(_ContactCells);
    if (record.Since(4)) cells(_ZoneFaces);
  });
}
