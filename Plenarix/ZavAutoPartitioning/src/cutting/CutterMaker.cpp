/*
 * Makes the surface bodies that cut a volume apart. Skins are built from its faces and edges, or
 * as planes and cylinders, then trimmed to the inside of the volume and reduced to the wanted
 * parts. Bodies made here are registered by Keep and removed by the destructor, so callers only
 * borrow them and must not use them once the maker is gone. Costly operators go through Run, which
 * charges the shared effort and turns refusals into null. Several steps remember their results by
 * input.
 */
#include "CutterMaker.h"

#include <algorithm>

#include "ZavBodyAnalyzer.h"
#include "ZavCompatibleForHox.h"
#include "ZavDistanceBodyBody.h"
#include "ZavError.h"
#include "ZavFrFTopologicalSweep.h"
#include "ZavFuzzyExtrapolOpe.h"
#include "ZavGeoFactory.h"
#include "ZavMathBox.h"
#include "ZavMessageCatalogue.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThick.h"
#include "ZavTolerance.h"
#include "ZavTopBlend.h"
#include "ZavTopParallel.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"

using Utilities = ZavRiloShapeUtilities;

CutterMaker::CutterMaker(ZavBody& volume, ZavSoftwareConfiguration* configuration)
    : _Volume(volume), _Configuration(configuration), _Size(CuttingEffort::SizeOf(&volume)) {}

CutterMaker::~CutterMaker() {
  // The trimming operators were built on bodies in _Made, so they go before those bodies are
  // removed.
  _Trimmed.clear();
  for (ZavBody* body : _Made) _Volume.GetFactory()->Remove(body);
}

ZavBody* CutterMaker::Keep(ZavBody* made) {
  // The same body can come by more than once, but must be removed only once.
  if (made) _Made.AppendIfAbsent(made);
  return made;
}

// Makes what is not known yet.
template <class Known, class Make>
static auto& Once(Known& known, const typename Known::key_type& of, Make make) {
  // A null result is stored as well, so a failed attempt is not repeated. If make throws, nothing
  // is stored.
  const auto found = known.find(of);
  return found == known.end() ? known.emplace(of, make()).first->second : found->second;
}

template <class... Lists>
static std::vector<const ZavGeometry*> KeyOf(const Lists&... lists) {
  std::vector<const ZavGeometry*> key;
  (key.insert(key.end(), lists.begin(), lists.end()), ...);
  // Sorting makes the key independent of order: {a, b} and {b, a} find the same entry. Cells are
  // told apart by address, not by shape.
  std::sort(key.begin(), key.end());
  return key;
}

// A refusal is no cutter; the caller tries something else. Free-form walls have hundreds of ways to be cut that each
// take seconds and lead nowhere.
template <class Operator>
ZavBody* CutterMaker::Run(const std::unique_ptr<Operator>& op, double work) {
  if (CuttingEffort::IsSpent()) return _Reason = "the effort for this volume is spent", nullptr;
  // Charged before the run, so a refusal costs as much as a success.
  CuttingEffort::Spend(work);
  try {
    return op && op->Run() == 0 ? Keep(op->GetResult()) : nullptr;
  } catch (const ZavError& error) {
    // An interruption is no refusal: it has to reach whoever asked for the stop, not make the
    // caller try the next way.
    if (error.IsInterruption()) throw;
    return _Reason = ZavMessageText(error), nullptr;
  }
}

double CutterMaker::GetReach() const {
  // No two points of the volume are further apart than this, so a straight sweep of this length
  // from its skin cannot end inside.
  return _Volume.GetBoundingBox().GetDiagonal();
}

// --- Skins that reach out of the volume -------------------------------------------------------------------------

ZavBody* CutterMaker::Extract(const Faces& faces) {
  return Keep(ZavfynBodyUtil::CreateBodyByExtract(faces, &_Volume));
}
ZavBody* CutterMaker::MakePlane(const ZavMathPlane& plane) {
  // Compared by geometry and not by face, so coplanar walls from different places share one body.
  const auto isSame = [&](const auto& known) {
    return plane.GetNormal().IsParallel(known.first.GetNormal()) &&
           ZavGetDefaultTolerance().IsZero(plane.DistanceTo(known.first.GetOrigin()));
  };
  const auto known = std::find_if(_Planes.begin(), _Planes.end(), isSame);
  if (known != _Planes.end()) return known->second;
  ZavBody* made = ZavfynModifyFaceUtil::CreateBodyFromMathPlane(plane, _Volume.GetFactory(), &_Volume);
  _Planes.emplace_back(plane, made);
  return Keep(made);
}
ZavBody* CutterMaker::MakeCylinder(const ZavMathAxis& axis, double radius) {
  // A radius of 0 or less has no cylinder and gives null.
  return radius > 0 ? Keep(ZavfynModifyFaceUtil::CreateBodyCylinder(axis, radius, &_Volume)) : nullptr;
}

