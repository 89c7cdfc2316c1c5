/*
 * Decides from topology and angles alone which sets of faces of a volume can serve as start and
 * target of a sweep. Building a Judge numbers the faces, edges and vertices and works out once how
 * far the faces turn at each edge and which faces have four sides. GetEnds, GetRidgedStarts and
 * GetStartsOpposite then propose sets, and CanSweep accepts or rejects a pair of them.
 * SweepsByTheRules tries the plain ends first and the more lenient starts later, and turns
 * accepted numbers back into faces of the body. Angles are kept in radians.
 */
#include "SweepRules.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <map>
#include <numbers>
#include <optional>
#include <set>

#include "FaceGraph.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"

namespace {

constexpr double Degree = std::numbers::pi / 180;
using Indices = std::set<int>;  // of faces, edges or vertices, from 1

// Finds the place on the face through the edge's curve in the parameters of the surface. The cross
// product of the derivatives follows the surface, not the face, so it is flipped on a reversed
// face. It has no direction where the derivatives vanish or are parallel, so the parameter must
// not lead to such a point.
gp_Vec OutwardNormal(const TopoDS_Face& face, const TopoDS_Edge& edge, double at) {
  double low, high;
  const gp_Pnt2d place = BRep_Tool::CurveOnSurface(edge, face, low, high)->Value(at);
  gp_Pnt point;
  gp_Vec u, v;
  BRepAdaptor_Surface(face, false).D1(place.X(), place.Y(), point, u, v);
  const gp_Vec normal = u.Crossed(v).Normalized();
  return face.Orientation() == TopAbs_REVERSED ? -normal : normal;
}

// The curve knows nothing of how the edge runs on its face, so a reversed edge flips the result.
// BendAt and FindSides take the signs of their angles from this.
gp_Vec Tangent(const TopoDS_Edge& edge, double at) {
  gp_Pnt point;
  gp_Vec tangent;
  BRepAdaptor_Curve(edge).D1(at, point, tangent);
  return edge.Orientation() == TopAbs_REVERSED ? -tangent : tangent;
}

class Judge {
 public:
  // The order matters: bends need the faces and the sides of each edge. An edge shared by two
  // faces has one number and two entries in _Sides. The seam of a closed face, such as a full
  // cylinder, also has two, both naming that same face.
  explicit Judge(const TopoDS_Shape& volume) {
    TopExp::MapShapes(volume, TopAbs_EDGE, _Edges);
    TopExp::MapShapes(volume, TopAbs_VERTEX, _Vertices);
    for (TopExp_Explorer each(volume, TopAbs_FACE); each.More(); each.Next()) faces.Add(each.Current());
    for (int face = 1; face <= faces.Extent(); ++face)
      for (TopExp_Explorer each(faces(face), TopAbs_EDGE); each.More(); each.Next()) {
        // A degenerated edge, as at the tip of a cone, is a point without a curve in space, so it
        // has no tangent to measure a bend with.
        if (BRep_Tool::Degenerated(TopoDS::Edge(each.Current()))) continue;
        const int edge = _Edges.FindIndex(each.Current());
        _EdgesOf[face].insert(edge);
        _Sides[edge].emplace_back(face, TopoDS::Edge(each.Current()));
      }
    for (const auto& [edge, sides] : _Sides) _Bend[edge] = BendAt(sides);
    for (int face = 1; face <= faces.Extent(); ++face) {
      // A gable wall with turns of 90, 90, 82, 16 and 82 degrees has five corners at the first
      // limit and so no sides. At the second, the 16 degrees no longer count and four sides
      // remain, with the ridge inside one of them.
      _Walls[face] = FindSides(face, 15 * Degree);
      if (_Walls[face].empty()) _Walls[face] = FindSides(face, 80 * Degree);
    }
  }

  // Compares only neighbouring faces, so the set as a whole may turn much further: two flat faces
  // at right angles with a tangent fillet between them are one set.
  Indices SmoothSetOf(int face) const {
    Indices set{face};
    for (std::vector<int> open{face}; !open.empty();) {
      const int from = open.back();
      open.pop_back();
      for (const int edge : _EdgesOf.at(from))
        if (std::abs(_Bend.at(edge)) < 1 * Degree && set.insert(Across(edge, from)).second)
          open.push_back(Across(edge, from));
    }
    return set;
  }

