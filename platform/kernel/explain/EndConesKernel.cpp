#include "EndConesKernel.h"

#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "FaceRange.h"
#include "FlatRegionKernel.h"
#include "GroupsKernel.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "StockKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

namespace {

constexpr double LEAST_END = 0.5;  // of the cone's widest place: the tip of a pencil is no bevel

bool IsCone(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Cone;
}

// The flat face across the axis that a cone leads over to, when its other borders lie on walls along the axis, at least
// one of them flat. Otherwise -1.
int EndOf(const FaceGraph& graph, int cone) {
  const SurfaceForm form = FormOf(graph.Face(cone));
  const gp_Dir& axis = form.frame.Direction();
  int end = -1;
  double atEnd = 0, widest = 0;
  bool hasFlat = false;
  for (const auto [link, beside] : graph.Around(cone)) {
    if (beside < 0) return -1;
    const SurfaceForm next = FormOf(graph.Face(beside));
    if (SameSurface(form, next)) continue;  // its other half
    if (BendAt(graph, link) < SmoothAngle) return -1;
    const TopoDS_Edge& edge = graph.Edge(link);
    double reach = 0;
    for (const double fraction : {0., 0.5, 1.})
      reach = std::max(reach, gp_Lin(form.frame.Axis()).Distance(PointAt(edge, fraction)));
    widest = std::max(widest, reach);
    const bool isFlat = next.kind == SurfaceKind::Plane;
    if (isFlat && next.frame.Direction().IsParallel(axis, SmoothAngle)) {
      if (end >= 0 && end != beside) return -1;
      end = beside, atEnd = std::max(atEnd, reach);
    } else if (isFlat && next.frame.Direction().IsNormal(axis, SmoothAngle)) {
      hasFlat = true;
    } else if (next.kind != SurfaceKind::Cylinder || !next.frame.Direction().IsParallel(axis, SmoothAngle)) {
      return -1;
    }
  }
  return hasFlat && atEnd > LEAST_END * widest ? end : -1;
}

}  // namespace

std::vector<EndCone> RecogniseEndCones(const FaceGraph& graph) {
  std::vector<EndCone> found;
  for (int face = 0; face < graph.NbFaces(); face++) {
    const int end = IsCone(graph.Face(face)) ? EndOf(graph, face) : -1;
    if (end < 0) continue;
    const auto known = std::ranges::find_if(found, [&](const EndCone& cone) {
      return cone.end.IsSame(graph.Face(end)) && OnSameSurface(cone.faces.front(), graph.Face(face));
    });
    EndCone& cone = known == found.end() ? found.emplace_back(EndCone{graph.Face(end), {}}) : *known;
    cone.faces.push_back(graph.Face(face));
  }
  return found;
}

std::vector<EndCone> RecogniseEndCones(const TopoDS_Shape& solid) {
  if (std::ranges::none_of(FacesIn(solid), IsCone)) return {};
  return RecogniseEndCones(FaceGraph(solid));
}

bool RunsBeyondEnds(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const std::vector<EndCone> cones = RecogniseEndCones(before);
  if (cones.empty()) return false;
  return std::ranges::any_of(FacesIn(after), [&](const TopoDS_Face& face) {
    return IsCone(face) && std::ranges::any_of(cones, [&](const EndCone& cone) {
             const TopoDS_Face& old = cone.faces.front();
             const gp_Dir axis = FormOf(old).frame.Direction();
             const auto rise = [&](const TopoDS_Face& of) { return OutwardNormal(of, InnerParameter(of)).Dot(axis); };
             return OnSameSurface(old, face) && rise(old) * rise(face) < 0;
           });
  });
}

namespace {

// A place in the half-plane of an axis.
struct Place {
  double radius, height;
};

// The faces that turn about one axis, and the flat ones across it.
class TurnedPieces {
 public:
  TurnedPieces(const FaceGraph& graph, const std::vector<SurfaceForm>& forms, const std::vector<gp_Pnt>& places,
               const gp_Ax1& axis)
      : _Graph(graph), _Forms(forms), _Places(places), _Axis(axis) {
    for (int face = 0; face < graph.NbFaces(); ++face) {
      _Turns.push_back(Turns(face));
      _IsAcross.push_back(IsAcross(forms[face], axis.Direction()));
    }
  }

