/*
 * Takes the rounds off low dents and pads and gives them upright walls instead. The faces are
 * split into connected groups; DentWithin reads ground, floor and outline from the edges around a
 * group, and StoodUp pushes the outline up or down to the floor's height. All groups are read from
 * the first solid, while their bodies are cut or added one after another on the growing result.
 */
#include "DentsKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "SeenAlongKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// What leads from the ground to another height.
struct Dent {
  std::vector<TopoDS_Edge> outline;  // on the ground
  gp_Pln ground;
  double rise = 0;  // negative below the ground
};

// Patches between larger rounds at a corner lean a little.
bool IsUprightAt(const TopoDS_Face& face, const TopoDS_Edge& edge, const gp_Dir& up) {
  // The wider limit of 0.15 radians, about 8.6 degrees, is for free-form faces alone.
  const double most = FormOf(face).kind == SurfaceKind::Free ? 0.15 : SmoothAngle;
  return std::ranges::all_of(std::array{0.1, 0.5, 0.9}, [&](double share) {
    return OutwardNormal(face, ParameterOn(face, edge, ParameterAt(edge, share))).IsNormal(up, most);
  });
}

std::optional<Dent> DentWithin(const FaceGraph& graph, const std::vector<int>& rounds) {
  Dent dent;
  std::optional<gp_Pln> floor;
  for (const int round : rounds)
    for (const auto [link, other] : graph.Around(round)) {
      if (std::ranges::count(rounds, other) > 0) continue;
      if (other < 0 || !IsFlat(graph.Face(other))) return {};
      // The rounds run smoothly into the floor or top but meet the ground at a sharp edge, and
      // that tells the two apart.
      const bool isFloor = KindOfEdge(graph, link) == EdgeKind::Smooth;
      const gp_Pln plane = PlaneNear(graph.Face(other));
      // Until the outline has its first edge, `dent.ground` is just a default plane and must not
      // be compared with.
      std::optional<gp_Pln> ground = dent.outline.empty() ? std::nullopt : std::optional(dent.ground);
      const std::optional<gp_Pln>& known = isFloor ? floor : ground;
      if (known && (known->Distance(plane.Location()) > LengthTolerance ||
                    !known->Axis().Direction().IsEqual(plane.Axis().Direction(), SmoothAngle)))
        return {};
      if (isFloor) {
        floor = plane;
      } else {
        if (!IsUprightAt(graph.Face(round), graph.EdgeOn(link, round), plane.Axis().Direction())) return {};
        dent.ground = plane, dent.outline.push_back(graph.Edge(link));
      }
    }
  if (!floor || dent.outline.empty()) return {};
  const gp_Dir up = dent.ground.Axis().Direction();
  // With the ground at 10 and the floor at 8.5, looking up, this is -1.5: the prism then goes down
  // from the ground and is cut away. A positive rise is added as a pad.
  dent.rise = gp_Vec(dent.ground.Location(), floor->Location()) * gp_Vec(up);
  const bool isLevel = up.IsEqual(floor->Axis().Direction(), SmoothAngle);
  return isLevel && std::abs(dent.rise) > LengthTolerance ? std::optional(dent) : std::nullopt;
}

KernelResult StoodUp(const TopoDS_Shape& solid, const Dent& dent) {
  const gp_Dir up = dent.ground.Axis().Direction();
  const TopoDS_Face foot = FlatFaceWithin(dent.outline, up, gp_Vec(dent.ground.Location().XYZ()) * gp_Vec(up));
  const TopoDS_Shape body = ToNormalForm(BRepPrimAPI_MakePrism(foot, gp_Vec(up) * dent.rise).Shape()).shape;
  return Boolean(dent.rise < 0 ? BooleanKind::Difference : BooleanKind::Union, solid, body);
}

}  // namespace

std::optional<KernelResult> RemoveRoundsOfDents(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces) {
  const FaceGraph graph(solid);
  std::vector<bool> removed(graph.NbFaces());
  for (const TopoDS_Face& face : faces)
    if (const int own = graph.FindFace(face); own >= 0) removed[own] = true;
  KernelResult result{solid};
  std::vector<TopoDS_Face> gone;
  for (const std::vector<int>& rounds : PiecesAmong(graph, removed))
    if (const std::optional<Dent> dent = DentWithin(graph, rounds))
      if (const auto next = OrNone([&] { return std::optional(StoodUp(result.shape, *dent)); })) {
        // A group gets here only if its step worked; the others stay in `faces`.
        result.Then(*next);
        for (const int round : rounds) gone.push_back(graph.Face(round));
      }
  if (gone.empty()) return {};
  // `gone` holds faces of the first solid, so they have to be taken out before the list is
  // exchanged for its images.
  std::erase_if(faces, [&](const TopoDS_Face& face) { return HasCell(gone, face); });
  faces = ImagesOf(faces, *result.history);
  return result;
}

}  // namespace kernel
