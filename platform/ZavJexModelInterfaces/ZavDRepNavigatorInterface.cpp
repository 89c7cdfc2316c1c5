/*
 * Presents the features recognised on a body as navigators for reading. The factory finds the live
 * body, whose declarative manifolds become ribbon navigators and whose cell manifold groups become
 * group navigators. A group navigator picks a more specific navigator by the kind of form in the
 * group's attribute, and that one derives its answers from the form when asked. Positions along a
 * hole or contour are parameters on the form's axis.
 */
#include "ZavDRepNavigatorInterface.h"

#include <algorithm>
#include <cmath>

#include "ZavBody.h"
#include "ZavFaceAnalyzer.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"

// --- Ribbons ----------------------------------------------------------------------------------------------------

int ZavManifoldRibbonNavigatorInterface::GetType() const {
  // Whatever is not a corner, chamfer or draft is reported as a fillet, so a new type of
  // contextual feature needs a case of its own here.
  switch (_Feature->GetType()) {
    case ZavTypeId_JointFillet:
      return FilletCorner;
    case ZavTypeId_BoneChamfer:
      return Chamfer;
    case ZavTypeId_DraftManifold:
      return Draft;
    default:
      return Fillet;
  }
}

void ZavManifoldRibbonNavigatorInterface::GetCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  cellManifolds.AppendIfAbsent(_Feature->GetCellManifolds());
}

bool ZavManifoldRibbonNavigatorInterface::GetRadius(double& radius) const {
  const ZavBoneFillet* fillet = _Feature->GetAsBoneFillet();
  // A fillet of varying radius has no single value to give; `radius` is then left as it was.
  if (!fillet || !fillet->IsConstant()) return false;
  radius = fillet->GetRadius();
  return true;
}

bool ZavManifoldRibbonNavigatorInterface::GetSupports(ZavListPtrZavCellManifold& first,
                                                      ZavListPtrZavCellManifold& second) const {
  // The comma fills both lists and then yields true. For a feature that is neither fillet nor
  // chamfer, such as a draft, the lists stay untouched.
  if (const ZavBoneFillet* fillet = _Feature->GetAsBoneFillet()) return fillet->GetSupports(first, second), true;
  if (const ZavBoneChamfer* chamfer = _Feature->GetAsBoneChamfer()) return chamfer->GetSupports(first, second), true;
  return false;
}

// --- Groups -----------------------------------------------------------------------------------------------------

void ZavFormNavigator::GetContourEdges(ZavListPtrZavEdge& edges, bool& planar) const {
  edges.AppendIfAbsent(_Form.contour);
  // The first edge, as lists count from 1, sets the height along the axis that the others are
  // compared with.
  const double at = _Form.contour.IsEmpty() ? 0 : _Form.axis.GetParam(_Form.contour[1]->GetMiddlePoint());
  constexpr double Flat = ZavResolution;
  // Tests whether the middle and start of each edge lie at one height along the axis. A flat
  // contour in a plane tilted to the axis is therefore not planar, while an empty contour is.
  planar = std::all_of(_Form.contour.begin(), _Form.contour.end(), [&](const ZavEdge* edge) {
    return std::abs(_Form.axis.GetParam(edge->GetMiddlePoint()) - at) < Flat &&
           std::abs(_Form.axis.GetParam(edge->GetStartVertex()->GetPoint()) - at) < Flat;
  });
}

ZavDeclarativeType ZavHoleNavigator::GetDeclarativeType() const {
  // The steps decide first: radii of 3 and 5 make a stepped hole even when a cone joins them.
  // Transitions matter only with a single radius.
  if (_Form.radii.size() > 1) return ZavDeclarativeType_SteppedHole;
  return _Form.transitions.IsEmpty() ? ZavDeclarativeType_PlainHole : ZavDeclarativeType_ShapedHole;
}

ZavHoleNavigator::ZavHoleClogType ZavHoleNavigator::GetClogType() const {
  if (IsThrough()) return Through;
  ZavListPtrZavFace ends;
  for (const ZavCellManifold* end : _Form.ends) end->GetFaces(ends);
  // The check for an empty list is needed because all_of is true for no faces, which would report
  // a flat end where there is none to look at.
  const bool isFlat = !ends.IsEmpty() && std::all_of(ends.begin(), ends.end(),
                                                     [](const ZavFace* end) { return end->GetSurface()->IsPlane(); });
  return isFlat ? FlatEnd : OtherEnd;
}

