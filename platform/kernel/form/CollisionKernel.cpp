#include "CollisionKernel.h"

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Section.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <Geom_Line.hxx>

#include "Cells.h"
#include "EditEffort.h"
#include "FacePatches.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Candidate {
  int face = 0;
  TopoDS_Face now;
  Bnd_Box box;
  double left = 0, right = 0;
  std::vector<int> corners;              // numbers of the old vertices, sorted
  std::unique_ptr<FacePatches> patches;  // once they are needed
  bool isFreeForm = false;
};

// An arc may be nearly a whole circle, far from its ends.
void AddMiddle(const TopoDS_Edge& edge, Bnd_Box& box) {
  double first = 0, last = 0;
  TopLoc_Location location;
  const Handle(Geom_Curve)& curve = BRep_Tool::Curve(edge, location, first, last);
  if (!curve.IsNull() && curve->DynamicType() != STANDARD_TYPE(Geom_Line))
    box.Add(curve->Value((first + last) / 2).Transformed(location.Transformation()));
}

// Their ends and middles. An explorer would take several times as long.
void AddPlaces(const TopoDS_Shape& shape, Bnd_Box& box) {
  if (shape.ShapeType() == TopAbs_VERTEX) return box.Add(BRep_Tool::Pnt(TopoDS::Vertex(shape)));
  if (shape.ShapeType() == TopAbs_EDGE) AddMiddle(TopoDS::Edge(shape), box);
  for (TopoDS_Iterator child(shape, false); child.More(); child.Next()) AddPlaces(child.Value(), box);
}

void AddEdge(const TopoDS_Shape& edge, Bnd_Box& box) {
  if (!edge.IsNull()) BndLib_Add3dCurve::Add(BRepAdaptor_Curve(TopoDS::Edge(edge)), Precision::Confusion(), box);
}

// An edge that only got longer or shorter has changed at its ends.
void AddChange(const TopoDS_Edge& old, const TopoDS_Shape& next, Bnd_Box& region) {
  if (!next.IsNull()) {
    const BRepAdaptor_Curve before(old), after(TopoDS::Edge(next));
    if (before.GetType() == GeomAbs_Line && after.GetType() == GeomAbs_Line &&
        before.Line().Distance(after.Line().Location()) < 1e-9 &&
        before.Line().Direction().IsParallel(after.Line().Direction(), 1e-9)) {
      for (int end : {0, 1}) {
        const gp_Pnt from = BRep_Tool::Pnt(end ? TopExp::LastVertex(old) : TopExp::FirstVertex(old));
        const gp_Pnt to =
            BRep_Tool::Pnt(end ? TopExp::LastVertex(TopoDS::Edge(next)) : TopExp::FirstVertex(TopoDS::Edge(next)));
        if (from.Distance(to) > 1e-9) region.Add(from), region.Add(to);
      }
      return;
    }
  }
  AddEdge(old, region);
  AddEdge(next, region);
}

// Of a flat face whose holes lie within its outline.
Bnd_Box BoxOfOutline(const TopoDS_Face& flat, const RoughBoxes& boxes) {
  std::vector<std::pair<TopoDS_Shape, double>> borders;
  double widest = 0;
  for (const TopoDS_Shape& wire : EachPart(flat)) {
    borders.emplace_back(wire, boxes.Of(wire).SquareExtent());
    widest = std::max(widest, borders.back().second);
  }
  Bnd_Box box;
  for (const auto& [wire, extent] : borders)
    for (TopoDS_Iterator edge(wire); edge.More() && extent > widest / 4; edge.Next()) AddEdge(edge.Value(), box);
  return box;
}

// Exact enough for faces that do not bulge beyond their borders.
Bnd_Box BoxOfFace(const TopoDS_Face& face, const RoughBoxes& boxes) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  if (type == GeomAbs_Plane) return BoxOfOutline(face, boxes);
  if (type != GeomAbs_Cylinder && type != GeomAbs_Cone) return WideBoxOf(face);
  Bnd_Box box;
  for (const TopoDS_Edge& edge : EachEdge(face))
    if (!BRep_Tool::Degenerated(edge)) AddEdge(edge, box);
  return box;
}

bool Share(const std::vector<int>& few, const std::vector<int>& many) {
  if (few.size() > many.size()) return Share(many, few);
  return std::ranges::any_of(few, [&](int one) { return std::binary_search(many.begin(), many.end(), one); });
}

// Faces that have only just met.
bool ShareVertex(const TopoDS_Face& a, const TopoDS_Face& b) {
  const TopTools_IndexedMapOfShape corners = CellsIn(a, TopAbs_VERTEX);
  return std::ranges::any_of(EachVertex(b), [&](const TopoDS_Vertex& corner) { return corners.Contains(corner); });
}

// Whether corners of both lie in one place without being the same, as where a slit without width opens.
bool TouchInCorner(const TopoDS_Face& a, const TopoDS_Face& b) {
  for (const TopoDS_Vertex& one : EachVertex(a))
    for (const TopoDS_Vertex& other : EachVertex(b))
      if (BRep_Tool::Pnt(one).Distance(BRep_Tool::Pnt(other)) < Precision::Confusion()) return true;
  return false;
}

