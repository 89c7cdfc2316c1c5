/*
 * Strips a body of all instances of a pattern but the model and sets copies of that model at new
 * places, keeping the identities of faces and edges that were there before. RemoveOthers comes
 * first: it fills _Alone, _ModelFaces, _OtherSides and _Rims, which HasPlace and Repeat read.
 * HasPlace tells whether a copy would stand on the body, and makes _Bare, the body without the
 * model, when first needed. Repeat builds the result and notes in _Instances what belongs to which
 * instance, for GetInstances to look up in a body. Follow traces faces between these bodies.
 */
#include "ZavRiloPatternRepeater.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "TopologicalBasic.h"
#include "ZavEdgeTraces.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpInError.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopRepeatFaces.h"

using Repeater = ZavRiloPatternRepeater;

ZavRiloInfra& Repeater::GetInfra() const {
  return *_Input->GetInfra()->GetAsRiloInfra();
}

// With all that grew out of them.
ZavListPtrZavFace Repeater::Follow(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                   ZavPersistentBody* to) const {
  return ZavPersistentUtilities::FollowFacesWithDescendants(faces, from, to);
}

// Looks in the live body of _Input, so the faces have to be of that body; those of _Alone are
// brought back with Follow first.
ZavListPtrZavFace Repeater::OtherSides(const ZavListPtrZavFace& faces) const {
  return ZavRiloOffsetUtilities::GetOppositeFaces(*_Input->GetBody()->GetLiveBody(), faces);
}

// With what lies between them alone, as the rim of a tube.
static ZavListPtrZavFace WithFacesBetween(const ZavListPtrZavFace& faces, const ZavBody* body) {
  // A face joins when all its neighbours are in the given list. The rim of a tube touches only the
  // inner and outer wall and joins; a plate around a hole touches its own sides too and stays out.
  ZavListPtrZavFace all = faces, beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, beside);
  for (ZavFace* face : beside) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces({face}, body, around);
    around.Remove(ZavListPtrZavFace{face});
    if (around.Difference(faces).IsEmpty()) all.AppendIfAbsent(face);
  }
  return all;
}

// Without some of its holes or bosses a body reaches no farther than with them: else a part of its own sides has gone.
// Only what lies between the teeth of a wheel opens its rim, which then bulges out farther than they had reached.
static bool HasRoomFor(const ZavBody& body, const ZavBody& without, const ZavCellManifoldPatternNavigator& pattern) {
  const bool isRing = pattern.GetSpecification().GetPatternType() == ZavPatternManifoldSpecificationAttribute::Rotation;
  // Over one of n instances on a circle of radius r, the chord lies up to r * (1 - cos(pi / n))
  // inside the arc. For a full wheel r is at most half the diagonal, so half the bulge is enough:
  // 12 instances give 0.034, and the box grows by 0.01 + 0.017 = 0.027 of its diagonal.
  const double bulge = isRing ? 1 - std::cos(std::numbers::pi / pattern.GetNumberOfInstances()) : 0;
  ZavMathBox room = body.GetBoundingBox();
  room.Inflate((0.01 + bulge / 2) * room.GetDiagonal());
  return room.IsContaining(without.GetBoundingBox());
}

// Always false.
bool Repeater::Refuse(const ZavListPtrZavFace& faces) const {
  ZavTopOpInError error("TopOpIntBadTopology");
  error.AddParameter("The instances of the pattern cannot be told from the faces beside them.");
  GetInfra().SetLastError(error.Clone(), ZavListPtrZavCell(faces));
  return false;
}

// Null when they cannot go.
ZavPersistentBody* Repeater::Without(const ZavListPtrZavFace& faces, ZavPersistentBody* body) const {
  ZavHoxJournalList journal(GetInfra().GetSoftwareConfiguration());
  const ZavTopData data(GetInfra().GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(GetInfra().GetFactory(), &data, body->GetBody(), faces);
  return GetInfra().RunTopOperator(op.get(), {body}, _Context);
}

// Rounds and bevels between the walls of the model and the ground. They cannot get longer as walls can.
ZavListPtrZavFace Repeater::FindRims() const {
  const ZavLiveBody& live = *_Input->GetBody()->GetLiveBody();
  const ZavListPtrZavFace model = ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, _Model);
  ZavListPtrZavFace rims;
  for (ZavFace* face : model) {
    const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    if (!feature || !feature->IsContextual()) continue;
    ZavListPtrZavCellManifold supports;
    ZavListPtrZavFace restsOn;
    feature->GetContextCellManifolds(supports);
    for (const ZavCellManifold* support : supports) support->GetFaces(restsOn);
    if (!restsOn.Difference(model).IsEmpty()) rims.Append(face);  // rounds between two walls only end at the ground
  }
  return rims;
}

