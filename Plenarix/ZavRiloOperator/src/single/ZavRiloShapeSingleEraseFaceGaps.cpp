// Closing the gap that erased faces leave, and edges and vertices that go by themselves.

#include <algorithm>
#include <numeric>

#include "ChangeReport.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloShapeSingleEraseFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopSimplify.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynSingleModifyFaceContext.h"

ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::CreateEmptyBody() {
  ZavBody* empty = GetFactory()->CreateBody();
  empty->Completed();
  return GetPersistentCellInfra()->CreatePersistentBodyWithNoInfo(empty);
}

// Those in whose middle others stand, as a side with the mouth of a hole.
static ZavListPtrZavFace GetCarriers(const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace carriers;
  for (ZavFace* face : faces) {
    ZavListPtrZavFace others = faces;
    others.Remove(face);
    ZavListPtrZavEdge around, shared;
    ZavRiloShapeUtilities::GetEdgeFromOuterLoop(face, around);
    ZavRiloShapeUtilities::GetCommonEdges({face}, others, shared);
    if (!shared.Difference(around).IsEmpty()) carriers.Append(face);
  }
  return carriers;
}

// Whether sides that nobody picked went with all the ground beside them, as when the foot of a stud is all that closes
// a plate without its top. What is merely filled up, or in the way as the ends of a slope in a corner, leaves that
// ground. A hole in the top of a boss is none of that top: it is bounded elsewhere, too.
static bool IsLostHull(const ZavListPtrZavFace& group, const ChangeReport& change) {
  ZavListPtrZavEdge borders;
  ZavListPtrZavFace sides;
  ZavRiloShapeUtilities::GetBorders(group, borders, &sides);
  bool hasGround = false;
  for (int i = 1; i <= borders.Size(); ++i) {
    ZavFace* ground = change.GetBefore().GetAdjacentFace(sides[i], borders[i]);
    if (!ground || change.ImagesOf(ground).IsEmpty()) continue;
    ZavListPtrZavEdge outline;
    ZavRiloShapeUtilities::GetEdgeFromOuterLoop(ground, outline);
    const auto hasGone = [&](const ZavEdge* edge) {
      return change.GetGone().Contains(change.GetBefore().GetAdjacentFace(ground, edge));
    };
    if (!std::ranges::all_of(outline, hasGone)) continue;
    if (change.GetAfter().Locate(borders[i]->GetMiddlePoint()) <= 0) return false;
    hasGround = true;
  }
  return hasGround;
}

// Whether a bevel has grown over the side beside it, as a wedge.
static bool IsInPlaceOfSide(ZavFace* face, const ChangeReport& change) {
  constexpr double Far = 2;  // times as large
  const ZavLiveBody* live = change.GetBefore().GetLiveBody();
  const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(face) : nullptr;
  if (!feature || !feature->IsATypeOf(ZavTypeId_BoneChamfer)) return false;
  double area = 0;
  for (const ZavFace* now : change.ImagesOf(face)) area += now->GetArea();
  return area > Far * face->GetArea();
}

// The erased faces whose gap only closes with what nobody picked: those that bound most of it.
static ZavListPtrZavFace GetHolding(const ZavListPtrZavFace& erased, const ChangeReport& change, bool mayBevelsGrow) {
  std::vector<ZavListPtrZavFace> torn;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(change.GetGone().Difference(erased), torn);
  std::erase_if(torn, [&](const ZavListPtrZavFace& group) { return !IsLostHull(group, change); });
  if (!mayBevelsGrow)
    for (ZavFace* face : change.GetChanged())
      if (IsInPlaceOfSide(face, change)) torn.push_back({face});
  ZavListPtrZavFace holding;
  for (const ZavListPtrZavFace& group : torn) {
    const auto sharedWith = [&](ZavFace* face) {
      ZavListPtrZavEdge shared;
      ZavRiloShapeUtilities::GetCommonEdges({face}, group, shared);
      return std::accumulate(shared.begin(), shared.end(), 0.,
                             [](double sum, auto* e) { return sum + e->GetLength(); });
    };
    ZavFace* const most = *std::ranges::max_element(erased, {}, sharedWith);
    if (sharedWith(most) > 0) holding.AppendIfAbsent(most);
  }
  return holding;
}

