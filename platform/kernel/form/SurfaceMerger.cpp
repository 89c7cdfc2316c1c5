#include "SurfaceMerger.h"

#include <BRep_CurveRepresentation.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <Geom_ElementarySurface.hxx>
#include <numbers>

#include "ShapeBasics.h"
#include "StoredCurves.h"
#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

constexpr double Turn = 2 * std::numbers::pi;

// How many whole turns the second face lies beyond the first one, in the parameters of their round surfaces.
gp_XY TurnsBetween(const TopoDS_Edge& edge, const TopoDS_Face& one, const TopoDS_Face& other) {
  TopLoc_Location place;
  const Handle(Geom_Surface) first = BRep_Tool::Surface(one, place), second = BRep_Tool::Surface(other, place);
  if (first == second || first->DynamicType() != second->DynamicType() ||
      !first->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) || !first->IsUPeriodic())
    return {0, 0};
  const auto middleOn = [&](const TopoDS_Face& face) {
    double from = 0, to = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, from, to);
    return image.IsNull() ? gp_XY() : image->Value((from + to) / 2).XY();
  };
  const gp_XY way = middleOn(other) - middleOn(one);
  return {std::round(way.X() / Turn), first->IsVPeriodic() ? std::round(way.Y() / Turn) : 0};
}

void ShiftImage(const TopoDS_Edge& edge, const Handle(Geom_Surface) & surface, const TopLoc_Location& place,
                const gp_XY& turns) {
  double from = 0, to = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, surface, place, from, to);
  if (image.IsNull()) return;
  const auto moved = Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(turns * Turn)));
  BRep_Builder().UpdateEdge(edge, moved, surface, place, BRep_Tool::Tolerance(edge));
  BRep_Builder().Range(edge, surface, place, from, to);
}

using Around = TopTools_IndexedDataMapOfShapeListOfShape;  // faces around an edge

// Shifts the images of a face's borders, and those of neighbours that share them.
void Shift(const Around& around, const TopoDS_Face& face, const gp_XY& turns) {
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
  std::vector<TopoDS_Shape> faces{face};
  TopTools_MapOfShape known, shifted;
  known.Add(face);
  for (size_t i = 0; i < faces.size(); i++)
    for (const TopoDS_Edge& edge : EachEdge(faces[i])) {
      if (!shifted.Add(edge)) continue;
      ShiftImage(edge, surface, place, turns);
      for (const TopoDS_Shape& next : around.FindFromKey(edge))
        if (TopLoc_Location other; BRep_Tool::Surface(TopoDS::Face(next), other) == surface && known.Add(next))
          faces.push_back(next);
    }
}

// Two borders of a face that meet, and how many turns the second one's image lies beyond the first one's there.
struct Joint {
  TopoDS_Edge first, second;
  gp_XY turns;
};

// None where the face closes in itself: a seam lies at two places.
std::vector<Joint> JointsOf(const TopoDS_Face& face) {
  std::vector<Joint> joints;
  NCollection_IndexedDataMap<TopoDS_Shape, std::vector<std::pair<TopoDS_Edge, gp_XY>>, TopTools_ShapeMapHasher> ends;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    double from = 0, to = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, from, to);
    if (image.IsNull() || BRep_Tool::IsClosed(edge, face)) return {};
    TopoDS_Vertex start, end;
    TopExp::Vertices(edge, start, end);
    for (const auto& [vertex, parameter] : {std::pair(start, from), std::pair(end, to)}) {
      if (!ends.Contains(vertex)) ends.Add(vertex, {});
      ends.ChangeFromKey(vertex).emplace_back(edge, image->Value(parameter).XY());
    }
  }
  for (const auto& met : ends)
    if (met.size() == 2) {  // not so at the tip of a cone
      const gp_XY way = (met[1].second - met[0].second) / Turn;
      joints.push_back({met[0].first, met[1].first, {std::round(way.X()), std::round(way.Y())}});
    }
  return joints;
}

// From border to border, as the faces on the surface share them.
void CloseBorders(const Handle(Geom_Surface) & surface, const std::vector<Joint>& joints) {
  NCollection_DataMap<TopoDS_Shape, std::vector<std::pair<TopoDS_Edge, gp_XY>>, TopTools_ShapeMapHasher> beside;
  for (const Joint& joint : joints)
    for (const auto& [one, other, way] :
         {std::tuple(joint.first, joint.second, joint.turns), std::tuple(joint.second, joint.first, -joint.turns)}) {
      if (!beside.IsBound(one)) beside.Bind(one, {});
      beside(one).emplace_back(other, way);
    }
  NCollection_DataMap<TopoDS_Shape, gp_XY, TopTools_ShapeMapHasher> shifts;
  for (const Joint& joint : joints) {
    if (shifts.IsBound(joint.first)) continue;
    std::vector<TopoDS_Edge> edges{joint.first};
    shifts.Bind(joint.first, {0, 0});
    for (size_t i = 0; i < edges.size(); i++)
      for (const auto& [next, way] : beside(edges[i]))
        if (!shifts.IsBound(next)) shifts.Bind(next, shifts(edges[i]) - way), edges.push_back(next);
    const auto isAs = [&](const TopoDS_Edge& one) {
      return std::ranges::count_if(edges, [&](const auto& each) { return shifts(each).IsEqual(shifts(one), 0.5); });
    };
    const gp_XY most = shifts(*std::ranges::max_element(edges, {}, isAs));  // they stay where they are
    for (const TopoDS_Edge& edge : edges)
      if (const gp_XY shift = shifts(edge) - most; shift.SquareModulus() > 0)
        ShiftImage(edge, surface, TopLoc_Location(), shift);
  }
}

