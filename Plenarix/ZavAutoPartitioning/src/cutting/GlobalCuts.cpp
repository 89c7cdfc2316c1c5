/*
 * Makes cutters for the volume as a whole, depending on how many groups of parallel cylinders it
 * has. With two groups or more, MakeSeparatingCutter looks for planes between holes that cross at
 * right angles, drops those that hit a cylinder, merges planes that part the cylinders alike, adds
 * planes in gaps and lets flat sides of the volume replace some of them. With exactly one group,
 * MakeSlicingCutter instead extends flat sides that run through its cylinders. Both collect the
 * cylinders from the faces of the body and leave the building of cutters to the maker; null means
 * that there is nothing to cut.
 */
#include "GlobalCuts.h"

#include <set>

#include "TopologicalBasic.h"
#include "ZavJexTopoUtilities.h"
#include "ZavTolerance.h"
#include "ZavfynAPCylinder.h"
#include "ZavfynAPPlane.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynUtilDebug.h"

using Utilities = ZavRiloShapeUtilities;
using Element = ZavfynSweepableElement;
using Faces = ZavListPtrZavFace;
using Planes = std::vector<ZavMathPlane>;
using Cylinders = std::vector<std::unique_ptr<ZavfynAPCylinder>>;

namespace {

// Planes that come within the resolution of a cylinder count as meeting it. The sorting into sides
// further down relies on planes that have passed this test.
bool IsMet(const Cylinders& cylinders, const ZavMathPlane& plane) {
  return std::any_of(cylinders.begin(), cylinders.end(), [&](const auto& cylinder) {
    return cylinder->IsMetByPlane(plane, ZavGetDefaultTolerance().GetResolution());
  });
}

// The plane of a side whose faces all lie on one. Flat free-form faces are still being tried out.
bool GetSidePlane(const ZavfynSweepableElementSide& side, ZavMathPlane& plane) {
  const Faces& faces = side.GetFaces();
  const bool takesFreeForms = GetWeekVersioning("AP_IR1230016_1", 0, false);
  // These lists count from 1, so this is the first face. The others must share its very surface
  // object; coplanar faces on surfaces of their own do not make a plane side.
  return !faces.IsEmpty() && (faces[1]->GetSurface()->IsPlane() || takesFreeForms) &&
         faces[1]->GetSurface()->GetPlane(plane) && std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
           return face->GetSurface() == faces[1]->GetSurface();
         });
}

// --- Planes between holes that run across each other ------------------------------------------------------------

// Their ends are different faces of one block: some meet at outer edges and none at inner ones.
bool AreEndsInConvexContact(const Element& a, const Element& b) {
  // The four pairs of ends are checked in turn. A shared face or a single inner edge settles the
  // matter at once, while smooth edges speak neither for nor against it.
  bool doMeet = false;
  for (const Faces& ofA : {a.GetStartFaces(), a.GetTargetFaces()})
    for (const Faces& ofB : {b.GetStartFaces(), b.GetTargetFaces()}) {
      if (Utilities::HaveCommonElements(ofA, ofB)) return false;
      ZavListPtrZavEdge edges;
      Utilities::GetCommonEdges(ofA, ofB, edges);
      for (const ZavEdge* edge : edges) {
        const ZavTopSharpness meeting = TopologicalBasic::GetGlobalSharpness(edge, a.GetBody());
        if (meeting.GetConvexity() == -1) return false;
        doMeet = doMeet || !meeting.IsSmooth();
      }
    }
  return doMeet;
}

