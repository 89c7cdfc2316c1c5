/*
 * Builds the solid that a feature stands for from its flat profile: pushed along a direction, with
 * straight or leaning sides, turned about an axis, or wound along a guide. SolidOfFeature reads
 * the profile and the values and hands them to the helper for that kind. Where a surface ends the
 * solid, the whole is split by sheets and the piece that has none of the outer ends is kept. A
 * skin that nothing sweeps is instead made thick towards the profile and cut off at its plane.
 * What cannot be built is refused with a KernelFailure that tells why.
 */
#include "FeatureSolidKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>
#include <utility>

#include "BordersOnPlanes.h"
#include "CombineKernel.h"
#include "CombineToolsKernel.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "DraftKernel.h"
#include "EditEffort.h"
#include "EnclosureKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "FeatureProfileKernel.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"
#include "ThreadsKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavIPJexFeatureTree.h"
#include "ZavMathKernel.h"
#include "ZavMathLine.h"

inline namespace kernel {

namespace {

// The direction may slant against the profile, but not lie in its plane: the sweep would then
// enclose nothing.
TopoDS_Shape ExtrudedSolid(const TopoDS_Face& profile, const ZavMathVector& direction, double along, double against) {
  const gp_Dir way = KernelDirection(direction);
  Require(!way.IsNormal(FormOf(profile).frame.Direction(), SmoothAngle), "its direction lies in its profile's plane");
  return Extruded(profile, way, along, against);
}

// With sides that lean about the profile's border.
TopoDS_Shape DraftedSolid(const TopoDS_Face& profile, const ZavMathVector& direction, double along, double against,
                          double angle) {
  constexpr const char* TooMuch = "its sides lean too much";
  // The angle is in radians, unlike the limits of a revolve, which are in degrees. At a right
  // angle the sides would lie flat in the profile's plane.
  Require(AreFinite(angle) && std::abs(angle) < ZavMathPI / 2 - SmoothAngle, TooMuch);
  const TopoDS_Shape drafted = OrNone([&] {
    return WithLeaningSides(ExtrudedSolid(profile, direction, along, against), gp_Pln(FormOf(profile).frame),
                            KernelDirection(direction), angle);
  });
  Require(!drafted.IsNull(), TooMuch);
  return drafted;
}

// The profile lies beside the axis, in one plane with it.
void CheckAxis(const TopoDS_Face& profile, const gp_Ax1& axis) {
  const gp_Ax3 plane = FormOf(profile).frame;
  Require(plane.Direction().IsNormal(axis.Direction(), SmoothAngle) &&
              gp_Pln(plane).Distance(axis.Location()) <= FlatWithin,
          "its axis does not lie in its profile's plane");
  // Points across the axis within the profile's plane, so that a product with it tells how far a
  // place lies from the axis, and on which side.
  const gp_Vec aside(axis.Direction().Crossed(plane.Direction()));
  // Both start at zero, on the axis itself, so a profile that only touches it passes. Places from
  // 3 to 8 leave low at 0 and are accepted; places from -2 to 5 fail both tests. Places along the
  // edges count too, as an arc may bulge over the axis while its ends stay on one side.
  double low = 0, high = 0;
  for (TopExp_Explorer it(profile, TopAbs_EDGE); it.More(); it.Next())
    for (const double fraction : {0.0, 0.25, 0.5, 0.75}) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      const gp_Pnt place = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
      low = std::min(low, gp_Vec(axis.Location(), place) * aside);
      high = std::max(high, gp_Vec(axis.Location(), place) * aside);
    }
  Require(low >= -FlatWithin || high <= FlatWithin, "its axis runs through its profile");
}

// With a corner where a round side touches the axis, as that of a rod does which is bent about its own side: the kernel
// combines nothing that closes up between two corners.
TopoDS_Face WithCornersOnAxis(const TopoDS_Face& profile, const gp_Ax1& axis) {
  std::vector<TopoDS_Edge> edges;
  bool isSame = true;
  for (TopExp_Explorer it(profile, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    edges.push_back(edge);
    const CurveForm form = FormOf(edge);
    if (form.kind != CurveKind::Circle) continue;
    const gp_Vec from(axis.Location(), form.frame.Location());
    // The place on the axis next to the circle's centre. The circle touches the axis there only if
    // its radius is just that distance: with a centre 10 away, a radius of 10 touches, one of 8
    // stays clear.
    const gp_Pnt foot = axis.Location().Translated(from * gp_Vec(axis.Direction()) * gp_Vec(axis.Direction()));
    if (std::abs(foot.Distance(form.frame.Location()) - form.radius) > LengthTolerance) continue;
    const EdgeFoot touch = ProjectOnEdge(edge, foot);
    double first = 0, last = 0;
    const Handle(Geom_Curve) line = BRep_Tool::Curve(edge, first, last);
    // The edge may be an arc that does not reach the place, or may have a corner there already.
    // Parameters of a circle are angles, hence SmoothAngle for the distance from its ends.
    if (touch.distance > LengthTolerance || std::min(touch.parameter - first, last - touch.parameter) < SmoothAngle)
      continue;
    isSame = false;
    // Both halves take the place of the edge in the list, and the border is then closed again from
    // all of them.
    edges.back() = BRepBuilderAPI_MakeEdge(line, first, touch.parameter);
    edges.push_back(BRepBuilderAPI_MakeEdge(line, touch.parameter, last));
  }
  return isSame ? profile : FlatFaceIn(ClosedWireOf(edges));
}

// Angles are in degrees and are positions, not lengths to either side: 30 and 120 turn the profile
// by 30 first and sweep it by 90 from there. The second may be the smaller one; the sweep then
// runs backwards.
TopoDS_Shape Turned(const TopoDS_Face& profile, const gp_Ax1& axis, double from, double to) {
  constexpr double NearlyAll = 359.9, Least = 1e-3;
  Require(AreFinite(from, to) && std::abs(to - from) > Least, "it has no angle");
  CheckAxis(profile, axis);
  const TopoDS_Face own = WithCornersOnAxis(profile, axis);
  // A sweep that is all but full is made full, without end faces and without a slit between them.
  // Where it starts no longer matters then.
  if (std::abs(to - from) > NearlyAll) return BRepPrimAPI_MakeRevol(own, axis);
  gp_Trsf start;
  start.SetRotation(axis, from * ZavDegreeToRadian);
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_Transform(own, start).Shape(), axis, (to - from) * ZavDegreeToRadian);
}

// Builds the surface that a limit stands for by sweeping the border alone: a wire gives faces and
// no solid. The limits are read as for the solids, lengths to both sides for an extrude and two
// positions in degrees for a revolve. Other kinds of limit, or none, are refused.
TopoDS_Shape SheetOf(ZavIPJexFeature_3D* limit) {
  ZavMathVector direction;
  double first = 0, second = 0;
  auto* extrude = limit ? limit->GetAsDigitizationExtrude() : nullptr;
  auto* revolve = limit ? limit->GetAsDigitizationRevolve() : nullptr;
  Require(extrude || revolve, "it is to end at a surface that is none");
  BRepBuilderAPI_MakeWire line;
  TopTools_ListOfShape edges;
  for (const TopoDS_Edge& edge : extrude ? ProfileEdgesOf(*extrude) : ProfileEdgesOf(*revolve)) edges.Append(edge);
  // Given as a list, the edges need not come in the order in which they follow each other.
  line.Add(edges);
  if (extrude) {
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
    return Extruded(line.Wire(), KernelDirection(direction), first, second);
  }
  ZavMathPoint center;
  revolve->GetAxis(center, direction), revolve->GetAngleLimits(first, second);
  const gp_Ax1 axis(KernelPoint(center), KernelDirection(direction));
  gp_Trsf start;
  start.SetRotation(axis, first * ZavDegreeToRadian);
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_Transform(line.Wire(), start).Shape(), axis,
                               (second - first) * ZavDegreeToRadian);
}

