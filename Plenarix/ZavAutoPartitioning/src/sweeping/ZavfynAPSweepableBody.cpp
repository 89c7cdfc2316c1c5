/*
 * Keeps the sweep directions of one body, picks the best of them by grade and links the body to
 * others that share its faces. The body owns its directions, and the lists it hands out only point
 * to them. Links exist after ComputeInterfaces has run over a set of bodies: all bodies at a face
 * hold the same Interface object, so each must take itself out before it goes. Directions can also
 * be carried over to a mapped body, or exchanged with a record.
 */
#include "ZavfynAPSweepableBody.h"

#include "ZavGeoFactory.h"
#include "ZavOperatorRecord.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavUnicodeString.h"
#include "ZavfynAPSuperEdge.h"
#include "ZavfynAPSweepableBodiesInterface.h"
#include "ZavfynAPUtilities.h"

using Body = ZavfynAPSweepableBody;
using Directions = ZavListPtrZavfynAPSweepDirection;

Body::ZavfynAPSweepableBody(ZavBody* body) : _Body(body) {}
// Directions are copied one by one, but not the links: a copy has no neighbours until
// ComputeInterfaces includes it.
Body::ZavfynAPSweepableBody(const Body& other)
    : _Body(other._Body), _ConstraintSuperEdges(other._ConstraintSuperEdges) {
  for (const auto& direction : other._Directions)
    _Directions.push_back(std::make_unique<ZavfynAPSweepDirection>(*direction));
}
Body::~ZavfynAPSweepableBody() {
  // Other bodies may still share the interfaces, whose lists would otherwise keep a pointer to
  // this destroyed body.
  ReleaseInterfaces();
}

ZavListPtrZavFace Body::GetFaces() const {
  ZavListPtrZavFace faces;
  if (_Body) _Body->GetAllFaces(faces);
  return faces;
}

// --- Directions -------------------------------------------------------------------------------------------------

Directions Body::GetSweepDirections() const {
  Directions directions;
  // The pointers stay owned by this body and hold until SetSweepDirections drops their direction
  // or the body goes.
  for (const auto& direction : _Directions) directions.Append(direction.get());
  return directions;
}

void Body::AppendSweepDirection(std::unique_ptr<ZavfynAPSweepDirection> direction) {
  _Directions.push_back(std::move(direction));
}

void Body::SetSweepDirections(const Directions& kept) {
  // Compares addresses, not contents, and destroys what is not kept; pointers to those directions
  // end here. The others keep their order.
  std::erase_if(_Directions, [&](const auto& direction) { return !kept.Contains(direction.get()); });
}

// What is among the first kind of faces and in none of the others; `known` counts as the first kind, too.
template <class FacesOf, class OthersOf>
static ZavListPtrZavFace PureFaces(const Directions& directions, ZavListPtrZavFace known, FacesOf facesOf,
                                   OthersOf othersOf) {
  // Start faces always disqualify. With ribbon A, B and target C in one direction, and ribbon C
  // and target D in another, the pure ribbon faces are A and B: C is a target once.
  ZavListPtrZavFace others;
  for (const ZavfynAPSweepDirection* direction : directions) {
    known.AppendIfAbsent(facesOf(*direction));
    others.Append(direction->GetStartFaces());
    others.Append(othersOf(*direction));
  }
  return known.Difference(others);
}

static ZavListPtrZavFace RibbonOf(const ZavfynAPSweepDirection& direction) {
  return direction.GetRibbonFaces();
}
static ZavListPtrZavFace TargetOf(const ZavfynAPSweepDirection& direction) {
  return direction.GetTargetFaces();
}

ZavListPtrZavFace Body::GetPureRibbonFaces(const Directions& directions) {
  return PureFaces(directions, {}, RibbonOf, TargetOf);
}
ZavListPtrZavFace Body::GetPureTargetFaces(const Directions& directions) {
  return PureFaces(directions, {}, TargetOf, RibbonOf);
}
void Body::GetOtherPureRibbonFaces(const Directions& directions, ZavFaceHashTable& faces) const {
  // The table is input and output: what it holds joins the candidates, so it can grow over several
  // bodies. Faces that are start or target in these directions drop out again, and so do this
  // body's own pure ribbon faces.
  faces = PureFaces(directions, faces.GetList(), RibbonOf, TargetOf).Difference(GetPureRibbonFaces());
}
void Body::GetOtherPureTargetFaces(const Directions& directions, ZavFaceHashTable& faces) const {
  faces = PureFaces(directions, faces.GetList(), TargetOf, RibbonOf).Difference(GetPureTargetFaces());
}

// --- Quality ----------------------------------------------------------------------------------------------------

static constexpr double SameGrade = 1e-6;

