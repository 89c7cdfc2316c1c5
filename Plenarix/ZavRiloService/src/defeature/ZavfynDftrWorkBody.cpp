#include "ZavfynDftrWorkBody.h"

#include <algorithm>

#include "EditEffort.h"
#include "Expectation.h"
#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavManifold.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopHealOperator.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopSimplify.h"
#include "ZavfynDftrRecognizedFeature.h"

ZavWallAnalyzer& ZavfynDftrWorkBody::GetWalls() {
  if (!_Walls) {
    GetDefeatureContext().CheckInterruption(22303001);
    _Walls = std::make_unique<ZavWallAnalyzer>(*GetBody());
  }
  return *_Walls;
}

double ZavfynDftrWorkBody::GetThicknessBound() {
  // By which a wall may be thicker than the part is in most places.
  const double unevenness = GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::ThicknessAnalysis] ? 1.2 : 1.5;
  return unevenness * GetWalls().GetGlobalThickness();
}

bool ZavfynDftrWorkBody::IsRimOfWall(const ZavDeclarativeManifold& feature) {
  if (!GetWalls().IsThinWalled()) return false;
  ZavListPtrZavFace faces, around;
  feature.GetFaces(faces);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), GetBody(), around);
  return std::any_of(around.begin(), around.end(), [&](const ZavFace* side) {
    const std::vector<ZavWallAnalyzer::Opposite>& walls = GetWalls().GetOppositeFaces(side);
    return std::any_of(walls.begin(), walls.end(), [&](const ZavWallAnalyzer::Opposite& wall) {
      return wall.thickness <= GetThicknessBound() && around.Contains(wall.face);
    });
  });
}

static ZavListPtrZavFace GetFacesAround(const ZavListPtrZavFace& faces, const ZavBody* body) {
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, around);
  return around;
}