// The splitter returns only parts of the whole; the sheets divide it but are not in the result. A
// sheet that misses the whole leaves it in one piece, which raises no failure here.
std::vector<TopoDS_Shape> PiecesOf(const TopoDS_Shape& whole, const TopTools_ListOfShape& sheets, double tolerance) {
  BRepAlgoAPI_Splitter splitter;
  splitter.SetArguments(ListOf({whole})), splitter.SetTools(sheets);
  splitter.SetFuzzyValue(tolerance), splitter.SetNonDestructive(true);
  const BordersOnPlanes stored({whole});
  BuildInTime(splitter, MostSecondsToCombine);
  Require(splitter.IsDone(), "the surface at which it is to end does not meet it");
  return CellListOf(splitter.Shape(), TopAbs_SOLID);
}

// What is left between surfaces, without the pieces beyond them.
template <class IsBeyond>
TopoDS_Shape PieceBetween(const TopTools_ListOfShape& sheets, const TopoDS_Shape& whole, const IsBeyond& isBeyond) {
  // Where a surface runs into an edge of the whole, the kernel finds a border only if they may lie a hair apart.
  for (const double tolerance : {0., 1e-5}) {
    // Starts anew for each tolerance, so pieces of the first try do not mix with those of the
    // second.
    std::vector<TopoDS_Shape> left;
    for (const TopoDS_Shape& piece : PiecesOf(whole, sheets, tolerance))
      if (!isBeyond(piece)) left.push_back(piece);
    // No piece is as wrong as several. When a sheet missed the whole, the one piece still has the
    // outer end, is dropped as beyond, and nothing is left: so that case is refused as well.
    if (left.size() == 1) return left[0];
  }
  throw KernelFailure("the surfaces at which it is to end leave no single piece");
}