  // Smooth sets of faces, and each face alone where its set has several.
  std::vector<Indices> GetEnds() const {
    // Faces 1 and 4 in one smooth set give {1, 4}, {1} and {4}; a face without smooth neighbours
    // comes once.
    std::vector<Indices> ends;
    Indices done;
    for (int face = 1; face <= faces.Extent(); ++face) {
      if (done.count(face)) continue;
      const Indices set = SmoothSetOf(face);
      done.insert(set.begin(), set.end());
      ends.push_back(set);
      if (set.size() > 1)
        for (const int single : set) ends.push_back({single});
    }
    return ends;
  }

  // Each smooth set with what lies around it and looks nearly the same way; none where one of these is larger.
  std::vector<Indices> GetRidgedStarts() const {
    std::vector<Indices> starts;
    for (const Indices& first : GetEnds()) {
      const gp_XYZ way = AreaOf(first);
      Indices start = first, open = first;
      // Grows over edges however sharp, but measures each face against the direction of the first
      // set, so that the start cannot drift away step by step.
      while (!open.empty()) {
        const int from = *open.begin();
        open.erase(open.begin());
        for (const int edge : _EdgesOf.at(from))
          if (const int next = Across(edge, from); LooksAlong(next, way) && start.insert(next).second)
            open.insert(next);
      }
      // Measures the whole smooth set around a face, even if the start holds only part of it. The
      // margin lets the first set pass the comparison with itself, and with equals, in spite of
      // rounding.
      const auto isSmaller = [&](int face) { return AreaOf(SmoothSetOf(face)).Modulus() < way.Modulus() * (1 + 1e-9); };
      const auto looksAlong = [&](int face) { return LooksAlong(face, way); };
      // Without growth this would be a set that GetEnds gives already. The first set needs its own
      // check of direction, since growing tests only what is added.
      if (start.size() > first.size() && std::all_of(start.begin(), start.end(), isSmaller) &&
          std::all_of(first.begin(), first.end(), looksAlong))
        starts.push_back(start);
    }
    return starts;
  }

  // What hangs together and looks away from a target, as the slanted floor of a socket.
  std::vector<Indices> GetStartsOpposite(const Indices& target) const {
    // Groups for one target cannot overlap: the direction is fixed and each group takes in all it
    // can reach. Faces of a finished group are skipped, so it is not found twice.
    const gp_XYZ way = AreaOf(target).Reversed();
    std::vector<Indices> starts;
    Indices done;
    for (int first = 1; first <= faces.Extent(); ++first) {
      if (done.count(first) || !LooksAlong(first, way, 40)) continue;
      Indices start{first}, open{first};
      while (!open.empty()) {
        const int from = *open.begin();
        open.erase(open.begin());
        for (const int edge : _EdgesOf.at(from))
          if (const int next = Across(edge, from); LooksAlong(next, way, 40) && start.insert(next).second)
            open.insert(next);
      }
      done.insert(start.begin(), start.end());
      starts.push_back(start);
    }
    return starts;
  }

  // Treats both sets alike, so the answer holds in either direction. The walls are whatever faces
  // the two sets leave over, and a single unsuitable one rules out the pair.
  bool CanSweep(const Indices& start, const Indices& target) const {
    // This also drops overlapping pairs, such as a smooth set and one of its own faces.
    if (ShareVertex(start, target)) return false;
    const std::map<int, int> startLoops = FindLoops(start), targetLoops = FindLoops(target);
    // Only borders are tested here, so the ridges within a start may bend as they like.
    for (const auto& loops : {startLoops, targetLoops})
      for (const auto& [edge, loop] : loops)
        if (_Bend.at(edge) < 15 * Degree || _Bend.at(edge) > 165 * Degree) return false;
    Indices walls;
    for (int face = 1; face <= faces.Extent(); ++face) {
      if (start.count(face) || target.count(face)) continue;
      if (_Walls.at(face).empty()) return false;
      for (const int edge : _EdgesOf.at(face))
        if (_Bend.at(edge) > 170 * Degree) return false;
      walls.insert(face);
    }
    return !walls.empty() && DirectionsAgree(walls, startLoops, targetLoops) &&
           JoinLoops(walls, startLoops, targetLoops);
  }