// `open` receives the faces that are still there. A closure that failed, also in part, may succeed without the ribbons
// beside it.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::CloseGap(ZavPersistentBody* body, Faces& open, Closure& closure) {
  Faces faces = Represent(_FacesToErase, body);
  if (faces.IsEmpty()) return body;
  if (faces.Size() == body->GetBody()->GetNbCells(2)) return CreateEmptyBody();
  const Faces unclosable =
      _Dimension == 2 || MayChangeDimension() ? TakeOutUnclosable(body->GetBody(), faces) : Faces();

  const auto close = [&](const Faces& those, Faces& left, Faces& holding) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto remover = ZavCreateTopRemoveFaceG1G2OpeBridge(GetFactory(), &data, body->GetBody(), those);
    remover->AllowPartialRemoval();
    remover->LetNeighboursRunOn();
    if (options.allowLocalRegularization) remover->SetLocalRegularization(options.maxDeviationAllowed);
    ZavPersistentBody* closed = nullptr;
    try {
      closed = GetLiveInfra().RunTopOperatorRethrowingError(remover.get(), {body}, &GetSingleModifyContext());
    } catch (const ZavError& error) {
      if (error.IsInterruption()) throw;
      if (error.Contains("TopOpInShellTwistInsideExtrapolatedFace_ERR_8451")) closure = Closure::Crossing;
      GetLiveInfra().SetLastError("TopOpInDirectEditEraseOpe_ERR_8805", ZavListPtrZavCell(those));
    }
    if (closed && _Dimension == 3)
      holding = GetHolding(those, ChangeReport(*body, *closed), !GetStayingBevels().IsEmpty());
    if (!holding.IsEmpty()) closed = nullptr;
    if (closed)
      remover->GetNotRemovedFaces(left);
    else
      left = those;
    return closed;
  };
  ZavPersistentBody* closed = nullptr;
  for (Faces staying; !faces.IsEmpty();) {
    Faces left, holding;
    if (ZavPersistentBody* rest = close(faces, left, holding); rest || !closed) {
      closed = rest, open = left;
      open.Append(staying);
    }
    if (!options.allowPartialErase) break;
    if (holding.IsEmpty()) holding = GetCarriers(left);
    if (holding.IsEmpty()) break;
    staying.Append(holding), faces.Remove(holding);
  }
  if (!open.IsEmpty() && closure == Closure::Done) closure = Closure::Failed;
  open.Append(unclosable);
  return closed ? closed : body;
}

// Ribbons that came off may be what closes the gap. Then they stay on, like other faces. Null when the gap stays open.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::CloseGapOfInput() {
  ZavPersistentBody* input = GetInputPersistentBody();
  if (input == GetInputPersistentBodyAfterRemove() && _RibbonFaces.IsEmpty()) return nullptr;
  if (!GetPersistentEdgesToModify().IsEmpty() || !GetPersistentVerticesToModify().IsEmpty()) return nullptr;
  Faces open;
  Closure closure = Closure::Done;
  ZavPersistentBody* closed = CloseGap(input, open, closure);
  if (!open.IsEmpty()) return nullptr;
  ForgetFollowers(GetRibbonFollowers());
  SetInputPersistentBodyAfterRemove(input, nullptr);
  return closed;
}

// The bevels that close the gap, as nothing says that they stand on the faces: those around them where nothing else is,
// as around the tip of a pin, and what little is left of a side between wide bevels, when one of these goes.
ZavRiloShapeSingleEraseFaceImpl::Faces ZavRiloShapeSingleEraseFaceImpl::GetStayingBevels() const {
  const ZavBody* body = GetInputPersistentBody()->GetBody();
  const ZavLiveBody* live = body->GetLiveBody();
  const Faces faces = Represent(GetPersistentFacesToModify(), GetInputPersistentBody());
  Faces around, staying;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, around);
  around.Remove(faces);
  const auto isBevel = [&](const ZavFace* face) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
    return feature && feature->IsATypeOf(ZavTypeId_BoneChamfer);
  };
  if (!live || std::ranges::none_of(around, isBevel)) return {};
  if (std::ranges::all_of(around, isBevel)) return around;
  for (const ZavFace* face : faces) {
    Faces sides;
    for (ZavFace* side : isBevel(face) ? Faces() : ZavRiloChamferUtilities::GetSidesOfEvenBevel(*body, *face))
      if (isBevel(side)) sides.Append(side);
    if (sides.IsEmpty()) return {};
    staying.AppendIfAbsent(sides);
  }
  return staying;
}

