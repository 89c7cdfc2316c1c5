/*
 * Splits the faces of a solid into parts that look up or down along a direction, and groups these
 * into the ends that a feature may have. PartsSeenAlong gives each face a Side, leaves out walls
 * and cuts faces that look both ways, first along outlines from the kernel and then along the
 * lines of TurnsOf. CountSeen estimates the same numbers without cutting. EndsOf hands the parts
 * to Joining, which draws their borders flat as Rims, joins neighbours and separates them again
 * until the outline of a group no longer meets itself or the rounds run out.
 */
#include "SeenPartsKernel.h"

#include <BOPAlgo_Builder.hxx>
#include <BOPAlgo_BuilderFace.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepTopAdaptor_MapOfShapeTool.hxx>
#include <Bnd_Box2d.hxx>
#include <HLRAlgo_Projector.hxx>
#include <HLRTopoBRep_Data.hxx>
#include <HLRTopoBRep_OutLiner.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopoDS_Iterator.hxx>
#include <map>

#include "FaceRange.h"
#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "SeenAlongKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

enum class Side { Wall, Up, Down, Mixed };

Side SideFor(const Rise& rise) {
  return rise.isUp && rise.isDown ? Side::Mixed : rise.isUp ? Side::Up : rise.isDown ? Side::Down : Side::Wall;
}

// Leaving out what its surface does beside it.
Rise RiseWithin(const TopoDS_Face& face, const gp_Dir& direction, double least) {
  // A finer grid than that of RiseOf, with each place tested against the borders. That test comes
  // last, and only for a side not found yet, as the others cost less.
  Rise found;
  for (const gp_Pnt2d& at : FaceRange(face).Grid({0.02, 0.12, 0.25, 0.37, 0.5, 0.63, 0.75, 0.88, 0.98})) {
    const double rise = OutwardNormal(face, at).Dot(direction);
    if (std::abs(rise) <= least || (rise > 0 ? found.isUp : found.isDown) || LocateInFace(face, at) >= 0) continue;
    (rise > 0 ? found.isUp : found.isDown) = true;
  }
  return found;
}

Side SideOf(const TopoDS_Face& face, const gp_Dir& direction) {
  const auto [low, high] = ExtentOf({face}, gp::Origin(), direction);
  // The lean allowed to a wall is what moves its top by LengthTolerance over its height, so tall
  // walls must be straighter than low ones. A flat face across the direction has no height; the
  // quotient is then infinite and is clamped to SmoothAngle.
  const double upright =
      std::clamp(LengthTolerance / (high - low), 1e-6, SmoothAngle);  // a wall that leans more is none
  const Side side = SideFor(RiseOf(face, direction, upright));
  // Mixed may come only from the surface beside the face or from a slight lean, and it costs a
  // cut. So it is checked again inside the borders with a threshold that is at least as wide.
  return side == Side::Mixed ? SideFor(RiseWithin(face, direction, std::max(upright, SmoothAngle / 10))) : side;
}

// Round faces that turn over, with lines inside of them where they do. The lines end at corners of their borders, so
// that their neighbours get these, too. On free forms the kernel may search for such lines without end.
class Outlines {
 public:
  // The lines are computed for the turning faces together. The results are matched to them by
  // count alone, so the faces must go into the shell in the order of `turning`.
  Outlines(const FaceGraph& graph, const std::vector<int>& turning, const gp_Dir& direction) {
    std::vector<TopoDS_Face> faces;
    for (const int face : turning) faces.push_back(graph.Face(face));
    OrNone([&] {
      _Liner = new HLRTopoBRep_OutLiner(ShellOf(faces));
      BRepTopAdaptor_MapOfShapeTool tools;
      _Liner->Fill(HLRAlgo_Projector(gp_Ax2(gp::Origin(), direction)), tools, 0);
      std::size_t count = 0;
      for (TopExp_Explorer face(_Liner->OutLinedShape(), TopAbs_FACE); face.More() && count < turning.size();
           face.Next())
        _Lined.emplace(turning[count++], TopoDS::Face(face.Current()));
      return true;
    });
  }