// A surface that nothing sweeps has no height; null for others.
TopoDS_Shape SkinOf(ZavIPJexFeature_3D* limit) {
  auto* extrude = limit ? limit->GetAsDigitizationExtrude() : nullptr;
  double first = 0, second = 0;
  ZavBody* skin = nullptr;
  // An extrude that has a height is no skin but gets its sheet from SheetOf. The lengths are
  // added, as the solid reaches from one to the other.
  if (!extrude || FAILED(extrude->GetHeightLimits(first, second)) || first + second > ZavResolution) return {};
  extrude->GetProfileBody(skin);
  return skin && IsSkin(ZavShapeOf(*skin)) ? ZavShapeOf(*skin) : TopoDS_Shape();
}

// Tells whether an edge looks like a line to someone who looks along the way, as an arc in an
// upright plane does. The cross product is normal to the plane through its chord and the way, and
// three places between its ends must lie in that plane. A closed edge, or one whose chord runs
// along the way, has no such plane and is answered with false.
bool IsSeenStraight(const TopoDS_Edge& edge, const gp_Dir& way) {
  constexpr double Straight = LengthTolerance / 10;
  const gp_Pnt start = PointAt(edge, 0);
  const gp_Vec across = gp_Vec(start, PointAt(edge, 1)).Crossed(way);
  return across.Magnitude() > Straight && std::ranges::all_of(std::array{0.2, 0.5, 0.8}, [&](double fraction) {
           return std::abs(gp_Vec(start, PointAt(edge, fraction)) * across.Normalized()) <= Straight;
         });
}

TopoDS_Shape WallOver(const TopoDS_Edge& edge, const TopoDS_Shape& wall, const gp_Dir& way) {
  // An arc that begins upright makes no sound surface, where the wall is a plane.
  if (!IsSeenStraight(edge, way)) return wall;
  // Makes the wall anew on a plane through its own border. Where the kernel finds none, the swept
  // wall stays.
  const TopoDS_Shape flat =
      OrNone([&] { return BRepBuilderAPI_MakeFace(BRepTools::OuterWire(TopoDS::Face(wall)), true).Shape(); });
  return flat.IsNull() ? wall : flat;
}

// A skin made thick along a way.
TopoDS_Solid Thickened(const TopoDS_Shape& skin, const gp_Vec& way) {
  const auto isUpright = [&](const TopoDS_Edge& edge) {
    const CurveForm form = FormOf(edge);
    return form.kind == CurveKind::Line && form.frame.Direction().IsParallel(gp_Dir(way), SmoothAngle);
  };
  const std::vector<TopoDS_Edge> border = FreeEdges(skin);
  TopoDS_Shape closed;
  if (std::ranges::none_of(border, isUpright))
    closed = OrNone([&] {
      BRepPrimAPI_MakePrism prism(skin, way);
      std::vector<TopoDS_Shape> faces;
      for (const TopoDS_Shape& end : {prism.FirstShape(), prism.LastShape()})
        for (const TopoDS_Face& face : EachFace(end)) faces.push_back(face);
      // Only edges of the border get a wall. Between two faces of the skin the prism has walls as
      // well, which would divide the inside.
      for (const TopoDS_Edge& edge : border)
        for (const TopoDS_Shape& wall : prism.Generated(edge)) faces.push_back(WallOver(edge, wall, gp_Dir(way)));
      return WithClosedShells(CompoundOf(faces));
    });
  if (closed.IsNull()) {  // over an upright edge stands no wall: those beside it have no corner there
    std::vector<TopoDS_Shape> faces;
    // The far end is a copy of its own, and so are the edges under the walls below. Nothing is
    // shared between these faces until they are sewn.
    for (const TopoDS_Shape& end : {skin, BRepBuilderAPI_Copy(skin.Moved(ShiftBy(way))).Shape()})
      for (const TopoDS_Face& face : EachFace(end)) faces.push_back(face);
    for (const TopoDS_Edge& edge : border)
      if (!isUpright(edge))
        faces.push_back(WallOver(edge, BRepPrimAPI_MakePrism(BRepBuilderAPI_Copy(edge), way).Shape(), gp_Dir(way)));
    closed = Sew(faces).shape;
  }
  Require(!closed.IsNull() && closed.ShapeType() == TopAbs_SOLID, "the surface at which it is to end has no border");
  TopoDS_Solid solid = TopoDS::Solid(closed);
  // The faces were gathered without regard to the side they look to; this turns the border so that
  // the material lies inside.
  BRepLib::OrientClosedSolid(solid);
  return solid;
}

