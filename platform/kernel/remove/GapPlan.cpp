#include "GapPlan.h"

#include <BndLib_Add3dCurve.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopTools_MapOfShape.hxx>

#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Bow = GapPlan::Bow;
using Link = GapPlan::Link;
using Stretch = ClosedGap::Stretch;
using Loop = GapRim::Loop;

constexpr int NONE = GapPlan::NONE;

// A flat face that is stored as a free form ends where its surface does, and could not grow.
TopoDS_Face OnPlane(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() < GeomAbs_BezierSurface || FormOf(face, GapTolerance).kind != SurfaceKind::Plane) return face;
  const gp_Pnt inside = InnerPoint(face);
  gp_Dir normal = OutwardNormal(face, inside);
  if (face.Orientation() == TopAbs_REVERSED) normal.Reverse();
  TopoDS_Face flat;
  BRep_Builder().MakeFace(flat, new Geom_Plane(inside, normal), BRep_Tool::Tolerance(face));
  return TopoDS::Face(flat.Oriented(face.Orientation()));
}

bool Pierces(const Stretch& stretch, const TopoDS_Face& face) {
  const bool isFree = IsFree(stretch.curve);  // the shorter, the faster
  const Handle(Geom_Curve) curve =
      isFree ? new Geom_TrimmedCurve(stretch.curve, stretch.from, stretch.to) : stretch.curve;
  for (double t : CrossingsOf(curve, WholeSurfaceOf(face))) {
    const bool inside = stretch.from < t && t < stretch.to &&
                        LengthBetween(stretch.curve, stretch.from, t) > GapTolerance &&
                        LengthBetween(stretch.curve, t, stretch.to) > GapTolerance;
    if (inside && LocateInFace(face, stretch.curve->Value(t)) < 0) return true;
  }
  return false;
}

class GapFaces {
 public:
  GapFaces(const GapRim& rim, const GapPlan& plan, bool& twists)
      : _Rim(rim), _Plan(plan), _Absorbers(plan.bows.size(), NONE), _Twists(twists) {}

  std::optional<ClosedGap> Make() {
    if (!MergeBows() || !MakeEdges() || !LeaveToOthers()) return {};
    ClosedGap closed;
    closed.history = new BRepTools_History;
    for (const std::set<int>& members : Groups()) {
      if (HaveVanished(members)) {
        for (int member : members) {
          closed.faces.push_back({member, {}});
          closed.history->Remove(_Rim.Face(member));
        }
        closed.losesFace = true;
        continue;
      }
      const TopoDS_Face face = MakeFace(members, closed.turnsFace);
      if (face.IsNull()) return {};
      for (int member : members) {
        closed.faces.push_back({member, member == *members.begin() ? face : TopoDS_Face()});
        closed.history->AddModified(_Rim.Face(member), face);
      }
    }
    for (const auto& ends : _Beyond)
      for (const TopoDS_Edge& old : ends)
        if (!old.IsNull()) closed.beside.push_back(old);
    closed.stretches = NewStretches();
    if (CrossEachOther(closed.stretches, closed.faces)) {
      _Twists = true;
      return {};
    }
    Record(*closed.history);
    if (!DropFlattened(closed)) return {};
    if (closed.losesFace) LookAtLostCorners(closed);
    return closed;
  }

 private:
  // Faces that the gap has pressed flat: the last two sides of a three-sided hole fold onto each other, and the hole is
  // gone. False when something else is still attached to them.
  bool DropFlattened(ClosedGap& closed) const {
    TopTools_MapOfShape flat, once;
    for (const auto& [index, face] : closed.faces)
      if (const double area = face.IsNull() ? 1 : AreaOf(face); area < GapTolerance * GapTolerance) {
        if (area < -GapTolerance * GapTolerance) return false;  // only holes are left of it
        flat.Add(face);
        for (const TopoDS_Edge& edge : EachEdge(face))
          if (!once.Add(edge)) once.Remove(edge);
      }
    if (flat.IsEmpty()) return true;
    if (!once.IsEmpty()) return false;
    TopTools_IndexedMapOfShape left;
    for (auto& [index, face] : closed.faces)
      if (flat.Contains(face)) {
        closed.history->Remove(_Rim.Face(index));
        face = {};
      } else if (!face.IsNull()) {
        TopExp::MapShapes(face, left);
      }
    for (size_t i = 0; i < _Edges.size(); i++) {
      const TopoDS_Edge &old = _Plan.bows[i].old, &edge = _Edges[_Absorbers[i] == NONE ? i : _Absorbers[i]];
      if (old.IsNull() || edge.IsNull() || left.Contains(edge)) continue;
      closed.history->Remove(old);
      for (const TopoDS_Vertex& vertex : EachVertex(old))
        if (!left.Contains(vertex)) closed.history->Remove(vertex);
    }
    return true;
  }

