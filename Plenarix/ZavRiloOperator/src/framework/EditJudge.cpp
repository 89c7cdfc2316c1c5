#include "EditJudge.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "ZavBodyChange.h"
#include "ZavBodyChecker.h"
#include "ZavCurve.h"
#include "ZavHashTable.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathLine.h"
#include "ZavMathPlane.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"

static constexpr int Sharp = 1;  // as the continuity of edges is told

EditJudge::EditJudge(ZavRiloShapeSingleModifyFaceImpl& op)
    : _Op(op), _Input(*op.GetInputPersistentBody()), _Live(op.GetInputBody()->GetLiveBody()) {
  _Op.GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_Op.GetPersistentFacesMeant(), &_Input, _Meant);
  _Meant.AppendIfAbsent(_Op.GetFacesToModify());
}

EditFaults EditJudge::FindFaults(ZavPersistentBody& result, bool compares) const {
  EditFaults faults;
  const ZavBodyChange change(*_Input.GetBody(), *result.GetBody());
  faults.wrong = FindWhatIsWrong(change);
  if (faults.IsWrong() || _Op.EditsZone()) return faults;  // a zone lacks the rest
  if (_Live && compares) {
    CompareFaces(result, faults);
    FindRoundedEdges(result, faults);
  }
  if (!faults.IsWrong() && _Op.CastSingleTransformFaceImpl() && !_Op.FollowsInPlace() && !IsRibbonMeant()) {
    if (!faults.roundedEdges.IsEmpty()) faults.wrong = "A sharp edge would be rounded or bevelled.";
    if (!faults.resized.IsEmpty()) faults.wrong = "A round or bevel would get another size.";
  }
  const ZavError* warning = _Op.GetLiveInfra().GetLastWarning();
  faults.isIncomplete = warning && warning->GetKey() == "TopOpInWarningRedoFeatureLost_WNG_8807";
  if (!faults.IsWrong() && faults.lost.IsEmpty() && faults.gone.IsEmpty() && !faults.isIncomplete)
    faults.wrong = _Op.FindInexactness(change);
  _Op.JudgeFurther(result, faults);
  return faults;
}

bool EditJudge::IsRibbonMeant() const {
  return _Live && std::any_of(_Meant.begin(), _Meant.end(), [&](const ZavFace* face) {
           return ZavRiloBoneUtilities::IsRibbon(_Live->GetDeclarativeManifold(face));
         });
}

std::string EditJudge::FindWhatIsWrong(const ZavBodyChange& change) const {
  const ZavBody& body = change.GetAfter();
  if (std::string fault = _Op.FindFaultOfResult(change); !fault.empty()) return fault;
  if (body.GetNbDomains() > 0 && _Op.MayHaveCrossingRibbons() && !ZavBodyChecker::IsValid(&body, _Op.GetInputBody()) &&
      ZavBodyChecker::IsValid(_Op.GetInputBody()))
    return "The fillets and chamfers that return would cross other faces.";
  return {};
}

EditJudge::Faces EditJudge::ImagesIn(ZavPersistentBody& body, const Faces& faces, ZavPersistentBody& from) const {
  Faces images;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, &from, &body, images);
  return images;
}

// --- What was there before --------------------------------------------------------------------------------------

// What is no feature and still goes along with ribbons: the corners between them, and the cone by which a chamfer turns
// in an inner corner that is as round as it is wide.
EditJudge::Faces EditJudge::GetFacesWithRibbons() const {
  ZavListPtrZavDeclarativeManifold features, ribbons;
  _Live->GetDeclarativeManifolds(features);
  Faces chamfers, beside, along;
  for (ZavDeclarativeManifold* feature : features) {
    if (ZavRiloBoneUtilities::IsRibbon(feature)) ribbons.Append(feature);
    if (feature->GetAsBoneChamfer()) feature->GetFaces(chamfers);
  }
  ZavRiloBoneUtilities::GetPatches(*_Live, ribbons, along);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(chamfers, _Input.GetBody(), beside);
  for (ZavFace* face : beside)
    if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone) along.AppendIfAbsent(face);
  return along;
}

