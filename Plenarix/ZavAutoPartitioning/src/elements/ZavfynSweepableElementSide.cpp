/*
 * Treats a set of faces as one side of a sweepable element and works out which other sides adjoin
 * it. Border edges and stopping faces shared by two sides form their contacts, and
 * ComputeNeighbourhood sorts these contacts into two pairs of opposite neighbours. The queries by
 * part read those pairs, so it has to run before them; the border alone can be asked for at any
 * time. Stopping faces live in an optional zone, which mapping and recording carry along with the
 * faces.
 */
#include "ZavfynSweepableElementSide.h"

#include "RecordPart.h"
#include "ZavHoxOutput.h"
#include "ZavMathBox.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynUtilDebug.h"

using Side = ZavfynSweepableElementSide;
using Utilities = ZavRiloShapeUtilities;

// --- Faces ------------------------------------------------------------------------------------------------------

ZavMathBox Side::GetBoundingBox() const {
  ZavMathBox box;
  for (const ZavFace* face : _Faces) box.AddInside(face->GetBoundingBox());
  return box;
}

int Side::CountFacesAtVertex(const ZavVertex* vertex) const {
  return static_cast<int>(std::count_if(_Faces.begin(), _Faces.end(), [&](const ZavFace* face) {
    ZavListPtrZavCell vertices;
    face->GetCells(0, vertices);
    return vertices.Contains(vertex);
  }));
}

ZavListPtrZavEdge Side::GetOuterLoopEdges() const {
  ZavListPtrZavEdge edges;
  for (const ZavFace* face : _Faces) face->GetLoopEdges(1, edges);
  // An edge between two faces of the side can lie in both outer loops and is then collected twice.
  edges.RemoveDuplicates();
  return edges;
}

ZavListPtrZavFace Side::GetFaces(const Sides& sides) {
  ZavListPtrZavFace faces;
  for (const Side* side : sides) faces.Append(side->GetFaces());
  faces.RemoveDuplicates();
  return faces;
}

// --- Borders ----------------------------------------------------------------------------------------------------

const ZavEdgeHashTable& Side::GetBorderEdges() const {
  // Computed on the first call and kept, because the comparisons between sides ask for it again
  // and again. SetFromMappedSide drops it when the faces change.
  if (!_BorderEdges) {
    ZavListPtrZavEdge edges;
    Utilities::GetBorders(GetFaces(), edges);
    _BorderEdges = edges;
  }
  return *_BorderEdges;
}

const Side::Sides& Side::GetNeighbours(Part pair) const {
  // The border has no neighbours, and the pairs mean nothing before classification, so both cases
  // throw. FirstPair itself maps to _Pairs[0].
  if (!_IsClassified || pair == Border) ZAV_THROW(InvalidInternalData);
  return _Pairs[pair - FirstPair];
}

ZavEdgeHashTable Side::GetEdges(Part part) const {
  if (part == Border) return GetBorderEdges();
  ZavEdgeHashTable edges;
  // GetNeighbours would throw for an unclassified side; the test makes such a side give an empty
  // table instead.
  if (_IsClassified)
    for (const Side* neighbour : GetNeighbours(part)) edges.Insert(GetSharedEdges(*neighbour));
  return edges;
}

ZavListPtrZavCell Side::GetCells(Part part) const {
  ZavListPtrZavCell cells;
  if (part == Border) {
    cells.Append(GetBorderEdges().GetList());
    cells.Append(GetStoppingFaces());
  } else if (_IsClassified) {
    for (const Side* neighbour : GetNeighbours(part)) cells.Append(GetSharedCells(*neighbour));
  }
  return cells;
}

ZavListPtrZavCell Side::GetSharedCells(const Side& other, bool withZones) const {
  // Walks the shorter border and looks its edges up in the longer one: with 4 edges against 200
  // this takes 4 lookups instead of 200.
  const bool isSmaller = GetBorderEdges().Size() <= other.GetBorderEdges().Size();
  const ZavEdgeHashTable &few = (isSmaller ? *this : other).GetBorderEdges(),
                         &many = (isSmaller ? other : *this).GetBorderEdges();
  ZavListPtrZavCell shared;
  for (ZavEdge* edge : few)
    if (many.Contains(edge)) shared.Append(edge);
  if (!HasStoppingZone() && !other.HasStoppingZone()) return shared;
  // Stopping faces that both sides own count as contact too, even where the two borders have no
  // edge in common.
  const ZavListPtrZavFace sharedFaces = GetStoppingFaces().Intersection(other.GetStoppingFaces());
  shared.Append(sharedFaces);
  if (!withZones) return shared;
  // A fillet that runs out between the two sides: its own border touches the other side's.
  const auto reach = [&](const Side& from, const Side& to) {
    ZavListPtrZavEdge borders;
    // Faces in both zones are already in the result, so only the fillets that belong to one side
    // alone are followed to the other side's border. AppendIfAbsent keeps an edge single when it
    // is found from both directions or was shared already.
    Utilities::GetBorders(from.GetStoppingFaces().Difference(sharedFaces), borders);
    for (ZavEdge* edge : borders)
      if (to.GetBorderEdges().Contains(edge)) shared.AppendIfAbsent(edge);
  };
  reach(*this, other);
  reach(other, *this);
  return shared;
}

