/*
 * Finds screw threads on a solid, fills their grooves and tells how each was cut, or parts the
 * solid along skins around them. ThreadsIn builds the face graph, keeps the free-form faces that
 * climb about the axis of a neighbouring cylinder, and groups them with the coaxial cylinders they
 * touch. Each group becomes a ThreadFaces, whose Read must succeed before anything else is asked
 * of it: pitch, corners, section and ends build on one another in that order. Sections are kept as
 * radius and height with the winding taken out, so that turns fall onto one another.
 */
#include "ThreadsKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>

#include "AxialPlaces.h"
#include "CombineKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Turn = 2 * ZavMathPI;
// The unit of all tolerances on lengths here: borders count as one within four of it, while a
// pitch or a depth must exceed ten of it to count as a thread.
constexpr double Rough = OffScrew;

// Along one of the lines in the middle of a free-form face.
ScrewWay ScrewWayOf(const TopoDS_Face& face, const gp_Ax1& axis) {
  const FaceRange range(face);
  const BRepAdaptor_Surface surface(face, false);
  const bool isSpline = surface.GetType() == GeomAbs_BSplineSurface;
  // A spline gets four steps for each pole of its longer direction, so a face that winds many
  // times is still sampled densely enough to follow its turns.
  const int steps = isSpline ? 4 * std::max(surface.NbUPoles(), surface.NbVPoles()) : 100;
  ScrewWay most{axis};
  // Which parameter runs along the thread depends on how the surface was built, so both middle
  // lines are tried and the one that winds further is kept. Turns are compared by size because
  // their sign tells the hand.
  for (const bool isAlongU : {false, true}) {
    std::vector<gp_Pnt> row;
    for (int i = 0; i <= steps; ++i) {
      const double at = static_cast<double>(i) / steps;
      const gp_Pnt2d place = isAlongU ? range.At(at, 0.5) : range.At(0.5, at);
      row.push_back(surface.Value(place.X(), place.Y()));
    }
    if (const ScrewWay one = ScrewWayOf(row, axis); std::abs(one.turns) > std::abs(most.turns)) most = one;
  }
  return most;
}
// By distance from the axis and height along it, seen in a plane through the axis.
using Corner = gp_Pnt2d;
using Corners = std::vector<Corner>;

// One thread: faces that wind about an axis, and the cylinders between them.
class ThreadFaces {
 public:
  // Holds references to the graph, the forms, the wound faces and the group, so their owner must
  // outlive it and leave them unchanged. The group must be sorted, since IsOwn searches it by
  // halves.
  ThreadFaces(const FaceGraph& graph, const std::vector<SurfaceForm>& forms, const std::map<int, ScrewWay>& wound,
              const gp_Ax1& axis, const std::vector<int>& faces)
      : _Graph(graph),
        _Forms(forms),
        _Wound(wound),
        _Axis(axis),
        _Frame(axis.Location(), axis.Direction()),
        _Faces(faces) {}

  // Whether its groove is known all around.
  bool Read() { return FindPitch() && FindNodes() && FollowSection() && FindEnds(); }
  // Takes it off, and tells how it was cut.
  Thread FillIn(KernelResult& solid) const;
  std::vector<TopoDS_Face> Walls() const;  // between it and the solid, which reach out of this
  std::vector<TopoDS_Face> WoundFaces() const;

 private:
  struct Node {  // a border along the way, which is a corner of the section
    Corner at;
    std::vector<int> faces;
  };
  // Several faces may bound one end, such as a flat top and a chamfer. Each is kept as a line of
  // height over radius, and HeightOfEnd picks the one that counts at a given radius.
  struct End {
    struct Line {
      double height, slope;  // at the axis, and with the distance from it
      double At(double radius) const { return height + slope * radius; }
    };
    std::vector<Line> lines;
    bool isOpen = true;          // the solid ends there
    std::optional<double> turn;  // where it stops at a face through the axis: the angle up to there
  };