static bool IsFreeForm(const ZavFace* face) {
  return face->GetSurface()->GetCanonicalType() == 0;
}

static std::optional<ZavMathVector> DirectionOf(const ZavFace* face, const ZavBody& body) {
  ZavMathPlane plane;
  ZavMathVector normal;
  if (!face->GetSurface()->GetPlane(plane) || !body.GetOutwardNormal(face, {0, 0}, normal)) return {};
  return normal;
}

// Where a round that leaves a flat side smoothly ends at a sharp edge along it: the cosine of how far it has turned by
// then, the least one. Nothing when it ends smoothly on its other side, too, or where an edited face cuts it off.
static std::optional<double> TurnOf(const ZavListPtrZavFace& round, const ZavBody& body,
                                    const ZavListPtrZavFace& edited) {
  std::optional<double> least;
  const auto turnAt = [&](ZavFace* face, const ZavEdge* edge, const ZavMathVector& side) {
    double nearest = -1;
    for (const ZavMathPoint& place :
         {edge->GetStartVertex()->GetPoint(), edge->GetMiddlePoint(), edge->GetEndVertex()->GetPoint()}) {
      ZavSurParam at;
      ZavMathVector normal;
      if (!face->GetSurface()->GetParamOfPoint(place, at) || !body.GetOutwardNormal(face, at, normal)) return 1.;
      nearest = std::max(nearest, normal.Dot(side));
    }
    return nearest;
  };
  constexpr double AtTheSide = 0.999;
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces(edited, borders);
  for (ZavFace* face : round) {
    ZavListPtrZavFace sides;
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &body, sides);
    ZavRiloShapeUtilities::GetEdgesFromFaces({face}, edges);
    edges.Remove(borders);
    for (const ZavFace* side : sides)
      if (const std::optional<ZavMathVector> normal = DirectionOf(side, body))
        for (const ZavEdge* edge : edges)
          if (const double turn = turnAt(face, edge, *normal);
              turn < std::min(AtTheSide, least.value_or(1)) &&
              ZavRiloShapeUtilities::GetEdgeContinuity(edge, &body) == Sharp)
            least = turn;
  }
  return least;
}

// Whether a round that ended early, at a bevel that had swallowed the wall between them, runs on now until it turns
// back.
bool EditJudge::TurnsBack(ZavFace* face, const Faces& now, ZavPersistentBody& result) const {
  constexpr double Back = -0.02;
  const std::optional<double> after = TurnOf(now, *result.GetBody(), ImagesIn(result, _Meant, _Input));
  if (!after || *after > Back) return false;
  const std::optional<double> before = TurnOf({face}, *_Input.GetBody(), {});
  return before && *before > 0;
}

