/*
 * Makes shells and solids out of faces by three routes: sewing within a tolerance, assembling
 * faces that share their edges already, and filling free borders with lids. Closing a skin first
 * tries to set the lids on the skin's own edges, which leaves its faces the same objects, and sews
 * only where that does not give one closed piece. A shape that cannot be joined or closed ends in
 * a KernelFailure that mostly names the shapes concerned.
 */
#include "SewKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopoDS_Solid.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "EnclosureKernel.h"
#include "FaceGraph.h"
#include "FillWireKernel.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WallKernel.h"
#include "WellFormedKernel.h"

inline namespace kernel {

namespace {

// A closed shell becomes a solid that holds its inside.
TopoDS_Shape SolidIfClosed(const TopoDS_Shape& shape) {
  // Single faces, compounds and open shells pass unchanged, so callers can tell from the type of
  // the shape whether a solid came out.
  if (shape.ShapeType() != TopAbs_SHELL || !BRep_Tool::IsClosed(shape)) return shape;
  TopoDS_Solid solid = BRepBuilderAPI_MakeSolid(TopoDS::Shell(shape));
  // A closed shell may still have its normals pointing inwards; this turns it so that the solid
  // holds the finite side.
  BRepLib::OrientClosedSolid(solid);
  return solid;
}

// Every edge lies between two faces that run along it in opposite senses.
bool Closes(const TopoDS_Shape& shell) {
  // Keyed by the underlying TShape, so an edge counts as one whatever its orientation in each
  // face.
  std::unordered_map<const TopoDS_TShape*, std::pair<int, int>> uses;  // forward and reversed
  for (const TopoDS_Edge& edge : EachEdge(shell)) {
    // Such an edge, as at the tip of a cone, belongs to one face only and would spoil the count.
    if (BRep_Tool::Degenerated(edge)) continue;
    auto& [forward, reversed] = uses[edge.TShape().get()];
    ++(edge.Orientation() == TopAbs_REVERSED ? reversed : forward);
  }
  // A free edge counts (1, 0), two faces that run the same way (2, 0), three faces on one edge (2,
  // 1): none of these passes.
  return std::ranges::all_of(uses, [](const auto& use) { return use.second == std::pair(1, 1); });
}

// The skin with lids that end on its own edges. Null where they do not: these have to be sewn on, which replaces the
// cells around them.
TopoDS_Shape WithLids(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& lids) {
  if (skin.ShapeType() != TopAbs_SHELL) return {};
  std::unordered_map<const TopoDS_TShape*, TopAbs_Orientation> sides;
  TopoDS_Shell closed;
  BRep_Builder().MakeShell(closed);
  for (const TopoDS_Face& face : EachFace(skin)) {
    BRep_Builder().Add(closed, face);
    // Inner edges are written twice and keep the later sense. That does no harm where lids meet
    // the skin at its free edges, which are written once.
    for (const TopoDS_Edge& edge : EachEdge(face)) sides[edge.TShape().get()] = edge.Orientation();
  }
  for (const TopoDS_Shape& lid : lids) {
    TopExp_Explorer edge(lid, TopAbs_EDGE);
    while (edge.More() && !sides.contains(edge.Current().TShape().get())) edge.Next();  // others are between lids
    // Without an edge in common there is nothing to orient the lid by, so the caller has to sew.
    if (!edge.More()) return {};
    const auto side = sides.find(edge.Current().TShape().get());
    // Neighbours run along their common edge in opposite senses, so a lid with the same sense as
    // the skin's face is turned over.
    BRep_Builder().Add(closed, side->second == edge.Current().Orientation() ? lid.Reversed() : lid);
  }
  // Only one edge of each lid was compared above, so the whole is counted again. It also has to
  // hang together: two separate closed shells would pass the count but are not the border of one
  // body.
  return Closes(closed) && PiecesOf(FaceGraph(closed)).size() == 1 ? closed : TopoDS_Shape();
}

// Borders within others in one plane become holes of the face that fills those: islands and holes of a missing face.
void LeaveHoles(std::vector<TopoDS_Shape>& lids) {
  const auto areaOf = [](const TopoDS_Shape& face) { return MeasureArea(face).amount; };
  // Largest first, so that a lid can only lie within one that comes before it, and j needs to look
  // at later ones only.
  std::ranges::sort(lids, [&](auto& a, auto& b) { return areaOf(a) > areaOf(b); });
  for (size_t i = 0; i < lids.size(); i++)
    for (size_t j = i + 1; j < lids.size(); j++) {
      const TopoDS_Face &outer = TopoDS::Face(lids[i]), &inner = TopoDS::Face(lids[j]);
      // A negative result means inside. Once lids[i] has its hole, an island in that hole lies
      // outside of it: with areas 100, 40 and 10 nested, the 40 becomes a hole and the 10 stays a
      // lid of its own.
      if (FormOf(outer).kind != SurfaceKind::Plane || !OnSameSurface(outer, inner) ||
          LocateInFace(outer, InnerPoint(inner)) >= 0)
        continue;
      // The hole has to run against the outer border, and how the inner wire runs is not known, so
      // both senses are tried. The wrong one shows as an invalid face or one that has grown.
      for (const TopAbs_Orientation side : {TopAbs_FORWARD, TopAbs_REVERSED}) {
        BRepBuilderAPI_MakeFace maker(outer);
        maker.Add(TopoDS::Wire(BRepTools::OuterWire(inner).Oriented(side)));
        if (!maker.IsDone() || !BRepCheck_Analyzer(maker.Face()).IsValid() || areaOf(maker.Face()) > areaOf(outer))
          continue;
        lids[i] = maker.Face();
        // The list closes up behind the erased lid, so j steps back to visit the one that moved
        // into its place.
        lids.erase(lids.begin() + j--);
        break;
      }
    }
}

}  // namespace

// Not yet in normal form.
static KernelResult SewnAsTheyAre(const std::vector<TopoDS_Shape>& skins, double tolerance) {
  BRepBuilderAPI_Sewing sewing(tolerance);
  for (const TopoDS_Shape& skin : skins) sewing.Add(skin);
  sewing.Perform();
  const TopoDS_Shape sewn = Unpacked(sewing.SewedShape());
  if (sewn.IsNull()) throw KernelFailure("the skins cannot be joined", skins);
  // An empty list says that sewing left the cell as it was.
  const auto modified = [&](const TopoDS_Shape& cell) {
    return sewing.IsModifiedSubShape(cell) ? ListOf({sewing.ModifiedSubShape(cell)}) : TopTools_ListOfShape();
  };
  return StepOf(skins, SolidIfClosed(sewn), {modified, {}});
}

KernelResult Sew(const std::vector<TopoDS_Shape>& skins, double tolerance) {
  CheckGiven(skins);
  return Guarded("the skins cannot be joined", skins, [&] {
    KernelResult result = SewnAsTheyAre(skins, tolerance);
    // Normal form comes after sewing, and Then chains its history, so that images lead from the
    // given skins to the final shape.
    result.Then(ToNormalForm(result.shape));
    return result;
  });
}

static std::optional<KernelResult> SewnSolid(const TopoDS_Shape& read) {
  return OrNone([&]() -> std::optional<KernelResult> {
    // The wider gap gets its turn only where the narrow one leaves the shape open. If both do, the
    // result is empty.
    for (const double gap : {LengthTolerance, 10 * LengthTolerance}) {
      KernelResult sewn = SewnAsTheyAre(CellListOf(read, TopAbs_FACE), gap);
      if (IsOpen(sewn.shape)) continue;  // the kernel may crash as it divides what is left of a broken face
      sewn.Then(ToSolid(sewn.shape));
      return sewn;
    }
    return {};
  });
}

static KernelResult SolidEvenOfLooseFaces(const TopoDS_Shape& read) {
  try {
    return ToSolid(read);
  } catch (const KernelFailure&) {
    TopExp_Explorer solid(read, TopAbs_SOLID);
    // Steps past the first solid, so that More() now tells of a second one: several solids are not
    // sewn into one.
    if (solid.More()) solid.Next();
    const bool isLoose = !read.IsNull() && !solid.More() && !FindFlaw(read) && IsOpen(read);
    if (const auto sewn = isLoose ? SewnSolid(read) : std::nullopt) return *sewn;
    // What reaches the caller is the failure of ToSolid, not that of the attempt to sew.
    throw;
  }
}

KernelResult SolidFrom(const TopoDS_Shape& read) {
  KernelResult solid = SolidEvenOfLooseFaces(read);
  RefuseFacesLost(read, solid);
  return solid;
}

KernelResult JoinNeighbours(const std::vector<std::vector<TopoDS_Shape>>& shells, bool solid) {
  KernelResult result;
  if (shells.empty()) return result;
  if (solid)
    BRep_Builder().MakeSolid(TopoDS::Solid(result.shape));
  else
    result.shape = CompoundOf({});
  // Counts shells with positive signed volume, whose normals point outwards; a cavity has a
  // negative one. A box with one hollow counts 1, two boxes side by side count 2 and are refused.
  int outer = 0;
  for (const std::vector<TopoDS_Shape>& faces : shells) {
    TopoDS_Shell shell = ShellOf(faces);
    if (solid && !Closes(shell)) throw KernelFailure("the faces do not close a solid", {faces.front()});
    // The flag is a mere mark on the shell: Closes has proved it for a solid, and for skins the
    // edges decide.
    shell.Closed(solid || BRep_Tool::IsClosed(shell));
    if (solid && shells.size() > 1) outer += MeasureVolume(shell).amount > 0;
    BRep_Builder().Add(result.shape, shell);
  }
  if (solid && shells.size() > 1 && outer != 1) throw KernelFailure("the faces close more than one solid");
  return result;
}

// A bent skin has nothing missing of its own faces but what is there already.
static bool CoverSkin(const std::vector<TopoDS_Face>& lids, const TopoDS_Shape& skin) {
  // One lid whose inner point lies on the skin is enough to reject the whole set for that border.
  return std::ranges::any_of(lids, [&](const TopoDS_Face& lid) {
    return NearestPoints(BRepBuilderAPI_MakeVertex(InnerPoint(lid)), skin).distance < LengthTolerance;
  });
}

KernelResult CloseShell(const TopoDS_Shape& skin) {
  CheckGiven({skin});
  const ShapeAnalysis_FreeBounds borders(skin);
  std::vector<TopoDS_Shape> skins = {skin}, lids;
  for (TopExp_Explorer open(borders.GetOpenWires(), TopAbs_WIRE); open.More(); open.Next())
    throw KernelFailure("a free border does not close", {open.Current()});
  const FaceGraph graph(skin);
  for (TopExp_Explorer it(borders.GetClosedWires(), TopAbs_WIRE); it.More(); it.Next()) {
    const TopoDS_Wire& wire = TopoDS::Wire(it.Current());
    // Candidates go from simple to general: a flat face, continued faces, missing faces, and a
    // filling only where none of these is left.
    const TopoDS_Face flat = PlanarFace(wire);
    std::vector<TopoDS_Face> faces = flat.IsNull() ? ContinuedFaces(graph, wire) : std::vector{flat};
    if (faces.empty()) faces = MissingFaces(graph, wire);
    if (CoverSkin(faces, skin)) faces.clear();
    lids.insert(lids.end(), faces.begin(), faces.end());
    if (!faces.empty()) continue;
    std::vector<FillingContact> contacts;
    // A free edge has just one face, the first of its link; the filling learns from it what it
    // borders on.
    for (const TopoDS_Edge& edge : EachEdge(wire))
      if (const int link = graph.FindLink(edge); link >= 0)
        contacts.push_back({edge, graph.Face(graph.Links()[link].first)});
    std::vector<TopoDS_Face> filling = EndsAndSideOfSheet(wire, contacts);
    if (filling.empty()) filling = FacesIn(FillWire(wire, contacts).shape);
    lids.insert(lids.end(), filling.begin(), filling.end());
  }
  // Has to wait until all borders have their lids, since a hole and the border around it come as
  // separate wires.
  LeaveHoles(lids);
  if (const TopoDS_Shape closed = WithLids(skin, lids); !closed.IsNull())
    return OutcomeOf({skin}, SolidIfClosed(closed), KernelImages());
  skins.insert(skins.end(), lids.begin(), lids.end());
  KernelResult result = Sew(skins);
  const auto hasBorder = [](auto& face) {
    return face.NbChildren() > 0;
  };  // none is left of lids that lie on each other
  if (result.shape.ShapeType() != TopAbs_SOLID || !std::ranges::all_of(EachFace(result.shape), hasBorder))
    throw KernelFailure("the skin cannot be closed", {skin});
  return result;
}

}  // namespace kernel
