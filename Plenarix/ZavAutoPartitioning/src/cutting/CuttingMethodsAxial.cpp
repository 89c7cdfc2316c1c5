// Cuts around the axis of an element, and beside its ends.

#include "CuttingMethods.h"
#include "RevolutionAxis.h"
#include "ZavJexTopoUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynSweepableElementContext.h"

using Utilities = ZavRiloShapeUtilities;

// --- Around an axis ---------------------------------------------------------------------------------------------

// Whether a band runs around less than half of its axis. A plane through that would halve it, and each half again, for
// as long as something else keeps them from being swept.
static bool IsNarrow(const ZavfynSweepableElement& element) {
  const ZavMathLine axis(element.GetAxis().GetOrigin(), element.GetAxis().GetThirdDirection());
  std::vector<ZavMathVector> ways;
  ZavMathVector middle;
  ZavListPtrZavEdge edges;
  Utilities::GetEdgesFromFaces(element.GetRibbonFaces(), edges);
  for (const ZavEdge* edge : edges) {
    const ZavMathPoint at = edge->GetMiddlePoint();
    const ZavMathVector way = at - axis.Project(at);
    if (!ZavGetDefaultTolerance().IsZero(way.Norm())) ways.push_back(way.Normalized()), middle += ways.back();
  }
  constexpr double Narrow = 0.17;  // up to 160 degrees
  return std::all_of(ways.begin(), ways.end(),
                     [&](const ZavMathVector& way) { return way.Dot(middle.Normalized()) > Narrow; });
}

// A core, and a sheath where there is room for one, with a plane between them that halves what is left.
ZavBody* CuttingMethods::CutAxially(const Element& element) {
  if (!element.IsClosed() && IsNarrow(element)) return nullptr;
  const double inner = FindAxialRadius(element, true), outer = FindAxialRadius(element, false);
  ZavBody* cutter = MakeAxialPlane(element);
  if (!cutter) return element.IsSphere() ? MakeAxialCylinder(element, inner) : nullptr;
  if (!element.IsRevolution()) return cutter;
  if (ZavBody* core = MakeAxialCylinder(element, inner))
    cutter = TrimAtRadius(_Maker.Unite({core, cutter}), element, inner, true);
  if (ZavBody* sheath = MakeAxialCylinder(element, outer))
    cutter = cutter ? TrimAtRadius(_Maker.Unite({sheath, cutter}), element, outer, false) : nullptr;
  return cutter;
}

// The cutter that reaches from one end to the other, or all of it.
static ZavBody* FromEndToEnd(CutterMaker& maker, ZavBody* skin, const ZavfynSweepableElement& element) {
  const ZavListPtrZavFace start = element.GetStartFaces(), target = element.GetTargetFaces();
  ZavBody* between = start.IsEmpty() || target.IsEmpty() ? nullptr : maker.Finish(skin, start, target);
  return between ? between : maker.Finish(skin, {});
}

ZavBody* CuttingMethods::MakeAxialPlane(const Element& element) {
  const ZavMathAxis& axis = element.GetAxis();
  const ZavfynAPAxisSystem& own = element.GetBodyAxisSystem();
  const ZavMathAxis& inertia = element.GetInertiaAxis();
  for (const ZavMathVector& second :
       {own.directions[0], own.directions[1], own.directions[2], ZavMathVector(inertia.GetFirstDirection()),
        ZavMathVector(inertia.GetSecondDirection()), ZavMathVector(inertia.GetThirdDirection()),
        ZavMathVector(axis.GetSecondDirection())})
    if (second.Norm() > 0 && !second.IsParallel(axis.GetThirdDirection()))
      return FromEndToEnd(_Maker, _Maker.MakePlane({axis.GetOrigin(), second, axis.GetThirdDirection()}), element);
  ZAV_THROW(InvalidInternalData);
}

ZavBody* CuttingMethods::MakeAxialCylinder(const Element& element, double radius) {
  return radius > 0 ? FromEndToEnd(_Maker, _Maker.MakeCylinder(element.GetAxis(), radius), element) : nullptr;
}

// Between the element and what else of the volume comes nearest to it.
double CuttingMethods::FindAxialRadius(const Element& element, bool inner) const {
  const ZavTolerance& tolerance = ZavGetDefaultTolerance();
  const ZavMathAxis& axis = element.GetAxis();
  const ZavMathLine line(axis.GetOrigin(), axis.GetThirdDirection());
  const double own = inner ? element.GetGroupMinRadius() : element.GetGroupMaxRadius();
  double next = 0;
  Faces faces;
  _Volume.GetAllFaces(faces);
  for (const ZavFace* face : faces) {
    const std::optional<ZavMathAxis> ofFace = FindRevolutionAxis(*face, tolerance);
    if (ofFace && AreSameAxis(axis, *ofFace, tolerance)) continue;
    ZavListPtrZavVertex vertices;
    Utilities::GetVerticesFromFace(face, vertices);
    for (const ZavVertex* vertex : vertices) {
      const double at = line.DistanceTo(vertex->GetPoint());
      if (inner ? tolerance.IsGreater(own, at) && at > next : tolerance.IsGreater(at, own) && (next == 0 || at < next))
        next = at;
    }
  }
  const ZavTolerance coarse(20 * tolerance.GetResolution());
  const double radius = inner ? 0.7 * own + 0.3 * next : next > 0 ? 0.1 * own + 0.9 * next : 1.1 * own;
  if (!coarse.IsEqual(radius, own)) return radius;
  const double middle = (own + next) / 2;
  return coarse.IsEqual(middle, own) ? 0 : middle;
}

