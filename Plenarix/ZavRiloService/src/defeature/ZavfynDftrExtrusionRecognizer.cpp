#include "ZavfynDftrExtrusionRecognizer.h"

#include <algorithm>
#include <limits>

#include "TopologicalBasic.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"

using Context = ZavfynDefeatureContext;

void ZavfynDftrExtrusionRecognizer::Recognize() {
  Context& context = GetDefeatureContext();
  context.CheckInterruption(GetCheckpoint());
  const auto navigator =
      ZavPJexCreateDRepNavigatorInterface(context.GetSoftwareConfiguration(), GetWorkBody().GetBody());
  if (!navigator) ZAV_THROW(InvalidInternalData);
  const auto groups = navigator->GetGroupNavigators();
  for (const Parts& feature : GetFeatures(groups)) {
    if (IsRejected(feature)) continue;
    const Faces faces = GetFacesToTakeOff(feature);
    if (!IsFrozen(faces) && (IsSelectAll() || IsPicked(faces))) Record(faces);
  }
}

ZavfynDftrExtrusionRecognizer::Faces ZavfynDftrExtrusionRecognizer::GetFacesOf(const Parts& parts) {
  Faces faces;
  for (const ZavCellManifoldGroupNavigator* part : parts) {
    ZavListPtrZavCell cells;
    part->GetCells(cells);
    for (ZavCell* cell : cells)
      if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
  }
  faces.RemoveDuplicates();
  return faces;
}

std::vector<ZavfynDftrExtrusionRecognizer::Parts> ZavfynDftrExtrusionRecognizer::GetFeatures(
    const ZavDRepNavigatorInterface::Groups& groups) const {
  std::vector<Parts> features;
  for (const auto& group : groups) features.push_back({group.get()});
  return features;
}

// --- Holes ------------------------------------------------------------------------------------------------------

bool ZavfynDftrHoleRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFacesFromHoles;
}

static ZavListPtrZavFace GetFacesAround(const ZavListPtrZavFace& faces, const ZavBody* body) {
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, around);
  return around;
}

namespace {

struct Hole {
  std::vector<const ZavCellManifoldGroupNavigator*> parts;
  ZavListPtrZavFace faces, around;
};

// On one axis, and only a ledge between them, if anything.
bool IsOneHole(const Hole& one, const Hole& other, const ZavBody* body) {
  const ZavHoleNavigator &first = *one.parts[0]->GetAsHoleNavigatorInterface(),
                         &next = *other.parts[0]->GetAsHoleNavigatorInterface();
  const ZavMathLine& axis = first.GetAxis();
  if (axis.DistanceTo(next.GetAxis().GetOrigin()) > Context::LengthTolerance ||
      axis.DistanceTo(next.GetAxis().EvalPoint(next.GetDepth())) > Context::LengthTolerance)
    return false;
  if (!one.around.Intersection(other.faces).IsEmpty()) return true;
  const ZavListPtrZavFace between = one.around.Intersection(other.around);
  return std::any_of(between.begin(), between.end(), [&](ZavFace* ledge) {
    return GetFacesAround({ledge}, body).Difference(one.faces).Difference(other.faces).IsEmpty();
  });
}

}  // namespace

// What was drilled from both sides, or is wider inside, is found in pieces. To a user it is one hole.
std::vector<ZavfynDftrExtrusionRecognizer::Parts> ZavfynDftrHoleRecognizer::GetFeatures(
    const ZavDRepNavigatorInterface::Groups& groups) const {
  const ZavBody* body = GetWorkBody().GetBody();
  std::vector<Hole> holes;
  for (const auto& group : groups) {
    if (!group->GetAsHoleNavigatorInterface()) continue;
    Hole hole{{group.get()}, GetFacesOf({group.get()}), {}};
    hole.around = GetFacesAround(hole.faces, body);
    std::erase_if(holes, [&](const Hole& other) {
      if (!IsOneHole(hole, other, body)) return false;
      hole.parts.insert(hole.parts.begin(), other.parts.begin(), other.parts.end());
      hole.faces.Append(other.faces), hole.around.Append(other.around);
      return true;
    });
    holes.push_back(std::move(hole));
  }
  std::vector<Parts> features;
  for (Hole& hole : holes) features.push_back(std::move(hole.parts));
  return features;
}

