/*
 * Rebuilds a solid from faces that run through each other. Crossed faces are widened to patches,
 * and all sheets together split space into cells. A walk from the outside through the walls gives
 * each cell its depth in the material, and the walls that have material on one side only become
 * the boundary of the new solids. Merging and cleaning then remove what the patches left behind.
 * The history is joined after each step, so that it leads from the given faces to the final shape.
 */
#include "UntangleKernel.h"

#include <BOPAlgo_BuilderSolid.hxx>
#include <BOPAlgo_MakerVolume.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <cmath>
#include <deque>
#include <map>

#include "OutcomeKernel.h"
#include "BordersKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

namespace {

struct Sheetlike {
  TopoDS_Face face;   // as given
  TopoDS_Face patch;  // what is intersected: the face itself, or more of its surface
  // Empty for a face that is used as it is; DepthBehind then counts one turn wherever the wall
  // lies on it.
  std::vector<Border> borders;  // of a crossed face
};

Sheetlike PatchOver(const TopoDS_Face& face) {
  Sheetlike sheet{face, face, BordersOf(face)};
  Bnd_Box2d box;
  for (const Border& border : sheet.borders) box.Add(border.Box());
  double u1, v1, u2, v2;
  box.Get(u1, v1, u2, v2);
  // The patch has to reach past the borders to cross its neighbours properly. Borders from 0 to 10
  // in u give a margin of 0.501 and a patch from -0.501 to 10.501.
  const double wider = 0.05 * (u2 - u1) + 1e-3, higher = 0.05 * (v2 - v1) + 1e-3;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  // On a cylinder, with a period of about 6.283, borders that span 5.8 get 0.291 on each side.
  // That makes 6.382, so the patch would overlap itself.
  if (surface->IsUPeriodic() && u2 - u1 + 2 * wider >= surface->UPeriod())
    throw KernelFailure("The face would run into itself.", {face});
  sheet.patch = BRepBuilderAPI_MakeFace(surface, u1 - wider, u2 + wider, v1 - higher, v2 + higher, Precision::Confusion());
  return sheet;
}

// Cells and the walls between them. The map of walls counts from 1, while _Sides, _Origins and
// every wall number passed around here count from 0.
class Cells {
 public:
  Cells(const std::vector<Sheetlike>& sheets) {
    for (const Sheetlike& sheet : sheets) _Maker.AddArgument(sheet.patch);
    _Maker.SetIntersect(true);
    // The given faces and patches are asked for again by the history, so the intersection must not
    // alter them.
    _Maker.SetNonDestructive(true);
    _Maker.SetAvoidInternalShapes(true);
    _Maker.Perform();
    if (_Maker.HasErrors()) throw KernelFailure("The faces around the change cannot be intersected.");
    for (TopExp_Explorer solid(_Maker.Shape(), TopAbs_SOLID); solid.More(); solid.Next()) _Cells.push_back(solid.Current());
    for (size_t i = 0; i < _Cells.size(); i++)
      for (TopExp_Explorer face(_Cells[i], TopAbs_FACE); face.More(); face.Next()) {
        // Add returns the old index for a wall that is known already. When the second cell meets
        // wall 3 of 7 again, the maximum keeps the table at 7.
        _Sides.resize(std::max<size_t>(_Sides.size(), _Walls.Add(face.Current())));
        _Sides[_Walls.FindIndex(face.Current()) - 1].push_back({int(i), TopoDS::Face(face.Current())});
      }
    // Where sheets coincide, one wall stems from several of them, and all of them count in its
    // depth. Images that bound no cell have index 0 and are passed over.
    for (const Sheetlike& sheet : sheets)
      for (const TopoDS_Shape& image : ImagesOf(sheet.patch))
        if (const int wall = _Walls.FindIndex(image)) _Origins[wall - 1].push_back(&sheet);
  }

  TopTools_ListOfShape ImagesOf(const TopoDS_Shape& shape) {
    if (_Maker.IsDeleted(shape)) return {};
    TopTools_ListOfShape images = _Maker.Modified(shape);
    // No modification means that the shape went into the result as it was, so it is its own image.
    if (images.IsEmpty()) images.Append(shape);
    return images;
  }

  // The faces between what is enclosed and what is not.
  TopTools_ListOfShape Boundary();