  // Whether edges go on at the corners of lost faces: those of removed ones, or any as one.
  void LookAtLostCorners(ClosedGap& closed) const {
    TopTools_MapOfShape come;
    for (const int removed : _Rim.Removed())
      for (const TopoDS_Shape& edge : closed.history->Generated(_Rim.Face(removed))) come.Add(edge);
    TopTools_IndexedDataMapOfShapeListOfShape edges;
    TopTools_IndexedMapOfShape corners;
    for (const auto& [index, face] : closed.faces)
      if (face.IsNull())
        TopExp::MapShapes(_Rim.Face(index), TopAbs_VERTEX, corners);
      else
        TopExp::MapShapesAndUniqueAncestors(face, TopAbs_VERTEX, TopAbs_EDGE, edges);
    const auto awayFrom = [](const TopoDS_Shape& corner, const TopoDS_Shape& edge) {
      const TopoDS_Edge along = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
      const bool atEnd = TopExp::LastVertex(along).IsSame(corner);
      const gp_Dir direction = TangentAt(along, ParameterAt(along, atEnd ? 1 : 0));
      return atEnd ? direction.Reversed() : direction;
    };
    for (int i = 1; i <= corners.Extent(); i++) {
      const TopoDS_Shape& corner = corners(i);
      const TopTools_ListOfShape* beside = edges.Seek(corner);
      if (!beside) continue;
      if (beside->Extent() == 2) closed.parted.push_back(corner);
      for (const TopoDS_Shape& edge : *beside)
        for (const TopoDS_Shape& other : *beside)
          if (come.Contains(edge) && !edge.IsSame(other) &&
              awayFrom(corner, edge).IsOpposite(awayFrom(corner, other), SmoothAngle))
            closed.endsMidway = true;
    }
  }

  // ---- Edges

  // Two bows that only a passing node parts become one; the second is absorbed by the first.
  bool MergeBows() {
    for (Bow& bow : _Plan.bows)
      for (int& node : bow.node) node = _Plan.Resolved(node);
    for (int node = 0; node < int(_Plan.nodes.size()); node++) {
      if (!_Plan.nodes[node].passing || _Plan.nodes[node].same != NONE) continue;
      std::vector<int> beside;
      for (int i = 0; i < int(_Plan.bows.size()); i++)
        if (_Absorbers[i] == NONE && (_Plan.bows[i].node[0] == node || _Plan.bows[i].node[1] == node))
          beside.push_back(i);
      if (beside.size() == 2 && !MergeBows(beside[0], beside[1], node)) return false;
    }
    return true;
  }

  bool MergeBows(int first, int second, int node) {
    Bow &a = _Plan.bows[first], &b = _Plan.bows[second];
    const int at = a.node[1] == node ? 1 : 0, far = b.node[0] == node ? 1 : 0;
    if (a.node[1 - at] == b.node[far]) return true;  // a closed edge stays in two
    auto t = ParameterOn(a.curve, b.curve->Value(b.t[far]), GapTolerance);
    if (!t) return false;
    if (const double period = PeriodOf(a.curve); period > 0) {
      while (at == 1 && *t < a.t[1]) *t += period;
      while (at == 1 && *t > a.t[1] + period) *t -= period;
      while (at == 0 && *t > a.t[0]) *t -= period;
      while (at == 0 && *t < a.t[0] - period) *t += period;
    }
    a.t[at] = *t;
    a.node[at] = b.node[far];
    _Absorbers[second] = first;
    return true;
  }

  const TopoDS_Vertex& VertexOf(int node) {
    GapPlan::Node& it = _Plan.nodes[node];
    if (it.old.IsNull()) BRep_Builder().MakeVertex(it.old, it.point, VertexSize);
    return it.old;
  }