  TopTools_IndexedMapOfShape faces;

 private:
  using Sides = std::vector<Indices>;  // the four sides of a wall; none for a face that can be no wall

  // Along the mean normal, from what the borders go around.
  gp_XYZ AreaOf(const Indices& set) const {
    // Sums half the cross products of successive points along the borders. For a square of side 10
    // with a corner at the origin, two edges give 0 and two give 50, so the length is 100. Edges
    // inside the set are run once each way and cancel, and holes subtract. Curved edges count as
    // 16 chords.
    constexpr int Steps = 16;
    gp_XYZ area;
    for (const auto& [edge, sides] : _Sides)
      for (const auto& [face, oriented] : sides) {
        if (!set.count(face)) continue;
        const BRepAdaptor_Curve curve(oriented);
        const double low = curve.FirstParameter(), step = (curve.LastParameter() - low) / Steps;
        const double sense = oriented.Orientation() == TopAbs_REVERSED ? -0.5 : 0.5;
        for (int i = 0; i < Steps; ++i)
          area += sense * curve.Value(low + i * step).XYZ().Crossed(curve.Value(low + (i + 1) * step).XYZ());
      }
    return area;
  }
  // Samples the normal in the middle of each edge, not inside the face. The normal has length one,
  // so the product is the length of way times the cosine between them. If way is zero, the strict
  // comparison fails for every edge.
  bool LooksAlong(int face, const gp_XYZ& way, double degrees = 56) const {
    const Indices& edges = _EdgesOf.at(face);
    return std::all_of(edges.begin(), edges.end(), [&](int edge) {
      const auto& sides = _Sides.at(edge);
      const TopoDS_Edge& oriented = (sides.front().first == face ? sides.front() : sides.back()).second;
      double low, high;
      BRep_Tool::Range(oriented, low, high);
      return OutwardNormal(TopoDS::Face(faces(face)), oriented, (low + high) / 2).XYZ() * way >
             std::cos(degrees * Degree) * way.Modulus();
    });
  }

  // On a seam both entries name the same face, so the answer is the face itself; searches stay
  // where they are and FindLoops sees no border there.
  int Across(int edge, int face) const {
    const auto& sides = _Sides.at(edge);
    return sides.front().first == face ? sides.back().first : sides.front().first;
  }

  // By how much the outward normal turns over an edge; positive on outer ones.
  double BendAt(const std::vector<std::pair<int, TopoDS_Edge>>& sides) const {
    // The edge as it runs on the first face gives the sign. On top of a block, the edge towards x
    // runs along y, and turning from z to x goes around y, so the bend is +90 degrees. A seam
    // compares a face with itself and gives 0.
    const auto& [face, edge] = sides.front();
    double low, high;
    BRep_Tool::Range(edge, low, high);
    const double at = (low + high) / 2;
    const auto normal = [&](int of) { return OutwardNormal(TopoDS::Face(faces(of)), edge, at); };
    return normal(face).AngleWithRef(normal(sides.back().first), Tangent(edge, at));
  }

