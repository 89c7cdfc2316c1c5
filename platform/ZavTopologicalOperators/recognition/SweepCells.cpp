#include "SweepCells.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRep_Builder.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>
#include <map>
#include <numeric>
#include <set>

#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "VolumeOutline.h"

inline namespace kernel {

// With all of them at once.
static void Cut(BRepAlgoAPI_Splitter& cut, const TopoDS_Shape& solid, const TopTools_ListOfShape& tools) {
  TopTools_ListOfShape arguments;
  arguments.Append(solid);
  cut.SetArguments(arguments), cut.SetTools(tools);
  cut.SetNonDestructive(true);
  BuildInTime(cut);
  if (cut.HasErrors()) throw KernelFailure("the solid cannot be cut so often", {solid});
}

CutSolid CutApart(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces) {
  TopTools_ListOfShape tools;
  for (const CutSurface& surface : surfaces)
    for (const TopoDS_Face& face : FacesThrough(BoxOf(solid), surface)) tools.Append(face);
  BRepAlgoAPI_Splitter cut;
  Cut(cut, solid, tools);
  CutSolid made;
  TopTools_MapOfShape known;
  for (TopExp_Explorer piece(cut.Shape(), TopAbs_SOLID); piece.More(); piece.Next()) {
    made.pieces.push_back(piece.Current());
    for (const TopoDS_Face& face : FacesIn(piece.Current()))
      if (!known.Add(face)) made.walls.push_back(face);
  }
  return made;
}

SweepCells::SweepCells(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces,
                       const SweepNeighbourAt& neighbourAt) {
  Known known;
  for (const TopoDS_Face& face : FacesIn(solid)) {
    const auto [number, roles] = neighbourAt(face);
    known.faces.emplace_back(
        face, VolumeNet::Origin{static_cast<int>(_SurfaceOf.size()), VolumeNet::Outside - 1 - number, roles});
    _SurfaceOf.push_back(-1), _IsSliver.push_back(IsSliver(face));
  }
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(solid, TopAbs_EDGE, edges);
  for (int i = 1; i <= edges.Extent(); ++i) known.edges.push_back({edges(i), i, true});
  Cut(solid, surfaces, std::move(known));
}

SweepCells::SweepCells(const SweepCells& before, const std::vector<CutSurface>& surfaces)
    : _SurfaceOf(before._SurfaceOf), _IsSliver(before._IsSliver), _IsRound(before._IsRound) {
  const VolumeNet& net = before.Net();
  Known known;
  for (size_t i = 0; i < net.faces.size(); ++i)
    known.faces.emplace_back(net.faceShapes(static_cast<int>(i) + 1), net.faces[i].origin);
  for (size_t i = 0; i < net.edges.size(); ++i)
    if (net.edges[i].whole > 0)
      known.edges.push_back({net.edgeShapes(static_cast<int>(i) + 1), net.edges[i].whole, net.edges[i].isGiven});
  Cut(CompoundOf(before._Shapes), surfaces, std::move(known));
}

void SweepCells::Cut(const TopoDS_Shape& given, const std::vector<CutSurface>& surfaces, Known known) {
  TopTools_ListOfShape tools;
  const Bnd_Box box = BoxOf(given);
  const size_t nbBefore = _IsRound.size();
  for (const CutSurface& surface : surfaces) _IsRound.push_back(surface.kind == SurfaceKind::Cylinder);
  for (size_t i = 0; i < surfaces.size(); ++i) {
    const auto isSame = [&](const CutSurface& other) {
      return !other.part.IsNull() && SameSurface(other, surfaces[i]);
    };
    size_t first = i;
    if (!surfaces[i].part.IsNull()) first = std::find_if(surfaces.begin(), surfaces.end(), isSame) - surfaces.begin();
    for (const TopoDS_Face& face : FacesThrough(box, surfaces[i])) {
      tools.Append(face);
      known.faces.emplace_back(face, VolumeNet::Origin{static_cast<int>(_SurfaceOf.size())});
      _SurfaceOf.push_back(static_cast<int>(nbBefore + std::min(first, i))), _IsSliver.push_back(false);
    }
  }
  BRepAlgoAPI_Splitter cut;
  if (!tools.IsEmpty()) kernel::Cut(cut, given, tools);
  const auto imagesOf = [&](const TopoDS_Shape& shape) {
    TopTools_ListOfShape pieces;
    if (!tools.IsEmpty()) pieces = cut.Modified(shape);
    if (pieces.IsEmpty()) pieces.Append(shape);
    return pieces;
  };
  TopTools_DataMapOfShapeInteger knownAs;
  for (int i = 0; i < static_cast<int>(known.faces.size()); ++i)
    for (const TopoDS_Shape& piece : imagesOf(known.faces[i].first))
      if (!knownAs.IsBound(piece)) knownAs.Bind(piece, i);  // a surface along the skin of the solid adds nothing there
  for (TopExp_Explorer cell(tools.IsEmpty() ? given : cut.Shape(), TopAbs_SOLID); cell.More(); cell.Next()) {
    _Shapes.push_back(cell.Current());
    _Sizes.push_back(MeasureVolume(cell.Current()).amount);
  }
  _Net = std::make_unique<VolumeNet>(_Shapes, [&](const TopoDS_Face& face) {
    if (!knownAs.IsBound(face)) throw KernelFailure("the solid cannot be cut so often", {given});
    return known.faces[knownAs.Find(face)].second;
  });
  for (const auto& [shape, whole, isGiven] : known.edges)
    for (const TopoDS_Shape& piece : imagesOf(shape))
      if (const int edge = _Net->edgeShapes.FindIndex(piece); edge > 0)
        _Net->edges[edge - 1].whole = whole, _Net->edges[edge - 1].isGiven = isGiven && piece.IsSame(shape);
}

SweepCells::Joined SweepCells::Join(const Cells& cells, const std::function<int(int)>& behind) const {
  std::vector<TopoDS_Face> skin;
  std::map<int, std::vector<int>> facesAt;  // by edge
  for (const int cell : cells)
    for (const TopoDS_Face& face : FacesIn(_Shapes[cell])) {
      const int number = _Net->faceShapes.FindIndex(face) - 1, other = _Net->Across(number, cell);
      if (other >= 0 && std::binary_search(cells.begin(), cells.end(), other)) continue;
      skin.push_back(face);
      for (const int edge : _Net->faces[number].edges) facesAt[edge].push_back(number);
    }
  TopoDS_Solid solid;
  BRep_Builder().MakeSolid(solid);
  BRep_Builder().Add(solid, ShellOf(skin));
  std::vector<TopoDS_Shape> seams;
  for (const auto& [edge, around] : facesAt)
    if (around.size() == 2 && _Net->faces[around[0]].origin.whole == _Net->faces[around[1]].origin.whole &&
        behind(around[0]) == behind(around[1]) &&
        IsFlat(TopoDS::Face(_Net->faceShapes(around[0] + 1))))  // round ones would close
      seams.push_back(_Net->edgeShapes(edge + 1));
  constexpr size_t Many = 20;  // which can take the kernel too long
  KernelResult joined{solid};
  if (!seams.empty() && seams.size() <= Many) joined = Simplify(solid, SameSurfaceGap, seams);
  TopTools_DataMapOfShapeInteger numbers;
  for (const TopoDS_Face& face : skin)
    for (const TopoDS_Face& image : ImagesOf(std::vector{face}, *joined.history))
      numbers.Bind(image, _Net->faceShapes.FindIndex(face) - 1);
  return {joined.shape, [numbers](const TopoDS_Shape& face) { return numbers.Find(face); }};
}

int SweepCells::SurfaceOf(int face) const {
  return _SurfaceOf[_Net->faces[face].origin.whole];
}

double SweepCells::SizeOf(const Cells& volume) const {
  return std::accumulate(volume.begin(), volume.end(), 0., [&](double sum, int cell) { return sum + _Sizes[cell]; });
}
double SweepCells::SizeOfAll() const {
  return std::accumulate(_Sizes.begin(), _Sizes.end(), 0.);
}

std::vector<SweepCells::Way> SweepCells::WaysToCut(const Cells& volume) const {
  std::map<int, std::vector<int>> walls;  // by surface
  for (const int cell : volume)
    for (const int face : _Net->facesOf[cell])
      if (const int other = _Net->Across(face, cell);
          other > cell && std::binary_search(volume.begin(), volume.end(), other))
        walls[SurfaceOf(face)].push_back(face);
  std::map<std::vector<Cells>, bool> isRound;  // by parts
  for (const auto& [surface, faces] : walls) {
    isRound.emplace(Part(volume, faces), _IsRound[surface]);
    const std::vector<std::vector<int>> sections = FindSections(faces);
    if (sections.size() > 1)
      for (const std::vector<int>& section : sections) isRound.emplace(Part(volume, section), _IsRound[surface]);
  }
  isRound.erase({volume});
  std::vector<Way> ways;
  for (const auto& [parts, alongCylinder] : isRound) ways.push_back({parts, alongCylinder});
  return ways;
}

std::vector<std::vector<int>> SweepCells::GroupsOfWalls(const std::vector<int>& volumeOf) const {
  std::map<int, std::vector<int>> ofSurface;
  std::map<std::pair<int, int>, std::vector<int>> ofPair;
  for (int face = 0; face < static_cast<int>(_Net->faces.size()); ++face) {
    const auto& [first, second] = _Net->faces[face].cells;
    if (second < 0 || volumeOf[first] == volumeOf[second]) continue;
    ofSurface[SurfaceOf(face)].push_back(face);
    ofPair[std::minmax(volumeOf[first], volumeOf[second])].push_back(face);
  }
  std::set<std::vector<int>> known;
  std::vector<std::vector<int>> groups;
  const auto add = [&](const std::vector<int>& walls) {
    if (known.insert(walls).second) groups.push_back(walls);
  };
  for (const auto& [surface, walls] : ofSurface) add(walls);
  for (const auto& [surface, walls] : ofSurface)
    for (const std::vector<int>& section : FindSections(walls)) add(section);
  for (const auto& [volumes, walls] : ofPair) add(walls);
  return groups;
}

std::vector<SweepCells::Cells> SweepCells::Part(const Cells& volume, const std::vector<int>& walls) const {
  const std::set<int> closed(walls.begin(), walls.end());
  std::vector<bool> isOpen(Count());
  for (const int cell : volume) isOpen[cell] = true;
  std::vector<Cells> parts;
  for (const int first : volume) {
    if (!isOpen[first]) continue;
    isOpen[first] = false;
    Cells& part = parts.emplace_back(1, first);
    for (size_t i = 0; i < part.size(); ++i)
      for (const int face : _Net->facesOf[part[i]]) {
        const int next = _Net->Across(face, part[i]);
        if (next < 0 || !isOpen[next] || closed.contains(face)) continue;
        isOpen[next] = false;
        part.push_back(next);
      }
    std::sort(part.begin(), part.end());
  }
  return parts;
}

// Parts of a surface that hang together.
std::vector<std::vector<int>> SweepCells::FindSections(const std::vector<int>& faces) const {
  Clusters joined(faces.size());
  std::map<int, int> firstAt;  // by edge
  for (int i = 0; i < static_cast<int>(faces.size()); ++i)
    for (const int edge : _Net->faces[faces[i]].edges) joined.Join(firstAt.emplace(edge, i).first->second, i);
  std::vector<int> numbers;
  std::vector<std::vector<int>> sections(joined.Number(numbers));
  for (size_t i = 0; i < faces.size(); ++i) sections[numbers[i]].push_back(faces[i]);
  return sections;
}

TopoDS_Shape SweepCells::SkinBetween(const std::vector<Cells>& volumes) const {
  std::vector<int> ownerOf(Count());
  for (size_t i = 0; i < volumes.size(); ++i)
    for (const int cell : volumes[i]) ownerOf[cell] = static_cast<int>(i);
  std::vector<TopoDS_Shape> walls, seams;
  using Wall = std::tuple<int, int, int>;    // of one surface, between two volumes
  std::map<int, std::vector<Wall>> wallsAt;  // by edge
  for (int face = 0; face < static_cast<int>(_Net->faces.size()); ++face) {
    const auto& [first, second] = _Net->faces[face].cells;
    if (second < 0 || ownerOf[first] == ownerOf[second]) continue;
    walls.push_back(_Net->faceShapes(face + 1).Oriented(TopAbs_FORWARD));
    const auto [least, most] = std::minmax(ownerOf[first], ownerOf[second]);
    for (const int edge : _Net->faces[face].edges)
      wallsAt[edge].push_back({_Net->faces[face].origin.whole, least, most});
  }
  for (const auto& [edge, around] : wallsAt)
    if (around.size() == 2 && around[0] == around[1]) seams.push_back(_Net->edgeShapes(edge + 1));
  const TopoDS_Shape skin = CompoundOf(walls);
  return seams.empty() ? skin : Simplify(skin, SameSurfaceGap, seams).shape;
}

}  // namespace kernel
