/*
 * Cuts a patch of faces out of a solid, lets a callback change it and puts the outcome back among
 * the untouched faces. Part collects the faces around the given edges, and Make builds an open
 * shell of them in which faces with many holes lose the far ones. PutBack restores those holes,
 * translates the history to the faces of the solid and checks that the shell closes. Make has to
 * run first, for it fills the maps that PutBack reads. An empty answer means that the change could
 * not be done locally.
 */
#include "PartKernel.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Plane.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <map>
#include <set>

namespace {

constexpr int MANY_WIRES = 8;   // a face with more is thinned out
constexpr int SMALL_SOLID = 3;  // how many times the part it must be

// Measures a wire by the ends and middles of its edges only, which is cheap enough for a face with
// very many holes.
Bnd_Box RoughBoxOf(const TopoDS_Shape& wire) {
  Bnd_Box box;
  for (TopoDS_Iterator edge(wire); edge.More(); edge.Next()) {
    if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Value()))) continue;
    box.Add(MiddlePoint(TopoDS::Edge(edge.Value())));
    for (TopoDS_Iterator end(edge.Value()); end.More(); end.Next())
      box.Add(BRep_Tool::Pnt(TopoDS::Vertex(end.Value())));
  }
  // A quarter of the diagonal is added on each side: points that span a diagonal of 8 give a
  // margin of 2.
  box.Enlarge(box.SquareExtent() > 0 ? std::sqrt(box.SquareExtent()) / 4 : 0);  // arcs bulge
  return box;
}

// Both boxes lie along the axes, so two opposite corners inside mean that the whole box is inside.
bool Encloses(const Bnd_Box& outer, const Bnd_Box& inner) {
  return !outer.IsOut(inner.CornerMin()) && !outer.IsOut(inner.CornerMax());
}

class Part {
 public:
  Part(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges, double reach) : _Graph(graph) {
    // Goes through the vertices, so faces that touch an edge at one end only are in the part as
    // well. A negative index stands for a side without a face.
    for (const TopoDS_Edge& edge : edges) {
      const Bnd_Box box = BoxOf(edge);
      _Region.Add(box);
      for (TopoDS_Iterator end(edge); end.More(); end.Next())
        for (int link : graph.LinksAt(TopoDS::Vertex(end.Value())))
          for (int face : {graph.Links()[link].first, graph.Links()[link].second})
            if (face >= 0) _Faces.insert(face);
    }
    _Region.Enlarge(reach);
  }

  size_t NbFaces() const { return _Faces.size(); }

  SolidPart Make() {
    const BRep_Builder builder;
    TopoDS_Shell skin;
    builder.MakeShell(skin);
    for (int face : _Faces) {
      _Thinned[face] = Thinned(face);
      builder.Add(skin, _Thinned[face]);
    }
    // Looks a face up by its index, since a thinned face is another object than the one in the
    // solid. A face outside the part gives a null face. The function refers to this Part and must
    // not outlive it.
    return {skin, [this](const TopoDS_Face& face) {
              const auto found = _Thinned.find(_Graph.FindFace(face));
              return found == _Thinned.end() ? TopoDS_Face() : found->second;
            }};
  }

  // The solid with the changed part in the place of the old one.
  std::optional<KernelResult> PutBack(const TopoDS_Shape& solid, const KernelResult& change) {
    KernelResult result;
    TopTools_MapOfShape taken, old;  // `old`: edges that were there, perhaps longer
    for (const auto& [index, face] : _Thinned)
      for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
        old.Add(edge.Current());
        for (const TopoDS_Shape& image : change.history->Modified(edge.Current())) old.Add(image);
      }
    std::map<int, TopoDS_Face> changed;
    for (const auto& [index, face] : _Thinned) {
      const TopTools_ListOfShape& images = change.history->Modified(face);
      // Neither changed nor removed: the index stays out of `changed`, so the face of the solid
      // goes back with all its holes. It counts as taken, or the loop over the new faces would add
      // the thinned one too.
      if (images.IsEmpty() && !change.history->IsRemoved(face)) {
        taken.Add(face);
        continue;
      }
      if (images.Extent() > 1 && _Left.contains(index)) return {};  // which piece has the holes?
      if (images.IsEmpty()) result.history->Remove(_Graph.Face(index));
      for (const TopoDS_Shape& image : images) {
        const TopoDS_Face whole = Completed(index, InShell(change.shape, image), old);
        if (whole.IsNull()) return {};
        result.history->AddModified(_Graph.Face(index), whole);
        taken.Add(image);
        _New.push_back(whole);
      }
      // Only the key matters: the old face with this index is left out of the new shell.
      changed[index] = {};
    }
    // What is left are faces that grew out of edges or vertices and have no old face behind them.
    for (TopExp_Explorer face(change.shape, TopAbs_FACE); face.More(); face.Next())
      if (!taken.Contains(face.Current())) _New.push_back(TopoDS::Face(face.Current()));
    CopyHistory(change, *result.history);