  // Walks the border and starts a new side after each corner sharper than the limit. The sides
  // keep the order of the walk, so opposite ones are two apart, which DirectionsAgree relies on. A
  // full cylinder passes too: circle, seam, circle, seam.
  Sides FindSides(int index, double mostBend) const {
    TopoDS_Face face = TopoDS::Face(faces(index));
    std::vector<TopoDS_Edge> loop;
    int loops = 0;
    for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next(), ++loops)
      for (BRepTools_WireExplorer each(TopoDS::Wire(wire.Current()), face); each.More(); each.Next())
        loop.push_back(each.Current());
    if (loops != 1 || std::any_of(loop.begin(), loop.end(), BRep_Tool::Degenerated)) return {};
    Sides sides(1);
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const TopoDS_Edge &edge = loop[i], &next = loop[(i + 1) % loop.size()];
      // Gives the parameter where the edge begins or ends in its own sense: a reversed edge with
      // the range 0 to 10 ends at 0.
      const auto end = [](const TopoDS_Edge& of, bool last) {
        double low, high;
        BRep_Tool::Range(of, low, high);
        return last == (of.Orientation() != TopAbs_REVERSED) ? high : low;
      };
      const double turn =
          Tangent(edge, end(edge, true))
              .AngleWithRef(Tangent(next, end(next, false)), OutwardNormal(face, edge, end(edge, true)));
      sides.back().insert(_Edges.FindIndex(edge));
      if (turn < -mostBend) return {};
      if (turn > mostBend) sides.emplace_back();
    }
    sides.front().insert(sides.back().begin(), sides.back().end());  // the walk began somewhere on a side
    sides.pop_back();
    return sides.size() == 4 ? sides : Sides();
  }

  Indices VerticesOf(const TopoDS_Shape& shape) const {
    Indices vertices;
    for (TopExp_Explorer each(shape, TopAbs_VERTEX); each.More(); each.Next())
      vertices.insert(_Vertices.FindIndex(each.Current()));
    return vertices;
  }

  bool ShareVertex(const Indices& a, const Indices& b) const {
    Indices ofA;
    for (const int face : a) ofA.merge(VerticesOf(faces(face)));
    for (const int face : b)
      for (const int vertex : VerticesOf(faces(face)))
        if (ofA.count(vertex)) return true;
    return false;
  }

  // The border edges of a set of faces, each with the number of its loop.
  std::map<int, int> FindLoops(const Indices& set) const {
    // Zero marks an edge without a number yet; loops count from 1. Borders that touch in a vertex
    // become one loop. A plate's top with one hole gets two numbers.
    std::map<int, int> loops;
    for (const int face : set)
      for (const int edge : _EdgesOf.at(face))
        if (!set.count(Across(edge, face))) loops[edge] = 0;
    int number = 0;
    for (auto& [edge, loop] : loops) {
      if (loop) continue;
      loop = ++number;
      Indices reached = VerticesOf(_Edges(edge));
      for (bool grows = true; grows;) {
        grows = false;
        for (auto& [other, ofOther] : loops) {
          const Indices ends = VerticesOf(_Edges(other));
          if (ofOther || !std::any_of(ends.begin(), ends.end(), [&](int end) { return reached.count(end); })) continue;
          ofOther = number, grows = true;
          reached.insert(ends.begin(), ends.end());
        }
      }
    }
    return loops;
  }

  // Spreads the directions from the borders over the walls until nothing new turns up, and fails
  // at the first edge that would have to run both ways.
  bool DirectionsAgree(const Indices& walls, const std::map<int, int>& startLoops,
                       const std::map<int, int>& targetLoops) const {
    std::map<int, bool> runsAcross;
    std::vector<int> open;
    const auto note = [&](int edge, bool across) {
      const auto [known, isNew] = runsAcross.emplace(edge, across);
      if (isNew) open.push_back(edge);
      return known->second == across;
    };
    for (const auto& loops : {startLoops, targetLoops})
      for (const auto& [edge, loop] : loops) note(edge, true);
    while (!open.empty()) {
      const int edge = open.back();
      open.pop_back();
      for (const auto& [face, oriented] : _Sides.at(edge)) {
        if (!walls.count(face)) continue;
        const Sides& sides = _Walls.at(face);
        // Ends only because every edge of a wall lies on one of its sides; CanSweep has turned
        // away faces without sides before.
        int own = 0;
        while (!sides[own].count(edge)) ++own;
        // The edge's own side and the opposite one get its direction, the other two the contrary.
        // From side 3, side 1 differs by -2 and agrees, while side 0 differs by -3 and does not.
        for (int side = 0; side < 4; ++side)
          for (const int other : sides[side])
            if (!note(other, runsAcross.at(edge) == ((side - own) % 2 == 0))) return false;
      }
    }
    return true;
  }

  // Collects connected walls into groups and the loops that each group touches. A plate with two
  // holes has three loops at either end and three groups, one around the outside and one in each
  // hole.
  bool JoinLoops(const Indices& walls, const std::map<int, int>& startLoops,
                 const std::map<int, int>& targetLoops) const {
    Indices done, joinedStarts, joinedTargets;
    for (const int first : walls) {
      if (!done.insert(first).second) continue;
      Indices starts, targets;
      for (std::vector<int> open{first}; !open.empty();) {
        const int wall = open.back();
        open.pop_back();
        for (const int edge : _EdgesOf.at(wall)) {
          if (startLoops.count(edge)) starts.insert(startLoops.at(edge));
          if (targetLoops.count(edge)) targets.insert(targetLoops.at(edge));
          const int next = Across(edge, wall);
          if (walls.count(next) && done.insert(next).second) open.push_back(next);
        }
      }
      // A group that touches no border at one end, or two, fails, and so does a second group at a
      // border already taken.
      if (starts.size() != 1 || targets.size() != 1) return false;
      if (!joinedStarts.insert(*starts.begin()).second || !joinedTargets.insert(*targets.begin()).second) return false;
    }
    const auto count = [](const std::map<int, int>& loops) {
      Indices numbers;
      for (const auto& [edge, loop] : loops) numbers.insert(loop);
      return numbers.size();
    };
    return joinedStarts.size() == count(startLoops) && joinedTargets.size() == count(targetLoops);
  }

  TopTools_IndexedMapOfShape _Edges, _Vertices;
  std::map<int, Indices> _EdgesOf;
  std::map<int, std::vector<std::pair<int, TopoDS_Edge>>> _Sides;  // the faces of an edge, with its sense on each
  std::map<int, double> _Bend;
  std::map<int, Sides> _Walls;
};

}  // namespace