  bool FindPitch();
  bool FindNodes();
  bool FollowSection();
  bool FindEnds();
  // Signed: negative in a hole, where the crest is nearer to the axis than the root. With crest 5
  // and root 4 it is 0.1, so Within is 3.9; with crest 4 and root 5 it is -0.1 and Within is 5.1.
  // Adding it to the crest therefore leads into the air in both cases.
  double Aside() const { return 0.1 * (_Crest - _Root); }  // from the root to the crest, a little
  double Within() const { return _Root - Aside(); }        // the distance where there is nothing of it any more
  double HeightOfEnd(bool isUpper, double radius) const;
  Corners Room(const Corners& ring) const;
  Corners RingWithout(double within) const;
  TopoDS_Shape Turned(const Corners& corners) const;

  bool IsWound(int face) const { return _Wound.contains(face); }
  bool IsOwn(int face) const { return std::ranges::binary_search(_Faces, face); }
  bool IsCrest(int face) const { return !IsWound(face) && std::abs(_Forms[face].radius - _Crest) < 2 * Rough; }
  // Height with the winding taken out, equal for all points of one helix up to whole pitches. With
  // a pitch of 2, a point half a turn round at height 5 gives 4.
  double BeforeTurn(const AxialPlace& at) const { return at.height - _Pitch * at.angle / Turn; }
  double Step() const { return std::abs(_Pitch); }
  // Shifts a height by whole pitches until it is within half a pitch of another. With a step of 2,
  // height 9.1 near 3 becomes 3.1.
  double Nearest(double height, double to) const { return to + std::remainder(height - to, Step()); }
  struct Line {
    double height, slope;  // at the axis where it has not turned yet, and with the distance from it
  };
  std::optional<Line> LineOf(int face) const;  // nothing for a section that is bent

  const FaceGraph& _Graph;
  const std::vector<SurfaceForm>& _Forms;
  const std::map<int, ScrewWay>& _Wound;  // by face
  const gp_Ax1 _Axis;
  const gp_Ax3 _Frame;
  const std::vector<int>& _Faces;  // in rising order
  double _Pitch = 0;               // negative when it winds to the left
  std::vector<Node> _Nodes;
  bool _IsHole = false;
  double _Crest = 0, _Root = 0;  // distances from the axis
  double _Low = 0, _High = 0;    // heights between which all of it lies
  // Its heights rise from the first corner to the last; a plain V has three corners: crest, root,
  // crest.
  Corners _Section;              // of the groove, from crest to crest, where it has not turned yet
  End _Ends[2];                  // the lower one and the upper one
};

// Fits height over radius by least squares through sample points of the face, then rejects the
// face if one of them is off the line by more than the tolerance.
std::optional<ThreadFaces::Line> ThreadFaces::LineOf(int face) const {
  Corners places;
  for (const gp_Pnt2d& at : FaceRange(_Graph.Face(face)).Spread(15)) {
    const AxialPlace place = PlaceAbout(_Frame, PointAt(_Graph.Face(face), at));
    // Samples may lie turns apart, so later ones are brought into the turn of the first. Without
    // this the fit would run through points a whole pitch off.
    places.emplace_back(place.radius, places.empty() ? BeforeTurn(place) : Nearest(BeforeTurn(place), places[0].Y()));
  }
  gp_XY middle;
  for (const Corner& place : places) middle += place.XY() / static_cast<double>(places.size());
  double across = 0, up = 0;
  for (const Corner& place : places) {
    const gp_XY way = place.XY() - middle;
    across += way.X() * way.X(), up += way.X() * way.Y();
  }
  const double slope = up / across;
  const auto isBeside = [&](const Corner& place) {
    return std::abs(middle.Y() + slope * (place.X() - middle.X()) - place.Y()) > Rough;
  };
  if (std::ranges::any_of(places, isBeside)) return {};
  return Line{middle.Y() - slope * middle.X(), slope};
}