// Lengthens each connected group by itself and unites the results. Groups that refuse are dropped,
// so the skin may stand for only some of the faces; it is null when none is left.
ZavBody* CutterMaker::GoOn(const Faces& faces, const Edges& beyond) {
  std::vector<Faces> groups;
  Utilities::GetGroupsOfConnexFaces(faces, groups);
  ZavListPtrZavBody parts;
  for (const Faces& group : groups) parts.Append(GoOnTogether(group, beyond));
  parts.RemoveNulls();
  return Unite(parts);
}

ZavBody* CutterMaker::GoOnTogether(const Faces& faces, const Edges& beyond) {
  ZavMathPlane plane;
  // Faces on one common plane need no extrapolation: the plane already reaches far enough, and
  // beyond plays no part. There must be at least one face.
  const ZavSurface* surface = faces[1]->GetSurface();
  if (surface->GetPlane(plane) && std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
        return surface->IsSameAs(face->GetSurface());
      }))
    return MakePlane(plane);
  Edges borders;
  Utilities::GetBorders(faces, borders);
  // An empty beyond lets all borders grow, otherwise only those named in it. The key below uses
  // the narrowed list, so requests that come down to the same borders share a result.
  if (!beyond.IsEmpty()) borders = borders.Intersection(beyond);
  return Once(_Longer, KeyOf(faces, borders), [&]() -> ZavBody* {
    constexpr int MostFaces = 16, MostPatches = 12;  // threads and the like take minutes, and lead nowhere
    ZavBody* skin = Extract(faces);
    const CuttingEffort::Size size = CuttingEffort::SizeOf(skin);
    if (size.faces > MostFaces || size.patches > MostPatches)
      return _Reason = "the walls are too rough to go on", nullptr;
    if (borders.IsEmpty()) return skin;
    ZavBody* box =
        Keep(ZavfynModifyFaceUtil::ComputeBodyFromBoundingBox(_Volume.GetBoundingBox(), _Volume.GetFactory()));
    const ZavTopData data(_Configuration);
    const auto extension = ZavCreateFuzzyExtrapolOpe(_Volume.GetFactory(), &data, skin);
    extension->Append(borders, box);
    extension->SetRemoveHoles(true);
    // Patches drive the estimate: 1 patch costs 16 and the most allowed, 12, cost 181.
    ZavBody* longer = Run(extension, 1 + 15 * size.patches);
    // When the extrapolation refuses, the skin is returned at its old length, or null if the
    // switch is on.
    return longer || GetWeekVersioning("AP_IR1230016_3", 0, false) ? longer : skin;
  });
}

ZavBody* CutterMaker::StandOn(const Faces& faces, const Edges& edges) {
  // The reach depends on the volume alone and so need not be in the key.
  return Once(_Standing, KeyOf(faces, edges), [&] {
    const ZavTopData data(_Configuration);
    return Run(ZavCreateFrFTopologicalSegmentSweep(_Volume.GetFactory(), &data, edges, faces, GetReach()));
  });
}

ZavBody* CutterMaker::Offset(const Faces& faces, double distance) {
  const ZavTopData data(_Configuration);
  const auto offset = std::make_unique<ZavThick>(_Volume.GetFactory(), &data, Extract(faces));
  offset->SetDefaultOffsetValue(distance);
  return Run(offset);
}

ZavBody* CutterMaker::Mirror(ZavBody* skin, const ZavMathPlane& plane) {
  return Keep(ZavfynBodyUtil::TransformBody(skin, ZavMathTransformation(plane), _Volume.GetFactory()));
}

ZavBody* CutterMaker::Connect(const Edges& from, const Edges& to) {
  const ZavTopData data(_Configuration);
  return Run(ZavPJexCreateTopBlend(_Volume.GetFactory(), &data, from, to));
}

