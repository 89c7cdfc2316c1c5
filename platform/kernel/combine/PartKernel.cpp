#include "PartKernel.h"

#include <Geom_Plane.hxx>
#include <TopTools_MapOfShape.hxx>
#include <ranges>

#include "CompoundKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

constexpr int WORTH_IT = 2;  // how many times the faces of the part the solid must have

Bnd_Box RoughBoxOf(const TopoDS_Shape& wire) {
  Bnd_Box box;
  for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
    if (BRep_Tool::Degenerated(edge)) continue;
    box.Add(MiddlePoint(edge));
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) box.Add(BRep_Tool::Pnt(end));
  }
  if (!box.IsVoid()) box.Enlarge(std::sqrt(box.SquareExtent()) / 4);  // arcs bulge
  return box;
}

bool Encloses(const Bnd_Box& outer, const Bnd_Box& inner) {
  return !outer.IsOut(inner.CornerMin()) && !outer.IsOut(inner.CornerMax());
}

// Borders of a plane lie on any other one that takes its place; those of other surfaces know their own alone.
bool HoldsSameBorders(const TopoDS_Face& face, const TopoDS_Face& old) {
  TopLoc_Location place, oldPlace;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place), before = BRep_Tool::Surface(old, oldPlace);
  if (face.Orientation() != old.Orientation()) return false;
  if (surface == before && place == oldPlace) return true;
  const auto plane = Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(face));
  const auto planeBefore = Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(old));
  return !plane.IsNull() && !planeBefore.IsNull() && plane->Position().Direct() == planeBefore->Position().Direct() &&
         plane->Position().Direction().IsEqual(planeBefore->Position().Direction(), SameDirection) &&
         plane->Pln().Distance(planeBefore->Location()) < VertexSize;
}

class Part {
 public:
  Part(const FaceGraph& graph, const Bnd_Box& region) : _Graph(graph), _Region(region) {
    std::vector<int> near;
    for (int face = 0; face < graph.NbFaces(); face++)
      if (Read(face)) near.push_back(face);
    Spread(near);
    while (Spread(BeyondNeededHoles())) {
    }
  }

  int NbFaces() const { return int(_Faces.size()); }

  SolidPart Make() {
    for (int face : _Faces) _Thinned[face] = Thinned(face);
    TopoDS_Shell shell = ShellOf(std::views::values(_Thinned));
    shell.Closed(Standard_True);
    TopoDS_Solid solid;
    BRep_Builder().MakeSolid(solid);
    BRep_Builder().Add(solid, shell);
    return {solid, [this](const TopoDS_Face& face) {
              const auto found = _Thinned.find(_Graph.FindFace(face));
              return found == _Thinned.end() ? TopoDS_Face() : found->second;
            }};
  }

  // The whole solid with the changed part in the place of the old one.
  std::optional<KernelResult> PutBack(const TopoDS_Shape& whole, const KernelResult& change) {
    NCollection_DataMap<TopoDS_Shape, TopoDS_Face, TopTools_ShapeMapHasher> now;  // as the new shell uses them
    for (const TopoDS_Face& face : EachFace(change.shape)) now.Bind(face, face);
    const TopTools_MapOfShape old = OldCells(CompoundOf(std::views::values(_Thinned)), TopAbs_EDGE, *change.history);

    KernelResult result;  // from faces to their thinned selves, through the change, and to the completed ones
    const Handle(BRepTools_History) completion = new BRepTools_History;
    std::vector<TopoDS_Face> faces;
    for (int i = 0; i < _Graph.NbFaces(); i++)
      if (!_Faces.contains(i)) faces.push_back(_Graph.Face(i));
    for (const auto& [index, face] : _Thinned) {
      if (now.UnBind(face)) {  // as it was
        faces.push_back(_Graph.Face(index));
        continue;
      }
      if (!face.IsSame(_Graph.Face(index))) result.history->AddModified(_Graph.Face(index), face);
      const TopTools_ListOfShape& images = change.history->Modified(face);
      if (images.Extent() != 1 && HasLeftHoles(index)) return {};  // which piece has them?
      for (const TopoDS_Shape& image : images) {
        const TopoDS_Face* used = now.Seek(image);
        if (!used) continue;  // merged with another one that has been here
        const TopoDS_Face completed = Completed(index, *used, old);
        if (completed.IsNull()) return {};
        if (!completed.IsSame(image)) completion->AddModified(image, completed);
        now.UnBind(image);
        faces.push_back(completed);
      }
    }
    for (const TopoDS_Face& fresh : EachFace(change.shape))  // in a stable order
      if (now.IsBound(fresh)) faces.push_back(fresh);
    result.history->Merge(change.history);
    result.history->Merge(completion);

    TopoDS_Shell shell = ShellOf(faces);
    if (!BRep_Tool::IsClosed(shell)) return {};
    shell.Closed(Standard_True);
    result.shape = whole.EmptyCopied().Oriented(TopAbs_FORWARD);
    BRep_Builder().Add(result.shape, shell);
    return result;
  }

 private:
  struct Hole {  // an inner border of a face, outside the region
    int face = 0;
    TopoDS_Shape wire;
    std::vector<int> links = {};
    bool isNeeded = false;
  };