// Adds to the common border edges those along which a fillet owned by both sides meets the faces
// of either one. Sides parted by such a fillet thus still get edges, although their own borders
// may not meet.
ZavEdgeHashTable Side::GetSharedEdges(const Side& other) const {
  ZavEdgeHashTable edges = GetBorderEdges().Intersection(other.GetBorderEdges());
  const ZavListPtrZavFace fillets = GetStoppingFaces().Intersection(other.GetStoppingFaces());
  for (const Side* side : {this, &other}) {
    ZavListPtrZavEdge alongFillets;
    if (!fillets.IsEmpty()) Utilities::GetCommonEdges(fillets, side->GetFaces(), alongFillets);
    edges.Insert(alongFillets);
  }
  return edges;
}

// --- Neighbours -------------------------------------------------------------------------------------------------

struct Side::Contact {
  // One side can appear in several contacts, one for each connected patch of cells it shares with
  // this side.
  Side* side;
  ZavListPtrZavCell cells;
};

namespace {

// Edges and faces that hang together over vertices.
std::vector<ZavListPtrZavCell> GroupConnected(const ZavListPtrZavCell& cells) {
  // Both vectors run in parallel: corners[i] holds the vertices of groups[i], and no two groups
  // have a vertex in common. A cell that touches several groups joins them: edges 1-2 and 3-4
  // stand apart until 2-3 arrives, and then one group of three remains. As the groups are
  // disjoint, one pass per cell is enough.
  std::vector<ZavListPtrZavCell> groups;
  std::vector<ZavHashTable<ZavCell>> corners;
  for (ZavCell* cell : cells) {
    ZavListPtrZavCell vertices, group;
    cell->GetCells(0, vertices);
    ZavHashTable<ZavCell> around(vertices);
    for (std::size_t i = 0; i < groups.size();) {
      if (corners[i].Intersection(around).IsEmpty()) {
        ++i;
        continue;
      }
      group.Append(groups[i]);
      around.Insert(corners[i]);
      // The index stays where it is after an erase, since the next group has moved into this
      // place. Both vectors must lose the same entry.
      groups.erase(groups.begin() + i);
      corners.erase(corners.begin() + i);
    }
    group.Append(cell);
    groups.push_back(group);
    corners.push_back(around);
  }
  return groups;
}

bool Touch(const ZavListPtrZavCell& a, const ZavListPtrZavCell& b) {
  ZavListPtrZavCell ofA, ofB;
  for (const ZavCell* cell : a) cell->GetCells(0, ofA);
  for (const ZavCell* cell : b) cell->GetCells(0, ofB);
  return !ofA.Intersection(ofB).IsEmpty();
}

}  // namespace

// Gives up once more than the wanted number of contacts has been found. The result is then longer
// than that number but incomplete, so it serves only to show that the limit was passed.
std::vector<Side::Contact> Side::FindContacts(const Sides& sides, std::size_t most) const {
  std::vector<Contact> contacts;
  for (Side* side : sides) {
    if (side == this) continue;
    for (const ZavListPtrZavCell& cells : GroupConnected(GetSharedCells(*side, true)))
      contacts.push_back({side, cells});
    if (contacts.size() > most) break;
  }
  return contacts;
}

void Side::ComputeNeighbourhood(const Sides& sides) {
  const std::vector<Contact> contacts = FindContacts(sides, 4);
  for (Sides& pair : _Pairs) pair.RemoveAll();
  if (contacts.size() > 4) return;
  // One or two contacts go straight into the first pair, and four have to pass PairUp. None or
  // three leave both pairs empty, though the side still counts as classified.
  if (contacts.size() == 1 || contacts.size() == 2)
    for (const Contact& contact : contacts) _Pairs[0].Append(contact.side);
  if (contacts.size() == 4 && !PairUp(contacts))
    for (Sides& pair : _Pairs) pair.RemoveAll();
  else
    _IsClassified = true;
}