// Edges of some faces among others.
static ZavListPtrZavEdge EdgesOf(const ZavListPtrZavFace& faces, const ZavListPtrZavEdge& among) {
  ZavListPtrZavEdge own;
  ZavRiloShapeUtilities::GetEdgesFromFaces(faces, own);
  return among.Intersection(own);
}

// Whether the ground beside the rims of other instances lies elsewhere.
bool Repeater::HasRimsAtOtherLevels() const {
  // The middle of each rim border is carried to the other instances and held against the surfaces
  // beside them. Surfaces go on past the edges of their faces, so it does not matter where the
  // ground is trimmed. A flat ground lying 2 lower gives a distance of 2, above the resolution,
  // and the answer is true.
  const ZavListPtrZavFace rims = FindRims();
  if (rims.IsEmpty()) return false;
  const ZavBody& body = *_Input->GetBody();
  const double resolution = GetInfra().GetFactory()->GetResolution();
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetBorders(ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, _Model), borders);
  for (short instance = 0; instance < _Pattern.GetNumberOfInstances(); ++instance) {
    if (instance == _Model || !_Pattern.GetInstanceGroup(instance)) continue;
    const ZavListPtrZavFace own = ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, instance);
    ZavListPtrZavFace grounds;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(own), &body, grounds);
    const ZavMathTransformation way = _Pattern.GetTransformation(_Model, instance);
    for (const ZavEdge* border : EdgesOf(rims, borders)) {
      const ZavMathPoint place = way * border->GetMiddlePoint();
      const auto goesOnThere = [&](const ZavFace* ground) {
        ZavSurParam at;
        return ground->GetSurface()->GetParamOfPoint(place, at) &&
               ground->GetSurface()->EvalPoint(at).DistanceTo(place) < resolution;
      };
      if (!std::ranges::any_of(grounds.Difference(own), goesOnThere)) return true;
    }
  }
  return false;
}

// Leaves the model alone in _Alone. After a false return _Alone may be set while the rest is not,
// so go by the return value. Faces are found in _Input, which the pattern refers to, and then
// followed into body.
bool Repeater::RemoveOthers(ZavPersistentBody* body) {
  if (HasRimsAtOtherLevels()) {
    GetInfra().SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8806");
    return false;
  }
  ZavListPtrZavFace others;
  for (short instance = 0; instance < _Pattern.GetNumberOfInstances(); ++instance) {
    if (instance == _Model) continue;
    ZavListPtrZavFace faces = ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, instance);
    // Where an instance has another side, as in a thin wall, both go together with the faces
    // between them, or half of a tube would be left.
    if (const ZavListPtrZavFace sides = OtherSides(faces); !sides.IsEmpty()) {
      faces.AppendIfAbsent(sides);
      faces = WithFacesBetween(faces, _Input->GetBody());
    }
    others.AppendIfAbsent(Follow(faces, _Input, body));
  }
  _Alone = others.IsEmpty() ? body : Without(others, body);
  if (!_Alone) return false;
  if (!HasRoomFor(*body->GetBody(), *_Alone->GetBody(), _Pattern)) return Refuse(others);
  const ZavListPtrZavFace model = ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, _Model);
  _ModelFaces = Follow(model, _Input, _Alone);
  // A face found on both sides counts as model only, so Repeat treats it as part of the pattern.
  _OtherSides = Follow(OtherSides(model), _Input, _Alone).Difference(_ModelFaces);
  _Rims = Follow(FindRims(), _Input, _Alone);
  return !_ModelFaces.IsEmpty() || Refuse(model);
}

// Where a form stands. What sticks out of the body or has a round foot meets it there; at its ends, as those of a rib
// right across a plate, the sides of the body only reach up along it.
static ZavListPtrZavEdge GetFoot(const ZavListPtrZavFace& form, const ZavBody* body) {
  // A hole right through a plate has convex borders only, so its foot stays empty and all borders
  // are taken instead.
  ZavListPtrZavEdge borders, foot;
  ZavRiloShapeUtilities::GetBorders(form, borders);
  for (ZavEdge* edge : borders)
    if (TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity() <= 0) foot.Append(edge);
  return foot.IsEmpty() ? borders : foot;
}