  bool IsUnchanged(const Bow& bow) const {
    return !bow.old.IsNull() && _Plan.nodes[bow.node[0]].old.IsSame(TopExp::FirstVertex(bow.old)) &&
           _Plan.nodes[bow.node[1]].old.IsSame(TopExp::LastVertex(bow.old));
  }

  // An edge for each bow, in the direction of its curve; null for those that shrank away.
  bool MakeEdges() {
    for (size_t i = 0; i < _Plan.bows.size(); i++) {
      Bow& bow = _Plan.bows[i];
      TopoDS_Edge edge = bow.old;
      if (!bow.old.IsNull() && bow.node[0] == bow.node[1]) {
        edge.Nullify();
      } else if (_Absorbers[i] == NONE && !IsUnchanged(bow)) {
        if (bow.t[0] >= bow.t[1] || LengthBetween(bow.curve, bow.t[0], bow.t[1]) < GapTolerance) return false;
        BeginInFirstTurn(bow);
        edge = MakeEdge(bow);
        if (edge.IsNull()) return false;
      }
      _Edges.push_back(edge);
    }
    return true;
  }

  // A new edge may run back over another one beside it, as where a sharp corner reaches along a ledge up to a wall that
  // stands level with its side. There the ledge is gone: the longer edge ends where the other one does, and that lies
  // between the faces beyond.
  bool LeaveToOthers() {
    _Beyond.resize(_Plan.bows.size());
    for (size_t i = 0; i < _Plan.bows.size(); i++)
      for (const int end : {0, 1}) {
        if (_Absorbers[i] != NONE || _Edges[i].IsNull()) continue;
        Bow& bow = _Plan.bows[i];
        const TopoDS_Edge below = EdgeBelow(i, end);
        if (below.IsNull()) continue;
        const TopoDS_Vertex far = FarEndOf(below, VertexOf(bow.node[end]));
        AdmitDistance(below, bow);
        bow.t[end] = *PlaceOn(bow, BRep_Tool::Pnt(far));
        bow.node[end] = static_cast<int>(_Plan.nodes.size());
        _Plan.nodes.push_back({BRep_Tool::Pnt(far), far});
        _Edges[i] = MakeEdge(bow);
        if (_Edges[i].IsNull()) return false;
        _Beyond[i][end] = below;
      }
    return true;
  }

  // The faces beyond may miss each other a little.
  static void AdmitDistance(const TopoDS_Edge& edge, const Bow& bow) {
    const gp_Pnt middle = MiddlePoint(edge);
    const double off = 2 * middle.Distance(bow.curve->Value(*PlaceOn(bow, middle)));
    if (off < VertexSize) return;
    BRep_Builder().UpdateEdge(edge, off);
    for (const TopoDS_Vertex& end : EachVertex(edge)) BRep_Builder().UpdateVertex(end, off);
  }

  // In the turn in which the bow begins.
  static std::optional<double> PlaceOn(const Bow& bow, const gp_Pnt& point) {
    constexpr double Level = 1e-5;  // mm: files leave steps that are hardly higher
    auto t = ParameterOn(bow.curve, point, Level);
    if (const double period = PeriodOf(bow.curve); t && period > 0) *t -= period * std::floor((*t - bow.t[0]) / period);
    return t;
  }

  static TopoDS_Vertex FarEndOf(const TopoDS_Edge& edge, const TopoDS_Shape& near) {
    const TopoDS_Vertex first = TopExp::FirstVertex(edge);
    return first.IsSame(near) ? TopExp::LastVertex(edge) : first;
  }