// The border of a skin may waver by what its surfaces miss each other by. Walls over it are plain all the same, as the
// profile's border is, and as those of its neighbours are: else the kernel finds their common sides in some places
// only.
TopoDS_Solid WithPlainWalls(const TopoDS_Solid& solid, const TopoDS_Face& profile, const gp_Dir& way) {
  // Gives the walls simple surfaces in two steps. Those that lie on a cylinder over a round edge
  // of the profile get just that cylinder; the others are left to SimpleSurfacesOf, which looks at
  // them together.
  constexpr double Beside = 2 * LengthTolerance;
  std::vector<SurfaceForm> round;
  for (const TopoDS_Edge& edge : EachEdge(profile))
    if (const CurveForm form = FormOf(edge); form.kind == CurveKind::Circle)
      round.push_back({SurfaceKind::Cylinder, gp_Ax3(form.frame.Location(), way), form.radius});
  std::vector<TopoDS_Face> others;
  std::vector<SurfaceChange> changes;
  for (const TopoDS_Face& face : EachFace(solid)) {
    const BRepAdaptor_Surface surface(face, false);
    // The ends of the solid, and walls that are simple already, stay as they are.
    if (surface.GetType() != GeomAbs_SurfaceOfExtrusion || !surface.Direction().IsParallel(way, SmoothAngle)) continue;
    const std::vector<gp_Pnt2d> places = FaceRange(face).Spread(5);
    // Every one of the places must lie at the radius from the axis. Over a circle that the way
    // meets at a slant the wall is no such cylinder, so it goes to the others.
    const auto isOn = [&](const SurfaceForm& form) {
      const gp_Lin axis(form.frame.Axis());
      return std::ranges::all_of(places, [&](const gp_Pnt2d& at) {
        return std::abs(axis.Distance(PointAt(face, at)) - form.radius) <= Beside;
      });
    };
    if (const auto own = std::ranges::find_if(round, isOn); own != round.end())
      changes.push_back({face, SurfaceOf(*own, FrameBeside(*own, face))});
    else
      others.push_back(face);
  }
  for (const SurfaceChange& change : SimpleSurfacesOf(others, [](const TopoDS_Face&) { return LengthTolerance; }))
    changes.push_back(change);
  return TopoDS::Solid(WithFittingSurfaces(solid, changes, Beside).shape);
}