// Eight places at equal steps from the low limit. The high one is left out, as on a closed edge it
// would repeat the start: limits 0 and 16 give 0, 2, 4 and so on up to 14.
static std::vector<ZavMathPoint> PlacesAlong(const ZavEdge& edge, const ZavMathTransformation& way) {
  constexpr int Samples = 8;
  const ZavCrvLimits limits = edge.GetLimits();
  std::vector<ZavMathPoint> places;
  for (int i = 0; i < Samples; ++i)
    places.push_back(way * edge.GetPointAt(limits.GetLow() + (limits.GetHigh() - limits.GetLow()) * i / Samples));
  return places;
}

// Whether all places lie on faces of the body.
static bool LieOn(const ZavBody& body, const std::vector<ZavMathPoint>& places, const ZavListPtrZavFace& butThese,
                  double resolution) {
  // The box around all places sorts out far faces before Locate is asked. Each place may lie on
  // another face, so a foot may cross an edge of the body. Without places the answer is true.
  ZavMathBox around;
  for (const ZavMathPoint& place : places) around.AddInside(place);
  around.Inflate(resolution);
  ZavListPtrZavFace all, near;
  body.GetAllFaces(all);
  for (ZavFace* face : all.Difference(butThese))
    if (face->GetBoundingBox().IsIntersecting(around)) near.Append(face);
  return std::all_of(places.begin(), places.end(), [&](const ZavMathPoint& place) {
    return std::any_of(near.begin(), near.end(), [&](const ZavFace* face) { return face->Locate(place) <= 0; });
  });
}

// Straight edges of a form that lead away from the ground at a border.
static ZavListPtrZavEdge GetWallsAt(const ZavListPtrZavFace& form, const ZavEdge& border, const ZavBody& body) {
  const auto groundAt = [&](const ZavEdge* edge) {
    ZavListPtrZavFace beside;
    body.GetBnddFaces(edge, beside);
    return beside.Difference(form);
  };
  const ZavListPtrZavFace ground = groundAt(&border);
  ZavListPtrZavEdge edges, walls;
  ZavRiloShapeUtilities::GetEdgesFromFaces(form, edges);
  for (ZavEdge* edge : edges) {
    ZavMathLine line;
    const auto touches = [&](const ZavVertex* corner) {
      return corner == border.GetStartVertex() || corner == border.GetEndVertex();
    };
    // A wall starts at a corner of the border, is straight and does not run along the same ground.
    // The last test drops neighbouring borders, which share the corner too.
    if ((touches(edge->GetStartVertex()) || touches(edge->GetEndVertex())) && edge->GetCurve()->GetLine(line) &&
        groundAt(edge).Intersection(ground).IsEmpty())
      walls.Append(edge);
  }
  return walls;
}

