/*
 * Spoils a clean solid step by step, so that it can serve as input for tests of cleaning. Faces
 * are addressed by a point near them and looked up anew at each step, because steps replace the
 * shape. Moves change a surface in place and leave the edges where they are; the tolerances catch
 * up later, in ReachFaces. Cuts therefore come before moves, and Put comes last, since it closes
 * the gaps in tolerance and makes the body.
 */
#include "ConvertedSolid.h"

#include <BRepAlgoAPI_Section.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepFeat_SplitShape.hxx>
#include <BRepTools.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <ShapeFix_Face.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <gp_Pln.hxx>
#include <iomanip>
#include <map>
#include <sstream>

#include "MeshKernel.h"
#include "NormalFormKernel.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathConstants.h"
#include "ZavMathKernel.h"

namespace {

// Finds the face by distance, so a point may lie a little off it. Where two faces are equally
// near, as on their common edge, the first one explored wins. A shape without faces gives a null
// face.
TopoDS_Face FaceAt(const TopoDS_Shape& solid, const ZavMathPoint& point) {
  const TopoDS_Shape vertex = BRepBuilderAPI_MakeVertex(KernelPoint(point));
  TopoDS_Face nearest;
  double least = 1e9;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    const double distance = NearestPoints(face.Current(), vertex).distance;
    if (distance < least) least = distance, nearest = TopoDS::Face(face.Current());
  }
  return nearest;
}

// Raises the tolerance of edges and vertices until they cover the distance to their displaced
// faces. A plane moved by 0.02 along its normal gives its edges 0.0202 and their vertices 0.0204.
void ReachFaces(const TopoDS_Shape& solid) {
  const BRep_Builder builder;
  for (TopExp_Explorer it(solid, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& face = TopoDS::Face(it.Current());
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    for (TopExp_Explorer e(face, TopAbs_EDGE); e.More(); e.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(e.Current());
      // Such an edge, at the tip of a cone for example, has no curve in space to compare with.
      if (BRep_Tool::Degenerated(edge)) continue;
      double first = 0, last = 0, gap = 0;
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
      for (int i = 0; i <= 20; ++i) {
        // Compares 21 points, ends included, at equal parameters: the curve in space against its
        // image on the surface.
        const double t = first + i * (last - first) / 20;
        const gp_Pnt2d on = image->Value(t);
        gap = std::max(gap, curve->Value(t).Distance(surface->Value(on.X(), on.Y())));
      }
      builder.UpdateEdge(edge, 1.01 * gap);  // never makes it smaller
      // A little more than the edge gets, because a vertex must not be less tolerant than the
      // edges that end in it.
      for (TopoDS_Iterator end(edge); end.More(); end.Next())
        builder.UpdateVertex(TopoDS::Vertex(end.Value()), 1.02 * gap);
    }
  }
}

}  // namespace

ConvertedSolid::ConvertedSolid(const ZavBody* clean) : _Shape(ZavShapeOf(*clean)) {}

ConvertedSolid& ConvertedSolid::Split(const ZavMathPoint& at, const ZavMathPoint& on, const ZavMathVector& normal) {
  const TopoDS_Face face = FaceAt(_Shape, at);
  // Not built at once, because the curves on the face have to be asked for first. The splitter
  // needs them to lay the edges into the face.
  BRepAlgoAPI_Section section(face, gp_Pln(KernelPoint(on), gp_Dir(normal.GetX(), normal.GetY(), normal.GetZ())),
                              false);
  section.ComputePCurveOn1(true);
  section.Build();
  BRepFeat_SplitShape split(_Shape);
  for (TopExp_Explorer edge(section.Shape(), TopAbs_EDGE); edge.More(); edge.Next())
    split.Add(TopoDS::Edge(edge.Current()), face);
  // Takes the solid out of the splitter's result. A shape that Open has turned into a shell holds
  // none, so cuts come before Open as well.
  _Shape = TopExp_Explorer(split.Shape(), TopAbs_SOLID).Current();
  return *this;
}

Handle(Geom_Surface) ConvertedSolid::SurfaceAt(const ZavMathPoint& at) {
  // Copies the geometry too, so that changes in place do not reach the clean body, and the pieces
  // of a cut no longer share one surface. Done once; pieces cut afterwards would share theirs and
  // move together.
  if (!_IsLoose) _Shape = BRepBuilderAPI_Copy(_Shape, true).Shape();
  _IsLoose = true;
  return BRep_Tool::Surface(FaceAt(_Shape, at));
}

ConvertedSolid& ConvertedSolid::Shift(const ZavMathPoint& at, const ZavMathVector& by) {
  // The surface is changed through its handle, so the face moves while its edges and their images
  // stay as they were.
  SurfaceAt(at)->Translate({by.GetX(), by.GetY(), by.GetZ()});
  return *this;
}

ConvertedSolid& ConvertedSolid::Turn(const ZavMathPoint& at, const ZavMathPoint& about, const ZavMathVector& axis,
                                     double degrees) {
  SurfaceAt(at)->Rotate({KernelPoint(about), gp_Dir(axis.GetX(), axis.GetY(), axis.GetZ())},
                        degrees * ZavDegreeToRadian);
  return *this;
}

ConvertedSolid& ConvertedSolid::SetRadius(const ZavMathPoint& at, double radius) {
  // The point has to be on a cylinder: the cast gives a null handle for other surfaces. The axis
  // stays, so the face moves by the difference of the radii.
  Handle(Geom_CylindricalSurface)::DownCast(SurfaceAt(at))->SetRadius(radius);
  return *this;
}