// False when no direction has a grade; `best` is 0 then. The list should come in empty, as it is
// cleared only when a grade above 0 takes the lead.
bool Body::GetBestQualityGrade(double& best, Directions* directions) const {
  best = 0;
  bool isGraded = false;
  for (const auto& direction : _Directions) {
    double grade;
    if (!direction->GetQualityGrade(grade)) continue;
    isGraded = true;
    // For grades 0.5, 0.8 and 0.8000005, the second clears the list and sets the best to 0.8; the
    // third lies within the tolerance and joins it, while the best stays 0.8.
    if (grade > best + SameGrade) {
      best = grade;
      if (directions) directions->RemoveAll();
    }
    if (directions && grade >= best - SameGrade) directions->Append(direction.get());
  }
  return isGraded;
}

template <class FacesOf>
static Directions BestDirectionsWith(const Body& body, const ZavListPtrZavFace& faces, FacesOf facesOf) {
  double best;
  Directions directions, holding;
  body.GetBestQualityGrade(best, &directions);
  // A direction qualifies when no wanted face is left over, so an empty list of faces lets all the
  // best ones through.
  for (ZavfynAPSweepDirection* direction : directions)
    if (faces.Difference(facesOf(*direction)).IsEmpty()) holding.Append(direction);
  return holding;
}

Directions Body::GetBestSweepDirectionsWithRibbonFaces(const ZavListPtrZavFace& faces) const {
  return BestDirectionsWith(*this, faces, [](const auto& direction) { return direction.GetRibbonFaces(); });
}

Directions Body::GetBestSweepDirectionsWithStartTargetFaces(const ZavListPtrZavFace& faces) const {
  return BestDirectionsWith(*this, faces, [](const auto& direction) {
    // Start and target are pooled: the wanted faces may be spread over both ends of the sweep.
    ZavListPtrZavFace ends = direction.GetStartFaces();
    ends.Append(direction.GetTargetFaces());
    return ends;
  });
}

void Body::AppendConstraintSuperEdges(const std::vector<ZavfynAPSuperEdge>& superEdges) {
  _ConstraintSuperEdges.insert(_ConstraintSuperEdges.end(), superEdges.begin(), superEdges.end());
}

int Body::GetQualityReport(ZavListValZavUnicodeString& lines) const {
  double best;
  // The result is not needed: without any grade the report shows 0 as the best, and the lines
  // below say "not computed".
  GetBestQualityGrade(best);
  lines.Append("Quality grade:" + ZavUnicodeString::FromNumber(best));
  for (const char* line : {" ", "Sweep directions quality grades:", "--------------------------------"})
    lines.Append(line);
  for (int i = 0; i < GetNbSweepDirections(); ++i) {
    double grade;
    const bool isGraded = _Directions[i]->GetQualityGrade(grade);
    // Numbers in the reports start at 1, as GetSweepDirectionReport expects them.
    lines.Append("Sweep direction #" + ZavUnicodeString::FromNumber(i + 1) + ": " +
                 (isGraded ? ZavUnicodeString::FromNumber(grade) : "not computed"));
  }
  lines.Append(" ");
  return 0;
}

int Body::GetSweepDirectionReport(int number, ZavListValZavUnicodeString& lines) const {
  // The heading is written before the number is checked, so it also stands above the "not found"
  // line. The result is 1 both for an unknown number and for a direction without quality data.
  lines.Append("Sweep direction #" + ZavUnicodeString::FromNumber(number));
  lines.Append("--------------------");
  if (number >= 1 && number <= GetNbSweepDirections()) return _Directions[number - 1]->GetQualityReport(lines);
  lines.Append("Sweep direction not found");
  return 1;
}

// --- Neighbours -------------------------------------------------------------------------------------------------

void Body::ComputeInterfaces(const ZavListPtrZavfynAPSweepableBody& bodies, ZavListPtr<Interface>* made) {
  // Needed only during the run. Afterwards the bodies alone keep the interfaces alive, so the
  // pointers in `made` hold only while some body still has that face linked.
  ZavHoxHashTableWithAssoc<ZavFace, std::shared_ptr<Interface>> all;
  for (Body* body : bodies) {
    // Links from an earlier run go first, or the body would stay listed in interfaces that it no
    // longer holds.
    body->ReleaseInterfaces();
    for (ZavFace* face : body->GetFaces()) {
      std::shared_ptr<Interface>& shared = all[face];
      // The first body at a face makes the interface and later ones join it: bodies P and Q
      // sharing a face end up in one list {P, Q}. A face with a single body gets an interface,
      // too.
      if (!shared) {
        shared = std::make_shared<Interface>(Interface{face, {}});
        if (made) made->Append(shared.get());
      }
      shared->bodies.Append(body);
      body->_Interfaces.Insert(face, shared);
    }
  }
}