// Half-way between two cylinders, along both axes.
void AddBisector(const ZavfynAPCylinder& a, const ZavfynAPCylinder& b, Planes& planes) {
  // Square to both axes. Parallel axes would give a zero vector, but the caller passes only
  // orthogonal cylinders.
  const ZavMathVector normal = b.GetAxisDirection().Cross(a.GetAxisDirection());
  const ZavMathPoint onA = a.GetClosestPointOnAxis(b), onB = b.GetClosestPointOnAxis(a);
  const ZavMathVector apart = onB - onA;
  // There must be room between the walls. This also keeps a zero distance from being normalized
  // when the axes intersect.
  if (!ZavGetDefaultTolerance().IsGreater(apart.Norm(), a.GetRadius() + b.GetRadius())) return;
  const ZavMathVector towards = apart.Normalized();
  // The middle lies between the walls, not between the axes. With radii 3 and 5 and axes 10 apart,
  // the walls are at 3 and 5 from the first axis and the plane at 4.
  planes.push_back({(onA + towards * a.GetRadius()).GetMiddle(onB - towards * b.GetRadius()), normal});
}

// Across a cylinder, half-way between its end and the other cylinder that crosses its axis beyond it.
void AddLimit(const ZavfynAPCylinder& cylinder, const ZavfynAPCylinder& other, Planes& planes) {
  const ZavTolerance& tolerance = ZavGetDefaultTolerance();
  const ZavMathPoint crossing = cylinder.GetClosestPointOnAxis(other);
  ZavMathPoint start, end;
  cylinder.GetAxisEnds(start, end);
  const ZavMathVector way = crossing - start, along = cylinder.GetAxisDirection();
  const bool isBeyondEnd = tolerance.IsGreater(way.Norm(), start.DistanceTo(end)) && way.Dot(along) > 0;
  // A crossing between the two ends gives no plane. One at the start itself is turned away here
  // too, before its zero way could be normalized.
  if (!isBeyondEnd && way.Dot(along) > -tolerance.GetResolution()) return;
  const ZavMathPoint wall = crossing - way.Normalized() * other.GetRadius();
  // For a cylinder from 0 to 10 and another of radius 4 that crosses its axis at 20, the wall is
  // at 16 and the plane at 13.
  planes.push_back({wall.GetMiddle(isBeyondEnd ? end : start), along});
}

Planes FindSeparationPlanes(ZavfynSweepableElementContext& elements) {
  const auto cylinderOf = [](const Element& element) {
    ZavfynAPCylinder cylinder;
    for (ZavFace* face : ZavfynAPCylinder::GetCylinderFaces(element)) cylinder.AddFace(face);
    return cylinder;
  };
  const auto isHole = [](const Element* element) {
    return element->IsIn() && element->IsCylinder() && element->IsClosed();
  };
  Planes planes;
  const auto& groups = elements.GetParallelCylinderGroups();
  // Only cylinders of different groups are paired, since those within a group are parallel. As a
  // pair comes up once, AddLimit is called in both directions.
  for (std::size_t i = 0; i < groups.size(); ++i)
    for (std::size_t j = i + 1; j < groups.size(); ++j)
      for (const Element* a : groups[i]->GetSweepableElements())
        for (const Element* b : groups[j]->GetSweepableElements()) {
          if (!isHole(a) || !isHole(b)) continue;
          const ZavfynAPCylinder ofA = cylinderOf(*a), ofB = cylinderOf(*b);
          if (!ofA.IsOrthogonalTo(ofB) || !AreEndsInConvexContact(*a, *b)) continue;
          AddBisector(ofA, ofB, planes);
          AddLimit(ofA, ofB, planes);
          AddLimit(ofB, ofA, planes);
        }
  return planes;
}

// --- Choosing among them ----------------------------------------------------------------------------------------

using Places = std::set<std::size_t>;  // of cylinders on the side that a plane's normal points to

Places CylindersAbove(const ZavMathPlane& plane, const Cylinders& cylinders) {
  Places above;
  for (std::size_t i = 0; i < cylinders.size(); ++i) {
    ZavMathPoint start, end;
    cylinders[i]->GetAxisEnds(start, end);
    // The start of the axis speaks for the whole cylinder. That holds only for planes that miss
    // the cylinders, so IsMet has to come first.
    if (plane.SignedDistanceTo(start) > ZavGetDefaultTolerance().GetResolution()) above.insert(i);
  }
  return above;
}