// Whether the walls of a copy would end on the body, farther up or down than those of the model: a boss where it comes
// out of the body, a hole where it enters it. Where they end at a side of the body as well, their borders there get
// longer or shorter.
bool Repeater::ReachesGround(const ZavListPtrZavFace& model, const ZavListPtrZavEdge& foot,
                             const ZavMathTransformation& way) const {
  const ZavBody& bare = *_Bare->GetBody();
  const double resolution = GetInfra().GetFactory()->GetResolution();
  ZavListPtrZavFace grounds;
  bare.GetAllFaces(grounds);
  // Takes a copy of the places, as one wall has to bring them all to the ground by itself. Each
  // plane takes away those it catches, so a border may land on several faces; success means that
  // none is left.
  const auto reachAlong = [&](std::vector<ZavMathPoint> places, const ZavEdge* border, const ZavEdge* wall) {
    const ZavVertex *foot = wall->GetStartVertex(), *end = wall->GetEndVertex();
    if (foot != border->GetStartVertex() && foot != border->GetEndVertex()) std::swap(foot, end);
    // Not of unit length: it spans the whole wall, so that part below is a share of the wall.
    const ZavMathVector inwards = way * (end->GetPoint() - foot->GetPoint());
    const bool isRaised = TopologicalBasic::GetGlobalSharpness(border, _Alone->GetBody()).GetConvexity() <= 0;
    for (const ZavFace* ground : grounds) {
      ZavMathPlane plane;
      if (places.empty() || !ground->GetSurface()->GetPlane(plane)) continue;
      const ZavMathVector normal(plane.GetNormal());
      const double slope = inwards.Dot(normal);
      ZavSurParam at;
      ZavMathVector outwards;
      // A plane along the wall has no crossing and would mean dividing by nearly zero. A boss
      // leaves the body the way the ground faces and a hole goes against it, so planes facing the
      // other way are no ground for this wall.
      if (std::abs(slope) < resolution || !ground->GetSurface()->GetParamOfPoint(plane.GetOrigin(), at) ||
          !bare.GetOutwardNormal(ground, at, outwards) || (outwards.Dot(inwards) > 0) != isRaised)
        continue;
      std::erase_if(places, [&](const ZavMathPoint& place) {
        // With a wall of 10 upwards and a place at height 3, a plane at 5 gives 0.2: the wall
        // starts later and keeps 0.8 of itself. A plane at 0 gives -0.3 and makes it longer. From
        // 1 on nothing would be left.
        const double part = (plane.GetOrigin() - place).Dot(normal) / slope;  // some of the wall has to be left
        return part < 1 && ground->Locate(place + inwards * part) <= 0;
      });
    }
    return places.empty();
  };
  const ZavListPtrZavEdge rims = EdgesOf(_Rims, foot);
  ZavListPtrZavEdge walls, others;
  for (ZavEdge* border : foot) {
    const std::vector<ZavMathPoint> places = PlacesAlong(*border, way);
    if (LieOn(bare, places, {}, resolution)) continue;
    if (rims.Contains(border)) return false;
    const ZavListPtrZavEdge own = GetWallsAt(model, *border, *_Alone->GetBody());
    const bool reaches =
        std::any_of(own.begin(), own.end(), [&](auto* wall) { return reachAlong(places, border, wall); });
    (reaches ? walls : others).Append(reaches ? own : ZavListPtrZavEdge{border});
  }
  // A border that no wall could bring to the ground may still pass if it is itself one of the
  // walls that reach it and at least one of its places touches the body.
  return std::all_of(others.begin(), others.end(), [&](ZavEdge* border) {
    const std::vector<ZavMathPoint> places = PlacesAlong(*border, way);
    return walls.Contains(border) && std::any_of(places.begin(), places.end(), [&](const ZavMathPoint& place) {
             return LieOn(bare, {place}, {}, resolution);
           });
  });
}

// Its foot has to lie on the body, on whichever faces; also where the model itself or other copies stand, as holes that
// overlap become one.
bool Repeater::HasPlace(const ZavMathTransformation& way) {
  // First asks whether the copy stands on the body as it is, leaving out the faces of the model.
  // Only if not is the model removed, which closes the ground where it stood; _Bare is then kept
  // for the next calls.
  const ZavBody& body = *_Alone->GetBody();
  ZavListPtrZavFace model = _ModelFaces;
  model.AppendIfAbsent(_OtherSides);
  if (!_OtherSides.IsEmpty()) model = WithFacesBetween(model, &body);
  const ZavListPtrZavEdge borders = GetFoot(model, &body);
  std::vector<ZavMathPoint> places;
  for (const ZavEdge* border : borders)
    for (const ZavMathPoint& place : PlacesAlong(*border, way)) places.push_back(place);
  const double resolution = GetInfra().GetFactory()->GetResolution();
  if (LieOn(body, places, model, resolution)) return true;
  if (!_Bare) try {
      _Bare = Without(model, _Alone);
    } catch (const ZavError& error) {
      // An interruption must get through. Any other failure leaves _Bare null: this place is
      // refused, and the next call that needs it tries again.
      if (error.IsInterruption()) throw;
    }
  if (!_Bare) return false;
  return LieOn(*_Bare->GetBody(), places, {}, resolution) || ReachesGround(model, borders, way);
}