void EditJudge::CompareFaces(ZavPersistentBody& result, EditFaults& faults) const {
  Faces before, after;
  _Input.GetBody()->GetAllFaces(before);
  result.GetBody()->GetAllFaces(after);
  const ZavFaceHashTable here(after);
  ZavListPtrZavDeclarativeManifold ribbons, meant;
  Faces changed;  // of ribbons
  for (ZavFace* face : before) {
    ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face);
    if (_Meant.Contains(face)) {
      if (ZavRiloBoneUtilities::IsRibbon(feature)) meant.AppendIfAbsent(feature);
      continue;
    }
    if (here.Contains(face)) continue;
    if (ZavRiloBoneUtilities::IsRibbon(feature)) {
      changed.Append(face);
      if (!feature->GetAsJointFillet()) ribbons.AppendIfAbsent(feature);  // corners go where their ribbons go
      continue;
    }
    const Faces images = ImagesIn(result, {face}, _Input);
    if (TurnsBack(face, images, result))
      faults.wrong = "A wall that a bevel has swallowed would have to come back beside a round.";
    const auto haveAll = [&](const auto& has) { return std::all_of(images.begin(), images.end(), has); };
    if (images.IsEmpty()) {
      faults.gone.Append(face);
    } else if (haveAll([&](const ZavFace* image) { return !image->GetSurface()->IsSameAs(face->GetSurface()); })) {
      faults.displaced.Append(face);
      if (!IsFreeForm(face) && haveAll(IsFreeForm)) faults.reshaped.Append(face);
    }
  }
  if (!faults.displaced.IsEmpty() || !faults.gone.IsEmpty()) {
    const Faces along = GetFacesWithRibbons();
    faults.displaced.Remove(along), faults.gone.Remove(along);
  }
  if (_Op.CastSingleTransformFaceImpl() && HaveWallsVanished(faults.gone, result))
    faults.wrong = "The face would go through the whole wall behind it.";
  if (AreFarOff(faults.gone, result)) faults.wrong = "Something would vanish that the edit does not reach.";
  for (ZavDeclarativeManifold* ribbon : ribbons) CompareRibbon(*ribbon, result, faults);
  faults.altered = FindAltered(changed, result);
  for (ZavDeclarativeManifold* ribbon : meant) {
    Faces own;
    ribbon->GetFaces(own);
    if (!_Op.CastSingleEraseFaceImpl() && !HasItsSize(*ribbon, ImagesIn(result, own, _Input)))
      faults.resized.Append(own);
  }
}

// Ribbons that are built again elsewhere come out as they were, if only the order was right. Beside the edited faces,
// and one ribbon further, they may get longer or shorter.
EditJudge::Faces EditJudge::FindAltered(const Faces& ribbons, ZavPersistentBody& result) const {
  if (ribbons.IsEmpty()) return {};
  const auto areaOf = [](const Faces& faces) {
    double area = 0;
    for (const ZavFace* face : faces) area += face->GetArea();
    return area;
  };
  const auto around = [](const Faces& faces, const ZavBody* body) {
    Faces beside, further;
    ZavRiloShapeUtilities::GetConnectedFaces(faces, body, beside);
    Faces patches;
    for (ZavFace* face : beside)
      if (ZavRiloBoneUtilities::IsRibbon(body->GetLiveBody()->GetDeclarativeManifold(face))) patches.Append(face);
    ZavRiloShapeUtilities::GetConnectedFaces(patches, body, further);
    beside.AppendIfAbsent(further);
    return beside;
  };
  const Faces near = around(_Meant, _Input.GetBody());
  const Faces nearThen =
      result.GetBody()->GetLiveBody() ? around(ImagesIn(result, _Meant, _Input), result.GetBody()) : Faces();
  Faces altered;
  for (ZavFace* face : ribbons) {
    const Faces images = ImagesIn(result, {face}, _Input);
    if (near.Contains(face) || images.IsEmpty() || !images.Intersection(nearThen).IsEmpty()) continue;
    constexpr double Same = 1e-3;
    if (std::abs(areaOf(images) - face->GetArea()) > Same * face->GetArea()) altered.Append(face);
  }
  return altered;
}

// Whether a flat face has gone through the whole wall behind it, so that nothing is left of that: neither the face, or
// else none of the sides that it had there.
bool EditJudge::HaveWallsVanished(const Faces& gone, ZavPersistentBody& result) const {
  const auto middle = [](const ZavFace* face) { return face->GetBoundingBox().GetBoxCenter(); };
  return std::any_of(_Meant.begin(), _Meant.end(), [&](ZavFace* moved) {
    const std::optional<ZavMathVector> way = DirectionOf(moved, *_Input.GetBody());
    if (!way) return false;
    Faces sides, smooth;
    ZavRiloShapeUtilities::GetAdjacentFaces({moved}, _Input.GetBody(), sides);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({moved}, _Input.GetBody(), smooth);
    sides.Remove(smooth), sides.Remove(_Meant);
    const auto isBehind = [&](const ZavFace* side) { return way->Dot(middle(side) - middle(moved)) < 0; };
    const auto hasGone = [&](ZavFace* side) { return isBehind(side) && gone.Contains(side); };
    if (std::none_of(sides.begin(), sides.end(), hasGone)) return false;
    const Faces now = ImagesIn(result, {moved}, _Input);
    return std::all_of(sides.begin(), sides.end(), hasGone) ||
           std::none_of(now.begin(), now.end(), [&](const ZavFace* image) {
             const std::optional<ZavMathVector> arrived = DirectionOf(image, *result.GetBody());
             return arrived && way->Dot(*arrived) > 0;
           });
  });
}