ZavBody* CutterMaker::MakeParallel(const Faces& faces, const Edges& wire, double distance) {
  const ZavTopData data(_Configuration);
  ZavBody* edges = Keep(ZavfynBodyUtil::CreateBodyByExtract(wire, &_Volume));
  // Which sign leads onto the faces depends on the orientation, so both are tried. The first
  // result whose edges all have their middle on one of the faces is taken; a parallel that leaves
  // them is passed over.
  for (const double side : {distance, -distance}) {
    ZavBody* parallel = Run(ZavCreateTopParallel(_Volume.GetFactory(), &data, edges, faces, side));
    if (!parallel) continue;
    Edges beside;
    parallel->GetAllEdges(beside);
    const auto isOnFaces = [&](const ZavEdge* edge) {
      return std::any_of(faces.begin(), faces.end(),
                         [&](const ZavFace* face) { return face->Locate(edge->GetMiddlePoint()) == -1; });
    };
    if (std::all_of(beside.begin(), beside.end(), isOnFaces)) return parallel;
  }
  return nullptr;
}

// --- Finished cutters -------------------------------------------------------------------------------------------

ZavRelimitByVolume* CutterMaker::Trim(ZavBody* skin) {
  if (!skin) return nullptr;
  const auto& trimmed = Once(_Trimmed, skin, [&] {
    const ZavTopData data(_Configuration);
    auto trim = ZavCreateRelimitByVolume(_Volume.GetFactory(), &data, skin, &_Volume);
    if (trim) trim->SetMode(ZavRelimitMode::Inside);
    const CuttingEffort::Size own = CuttingEffort::SizeOf(skin);
    // An estimate from the size of the skin and of the volume: 2 faces with 2 patches against 100
    // faces with 100 patches give 2 + 16 + 13 + 70 = 101.
    const double work = own.faces + 8 * own.patches + 0.13 * _Size.faces + 0.7 * _Size.patches;
    // The operator itself is remembered and not just its result, because Finish asks it for the
    // border. A refused one is dropped and leaves null for this skin.
    return Run(trim, work) ? std::move(trim) : nullptr;
  });
  return trimmed.get();
}

// Splits the cutter into its connected parts and asks isKept about the borders of each.
template <class IsKept>
ZavBody* CutterMaker::KeepParts(ZavBody* cutter, IsKept isKept) {
  ZavListPtrZavDomain parts, kept;
  cutter->GetDomains(2, 2, parts);
  for (ZavDomain* part : parts) {
    Faces faces;
    Edges borders;
    ZavListPtrZavCell cells;
    part->GetCells(cells, 2);
    Utilities::GetFaces(cells, faces);
    Utilities::GetBorders(faces, borders);
    if (isKept(borders)) kept.Append(part);
  }
  if (kept.IsEmpty()) return nullptr;
  // With all parts kept the cutter itself is returned and nothing is copied; with none the answer
  // is null.
  if (kept.Size() == parts.Size()) return cutter;
  ZavListPtrZavCell cells;
  for (const ZavDomain* part : kept) part->GetCells(cells, 2);
  return Once(_Parts, KeyOf(cells),
              [&] { return Keep(ZavfynBodyUtil::CreateBodyWithDomains(kept, _Volume.GetFactory())); });
}

// Trims the skin and keeps the parts that lead from one set of faces to the other. An empty set
// asks for nothing, so a part touching only from is kept if to is empty.
ZavBody* CutterMaker::Finish(ZavBody* skin, const Faces& from, const Faces& to) {
  ZavRelimitByVolume* trimmed = Trim(skin);
  if (!trimmed) return nullptr;
  const ZavRelimitByVolume::Border& border = trimmed->GetBorder();
  const auto endsInside = [](const auto& each) { return each.second.IsEmpty(); };
  // A border that stops inside the volume would leave it in one piece there, so one such edge
  // refuses the whole skin.
  if (std::any_of(border.begin(), border.end(), endsInside)) return nullptr;
  const auto endsOn = [&](const Edges& edges, const Faces& faces) {
    return faces.IsEmpty() || std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
             return Utilities::HaveCommonElements(border.Locate(edge), faces);
           });
  };
  return KeepParts(trimmed->GetResult(), [&](const Edges& edges) { return endsOn(edges, from) && endsOn(edges, to); });
}

