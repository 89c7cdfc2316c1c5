#pragma once
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "CuttingEffort.h"
#include "ZavMathPlane.h"
#include "ZavRelimitByVolume.h"
#include "ZavSweepJudge.h"

class ZavSoftwareConfiguration;

// Makes the skins that a volume is cut with, out of its own faces and edges. A finished cutter lies inside the volume
// and ends on its faces. Everything that it made dies with it; what cannot be made is null. Many elements of a volume
// ask for the same: that is made once, and is the same body every time. Once the cutting effort is spent nothing new is
// made.
//
//   CutterMaker maker(*volume, configuration);
//   ZavBody* cutter = maker.Finish(maker.GoOn(walls), walls);  // the walls, until they leave the volume
class CutterMaker {
 public:
  using Faces = ZavListPtrZavFace;
  using Edges = ZavListPtrZavEdge;

  CutterMaker(ZavBody& volume, ZavSoftwareConfiguration* configuration);
  ~CutterMaker();
  CutterMaker(const CutterMaker&) = delete;

  // --- Skins that reach out of the volume -----------------------------------------------------------------------
  // Faces of the volume, or of another skin, that go on beyond these border edges, or beyond all. Walls that meet at an
  // edge stay trimmed by each other; what lies in one plane becomes the whole plane.
  ZavBody* GoOn(const Faces& faces, const Edges& beyond = {});
  ZavBody* MakePlane(const ZavMathPlane& plane);
  ZavBody* MakeCylinder(const ZavMathAxis& axis, double radius);
  // Skins through connected edges, square to the faces that these bound.
  ZavBody* StandOn(const Faces& faces, const Edges& edges);
  ZavBody* Offset(const Faces& faces, double distance);  // along the normals out of the volume
  ZavBody* Mirror(ZavBody* skin, const ZavMathPlane& plane);
  ZavBody* Connect(const Edges& from, const Edges& to);  // from one wire straight to the other
  // A wire beside a wire, on the faces that it bounds; not a skin yet.
  ZavBody* MakeParallel(const Faces& faces, const Edges& wire, double distance);

  // --- Finished cutters -----------------------------------------------------------------------------------------
  // The connected parts that end on one of these faces, and on one of the others too if there are any. All parts
  // without faces; none when a part ends within the material.
  ZavBody* Finish(ZavBody* skin, const Faces& from, const Faces& to = {});
  ZavBody* FinishAt(ZavBody* skin, const Edges& edges);  // those that touch the edges; all when none does
  ZavBody* Unite(const ZavListPtrZavBody& cutters);      // they cut each other
  ZavBody* Without(ZavBody* cutter, const Faces& faces);
  ZavBody* CompleteBySymmetry(ZavBody* cutter);  // with its mirror images, as the volume has them

  // All walls between volumes that can be swept, as few as possible. `neighbourOf` tells what lies beside the volume,
  // `rolesOf` what that leaves for a face. With a beginning only one surface.
  ZavBody* MakePlanned(const ZavNeighbourOf& neighbourOf, const ZavSweepRolesOf& rolesOf,
                       const ZavSweepPlanScope& scope);
  ZavBody* MakeImprovement(const ZavBody& partition);  // what all of its volumes lack to agree on their ways

  const std::vector<ZavMathPlane>& GetMirrorPlanes();
  double GetReach() const;  // the diagonal of the volume's box

  // Why something could not be made since this was asked last. Empty when nothing was refused.
  std::string TakeReason() { return std::exchange(_Reason, {}); }

 private:
  // The work is what the effort counts.
  template <class Operator>
  ZavBody* Run(const std::unique_ptr<Operator>& op, double work = 1);
  ZavBody* Keep(ZavBody* made);
  ZavBody* Extract(const Faces& faces);
  ZavBody* GoOnTogether(const Faces& faces, const Edges& beyond);
  ZavRelimitByVolume* Trim(ZavBody* skin);  // null when nothing lies inside
  template <class IsKept>
  ZavBody* KeepParts(ZavBody* cutter, IsKept isKept);

  ZavBody& _Volume;
  ZavSoftwareConfiguration* _Configuration;
  const CuttingEffort::Size _Size;
  std::string _Reason;
  ZavListPtrZavBody _Made;
  std::vector<std::pair<ZavMathPlane, ZavBody*>> _Planes;
  std::map<std::vector<const ZavGeometry*>, ZavBody*> _Longer, _Standing, _Parts, _United;  // by what they were made of
  std::map<const ZavBody*, std::unique_ptr<ZavRelimitByVolume>> _Trimmed;
  std::optional<std::vector<ZavMathPlane>> _MirrorPlanes;
};