// `create` makes the edit of this body. Others' edits are undone when they cost a face.
template <class Create>
ZavfynDftrWorkBody* ZavfynDftrWorkBody::Run(const ZavListPtrZavFace& mayGo, const Create& create) {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  ZavPersistentCellInfra& infra = *context.GetPersistentCellInfra();
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const auto op = create(context.GetFactory(), &data, GetBody());
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetDRepBehavior(context.GetBehaviourManager().GetEditingBehaviour());
  const double from = context.GetProgress(), to = ZavfynDftrFaceToRemove::GetProgressAfter(context, mayGo.Size());
  if constexpr (requires { op->GetPersistentOperatorImpl(); })
    if (ZavfynPersistentContext* own = op->GetPersistentOperatorImpl()->GetPersistentContext()) {
      own->SetInterruptCallback(context.GetInterruptCallback());
      own->SetProgressCallback(context.CreateAChildProgressBar(from, to));
    }
  ZavPersistentBody* edited = nullptr;
  try {
    edited = infra.RunTopOperatorRethrowingError(op.get(), {_Body}, &context);
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    ZavfynDftrFaceToRemove::SetReason(context, _Body, mayGo, ZavMessageText(error));
  }
  context.SetProgress(to);
  return Accept(mayGo, edited);
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::Accept(const ZavListPtrZavFace& mayGo, ZavPersistentBody* edited) {
  if (!edited || edited == _Body) return nullptr;
  ZavfynDefeatureContext& context = GetDefeatureContext();
  const bool isLive = ZavLiveBody::GetLiveBody(edited->GetBody());
  if (!IsRight(mayGo, ChangeReport(*_Body, *edited)) ||
      (!isLive && context.RunCreateManifolds(edited, nullptr, {_Body}) != S_OK)) {
    context.GetPersistentCellInfra()->RemoveBody(edited);
    return nullptr;
  }
  auto* next = new ZavfynDftrWorkBody(context, edited);  // the chain owns it
  next->_TakingOthers = _TakingOthers;
  return next;
}

// Those that hang together beside what should have stayed.
void ZavfynDftrWorkBody::NoteTakingOthers(const ZavListPtrZavFace& faces, const ChangeReport& change) {
  const ZavListPtrZavFace lost = change.GetGone().Difference(faces);
  if (lost.IsEmpty()) return;
  const ZavListPtrZavFace around = GetFacesAround(lost, GetBody());
  std::vector<ZavListPtrZavFace> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(faces, groups);
  _Harmless = faces.Intersection(change.GetGone());
  for (const ZavListPtrZavFace& group : groups)
    if (!group.Intersection(around).IsEmpty()) _TakingOthers.AppendIfAbsent(group), _Harmless.Remove(group);
}

// Ledges that would go while ribbons stay that they lie between, and these.
ZavListPtrZavFace ZavfynDftrWorkBody::GetLedgesAlone(const ZavListPtrZavFace& faces, const ChangeReport& change) const {
  const auto isAny = [](const ZavfynDftrFaceToRemove&) { return true; };
  const ZavListPtrZavFace asked = ZavfynDftrFaceToRemove::GetFaces(GetDefeatureContext(), _Body, isAny);
  ZavListPtrZavFace alone;
  for (ZavFace* ledge : faces.Difference(asked).Intersection(change.GetGone())) {
    const ZavListPtrZavFace staying =
        GetFacesAround({ledge}, GetBody()).Intersection(faces).Difference(change.GetGone());
    if (!staying.IsEmpty()) alone.AppendIfAbsent(ledge), alone.AppendIfAbsent(staying);
  }
  return alone;
}

// Holes and slots of which only a part would go: the rest would be another feature, as a hole that gets wider. Their
// rounds and chamfers may go before them, where these are asked for, too.
ZavListPtrZavFace ZavfynDftrWorkBody::GetFacesOfHalves(const ChangeReport& change) const {
  const std::vector<ZavfynDftrRecognizedFeature*> features =
      GetDefeatureContext().GetAll<ZavfynDftrRecognizedFeature>();
  const auto isRibbon = [](const ZavfynDftrRecognizedFeature* feature) {
    return feature->GetKind() == ZavfynDftrFeatureKind::Fillet || feature->GetKind() == ZavfynDftrFeatureKind::Chamfer;
  };
  ZavListPtrZavFace ribbons, halves;
  for (const ZavfynDftrRecognizedFeature* feature : features)
    if (isRibbon(feature)) ribbons.Append(feature->GetFaces(_Body, false));
  const ZavListPtrZavFace gone = change.GetGone().Difference(ribbons);
  for (const ZavfynDftrRecognizedFeature* feature : features) {
    if (feature->GetKind() != ZavfynDftrFeatureKind::Hole && feature->GetKind() != ZavfynDftrFeatureKind::Slot)
      continue;
    const ZavListPtrZavFace own = feature->GetFaces(_Body, false);
    if (!own.Intersection(gone).IsEmpty() && !own.Difference(change.GetGone()).IsEmpty()) halves.AppendIfAbsent(own);
  }
  return halves;
}

static bool FillsCorner(ZavDeclarativeManifold* feature) {
  const ZavBoneChamfer* chamfer = feature ? feature->GetAsBoneChamfer() : nullptr;
  const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
  return (chamfer && chamfer->GetDefinition().convexity < 0) || (fillet && fillet->GetDefinition().convexity < 0);
}

// Whether what came up where these went is far more than they can have taken off: the sides beside them met far away
// only, as those of a wall that ends in several rounds.
bool ZavfynDftrWorkBody::HasRunAway(const ChangeReport& change) const {
  constexpr double MostDepth = 2;  // that a round or chamfer takes off even the sharpest edge: times its width
  double most = 0;
  for (const ZavFace* face : change.GetGone()) {
    const double size = face->GetBoundingBox().GetDiagonal(), area = face->GetArea();
    ZavDeclarativeManifold* feature = GetLiveBody()->GetDeclarativeManifold(face);
    if (FillsCorner(feature)) continue;  // without it there is less
    const bool isRibbon = ZavRiloBoneUtilities::IsRibbon(feature);
    most += area * (isRibbon ? MostDepth * area / size : size);
  }
  return change.GetAfter().GetVolume() - GetBody()->GetVolume() > most;
}

bool ZavfynDftrWorkBody::IsRight(const ZavListPtrZavFace& mayGo, const ChangeReport& change) {
  const bool removesSome = mayGo.IsEmpty() || !change.GetGone().Intersection(mayGo).IsEmpty();
  constexpr int Many = 300;  // faces that take too long to be compared with each other at each step
  const Expectation expected{.removes = true, .mayComeAnywhere = GetBody()->GetNbCells(2) <= Many};
  if (!removesSome || !expected.FindFault(change).IsNone()) return false;
  ZavListPtrZavFace halves = GetFacesOfHalves(change);
  halves.AppendIfAbsent(GetLedgesAlone(mayGo, change));
  if (!halves.IsEmpty()) {
    _TakingOthers.AppendIfAbsent(halves);
    _Harmless = mayGo.Intersection(change.GetGone()).Difference(halves);
    return false;
  }
  const bool onlyRemoves = !mayGo.IsEmpty() && !HasCommonWalls();  // volumes with such were judged one by one
  if (!HasLostOthers(mayGo, change)) return !onlyRemoves || !HasRunAway(change);
  NoteTakingOthers(mayGo, change);
  return false;
}

// What a round or chamfer runs along; nothing for other faces.
static ZavListPtrZavFace GetSupports(const ZavLiveBody& live, const ZavFace* face) {
  const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
  ZavListPtrZavCellManifold first, second;
  if (feature) ZavRiloBoneUtilities::GetSupports(feature, first, second);
  first.Append(second);
  ZavListPtrZavFace supports;
  for (const ZavCellManifold* support : first) support->GetFaces(supports);
  return supports;
}

static double GetArea(const ZavListPtrZavFace& faces) {
  double area = 0;
  for (const ZavFace* face : faces) area += face->GetArea();
  return area;
}

// Those of the faces that round or chamfer an edge of these. Of two that run along each other, it is the one that
// was there first that has the edge. A slope that merely ends at a tiny bevel has an edge of its own.
ZavListPtrZavFace ZavfynDftrWorkBody::GetRibbonsOn(const ZavListPtrZavFace& erased,
                                                   const ZavListPtrZavFace& faces) const {
  constexpr double Larger = 10;  // times what it runs along
  ZavListPtrZavFace ribbons;
  for (ZavFace* face : faces) {
    const ZavListPtrZavFace supports = GetSupports(*GetLiveBody(), face).Intersection(erased);
    if (supports.IsEmpty()) continue;  // a plate with very many neighbours, for one
    const ZavListPtrZavFace beside = GetFacesAround({face}, GetBody()).Intersection(supports);
    if (face->GetArea() > Larger * GetArea(beside)) continue;
    if (std::any_of(beside.begin(), beside.end(),
                    [&](const ZavFace* each) { return !GetSupports(*GetLiveBody(), each).Contains(face); }))
      ribbons.Append(face);
  }
  return ribbons;
}

ZavListPtrZavFace ZavfynDftrWorkBody::GetFacesUnderRibbons(const ZavListPtrZavFace& faces) const {
  std::vector<ZavListPtrZavFace> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(faces, groups);
  ZavListPtrZavFace under;
  for (const ZavListPtrZavFace& group : groups) {
    const ZavListPtrZavFace around = GetFacesAround(group, GetBody());
    const bool isCorner = std::any_of(around.begin(), around.end(), [&](const ZavFace* face) {
      ZavDeclarativeManifold* feature = GetLiveBody()->GetDeclarativeManifold(face);
      return feature && feature->GetAsJointFillet();
    });
    if (isCorner || !GetRibbonsOn(group, around).IsEmpty()) under.Append(group);
  }
  return under;
}

// Of faces or of features.
template <class Cells>
static std::unique_ptr<ZavRiloShapeEraseFaceOpe> CreateEraser(ZavGeoFactory* factory, const ZavTopData* data,
                                                              ZavBody* body, const Cells& cells, bool straight) {
  auto op = ZavCreateRiloShapeEraseFaceOpe(factory, data, body, cells);
  op->SetAllowDimensionChange(false);
  op->SetClosureMode(2);
  op->SetAllowPartialErase(true);
  op->SetStraightRemoval(straight);
  return op;
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::Erase(const ZavListPtrZavFace& faces, bool straight) {
  if (faces.IsEmpty()) return nullptr;
  const EditEffort effort(EditEffort::Left(EditEffort::Enough) / 2);  // there may be many that cannot go
  return Run(faces, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    return CreateEraser(factory, data, body, faces, straight);
  });
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::RemoveDrafts(const ZavListPtrZavManifold& drafts, bool straight) {
  if (drafts.IsEmpty()) return nullptr;
  constexpr double Enough = 1.5;  // seconds; those that do not go together are tried one by one
  const EditEffort effort(Enough);
  return Run({}, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    return CreateEraser(factory, data, body, drafts, straight);
  });
}

// Volumes that meet in a wall make one domain.
bool ZavfynDftrWorkBody::HasCommonWalls() const {
  return GetBody()->GetNbCells(3) > std::max(1, GetBody()->GetNbDomains());
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::CloseOver(const ZavListPtrZavFace& faces, bool quick) {
  if (faces.IsEmpty() || HasCommonWalls()) return nullptr;  // they are left to Erase, which takes each volume by itself
  const EditEffort effort(EditEffort::Left(EditEffort::Enough) / 2);  // some gaps need another way, which costs more
  return Run(faces, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(factory, data, body, faces);
    op->AllowPartialRemoval();
    op->SetQuick(quick);
    return op;
  });
}

ZavListPtrZavFace ZavfynDftrWorkBody::GetRibbonsOn(const ZavListPtrZavFace& faces) const {
  return GetRibbonsOn(faces, GetFacesAround(faces, GetBody()));
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::CloseWithRibbons(const ZavListPtrZavFace& faces, bool quick) {
  const ZavListPtrZavFace kept = GetDefeatureContext().GetStoppingFacesIn(_Body),
                          ribbons = GetRibbonsOn(faces).Difference(kept);
  ZavListPtrZavFace all = faces;
  all.Append(ribbons);
  ZavfynDftrWorkBody* closed = CloseOver(all, quick);
  return closed && HaveCorners(ribbons, ChangeReport(*_Body, *closed->GetPersistentBody())) ? closed : nullptr;
}

// Whether a strip meets the next one in a corner, and the wall only beside that: bevels are not equally wide where the
// walls lean differently.
template <class IsStrip>
static bool MeetsNextBeside(const ZavFace& strip, const ZavFace* wall, const ZavBody& body, const IsStrip& isStrip) {
  ZavListPtrZavCell edges;
  strip.GetCells(1, edges);
  const auto isCorner = [&](ZavCell* border, ZavCell* other) {
    ZavListPtrZavCell ends, others;
    border->GetCells(0, ends), other->GetCells(0, others);
    return !ends.Intersection(others).IsEmpty() && isStrip(body.GetAdjacentFace(&strip, other->GetAsEdge()));
  };
  return std::all_of(edges.begin(), edges.end(), [&](ZavCell* border) {
    return body.GetAdjacentFace(&strip, border->GetAsEdge()) != wall ||
           std::any_of(edges.begin(), edges.end(), [&](ZavCell* other) { return isCorner(border, other); });
  });
}

static bool IsRibbonOf(const ZavBody& body, const ZavCell* face) {
  return ZavRiloBoneUtilities::IsRibbon(body.GetLiveBody()->GetDeclarativeManifold(face));
}

// What a ribbon may end at once the pieces in which it went on are gone: what it touched before, and where those ended.
static ZavListPtrZavFace GetPlacesToEnd(ZavFace* ribbon, const ZavListPtrZavFace& pieces, const ZavListPtrZavFace& gone,
                                        const ZavBody& body) {
  ZavListPtrZavFace places = GetFacesAround({ribbon}, &body);
  const auto goesOn = [&](const ZavFace* next) {
    return next != ribbon && !gone.Contains(next) && IsRibbonOf(body, next);
  };
  for (ZavFace* piece : places.Intersection(gone).Intersection(pieces)) {
    const ZavListPtrZavFace around = GetFacesAround({piece}, &body);
    if (std::none_of(around.begin(), around.end(), goesOn)) places.AppendIfAbsent(around);
  }
  return places;
}

// Whether what went on from these ribbons ends at the next one now, not in the wall beside that.
bool ZavfynDftrWorkBody::HaveCorners(const ZavListPtrZavFace& ribbons, const ChangeReport& change) const {
  const ZavBody& body = *GetBody();
  const auto wasRibbon = [&](ZavFace* face) {
    const ZavListPtrZavFace origins = change.OriginsOf({face});
    return std::any_of(origins.begin(), origins.end(), [&](const ZavFace* each) { return IsRibbonOf(body, each); });
  };
  ZavListPtrZavFace smooth;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(ribbons, &body, smooth);
  for (ZavFace* ribbon : GetFacesAround(ribbons, &body)) {
    // A round along which a bevel ran has its sharp edge again.
    if (!IsRibbonOf(body, ribbon) ||
        (!GetLiveBody()->GetDeclarativeManifold(ribbon)->GetAsBoneChamfer() && !smooth.Contains(ribbon)))
      continue;
    const ZavListPtrZavFace places = GetPlacesToEnd(ribbon, ribbons, change.GetGone(), body);
    for (ZavFace* image : change.ImagesOf(ribbon))
      for (ZavFace* face : GetFacesAround({image}, &change.GetAfter()))
        if (!wasRibbon(face) && change.OriginsOf({face}).Intersection(places).IsEmpty() &&
            !MeetsNextBeside(*image, face, change.GetAfter(), wasRibbon))
          return false;
  }
  return true;
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::Straighten(const ZavListPtrZavFace& drafted, const ZavListPtrZavFace& neutral,
                                                   const ZavMathDirection& pulling) {
  if (drafted.IsEmpty() || neutral.IsEmpty()) return nullptr;
  return Run({}, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    auto op = ZavCreateRiloShapeDraftFaceOpe(factory, data, body, drafted, 0);
    op->SetNeutral(neutral);
    op->SetPullDir(pulling);
    return op;
  });
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::Round(const std::vector<std::pair<ZavListPtrZavEdge, double>>& edges) {
  if (edges.empty()) return nullptr;
  return Run({}, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    auto op = ZavPJexCreateDynAdvancedFillet(factory, data, body);
    for (const auto& [ribbon, radius] : edges) {
      ZavDynFilletRadius size(radius);
      op->Append(ZavDynEdgeFilletRibbon(ribbon, {&size}, ZavDynEdgeFilletRibbon::Limited));
    }
    return op;
  });
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::MergeAcross(const ZavListPtrZavCell& cells) {
  if (cells.IsEmpty()) return nullptr;
  return Run({}, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    auto op = ZavCreateTopSimplify(factory, data, body);
    op->SetCellsToMergeAcross(cells);
    return op;
  });
}

// What is asked for are the features.
static double GetEffortToPrepare() {
  return EditEffort::Left(EditEffort::Enough) / 15;
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::Heal(const ZavListPtrZavEdge& edges, const ZavListPtrZavVertex& vertices) {
  const EditEffort effort(GetEffortToPrepare());
  return Run({}, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    auto op = ZavCreateTopHealOperator(factory, data, body);
    op->AddEdges(edges), op->AddVertices(vertices);
    return op;
  });
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::ReplaceSurfaces(const std::vector<std::pair<ZavFace*, ZavSurface*>>& changes) {
  if (changes.empty()) return nullptr;
  const EditEffort effort(GetEffortToPrepare());
  return Run({}, [&](ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
    auto op = ZavCreateFaceReplaceSurfaceOperator(factory, data, body);
    for (const auto& [face, surface] : changes) op->Append(face, surface);
    return op;
  });
}

// Whether a hollow comes through a side of the part now, because what filled its corner is gone, as the inner round of
// a sheet that is bent sharply.
bool ZavfynDftrWorkBody::BreaksThrough(const ZavListPtrZavFace& erased, const ChangeReport& change) const {
  ZavListPtrZavFace filling;
  for (ZavFace* face : erased)
    if (FillsCorner(GetLiveBody()->GetDeclarativeManifold(face))) filling.Append(face);
  if (filling.IsEmpty()) return false;
  const ZavListPtrZavFace walls = GetFacesAround(filling, GetBody()).Intersection(change.GetChanged()),
                          beside = GetFacesAround(erased, GetBody());
  return std::any_of(walls.begin(), walls.end(), [&](ZavFace* wall) {
    const ZavListPtrZavFace before = GetFacesAround({wall}, GetBody()), &now = change.ImagesOf(wall);
    const auto isNewNeighbour = [&](ZavFace* next) {
      const ZavListPtrZavFace origins = change.OriginsOf({next}).Difference(erased).Intersection(change.GetChanged());
      return !origins.IsEmpty() && origins.Intersection(before).IsEmpty() && origins.Intersection(beside).IsEmpty();
    };
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdgesFromFaces(now, edges);
    return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
      ZavListPtrZavFace around;
      change.GetAfter().GetBnddFaces(edge, around);
      const ZavListPtrZavFace others = around.Difference(now);
      return std::any_of(others.begin(), others.end(), isNewNeighbour) &&
             TopologicalBasic::GetGlobalSharpness(edge, &change.GetAfter()).GetConvexity() == 1;
    });
  });
}

// What files leave behind where surfaces just miss each other.
static bool IsDust(const ZavFace& face) {
  return face.GetBoundingBox().GetDiagonal() < ZavResolution;
}

// Whether a small face only ends the erased ones beside it: a flat one where a wall reaches into a countersink, or
// stands back beside a round corner, or the piece of a bevel that bends between them.
static bool IsNick(const ZavFace& face, const ZavListPtrZavFace& erased, const ZavBody& body) {
  constexpr int MostEdges = 5;  // of a bend
  const bool isFlat = face.GetSurface()->IsPlane();
  const double least = isFlat ? 0.3 : 0.5;  // of its border
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  if (!isFlat && edges.Size() > MostEdges) return false;
  ZavListPtrZavFace beside;
  double length = 0, shared = 0;
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    length += edge->GetLength();
    ZavFace* next = body.GetAdjacentFace(&face, edge);
    if (erased.Contains(next)) shared += edge->GetLength(), beside.AppendIfAbsent(next);
  }
  return shared > least * length && face.GetArea() < GetArea(beside);
}