// Borders of what was cut off on the skin of a volume meet its edges in corners.
static bool HasEndOn(const ZavListPtrZavEdge& some, const ZavListPtrZavEdge& others) {
  const double near = ZavGetDefaultTolerance().GetResolution();
  return std::any_of(some.begin(), some.end(), [&](const ZavEdge* edge) {
    for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      double distance = 0;
      if (ZavFindNearestCell(end->GetPoint(), others, distance, near) && distance <= near) return true;
    }
    return false;
  });
}

ZavBody* CutterMaker::FinishAt(ZavBody* skin, const Edges& edges) {
  ZavRelimitByVolume* trimmed = Trim(skin);
  if (!trimmed) return nullptr;
  // Asked both ways because a long border can pass over a short edge without ending on it; then
  // the ends of the short edge lie on the border.
  const auto touches = [&](const Edges& borders) { return HasEndOn(borders, edges) || HasEndOn(edges, borders); };
  ZavBody* touching = KeepParts(trimmed->GetResult(), touches);
  // Unlike Finish, this falls back on the whole trimmed skin when no part touches the edges.
  return touching ? touching : trimmed->GetResult();
}

ZavBody* CutterMaker::Unite(const ZavListPtrZavBody& cutters) {
  const ZavTopData data(_Configuration);
  ZavBody* all = nullptr;
  for (ZavBody* cutter : cutters) {
    // Nulls are passed over, and joining a body with itself would add nothing.
    if (!cutter || cutter == all) continue;
    if (all)
      all = Once(_United, KeyOf(ZavListPtrZavBody{all, cutter}), [&] {
        // Bodies of 10 and 20 faces cost 21.
        const double work = 0.7 * (CuttingEffort::SizeOf(all).faces + CuttingEffort::SizeOf(cutter).faces);
        return Run(ZavCreateCompatibleForHox(_Volume.GetFactory(), &data, all, cutter), work);
      });
    else
      all = cutter;
    // One union that fails makes the whole answer null, as a partial cutter would look like a
    // complete one.
    if (!all) return nullptr;
  }
  return all;
}

// Extracts the other faces into a new body, so that the given cutter, which may be remembered
// elsewhere, stays whole.
ZavBody* CutterMaker::Without(ZavBody* cutter, const Faces& faces) {
  Faces rest;
  cutter->GetAllFaces(rest);
  rest.Remove(faces);
  return Keep(ZavfynBodyUtil::CreateBodyByExtract(rest, cutter));
}

ZavBody* CutterMaker::MakePlanned(const ZavNeighbourOf& neighbourOf, const ZavSweepRolesOf& rolesOf,
                                  const ZavSweepPlanScope& scope) {
  // The planner does not go through Run. It is told how much effort is left, and what it reports
  // as used is charged afterwards.
  const ZavSweepPlan plan = ZavPlanSweeps(_Volume, neighbourOf, rolesOf, CuttingEffort::GetLeft(), scope);
  CuttingEffort::Spend(plan.work);
  return Keep(plan.skin);
}

ZavBody* CutterMaker::MakeImprovement(const ZavBody& partition) {
  const ZavSweepPlan plan = ZavImproveSweeps(partition, CuttingEffort::GetLeft());
  CuttingEffort::Spend(plan.work);
  return Keep(plan.skin);
}

const std::vector<ZavMathPlane>& CutterMaker::GetMirrorPlanes() {
  // Analysed on the first request only; an empty list counts as known, so a volume without
  // symmetry is not analysed again.
  if (!_MirrorPlanes)
    _MirrorPlanes = ZavCreateBodyAnalyzer(_Volume.GetFactory(), _Configuration, {&_Volume})->GetSymmetryPlanes();
  return *_MirrorPlanes;
}

// Images that cut each other to pieces are left out: those of round parts would double their number with each plane.
ZavBody* CutterMaker::CompleteBySymmetry(ZavBody* cutter) {
  for (const ZavMathPlane& plane : GetMirrorPlanes()) {
    if (!cutter || ZavRiloMirrorUtilities::IsSymmetric(cutter, plane)) continue;
    // Each accepted union is the input for the next plane: 1 face and two planes can grow to 2 and
    // then 4 faces.
    ZavBody* both = Unite({cutter, Mirror(cutter, plane)});
    // A clean image about doubles the faces. A cutter of 2 faces may grow to 6; with 7 the plane
    // is skipped and the cutter stays as it was.
    if (both && CuttingEffort::SizeOf(both).faces > 3 * CuttingEffort::SizeOf(cutter).faces) continue;
    // If the union failed this is null, and the remaining planes are skipped.
    cutter = both;
  }
  return cutter;
}