// The longest piece tells it, or pieces of one side that lie turns apart.
bool ThreadFaces::FindPitch() {
  // Turns are summed over the wound faces, because a side may be split: three pieces of 0.7 turns
  // make 2.1 and pass. The pitch comes from the longest piece, where errors of measuring weigh
  // least.
  double turns = 0;
  int longest = -1;
  for (const int face : _Faces) {
    if (!IsWound(face)) continue;
    const double own = std::abs(_Wound.at(face).turns);
    turns += own;
    if (longest < 0 || own > std::abs(_Wound.at(longest).turns)) longest = face;
  }
  constexpr double Few = 2;
  if (turns < Few) return false;
  _Pitch = _Wound.at(longest).pitch;
  return true;
}

// Collects the helical borders between the group's faces as corners of the section, merging those
// that differ by whole pitches. It also sets the height range, whether this is a hole, and the
// crest and root radii that IsCrest, Aside and Within depend on.
bool ThreadFaces::FindNodes() {
  _Low = 1e300, _High = -1e300;
  for (const int face : _Faces) {
    const gp_Pnt inner = InnerPoint(_Graph.Face(face));
    // The normal of a cylinder is square to the axis, so the axial part of the vector drops out
    // and the sign tells whether the material's outside is towards the axis.
    if (!IsWound(face)) _IsHole = gp_Vec(OutwardNormal(_Graph.Face(face), inner)) * gp_Vec(_Axis.Location(), inner) < 0;
    for (const auto& [link, other] : _Graph.Around(face)) {
      std::vector<AxialPlace> places;
      for (int i = 0; i <= 10; ++i) places.push_back(PlaceAbout(_Frame, PointAt(_Graph.Edge(link), 0.1 * i)));
      for (const AxialPlace& place : places) _Low = std::min(_Low, place.height), _High = std::max(_High, place.height);
      // Taking pairs in rising order handles a shared edge once, and also drops edges without a
      // neighbour. Two cylinders side by side make no corner of the groove.
      if (other <= face || !IsOwn(other) || (!IsWound(face) && !IsWound(other))) continue;
      const auto [narrow, wide] = std::ranges::minmax(places, {}, &AxialPlace::radius);
      // An edge whose distance from the axis changes runs across a side, as where two pieces of
      // that side meet, and is no corner.
      if (wide.radius - narrow.radius > 4 * Rough) continue;
      double height = 0;
      for (const AxialPlace& place : places) height += Nearest(BeforeTurn(place), BeforeTurn(places[0])) / 11;
      const Corner at((narrow.radius + wide.radius) / 2, height);
      const auto isHere = [&](const Node& node) {
        return std::hypot(node.at.X() - at.X(), std::remainder(node.at.Y() - at.Y(), Step())) < 4 * Rough;
      };
      auto known = std::ranges::find_if(_Nodes, isHere);
      if (known == _Nodes.end()) known = _Nodes.insert(known, {at, {}});
      AddOnce(known->faces, face), AddOnce(known->faces, other);
    }
  }
  if (_Nodes.size() < 3) return false;
  // Surfaces tell where these borders are more exactly than the edges between them.
  for (Node& node : _Nodes) {
    // The radius comes from an adjoining cylinder where there is one, and the height from the
    // straight sides evaluated at that radius and averaged. A corner with bent sides alone keeps
    // what its edges gave.
    double height = 0, radius = node.at.X();
    int count = 0;
    for (const int face : node.faces)
      if (!IsWound(face)) radius = _Forms[face].radius;
    for (const int face : node.faces)
      if (const auto line = IsWound(face) ? LineOf(face) : std::nullopt)
        height += Nearest(line->height + line->slope * radius, node.at.Y()), ++count;
    if (count > 0) node.at = Corner(radius, height / count);
  }
  const auto radiusOf = [](const Node& node) { return node.at.X(); };
  const auto [least, most] = std::ranges::minmax(_Nodes, {}, radiusOf);
  _Crest = _IsHole ? radiusOf(least) : radiusOf(most), _Root = _IsHole ? radiusOf(most) : radiusOf(least);
  return std::abs(_Crest - _Root) > 10 * Rough;
}