bool SeparateAlike(const ZavMathPlane& a, const ZavMathPlane& b, const Cylinders& cylinders) {
  const Places ofA = CylindersAbove(a, cylinders), ofB = CylindersAbove(b, cylinders);
  if (a.GetNormal().Dot(b.GetNormal()) > 0) return ofA == ofB;
  // With opposite normals, what is above one plane must be below the other. Of three cylinders,
  // {0, 1} above one and {2} above the other is the same parting; {0, 1} and {1} is not.
  return ofA.size() + ofB.size() == cylinders.size() &&
         std::none_of(ofA.begin(), ofA.end(), [&](std::size_t i) { return ofB.contains(i); });
}

// Parallel planes that part the same cylinders become one in their middle.
Planes MergeEquivalent(const Planes& planes, const Cylinders& cylinders) {
  Planes merged;
  std::vector<bool> isDone(planes.size());
  for (std::size_t i = 0; i < planes.size(); ++i) {
    if (isDone[i]) continue;
    // The origins are added up as vectors from the zero point. Parallel planes at 2, 4 and 9
    // become one at 5, which lies between them and so parts the cylinders as they do.
    ZavMathVector sum = planes[i].GetOrigin() - ZavMathPoint();
    int count = 1;
    for (std::size_t j = i + 1; j < planes.size(); ++j) {
      if (isDone[j] || !planes[i].GetNormal().IsParallel(planes[j].GetNormal()) ||
          !SeparateAlike(planes[i], planes[j], cylinders))
        continue;
      isDone[j] = true;
      sum += planes[j].GetOrigin() - ZavMathPoint();
      ++count;
    }
    merged.push_back({ZavMathPoint() + sum / count, planes[i].GetNormal()});
  }
  return merged;
}

// A flat side of the volume that parts the cylinders just as well makes a tidier cut. Only where most planes are
// parallel.
void TakeSides(const ZavfynSweepableElementContext& elements, const Cylinders& cylinders, Planes& planes) {
  std::vector<std::ptrdiff_t> alike;
  for (const ZavMathPlane& plane : planes)
    alike.push_back(std::count_if(planes.begin(), planes.end(), [&](const ZavMathPlane& other) {
      return other.GetNormal().IsParallel(plane.GetNormal());
    }));
  // There must be at least one plane, which the caller has checked. Three planes across x and one
  // across y give the counts 3, 3, 3 and 1, so only the first three may be replaced; with two of
  // each, all four may.
  const std::ptrdiff_t most = *std::max_element(alike.begin(), alike.end());
  for (std::size_t i = 0; i < planes.size(); ++i) {
    if (alike[i] < most) continue;
    ZavMathPlane& plane = planes[i];
    for (const ZavfynSweepableElementSide* side : elements.GetSides()) {
      ZavMathPlane ofSide;
      // The side has to miss the cylinders before they can be sorted by it, so the order of these
      // tests matters. A side with no cylinder above it is of no use, and the first one that fits
      // is taken.
      if (!GetSidePlane(*side, ofSide) || !plane.GetNormal().IsParallel(ofSide.GetNormal()) ||
          IsMet(cylinders, ofSide) || CylindersAbove(ofSide, cylinders).empty() ||
          !SeparateAlike(plane, ofSide, cylinders))
        continue;
      plane = ofSide;
      break;
    }
  }
}