 private:
  struct Side {
    int cell;
    TopoDS_Face face;  // as the cell has it
  };
  int DepthBehind(int wall, const TopoDS_Face& as) const;

  BOPAlgo_MakerVolume _Maker;
  std::vector<TopoDS_Shape> _Cells;
  TopTools_IndexedMapOfShape _Walls;
  std::vector<std::vector<Side>> _Sides;  // of each wall
  std::map<int, std::vector<const Sheetlike*>> _Origins;
};

// How much deeper in the material one is on the inner side of a cell's face than on its outer side.
int Cells::DepthBehind(int wall, const TopoDS_Face& as) const {
  const auto origins = _Origins.find(wall);
  if (origins == _Origins.end()) return 0;
  // A single point stands for the whole wall, so it has to lie well inside and not on an edge.
  const gp_Pnt2d inside = InnerParameter(as);
  const gp_Pnt point = PointAt(as, inside);
  const gp_Dir outwards = OutwardNormal(as, inside);
  int depth = 0;
  for (const Sheetlike* sheet : origins->second) {
    const SurfaceFoot foot = ProjectOnSurface(sheet->face, point);
    // On a patch the turns of all borders around the point are added up. The margin outside them
    // gets 0 and so parts nothing, and a negative sum takes material away instead of adding it.
    int turns = sheet->borders.empty() ? 1 : 0;
    for (const Border& border : sheet->borders)
      turns += border.TurnsAround(Sheet(BRep_Tool::Surface(sheet->face)).Near(foot.parameter, border.Start()));
    // Sheets that coincide but face opposite ways cancel out: one turn along the outward normal
    // and one against it give 0.
    depth += OutwardNormal(sheet->face, foot.parameter).Dot(outwards) > 0 ? turns : -turns;
  }
  return depth;
}

TopTools_ListOfShape Cells::Boundary() {
  std::vector<std::vector<std::pair<int, const Side*>>> around(_Cells.size());
  for (int wall = 0; wall < _Walls.Extent(); wall++)
    for (const Side& side : _Sides[wall]) around[side.cell].emplace_back(wall, &side);

  // A cell without a value has not been reached yet; this is what lets each cell into the queue
  // only once.
  std::vector<std::optional<int>> depths(_Cells.size());
  std::deque<int> reached;
  const auto reach = [&](const Side& side, int outside, int wall) {
    if (depths[side.cell]) return;
    // The face is taken as the entered cell has it. Coming from outside through a face that points
    // outwards gives 0 + 1 = 1, and leaving that cell through another such face gives 1 - 1 = 0.
    depths[side.cell] = outside + DepthBehind(wall, side.face);
    reached.push_back(side.cell);
  };
  // A wall with a single cell borders on the outside, where the depth is 0. The walk starts from
  // all of these and then spreads from cell to cell through shared walls.
  for (int wall = 0; wall < _Walls.Extent(); wall++)
    if (_Sides[wall].size() == 1) reach(_Sides[wall].front(), 0, wall);
  while (!reached.empty()) {
    const int cell = reached.front();
    reached.pop_front();
    for (const auto& [wall, side] : around[cell])
      for (const Side& other : _Sides[wall])
        if (other.cell != cell) reach(other, *depths[cell], wall);
  }

  TopTools_ListOfShape boundary;
  // One side in material makes a wall part of the boundary, and the face is taken from that side,
  // so that its normal points out of the material. With two sides in material it lies within the
  // body, with none in the void. Cells that were never reached count as void.
  for (const std::vector<Side>& sides : _Sides) {
    std::vector<const Side*> material;
    for (const Side& side : sides)
      if (depths[side.cell].value_or(0) > 0) material.push_back(&side);
    if (material.size() == 1) boundary.Append(material.front()->face);
  }
  return boundary;
}

TopoDS_Shape SolidsWithin(const TopTools_ListOfShape& boundary) {
  BOPAlgo_BuilderSolid builder;
  builder.SetShapes(boundary);
  builder.SetAvoidInternalShapes(true);
  builder.Perform();
  if (builder.HasErrors() || builder.Areas().IsEmpty()) throw KernelFailure("Nothing of the solid is left.");
  // A single solid is returned bare, so that callers get a compound only when the body fell apart.
  if (builder.Areas().Extent() == 1) return builder.Areas().First();
  TopoDS_Compound all;
  BRep_Builder().MakeCompound(all);
  for (const TopoDS_Shape& solid : builder.Areas()) BRep_Builder().Add(all, solid);
  return all;
}

// Patches end within other faces and leave edges there that part nothing.
KernelResult WithoutLooseEdges(const TopoDS_Shape& shape) {
  Handle(BRepTools_ReShape) reshape = new BRepTools_ReShape;
  bool found = false;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    // The copy keeps the surface but has no wires; those that bound something are put back one by
    // one.
    TopoDS_Shape clean = face.Current().EmptyCopied();
    bool loose = false;
    for (TopoDS_Iterator wire(face.Current()); wire.More(); wire.Next()) {
      // Internal and external edges bound nothing. A wire with at least one forward or reversed
      // edge is kept whole.
      bool bounds = false;
      for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next())
        bounds = bounds || edge.Value().Orientation() == TopAbs_FORWARD || edge.Value().Orientation() == TopAbs_REVERSED;
      if (bounds) BRep_Builder().Add(clean, wire.Value());
      else loose = true;
    }
    if (loose) reshape->Replace(face.Current(), clean);
    found = found || loose;
  }
  KernelResult result;
  result.shape = found ? reshape->Apply(shape) : shape;
  if (found) result.history = reshape->History();
  return result;
}