  TopoDS_Face Lined(int face) const {
    const auto found = _Lined.find(face);
    return found == _Lined.end() ? TopoDS_Face() : found->second;
  }
  // Where an outline ends on an edge, that edge is split. A neighbour still has the undivided
  // edge, so it is built anew here from the same pieces; Joining finds neighbours only by edges
  // that they share.
  TopoDS_Face WithCorners(const TopoDS_Face& face) const {
    const auto isParted = [&](const TopoDS_Edge& edge) { return _Liner->DataStructure().EdgeHasSplE(edge); };
    // The empty map is asked first: without lined faces there may be no outliner whose data could
    // be looked up.
    if (_Lined.empty() || std::ranges::none_of(EachEdge(face), isParted)) return face;
    // Iterating over a reversed face would turn its edges as well. The work is done on the forward
    // face and the orientation is put back once, at the end.
    const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
    TopoDS_Shape own = forward.EmptyCopied();
    BRep_Builder builder;
    for (TopoDS_Iterator wire(forward); wire.More(); wire.Next()) {
      TopoDS_Shape border = wire.Value().EmptyCopied();
      for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next())
        if (isParted(TopoDS::Edge(edge.Value())))
          for (const TopoDS_Shape& part : _Liner->DataStructure().EdgeSplE(TopoDS::Edge(edge.Value())))
            builder.Add(border, part.Oriented(edge.Value().Orientation()));
        else
          builder.Add(border, edge.Value());
      builder.Add(own, border);
    }
    return TopoDS::Face(own.Oriented(face.Orientation()));
  }

 private:
  Handle(HLRTopoBRep_OutLiner) _Liner;
  std::map<int, TopoDS_Face> _Lined;
};

// Along the lines inside of it.
std::vector<TopoDS_Face> PartedAlongLines(const TopoDS_Face& face) {
  // An inner line bounds the part on either side of it, so it is passed on twice, once in each
  // direction, while border edges go in once as they are.
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  TopTools_ListOfShape edges;
  for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
    for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next())
      if (edge.Value().Orientation() == TopAbs_INTERNAL)
        for (const TopAbs_Orientation way : {TopAbs_FORWARD, TopAbs_REVERSED}) edges.Append(edge.Value().Oriented(way));
      else
        edges.Append(edge.Value());
  BOPAlgo_BuilderFace builder;
  builder.SetFace(forward);
  builder.SetShapes(edges);
  builder.Perform();
  std::vector<TopoDS_Face> parts;
  // After an error the list stays empty, which AreWhole refuses, so that the caller tries the
  // other way.
  if (!builder.HasErrors())
    for (const TopoDS_Shape& part : builder.Areas()) parts.push_back(TopoDS::Face(part.Oriented(face.Orientation())));
  return parts;
}

// Along lines on its surface, as round faces have them.
std::vector<TopoDS_Face> PartedAlongTurns(const TopoDS_Face& face, const gp_Dir& direction) {
  const std::vector<TopoDS_Edge> turns = TurnsOf(face, direction);
  if (turns.empty()) return {};
  BOPAlgo_Builder builder;
  builder.AddArgument(face);
  for (const TopoDS_Edge& turn : turns) builder.AddArgument(turn);
  // The face belongs to the graph and is used again afterwards, so the builder must work on copies
  // and leave it unchanged.
  builder.SetNonDestructive(true);
  builder.Perform();
  std::vector<TopoDS_Face> parts;
  for (const TopoDS_Shape& part : builder.Modified(face)) parts.push_back(TopoDS::Face(part));
  return parts;
}