// Whether forms have vanished that lie apart from all edited faces, before and after.
bool EditJudge::AreFarOff(const Faces& gone, ZavPersistentBody& result) const {
  Faces edited = _Meant;
  edited.AppendIfAbsent(ImagesIn(result, _Meant, _Input));
  if (gone.IsEmpty() || edited.IsEmpty()) return false;
  ZavMathBox reached = edited[1]->GetBoundingBox();
  for (const ZavFace* face : edited) reached.AddInside(face->GetBoundingBox());
  _Op.AddPlacesReached(reached);
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(gone, forms);
  return std::any_of(forms.begin(), forms.end(), [&](const Faces& form) {
    return std::all_of(form.begin(), form.end(),
                       [&](const ZavFace* face) { return !reached.IsIntersecting(face->GetBoundingBox()); });
  });
}

// Sharp edges between what became of the two sides of a ribbon.
static bool IsEdgeThere(const ZavListPtrZavFace& one, const ZavListPtrZavFace& other, const ZavBody* body) {
  const auto countLoops = [](const ZavListPtrZavFace& faces) {
    int loops = 0;
    for (const ZavFace* face : faces) loops += face->GetNbLoops();
    return loops;
  };
  const bool isOneSmaller = countLoops(one) < countLoops(other);  // a plate may have a thousand holes
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(isOneSmaller ? one : other, edges);
  return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
    ZavListPtrZavFace around;
    body->GetBnddFaces(edge, around);
    return !around.Intersection(isOneSmaller ? other : one).IsEmpty() &&
           ZavRiloShapeUtilities::GetEdgeContinuity(edge, body) == Sharp;
  });
}

// Whether a side goes that it ran along: without the slot there is no rim to be bevelled.
bool EditJudge::OutlivesASide(ZavDeclarativeManifold& ribbon) const {
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, sides[0], sides[1]);
  return _Op.CastSingleEraseFaceImpl() && std::any_of(std::begin(sides), std::end(sides), [&](const auto& side) {
           const Faces faces = ZavfynFaceUtil::FacesOf(side);
           return !faces.IsEmpty() && faces.Difference(_Meant).IsEmpty() &&
                  std::none_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
                    return ZavRiloBoneUtilities::IsRibbon(_Live->GetDeclarativeManifold(face));
                  });
         });
}

void EditJudge::CompareRibbon(ZavDeclarativeManifold& ribbon, ZavPersistentBody& result, EditFaults& faults) const {
  Faces own;
  ribbon.GetFaces(own);
  const Faces now = ImagesIn(result, own, _Input);
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, sides[0], sides[1]);
  const Faces first = ImagesIn(result, ZavfynFaceUtil::FacesOf(sides[0]), _Input),
              second = ImagesIn(result, ZavfynFaceUtil::FacesOf(sides[1]), _Input);
  if (!now.IsEmpty()) {
    if (OutlivesASide(ribbon) || !HasItsSize(ribbon, now) || !HasItsWidths(ribbon, now, result))
      faults.resized.Append(own);
    if (IsPartlyLost(ribbon, own, result)) faults.wrong = "An edge that was rounded or bevelled would be sharp.";
    if (ribbon.GetAsBoneFillet() && HasLeftItsSides(ribbon, own, result))
      faults.wrong = "A round would no longer run smoothly into its sides.";
    return;
  }
  (IsEdgeThere(first, second, result.GetBody()) ? faults.lost : faults.gone).Append(own);
}

