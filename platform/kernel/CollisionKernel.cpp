#include "CollisionKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRep_Tool.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>

namespace {

struct Candidate {
  TopoDS_Face face;
  Bnd_Box box;
  double left = 0, right = 0;
  std::vector<int> corners;  // sorted
};

// Holds the face for certain when no border bends by more than three quarters of a circle.
Bnd_Box RoughBox(const TopoDS_Face& face) {
  Bnd_Box box;
  for (TopExp_Explorer vertex(face, TopAbs_VERTEX); vertex.More(); vertex.Next())
    box.Add(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())));
  if (!box.IsVoid()) box.Enlarge(1.25 * std::sqrt(box.SquareExtent()));
  return box;
}

void AddEdge(const TopoDS_Shape& edge, Bnd_Box& box) {
  if (!edge.IsNull()) BndLib_Add3dCurve::Add(BRepAdaptor_Curve(TopoDS::Edge(edge)), Precision::Confusion(), box);
}

bool Share(const std::vector<int>& few, const std::vector<int>& many) {
  if (few.size() > many.size()) return Share(many, few);
  return std::any_of(few.begin(), few.end(), [&](int one) { return std::binary_search(many.begin(), many.end(), one); });
}

}  // namespace

bool FacesCollide(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next, const std::set<int>& rebuilt) {
  std::map<int, Bnd_Box> regions;  // in which the rebuilt faces have changed
  Bnd_Box everywhere;
  for (int face : rebuilt) {
    Bnd_Box& region = regions[face];
    for (int link : before.LinksOf(face)) {
      const TopoDS_Edge& old = before.Links()[link].edge;
      const TopoDS_Shape* now = next.Seek(old);
      if (!now) continue;
      AddEdge(old, region);
      AddEdge(*now, region);
    }
    everywhere.Add(region);
  }

  std::vector<Candidate> near;
  TopTools_IndexedMapOfShape corners;
  for (int i = 0; i < before.NbFaces(); i++) {
    const TopoDS_Shape* now = next.Seek(before.Face(i));
    Candidate candidate;
    candidate.face = TopoDS::Face(now ? *now : before.Face(i));
    if (!now && RoughBox(candidate.face).IsOut(everywhere)) continue;
    BRepBndLib::Add(candidate.face, candidate.box, false);
    if (!now && candidate.box.IsOut(everywhere)) continue;
    for (TopExp_Explorer corner(candidate.face, TopAbs_VERTEX); corner.More(); corner.Next())
      candidate.corners.push_back(corners.Add(corner.Current()));
    std::sort(candidate.corners.begin(), candidate.corners.end());
    candidate.left = candidate.box.CornerMin().X(), candidate.right = candidate.box.CornerMax().X();
    near.push_back(std::move(candidate));
  }
  std::sort(near.begin(), near.end(), [](const Candidate& a, const Candidate& b) { return a.left < b.left; });
  TopTools_DataMapOfShapeInteger regionOf;
  for (const auto& [face, region] : regions) regionOf.Bind(next.Find(before.Face(face)), face);

  const auto collide = [&](const Candidate& changed, const Candidate& other) {
    const int* own = regionOf.Seek(changed.face);
    return own && !regions[*own].IsOut(other.box) && !Share(changed.corners, other.corners) &&
           BRepExtrema_DistShapeShape(changed.face, other.face).Value() < Precision::Confusion();
  };
  for (size_t i = 0; i < near.size(); i++)
    for (size_t j = i + 1; j < near.size() && near[j].left <= near[i].right; j++)
      if (!near[i].box.IsOut(near[j].box) && (collide(near[i], near[j]) || collide(near[j], near[i]))) return true;
  return false;
}