  // A shorter edge of the same face that begins where the bow ends, and lies on it. Null where there is none.
  TopoDS_Edge EdgeBelow(size_t index, int end) {
    const Bow& bow = _Plan.bows[index];
    const TopoDS_Vertex& corner = VertexOf(bow.node[end]);
    const auto isInside = [&](const gp_Pnt& point) {
      const auto t = PlaceOn(bow, point);
      return t && bow.t[0] < *t && *t < bow.t[1] && bow.curve->Value(bow.t[1 - end]).Distance(point) > GapTolerance;
    };
    const auto isBelow = [&](const TopoDS_Edge& edge) {
      return !BRep_Tool::Degenerated(edge) &&
             std::ranges::any_of(EachVertex(edge), [&](const auto& it) { return it.IsSame(corner); }) &&
             isInside(BRep_Tool::Pnt(FarEndOf(edge, corner))) && isInside(MiddlePoint(edge));
    };
    const auto isBeside = [&](int face) { return face == bow.faces[0] || face == bow.faces[1]; };
    const auto isNew = [&](size_t i) { return !_Edges[i].IsSame(_Plan.bows[i].old); };
    for (size_t i = 0; i < _Plan.bows.size(); i++) {
      if (i == index || _Absorbers[i] != NONE || _Edges[i].IsNull() || (!isNew(i) && !isNew(index))) continue;
      if ((isBeside(_Plan.bows[i].faces[0]) || isBeside(_Plan.bows[i].faces[1])) && isBelow(_Edges[i]))
        return _Edges[i];
    }
    if (!isNew(index)) return {};
    for (const GapRim::Half& half : _Rim.Halves()) {
      const auto isSide = [&](const Bow& each) { return each.old.IsSame(half.edge); };
      if (!half.gone && isBeside(_Rim.Loops()[half.loop].face) && isBelow(half.edge) &&
          std::ranges::none_of(_Plan.bows, isSide))
        return half.edge;
    }
    return {};
  }

  // The kernel does not see that two faces meet in an arc of an ellipse when that begins before the first turn.
  static void BeginInFirstTurn(Bow& bow) {
    const double period = PeriodOf(bow.curve);
    if (period <= 0) return;
    const double turns = std::floor((bow.t[0] - bow.curve->FirstParameter()) / period + 1e-9);
    for (double& t : bow.t) t -= turns * period;
  }

  // An edge that runs a little beside its faces gets farther off where it goes on.
  static double OffOf(const Bow& bow) {
    const double before = bow.old.IsNull() ? 0 : BRep_Tool::Tolerance(bow.old);
    if (before <= VertexSize) return VertexSize;
    const double growth = LengthBetween(bow.curve, bow.t[0], bow.t[1]) / MeasureLength(bow.old).amount;
    return std::min(1.01 * before * std::max(growth, 1.), std::max(before, GapTolerance));
  }

  // Null when its curve leads past its ends.
  TopoDS_Edge MakeEdge(const Bow& bow) {
    const double off = OffOf(bow);
    const Handle(Geom_Curve) part = PartOf(bow.curve, bow.t[0], bow.t[1]);
    double range[] = {bow.t[0], bow.t[1]};
    if (part != bow.curve)  // it begins and ends at knots that are very near
      for (double& t : range) t = std::clamp(t, part->FirstParameter(), part->LastParameter());
    for (int end : {0, 1}) {
      const TopoDS_Vertex& vertex = VertexOf(bow.node[end]);
      BRep_Builder().UpdateVertex(vertex, off);
      const double gap = part->Value(range[end]).Distance(BRep_Tool::Pnt(vertex));
      if (gap > BRep_Tool::Tolerance(vertex) + 10 * GapTolerance) return {};
      if (gap > BRep_Tool::Tolerance(vertex)) BRep_Builder().UpdateVertex(vertex, gap * 1.01);
    }
    return EdgeAlong({part, range[0], range[1]}, VertexOf(bow.node[0]), VertexOf(bow.node[1]), off);
  }

  // ---- Borders

  std::vector<std::set<int>> Groups() const {  // faces around the gap; those that become one are together
    std::vector<std::set<int>> groups;
    const auto holder = [&](int face) {
      return std::find_if(groups.begin(), groups.end(), [&](auto& group) { return group.contains(face); });
    };
    for (const Loop& loop : _Rim.Loops())
      if (holder(loop.face) == groups.end()) groups.push_back({loop.face});
    for (const auto& [a, b] : _Plan.merged) {
      const auto into = holder(a), from = holder(b);
      if (into == from) continue;
      into->merge(*from);
      groups.erase(from);
    }
    return groups;
  }

  void Append(RunningEdges& border, int bow, TopAbs_Orientation orientation) const {
    if (_Absorbers[bow] != NONE || _Edges[bow].IsNull()) return;
    const int from = orientation == TopAbs_REVERSED ? 1 : 0;
    const auto addBeyond = [&](int end) {
      const TopoDS_Edge& old = _Beyond[bow][end];
      if (old.IsNull()) return;
      const bool leaves = TopExp::FirstVertex(old).IsSame(_Plan.nodes[_Plan.bows[bow].node[end]].old);
      border.push_back(TopoDS::Edge(old.Oriented(leaves == (end == from) ? TopAbs_REVERSED : TopAbs_FORWARD)));
    };
    addBeyond(from);
    border.push_back(TopoDS::Edge(_Edges[bow].Oriented(orientation)));
    addBeyond(1 - from);
  }