static std::optional<ZavMathLine> CornerOf(const ZavFace* side, const ZavFace* other) {
  ZavMathPlane first, second;
  ZavMathLine corner;
  if (!side->GetSurface()->GetPlane(first) || !other->GetSurface()->GetPlane(second) ||
      first.Intersect(second, corner) != 1)
    return {};
  return corner;
}

static std::optional<ZavMathLine> CornerOf(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other) {
  return side.IsEmpty() || other.IsEmpty() ? std::nullopt : CornerOf(side[1], other[1]);
}

// How far a ribbon reaches from where its flat sides meet, on the first one. Nothing for others.
static std::optional<double> WidthOn(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                     const ZavListPtrZavFace& ribbon, const ZavBody* body) {
  for (ZavFace* piece : ribbon) {
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdgesFromFaces({piece}, edges);
    ZavListPtrZavFace beside[2];
    const ZavEdge* track = nullptr;
    for (ZavEdge* edge : edges) {
      ZavListPtrZavFace around;
      body->GetBnddFaces(edge, around);
      if (!around.Intersection(side).IsEmpty()) track = edge, beside[0] = around.Intersection(side);
      if (!around.Intersection(other).IsEmpty()) beside[1] = around.Intersection(other);
    }
    if (const std::optional<ZavMathLine> corner = CornerOf(beside[0], beside[1]))
      return corner->DistanceTo(track->GetMiddlePoint());
  }
  return {};
}

// Edges that faces share, and that lie outside of the solid as it was.
ZavListPtrZavEdge EditJudge::MeetOutside(const Faces& one, const Faces& other) const {
  ZavListPtrZavEdge between, outside;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(one, other, between);
  constexpr int Outside = 1;
  for (ZavEdge* edge : between)
    if (_Input.GetBody()->Locate(edge->GetMiddlePoint()) == Outside) outside.Append(edge);
  return outside;
}

// Whether a fillet no longer runs smoothly into a side.
bool EditJudge::HasLeftItsSides(ZavDeclarativeManifold& fillet, const Faces& own, ZavPersistentBody& result) const {
  ZavListPtrZavCellManifold supports[2];
  ZavRiloBoneUtilities::GetSupports(&fillet, supports[0], supports[1]);
  Faces sides = ZavfynFaceUtil::FacesOf(supports[0]);
  sides.AppendIfAbsent(ZavfynFaceUtil::FacesOf(supports[1]));
  return std::any_of(own.begin(), own.end(), [&](ZavFace* face) {
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, _Input.GetBody(), smooth);
    const Faces now = ImagesIn(result, {face}, _Input);
    const Faces beside = smooth.Intersection(sides);
    return std::any_of(beside.begin(), beside.end(), [&](ZavFace* side) {
      return !IsEdgeThere({face}, {side}, _Input.GetBody()) &&  // its ends may have been sharp beside it before
             IsEdgeThere(now, ImagesIn(result, {side}, _Input), result.GetBody());
    });
  });
}