// A face in the middle of another one, behind a single round or a single edge.
static bool IsIsland(const ZavFace* face, const ZavListPtrZavFace& around, const ZavListPtrZavFace& erased) {
  if (around.Size() != 1 || erased.Contains(around[1])) return false;
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetCommonEdges({const_cast<ZavFace*>(face)}, around, border);
  return border.Size() < 2 || (border.Size() == 2 && border[1]->GetCurve()->IsSameAs(border[2]->GetCurve()));
}

// Faces of skins whose removal means a hole, although their neighbours could cover it: pieces of a surface that goes on
// around them, and islands.
ZavRiloShapeSingleEraseFaceImpl::Faces ZavRiloShapeSingleEraseFaceImpl::TakeOutUnclosable(const ZavBody* body,
                                                                                          Faces& faces) const {
  Faces unclosable;
  for (ZavFace* face : faces) {
    Faces around;
    ZavfynFaceUtil::GetAllAdjacentFaces(face, body, around);
    const Faces staying = around.Difference(faces);
    const bool continues = std::any_of(staying.begin(), staying.end(), [&](const ZavFace* other) {
      return ZavfynFaceUtil::IsConfused2Surfaces(face->GetSurface(), other->GetSurface());
    });
    Faces connected;
    if (continues) ZavRiloShapeUtilities::GetConnectedFaces({face}, body, connected);
    if ((continues && connected.Intersection(faces).IsEmpty()) || IsIsland(face, around, faces))
      unclosable.Append(face);
  }
  faces.Remove(unclosable);
  return unclosable;
}

// --- Edges and vertices -----------------------------------------------------------------------------------------

ZavListPtrZavEdge ZavRiloShapeSingleEraseFaceImpl::GetEdgesHere(ZavPersistentBody* body) const {
  ZavListPtrZavEdge edges;
  GetPersistentCellInfra()->GetListOfPersistentEdgesRepresentation(GetPersistentEdgesToModify(), body, edges);
  return edges;
}

ZavListPtrZavVertex ZavRiloShapeSingleEraseFaceImpl::GetVerticesHere(ZavPersistentBody* body) const {
  ZavListPtrZavCell cells;
  GetPersistentCellInfra()->GetListOfPersistentCellsRepresentation(
      ZavListPtrZavPersistentCell(GetPersistentVerticesToModify()), body, cells);
  ZavListPtrZavVertex vertices;
  for (ZavCell* cell : cells) vertices.Append(cell->GetAsVertex());
  return vertices;
}

// Edges between the halves of a round skin, and vertices between those of a circle: without them it would close on
// itself. So they part nothing, and stay.
static bool PartsHalves(const ZavEdge* edge, const ZavBody* body) {
  ZavListPtrZavFace sides;
  body->GetBnddFaces(edge, sides);
  ZavMathPlane plane;
  return sides.Size() == 2 && !sides[1]->GetSurface()->GetPlane(plane) &&
         ZavfynFaceUtil::IsConfused2Surfaces(sides[1]->GetSurface(), sides[2]->GetSurface());
}

static bool PartsHalves(ZavVertex* vertex, const ZavBody* body) {
  ZavListPtrZavEdge around, arcs;
  ZavRiloShapeUtilities::GetAdjacentEdges({vertex}, body, around);
  for (ZavEdge* edge : around)
    if (!PartsHalves(edge, body)) arcs.Append(edge);
  return arcs.Size() == 2 && arcs[1]->GetCurve()->IsSameAs(arcs[2]->GetCurve());
}

ZavListPtrZavVertex ZavRiloShapeSingleEraseFaceImpl::GetCornersHere(ZavPersistentBody* body) const {
  ZavListPtrZavVertex corners;
  for (ZavVertex* vertex : GetVerticesHere(body))
    if (!PartsHalves(vertex, body->GetBody())) corners.Append(vertex);
  return corners;
}