// From the crest into the groove along the side that looks up the axis, and out of it along the other one.
bool ThreadFaces::FollowSection() {
  const auto looksUp = [&](int face) {
    return IsWound(face) && OutwardNormal(_Graph.Face(face), InnerParameter(_Graph.Face(face))) * _Axis.Direction() > 0;
  };
  // Needs the crest radius from FindNodes.
  const auto isAtCrest = [&](const Node& node) {
    return std::ranges::any_of(node.faces, [&](int face) { return IsCrest(face); });
  };
  auto node = std::ranges::find_if(
      _Nodes, [&](const Node& each) { return isAtCrest(each) && std::ranges::any_of(each.faces, looksUp); });
  if (node == _Nodes.end()) return false;
  _Section.push_back(node->at);
  std::set<const Node*> passed;
  do {
    passed.insert(&*node);
    auto next = _Nodes.end();
    bool isRoot = false;
    // Two neighbouring corners share a face, so the way goes on along a face that is not the crest
    // to a corner not passed yet. Remembering the passed ones keeps it from turning back and makes
    // the loop end.
    for (const int face : node->faces) {
      if (IsCrest(face) || next != _Nodes.end()) continue;
      next = std::ranges::find_if(_Nodes, [&](const Node& each) {
        return !passed.contains(&each) && std::ranges::find(each.faces, face) != each.faces.end();
      });
      isRoot = !IsWound(face);
    }
    if (next == _Nodes.end()) return false;
    const double before = _Section.back().Y(), height = Nearest(next->at.Y(), before);
    // A side is taken to rise or fall by less than half a pitch, but a flat root can be wider and
    // has to lead upwards. With a step of 2, from 0.5 to a corner at 1.7, the nearest height is
    // -0.3; adding a step restores 1.7.
    _Section.emplace_back(next->at.X(), isRoot && height < before ? height + Step() : height);
    node = next;
  } while (!isAtCrest(*node));
  // The groove must open upwards and leave some crest before the next turn; FillIn divides that
  // remainder to find how far the section may reach out.
  const double width = _Section.back().Y() - _Section.front().Y();
  return _Section.size() > 2 && width > 0 && width < Step() - 10 * Rough;
}

// Looks at the faces around the group and sorts them to the lower or upper end by the middle
// height of the shared edge. Accepted are planes across the axis, cones about it, and planes
// through it; another kind of neighbour or a free border gives the thread up.
bool ThreadFaces::FindEnds() {
  constexpr double SameWay = 1e-4;
  for (const int face : _Faces)
    for (const auto& [link, other] : _Graph.Around(face)) {
      if (IsOwn(other)) continue;
      if (other < 0) return false;
      const SurfaceForm& form = _Forms[other];
      const AxialPlace at = PlaceAbout(_Frame, MiddlePoint(_Graph.Edge(link)));
      const bool isUpper = at.height > (_Low + _High) / 2;
      End& end = _Ends[isUpper];
      End::Line line{at.height, 0};
      if (form.kind == SurfaceKind::Cone && AreOneAxis(form.frame.Axis(), _Axis)) {
        // Height gained per unit of radius, with its sign from the way the cone opens. At 45
        // degrees the slope is 1, so a border at radius 5 and height 10 gives height 5 at the
        // axis.
        line.slope = (form.frame.Direction() * _Axis.Direction() > 0 ? 1 : -1) / std::tan(form.halfAngle);
        line.height = at.height - line.slope * at.radius;
      } else if (form.kind == SurfaceKind::Plane && form.frame.Direction().IsNormal(_Axis.Direction(), SameWay) &&
                 gp_Pln(form.frame).Distance(_Axis.Location()) < Rough) {
        const double middle = (_Section.front().Y() + _Section.back().Y()) / 2;
        const AxialPlace stop = PlaceAbout(_Frame, InnerPoint(_Graph.Face(other)));
        // The height gives a rough count of turns, and the angle of the face corrects it to the
        // nearest match. With a step of 2, the section's middle at 0.9 and a face at height 10 a
        // quarter turn round, 4.55 turns become 4.25. Angles are mirrored for a left-hand thread.
        const double turn = (stop.height - middle) / Step() * Turn;
        end.turn = turn + std::remainder((_Pitch > 0 ? stop.angle : -stop.angle) - turn, Turn);
        // Such a face limits the winding but not the ring, so this end still needs a flat or
        // conical face.
        continue;
      } else if (form.kind != SurfaceKind::Plane || !form.frame.Direction().IsParallel(_Axis.Direction(), SameWay)) {
        return false;
      }
      const gp_Dir normal = OutwardNormal(_Graph.Face(other), InnerParameter(_Graph.Face(other)));
      // A face looking back at the thread is a shoulder with material behind it, so nothing may be
      // cut beyond it.
      if ((normal * _Axis.Direction() > 0) != isUpper) end.isOpen = false;
      const auto isSame = [&](const End::Line& each) {
        return std::abs(each.At(_Crest) - line.At(_Crest)) < Rough && std::abs(each.At(_Root) - line.At(_Root)) < Rough;
      };
      if (std::ranges::none_of(end.lines, isSame)) end.lines.push_back(line);
    }
  return !_Ends[0].lines.empty() && !_Ends[1].lines.empty();
}