// Faces that lay between the erased ones go with them, unless the caller keeps them. But what ribbons run around, as
// the hollow behind a chamfered rim, stays when these are erased. Erasing by hand is judged less strictly: who picks
// faces sees what goes with them, and is warned.
bool ZavfynDftrWorkBody::HasLostOthers(const ZavListPtrZavFace& faces, const ChangeReport& change) const {
  ZavListPtrZavFace lost = change.GetGone().Difference(faces), erased = faces;
  if (!lost.IsEmpty() && !lost.Intersection(GetDefeatureContext().GetStoppingFacesIn(_Body)).IsEmpty()) return true;
  ZavListPtrZavFace ribbons = GetRibbonsOn(faces, lost);
  for (const ZavFace* face : faces)  // a round that runs on around a corner goes whole
    if (const ZavDeclarativeManifold* feature = GetLiveBody()->GetDeclarativeManifold(face);
        ZavRiloBoneUtilities::IsRibbon(feature))
      feature->GetFaces(ribbons);
  lost.Remove(ribbons), erased.AppendIfAbsent(ribbons);
  ZavListPtrZavFace nicks;
  for (ZavFace* face : lost)
    if (IsDust(*face) || IsNick(*face, erased, *GetBody())) nicks.Append(face);
  lost.Remove(nicks);
  const ZavListPtrZavFace around = GetFacesAround(lost, GetBody());
  if (!around.Difference(erased).IsEmpty()) return true;
  const bool areRibbons = ZavRiloBoneUtilities::GetRibbons(GetLiveBody(), around).Size() == around.Size();
  return (areRibbons && GetArea(lost) > GetArea(around)) || BreaksThrough(faces, change);
}
