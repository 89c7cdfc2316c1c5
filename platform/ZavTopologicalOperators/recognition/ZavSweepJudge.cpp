/*
 * Judges and plans sweeps by handing a volume's shape to kernel functions and turning what they
 * return back into faces and bodies. The judge builds one net and one outline in its constructor,
 * and both of its queries read them; the free functions start from the shapes on each call. A
 * KernelFailure in the constructor or in the two planning functions is caught, which leaves an
 * empty judge or plan.
 */
#include "ZavSweepJudge.h"

#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "ShapeBasics.h"
#include "SoundWallsKernel.h"
#include "SweepAgreement.h"
#include "SweepPlanKernel.h"
#include "SweepWaysKernel.h"
#include "ZavBodyKernel.h"

static ZavFace* FaceFor(ZavGeoFactory& factory, const TopoDS_Shape& face) {
  return ZavCast<ZavFace>(ZavCellOf(factory, face));
}

// Members are initialised in the order of their declaration: the net's callback already uses the
// factory, and the outline reads the net.
struct ZavSweepJudge::Kernel {
  Kernel(const ZavBody& body, const ZavNeighbourOf& neighbourOf)
      : factory(*body.GetFactory()),
        net({ZavShapeOf(body)},
            [&, whole = 0](const TopoDS_Face& face) mutable {
              // Each face gets its own running number, while neighbours count down from Outside:
              // -1 gives Outside itself, 0 gives Outside - 1 and 3 gives Outside - 4, so that
              // different neighbours stay apart.
              return VolumeNet::Origin{whole++, VolumeNet::Outside - 1 - neighbourOf(FaceFor(factory, face))};
            }),
        outline(net, {0}, {0}) {}

  ZavListPtrZavFace FacesOf(const SweepWay& way, SweepEnd end) const {
    ZavListPtrZavFace faces;
    // An outline face can stand for several pieces, which are all added. Pieces count from 0,
    // faceShapes from 1.
    for (size_t i = 0; i < outline.faces.size(); ++i)
      for (const int piece : outline.faces[i].pieces)
        if (way.ends[i] == end) faces.Append(FaceFor(factory, net.faceShapes(piece + 1)));
    return faces;
  }
  SweepEnd EndOf(const VolumeOutline::Face& face, const ZavListPtrZavFace& start,
                 const ZavListPtrZavFace& target) const {
    // The first piece speaks for the whole outline face, and a face in both lists counts as a
    // start.
    const ZavFace* own = FaceFor(factory, net.faceShapes(face.pieces[0] + 1));
    return start.Contains(own) ? SweepEnd::Start : target.Contains(own) ? SweepEnd::Target : SweepEnd::None;
  }

  ZavGeoFactory& factory;
  VolumeNet net;
  VolumeOutline outline;
};

ZavSweepJudge::ZavSweepJudge(const ZavBody& volume, const ZavNeighbourOf& neighbourOf) {
  try {
    _Kernel = Guarded("a face cannot be measured", {}, [&] { return std::make_unique<Kernel>(volume, neighbourOf); });
  } catch (const KernelFailure&) {  // no mesh could follow it
  }
}
// Defaulted here because unique_ptr needs the complete Kernel to delete it.
ZavSweepJudge::~ZavSweepJudge() = default;

std::vector<ZavSweepJudge::Way> ZavSweepJudge::FindWays() const {
  std::vector<Way> ways;
  if (!_Kernel) return ways;
  for (const SweepWay& way : FindSweepWays(_Kernel->net, _Kernel->outline))
    ways.push_back({_Kernel->FacesOf(way, SweepEnd::Start), _Kernel->FacesOf(way, SweepEnd::Target)});
  return ways;
}

bool ZavSweepJudge::CanSweep(const ZavListPtrZavFace& start, const ZavListPtrZavFace& target) const {
  if (!_Kernel) return false;
  std::vector<SweepEnd> ends;
  for (const VolumeOutline::Face& face : _Kernel->outline.faces) ends.push_back(_Kernel->EndOf(face, start, target));
  return GradeSweep(_Kernel->net, _Kernel->outline, ends) > 0;
}

ZavSweepPlan ZavPlanSweeps(const ZavBody& volume, const ZavNeighbourOf& neighbourOf, const ZavSweepRolesOf& rolesOf,
                           double enough, const ZavSweepPlanScope& scope) {
  ZavSweepPlan plan;
  try {
    const TopoDS_Shape& solid = ZavShapeOf(volume);
    SweepNeighbours neighbours;
    for (const TopoDS_Face& shape : FacesIn(solid)) {
      const ZavFace* face = FaceFor(*volume.GetFactory(), shape);
      const auto [wall, target] = rolesOf(face);
      // Bit 0 allows a wall, bit 1 a start, which is always set, and bit 2 a target: without wall
      // but with target they make 2 + 4 = 6, beside Settled.
      neighbours.push_back({neighbourOf(face), VolumeNet::Settled | unsigned(wall) | 1U << 1 | unsigned(target) << 2});
    }
    const SweepPlan found = Guarded("the volume cannot be cut", {solid}, [&] {
      if (scope.kind == ZavSweepPlanScope::Volume) return PlanSweeps(solid, neighbours, enough);
      if (scope.kind == ZavSweepPlanScope::VolumeWithFewWalls)
        return PlanSweeps(solid, neighbours, enough, ColumnWalls::Few);
      if (scope.kind == ZavSweepPlanScope::VolumeInLayers) return PlanInLayers(solid, neighbours, enough);
      const bool halves = scope.kind == ZavSweepPlanScope::HalvingSurface;
      return PlanBeginning(solid, neighbours, scope.number, halves ? FirstCut::Halving : FirstCut::Helpful);
    });
    // The work is reported even where no skin was found; a failure inside the guarded call leaves
    // both at their defaults.
    plan.work = found.work;
    if (!found.skin.IsNull()) plan.skin = ZavBodyOf(*volume.GetFactory(), found.skin);
  } catch (const KernelFailure&) {  // others may cut it
  }
  return plan;
}

bool ZavHasOtherPlans(const ZavBody& volume) {
  return IsPlannedInParts(ZavShapeOf(volume));
}

ZavSweepPlan ZavImproveSweeps(const ZavBody& partition, double enough) {
  ZavSweepPlan plan;
  try {
    const SweepPlan found = Guarded("the partition cannot be cut", {ZavShapeOf(partition)}, [&] {
      return ImproveSweeps(CellListOf(ZavShapeOf(partition), TopAbs_SOLID), enough);
    });
    plan.work = found.work;
    if (!found.skin.IsNull()) plan.skin = ZavBodyOf(*partition.GetFactory(), found.skin);
  } catch (const KernelFailure&) {  // it stays as it is
  }
  return plan;
}

ZavListPtrZavFace ZavFindSoundWalls(const ZavBody& before, const ZavBody& cut, const ZavListPtrZavCell& pieces) {
  std::vector<TopoDS_Shape> solids;
  for (const ZavCell* piece : pieces) solids.push_back(ZavShapeOf(*piece));
  ZavListPtrZavFace walls;
  // The walls are looked up through the factory of the cut body, not through that of the body
  // before.
  for (const TopoDS_Face& wall : FindSoundWalls(ZavShapeOf(before), ZavShapeOf(cut), solids))
    walls.Append(FaceFor(*cut.GetFactory(), wall));
  return walls;
}