// Whether the face goes on beyond these as the bevel of something longer. Where a slot gets wider towards the hole, its
// bevels meet the cone at the mouth at a small angle.
static bool IsPartOfBevel(const ZavFace& face, const ZavListPtrZavFace& hole, const ZavLiveBody& live) {
  constexpr double Smooth = 5 * ZavDegreeToRadian;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  return std::any_of(edges.begin(), edges.end(), [&](ZavCell* cell) {
    const ZavEdge* edge = cell->GetAsEdge();
    ZavFace* next = live.GetBody()->GetAdjacentFace(&face, edge);
    if (!next || hole.Contains(next)) return false;
    ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(next);
    return (feature && feature->GetAsBoneChamfer()) ||
           TopologicalBasic::GetGlobalSharpness(edge, live.GetBody(), Smooth).IsSmooth();
  });
}

// The cone at its mouth may be a piece of a bevel that runs on along a slot. That stays, and closes the slot there.
ZavfynDftrHoleRecognizer::Faces ZavfynDftrHoleRecognizer::GetFacesToTakeOff(const Parts& parts) const {
  const Faces all = GetFacesOf(parts);
  Faces own;
  for (ZavFace* face : all)
    if (face->GetSurface()->GetCanonicalType() != ZavTypeId_Cone ||
        !IsPartOfBevel(*face, all, *GetWorkBody().GetLiveBody()))
      own.Append(face);
  return own.IsEmpty() ? all : own;
}

// How far the faces, or just the cones among them, reach from the axis.
static double GetReach(const ZavListPtrZavFace& faces, const ZavMathLine& axis, bool onlyCones) {
  double reach = 0;
  for (const ZavFace* face : faces) {
    if (onlyCones && face->GetSurface()->GetCanonicalType() != ZavTypeId_Cone) continue;
    ZavListPtrZavCell corners;
    face->GetCells(0, corners);
    for (ZavCell* corner : corners) reach = std::max(reach, axis.DistanceTo(corner->GetAsVertex()->GetPoint()));
  }
  return reach;
}

// The radii of its cylinders. Without any it is as wide as its mouth, and so is a funnel: no screw is sunk as wide.
ZavfynDftrHoleRecognizer::Size ZavfynDftrHoleRecognizer::GetSize(const Parts& parts) {
  constexpr double WidestSink = 4;  // times the hole
  Size size{std::numeric_limits<double>::infinity(), 0, 0};
  for (const ZavCellManifoldGroupNavigator* part : parts) {
    const ZavHoleNavigator& hole = *part->GetAsHoleNavigatorInterface();
    const bool hasCylinder = hole.GetDiameter() > 0;
    const double reach = GetReach(GetFacesOf({part}), hole.GetAxis(), hasCylinder),
                 widest = hole.GetSecondDiameter() / 2;
    size.least = std::min(size.least, hasCylinder ? hole.GetDiameter() / 2 : reach);
    size.greatest = std::max(size.greatest, reach > WidestSink * widest ? reach : widest);
    size.depth += hole.GetDepth();
  }
  return size;
}

bool ZavfynDftrHoleRecognizer::IsRejected(const Parts& parts) const {
  const Size size = GetSize(parts);
  const ZavTolerance tolerance(Context::LengthTolerance);
  const ZavfynDefeatureSettings& settings = GetDefeatureContext().GetSettings();
  const auto* limits = GetDefeatureContext().GetBehaviourManager().GetIndustryLimits();
  if (limits && settings[ZavfynDefeatureSettings::CustomLimitValues])
    if (tolerance.IsGreater(limits->leastHoleRadius, size.least) ||
        tolerance.IsGreater(size.greatest, limits->greatestHoleRadius))
      return true;
  const bool passes =
      PassesFilters<ZavDefeatureHoleSelectionFilter>([&](const ZavDefeatureHoleSelectionFilter& filter) {
        return filter.radius.Holds(size.least, size.greatest, Context::LengthTolerance) &&
               filter.depth.Holds(size.depth, size.depth, Context::LengthTolerance);
      });
  const bool mayBeBore = GetRunOptions().FilterOutTubularHoles && settings[ZavfynDefeatureSettings::HoleFiltering] >= 4;
  return !passes || (mayBeBore && IsBoreOfTube(parts, size.least));
}

// Whether a face lies within some reach of an axis, and does not end the wall around it.
static bool LiesAround(const ZavMathLine& axis, double most, ZavFace* face) {
  double low = std::numeric_limits<double>::infinity(), high = -low;
  ZavListPtrZavCell corners;
  face->GetCells(0, corners);
  for (ZavCell* corner : corners) {
    const double at = axis.GetParam(corner->GetAsVertex()->GetPoint());
    low = std::min(low, at), high = std::max(high, at);
  }
  return high - low > Context::LengthTolerance && GetReach({face}, axis, false) <= most;
}