// False when the erase fails. What cannot merge goes with the faces around it.
bool ZavRiloShapeSingleEraseFaceImpl::EraseEdgesAndVertices(ZavPersistentBody*& body) {
  if (GetPersistentEdgesToModify().IsEmpty() && GetPersistentVerticesToModify().IsEmpty()) return true;
  const ZavPersistentBody* before = body;
  for (ZavPersistentEdge* edge : GetPersistentEdgesToModify()) {
    ZavListPtrZavEdge here;
    GetPersistentCellInfra()->GetListOfPersistentEdgesRepresentation({edge}, body, here);
    if (ZavPersistentBody* flat = FlattenOnNeighbour(body, here)) body = flat;
  }
  if (ZavPersistentBody* merged = MergeAcross(body, GetEdgesHere(body), GetVerticesHere(body))) body = merged;

  ZavListPtrZavEdge border;
  ZavListPtrZavCell inner;
  for (ZavEdge* edge : GetEdgesHere(body))
    if (ZavRiloShapeUtilities::IsBorderEdge(edge, body->GetBody()))
      border.Append(edge);
    else if (_Dimension == 3 || !PartsHalves(edge, body->GetBody()))
      inner.Append(edge);
  inner.Append(GetCornersHere(body));
  Faces around;
  ZavRiloShapeUtilities::GetAdjacentFaces(inner, body->GetBody(), around);
  ZavListPtrZavPersistentFace identities;
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(around, body, identities);
  _FacesToErase.AppendIfAbsent(identities);
  if (border.IsEmpty()) return true;

  ZavListPtrZavEdge left;
  ZavPersistentBody* shorter = ZavfynModifyFaceUtil::CallRemoveEdgePlus(body, border, &GetSingleModifyContext(), left,
                                                                        options.allowPartialErase);
  if (!shorter) return options.allowPartialErase && (body != before || !_FacesToErase.IsEmpty());
  if (!left.IsEmpty())
    GetLiveInfra().SetLastWarning("TopOpInWarningLiveErasePartialResult_WNG_8810", ZavListPtrZavCell(left));
  body = shorter;
  return true;
}

// Makes one face of the two beside an edge, and one edge of the two beside a vertex, where they continue each other.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::MergeAcross(ZavPersistentBody* body, const ZavListPtrZavEdge& edges,
                                                                const ZavListPtrZavVertex& vertices) {
  ZavListPtrZavCell cells = edges;
  for (ZavEdge* edge :
       edges) {  // faces become one along all that they share, as a printed square and what is around it
    Faces sides;
    body->GetBody()->GetBnddFaces(edge, sides);
    ZavListPtrZavEdge common;
    if (sides.Size() == 2 && ZavfynFaceUtil::IsConfused2Surfaces(sides[1]->GetSurface(), sides[2]->GetSurface()))
      ZavRiloShapeUtilities::GetCommonEdges({sides[1]}, {sides[2]}, common);
    cells.AppendIfAbsent(ZavListPtrZavCell(common));
  }
  cells.Append(vertices);
  if (cells.IsEmpty()) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto simplify = ZavCreateTopSimplify(GetFactory(), &data, body->GetBody());
  simplify->SetCellsToMergeAcross(cells);
  return GetPersistentCellInfra()->RunTopOperator(simplify.get(), {body}, &GetSingleModifyContext());
}

// A free-form face beside a plane takes on that plane, so that both can merge.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::FlattenOnNeighbour(ZavPersistentBody* body,
                                                                       const ZavListPtrZavEdge& edges) {
  Faces faces;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(edges), body->GetBody(), faces);
  if (faces.Size() != 2) return nullptr;
  ZavMathPlane plane;
  if (!faces[1]->GetSurface()->GetPlane(plane)) faces.Reverse();
  if (!faces[1]->GetSurface()->GetPlane(plane) || faces[2]->GetSurface()->GetCanonicalType() != 0) return nullptr;
  const int bent = ZavRiloShapeUtilities::RetrieveUnderlyingSurface(faces[2])->GetType();
  if (bent != ZavTypeId_NurbsSurface && bent != ZavTypeId_WrappingSurface) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto flatten = ZavCreateFlexibleBRepOperator(GetFactory(), &data, body->GetBody());
  flatten->Append(faces[2], GetFactory()->CreatePlane(plane));
  return GetPersistentCellInfra()->RunTopOperator(flatten.get(), {body}, &GetSingleModifyContext());
}