ConvertedSolid& ConvertedSolid::Continue(const ZavMathPoint& at, const ZavMathPoint& from) {
  // A copy, so that later moves of one face leave the other alone. It comes before the search for
  // the old face, since SurfaceAt may replace the whole shape, and a face of the former shape
  // could not be exchanged.
  const auto surface = Handle(Geom_Surface)::DownCast(SurfaceAt(from)->Copy());
  const TopoDS_Face old = FaceAt(_Shape, at);
  TopoDS_Face next;
  const BRep_Builder builder;
  builder.MakeFace(next, surface, 1e-4);
  // Takes over the outer border alone; a hole in the old face would be lost.
  builder.Add(next, BRepTools::OuterWire(old));
  ShapeFix_Face border(next);  // draws it on the new surface
  border.Perform();
  BRepTools_ReShape exchange;
  exchange.Replace(old, border.Face());
  _Shape = exchange.Apply(_Shape);
  return *this;
}

ConvertedSolid& ConvertedSolid::DescribeAsFreeForms() {
  // The gaps are measured while the surfaces are still simple, so the conversion starts from
  // tolerances that cover them. Afterwards SetRadius would find no cylinder.
  ReachFaces(_Shape);
  _Shape = BRepBuilderAPI_NurbsConvert(_Shape).Shape();
  return *this;
}

ConvertedSolid& ConvertedSolid::Open(const ZavMathPoint& at) {
  const TopoDS_Face missing = FaceAt(_Shape, at);
  const BRep_Builder builder;
  TopoDS_Shell skin;
  builder.MakeShell(skin);
  // Leaves a shell instead of a solid, which Put hands on as it is.
  for (TopExp_Explorer face(_Shape, TopAbs_FACE); face.More(); face.Next())
    if (!face.Current().IsSame(missing)) builder.Add(skin, face.Current());
  _Shape = skin;
  return *this;
}

ConvertedSolid& ConvertedSolid::DivideIntoTriangles(double noise, int digits, int every, int cuts) {
  const auto stored = [&](double number) -> double {
    // Going through float rounds as a file in single precision would. The text below has
    // significant digits, not decimals: 123.456789 with 6 digits becomes 123.457, so large
    // coordinates lose more.
    if (digits == 0) return static_cast<float>(number);
    std::stringstream text;
    text << std::setprecision(digits) << number;
    text >> number;
    return number;
  };
  gp_Trsf turn;
  // An arbitrary turn, so that flat faces no longer lie along the axes and rounding touches their
  // coordinates.
  turn.SetRotation(gp_Ax1(gp_Pnt(10, 20, 30), gp_Dir(1, 2, 3)), 0.7);
  std::map<std::array<long, 3>, gp_Pnt> corners;
  const auto cornerAt = [&](const gp_Pnt& at) {
    constexpr double Steps = 1e4;  // of a millimetre: corners of neighbours are one
    // The key is the place before the turn, in steps of 0.0001 mm. A corner met again comes back
    // as it was first stored, so neighbouring triangles share the same displaced point and can be
    // sewn.
    const auto [corner, isNew] = corners.try_emplace(
        {std::lround(at.X() * Steps), std::lround(at.Y() * Steps), std::lround(at.Z() * Steps)}, at.Transformed(turn));
    for (int axis = 1; axis <= 3 && isNew; ++axis) {
      // The number of corners so far, this one included, picks those to move: with every = 16 the
      // 16th, the 32nd and so on. The sine gives the same offsets in each run and keeps them
      // within the noise on each axis.
      const double off =
          corners.size() % every != 0 ? 0 : noise * std::sin(100. * static_cast<double>(corners.size()) + axis);
      corner->second.SetCoord(axis, stored(corner->second.Coord(axis) + off));
    }
    return corner->second;
  };
  constexpr double Sag = 0.1, Step = 1e6;  // mm
  BRepBuilderAPI_Sewing skin;
  // A std::function, because the lambda calls itself.
  const std::function<void(const gp_Pnt&, const gp_Pnt&, const gp_Pnt&, int)> add =
      [&](const gp_Pnt& a, const gp_Pnt& b, const gp_Pnt& c, int left) {
        if (left == 0) {
          BRepBuilderAPI_MakePolygon border(cornerAt(a), cornerAt(b), cornerAt(c), true);
          skin.Add(BRepBuilderAPI_MakeFace(border.Wire(), true).Face());
          return;
        }
        // Divided before the corners are displaced, so the new ones lie on the flat triangle and
        // get offsets of their own. All four parts keep the sense of rotation, and each cut
        // multiplies the triangles by 4.
        const gp_Pnt ab((a.XYZ() + b.XYZ()) / 2), bc((b.XYZ() + c.XYZ()) / 2), ca((c.XYZ() + a.XYZ()) / 2);
        add(a, ab, ca, left - 1), add(ab, b, bc, left - 1), add(ca, bc, c, left - 1), add(ab, bc, ca, left - 1);
      };
  for (const FaceMesh& face : MeshOf(_Shape, Sag, Step))
    for (const auto& [a, b, c] : face.triangles) add(face.points[a], face.points[b], face.points[c], cuts);
  skin.Perform();
  _Shape = skin.SewedShape();
  return *this;
}

ZavBody* ConvertedSolid::Put(Scene& scene) {
  // Needed here because moves since the last call have opened gaps. An open shell becomes a body
  // as it is; the rest, a sewn closed shell included, is made into a solid.
  ReachFaces(_Shape);
  if (_Shape.ShapeType() == TopAbs_SHELL && !BRep_Tool::IsClosed(_Shape)) return ZavBodyOf(scene.factory, _Shape);
  return ZavBodyOf(scene.factory, ToSolid(_Shape).shape);
}