// What stands on a profile up to such a surface, whose border lies over that of the profile: so nothing has to be cut
// where it lies.
TopoDS_Shape SolidBelow(const TopoDS_Shape& given, const TopoDS_Face& profile, const gp_Dir& way, double length) {
  constexpr double WorkOfFace = 5e-4;
  // Paid before the work begins, by the size of the skin: 2000 faces take 1 from what is left.
  EditEffort::Spend(WorkOfFace * static_cast<double>(FacesIn(given).size()));
  const TopoDS_Shape skin = BRepBuilderAPI_Copy(given);  // walls leave traces on its edges
  // Goes back from the skin by twice the length, to be sure to pass the profile's plane. With a
  // length of 10 it reaches some 10 beyond that plane, which then cuts through its middle and not
  // along its end.
  const TopoDS_Solid closed = WithPlainWalls(Thickened(skin, gp_Vec(way) * (-2 * length)), profile, way);
  const gp_Ax3 plane = FormOf(profile).frame;
  const double foot = Along(plane.Location(), way);
  for (const double tolerance : {0., 1e-5, 1e-4}) {
    std::vector<TopoDS_Shape> left;
    bool isCut = true;  // the kernel misses a border now and then
    // The plane is the only sheet here, made large enough for the box of the solid.
    for (const TopoDS_Shape& piece : PiecesOf(closed, ListOf({PlaneThrough(plane, BoxOf(closed))}), tolerance)) {
      const auto [low, high] = ReachAlong(piece, way);
      // Round sides that only touch the plane end up a little off it.
      isCut = isCut && (low > foot - FlatWithin || high < foot + FlatWithin);
      // Keeps what stands on the profile's side of the skin. With the foot at 0, a piece from 0 to
      // 10 stays and one from -10 to 0 goes. One from -10 to 10 was not cut at all: it clears
      // isCut, and the next tolerance is tried.
      if (low > foot - FlatWithin) left.push_back(piece);
    }
    // Several pieces are no failure here, other than in PieceBetween: they are returned together
    // in a compound.
    if (isCut && !left.empty()) return left.size() == 1 ? left[0] : CompoundOf(left);
  }
  throw KernelFailure("the surface at which it is to end does not meet its sides");
}

// What an extrusion has between surfaces. Where one ends it, its length is what it takes to get there.
TopoDS_Shape SolidUpTo(bool first, bool second, const ZavIPJexProfileSurface& surface, const TopoDS_Face& profile,
                       const ZavMathVector& direction, double along, double against) {
  // How much longer the whole is made at an end that a surface cuts off, so that the sheet runs
  // through it and leaves a piece to drop.
  const double beyond = 0.1 * (along + against);
  ZavIPJexFeature_3D *ahead = nullptr, *behind = nullptr;
  surface.GetLimitingFeatures(ahead, behind);
  // A skin ends the solid by itself only when it is the sole limit, ahead of the profile;
  // otherwise both ends go through sheets.
  if (const TopoDS_Shape skin = first ? SkinOf(ahead) : TopoDS_Shape(); !skin.IsNull() && !second)
    return SolidBelow(skin, profile, KernelDirection(direction), along);
  along += first * beyond, against += second * beyond;
  TopTools_ListOfShape sheets;
  if (first) sheets.Append(SheetOf(ahead));
  if (second) sheets.Append(SheetOf(behind));
  // The pieces beyond the surfaces have the ends of the whole.
  const gp_Dir way = KernelDirection(direction);
  const double foot = Along(FormOf(profile).frame.Location(), way);
  const auto isBeyond = [&](const TopoDS_Shape& piece) {
    return std::ranges::any_of(FacesIn(piece), [&](const TopoDS_Face& face) {
      const SurfaceForm form = FormOf(face);
      // Heights count from the profile's plane. With 20 along, none against and a surface ahead,
      // beyond is 2 and the whole reaches 22. A piece with a flat end above 21 is past the
      // surface, while one that ends at a flat sheet at 20 stays. Behind, the whole starts at -2,
      // and ends below -1 mark the piece to drop.
      const double height = IsAcross(form, way) ? Along(form.frame.Location(), way) - foot : 0;
      return IsAcross(form, way) &&
             ((first && height > along - beyond / 2) || (second && height < beyond / 2 - against));
    });
  };
  // Both lengths hold what was added above, as the test for pieces beyond expects.
  return PieceBetween(sheets, ExtrudedSolid(profile, direction, along, against), isBeyond);
}