// Accepts a cut only if it gave several parts, if nothing was lost or doubled, and if no part
// looks both ways. For a face of 100 mm² the areas may differ by less than 0.001 mm² in sum.
bool AreWhole(const std::vector<TopoDS_Face>& parts, const TopoDS_Face& face, const gp_Dir& direction) {
  constexpr double Same = 1e-5;
  double area = 0;
  for (const TopoDS_Face& part : parts) area += MeasureArea(part).amount;
  return parts.size() > 1 && std::abs(area / MeasureArea(face).amount - 1) < Same &&
         std::ranges::all_of(parts, [&](const TopoDS_Face& part) { return SideOf(part, direction) != Side::Mixed; });
}

}  // namespace

// Sides come first for all faces, as Outlines needs every turning face at once. An empty result
// stands for nothing seen as well as for a face that could not be cut.
std::vector<SeenPart> PartsSeenAlong(const FaceGraph& graph, const gp_Dir& direction) {
  std::vector<Side> sides;
  std::vector<int> turning;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    sides.push_back(SideOf(graph.Face(face), direction));
    // The kernel lists surface types from the plane to the torus first, so this holds for the
    // simple ones and keeps free forms away from the outliner.
    const bool isRound = BRepAdaptor_Surface(graph.Face(face), false).GetType() <= GeomAbs_Torus;
    if (sides.back() == Side::Mixed && isRound) turning.push_back(face);
  }
  const Outlines outlines(graph, turning, direction);
  std::vector<SeenPart> found;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const TopoDS_Face& whole = graph.Face(face);
    if (sides[face] == Side::Wall) continue;
    if (sides[face] != Side::Mixed) {
      // Also a face that needs no cut goes through WithCorners, so that its edges are the same as
      // those of cut parts beside it.
      found.push_back({outlines.WithCorners(whole), whole, sides[face] == Side::Up});
      continue;
    }
    std::vector<TopoDS_Face> parts = OrNone([&] { return PartedAlongLines(outlines.Lined(face)); });
    if (!OrNone([&] { return AreWhole(parts, whole, direction); })) parts = PartedAlongTurns(whole, direction);
    // One face that resists both ways empties the whole list, instead of leaving a gap in it that
    // nobody could tell from a wall.
    if (!OrNone([&] { return AreWhole(parts, whole, direction); })) return {};
    for (const TopoDS_Face& part : parts)
      if (const Side side = SideOf(part, direction); side != Side::Wall)
        found.push_back({part, whole, side == Side::Up});
  }
  return found;
}

SeenCount CountSeen(const FaceGraph& graph, const gp_Dir& direction) {
  constexpr std::size_t OfTurning = 3;  // parts, as a rule
  std::vector<Side> sides;
  for (int face = 0; face < graph.NbFaces(); ++face) sides.push_back(SideOf(graph.Face(face), direction));
  Groups groups(graph.NbFaces());
  // Linked faces that look the same way make one end; a link without a second face has nothing to
  // join.
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && sides[link.first] == sides[link.second]) groups.Join(link.first, link.second);
  SeenCount count;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (sides[face] == Side::Wall) continue;
    count.parts += sides[face] == Side::Mixed ? OfTurning : 1;
    // A group is counted once, at the face that stands for it, and a mixed face always as one.
    // Three linked faces that look up and one mixed face give 6 parts and 2 ends.
    count.ends += sides[face] == Side::Mixed || groups.Find(face) == face;
  }
  return count;
}

namespace {

// A border of a part, as it is seen along the direction.
class Rim {
 public:
  Rim(const TopoDS_Edge& edge, const gp_Ax3& frame) : _Curve(edge), _Frame(frame) {
    for (int i = 0; i <= Steps; ++i) _Box.Add(_Places[i] = At(double(i) / Steps));
    const gp_Pnt2d half((_Places[0].XY() + _Places[Steps].XY()) / 2);
    // How far the middle of the line is from the middle between its ends. A full circle of radius
    // 5 has both ends in one place, so its bend is 10 and its length counts as 20, although its
    // chord is 0.
    _Bend = _Places[Steps / 2].Distance(half);
    _Length = std::max(_Places[0].Distance(_Places[Steps]), 2 * _Bend);
    // The line may bulge out between the nine places, so the box grows with the bend as well as by
    // the tolerance.
    _Box.Enlarge(Near + _Bend / Steps);
  }
  bool IsPoint() const { return _Length < LengthTolerance; }
  std::array<gp_Pnt2d, 2> Ends() const { return {_Places[0], _Places[Steps]}; }