// Whether another face lies apart from a triangle, or from what is left of one without height.
bool IsApart(const TopoDS_Face& face, const std::array<gp_Pnt, 3>& corners) {
  BRepBuilderAPI_MakePolygon border;
  for (const gp_Pnt& corner : corners) border.Add(corner);
  border.Close();
  TopoDS_Shape triangle = border.Wire();
  const gp_Vec one(corners[0], corners[1]), other(corners[0], corners[2]);
  if (one.Crossed(other).Magnitude() > Precision::Confusion() * std::max(one.Magnitude(), other.Magnitude()))
    triangle = BRepBuilderAPI_MakeFace(border.Wire(), true);
  return NearestPoints(triangle, face).distance > Precision::Confusion();
}

// Whether no place lies inside of both flat faces.
bool ShareOnlyBorders(const TopoDS_Face& a, const TopoDS_Face& b) {
  BRepAlgoAPI_Common common(a, b);
  if (TopExp_Explorer(common.Shape(), TopAbs_FACE).More()) return false;
  BRepAlgoAPI_Section section(a, b);
  for (const TopoDS_Edge& edge : EachEdge(section.Shape())) {
    const gp_Pnt middle = MiddlePoint(edge);
    if (LocateInFace(a, middle) < 0 && LocateInFace(b, middle) < 0) return false;
  }
  return true;
}

Bnd_Box Roughly(Bnd_Box places) {
  if (!places.IsVoid()) places.Enlarge(1.25 * std::sqrt(places.SquareExtent()));
  return places;
}

Bnd_Box RoughBox(const FaceGraph& graph, int face) {
  Bnd_Box box;
  for (int link : graph.LinksOf(face)) {
    for (int corner : {graph.Links()[link].start, graph.Links()[link].end}) box.Add(graph.PointOf(corner));
    AddMiddle(graph.Edge(link), box);
  }
  return Roughly(box);
}

}  // namespace

Bnd_Box RoughBox(const TopoDS_Shape& shape) {
  Bnd_Box box;
  AddPlaces(shape, box);
  return Roughly(box);
}

const Bnd_Box& RoughBoxes::Of(const TopoDS_Shape& border) const {
  const auto [known, isNew] = _Known.try_emplace(border.TShape().get());
  if (isNew) known->second = RoughBox(border);
  return known->second;
}

std::map<int, Bnd_Box> ChangedRegions(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                                      const std::set<int>& rebuilt) {
  std::map<int, Bnd_Box> regions;
  for (int face : rebuilt) {
    Bnd_Box& region = regions[face];
    for (int link : before.LinksOf(face)) {
      const TopoDS_Edge& old = before.Edge(link);
      if (const TopoDS_Shape* now = next.Seek(old)) AddChange(old, *now, region);
    }
    region.Enlarge(Precision::Confusion());
  }
  return regions;
}

namespace {

// Pairs of faces that may have run into each other, at least one of which has changed beside the other.
class Collisions {
 public:
  Collisions(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next, const std::map<int, Bnd_Box>& regions,
             const RoughBoxes& boxes)
      : _Before(before), _Next(next), _Regions(regions) {
    FindNear(boxes);
  }

  bool HasAny() {
    for (size_t i = 0; i < _Near.size(); i++)
      for (size_t j = i + 1; j < _Near.size() && _Near[j].left <= _Near[i].right; j++)
        if (Collide(_Near[i], _Near[j]) && !TouchAsBefore(_Near[i], _Near[j])) return true;
    return false;
  }

 private:
  void FindNear(const RoughBoxes& boxes);
  bool Collide(Candidate& a, Candidate& b) const;
  bool ChangesNear(const Candidate& changed, const Candidate& other) const;
  bool AreApartWhereChanged(Candidate& changed, Candidate& other) const;
  bool IsApartFromBorders(const Candidate& changed, const Candidate& other) const;
  bool IsApartFromWay(const TopoDS_Edge& border, const TopoDS_Face& other) const;
  bool TouchAsBefore(const Candidate& a, const Candidate& b) const;