// A volume that no neighbour touches returns with the first pass that finds something. Otherwise
// all three passes add to the list, and the same sweep can appear twice, as when the last pass
// finds a plain end again.
std::vector<Sweep> SweepsByTheRules(const ZavBody* volume, const ZavListPtrZavBody& neighbours) {
  const Judge judge(ZavShapeOf(*volume));
  const auto faceOf = [&](int face) { return ZavCast<ZavFace>(ZavCellOf(*volume->GetFactory(), judge.faces(face))); };
  const auto facesOf = [&](const Indices& indices) {
    ZavListPtrZavFace faces;
    for (const int face : indices) faces.Append(faceOf(face));
    return faces;
  };
  // A target of two faces, one against a neighbour and one outside, has two entries behind it and
  // is refused. A single face passes in any case.
  const auto canBeTarget = [&](const Indices& end) {
    std::set<const ZavBody*> behind;  // null outside
    for (const ZavFace* face : facesOf(end)) {
      const auto holds = [&](const ZavBody* body) { return body != volume && body->Contains(face); };
      const auto found = std::find_if(neighbours.begin(), neighbours.end(), holds);
      behind.insert(found == neighbours.end() ? nullptr : *found);
    }
    return end.size() == 1 || behind.size() == 1;
  };
  std::vector<Sweep> sweeps;
  const std::vector<Indices> ends = judge.GetEnds();
  // Each pair is judged once for both directions, but which end may be the target is asked
  // separately.
  for (std::size_t i = 0; i < ends.size(); ++i)
    for (std::size_t j = i + 1; j < ends.size(); ++j) {
      if (!judge.CanSweep(ends[i], ends[j])) continue;
      if (canBeTarget(ends[j])) sweeps.push_back({facesOf(ends[i]), facesOf(ends[j])});
      if (canBeTarget(ends[i])) sweeps.push_back({facesOf(ends[j]), facesOf(ends[i])});
    }
  const auto touches = [&](int face) {
    return std::any_of(neighbours.begin(), neighbours.end(),
                       [&](const ZavBody* body) { return body != volume && body->Contains(faceOf(face)); });
  };
  bool isAlone = true;
  for (int face = 1; face <= judge.faces.Extent(); ++face) isAlone = isAlone && !touches(face);
  if (isAlone && !sweeps.empty()) return sweeps;
  for (const Indices& start : judge.GetRidgedStarts())
    for (const Indices& target : ends)
      if (canBeTarget(target) && judge.CanSweep(start, target)) sweeps.push_back({facesOf(start), facesOf(target)});
  if (isAlone && !sweeps.empty()) return sweeps;
  // These starts depend on the direction of the target, so they are sought anew for each one.
  for (const Indices& target : ends)
    for (const Indices& start : judge.GetStartsOpposite(target))
      if (canBeTarget(target) && judge.CanSweep(start, target)) sweeps.push_back({facesOf(start), facesOf(target)});
  return sweeps;
}