  // An edge that a border runs along to and fro is none of its own.
  static void DropRetraced(RunningEdges& border) {
    for (size_t i = 0; i < border.size() && border.size() > 2;) {
      const size_t next = (i + 1) % border.size();
      if (!border[i].IsSame(border[next]) || border[i].Orientation() == border[next].Orientation()) {
        i++;
        continue;
      }
      border.erase(border.begin() + std::max(i, next)), border.erase(border.begin() + std::min(i, next));
      i = 0;
    }
  }

  // The edge of the half as it is now.
  void Append(RunningEdges& border, const TopoDS_Edge& edge) const {
    for (int i = 0; i < int(_Plan.bows.size()) && !_Plan.bows[i].old.IsNull(); i++)
      if (_Plan.bows[i].old.IsSame(edge)) return Append(border, i, edge.Orientation());
    border.push_back(edge);
  }

  // Follows a border from a half or a cut end until it closes.
  bool Follow(int start, std::set<int>& seen, RunningEdges& border) const {
    const std::vector<GapRim::Half>& halves = _Rim.Halves();
    int at = start;
    do {
      if (!seen.insert(at).second) return false;
      if (at >= 0) Append(border, halves[at].edge);
      const auto link =
          std::find_if(_Plan.links.begin(), _Plan.links.end(), [&](const Link& link) { return link.from == at; });
      if (link != _Plan.links.end()) {
        for (const GapPlan::Piece& piece : link->pieces)
          Append(border, piece.bow, piece.forward ? TopAbs_FORWARD : TopAbs_REVERSED);
        at = link->to;
      } else if (at >= 0) {
        at = halves[at].next;
      }
      if (at == NONE || (at >= 0 && halves[at].gone)) return false;
    } while (at != start);
    return true;
  }

  // The new borders of faces that are one from now on. Nothing when one does not close.
  std::optional<std::vector<RunningEdges>> Borders(const std::set<int>& members) const {
    std::vector<int> starts;
    for (const Loop& loop : _Rim.Loops())
      for (int half = loop.first; half < loop.first + loop.count; half++)
        if (members.contains(loop.face) && !_Rim.Halves()[half].gone) starts.push_back(half);
    for (const Link& link : _Plan.links)
      if (members.contains(link.face)) starts.push_back(link.from);
    std::vector<RunningEdges> borders;
    std::set<int> seen;
    for (int start : starts) {
      if (seen.contains(start)) continue;
      RunningEdges border;
      if (!Follow(start, seen, border)) return {};
      DropRetraced(border);
      if (!border.empty()) borders.push_back(border);
    }
    return borders;
  }

  // ---- Faces

  // Whether the gap has taken all of them, as the sides of a rib under its slope.
  bool HaveVanished(const std::set<int>& members) const {
    const auto hasOneBorder = [&](int member) { return _Rim.Face(member).NbChildren() == 1; };
    const auto borders = Borders(members);
    return borders && borders->empty() && std::ranges::all_of(members, hasOneBorder);
  }

  bool IsNew(const TopoDS_Edge& edge) const {
    for (size_t i = 0; i < _Edges.size(); i++)
      if (!_Edges[i].IsNull() && _Edges[i].IsSame(edge)) return !edge.IsSame(_Plan.bows[i].old);
    return false;
  }

  // Bows may follow one curve to and fro, one of them perhaps all of it and others a half each, which the kernel's
  // check takes seconds to see. Where two are all of the border, the face is pressed flat.
  bool RunOverEachOther(const std::vector<RunningEdges>& borders) const {
    struct Run {
      TopoDS_Edge edge;
      gp_Pnt middle;
      Bnd_Box box;
      bool isNew = false;
    };
    std::vector<Run> runs;
    for (const RunningEdges& border : borders)
      for (const TopoDS_Edge& edge : border)
        if (!BRep_Tool::Degenerated(edge)) runs.push_back({edge, MiddlePoint(edge), BoxOf(edge), IsNew(edge)});
    const auto passes = [](const Run& one, const Run& other) {
      return !other.box.IsOut(one.middle) && ProjectOnEdge(other.edge, one.middle).distance < VertexSize;
    };
    for (auto one = runs.begin(); one != runs.end() && runs.size() > 2; ++one)
      for (auto other = one + 1; other != runs.end(); ++other)
        if ((one->isNew || other->isNew) && (passes(*one, *other) || passes(*other, *one))) return true;
    return false;
  }