  // For some way: that begins and ends where one of both does.
  bool RunsAlong(const Rim& other) const { return !_Box.IsOut(other._Box) && (EndsOn(other) || other.EndsOn(*this)); }

 private:
  static constexpr int Steps = 8;
  static constexpr double Near = 2 * LengthTolerance, Beside = 0.02;  // mm

  gp_Pnt2d At(double fraction) const {
    const double first = _Curve.FirstParameter(), last = _Curve.LastParameter();
    const gp_Vec place(_Frame.Location(), _Curve.Value(first + fraction * (last - first)));
    return {place * gp_Vec(_Frame.XDirection()), place * gp_Vec(_Frame.YDirection())};
  }
  // Looks a little inside of both ends, since borders that only share a corner must not count. At
  // a length of 10 mm that is a share of 0.002; very short ones stop at 0.4, so that the two
  // places stay apart. The length must not be 0, which is why Joining drops points first.
  bool EndsOn(const Rim& other) const {
    const double share = std::min(Beside / _Length, 0.4);
    return other.IsAt(At(share)) || other.IsAt(At(1 - share));
  }
  // Goes from cheap to exact: the box, then the straight pieces between the stored places, and the
  // curve itself only where these cannot decide.
  bool IsAt(const gp_Pnt2d& place) const {
    if (_Box.IsOut(place)) return false;
    int nearest = 0;
    double least = 1e100;  // to the lines between its places
    for (int i = 0; i < Steps; ++i) {
      const gp_Vec2d way(_Places[i], _Places[i + 1]), to(_Places[i], place);
      const double length = way.SquareMagnitude(), at = length > 0 ? std::clamp(way * to / length, 0., 1.) : 0;
      if (const double apart = (to - way * at).Magnitude(); apart < least) least = apart, nearest = i;
    }
    // Cut into 8 pieces, an even curve bends in each by about 1/64 of the whole. Taking 1/32
    // leaves room for uneven ones: a bend of 3.2 mm gives 0.1 mm.
    const double bend = _Bend / (Steps * Steps / 2.);  // between two of them
    // Beyond the tolerance and the bend together the place is off the line for certain, and with
    // hardly any bend the straight pieces are as good as the curve.
    if (least > Near + bend || bend <= Near / 10) return least <= Near;
    // From half a step before the nearest piece to half a step after it: for piece 3 from 2.5/8 to
    // 4.5/8. Each of the 25 rounds keeps two thirds, which leaves about 1/100000 of the curve.
    double low = std::max(nearest - 0.5, 0.) / Steps, high = std::min(nearest + 1.5, double(Steps)) / Steps;
    for (int i = 0; i < 25; ++i) {
      const double third = (high - low) / 3;
      if (At(low + third).Distance(place) < At(high - third).Distance(place))
        high -= third;
      else
        low += third;
    }
    return At((low + high) / 2).Distance(place) <= Near;
  }

  BRepAdaptor_Curve _Curve;
  gp_Ax3 _Frame;
  std::array<gp_Pnt2d, Steps + 1> _Places;
  Bnd_Box2d _Box;
  double _Length = 0, _Bend = 0;
};

// Which parts may be one end of a feature: its border is seen as one line that neither crosses nor touches itself.
class Joining {
  struct Border {
    Rim rim;
    std::array<int, 2> corners;
    int first, second = -1;  // parts that look the same way
    bool isPlain = false;    // it is seen as a line or an arc
  };
  using Pairs = std::vector<std::pair<int, int>>;