// Whether a side of a ribbon and a face that cuts it off, which stay where they are, meet now where the ribbon was.
bool EditJudge::IsPartlyLost(ZavDeclarativeManifold& ribbon, const Faces& own, ZavPersistentBody& result) const {
  Faces around, sides;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(own), _Input.GetBody(), around);
  ZavListPtrZavCellManifold supports[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, supports[0], supports[1]);
  for (const auto& support : supports) sides.AppendIfAbsent(ZavfynFaceUtil::FacesOf(support));
  // Where a side meets something that the ribbon would not reach now, it is not missing.
  const auto reaches = [&](ZavFace* side, const ZavEdge* edge) {
    const Faces other = ZavfynFaceUtil::FacesOf(supports[ZavfynFaceUtil::FacesOf(supports[0]).Contains(side)]);
    const std::optional<double> width = WidthOn({side}, other, own, _Input.GetBody());
    const std::optional<ZavMathLine> corner =
        CornerOf(ImagesIn(result, {side}, _Input), ImagesIn(result, other, _Input));
    return !width || !corner || corner->DistanceTo(edge->GetMiddlePoint()) < *width - 1e-6;
  };
  // A step between two of its pieces, as high as one of them moved, is none of its ends.
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces(ImagesIn(result, own, _Input), borders);
  const auto isOfRibbon = [&](const ZavVertex* corner) {
    return std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
      return border->GetStartVertex() == corner || border->GetEndVertex() == corner;
    });
  };
  const auto isStep = [&](const ZavEdge* edge) {
    return isOfRibbon(edge->GetStartVertex()) && isOfRibbon(edge->GetEndVertex());
  };
  const auto stays = [&](const Faces& faces) { return faces.Intersection(_Meant).IsEmpty(); };
  const auto wereApart = [&](const ZavFace* one, const ZavFace* other) {  // by nothing that the edit takes away
    return !ZavRiloShapeUtilities::AreConnected(one, Faces{const_cast<ZavFace*>(other)}) &&
           std::none_of(_Meant.begin(), _Meant.end(), [&](ZavFace* face) {
             return ZavRiloShapeUtilities::AreConnected(one, Faces{face}) &&
                    ZavRiloShapeUtilities::AreConnected(other, Faces{face});
           });
  };
  for (ZavFace* end : around.Difference(sides)) {
    if (!stays({end}) || ZavRiloBoneUtilities::IsRibbon(_Live->GetDeclarativeManifold(end))) continue;
    for (ZavFace* side : sides) {
      if (!stays({side}) || !wereApart(side, end)) continue;
      const ZavListPtrZavEdge edges = MeetOutside(ImagesIn(result, {side}, _Input), ImagesIn(result, {end}, _Input));
      if (std::any_of(edges.begin(), edges.end(),
                      [&](const ZavEdge* edge) { return reaches(side, edge) && !isStep(edge); }))
        return true;
    }
  }
  return false;
}

// The corners of leaning walls: as such walls get higher, their rounds get wider.
static bool AreConical(const ZavListPtrZavFace& faces) {
  return std::all_of(faces.begin(), faces.end(),
                     [](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone; });
}

// The corner of a lofted arm looks like a round whose radius changes on the way; it belongs to the skin beside it.
static bool RunsAlongSkins(ZavDeclarativeManifold& fillet) {
  ZavListPtrZavCellManifold supports[2];
  ZavRiloBoneUtilities::GetSupports(&fillet, supports[0], supports[1]);
  return std::all_of(std::begin(supports), std::end(supports), [](const auto& support) {
    const ZavListPtrZavFace faces = ZavfynFaceUtil::FacesOf(support);
    return !faces.IsEmpty() && std::all_of(faces.begin(), faces.end(), IsFreeForm);
  });
}

// The round back of a wall is as wide as that.
bool EditJudge::HasItsSize(ZavDeclarativeManifold& ribbon, const Faces& now) const {
  const ZavBoneFillet* fillet = ribbon.GetAsBoneFillet();
  if (!fillet || ZavRiloFilletUtilities::IsBackOfWall(fillet)) return true;
  if (!fillet->IsConstant())  // it would end with another radius
    return AreConical(now) || RunsAlongSkins(ribbon) || !IsStretched(ribbon);
  const double wanted = ZavRiloFilletUtilities::GetTargetRadius(fillet, _Op.GetNumOperatorId(),
                                                                _Op.GetPersistentCellInfra()->GetSpecInfra());
  Faces own;
  ribbon.GetFaces(own);
  const bool wasRolled = std::all_of(own.begin(), own.end(), [&](const ZavFace* face) {
    return ZavRiloFilletUtilities::IsRolled(*face, fillet->GetRadius());
  });
  return std::all_of(now.begin(), now.end(), [&](const ZavFace* face) {
    double major = 0, radius = 0;
    const ZavSurface* surface = face->GetSurface();
    if (!surface->GetTorus(major, radius) && !surface->GetRadius(radius))
      return !wasRolled || ZavRiloFilletUtilities::IsRolled(*face, wanted);
    return std::abs(radius - wanted) <= 1e-3 * std::max(1., wanted);
  });
}