  const FaceGraph& _Before;
  const TopTools_DataMapOfShapeShape& _Next;
  const std::map<int, Bnd_Box>& _Regions;
  std::vector<Candidate> _Near;  // from left to right
};

// Faces that have changed, and those that reach into a region where others have.
void Collisions::FindNear(const RoughBoxes& boxes) {
  Bnd_Box everywhere;
  for (const auto& [face, region] : _Regions) everywhere.Add(region);
  for (int i = 0; i < _Before.NbFaces(); i++) {
    const bool changed = _Regions.contains(i);
    if (!changed && RoughBox(_Before, i).IsOut(everywhere)) continue;
    Candidate candidate;
    candidate.face = i;
    candidate.now = changed ? TopoDS::Face(_Next.Find(_Before.Face(i))) : _Before.Face(i);
    if (candidate.now.IsNull()) continue;
    candidate.box = BoxOfFace(candidate.now, boxes);
    if (!changed && candidate.box.IsOut(everywhere)) continue;
    candidate.isFreeForm = BRepAdaptor_Surface(candidate.now, false).GetType() >= GeomAbs_BezierSurface;
    for (int link : _Before.LinksOf(i))
      for (int corner : {_Before.Links()[link].start, _Before.Links()[link].end}) candidate.corners.push_back(corner);
    std::ranges::sort(candidate.corners);
    candidate.left = candidate.box.CornerMin().X(), candidate.right = candidate.box.CornerMax().X();
    _Near.push_back(std::move(candidate));
  }
  std::ranges::sort(_Near, [](const Candidate& a, const Candidate& b) { return a.left < b.left; });
}

bool Collisions::Collide(Candidate& a, Candidate& b) const {
  if (a.box.IsOut(b.box) || (!ChangesNear(a, b) && !ChangesNear(b, a)) || Share(a.corners, b.corners) ||
      ShareVertex(a.now, b.now))
    return false;
  for (Candidate* each : {&a, &b})
    if (!each->patches) each->patches = std::make_unique<FacePatches>(each->now);
  // For the flanks of a thread the kernel's search takes half a minute, and half a second beside a flat face.
  const int tests = a.isFreeForm && b.isFreeForm ? 20000 : a.isFreeForm || b.isFreeForm ? 5000 : 2000;
  if (a.patches->IsApartFrom(*b.patches, tests) || (AreApartWhereChanged(a, b) && AreApartWhereChanged(b, a)))
    return false;
  EditEffort::RefuseWhenSpent();
  return NearestPoints(a.now, b.now).distance < Precision::Confusion() &&
         !(TouchInCorner(_Before.Face(a.face), _Before.Face(b.face)) && TouchInCorner(a.now, b.now)) &&
         !(IsApartFromBorders(a, b) && IsApartFromBorders(b, a));
}

bool Collisions::ChangesNear(const Candidate& changed, const Candidate& other) const {
  const auto region = _Regions.find(changed.face);
  return region != _Regions.end() && !region->second.IsOut(other.box);
}

// The sides of a thread wind around each other all along the screw. Where such a face keeps its surface, it has only
// changed at its end.
bool Collisions::AreApartWhereChanged(Candidate& changed, Candidate& other) const {
  const auto found = _Regions.find(changed.face);
  if (found == _Regions.end()) return true;
  TopLoc_Location now, old;
  if (BRep_Tool::Surface(changed.now, now) != BRep_Tool::Surface(_Before.Face(changed.face), old) || now != old)
    return false;
  Bnd_Box region = found->second;
  region.Enlarge(0.1 * std::sqrt(region.SquareExtent()));  // what lies between the borders may bulge a little
  return changed.patches->IsApartWithin(region, *other.patches);
}

// A flat face that keeps its plane has changed only where its borders passed. Beside that it may touch others as it
// did in the file, as the lid of a hollow that has no thickness.
bool Collisions::IsApartFromBorders(const Candidate& changed, const Candidate& other) const {
  const auto isApart = [&](int link) { return IsApartFromWay(_Before.Edge(link), other.now); };
  return !_Regions.contains(changed.face) ||
         (OnSameSurface(changed.now, _Before.Face(changed.face)) && IsFlat(changed.now) &&
          std::ranges::all_of(_Before.LinksOf(changed.face), isApart));
}

// From what a straight border passed over on its way.
bool Collisions::IsApartFromWay(const TopoDS_Edge& border, const TopoDS_Face& other) const {
  const TopoDS_Shape* now = _Next.Seek(border);
  if (!now || now->IsSame(border)) return true;
  if (now->IsNull()) return false;
  const BRepAdaptor_Curve was(border), is(TopoDS::Edge(*now));
  if (was.GetType() != GeomAbs_Line || is.GetType() != GeomAbs_Line) return false;
  const gp_Pnt from = was.Value(was.FirstParameter()), to = was.Value(was.LastParameter());
  gp_Pnt nextFrom = is.Value(is.FirstParameter()), nextTo = is.Value(is.LastParameter());
  if (gp_Vec(from, to).Dot(gp_Vec(nextFrom, nextTo)) < 0) std::swap(nextFrom, nextTo);
  return IsApart(other, {from, to, nextTo}) && IsApart(other, {from, nextTo, nextFrom});
}

// Flat faces that touched in the file may go on touching, with nothing but their borders.
bool Collisions::TouchAsBefore(const Candidate& a, const Candidate& b) const {
  return IsFlat(a.now) && IsFlat(b.now) &&
         NearestPoints(_Before.Face(a.face), _Before.Face(b.face)).distance < Precision::Confusion() &&
         ShareOnlyBorders(a.now, b.now);
}

}  // namespace

bool FacesCollide(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                  const std::map<int, Bnd_Box>& regions, const RoughBoxes& boxes) {
  return Collisions(before, next, regions, boxes).HasAny();
}

}  // namespace kernel