// What a profile passes through that keeps its place beside a guide which winds about an axis.
TopoDS_Shape WoundSolid(const ZavIPJexDigitizationSweep& sweep, const TopoDS_Face& profile) {
  ZavBody* guide = nullptr;
  ZavMathPoint center;
  ZavMathVector direction;
  Require(!FAILED(sweep.GetGuideBody(guide)) && guide && !FAILED(sweep.GetAxis(center, direction)), "it has no guide");
  const gp_Ax1 axis(KernelPoint(center), KernelDirection(direction));
  // Only the first edge of the guide is read, and its way about the axis stands for all of it.
  const ScrewWay way = ScrewWayOf(TopoDS::Edge(TopExp_Explorer(ZavShapeOf(*guide), TopAbs_EDGE).Current()), axis);
  Require(way.turns != 0, "its guide does not wind about an axis");
  const TopoDS_Shape whole = SweptAlong(profile, way);
  bool endsAhead = false, endsBehind = false;
  sweep.IsUpToSurface(endsAhead, endsBehind);
  if (!endsAhead && !endsBehind) return whole;
  ZavIPJexFeature_3D *ahead = nullptr, *behind = nullptr;
  sweep.GetLimitingFeatures(ahead, behind);
  TopTools_ListOfShape sheets;
  if (endsAhead) sheets.Append(SheetOf(ahead));
  if (endsBehind) sheets.Append(SheetOf(behind));
  // The pieces beyond the surfaces have the whole's ends: its last two faces.
  const std::vector<TopoDS_Face> faces = FacesIn(whole);
  const auto isBeyond = [&](const TopoDS_Shape& piece) {
    // The inner point of an end lies on the border of just that piece which still has this end;
    // zero stands for on the border.
    const auto has = [&](const TopoDS_Face& end) { return LocateInSolid(piece, InnerPoint(end)) == 0; };
    // The last face is the end ahead, the one before it the end behind. Each counts only if a
    // surface cuts it off, as the other end belongs to the solid.
    return (endsAhead && has(faces.back())) || (endsBehind && has(faces[faces.size() - 2]));
  };
  return PieceBetween(sheets, whole, isBeyond);
}

}  // namespace

// Gives the profile and direction of an extrude that starts in its profile's plane, and an empty
// answer for all else. With a length against the direction the solid starts elsewhere, so the
// profile is no end of it.
FeatureFoot FootOfFeature(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface) {
  auto* extrude = feature.GetAsDigitizationDraftedExtrude() ? nullptr : feature.GetAsDigitizationExtrude();
  ZavMathVector direction;
  double first = 0, second = 0;
  if (!extrude || FAILED(extrude->GetHeightLimits(first, second)) || second != 0) return {};
  extrude->GetDirection(direction);
  return {ProfileFaceOf(surface), KernelDirection(direction)};
}

// Expects the surface of this very feature, as ProfileSurfaceOf gives it. The kinds are asked for
// in turn and what remains is used as a hole, so a feature of another kind must not get here.
TopoDS_Shape SolidOfFeature(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface) {
  const TopoDS_Face profile = ProfileFaceOf(surface);
  bool endsAtOne = false, endsAtOther = false;
  surface.IsUpToSurface(endsAtOne, endsAtOther);
  ZavMathVector direction;
  double first = 0, second = 0;
  if (auto* extrude = feature.GetAsDigitizationExtrude()) {
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
    if (endsAtOne || endsAtOther) return SolidUpTo(endsAtOne, endsAtOther, surface, profile, direction, first, second);
    return ExtrudedSolid(profile, direction, first, second);
  }
  // Comes before the refusal below, as WoundSolid deals with surfaces at its ends by itself. Of
  // the others only extrudes can end at one.
  if (const auto* sweep = feature.GetAsDigitizationSweep()) return WoundSolid(*sweep, profile);
  Require(!endsAtOne && !endsAtOther, "it is to end at a surface, not at a length");
  if (auto* extrude = feature.GetAsDigitizationDraftedExtrude()) {
    double angle = 0;
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second), extrude->GetDraftAngle(angle);
    return DraftedSolid(profile, direction, first, second, angle);
  }
  if (auto* revolve = feature.GetAsDigitizationRevolve()) {
    ZavMathPoint center;
    revolve->GetAxis(center, direction), revolve->GetAngleLimits(first, second);
    return Turned(profile, gp_Ax1(KernelPoint(center), KernelDirection(direction)), first, second);
  }
  ZavIPJexDigitizationHole* hole = feature.GetAsDigitizationHole();
  if (bool one = false, other = false; FAILED(hole->IsUpToSurface(one, other))) {  // turned
    ZavMathLine axis;
    // The value that comes with the axis is not used; first merely takes it up. The hole is then a
    // full turn of its profile.
    Require(hole->GetHoleNavigator() && !FAILED(hole->GetHoleNavigator()->GetAxis(axis, first)), "it has no axis");
    return Turned(profile, gp_Ax1(KernelPoint(axis.GetOrigin()), KernelDirection(axis.GetDirection())), 0, 360);
  }
  // Any other hole is pushed along its direction like an extrude.
  hole->GetDirection(direction), hole->GetHeightLimits(first, second);
  return ExtrudedSolid(profile, direction, first, second);
}

}  // namespace kernel