  std::vector<Revolution> Find() const {
    std::vector<Revolution> found;
    for (const bool adds : {false, true}) {
      std::vector<bool> isCutOff;
      for (int face = 0; face < _Graph.NbFaces(); ++face) isCutOff.push_back(Belongs(face) && IsCutOff(face, adds));
      Groups groups(_Graph.NbFaces());
      for (int face = 0; face < _Graph.NbFaces(); ++face)
        for (int other = 0; other < face && _Turns[face]; ++other)
          if (_Turns[other] && SameSurface(_Forms[face], _Forms[other])) groups.Join(face, other);
      // The walls and floors of a groove meet in hollow edges, those of a ring in others. Of those that no side cuts
      // off only the ones between flat faces that are cut off belong to it.
      for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link) {
        const int first = _Graph.Links()[link].first, second = _Graph.Links()[link].second;
        if (second < 0 || !Belongs(first) || !Belongs(second)) continue;
        const bool areBoth = isCutOff[first] && isCutOff[second];
        if (!areBoth && !(isCutOff[first] && _IsAcross[first]) && !(isCutOff[second] && _IsAcross[second])) continue;
        if (GoesRound(_Graph.Edge(link)) && BendAt(_Graph, link) * (adds ? 1 : -1) > -SmoothAngle)
          groups.Join(first, second);
      }
      for (const std::vector<int>& faces : groups.Members())
        if (std::ranges::any_of(faces, [&](int face) { return _Turns[face]; }) &&
            std::ranges::any_of(faces, [&](int face) { return isCutOff[face]; }))
          if (std::optional<Revolution> turn = TurnOf(faces, adds)) found.push_back(std::move(*turn));
    }
    return found;
  }

 private:
  bool Turns(int face) const {
    const SurfaceForm& form = _Forms[face];
    const bool isRound =
        form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone || form.kind == SurfaceKind::Torus;
    return isRound && AreOneAxis(_Axis, form.frame.Axis());
  }
  bool Belongs(int face) const { return _Turns[face] || _IsAcross[face]; }
  bool GoesRound(const TopoDS_Edge& edge) const {
    const CurveForm form = FormOf(edge);
    return form.kind == CurveKind::Circle && AreOneAxis(_Axis, form.frame.Axis());
  }
  Place At(const gp_Pnt& point) const { return {gp_Lin(_Axis).Distance(point), HeightOver(_Axis, point)}; }

  // Whether a side of the solid ends the face as it ends what is taken off, or put on.
  bool IsCutOff(int face, bool adds) const {
    return std::ranges::any_of(_Graph.LinksOf(face), [&](int link) {
      const int beside = _Graph.Across(link, face);
      return beside >= 0 && !Belongs(beside) && BendAt(_Graph, link) * (adds ? -1 : 1) > SmoothAngle;
    });
  }

  std::optional<Revolution> TurnOf(const std::vector<int>& faces, bool adds) const {
    Revolution turn;
    turn.axis = _Axis;
    turn.adds = adds;
    turn.angle = 2 * ZavMathPI;
    turn.start = gp_Ax3(_Axis.Location(), _Axis.Direction()).XDirection();
    double most = 0, outwards = 0;
    Place low{1e100, 1e100}, high{-1e100, -1e100};  // around all of them
    for (const int face : faces) {
      const TopoDS_Face& own = _Graph.Face(face);
      (_Turns[face] ? turn.faces : turn.caps).push_back(own);
      for (const int link : _Graph.LinksOf(face))
        for (const double fraction : {0., 0.25, 0.5, 0.75, 1.}) {
          const TopoDS_Edge& edge = _Graph.Edge(link);
          const auto [radius, height] = At(PointAt(edge, fraction));
          low = {std::min(low.radius, radius), std::min(low.height, height)};
          high = {std::max(high.radius, radius), std::max(high.height, height)};
        }
      if (!_Turns[face]) continue;
      const gp_Pnt2d inner = InnerParameter(own);
      const gp_Pnt place = PointAt(own, inner);
      const gp_Vec arm(_Axis.Location(), place);
      const gp_Vec radial = arm - gp_Vec(_Axis.Direction()) * arm.Dot(gp_Vec(_Axis.Direction()));
      const double area = MeasureArea(own).amount;
      if (area > most) most = area, outwards = gp_Vec(OutwardNormal(own, inner)).Dot(radial) * (adds ? -1 : 1);
    }
    if (!StandsAround(turn.faces)) return {};
    for (const double radius : LimitsOf(low, high, outwards > 0, adds)) {
      turn.profile = ProfileUpTo(turn, radius);
      if (const TopoDS_Face profile = SoundFaceIn(turn.profile); !profile.IsNull() && IsFree(profile)) return turn;
    }
    return {};
  }