// The innermost face counts. With a flat top at 10 and a chamfer at 14 minus the radius, the end
// is at 10 for radius 3 and at 9 for radius 5.
double ThreadFaces::HeightOfEnd(bool isUpper, double radius) const {
  std::vector<double> heights;
  for (const End::Line& line : _Ends[isUpper].lines) heights.push_back(line.At(radius));
  return isUpper ? std::ranges::min(heights) : std::ranges::max(heights);
}

// What would be there without the groove, from its crest into the material.
Corners ThreadFaces::RingWithout(double within) const {
  Corners ring;
  const auto [least, most] = std::minmax(_Crest, within);
  for (const bool isUpper : {false, true}) {
    // Besides the two borders, the outline needs a corner where two end lines cross: a flat at 10
    // and a chamfer at 14 minus the radius meet at 4. Crossings close to a border are left out, as
    // they would make tiny edges.
    std::set<double> radii{least, most};
    const std::vector<End::Line>& lines = _Ends[isUpper].lines;
    for (const End::Line& one : lines)
      for (const End::Line& other : lines)
        if (const double radius = (other.height - one.height) / (one.slope - other.slope);
            one.slope != other.slope && radius > least + Rough && radius < most - Rough)
          radii.insert(radius);
    Corners side;
    for (const double radius : radii) side.emplace_back(radius, HeightOfEnd(isUpper, radius));
    // The lower side runs away from the axis and the upper one back, so that the polygon does not
    // cross itself.
    if (isUpper) std::ranges::reverse(side);
    ring.insert(ring.end(), side.begin(), side.end());
  }
  return ring;
}

TopoDS_Shape ThreadFaces::Turned(const Corners& corners) const {
  BRepBuilderAPI_MakePolygon border;
  // Drawn at angle zero and then revolved fully, which is enough as the ring does not depend on
  // the winding.
  for (const Corner& corner : corners) border.Add(PointAbout(_Frame, {corner.X(), corner.Y(), 0}));
  border.Close();
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(border.Wire(), true).Face(), _Axis);
}

// Around that, and where the solid ends a little further.
Corners ThreadFaces::Room(const Corners& ring) const {
  const auto [bottom, top] = std::ranges::minmax(ring, {}, &Corner::Y);
  const double beyond = std::abs(Aside()), air = _Crest + Aside();
  // The flags count as 0 or 1: an open end is cut a little past the solid to avoid coinciding
  // faces, a shoulder stays flush.
  const double from = bottom.Y() - _Ends[0].isOpen * beyond, to = top.Y() + _Ends[1].isOpen * beyond;
  return {{Within(), from}, {air, from}, {air, to}, {Within(), to}};
}