// An edge of an instance is now the one between what became of its faces.
void Repeater::FollowEdges(ZavHoxJournalList::Images faces, ZavPersistentBody* repeated,
                           ZavHoxJournalList& inPlace) const {
  ZavListPtrZavFace old, now, around;
  for (const auto& [before, after] : faces) {
    old.AppendIfAbsent(ZavCast<ZavFace>(before));
    now.AppendIfAbsent(ZavCast<ZavFace>(after));
  }
  ZavListPtrZavEdge lost, made;
  ZavRiloShapeUtilities::GetEdgesFromFaces(old, lost);
  ZavRiloShapeUtilities::GetEdgesFromFaces(now, made);
  // An edge at the border of an instance lies between it and the ground, so the faces beside it
  // need their pairs too.
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(lost), _Input->GetBody(), around);
  for (ZavFace* face : around.Difference(old)) {
    ZavListPtrZavCell there;
    GetInfra().GetCellImages(face, _Input, repeated, there);
    for (ZavCell* image : there) faces.emplace_back(face, image);
  }
  for (ZavEdge* edge : lost) faces.emplace_back(edge, nullptr);
  // What the trace adds comes after this mark and is all that is reported here. The pairs before
  // it are its input, and Repeat has reported those of the instances itself.
  const size_t known = faces.size();
  ZavTraceEdges({_Input->GetBody()}, *repeated->GetBody(), {made.begin(), made.end()}, faces);
  inPlace.ReportImages({faces.begin() + known, faces.end()});
}

// Copies the model to all places in one operation; null when that fails. Without places the model
// either stays, and _Alone is the answer, or leaves as well, which gives null.
ZavPersistentBody* Repeater::Repeat(const Places& places, bool modelLeaves) {
  _Instances.clear();
  ZavRiloInfra& infra = GetInfra();
  if (!modelLeaves) infra.GetListOfPersistentFacesInContainer(_ModelFaces, _Alone, _Instances[_Model]);
  if (places.empty()) return modelLeaves ? nullptr : _Alone;
  std::vector<ZavMathTransformation> ways;
  // In the order of places, since the journal names a copy by its position here, counted from 1:
  // info 3 is places[2].
  for (const auto& place : places) ways.push_back(place.second);
  ZavHoxJournalList repetition(infra.GetSoftwareConfiguration()), inPlace(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &repetition);
  ZavListPtrZavFace model = _ModelFaces;
  model.AppendIfAbsent(_OtherSides);
  const auto op = ZavCreateTopRepeatFaces(infra.GetFactory(), &data, _Alone->GetBody(), model, ways, modelLeaves);
  ZavPersistentBody* repeated = infra.RunTopOperator(op.get(), {_Alone}, _Context);
  if (!repeated) return nullptr;

  std::map<short, ZavListPtrZavFace> copies;
  ZavHoxJournalList::Images images;
  for (const ZavHoxJournalItem* item = repetition.Next(nullptr); item; item = repetition.Next(item)) {
    ZavFace* face = item->HasInfo() ? ZavCast<ZavFace>(item->GetFirstObjs()[1]) : nullptr;
    if (!model.Contains(face)) continue;
    const short instance = places[item->GetInfo() - 1].first;
    const bool isOtherSide = _OtherSides.Contains(face);  // no part of the pattern itself
    for (ZavGeometry* last : item->GetLastObjs())
      if (ZavFace* copy = ZavCast<ZavFace>(last); copy && !isOtherSide) copies[instance].Append(copy);
    // The pattern knows faces of _Input, so the copied face is first taken back there. One of the
    // other side goes over to the side of the pattern, across to the instance and back over.
    ZavListPtrZavFace origins = Follow({face}, _Alone, _Input), before;
    if (isOtherSide) origins = OtherSides(origins);
    instance == _Model ? before.Append(origins)
                       : void(ZavRiloPatternUtilities::GetImageFacesFromFaces(_Pattern, origins, instance, before));
    if (isOtherSide) before = OtherSides(before);
    if (!before.IsEmpty()) inPlace.Report(ZavJournal_Modification, before, item->GetLastObjs());
    for (ZavFace* face : before)
      for (ZavGeometry* last : item->GetLastObjs()) images.emplace_back(face, last);
  }
  FollowEdges(images, repeated, inPlace);
  // Identities are rematched before the loop below reads them, so that _Instances holds those that
  // the faces keep.
  infra.RematchPersistentCellsInPersistentBody(repeated, &inPlace, {_Input});
  for (const auto& [instance, faces] : copies)
    infra.GetListOfPersistentFacesInContainer(faces, repeated, _Instances[instance]);
  return repeated;
}

// _Instances holds identities and not faces, so body may be a later one than Repeat returned. Each
// instance gets an entry, even if it has no faces there.
std::map<short, ZavListPtrZavFace> Repeater::GetInstances(ZavPersistentBody* body) const {
  std::map<short, ZavListPtrZavFace> now;
  for (const auto& [instance, identities] : _Instances)
    GetInfra().GetListOfPersistentFacesRepresentation(identities, body, now[instance]);
  return now;
}
