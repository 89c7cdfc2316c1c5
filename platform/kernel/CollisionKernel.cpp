/*
 * Tells whether rebuilt faces now touch faces they share no corner with. ChangedRegions first
 * boxes, for each rebuilt face, the places where its edges have changed; FacesCollide takes these
 * boxes with the same map of old to new shapes, gathers the faces near them and compares them in
 * pairs. The tests run from cheap to costly, so that the exact distance is measured only for the
 * few pairs left.
 */
#include "CollisionKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRep_Tool.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <map>

namespace {

// The ends along X serve the sweep in FacesCollide; corners holds vertex numbers that are common
// to all candidates, so equal numbers mean a shared vertex.
struct Candidate {
  TopoDS_Face face;
  Bnd_Box box;
  double left = 0, right = 0;
  std::vector<int> corners;  // sorted
};

// An explorer would take several times as long.
void AddVertices(const TopoDS_Shape& shape, Bnd_Box& box) {
  if (shape.ShapeType() == TopAbs_VERTEX) return box.Add(BRep_Tool::Pnt(TopoDS::Vertex(shape)));
  // Orientation is left out, as it does not move a point; locations still apply.
  for (TopoDS_Iterator child(shape, false); child.More(); child.Next()) AddVertices(child.Value(), box);
}

void AddEdge(const TopoDS_Shape& edge, Bnd_Box& box) {
  if (!edge.IsNull()) BndLib_Add3dCurve::Add(BRepAdaptor_Curve(TopoDS::Edge(edge)), Precision::Confusion(), box);
}

// An edge that only got longer or shorter has changed at its ends.
void AddChange(const TopoDS_Edge& old, const TopoDS_Shape& next, Bnd_Box& region) {
  if (!next.IsNull()) {
    const BRepAdaptor_Curve before(old), after(TopoDS::Edge(next));
    // Both edges lie on the same infinite line, so only the ends can differ. One that ran from 0
    // to 10 and now runs to 12 adds just the stretch from 10 to 12.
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
  // Any other edge counts as changed over its whole length, in its old and its new place; one that
  // vanished has only the old.
  AddEdge(old, region);
  AddEdge(next, region);
}

// Exact enough for faces that do not bulge beyond their borders.
Bnd_Box BoxOfFace(const TopoDS_Face& face) {
  Bnd_Box box;
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  if (type != GeomAbs_Plane && type != GeomAbs_Cylinder && type != GeomAbs_Cone) {
    BRepBndLib::Add(face, box, false);
    return box;
  }
  // Degenerated edges, such as the tip of a cone, have no curve in space to take a box from.
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) AddEdge(edge.Current(), box);
  return box;
}

// Walks through the shorter list and searches the longer one, which must therefore be sorted.
bool Share(const std::vector<int>& few, const std::vector<int>& many) {
  if (few.size() > many.size()) return Share(many, few);
  return std::any_of(few.begin(), few.end(),
                     [&](int one) { return std::binary_search(many.begin(), many.end(), one); });
}

}  // namespace

Bnd_Box RoughBox(const TopoDS_Shape& shape) {
  Bnd_Box box;
  AddVertices(shape, box);
  // Vertices alone miss what bulges between them, so the box grows by 1.25 times its diagonal on
  // each side: 3 by 4 has a diagonal of 5 and gets 6.25.
  if (!box.IsVoid()) box.Enlarge(1.25 * std::sqrt(box.SquareExtent()));
  return box;
}

std::map<int, Bnd_Box> ChangedRegions(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                                      const std::set<int>& rebuilt) {
  std::map<int, Bnd_Box> regions;
  for (int face : rebuilt) {
    Bnd_Box& region = regions[face];
    for (int link : before.LinksOf(face)) {
      const TopoDS_Edge& old = before.Links()[link].edge;
      // An edge without an entry in the map is unchanged and adds nothing; if that holds for all,
      // the region stays void and meets no box.
      if (const TopoDS_Shape* now = next.Seek(old)) AddChange(old, *now, region);
    }
    region.Enlarge(Precision::Confusion());
  }
  return regions;
}

bool FacesCollide(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                  const std::map<int, Bnd_Box>& regions) {
  Bnd_Box everywhere;
  for (const auto& [face, region] : regions) everywhere.Add(region);

  std::vector<Candidate> near;
  TopTools_IndexedMapOfShape corners;
  for (int i = 0; i < before.NbFaces(); i++) {
    const TopoDS_Shape* now = next.Seek(before.Face(i));
    Candidate candidate;
    candidate.face = TopoDS::Face(now ? *now : before.Face(i));
    // Rebuilt faces always stay in. The others must pass the rough box first, which spares most
    // distant ones the curve boxes below.
    if (!now && RoughBox(candidate.face).IsOut(everywhere)) continue;
    candidate.box = BoxOfFace(candidate.face);
    if (!now && candidate.box.IsOut(everywhere)) continue;
    // Add returns the number a vertex already has, so neighbours get the same one. A corner met
    // through several edges is listed repeatedly, which does no harm.
    for (TopExp_Explorer corner(candidate.face, TopAbs_VERTEX); corner.More(); corner.Next())
      candidate.corners.push_back(corners.Add(corner.Current()));
    std::sort(candidate.corners.begin(), candidate.corners.end());
    candidate.left = candidate.box.CornerMin().X(), candidate.right = candidate.box.CornerMax().X();
    near.push_back(std::move(candidate));
  }
  std::sort(near.begin(), near.end(), [](const Candidate& a, const Candidate& b) { return a.left < b.left; });
  TopTools_DataMapOfShapeInteger regionOf;
  // Each face in regions needs an entry in the map, since Find throws without one.
  for (const auto& [face, region] : regions) regionOf.Bind(next.Find(before.Face(face)), face);

  const auto collide = [&](const Candidate& changed, const Candidate& other) {
    // Null for a face that was not rebuilt, which makes the pair fail from this side.
    const int* own = regionOf.Seek(changed.face);
    return own && !regions.at(*own).IsOut(other.box) && !Share(changed.corners, other.corners) &&
           BRepExtrema_DistShapeShape(changed.face, other.face).Value() < Precision::Confusion();
  };
  // With the faces sorted by their left ends, the inner loop can stop at the first that begins
  // beyond the right end of this one. Both orders are tried because each looks only at the region
  // of its first face.
  for (size_t i = 0; i < near.size(); i++)
    for (size_t j = i + 1; j < near.size() && near[j].left <= near[i].right; j++)
      if (!near[i].box.IsOut(near[j].box) && (collide(near[i], near[j]) || collide(near[j], near[i]))) return true;
  return false;
}