std::vector<TopoDS_Face> ThreadFaces::WoundFaces() const {
  std::vector<TopoDS_Face> faces;
  for (const int face : _Faces)
    if (IsWound(face)) faces.push_back(_Graph.Face(face));
  return faces;
}

std::vector<TopoDS_Face> ThreadFaces::Walls() const {
  const Corners room = Room(RingWithout(Within()));
  std::vector<TopoDS_Face> walls;
  for (const TopoDS_Face& face : FacesIn(Turned(room))) {
    const SurfaceForm form = FormOf(face);
    const bool isUpper = PlaceAbout(_Frame, form.frame.Location()).height > (room[0].Y() + room[2].Y()) / 2;
    // The cylinder inside the material and the flat rings at shoulders touch the solid. The outer
    // cylinder and the rings at open ends lie in the air and are no walls.
    const bool isInside = form.kind == SurfaceKind::Cylinder ? std::abs(form.radius - Within()) < std::abs(Aside())
                                                             : !_Ends[isUpper].isOpen;
    if (isInside) walls.push_back(face);
  }
  return walls;
}

// The ring around the thread goes, and comes back without it.
Thread ThreadFaces::FillIn(KernelResult& solid) const {
  const double aside = Aside(), air = _Crest + aside, within = Within(), beyond = std::abs(aside);
  const Corners ring = RingWithout(within), around = Room(ring);
  const double from = around[0].Y(), to = around[2].Y();
  const TopoDS_Shape room = Turned(around);
  // Works on the solid as earlier threads left it, and chains both steps into its history so that
  // original faces can still be traced through it.
  KernelResult bare = Boolean(BooleanKind::Difference, solid.shape, room, false);
  bare.Then(Boolean(BooleanKind::Union, bare.shape, Turned(ring)));
  solid.Then(bare);

  // Without a face to stop at, it begins below the lower end and goes on until it is above the upper one.
  Thread thread;
  for (const int face : _Faces) thread.faces.push_back(_Graph.Face(face));
  const auto [lowest, highest] = std::ranges::minmax(_Section, {}, &Corner::Y);
  // A turn raises the section by one step, so this is the turn at which its highest corner is just
  // below the room. With the room from 0, a margin of 0.1, a highest corner at 1.9 and a step of
  // 2, that is -1 turn.
  const double start = _Ends[0].turn.value_or((from - beyond - highest.Y()) / Step() * Turn);
  const double stop = _Ends[1].turn.value_or((to + beyond - lowest.Y()) / Step() * Turn);
  const double side = _Pitch > 0 ? 1 : -1;
  // For a left-hand thread pitch and turns are both negative, so their product still climbs from
  // start to stop.
  thread.way = {_Axis, _Pitch, side * (stop - start) / Turn};

  // The section reaches into the air, but not into that of the next turn.
  Corners border = _Section;
  // A quarter of the crest's width for each side, so the two extensions together close at most
  // half of it.
  const double slack = (Step() - (border.back().Y() - border.front().Y())) / 4;
  const auto reach = [&](Corner& corner, const Corner& next) {
    const double slope = (corner.Y() - next.Y()) / (corner.X() - next.X());
    // Goes outwards along the side's own slope, shortened where the height would change by more
    // than the slack. With a slack of 0.02, an aside of 0.1 and a slope of 0.5, it goes 0.04 out
    // and 0.02 up.
    const double further = std::min(1., slack / std::max(slack, std::abs(slope) * beyond)) * aside;
    corner.ChangeCoord() += gp_XY(further, further * slope);
  };
  reach(border.front(), _Section[1]), reach(border.back(), _Section[_Section.size() - 2]);
  BRepBuilderAPI_MakePolygon profile;
  for (const Corner& corner : border)
    profile.Add(PointAbout(_Frame, {corner.X(), corner.Y() + start * Step() / Turn, side * start}));
  profile.Close();
  thread.profile = profile.Wire();
  for (const bool isUpper : {false, true}) {
    // A shoulder without a stopping face gets a line across the groove instead, longer than the
    // room on both sides, at which the winding cut is to end.
    if (_Ends[isUpper].isOpen || _Ends[isUpper].turn) continue;
    BRepBuilderAPI_MakePolygon line;
    for (const double radius : {air + 2 * aside, within - 2 * aside})
      line.Add(PointAbout(_Frame, {radius, HeightOfEnd(isUpper, radius), 0}));
    thread.ends[isUpper] = line.Wire();
  }
  return thread;
}