// The faces as one shape, which is what the history starts from.
TopoDS_Shape Together(const std::vector<TopoDS_Face>& faces) {
  TopoDS_Compound all;
  BRep_Builder().MakeCompound(all);
  for (const TopoDS_Face& face : faces) BRep_Builder().Add(all, face);
  return all;
}

}  // namespace

KernelResult Untangle(const std::vector<TopoDS_Face>& faces, const std::vector<TopoDS_Face>& crossed) {
  std::vector<Sheetlike> sheets;
  TopTools_DataMapOfShapeShape patches;
  for (const TopoDS_Face& face : faces) {
    if (!TopExp_Explorer(face, TopAbs_EDGE).More()) continue;  // shrunk to nothing
    // IsSame ignores the orientation, so a crossed face is recognised whichever way round it is
    // listed.
    const bool own = std::any_of(crossed.begin(), crossed.end(), [&](const TopoDS_Face& c) { return c.IsSame(face); });
    sheets.push_back(own ? PatchOver(face) : Sheetlike{face, face, {}});
    if (own) patches.Bind(face, sheets.back().patch);
  }
  // Cells keeps pointers to the sheets, so the vector must be complete by now and must not grow or
  // go away while the cells are in use.
  Cells cells(sheets);
  const TopTools_ListOfShape boundary = cells.Boundary();
  if (boundary.IsEmpty()) throw KernelFailure("Nothing of the solid is left.");
  const TopoDS_Shape solid = SolidsWithin(boundary);
  // The intersection knows a crossed face only by its patch, while the history starts from the
  // face itself. Everything else is looked up directly.
  const auto modified = [&](const TopoDS_Shape& cell) {
    const TopoDS_Shape* patch = patches.Seek(cell);
    return cells.ImagesOf(patch ? *patch : cell);
  };
  KernelResult result = StepOf({Together(faces)}, solid, {modified, [](const TopoDS_Shape&) { return TopTools_ListOfShape(); }});

  if (!ChangeIsSound(Together(faces), solid)) throw KernelFailure("The faces around the change cannot be sorted out.");

  // Patches have left their traces on other faces. Where two given faces met, they still do.
  ShapeUpgrade_UnifySameDomain unify(solid, true, true, false);
  TopTools_IndexedMapOfShape edges;
  for (const TopoDS_Face& face : faces) TopExp::MapShapes(face, TopAbs_EDGE, edges);
  // Without this the merge would also join given faces that happen to lie on one surface, and
  // their common edge would be lost.
  for (int i = 1; i <= edges.Extent(); i++)
    for (const TopoDS_Shape& image : modified(edges(i))) unify.KeepShape(image);
  // The shapes to keep must be named before this, since the merge happens here.
  unify.Build();
  KernelResult unified;
  unified.shape = unify.Shape();
  unified.history = unify.History();
  result.Then(unified);
  result.Then(WithoutLooseEdges(unified.shape));
  return result;
}