 public:
  // Neighbours are found by the very same edge, whatever its orientation. The first part that has
  // it makes a border and the second completes it. An edge between a part that looks up and one
  // that looks down gives two borders, each with one part. The parts are kept by reference and
  // must outlive this object.
  Joining(const std::vector<SeenPart>& parts, const gp_Dir& direction) : _Parts(parts) {
    const gp_Ax3 frame(gp::Origin(), direction);
    TopTools_DataMapOfShapeInteger known[2];  // of what looks down, and up
    for (int part = 0; part < static_cast<int>(parts.size()); ++part)
      for (const TopoDS_Edge& edge : EachEdge(parts[part].face)) {
        if (BRep_Tool::Degenerated(edge)) continue;
        auto& own = known[parts[part].isUp];
        if (own.IsBound(edge)) {
          Border& border = _Borders[own(edge)];
          border.second = part, border.isPlain = IsSeenPlain(edge, direction);
          continue;
        }
        const Rim rim(edge, frame);
        // An edge seen as a point has no length to run along anything, and it does not become a
        // border.
        if (rim.IsPoint()) continue;
        own.Bind(edge, static_cast<int>(_Borders.size()));
        _Borders.push_back({rim, {CornerAt(rim.Ends()[0]), CornerAt(rim.Ends()[1])}, part});
      }
    FindAlike();
  }

  // Each round joins from scratch with all pairs known so far and then looks for new conflicts in
  // the larger grouping. Pairs in `apart` never get into one group again, so a round without a
  // conflict adds nothing and ends the search.
  SeenEnds Find() const {
    constexpr int MostRounds = 16;
    Pairs apart = StandingOverEachOther();
    SeenEnds ends = Joined(apart);
    for (int i = 0; i < MostRounds; ++i) {
      const std::size_t before = apart.size();
      AddOverlapping(ends.most, apart), AddTouching(ends.most, apart);
      if (apart.size() == before) break;
      ends = Joined(apart);
    }
    return ends;
  }

 private:
  int CornerAt(const gp_Pnt2d& place) {
    for (std::size_t i = 0; i < _Corners.size(); ++i)
      if (_Corners[i].Distance(place) <= SameCorner) return static_cast<int>(i);
    _Corners.push_back(place);
    return static_cast<int>(_Corners.size()) - 1;
  }

  // At the foot and at the top of one wall, for example.
  void FindAlike() {
    // Only parts that look the same way can share an end, so borders of opposite sides are not
    // compared.
    for (int i = 0; i < static_cast<int>(_Borders.size()); ++i)
      for (int k = 0; k < i; ++k)
        if (_Parts[_Borders[i].first].isUp == _Parts[_Borders[k].first].isUp &&
            _Borders[i].rim.RunsAlong(_Borders[k].rim))
          _Alike.emplace_back(k, i);
  }

  // First free forms with those beside them, unless a line or an arc parts them: nothing then has to be cut where free
  // walls lie on each other.
  SeenEnds Joined(const Pairs& apart) const {
    Groups joined(_Parts.size());
    // Takes groups, not parts: they stay separate if any pair in `apart` has one part in each,
    // even where the two that meet here have no quarrel.
    const auto mayJoin = [&](int one, int other) {
      return one != other && std::ranges::none_of(apart, [&](const auto& pair) {
               return std::minmax({joined.Find(pair.first), joined.Find(pair.second)}) == std::minmax({one, other});
             });
    };
    std::vector<bool> isFree;
    for (const SeenPart& part : _Parts) isFree.push_back(FormOf(part.face).kind == SurfaceKind::Free);
    // A group counts as free once a free part is in it, so each join can open the way for another.
    // With A free beside B, and B beside C, A and B join first and C then follows, if no plain
    // border or pair in `apart` forbids it.
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (const Border& border : _Borders) {
        if (border.second < 0 || border.isPlain) continue;
        const int one = joined.Find(border.first), other = joined.Find(border.second);
        if ((!isFree[one] && !isFree[other]) || !mayJoin(one, other)) continue;
        joined.Join(one, other);
        isFree[joined.Find(one)] = true, isDone = false;
      }
    }
    // Kept as a copy before joining goes on across plain borders. Where a pair in `apart` stops a
    // chain of joins, the order of the borders decides which side a part between them falls to.
    const Groups least = joined;
    for (const Border& border : _Borders)
      if (border.second >= 0 && mayJoin(joined.Find(border.first), joined.Find(border.second)))
        joined.Join(border.first, border.second);
    return {least, joined};
  }