// Finds the widest rim of a conical face that is wider than the hole itself, as at a countersink,
// and gives 0 when there is none. Cones are looked for among walls and transitions alike.
double ZavHoleNavigator::GetSinkDiameter() const {
  ZavListPtrZavCellManifold manifolds = _Form.walls;
  manifolds.AppendIfAbsent(_Form.transitions);
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  double widest = 0;
  for (ZavFace* face : faces) {
    ZavMathPoint apex;
    ZavMathDirection direction;
    double halfAngle = 0;
    if (!ZavFaceAnalyzer(face).GetCone(apex, direction, halfAngle)) continue;
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      // An edge on a curved or slanted surface can have its middle outside the hole; it is then
      // measured at the nearer end. With the mouth at 0, a middle at -1 counts as 0.
      const double depth = std::clamp(_Form.axis.GetParam(edge->GetAsEdge()->GetMiddlePoint()), 0., _Form.depth);
      // The cone's width grows with the distance from its apex: with the apex at 5 and a half
      // angle of 45 degrees, an edge at 0 gives 2 * 5 * 1 = 10.
      const double width = 2 * std::abs(depth - _Form.axis.GetParam(apex)) * std::tan(halfAngle);
      // One at the narrower end of a stepped hole may be narrower than its widest step.
      const bool isAtEnd = std::min(depth, _Form.depth - depth) <= ZavResolution;
      // Exceeding the diameter by more than the resolution is required, so that a cone's rim that
      // merely meets the cylinder does not count as a sink.
      if (width > (isAtEnd ? GetDiameter() : GetSecondDiameter()) + ZavResolution) widest = std::max(widest, width);
    }
  }
  return widest;
}

double ZavCellManifoldShaftsAndGroovesNavigatorInterface::GetAngle() const {
  // The form holds radians and the caller gets degrees: pi becomes 180.
  return _Form.angle / ZavDegreeToRadian;
}

// Creates at most one of the specific navigators. All of them stay null for a group without a form
// attribute, which merely holds others together. Pads share a navigator with pockets, and shafts
// with grooves.
ZavCellManifoldGroupNavigator::ZavCellManifoldGroupNavigator(ZavCellManifoldGroup* group)
    : ZavManifoldNavigator(group), _Group(group) {
  const auto* attribute = group->GetManifoldAttribute<ZavFormManifoldAttribute>();
  if (!attribute) return;
  const ZavFormManifoldAttribute::Form& form = attribute->GetForm();
  switch (form.kind) {
    case ZavFormManifoldAttribute::Hole:
      _Hole = std::make_unique<ZavHoleNavigator>(form);
      break;
    case ZavFormManifoldAttribute::Notch:
      _Notch = std::make_unique<ZavCellManifoldNotchNavigatorInterface>(form);
      break;
    case ZavFormManifoldAttribute::Logo:
      _Logo = std::make_unique<ZavCellManifoldLogoNavigatorInterface>(form);
      break;
    case ZavFormManifoldAttribute::Slot:
      _Slot = std::make_unique<ZavCellManifoldSlotNavigatorInterface>(form);
      break;
    case ZavFormManifoldAttribute::Pad:
    case ZavFormManifoldAttribute::Pocket:
      _PadPocket = std::make_unique<ZavCellManifoldPadPocketNavigatorInterface>(form);
      break;
    case ZavFormManifoldAttribute::Shaft:
    case ZavFormManifoldAttribute::Groove:
      _Turned = std::make_unique<ZavCellManifoldShaftsAndGroovesNavigatorInterface>(form);
      break;
  }
}

void ZavCellManifoldGroupNavigator::GetCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  // Includes the manifolds of child groups, which matters because GetGroupNavigators gives those
  // children no navigator of their own.
  _Group->GetAllCellManifolds(cellManifolds);
}

// --- The whole body ---------------------------------------------------------------------------------------------

ZavDRepNavigatorInterface::Ribbons ZavDRepNavigatorInterface::RibbonsOf(bool drafts) const {
  // Splits the contextual features in two: with `drafts` true come the drafts, with false all the
  // others, so no feature appears in both results. Features that are not contextual appear in
  // neither.
  ZavListPtrZavDeclarativeManifold features;
  _Live->GetDeclarativeManifolds(features);
  Ribbons ribbons;
  for (ZavDeclarativeManifold* feature : features)
    if (feature->IsContextual() && drafts == (feature->GetAsDraftManifold() != nullptr))
      ribbons.push_back(std::make_unique<ZavManifoldRibbonNavigatorInterface>(feature));
  return ribbons;
}

ZavDRepNavigatorInterface::Groups ZavDRepNavigatorInterface::GetGroupNavigators() const {
  ZavListPtrZavCellManifoldGroup groups;
  _Live->GetCellManifoldGroups(groups);
  Groups navigators;
  // Keeps the outermost groups. Looking at direct children is enough when the list has every
  // level: for A holding B and B holding C, B is dropped because of A, and C because of B.
  for (ZavCellManifoldGroup* group : groups) {
    const bool isPart = std::any_of(groups.begin(), groups.end(),
                                    [&](const auto* other) { return other->GetChildren().Contains(group); });
    if (!isPart) navigators.push_back(std::make_unique<ZavCellManifoldGroupNavigator>(group));
  }
  return navigators;
}

std::unique_ptr<ZavDRepNavigatorInterface> ZavPJexCreateDRepNavigatorInterface(const ZavSoftwareConfiguration*,
                                                                               const ZavBody* body) {
  ZavLiveBody* live = ZavLiveBody::GetLiveBody(body);
  // Null for a body that has no live body, so callers must check the result before they ask for
  // ribbons or groups.
  return live ? std::make_unique<ZavDRepNavigatorInterface>(live) : nullptr;
}