// Opposite neighbours do not touch each other; those of the other pair touch both.
bool Side::PairUp(const std::vector<Contact>& contacts) {
  // Members of a pair are taken from the contacts themselves, so the search for their contact
  // cannot come back empty.
  const auto touchesAll = [&](const Contact& contact, const Sides& members) {
    return std::all_of(members.begin(), members.end(), [&](const Side* member) {
      const auto first =
          std::find_if(contacts.begin(), contacts.end(), [&](auto& each) { return each.side == member; });
      return Touch(contact.cells, first->cells);
    });
  };
  // Take contacts left, top, right, bottom: left enters as the first, top touches it and stays
  // out, right does not touch it and enters, bottom touches both and stays out. The second pass
  // then puts top and bottom into the other pair. A side with two contacts is entered once for
  // each, so it can fill both places of a pair.
  for (const Contact& contact : contacts)
    if (_Pairs[0].IsEmpty() || _Pairs[0].Contains(contact.side) || !touchesAll(contact, _Pairs[0]))
      _Pairs[0].Append(contact.side);
  if (_Pairs[0].Size() != 2) return false;
  for (const Contact& contact : contacts)
    if (!_Pairs[0].Contains(contact.side) && touchesAll(contact, _Pairs[0])) _Pairs[1].Append(contact.side);
  return _Pairs[1].Size() == 2;
}

bool Side::IsAdjacentTo(const Side& other) const {
  // Before classification the cells themselves are compared; afterwards the pairs alone decide.
  // The answer may therefore differ when the two sides are swapped.
  if (!_IsClassified) return !GetSharedCells(other).IsEmpty() || !GetSharedEdges(other).IsEmpty();
  if (other._Pairs[0].IsEmpty() && other._Pairs[1].IsEmpty()) return false;
  return _Pairs[0].Contains(&other) || _Pairs[1].Contains(&other);
}

// --- Fillets ----------------------------------------------------------------------------------------------------

ZavfynSweepableElementSideStoppingZone::Fillet Side::GetStoppingFillet(const ZavFace* face) const {
  return _Zone ? _Zone->GetFillet(face) : ZavfynSweepableElementSideStoppingZone::Fillet();
}

void Side::RemoveStoppingFaces(const ZavListPtrZavFace& faces) {
  if (_Zone) _Zone->RemoveFaces(faces);
}

// --- Other bodies -----------------------------------------------------------------------------------------------

int Side::SetFromMappedSide(const Side& other, const ZavfynFaceImages& images) {
  bool isComplete = true;
  for (ZavFace* face : other._Faces) {
    const ZavListPtrZavFace ofFace = images.Locate(face);
    isComplete = isComplete && !ofFace.IsEmpty();
    _Faces.Insert(ofFace);
  }
  // The zone is set up only when each face of the other side has an image, and even if that side
  // has none. A result of 1 still leaves the images that were found, the kind and the number in
  // place.
  if (isComplete) {
    _Zone.emplace();
    if (other._Zone) _Zone->SetFromMapped(*other._Zone, images);
  }
  _Kind = other._Kind, _Number = other._Number;
  // The kept borders belong to the faces held before the images were inserted.
  _BorderEdges.reset();
  return isComplete ? 0 : 1;
}

bool Side::HaveSameSides(const Sides& first, const Sides& second) {
  // The zone is compared one way: a side without a zone matches one that has it, but not the
  // reverse. The order of the sides within the two lists does not matter.
  const auto matches = [](const Side* a, const Side* b) {
    return a->_Faces.IsSameAs(b->_Faces) && (!a->_Zone || (b->_Zone && a->_Zone->IsSameAs(*b->_Zone)));
  };
  return first.Size() == second.Size() && std::all_of(first.begin(), first.end(), [&](const Side* a) {
           return std::any_of(second.begin(), second.end(), [&](const Side* b) { return matches(a, b); });
         });
}

// --- Dumps and records ------------------------------------------------------------------------------------------

void Side::Dump(ZavHoxOutput& output) const {
  output << "  # ---------------------------\n  #    SweepableElementSide    \n  # ---------------------------\n";
  output << "    #Faces      \n";
  ZavfynUtilDebug::DumpTags(GetFaces(), output);
}

void Side::DumpSides(const Sides& sides, ZavHoxOutput& output) {
  for (const Side* side : sides) side->Dump(output);
}

void Side::Exchange(ZavOperatorRecord& record) {
  ExchangePart(record, 4, [&] {
    ZavListPtrZavFace faces = GetFaces();
    record.Objects(faces);
    _Faces = faces;
    double unused = 0;
    // Records before version 2 hold two doubles at this place. They have to be passed over, or the
    // fields after them would be read from the wrong position.
    if (record.Before(2)) record.Double(unused, ""), record.Double(unused, "");
    if (record.Since(3)) record.Long(_Number, "");
    bool hasZone = _Zone.has_value();
    record.Flag(hasZone, "");
    // When reading, the zone must exist before it can be filled. When writing, the flag comes from
    // the zone itself, so nothing is made here.
    if (hasZone && !_Zone) _Zone.emplace();
    if (hasZone) _Zone->Exchange(record);
  });
}

void Side::Exchange(ZavOperatorRecord& record, ZavListPtrZavFace& faces) {
  // Sends a bare list through a temporary side, so it has the same record layout as a full side. A
  // number or zone read along with it is dropped.
  Side side(faces);
  side.Exchange(record);
  faces = side.GetFaces();
}