  // Finds the far holes of a face; true when the face itself reaches into the region.
  bool Read(int face) {
    std::vector<std::pair<TopoDS_Shape, Bnd_Box>> wires;
    size_t outer = 0;
    for (const TopoDS_Shape& wire : EachPart(_Graph.Face(face).Oriented(TopAbs_FORWARD))) {
      wires.push_back({wire, RoughBoxOf(wire)});
      if (wires.back().second.SquareExtent() > wires[outer].second.SquareExtent()) outer = wires.size() - 1;
    }
    for (size_t i = 0; i < wires.size(); i++) {
      if (i == outer || !wires[i].second.IsOut(_Region)) continue;
      Hole hole{face, wires[i].first};
      for (const TopoDS_Shape& edge : EachPart(hole.wire))
        if (const int link = _Graph.FindLink(edge); link >= 0) {
          hole.links.push_back(link);
          _HoleOf[{face, link}] = int(_Holes.size());
        }
      _Holes.push_back(hole);
    }
    return wires.empty() || !wires[outer].second.IsOut(_Region);  // a closed surface may have no borders
  }

  // Takes faces and all that hangs together with them, not counting what lies beyond far holes. False when nothing is
  // new.
  bool Spread(std::vector<int> waiting) {
    const size_t before = _Faces.size();
    while (!waiting.empty()) {
      const int face = waiting.back();
      waiting.pop_back();
      if (face < 0 || !_Faces.insert(face).second) continue;
      for (int link : _Graph.LinksOf(face)) {
        const auto hole = _HoleOf.find({face, link});
        if (hole == _HoleOf.end() || _Holes[hole->second].isNeeded) waiting.push_back(_Graph.Across(link, face));
      }
    }
    return _Faces.size() > before;
  }

  // A hole stays open when a face beyond it belongs to the part for another reason; then all of them do.
  std::vector<int> BeyondNeededHoles() {
    std::vector<int> beyond;
    for (Hole& hole : _Holes) {
      if (hole.isNeeded || !_Faces.contains(hole.face)) continue;
      std::vector<int> faces;
      for (int link : hole.links) {
        faces.push_back(_Graph.Across(link, hole.face));
        hole.isNeeded |= _Faces.contains(faces.back());
      }
      if (hole.isNeeded) beyond.insert(beyond.end(), faces.begin(), faces.end());
    }
    return beyond;
  }

  std::vector<TopoDS_Shape> LeftHoles(int face) const {
    std::vector<TopoDS_Shape> wires;
    for (auto it = _HoleOf.lower_bound({face, -1}); it != _HoleOf.end() && it->first.first == face; ++it) {
      const Hole& hole = _Holes[it->second];
      if (!hole.isNeeded && hole.links.front() == it->first.second) wires.push_back(hole.wire);
    }
    return wires;
  }
  bool HasLeftHoles(int face) const { return !LeftHoles(face).empty(); }

  TopoDS_Face Thinned(int index) const {
    const TopoDS_Face& face = _Graph.Face(index);
    TopTools_MapOfShape left;
    for (const TopoDS_Shape& wire : LeftHoles(index)) left.Add(wire);
    if (left.IsEmpty()) return face;
    TopoDS_Shape thinned = face.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD)))
      if (!left.Contains(wire)) BRep_Builder().Add(thinned, wire);
    return TopoDS::Face(thinned.Oriented(face.Orientation()));
  }

  // The changed face with the holes that were left out. Null when the change may have reached them.
  TopoDS_Face Completed(int index, const TopoDS_Face& face, const TopTools_MapOfShape& old) const {
    const std::vector<TopoDS_Shape> left = LeftHoles(index);
    if (left.empty()) return face;
    if (!HoldsSameBorders(face, _Graph.Face(index))) return {};
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (!old.Contains(edge) && !Encloses(_Region, BoxOf(edge))) return {};
    const BRep_Builder builder;
    TopoDS_Shape whole = face.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD))) builder.Add(whole, wire);
    for (const TopoDS_Shape& wire : left) builder.Add(whole, wire);
    return TopoDS::Face(whole.Oriented(face.Orientation()));
  }

  const FaceGraph& _Graph;
  Bnd_Box _Region;
  std::vector<Hole> _Holes;
  std::map<std::pair<int, int>, int> _HoleOf;  // by face and link
  std::set<int> _Faces;                        // of the part
  std::map<int, TopoDS_Face> _Thinned;
};

}  // namespace

static bool HasOneShell(const TopoDS_Shape& shape) {
  TopExp_Explorer shell(shape, TopAbs_SHELL);
  if (!shell.More()) return false;
  shell.Next();
  return !shell.More();
}

std::optional<KernelResult> ChangeWithin(const TopoDS_Shape& solid, const FaceGraph& graph, const Bnd_Box& region,
                                         const std::function<std::optional<KernelResult>(const SolidPart&)>& work) {
  if (solid.ShapeType() != TopAbs_SOLID || !HasOneShell(solid)) return {};
  Part part(graph, region);
  if (part.NbFaces() == 0 || part.NbFaces() * WORTH_IT > graph.NbFaces()) return {};
  const auto change = work(part.Make());
  return change && change->shape.ShapeType() == TopAbs_SOLID && HasOneShell(change->shape)
             ? part.PutBack(solid, *change)
             : std::nullopt;
}

}  // namespace kernel