  // On both sides of the axis: else it is a rounded corner.
  bool StandsAround(const std::vector<TopoDS_Face>& faces) const {
    std::vector<double> turns;
    const gp_Ax3 frame(_Axis.Location(), _Axis.Direction());
    for (const TopoDS_Face& face : faces)
      for (const TopoDS_Edge& at : EachEdge(face))
        for (const double fraction : {0., 0.25, 0.5, 0.75, 1.})
          turns.push_back(AngleAbout(frame, PointAt(at, fraction)));
    return SectorOf(turns).angle > ZavMathPI + SmoothAngle;
  }

  // How far from the axis the profile may reach: to what the solid has there, or half the way.
  std::vector<double> LimitsOf(const Place& low, const Place& high, bool isOutwards, bool adds) const {
    constexpr double Beyond = 0.1;  // of the largest radius: through corners that lie between the places
    double farthest = 0, next = isOutwards ? 1e100 : 0;
    for (const gp_Pnt& point : _Places) {
      const auto [radius, height] = At(point);
      farthest = std::max(farthest, radius);
      if (height <= low.height + LengthTolerance || height >= high.height - LengthTolerance) continue;
      if (isOutwards ? radius > high.radius + LengthTolerance : radius < low.radius - LengthTolerance)
        next = isOutwards ? std::min(next, radius) : std::max(next, radius);
    }
    if (isOutwards && next > farthest) next = adds ? high.radius : (1 + 2 * Beyond) * farthest;
    const double own = isOutwards ? high.radius : low.radius;
    return {next, (own + next) / 2, own + (next - own) * Beyond, own};
  }

  // Whether the border of the solid lies nowhere inside of what is turned.
  bool IsFree(const TopoDS_Face& profile) const {
    const auto locate = LocateInTurned(profile, _Axis);
    return std::ranges::none_of(_Places, [&](const gp_Pnt& place) { return locate(place) < 0; });
  }

  const FaceGraph& _Graph;
  const std::vector<SurfaceForm>& _Forms;
  const std::vector<gp_Pnt>& _Places;  // all over the solid
  const gp_Ax1 _Axis;
  std::vector<bool> _Turns, _IsAcross;
};

}  // namespace

// All over a flat face, such as the floor of a hole, whose border may be far from what runs into it.
static void AddWithin(const TopoDS_Face& face, std::vector<gp_Pnt>& places) {
  const FlatRegion region(face);
  for (const gp_Pnt2d& at : FaceRange(face).Spread(5))
    if (const gp_Pnt place = PointAt(face, at); region.Locate(place) < 0) places.push_back(place);
}

std::vector<Revolution> TurnsAmongSides(const FaceGraph& graph) {
  const std::vector<SurfaceForm> forms = FormsOf(graph);
  const std::vector<gp_Ax1> axes = RoundAxesOf(forms);
  if (axes.empty()) return {};
  std::vector<gp_Pnt> places = PlacesOn(graph);
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (forms[face].kind == SurfaceKind::Plane) AddWithin(graph.Face(face), places);
  std::vector<Revolution> found;
  for (const gp_Ax1& axis : axes)
    std::ranges::move(TurnedPieces(graph, forms, places, axis).Find(), std::back_inserter(found));
  return found;
}

}  // namespace kernel
