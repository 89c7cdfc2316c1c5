/*
 * Builds test solids with the modelling kernel and finds and measures their cells. Builders make
 * or combine kernel shapes and wrap the outcome as a new body with the scene's factory. Places are
 * given as points, and the nearest face, edge or vertex is taken, so a point need not lie exactly
 * on it.
 */
#include "Solids.h"

#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <STEPControl_Reader.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <limits>
#include <stdexcept>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "NormalFormKernel.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

namespace {

// Null for an empty list. On a tie the first cell stays, because a later one has to be nearer by
// more than 1e-9: for a point on the edge between two faces, both at distance 0, the earlier face
// wins.
template <class T>
T* NearestOf(const ZavListPtr<T>& cells, const ZavMathPoint& point) {
  const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(KernelPoint(point));
  T* nearest = nullptr;
  double best = std::numeric_limits<double>::max();
  for (T* cell : cells) {
    const double distance = NearestPoints(vertex, ZavShapeOf(*cell)).distance;
    if (distance < best - 1e-9) best = distance, nearest = cell;
  }
  return nearest;
}

// The places are looked up on the body as it is before the change, so one ribbon cannot shift the
// place of the next.
std::vector<TopoDS_Edge> EdgesAt(const ZavBody* body, const std::vector<EdgeAt>& places) {
  std::vector<TopoDS_Edge> edges;
  for (const EdgeAt& at : places) edges.push_back(ZavEdgeOf(*EdgeNear(body, {at.x, at.y, at.z})));
  return edges;
}

}  // namespace

ZavBody* Scene::Block(double x, double y, double z) {
  return Block({0, 0, 0}, {x, y, z});
}

ZavBody* Scene::Block(const ZavMathPoint& from, const ZavMathPoint& to) {
  return ZavBodyOf(factory, BRepPrimAPI_MakeBox(KernelPoint(from), KernelPoint(to)).Solid());
}

ZavBody* Scene::Cylinder(double x, double y, double radius, double height, double z) {
  return ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(x, y, z), gp::DZ()), radius, height).Solid());
}

ZavBody* Scene::Cone(double x, double y, double bottomRadius, double topRadius, double height, double z) {
  return ZavBodyOf(factory,
                   BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(x, y, z), gp::DZ()), bottomRadius, topRadius, height).Solid());
}

ZavBody* Scene::Drilled(const ZavBody* body, const std::vector<Hole>& holes) {
  double low, high, unused;
  BoxOf(ZavShapeOf(*body)).Get(unused, unused, low, unused, unused, high);
  TopoDS_Compound tools;
  BRep_Builder().MakeCompound(tools);
  for (const Hole& hole : holes) {
    // The tools stick out by 1 at both ends: for a body from 0 to 40 they run from -1 to 41. Ends
    // flush with the faces would give the cut coinciding planes.
    const gp_Ax2 axis(gp_Pnt(hole.x, hole.y, low - 1), gp::DZ());
    BRep_Builder().Add(tools, BRepPrimAPI_MakeCylinder(axis, hole.radius, high - low + 2).Solid());
  }
  // The tools go in as one argument, whose parts the kernel expects not to cross, so holes should
  // keep clear of each other.
  return ZavBodyOf(factory, BRepAlgoAPI_Cut(ZavShapeOf(*body), tools).Shape());
}

ZavBody* Scene::Filleted(const ZavBody* body, const std::vector<EdgeAt>& edges, double radius) {
  std::vector<FilletRibbon> ribbons;
  for (const TopoDS_Edge& edge : EdgesAt(body, edges)) ribbons.push_back({{edge}, radius});
  return ZavBodyOf(factory, Fillet(ZavShapeOf(*body), ribbons).shape);
}

ZavBody* Scene::Chamfered(const ZavBody* body, const std::vector<EdgeAt>& edges, double length) {
  std::vector<ChamferRibbon> ribbons;
  for (const TopoDS_Edge& edge : EdgesAt(body, edges)) ribbons.push_back({{edge}, length});
  return ZavBodyOf(factory, Chamfer(ZavShapeOf(*body), ribbons).shape);
}

ZavBody* Scene::Joined(const ZavBody* a, const ZavBody* b) {
  return ZavBodyOf(factory, Boolean(BooleanKind::Union, ZavShapeOf(*a), ZavShapeOf(*b)).shape);
}

ZavBody* Scene::Cut(const ZavBody* body, const ZavBody* tool) {
  return ZavBodyOf(factory, Boolean(BooleanKind::Difference, ZavShapeOf(*body), ZavShapeOf(*tool)).shape);
}

ZavBody* Scene::Glued(const ZavListPtr<ZavBody>& volumes) {
  // Splits the parts where they meet and keeps each volume, so a common face is there once and the
  // walls between them remain.
  BRepAlgoAPI_BuilderAlgo glue;
  TopTools_ListOfShape parts;
  for (const ZavBody* volume : volumes) parts.Append(ZavShapeOf(*volume));
  glue.SetArguments(parts);
  glue.Build();
  return ZavBodyOf(factory, glue.Shape());
}

ZavBody* Scene::Read(const std::string& file) {
  // A file that gives nothing leaves this null, and the check below then throws for both formats.
  TopoDS_Shape shape;
  if (file.ends_with(".brep")) {
    BRepTools::Read(shape, file.c_str(), BRep_Builder());
  } else {
    STEPControl_Reader reader;
    if (reader.ReadFile(file.c_str()) == IFSelect_RetDone) reader.TransferRoots(), shape = reader.OneShape();
  }
  if (shape.IsNull()) throw std::runtime_error("no solid in " + file);
  return ZavBodyOf(factory, ToSolid(shape).shape);
}

ZavFace* FaceAt(const ZavBody* body, const ZavMathPoint& point) {
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  return NearestOf(faces, point);
}

ZavEdge* EdgeNear(const ZavBody* body, const ZavMathPoint& point) {
  ZavListPtrZavEdge edges;
  body->GetAllEdges(edges);
  return NearestOf(edges, point);
}

ZavVertex* VertexNear(const ZavBody* body, const ZavMathPoint& point) {
  ZavListPtrZavVertex vertices;
  body->GetAllVertices(vertices);
  return NearestOf(vertices, point);
}

double Volume(const ZavBody* body) {
  return body->GetVolume();
}
double Area(const ZavBody* body) {
  return body->GetArea();
}
int FaceCount(const ZavBody* body) {
  return body->GetNbCells(2);
}

bool IsValid(const ZavBody* body) {
  if (!BRepCheck_Analyzer(ZavShapeOf(*body)).IsValid()) return false;
  ZavListPtrZavEdge edges;
  body->GetAllEdges(edges);
  // An edge that comes back to its own start, such as a full circle with one vertex, makes the
  // body invalid even where the kernel accepts it.
  for (const ZavEdge* edge : edges)
    if (edge->GetStartVertex() == edge->GetEndVertex()) return false;
  return true;
}