// Whether a wall runs around all of it that is at most half as thick as the bore's radius: then the hole is what the
// part is for. A thicker one is that of a drilled shaft.
bool ZavfynDftrHoleRecognizer::IsBoreOfTube(const Parts& parts, double radius) const {
  Faces faces, outer;
  for (const ZavCellManifoldGroupNavigator* part : parts)
    for (const ZavCellManifold* wall : part->GetAsHoleNavigatorInterface()->GetForm().walls) wall->GetFaces(faces);
  const ZavTolerance tolerance(Context::LengthTolerance);
  double inside = 0, outside = 0;
  const auto isOuter = [&, reach = 1.5 * radius + Context::LengthTolerance](ZavFace* face) {
    return LiesAround(parts[0]->GetAsHoleNavigatorInterface()->GetAxis(), reach, face);
  };
  ZavWallAnalyzer& walls = GetWorkBody().GetWalls();
  for (const ZavFace* face : faces) {
    double thinnest = std::numeric_limits<double>::infinity();  // a thread or collar makes it thicker in places
    for (const ZavWallAnalyzer::Opposite& wall : walls.GetOppositeFaces(face))
      if (wall.pairing == ZavFacePairing::Offset || isOuter(wall.face))
        thinnest = std::min(thinnest, wall.thickness), outer.Append(wall.face);
    if (tolerance.IsGreater(thinnest, radius / 2)) return false;
    inside += face->GetArea();
  }
  outer.RemoveDuplicates();
  for (bool grows = true; grows;) {  // the teeth of a pulley, grooves
    grows = false;
    for (ZavFace* face : GetFacesAround(outer, GetWorkBody().GetBody()).Difference(outer).Difference(GetFacesOf(parts)))
      if (isOuter(face)) outer.Append(face), grows = true;
  }
  for (const ZavFace* face : outer) outside += face->GetArea();
  constexpr double Most = 0.8;  // its ends may have shoulders
  return outside > Most * inside;
}

// --- Slots ------------------------------------------------------------------------------------------------------

bool ZavfynDftrSlotRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFacesFromSlots;
}

bool ZavfynDftrSlotRecognizer::IsRejected(const Parts& parts) const {
  const ZavCellManifoldSlotNavigatorInterface* slot = parts[0]->GetAsSlotNavigatorInterface();
  if (!slot) return true;
  using Extension = ZavDefeatureExtensionCriterion;
  const auto holds = [](const ZavDefeatureInterval& interval, double size) {
    return interval.Holds(size, size, Context::LengthTolerance);
  };
  return !PassesFilters<ZavDefeatureSlotSelectionFilter>([&](const ZavDefeatureSlotSelectionFilter& filter) {
    int type = Extension::Any;
    return holds(filter.width, slot->GetWidth()) && holds(filter.length, slot->GetLength()) &&
           holds(filter.depth, slot->GetDepth()) &&
           (!filter.extension.Get(type) || slot->IsBlind() == (type == Extension::Blind));
  });
}

// --- Logos ------------------------------------------------------------------------------------------------------

bool ZavfynDftrLogoRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFacesFromLogos;
}

// On parts that are made of thin walls, what stands out farther than the wall is thick is no lettering: it holds
// something.
bool ZavfynDftrLogoRecognizer::IsHigherThanWalls(double height) const {
  const int industry = GetDefeatureContext().GetBehaviourManager().GetChosenIndustry();
  const bool hasWalls =
      industry == ZavIndustry_HighTech || industry == ZavIndustry_Casted || industry == ZavIndustry_Plastic;
  if (!hasWalls || !GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::LogoFiltering]) return false;
  const double thickness = GetWorkBody().GetWalls().GetGlobalThickness();
  return thickness > 0 && height > thickness + Context::LengthTolerance;
}

bool ZavfynDftrLogoRecognizer::IsRejected(const Parts& parts) const {
  const ZavCellManifoldLogoNavigatorInterface* logo = parts[0]->GetAsLogoNavigatorInterface();
  if (!logo || IsHigherThanWalls(logo->GetHeight())) return true;
  return !PassesFilters<ZavDefeatureLogoSelectionFilter>([&](const ZavDefeatureLogoSelectionFilter& filter) {
    return filter.height.Holds(logo->GetHeight(), logo->GetHeight(), Context::LengthTolerance) &&
           filter.size.Holds(logo->GetSize(), logo->GetSize(), Context::LengthTolerance);
  });
}