  // The tracks of rounds lie a little beside their faces, and farther off where they become longer. False when they are
  // no rougher than before, or too far off.
  bool AdmitNewEdges(const TopoDS_Face& face) const {
    const auto roughnessOf = [](const TopoDS_Edge& edge) {
      return BRep_Tool::Tolerance(edge) + BRep_Tool::Tolerance(TopExp::FirstVertex(edge)) +
             BRep_Tool::Tolerance(TopExp::LastVertex(edge));
    };
    TopTools_MapOfShape seen;
    bool any = false;
    try {
      for (const TopoDS_Edge& edge : EachEdge(face)) {
        if (!seen.Add(edge) || !IsNew(edge)) continue;
        const double before = roughnessOf(edge);
        AdmitDeviation(edge);
        any = any || roughnessOf(edge) > before;
      }
    } catch (const KernelFailure&) {
      return false;
    }
    return any;
  }

  // `turnsFace` becomes true when the other side of a flat face bounds the solid now: a wall that stood back under a
  // rounded edge stands out under the sharp one.
  TopoDS_Face MakeFace(const std::set<int>& members, bool& turnsFace) const {
    const TopoDS_Face& first = _Rim.Face(*members.begin());
    if (!std::ranges::all_of(members, [&](int member) { return LookAlike(first, _Rim.Face(member)); })) return {};
    const auto borders = Borders(members);
    if (!borders) return {};
    if (RunOverEachOther(*borders)) {
      _Twists = true;
      return {};
    }
    std::vector<TopoDS_Shape> kept;
    for (int member : members)
      for (const TopoDS_Shape& wire : EachPart(_Rim.Face(member))) {
        const auto same = [&](const Loop& loop) { return loop.wire.IsSame(wire); };
        if (std::none_of(_Rim.Loops().begin(), _Rim.Loops().end(), same)) kept.push_back(wire);
      }
    const auto on = [&](const TopoDS_Shape& like) { return FaceWithBorders(TopoDS::Face(like), kept, *borders); };
    const TopoDS_Face like = OnPlane(_Rim.Face(*members.begin()));
    TopoDS_Face face = on(like);
    if (face.IsNull() || face.NbChildren() == 0) return {};
    if (kept.empty() && FormOf(like).kind == SurfaceKind::Plane && MeasureArea(face).amount < 0) {
      face = on(like.Reversed());
      turnsFace = true;
    }
    TopTools_MapOfShape old;
    for (const TopoDS_Shape& wire : kept) old.Add(wire);
    const auto isOld = [&](const TopoDS_Shape& wire) { return old.Contains(wire); };
    if (IsSound(face, isOld) || (AdmitNewEdges(face) && IsSound(face, isOld))) return face;
    _Twists = true;
    return {};
  }

  // ---- History

  void Record(BRepTools_History& history) const {
    TopTools_MapOfShape lasting;
    for (size_t i = 0; i < _Edges.size(); i++) {
      const Bow& bow = _Plan.bows[i];
      const TopoDS_Edge& edge = _Edges[_Absorbers[i] == NONE ? i : _Absorbers[i]];
      if (bow.old.IsNull()) {
        if (_Absorbers[i] == NONE) RecordSource(bow, edge, history);
      } else if (edge.IsNull()) {
        history.Remove(bow.old);
        continue;
      } else if (!edge.IsSame(bow.old)) {
        history.AddModified(bow.old, edge);
        const TopoDS_Face &left = _Rim.Face(bow.faces[0]), &right = _Rim.Face(bow.faces[1]);
        if (BRep_Tool::HasContinuity(bow.old, left, right))
          BRep_Builder().Continuity(edge, left, right, BRep_Tool::Continuity(bow.old, left, right));
      }
      for (const TopoDS_Vertex& vertex : EachVertex(edge)) lasting.Add(vertex);
      for (const TopoDS_Edge& old : _Beyond[i])
        if (!old.IsNull()) lasting.Add(TopExp::FirstVertex(old)), lasting.Add(TopExp::LastVertex(old));
    }
    for (int removed : _Rim.Removed()) {
      history.Remove(_Rim.Face(removed));
      for (const TopoDS_Edge& edge : EachEdge(_Rim.Face(removed))) {
        history.Remove(edge);
        for (const TopoDS_Vertex& vertex : EachVertex(edge))
          if (!lasting.Contains(vertex)) history.Remove(vertex);
      }
    }
  }