// Where a cylinder ends far from the plane, a further one cuts the gap in two.
Planes FindPlanesInGaps(const Cylinders& cylinders, const Planes& planes) {
  Planes inGaps;
  for (const ZavMathPlane& plane : planes) {
    const ZavfynAPCylinder* nearest = nullptr;
    ZavMathPoint end;
    double gap = 0;
    for (const auto& cylinder : cylinders) {
      ZavMathPoint at;
      const double distance = cylinder->GetAxisEndNearPlane(plane, at);
      // Of the cylinder ends at a positive distance, only the nearest to this plane matters, as it
      // bounds the gap.
      if (distance > 0 && (!nearest || distance < gap)) nearest = cylinder.get(), gap = distance, end = at;
    }
    if (!nearest) continue;
    // If another plane is closer to the same end, the gap beside that end belongs to it and needs
    // no cut from here.
    const auto isNearer = [&](const ZavMathPlane& other) {
      ZavMathPoint at;
      const double distance = nearest->GetAxisEndNearPlane(other, at);
      return distance > 0 && distance < gap && ZavGetDefaultTolerance().IsZero(at.DistanceTo(end));
    };
    if (std::any_of(planes.begin(), planes.end(), isNearer)) continue;
    // An end 12 away from the plane gets the new plane 6 away from both. It is kept only if it
    // misses the cylinders.
    const ZavMathPlane inGap(end.GetMiddle(plane.Project(end)), plane.GetNormal());
    if (!IsMet(cylinders, inGap)) inGaps.push_back(inGap);
  }
  return inGaps;
}

// Stay in the factory for developers to look at.
void ShowPlanes(const Planes& planes, const std::string& name, const ZavHoxDebug::Color& color, const ZavBody& volume) {
  // Without a watcher no bodies are made here, so the factory gets none of these extra planes.
  if (!ZavfynAnalysisImpl::IsWatched()) return;
  for (std::size_t i = 0; i < planes.size(); ++i) {
    ZavBody* shown = ZavfynModifyFaceUtil::CreateBodyFromMathPlane(planes[i], volume.GetFactory(), &volume);
    Faces faces;
    shown->GetAllFaces(faces);
    ZavfynUtilDebug::PutNameOnBody(shown, name + std::to_string(i + 1));
    ZavfynUtilDebug::PutColorOnList(faces, color.red, color.green, color.blue);
  }
}

ZavBody* SeparateCylinders(ZavfynSweepableElementContext& elements, const Cylinders& cylinders, CutterMaker& maker) {
  Planes planes = FindSeparationPlanes(elements);
  ShowPlanes(planes, "unselectedPlaneCutting#", {12, 2, 1}, *elements.GetBody());
  // This has to come before merging, because the later steps count a cylinder as wholly on one
  // side of a plane.
  std::erase_if(planes, [&](const ZavMathPlane& plane) { return IsMet(cylinders, plane); });
  if (planes.empty()) return nullptr;
  planes = MergeEquivalent(planes, cylinders);
  ShowPlanes(planes, "mergedPlane#", {13, 7, 2}, *elements.GetBody());
  // Gaps are measured before TakeSides moves planes onto sides of the volume. The planes found are
  // added only afterwards, so they are neither replaced nor counted among the parallel ones.
  const Planes inGaps = FindPlanesInGaps(cylinders, planes);
  TakeSides(elements, cylinders, planes);
  planes.insert(planes.end(), inGaps.begin(), inGaps.end());
  ShowPlanes(planes, "PlaneCutting#", {0, 4, 7}, *elements.GetBody());
  ZavListPtrZavBody cutters;
  for (const ZavMathPlane& plane : planes) cutters.Append(maker.Finish(maker.MakePlane(plane), {}));
  return maker.Unite(cutters);
}

// --- Slices -----------------------------------------------------------------------------------------------------

