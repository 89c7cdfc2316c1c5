#include "SweepCheckKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>

#include "GainKernel.h"

namespace {

constexpr double GENEROUS = 3;  // faces may be larger on the way than at both ends

double WidestSection(const Bnd_Box& box) {
  const gp_XYZ extent = box.CornerMax().XYZ() - box.CornerMin().XYZ();
  return std::max({extent.X() * extent.Y(), extent.Y() * extent.Z(), extent.Z() * extent.X()});
}

double LongestWay(const TopoDS_Face& face, const FaceChange& change) {
  double way = 0;
  for (TopExp_Explorer it(face, TopAbs_VERTEX); it.More(); it.Next()) {
    const gp_Pnt corner = BRep_Tool::Pnt(TopoDS::Vertex(it.Current()));
    way = std::max(way, corner.Distance(change.carry(corner)));
  }
  if (change.motion) return way;
  const gp_Pnt inside = PointAt(face, InnerParameter(face));  // a face may bulge between its corners
  return std::max(way, inside.Distance(change.carry(inside)));
}

}  // namespace

bool SweepIsPlausible(const TopoDS_Shape& before, const KernelResult& after, const FaceChanges& changes,
                      bool runIntoOthers) {
  if (changes.All().empty()) return true;
  const TopoDS_Face& first = changes.graph.Face(changes.All().begin()->first);
  const gp_Pnt2d inside = InnerParameter(first);
  const gp_Pln from(PointAt(first, inside), OutwardNormal(first, inside));
  const auto [gone, come] = FacesExchanged(before, after.shape);
  const Gain gain = GainBetween(gone, come, from);
  const double widest = runIntoOthers ? WidestSection(BoxOf(before)) : 0;
  double most = gain.uncertain;
  for (const auto& [index, change] : changes.All()) {
    const TopoDS_Face& face = changes.graph.Face(index);
    double area = widest;
    for (const TopoDS_Shape& image : after.history->Modified(face)) area += ShareOf(TopoDS::Face(image), from).area;
    most += GENEROUS * LongestWay(face, change) * std::max(area, ShareOf(face, from).area);
  }
  return std::abs(gain.amount) < most;
}

bool SweepIsPlausible(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<Sweep>& sweeps) {
  if (sweeps.empty()) return true;
  const TopoDS_Face& first = sweeps.front().face;
  const gp_Pnt2d inside = InnerParameter(first);
  const gp_Pln from(PointAt(first, inside), OutwardNormal(first, inside));
  const auto [gone, come] = FacesExchanged(before, after);
  const Gain gain = GainBetween(gone, come, from);
  const double widest = WidestSection(BoxOf(before));
  double longest = 0, area = 0;
  for (const auto& [face, way] : sweeps) {
    for (TopExp_Explorer it(face, TopAbs_VERTEX); it.More(); it.Next()) {
      const gp_Pnt corner = BRep_Tool::Pnt(TopoDS::Vertex(it.Current()));
      longest = std::max(longest, corner.Distance(corner.Transformed(way)));
    }
    area += std::abs(ShareOf(face, from).area);
  }
  return std::abs(gain.amount) < gain.uncertain + GENEROUS * longest * std::max(area, widest);
}

bool FlatFacesArrived(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<Sweep>& sweeps) {
  TopTools_IndexedMapOfShape old;  // the solid knows on which side of each face the material is
  TopExp::MapShapes(before, TopAbs_FACE, old);
  return std::all_of(sweeps.begin(), sweeps.end(), [&](const Sweep& sweep) {
    const BRepAdaptor_Surface surface(sweep.face, false);
    if (surface.GetType() != GeomAbs_Plane) return true;
    const gp_Pln aim = surface.Plane().Transformed(sweep.way);
    const int index = old.FindIndex(sweep.face);
    if (!index) return true;
    const gp_Pnt middle = PointAt(sweep.face, InnerParameter(sweep.face)), target = middle.Transformed(sweep.way);
    const gp_Dir outwards = OutwardNormal(TopoDS::Face(old(index)), middle).Transformed(sweep.way);
    // On a short way its middle cannot get lost.
    const bool isShort = middle.Distance(target) < 0.02 * std::sqrt(std::abs(ShareOf(sweep.face, aim).area));
    bool arrived = false;
    for (TopExp_Explorer it(after, TopAbs_FACE); it.More(); it.Next()) {
      const TopoDS_Face& face = TopoDS::Face(it.Current());
      const BRepAdaptor_Surface other(face, false);
      if (other.GetType() != GeomAbs_Plane || other.Plane().Distance(target) > LengthTolerance ||
          !other.Plane().Axis().IsParallel(aim.Axis(), 1e-5))
        continue;
      const bool isCovered = isShort && LocateInFace(face, target) <= 0;
      const bool sameSide = OutwardNormal(face, target) * outwards > 0;
      if (isCovered && !sameSide) return false;  // a wall without thickness
      arrived = arrived || (sameSide && (isCovered || !isShort));
    }
    return arrived;
  });
}

bool FewNewFacesAreSound(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  constexpr int MANY_BORDERS = 30, MANY_FACES = 300;
  const std::vector<TopoDS_Face> come = FacesExchanged(before, after).come;
  return come.size() > MANY_FACES || std::all_of(come.begin(), come.end(), [](const TopoDS_Face& face) {
           return face.NbChildren() > MANY_BORDERS || BRepCheck_Analyzer(face).IsValid();
         });
}