// All threads of a solid that are known all around.
class ThreadsIn {
 public:
  explicit ThreadsIn(const TopoDS_Shape& solid) : _Graph(solid) {
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Forms.push_back(FormOf(_Graph.Face(face)));
    // A loop of its own, since LookAt reads the forms of neighbours that may have higher numbers.
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (_Forms[face].kind == SurfaceKind::Free) LookAt(face);
    Groups together(_Graph.NbFaces());
    for (const auto& [face, way] : _Wound)
      for (const int other : _Graph.NeighboursOf(face))
        if (other >= 0 &&
            (_Wound.contains(other) || (IsRound(other) && AreOneAxis(_Forms[other].frame.Axis(), way.axis))))
          together.Join(face, other);
    // Kept as a member because the threads refer to their group in it.
    _Groups = together.Members();
    for (const std::vector<int>& faces : _Groups) {
      const auto first = std::ranges::find_if(faces, [&](int face) { return _Wound.contains(face); });
      if (first == faces.end()) continue;
      ThreadFaces thread(_Graph, _Forms, _Wound, _Wound.at(*first).axis, faces);
      if (thread.Read()) threads.push_back(thread);
    }
  }
  ThreadsIn(const ThreadsIn&) = delete;  // its threads refer to it

  std::vector<ThreadFaces> threads;

 private:
  bool IsRound(int face) const { return face >= 0 && _Forms[face].kind == SurfaceKind::Cylinder; }
  // A free-form face counts as wound only if it touches a cylinder, which lends it the axis, and
  // climbs about that axis by a noticeable pitch.
  void LookAt(int face) {
    const auto beside = _Graph.NeighboursOf(face);
    const auto round = std::ranges::find_if(beside, [&](int other) { return IsRound(other); });
    if (round == beside.end()) return;
    const gp_Ax1 axis = _Forms[*round].frame.Axis();
    if (const ScrewWay way = ScrewWayOf(_Graph.Face(face), axis); std::abs(way.pitch) > 10 * Rough)
      _Wound.emplace(face, way);
  }

  const FaceGraph _Graph;
  std::vector<SurfaceForm> _Forms;
  std::map<int, ScrewWay> _Wound;
  std::vector<std::vector<int>> _Groups;
};

}  // namespace

WithoutThreads TakeThreadsOff(const TopoDS_Shape& solid) {
  WithoutThreads without;
  KernelResult bare{solid};
  // Threads are found once on the untouched solid and then filled one after another into the same
  // result. The finder has to live through the loop, as its threads refer to it.
  const ThreadsIn found(solid);
  for (const ThreadFaces& thread : found.threads) without.threads.push_back(thread.FillIn(bare));
  if (!without.threads.empty()) without.bare = bare;
  return without;
}

PartedThreads PartThreads(const TopoDS_Shape& solid) {
  std::vector<TopoDS_Face> walls, faces;
  const ThreadsIn found(solid);
  for (const ThreadFaces& thread : found.threads) {
    for (const TopoDS_Face& wall : thread.Walls()) walls.push_back(wall);
    for (const TopoDS_Face& face : thread.WoundFaces()) faces.push_back(face);
  }
  if (walls.empty()) return {};
  // The walls of all threads make one shell, so the solid is cut once. The wound faces belong to
  // the uncut solid and are followed through the history of that cut.
  const KernelResult cut = CutBySkin(solid, ShellOf(walls));
  return {cut, ImagesOf(faces, *cut.history)};
}

}  // namespace kernel