// How far its borders on the two sides are apart, roughly: along a round edge its pieces lie beside each other.
static std::optional<double> WidthAcross(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                         const ZavListPtrZavFace& bevel) {
  ZavListPtrZavEdge tracks[2];
  ZavRiloShapeUtilities::GetCommonBoundingEdges(side, bevel, tracks[0]);
  ZavRiloShapeUtilities::GetCommonBoundingEdges(other, bevel, tracks[1]);
  std::optional<double> width;
  for (const ZavEdge* one : tracks[0])
    for (const ZavEdge* two : tracks[1]) {
      ZavMathPoint foot;
      double at = 0;
      if (!two->GetCurve()->GetParamOfPoint(one->GetMiddlePoint(), at)) continue;
      two->GetCurve()->Eval(at, foot);
      if (const double apart = one->GetMiddlePoint().DistanceTo(foot); !width || apart < *width) width = apart;
    }
  return width;
}

// How deep a flat bevel lies below the corner of its flat sides. Nothing for others.
static std::optional<double> DepthBelow(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                        const ZavListPtrZavFace& bevel) {
  ZavMathPlane plane;
  const std::optional<ZavMathLine> corner = CornerOf(side, other);
  constexpr double Parallel = 1e-6;
  if (!corner || bevel.IsEmpty() || !bevel[1]->GetSurface()->GetPlane(plane) ||
      std::abs(corner->GetDirection().Dot(plane.GetNormal())) > Parallel)
    return {};
  return plane.DistanceTo(corner->GetOrigin());
}

// Whether a piece of a bevel stayed behind, or went too far, when one of its sides moved. It may no longer touch both.
bool EditJudge::HasLeftItsCorner(const Faces& own, const Faces (&sides)[2], ZavPersistentBody& result) const {
  return std::any_of(own.begin(), own.end(), [&](ZavFace* piece) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces({piece}, _Input.GetBody(), around);
    const Faces first = around.Intersection(sides[0]), second = around.Intersection(sides[1]);
    if (first.Size() != 1 || second.Size() != 1) return false;
    const std::optional<double> before = DepthBelow(first, second, {piece}),
                                after = DepthBelow(ImagesIn(result, first, _Input), ImagesIn(result, second, _Input),
                                                   ImagesIn(result, {piece}, _Input));
    return before && after && std::abs(*before - *after) > 1e-3 * std::max(1., *before);
  });
}

// Chamfers that were not edited are as wide as before.
bool EditJudge::HasItsWidths(ZavDeclarativeManifold& ribbon, const Faces& now, ZavPersistentBody& result) const {
  if (!ribbon.GetAsBoneChamfer()) return true;
  Faces own;
  ribbon.GetFaces(own);
  ZavListPtrZavCellManifold supports[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, supports[0], supports[1]);
  const Faces sides[2] = {ZavfynFaceUtil::FacesOf(supports[0]), ZavfynFaceUtil::FacesOf(supports[1])};
  if (HasLeftItsCorner(own, sides, result)) return false;
  for (int side : {0, 1}) {
    const std::optional<double> before = WidthOn(sides[side], sides[1 - side], own, _Input.GetBody()),
                                after = WidthOn(ImagesIn(result, sides[side], _Input),
                                                ImagesIn(result, sides[1 - side], _Input), now, result.GetBody());
    if (before && after && std::abs(*before - *after) > 1e-3 * std::max(1., *before)) return false;
    if (before && after) return true;
  }
  const std::optional<double> before = WidthAcross(sides[0], sides[1], own),
                              after = WidthAcross(ImagesIn(result, sides[0], _Input),
                                                  ImagesIn(result, sides[1], _Input), now);
  constexpr double Roughly = 0.1;
  return !before || !after || std::abs(*before - *after) < Roughly * *before;
}