  // A new edge comes from the removed faces that lay between its two sides.
  void RecordSource(const Bow& bow, const TopoDS_Edge& edge, BRepTools_History& history) const {
    for (int removed : _Rim.Removed())
      if (_Rim.AreNeighbours(removed, bow.faces[0]) && _Rim.AreNeighbours(removed, bow.faces[1]))
        history.AddGenerated(_Rim.Face(removed), edge);
  }

  // ---- New edges

  std::vector<Stretch> NewStretches() const {
    std::vector<Stretch> stretches;
    const auto add = [&](const Bow& bow, double from, double to) {
      if (to - from < 1e-9 || LengthBetween(bow.curve, from, to) < 2 * GapTolerance) return;
      Stretch stretch{bow.curve, from, to, {}, {bow.faces[0], bow.faces[1]}};
      BndLib_Add3dCurve::Add(GeomAdaptor_Curve(bow.curve, from, to), 0, stretch.box);
      stretches.push_back(stretch);
    };
    for (size_t i = 0; i < _Plan.bows.size(); i++) {
      const Bow& bow = _Plan.bows[i];
      if (_Edges[i].IsNull() || _Absorbers[i] != NONE || _Edges[i].IsSame(bow.old)) continue;
      double first = bow.t[1], last = bow.t[1];  // where the old edge lies on the curve
      if (!bow.old.IsNull()) {
        const auto a = ParameterOn(bow.curve, BRep_Tool::Pnt(TopExp::FirstVertex(bow.old)), GapTolerance),
                   b = ParameterOn(bow.curve, BRep_Tool::Pnt(TopExp::LastVertex(bow.old)), GapTolerance);
        if (!a || !b || PeriodOf(bow.curve) > 0) continue;
        first = std::max(std::min(*a, *b), bow.t[0]);
        last = std::min(std::max(*a, *b), bow.t[1]);
      }
      add(bow, bow.t[0], first);
      add(bow, last, bow.t[1]);
    }
    return stretches;
  }

  // Whether the new faces run through each other: the plan is wrong then.
  static bool CrossEachOther(const std::vector<Stretch>& stretches,
                             const std::vector<std::pair<int, TopoDS_Face>>& faces) {
    for (const auto& [index, face] : faces) {
      if (face.IsNull()) continue;
      const Bnd_Box box = WideBoxOf(face);
      for (const Stretch& stretch : stretches)
        if (stretch.faces[0] != index && stretch.faces[1] != index && !box.IsOut(stretch.box) && Pierces(stretch, face))
          return true;
    }
    return false;
  }

  const GapRim& _Rim;
  GapPlan _Plan;
  std::vector<int> _Absorbers;  // the bow that each bow became part of
  std::vector<TopoDS_Edge> _Edges;
  std::vector<std::array<TopoDS_Edge, 2>> _Beyond;  // old edges at the ends of a bow, which was shortened by them
  bool& _Twists;
};

}  // namespace

std::optional<ClosedGap> MakeGapFaces(const GapRim& rim, const GapPlan& plan, bool& twists) {
  return GapFaces(rim, plan, twists).Make();
}

bool RunsThroughOthers(const FaceNet& net, const std::vector<int>& removed, const ClosedGap& closed) {
  Bnd_Box all;
  for (const Stretch& stretch : closed.stretches) all.Add(stretch.box);
  std::set<int> own(removed.begin(), removed.end());
  for (const auto& [face, by] : closed.faces) own.insert(face);
  for (int face = 0; face < net.NbFaces() && !all.IsVoid(); face++) {
    if (net.Face(face).IsNull() || own.contains(face)) continue;
    const Bnd_Box& box = net.BoxOf(face);
    if (box.IsOut(all)) continue;
    try {
      OCC_CATCH_SIGNALS
      for (const Stretch& stretch : closed.stretches)
        if (!box.IsOut(stretch.box) && Pierces(stretch, net.Face(face))) return true;
    } catch (const Standard_Failure& failure) {
      Heed(failure);
      return true;  // what cannot be compared is not known to be sound
    }
  }
  return false;
}

}  // namespace kernel
