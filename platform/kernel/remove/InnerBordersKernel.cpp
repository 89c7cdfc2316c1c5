/*
 * Removes groups of faces whose whole surroundings are inner borders of other faces, by dropping
 * these borders instead of intersecting anything. All groups are checked against the faces as they
 * were at the start, and the borders to drop are collected per face. Only then is the net changed:
 * first the groups go, then each face around them is rebuilt once, however many borders it has
 * lost.
 */
#include "InnerBordersKernel.h"

#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopoDS_Iterator.hxx>

#include "FaceBorderKernel.h"
#include "KernelBasics.h"

inline namespace kernel {

namespace {

// The borders of one face, and which of them go.
class Borders {
 public:
  explicit Borders(const TopoDS_Face& face) : _Face(face) {
    const TopoDS_Wire outer = BRepTools::OuterWire(TopoDS::Face(face.Oriented(TopAbs_FORWARD)));
    for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
      if (wire.Value().IsSame(outer)) _Outer = int(_Wires.size());
      // The map ignores the orientation of edges, so an edge taken from the neighbouring face is
      // found here, too.
      for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next()) _WireOf.Bind(edge.Value(), int(_Wires.size()));
      _Wires.push_back(wire.Value());
    }
    _Gone.resize(_Wires.size());
  }

  int WireOf(const TopoDS_Shape& edge) const { return _WireOf.IsBound(edge) ? _WireOf.Find(edge) : -1; }
  int NbEdges(int wire) const { return _Wires[wire].NbChildren(); }
  // Where no outer border was recognised, none counts as inner, and the groups beside this face
  // stay.
  bool IsInner(int wire) const { return _Outer >= 0 && wire >= 0 && wire != _Outer; }
  void Drop(int wire) { _Gone[wire] = true; }
  bool HasLostAny() const { return std::find(_Gone.begin(), _Gone.end(), true) != _Gone.end(); }

  TopoDS_Face Rest() const {
    std::vector<TopoDS_Shape> kept;
    for (size_t i = 0; i < _Wires.size(); i++)
      if (!_Gone[i]) kept.push_back(_Wires[i]);
    return FaceWithBorders(_Face, kept, {}, {});
  }

 private:
  TopoDS_Face _Face;
  std::vector<TopoDS_Shape> _Wires;
  std::vector<bool> _Gone;
  TopTools_DataMapOfShapeInteger _WireOf;
  int _Outer = -1;
};

}  // namespace

std::vector<bool> DropInnerBorders(FaceNet& net, const std::vector<std::vector<int>>& groups,
                                   BRepTools_History& history) {
  std::map<int, Borders> around;
  // The borders along which a group touches other faces; none when one of them would only be cut short.
  const auto bordersOf = [&](const std::vector<int>& group) {
    const std::set<int> removed(group.begin(), group.end());
    std::map<std::pair<int, int>, int> touched;  // edges of each border
    for (int face : group)
      for (TopExp_Explorer edge(net.Face(face), TopAbs_EDGE); edge.More(); edge.Next()) {
        const int other = net.Across(edge.Current(), face);
        if (removed.contains(other)) continue;
        if (other < 0) return decltype(touched)();
        const Borders& borders = around.try_emplace(other, net.Face(other)).first->second;
        const int wire = borders.WireOf(edge.Current());
        if (!borders.IsInner(wire)) return decltype(touched)();
        ++touched[{other, wire}];
      }
    // A border may go only if the group touches all of it. If a border has 4 edges and the group
    // touches 3, the counts differ and the whole group is left alone.
    for (const auto& [border, count] : touched)
      if (count != around.at(border.first).NbEdges(border.second)) return decltype(touched)();
    return touched;
  };

  std::vector<bool> gone;
  for (const std::vector<int>& group : groups) {
    const auto borders = bordersOf(group);
    // A group without any face around it has no borders either, and counts as not gone.
    gone.push_back(!borders.empty());
    for (const auto& [border, count] : borders) around.at(border.first).Drop(border.second);
  }
  for (size_t i = 0; i < groups.size(); i++) {
    if (!gone[i]) continue;
    for (int face : groups[i]) {
      for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
        for (TopExp_Explorer part(net.Face(face), type); part.More(); part.Next()) history.Remove(part.Current());
      net.Exchange(face, {});
    }
  }
  for (const auto& [face, borders] : around) {
    // A face around one group may belong to another that has just gone. It is empty by now and
    // must not come back.
    if (!borders.HasLostAny() || net.Face(face).IsNull()) continue;
    const TopoDS_Face rest = borders.Rest();
    // The history needs the old face, so this has to come before the exchange.
    history.AddModified(net.Face(face), rest);
    net.Exchange(face, rest);
  }
  return gone;
}

}  // namespace kernel