// Whether a ribbon has stayed on the body while a face moved that it leans on or ends at.
bool EditJudge::IsStretched(ZavDeclarativeManifold& ribbon) const {
  Faces own;
  ribbon.GetFaces(own);
  ZavPersistentBody* bared = _Op.GetInputPersistentBodyAfterRemove();
  return bared && own.Intersection(_Meant).IsEmpty() && !ImagesIn(*bared, own, _Input).IsEmpty() &&
         std::any_of(own.begin(), own.end(),
                     [&](const ZavFace* face) { return ZavRiloShapeUtilities::AreConnected(face, _Meant); });
}

// --- What was not there before ----------------------------------------------------------------------------------

// Edges that were sharp between plain faces, and have a ribbon now that did not lie between these before.
void EditJudge::FindRoundedEdges(ZavPersistentBody& result, EditFaults& faults) const {
  const ZavLiveBody* live = result.GetBody()->GetLiveBody();
  ZavListPtrZavDeclarativeManifold features;
  if (live) live->GetDeclarativeManifolds(features);
  if (std::none_of(features.begin(), features.end(), ZavRiloBoneUtilities::IsRibbon)) return;
  ZavListPtrZavEdge before, after;
  _Input.GetBody()->GetAllEdges(before);
  result.GetBody()->GetAllEdges(after);
  const ZavHashTable<ZavEdge> here(after);
  const auto isRibbon = [](const ZavLiveBody& body, const ZavFace* face) {
    return ZavRiloBoneUtilities::IsRibbon(body.GetDeclarativeManifold(face));
  };
  for (ZavEdge* edge : before) {
    Faces sides, around[2], both;
    if (here.Contains(edge)) continue;
    _Input.GetBody()->GetBnddFaces(edge, sides);
    if (sides.Size() != 2 || isRibbon(*_Live, sides[1]) || isRibbon(*_Live, sides[2])) continue;
    const Faces now[2] = {ImagesIn(result, {sides[1]}, _Input), ImagesIn(result, {sides[2]}, _Input)};
    if (now[0].IsEmpty() || now[1].IsEmpty() || IsEdgeThere(now[0], now[1], result.GetBody()) ||
        ZavRiloShapeUtilities::GetEdgeContinuity(edge, _Input.GetBody()) != Sharp)
      continue;
    for (int side : {0, 1})
      ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(now[side]), result.GetBody(), around[side]);
    for (ZavFace* ribbon : around[0].Intersection(around[1])) {
      if (!isRibbon(*live, ribbon)) continue;
      // A round that is sharp beside one of them leaves the edge sharp: it runs on along it from somewhere else.
      const bool isRound = live->GetDeclarativeManifold(ribbon)->GetAsBoneFillet();
      if (isRound &&
          (IsEdgeThere(now[0], {ribbon}, result.GetBody()) || IsEdgeThere(now[1], {ribbon}, result.GetBody())))
        continue;
      Faces beside;
      ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ImagesIn(_Input, {ribbon}, result)), _Input.GetBody(),
                                              beside);
      if (!beside.Contains(sides[1]) || !beside.Contains(sides[2])) faults.roundedEdges.AppendIfAbsent(ribbon);
    }
  }
}

// --- Which result is better -------------------------------------------------------------------------------------

bool EditFaults::AreLessThan(const EditFaults& other) const {
  if (IsWrong() != other.IsWrong()) return !IsWrong();
  const auto changed = [](const EditFaults& faults) { return faults.roundedEdges.Size() + faults.resized.Size(); };
  if (changed(*this) != changed(other)) return changed(*this) < changed(other);
  const auto lacksSome = [](const EditFaults& faults) { return faults.isIncomplete || !faults.lost.IsEmpty(); };
  if (lacksSome(*this) != lacksSome(other)) return !lacksSome(*this);
  if (lost.Size() != other.lost.Size()) return lost.Size() < other.lost.Size();
  if (isIncomplete != other.isIncomplete) return !isIncomplete;
  const auto missing = [](const EditFaults& faults) {
    return faults.lost.Size() + faults.gone.Size() + faults.displaced.Size() + faults.altered.Size();
  };
  if (missing(*this) != missing(other)) return missing(*this) < missing(other);
  return reshaped.Size() < other.reshaped.Size();
}