// Takes off what lies nearer to the axis than the core, or beyond the sheath.
ZavBody* CuttingMethods::TrimAtRadius(ZavBody* cutter, const Element& element, double radius, bool inner) {
  if (!cutter) return nullptr;
  const ZavMathLine line(element.GetAxis().GetOrigin(), element.GetAxis().GetThirdDirection());
  const ZavTolerance& tolerance = ZavGetDefaultTolerance();
  const auto isBeyond = [&](const ZavMathPoint& point) {
    const double at = line.DistanceTo(point);
    return inner ? tolerance.IsGreater(radius, at) : tolerance.IsGreater(at, radius);
  };
  Faces all, beyond;
  cutter->GetAllFaces(all);
  for (ZavFace* face : all) {
    Edges edges;
    face->GetLoopEdges(1, edges);
    if (std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
          return isBeyond(edge->GetStartVertex()->GetPoint()) || isBeyond(edge->GetEndVertex()->GetPoint()) ||
                 isBeyond(edge->GetMiddlePoint());
        }))
      beyond.Append(face);
  }
  return beyond.IsEmpty() ? cutter : _Maker.Without(cutter, beyond);
}

// --- Beside the ends --------------------------------------------------------------------------------------------

// Ends that the band meets at outer edges.
CuttingMethods::Faces CuttingMethods::GetConvexEnds(const Element& element) const {
  Faces faces;
  for (const End end : {Start, Target}) {
    Edges borders;
    ZavJexTopoUtilities::GetBorderEdges(GetEnd(element, end), borders);
    if (Utilities::HaveCommonElements(borders, element.GetConvexContactEdges()))
      faces.AppendIfAbsent(GetEnd(element, end));
  }
  return faces;
}

// Two slices below an end, as deep as the element is large.
ZavBody* CuttingMethods::OffsetNeighbours(const Element& element) {
  const Faces ends = GetConvexEnds(element);
  ZavBody* slice = MakeSliceTowards(element, ends, _Volume, element.GetSize());
  return slice ? _Maker.Unite({slice, MakeSliceTowards(element, ends, _Volume, 1.1 * element.GetSize())}) : nullptr;
}

// Parallel to faces of a body, on the side where the element lies.
ZavBody* CuttingMethods::MakeSliceTowards(const Element& element, const Faces& faces, const ZavBody& of,
                                          double distance) {
  if (faces.IsEmpty()) return nullptr;
  double towards = 0;  // face by face, because the normals of a whole cylinder have no mean
  for (const ZavFace* face : faces) {
    ZavMathVector normal;
    if (of.GetOutwardNormal(face, face->GetInnerParam(), normal))
      towards += (element.GetCenter() - face->GetInnerPoint()).Dot(normal);
  }
  const ZavBody* moved = _Maker.Offset(faces, towards < 0 ? -distance : distance);
  if (!moved) return nullptr;
  Faces ofMoved;
  moved->GetAllFaces(ofMoved);
  return _Maker.Finish(_Maker.GoOn(ofMoved), {});
}

// Along curves that run a millimetre inside the larger end.
ZavBody* CuttingMethods::OffsetRibbon(const Element& element) {
  Edges atStart, atTarget;
  element.GetStartTargetMeetingEdges(atStart, atTarget);
  const auto areaOf = [](const Faces& faces) {
    double area = 0;
    for (const ZavFace* face : faces) area += face->GetArea();
    return area;
  };
  const bool isTarget =
      ZavGetDefaultTolerance().IsGreater(areaOf(element.GetTargetFaces()), areaOf(element.GetStartFaces()));
  const Faces faces = GetEnd(element, isTarget ? Target : Start);
  Edges beside;
  ZavBody* parallel = _Maker.MakeParallel(faces, isTarget ? atTarget : atStart, 1);
  if (!parallel) return nullptr;
  parallel->GetAllEdges(beside);
  return _Maker.Finish(_Maker.StandOn(faces, beside), {});
}

ZavBody* CuttingMethods::CutInMeetingZone(const Element& element) {
  ZavMathVector ofStart, ofTarget;
  ZavMathPoint atStart, atTarget;
  if (!Utilities::EvalAverageNormal(element.GetStartFaces(), &_Volume, ofStart, atStart) ||
      !Utilities::EvalAverageNormal(element.GetTargetFaces(), &_Volume, ofTarget, atTarget))
    return nullptr;
  const ZavMathPlane halfway(atStart.GetMiddle(atTarget), ofStart - ofTarget);
  return _Maker.Finish(_Maker.MakePlane(halfway), element.GetRibbonFaces());
}

// A skin from the border of one end to that of the other.
ZavBody* CuttingMethods::ConnectStartTarget(const Element& element) {
  Edges ofBand, wires[2];
  ZavJexTopoUtilities::GetBorderEdges(element.GetRibbonFaces(), ofBand);
  for (const End end : {Start, Target}) {
    ZavJexTopoUtilities::GetBorderEdges(GetEnd(element, end), wires[end]);
    wires[end].Remove(ofBand);
    ZavfynAPUtilities::RemoveOrthogonalEdges(wires[end], &_Volume);
    if (wires[end].IsEmpty() || !Utilities::AreAllEdgesConnected(wires[end])) return nullptr;
  }
  return _Maker.Finish(_Maker.Connect(wires[0], wires[1]), {});
}