void Body::ReleaseInterfaces() {
  // Must come before the table is cleared, since that may destroy interfaces that no other body
  // holds.
  for (const auto& [face, shared] : _Interfaces) shared->bodies.Remove(this);
  _Interfaces.RemoveAll();
}

ZavListPtr<Body::Interface> Body::GetInterfaces() const {
  ZavListPtr<Interface> interfaces;
  for (const auto& [face, shared] : _Interfaces) interfaces.Append(shared.get());
  return interfaces;
}

ZavListPtrZavfynAPSweepableBody Body::GetNeighbourSweepableBodies(const ZavFace* face) const {
  const std::shared_ptr<Interface> shared = _Interfaces.Locate(face);
  ZavListPtrZavfynAPSweepableBody neighbours;
  // Works on a copy, because taking this body out of the shared list would unlink it for its
  // neighbours as well. A face without an interface gives an empty list.
  if (shared) neighbours = shared->bodies;
  neighbours.Remove(this);
  return neighbours;
}

ZavListPtrZavfynAPSweepableBody Body::GetNeighbourSweepableBodies() const {
  ZavListPtrZavfynAPSweepableBody neighbours;
  // Two bodies may meet at several faces, yet each neighbour is listed once.
  for (const auto& [face, shared] : _Interfaces) neighbours.AppendIfAbsent(GetNeighbourSweepableBodies(face));
  return neighbours;
}

ZavListPtrZavFace Body::GetInterfaceFacesWith(const Body* other) const {
  ZavListPtrZavFace faces;
  for (const auto& [face, shared] : _Interfaces)
    if (shared->bodies.Contains(other)) faces.Append(face);
  return faces;
}

int Body::CountFirstDirectionSidesAtVertex(const ZavVertex* vertex) const {
  int count = 0;
  // Only the first direction is looked at, and without one the count is 0.
  if (!vertex || _Directions.empty()) return count;
  for (const ZavListPtrZavFace& side : _Directions.front()->GetAllSides()) {
    ZavListPtrZavEdge borders;
    ZavListPtrZavVertex vertices;
    ZavRiloShapeUtilities::GetBorders(side, borders);
    ZavRiloShapeUtilities::GetVerticesFromEdges(borders, vertices);
    // Adds one for each side with the vertex on its border: a corner where two ribbon sides and a
    // start side meet gives 3. A vertex inside a side, off its border edges, adds nothing.
    count += vertices.Contains(vertex);
  }
  return count;
}

int Body::SetFromMappedBody(const Body& source, ZavPersistentBody* from, ZavPersistentBody* to) {
  if (!from || !to || !to->GetBody()) ZAV_THROW(InvalidInternalData);
  // Set before the mapping is known to work: after a result of 1 the new body stays, and so do the
  // directions that were mapped before the failing one.
  _Body = to->GetBody();
  const ZavfynFaceImages images = ZavfynAPUtilities::GetFaceImagesOnSameSurface(source.GetFaces(), from, to);
  bool isComplete = true;
  const auto mapped = [&](const ZavfynAPSweepDirection::Sides& sides) {
    ZavfynAPSweepDirection::Sides result;
    for (const ZavListPtrZavFace& side : sides) {
      result.emplace_back();
      for (const ZavFace* face : side) {
        // Once a face has no image this stays false, and the sides built from then on are thrown
        // away below.
        isComplete = isComplete && images.Contains(face);
        // Several source faces may have the same image, which then stands in the side once.
        result.back().AppendIfAbsent(images.Locate(face));
      }
    }
    return result;
  };
  for (const auto& direction : source._Directions) {
    // Only the sides are carried over; the new direction has no quality data until it is created
    // for it.
    auto image = std::make_unique<ZavfynAPSweepDirection>(
        mapped(direction->GetRibbonSides()), mapped(direction->GetStartSides()), mapped(direction->GetTargetSides()));
    if (!isComplete) return 1;
    AppendSweepDirection(std::move(image));
  }
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

void Body::Exchange(ZavOperatorRecord& record) {
  record.Object(_Body);
  // A body is required in both directions of the exchange, since the faces of the directions mean
  // nothing without it.
  if (!_Body) ZAV_THROW(InvalidInputData);
  // When reading, this is the recorded number, and empty directions are added up to it so that
  // each has an object to read into.
  const int count = record.Count(GetNbSweepDirections(), "");
  while (GetNbSweepDirections() < count) AppendSweepDirection(std::make_unique<ZavfynAPSweepDirection>());
  for (const auto& direction : _Directions) direction->Exchange(record);
  bool reserved = false;
  // Holds a place at the end of the body's data; without it, whatever follows in the record would
  // be read from the wrong position.
  record.Flag(reserved, "");
}