  // A border without a second part stays on the outline however the parts are grouped, so these
  // conflicts are known before the first join. The two floors of a step are such a case: both have
  // an edge at the wall between them, seen as the same line.
  Pairs StandingOverEachOther() const {
    Pairs found;
    for (const auto& [i, k] : _Alike)
      if (const Border& one = _Borders[i], &other = _Borders[k];
          one.second < 0 && other.second < 0 && one.first != other.first)
        found.emplace_back(one.first, other.first);
    return found;
  }
  // Where the border of a group comes back on itself.
  void AddOverlapping(Groups& joined, Pairs& apart) const {
    // Gives the part of the group whose outline this border is on, or -1 where the group has both
    // sides of it, so that it lies inside, or neither.
    const auto ownOf = [&](const Border& border, int group) {
      const bool isOne = joined.Find(border.first) == group;
      const bool isOther = border.second >= 0 && joined.Find(border.second) == group;
      return isOne == isOther ? -1 : isOne ? border.first : border.second;
    };
    for (const auto& [i, k] : _Alike)
      for (const int part : {_Borders[i].first, _Borders[i].second}) {
        if (part < 0) continue;
        const int group = joined.Find(part), first = ownOf(_Borders[i], group), second = ownOf(_Borders[k], group);
        // Both borders are on the outline of one group and run along each other, so the outline
        // would touch itself: their parts have to go into different ends.
        if (first >= 0 && second >= 0 && first != second) apart.emplace_back(first, second);
      }
  }

  // Where the border of a group comes back to one of its corners: the parts on either side of that.
  void AddTouching(Groups& joined, Pairs& apart) const {
    std::map<std::pair<int, int>, std::vector<const Border*>> at;  // a group and a corner
    for (const Border& border : _Borders)
      for (const int corner : border.corners) {
        // A border inside a group is entered once and one between two groups in both. A closed
        // border has the same corner twice and is entered twice, as it comes in and goes out
        // there.
        at[{joined.Find(border.first), corner}].push_back(&border);
        if (border.second >= 0 && joined.Find(border.second) != joined.Find(border.first))
          at[{joined.Find(border.second), corner}].push_back(&border);
      }
    for (const auto& [place, borders] : at) {
      const int group = place.first;
      std::map<int, int> own;  // the parts there, each with one that it hangs together with
      const auto isIn = [&](int part) { return part >= 0 && joined.Find(part) == group; };
      const auto find = [&](int part) {
        while (own[part] != part) part = own[part];
        return part;
      };
      int open = 0;
      for (const Border* border : borders) {
        for (const int part : {border->first, border->second})
          if (isIn(part)) own.emplace(part, part);
        // An inner border ties its two parts together at this corner; any other one is on the
        // outline and counts as open.
        if (isIn(border->first) && isIn(border->second))
          own[find(border->first)] = find(border->second);
        else
          ++open;
      }
      // A simple outline passes a corner once, with two open borders. Two squares that meet only
      // at a corner give four, and as no inner border ties them together there, they are set
      // apart.
      if (open <= 2) continue;
      for (const auto& [one, its] : own)
        for (const auto& [other, others] : own)
          if (one < other && find(one) != find(other)) apart.emplace_back(one, other);
    }
  }

  const std::vector<SeenPart>& _Parts;
  std::vector<gp_Pnt2d> _Corners;
  std::vector<Border> _Borders;
  Pairs _Alike;  // borders that run along each other
};

}  // namespace

SeenEnds EndsOf(const std::vector<SeenPart>& parts, const gp_Dir& direction) {
  return Joining(parts, direction).Find();
}

}  // namespace kernel