    const BRep_Builder builder;
    TopoDS_Shell shell;
    builder.MakeShell(shell);
    for (int i = 0; i < _Graph.NbFaces(); i++)
      if (!changed.contains(i)) builder.Add(shell, _Graph.Face(i));
    for (const TopoDS_Face& face : _New) builder.Add(shell, face);
    // Checks the edges themselves: when the work has altered the border of the part, some edge no
    // longer finds its partner in the untouched faces.
    if (!BRep_Tool::IsClosed(shell)) return {};
    shell.Closed(Standard_True);
    result.shape = solid.EmptyCopied().Oriented(TopAbs_FORWARD);
    builder.Add(result.shape, shell);
    return result;
  }

 private:
  // The face without the holes that lie outside the region.
  TopoDS_Face Thinned(int index) {
    const TopoDS_Face& face = _Graph.Face(index);
    if (face.NbChildren() <= MANY_WIRES) return face;
    std::vector<std::pair<TopoDS_Shape, Bnd_Box>> wires;
    double largest = 0;
    for (TopoDS_Iterator wire(face.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next()) {
      wires.push_back({wire.Value(), RoughBoxOf(wire.Value())});
      largest = std::max(largest, wires.back().second.SquareExtent());
    }
    TopoDS_Shape thinned = face.EmptyCopied().Oriented(TopAbs_FORWARD);
    // The wire with the largest box counts as the outer border and stays wherever it lies. Of 12
    // wires, one being the border and three holes near the region, the other eight are left out.
    for (const auto& [wire, box] : wires) {
      if (box.SquareExtent() >= largest || !box.IsOut(_Region)) {
        BRep_Builder().Add(thinned, wire);
      } else {
        _Left[index].push_back(wire);
      }
    }
    return TopoDS::Face(thinned.Oriented(face.Orientation()));
  }

  static TopoDS_Face InShell(const TopoDS_Shape& shape, const TopoDS_Shape& face) {  // as the shell uses it
    for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next())
      if (it.Current().IsSame(face)) return TopoDS::Face(it.Current());
    return {};
  }

  // The changed face with the holes that were left out. Null when the change reaches them.
  TopoDS_Face Completed(int index, const TopoDS_Face& face, const TopTools_MapOfShape& old) const {
    const auto left = _Left.find(index);
    if (face.IsNull() || left == _Left.end()) return face;
    TopLoc_Location place, oldPlace;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
    // The holes that were left out carry curves that belong to the old surface, so they fit only
    // on the same surface in the same place.
    if (surface != BRep_Tool::Surface(_Graph.Face(index), oldPlace) || place != oldPlace) return {};
    if (face.Orientation() != _Graph.Face(index).Orientation()) return {};
    TopoDS_Shape whole = face.EmptyCopied().Oriented(TopAbs_FORWARD);
    const BRep_Builder builder;
    for (TopoDS_Iterator wire(face.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next())
      builder.Add(whole, wire.Value());
    for (const TopoDS_Shape& wire : left->second) builder.Add(whole, wire);
    // A new edge beyond the region could run across one of the holes that the work never saw.
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
      if (!old.Contains(edge.Current()) && !Encloses(_Region, BoxOf(edge.Current()))) return {};
    return TopoDS::Face(whole.Oriented(face.Orientation()));
  }

  // What became of edges and vertices, and what grew out of all cells.
  void CopyHistory(const KernelResult& change, BRepTools_History& history) const {
    // Edges and vertices are shared with the solid and serve as their own keys. Faces may be
    // thinned copies, so their entries go to the face in the graph.
    TopTools_IndexedMapOfShape cells;
    for (const auto& [index, face] : _Thinned) {
      TopExp::MapShapes(face, cells);
      for (const TopoDS_Shape& child : change.history->Generated(face)) history.AddGenerated(_Graph.Face(index), child);
    }
    for (int i = 1; i <= cells.Extent(); i++) {
      const TopoDS_Shape& cell = cells(i);
      if (cell.ShapeType() != TopAbs_EDGE && cell.ShapeType() != TopAbs_VERTEX) continue;
      for (const TopoDS_Shape& image : change.history->Modified(cell)) history.AddModified(cell, image);
      for (const TopoDS_Shape& child : change.history->Generated(cell)) history.AddGenerated(cell, child);
      if (change.history->IsRemoved(cell)) history.Remove(cell);
    }
  }

  const FaceGraph& _Graph;
  std::set<int> _Faces;
  Bnd_Box _Region;
  // Holds each face of the part by its index, also those that kept all their wires.
  std::map<int, TopoDS_Face> _Thinned;
  std::map<int, std::vector<TopoDS_Shape>> _Left;  // holes left out
  std::vector<TopoDS_Face> _New;
};

}  // namespace

std::optional<KernelResult> ChangeNear(const TopoDS_Shape& solid, const FaceGraph& graph,
                                       const std::vector<TopoDS_Edge>& edges, double reach,
                                       const std::function<std::optional<KernelResult>(const SolidPart&)>& work) {
  TopExp_Explorer shell(solid, TopAbs_SHELL);
  // Steps over the first shell; if there is another one, the solid has a cavity or a second body,
  // and PutBack builds one shell only.
  if (shell.More()) shell.Next();
  if (shell.More() || solid.ShapeType() != TopAbs_SOLID) return {};
  Part part(graph, edges, reach);
  // A part of 10 faces needs a solid of at least 30.
  if (int(part.NbFaces()) * SMALL_SOLID > graph.NbFaces()) return {};
  const auto change = work(part.Make());
  return change ? part.PutBack(solid, *change) : std::nullopt;
}
