#include "ZavfynDftrExtrusionRecognizer.h"

#include <algorithm>
#include <limits>

#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavTolerance.h"

using Context = ZavfynDefeatureContext;

void ZavfynDftrExtrusionRecognizer::Recognize() {
  Context& context = GetDefeatureContext();
  context.CheckInterruption(22307001);
  const auto navigator =
      ZavPJexCreateDRepNavigatorInterface(context.GetSoftwareConfiguration(), GetWorkBody().GetBody());
  if (!navigator) ZAV_THROW(InvalidInternalData);
  for (const auto& group : navigator->GetGroupNavigators()) {
    if (IsRejected(*group)) continue;
    Faces faces;
    ZavListPtrZavCell cells;
    group->GetCells(cells);
    for (ZavCell* cell : cells)
      if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
    faces.RemoveDuplicates();
    if (!IsFrozen(faces) && (IsSelectAll() || IsPicked(faces))) Record(faces);
  }
}

// --- Holes ------------------------------------------------------------------------------------------------------

bool ZavfynDftrHoleRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFacesFromHoles;
}

bool ZavfynDftrHoleRecognizer::IsRejected(const ZavCellManifoldGroupNavigator& group) const {
  const ZavHoleNavigator* hole = group.GetAsHoleNavigatorInterface();
  if (!hole) return true;
  const double least = hole->GetDiameter() / 2, greatest = hole->GetSecondDiameter() / 2;
  const ZavTolerance tolerance(Context::LengthTolerance);
  const ZavfynDefeatureSettings& settings = GetDefeatureContext().GetSettings();
  const auto* limits = GetDefeatureContext().GetBehaviourManager().GetIndustryLimits();
  if (limits && settings[ZavfynDefeatureSettings::CustomLimitValues])
    if (tolerance.IsGreater(limits->leastHoleRadius, least) ||
        tolerance.IsGreater(greatest, limits->greatestHoleRadius))
      return true;
  const bool passes =
      PassesFilters<ZavDefeatureHoleSelectionFilter>([&](const ZavDefeatureHoleSelectionFilter& filter) {
        return filter.radius.Holds(least, greatest, Context::LengthTolerance) &&
               filter.depth.Holds(hole->GetDepth(), hole->GetDepth(), Context::LengthTolerance);
      });
  const bool mayBeBore = GetRunOptions().FilterOutTubularHoles && settings[ZavfynDefeatureSettings::HoleFiltering] >= 4;
  return !passes || (mayBeBore && IsBoreOfTube(*hole));
}

// Whether a wall of one thickness runs around all of it, at most half as thick as the bore's radius: then the hole is
// what the part is for. A thicker one is that of a drilled shaft.
bool ZavfynDftrHoleRecognizer::IsBoreOfTube(const ZavHoleNavigator& hole) const {
  Faces faces;
  for (const ZavCellManifold* wall : hole.GetForm().walls) wall->GetFaces(faces);
  const ZavTolerance tolerance(Context::LengthTolerance);
  constexpr double None = std::numeric_limits<double>::infinity();
  double around = None, inside = 0, outside = 0;
  Faces outer;
  ZavWallAnalyzer& walls = GetWorkBody().GetWalls();
  for (const ZavFace* face : faces) {
    double thinnest = None;  // a thread on the other side makes it thicker in places
    for (const ZavWallAnalyzer::Opposite& wall : walls.GetOppositeFaces(face))
      if (wall.pairing == ZavFacePairing::Offset)
        thinnest = std::min(thinnest, wall.thickness), outer.Append(wall.face);
    if (thinnest == None || (around != None && !tolerance.IsEqual(thinnest, around))) return false;
    around = thinnest;
  }
  outer.RemoveDuplicates();
  for (const ZavFace* face : faces) inside += face->GetArea();
  for (const ZavFace* face : outer) outside += face->GetArea();
  return around != None && outside > inside && !tolerance.IsGreater(around, hole.GetDiameter() / 4);
}

// --- Slots ------------------------------------------------------------------------------------------------------

bool ZavfynDftrSlotRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFacesFromSlots;
}

bool ZavfynDftrSlotRecognizer::IsRejected(const ZavCellManifoldGroupNavigator& group) const {
  const ZavCellManifoldSlotNavigatorInterface* slot = group.GetAsSlotNavigatorInterface();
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

bool ZavfynDftrLogoRecognizer::IsRejected(const ZavCellManifoldGroupNavigator& group) const {
  const ZavCellManifoldLogoNavigatorInterface* logo = group.GetAsLogoNavigatorInterface();
  if (!logo || IsHigherThanWalls(logo->GetHeight())) return true;
  return !PassesFilters<ZavDefeatureLogoSelectionFilter>([&](const ZavDefeatureLogoSelectionFilter& filter) {
    return filter.height.Holds(logo->GetHeight(), logo->GetHeight(), Context::LengthTolerance) &&
           filter.size.Holds(logo->GetSize(), logo->GetSize(), Context::LengthTolerance);
  });
}