void CloseBorders(const TopoDS_Shape& shape) {
  std::map<Handle(Geom_Surface), std::vector<Joint>> round;
  for (const TopoDS_Face& face : EachFace(shape)) {
    TopLoc_Location place;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
    if (!surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) || !surface->IsUPeriodic() || !place.IsIdentity())
      continue;
    std::vector<Joint>& joints = round[surface];
    for (const Joint& joint : JointsOf(face)) joints.push_back(joint);
  }
  for (const auto& [surface, joints] : round)
    if (std::ranges::any_of(joints, [](const Joint& joint) { return joint.turns.SquareModulus() > 0; }))
      CloseBorders(surface, joints);
}

// Images of borders on surfaces that none of their faces lie on, as earlier mergers left them. Where they lie a turn
// off, the kernel takes them for the place of the border, and would look for the next one without end.
void ForgetFarImages(const Around& around) {
  for (int i = 1; i <= around.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(around.FindKey(i));
    std::vector<std::pair<const Geom_Surface*, double>> own;  // with the angle where the edge lies there
    for (const TopoDS_Shape& face : around(i)) {
      TopLoc_Location place;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face), place);
      double from = 0, to = 0;
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, TopoDS::Face(face), from, to);
      if (!image.IsNull()) own.emplace_back(surface.get(), image->Value((from + to) / 2).X());
    }
    BRep_ListOfCurveRepresentation& curves = StoredCurvesOf(edge);
    for (BRep_ListIteratorOfListOfCurveRepresentation each(curves); each.More();) {
      const auto curve = Handle(BRep_GCurve)::DownCast(each.Value());
      const auto isFar = [&](const auto& there) {
        const double at = curve->PCurve()->Value((curve->First() + curve->Last()) / 2).X();
        return there.first->DynamicType() == curve->Surface()->DynamicType() && std::abs(at - there.second) > Turn / 2;
      };
      const auto isOwn = [&](const auto& there) { return there.first == curve->Surface().get(); };
      if (!curve.IsNull() && curve->IsCurveOnSurface() && curve->Surface()->IsUPeriodic() &&
          std::ranges::none_of(own, isOwn) && std::ranges::any_of(own, isFar))
        curves.Remove(each);
      else
        each.Next();
    }
  }
}

// Pieces of a round surface may lie whole turns apart in its parameters, and so may the borders of one piece that
// another one on the same surface has cut. The kernel's merger bridges one turn between pieces; where there are more,
// or within a piece, it would search without end. Shifts the images of the borders.
void BringWithinATurn(const TopoDS_Shape& shape) {
  CloseBorders(shape);
  Around around;
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, around);
  const auto areApart = [](const gp_XY& turns) { return std::max(std::abs(turns.X()), std::abs(turns.Y())) > 1; };
  std::vector<TopoDS_Shape> faces;
  for (int i = 1; i <= around.Extent(); i++)
    if (around(i).Extent() == 2 &&
        areApart(TurnsBetween(TopoDS::Edge(around.FindKey(i)), TopoDS::Face(around(i).First()),
                              TopoDS::Face(around(i).Last()))))
      faces.push_back(around(i).First());
  TopTools_MapOfShape known;
  for (size_t i = 0; i < faces.size(); i++) {
    known.Add(faces[i]);
    for (const TopoDS_Edge& edge : EachEdge(faces[i]))
      for (const TopoDS_Shape& next : around.FindFromKey(edge)) {
        const TopoDS_Face &one = TopoDS::Face(faces[i]), &other = TopoDS::Face(next);
        if (known.Contains(other) || !OnSameSurface(one, other, 1e-6)) continue;
        const gp_XY turns = TurnsBetween(edge, one, other);
        if (areApart(turns)) Shift(around, other, -turns);
        known.Add(other);
        faces.push_back(other);
      }
  }
  ForgetFarImages(around);
}

}  // namespace

SurfaceMerger::SurfaceMerger(const TopoDS_Shape& shape, bool mergesFaces)
    : ShapeUpgrade_UnifySameDomain(shape, true, mergesFaces, false) {
  SetAngularTolerance(SameDirection);
  if (mergesFaces) BringWithinATurn(shape);
}

}  // namespace kernel