// Sides that stand across the cylinders of the only group and would run through one of them.
std::vector<const ZavfynSweepableElementSide*> FindSlicingSides(ZavfynSweepableElementContext& elements,
                                                                const Cylinders& cylinders) {
  // Cylinders whose radius reaches the size of the body are left out of the tests below.
  const double resolution = ZavGetDefaultTolerance().GetResolution(), most = elements.GetBodyOrientedSize();
  Faces ofGroup, all, flat;
  // Relies on there being a group, which MakeSlicingCutter makes sure of.
  for (const Element* element : elements.GetParallelCylinderGroups().front()->GetSweepableElements())
    if (element->GetMaxRadius() < most) ofGroup.AppendIfAbsent(element->GetAllFaces());
  elements.GetBody()->GetAllFaces(all);
  for (ZavFace* face : all)
    if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Plane) flat.Append(face);
  std::vector<std::unique_ptr<ZavfynAPPlane>> planes;
  ZavfynAPPlane::CreatePlanes(flat, planes);
  ZavListPtrZavEdge rims;
  for (const auto& cylinder : cylinders)
    if (cylinder->GetRadius() < most) Utilities::GetEdgesFromFaces(cylinder->GetFaces(), rims);

  std::vector<const ZavfynSweepableElementSide*> slices;
  for (const ZavfynSweepableElementSide* side : elements.GetSides()) {
    ZavMathPlane plane;
    if (side->HasStoppingZone() || !GetSidePlane(*side, plane)) continue;
    const ZavListPtrZavEdge borders = side->GetBorderEdges().GetList(), round = borders.Intersection(rims);
    // The border must be partly round. A side with one round edge out of five passes; one whose
    // only edge is round is just the end of a cylinder and does not.
    if (round.IsEmpty() || round.Size() == borders.Size()) continue;
    bool doesTouch = false, isOblique = false;
    for (const auto& cylinder : cylinders) {
      // Only cylinders that the plane would divide have a say. One that it divides at a slant
      // rules the side out, and at least one must share faces with the group.
      if (cylinder->GetRadius() >= most || !cylinder->IsSeparatedByPlane(plane, resolution)) continue;
      isOblique = isOblique || !cylinder->IsPerpendicularTo(plane);
      doesTouch = doesTouch || cylinder->SharesFacesWith(ofGroup);
    }
    // A flat face that the plane would meet at a slant rules the side out as well, since the slice
    // would leave a sharp wedge there.
    isOblique =
        isOblique || std::any_of(planes.begin(), planes.end(), [&](const auto& other) {
          return other->IsMetByPlane(plane, resolution) && !other->IsParallelTo(plane) && !other->IsOrthogonalTo(plane);
        });
    if (doesTouch && !isOblique) slices.push_back(side);
  }
  return slices;
}

ZavBody* SliceAlongSides(ZavfynSweepableElementContext& elements, const Cylinders& cylinders, CutterMaker& maker) {
  ZavHoxHashTableWithAssoc<ZavSurface, Faces> surfaces;
  // Sides on the same surface are gathered, so that they are extended together and give one slice.
  for (const ZavfynSweepableElementSide* side : FindSlicingSides(elements, cylinders))
    surfaces[side->GetFaces()[1]->GetSurface()].Append(side->GetFaces());
  // Surfaces are counted, not sides: two sides on one surface are still one. Two surfaces are
  // needed, or just one if the switch is on.
  if (surfaces.Size() < (GetWeekVersioning("AP_IR1230016_2", 0, false) ? 1 : 2)) return nullptr;
  ZavListPtrZavBody slices;
  // A slice that falls into several separate pieces is left out altogether.
  for (const auto& [surface, faces] : surfaces)
    if (ZavBody* slice = maker.Finish(maker.GoOn(faces), faces); slice && slice->GetNbDomains() == 1)
      slices.Append(slice);
  return maker.Unite(slices);
}

Cylinders FindCylinders(const ZavfynSweepableElementContext& elements) {
  Faces all, round;
  elements.GetBody()->GetAllFaces(all);
  for (ZavFace* face : all)
    if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder) round.Append(face);
  Cylinders cylinders;
  ZavfynAPCylinder::CreateCylinders(round, cylinders);
  return cylinders;
}

}  // namespace

ZavBody* MakeSeparatingCutter(ZavfynSweepableElementContext& elements, CutterMaker& maker) {
  // Planes are sought only between cylinders of different groups, so fewer than two groups could
  // not give one.
  if (!GetWeekVersioning("AP_StageCylinder") || elements.GetParallelCylinderGroups().size() < 2) return nullptr;
  return SeparateCylinders(elements, FindCylinders(elements), maker);
}

ZavBody* MakeSlicingCutter(ZavfynSweepableElementContext& elements, CutterMaker& maker) {
  if (elements.GetParallelCylinderGroups().size() != 1) return nullptr;
  return SliceAlongSides(elements, FindCylinders(elements), maker);
}
