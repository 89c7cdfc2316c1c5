/*
 * Holds a table of broken, odd or barely valid solids, each with a name, a function that makes it
 * and, for some, the volume expected. A maker starts from a sound block, a drilled one or its
 * spline version and changes topology or geometry in place, or it assembles faces and shells
 * directly. The edits work because copies of a shape share one underlying object, so a helper that
 * gets a copy still changes the solid that is returned. Nothing is built until a maker is called,
 * and each call starts afresh.
 */
#include "DamagedSolids.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeHalfSpace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRep_Builder.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TFace.hxx>
#include <BRep_TVertex.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <gp_Pln.hxx>
#include <limits>
#include <numbers>

namespace {

// Comparisons such as less or greater are false for NaN, so a plain range check can let it pass.
constexpr double NoNumber = std::numeric_limits<double>::quiet_NaN(),
                 Infinite = std::numeric_limits<double>::infinity();
// 100 * 60 * 40 = 240000; the hole of radius 8 through the height of 40 takes about 8042.5, which
// leaves 231957.5.
constexpr double BlockVolume = 240000, DrilledVolume = BlockVolume - std::numbers::pi * 8 * 8 * 40;

// --- Sound ones -------------------------------------------------------------------------------------------------

TopoDS_Shape Box(const gp_Pnt& from, const gp_Pnt& to) {
  return BRepPrimAPI_MakeBox(from, to).Solid();
}
TopoDS_Shape Block() {
  return Box({0, 0, 0}, {100, 60, 40});
}
TopoDS_Shape Drilled() {
  // The pin runs from z = -1 to z = 41, so it sticks out of the block by 1 at both ends and its
  // caps never coincide with the block's faces.
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2({50, 30, -1}, gp::DZ()), 8, 42).Solid();
  // The copy gives the result parts of its own, so that damage done to them later reaches no other
  // shape.
  return BRepBuilderAPI_Copy(BRepAlgoAPI_Cut(Block(), pin).Shape()).Shape();
}
TopoDS_Shape Splines() {
  // Turns all surfaces and curves into splines; the entry that edits a pole relies on that for its
  // cast.
  return BRepBuilderAPI_NurbsConvert(Drilled(), true).Shape();
}

// --- Their parts ------------------------------------------------------------------------------------------------

// The last parts of a drilled block belong to its hole.
TopoDS_Shape Part(const TopoDS_Shape& shape, TopAbs_ShapeEnum kind, int number = 1) {
  // The map holds each part once, even an edge that two faces share, and counts from 1. Negative
  // numbers count from the end: of the 6 faces of a block, -1 gives 6 + 1 - 1 = 6. Zero is out of
  // range.
  TopTools_IndexedMapOfShape parts;
  TopExp::MapShapes(shape, kind, parts);
  return parts(number > 0 ? number : parts.Extent() + 1 + number);
}
// The reference leads into the object that all copies of the face share, so a change through it
// shows in the whole solid. It is valid only as long as some shape still holds that face.
BRep_TFace& FaceOf(const TopoDS_Shape& shape, int number = 1) {
  return static_cast<BRep_TFace&>(*Part(shape, TopAbs_FACE, number).TShape());
}
BRep_TEdge& EdgeOf(const TopoDS_Shape& shape, int number = 1) {
  return static_cast<BRep_TEdge&>(*Part(shape, TopAbs_EDGE, number).TShape());
}
BRep_TVertex& CornerOf(const TopoDS_Shape& shape) {
  return static_cast<BRep_TVertex&>(*Part(shape, TopAbs_VERTEX).TShape());
}

// Takes `whole` by value: the orientation is reset on the copy alone, while the child list belongs
// to the shared object and changes for all. Parts built into a shape are frozen, and the builder
// refuses to edit them until they are marked free. The search ignores orientation but the builder
// does not, so it gets the child as stored, not `part`. Only the first match goes; without a match
// nothing happens.
void Remove(TopoDS_Shape whole, const TopoDS_Shape& part) {
  whole.Orientation(TopAbs_FORWARD);
  whole.Free(true);
  for (TopoDS_Iterator each(whole, false, false); each.More(); each.Next())
    if (each.Value().IsSame(part)) return BRep_Builder().Remove(whole, each.Value());
}
// With `whole` set forward, the builder stores `part` in the orientation it comes with; in a
// reversed one it would flip it.
void Add(TopoDS_Shape whole, const TopoDS_Shape& part) {
  whole.Orientation(TopAbs_FORWARD);
  whole.Free(true);
  BRep_Builder().Add(whole, part);
}

// Puts the shells in as they are, without a check of nesting, overlap or orientation. An empty
// list gives a solid without children.
TopoDS_Shape SolidOf(const std::vector<TopoDS_Shape>& shells) {
  TopoDS_Solid solid;
  BRep_Builder().MakeSolid(solid);
  for (const TopoDS_Shape& shell : shells) BRep_Builder().Add(solid, shell);
  return solid;
}
// One shell of all faces, said to be closed.
TopoDS_Shape SolidOfFaces(const std::vector<TopoDS_Shape>& shapes) {
  // Faces keep their orientation and go on sharing the edges they shared before; nothing is sewn.
  // The closed flag is set even if the faces leave gaps or there are none.
  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  for (const TopoDS_Shape& shape : shapes) {
    TopTools_IndexedMapOfShape faces;
    TopExp::MapShapes(shape, TopAbs_FACE, faces);
    for (int i = 1; i <= faces.Extent(); i++) BRep_Builder().Add(shell, faces(i));
  }
  shell.Closed(true);
  return SolidOf({shell});
}
TopoDS_Shape ShellOf(const TopoDS_Shape& solid) {
  return Part(solid, TopAbs_SHELL);
}

// The corners must lie at z = 0, because the face is laid on that plane whatever the outline; the
// prism is 10 high.
TopoDS_Shape Prism(const std::vector<gp_Pnt>& corners) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner : corners) outline.Add(corner);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(gp_Pln(), outline.Wire()).Face(), gp_Vec(0, 0, 10)).Shape();
}

// A solid after something was done to it.
template <class Damage>
std::function<TopoDS_Shape()> With(TopoDS_Shape (*make)(), Damage damage) {
  // The solid is made anew on each call, so damage never adds up. `damage` gets a const shape but
  // writes to what lies beneath it, which is why the same handle can be returned.
  return [=] {
    const TopoDS_Shape solid = make();
    damage(solid);
    return solid;
  };
}

template <class Damage>
std::function<TopoDS_Shape()> WithRange(TopoDS_Shape (*make)(), int edge, Damage damage) {
  // An edge keeps a list with its curve in space and its images on the faces. Those that have a
  // parameter range pass the cast; others, such as a note on continuity between two faces, are
  // skipped. `damage` is called for each that passes, so it must ask for the kind if it means only
  // one.
  return With(make, [=](const TopoDS_Shape& solid) {
    for (BRep_ListIteratorOfListOfCurveRepresentation it(EdgeOf(solid, edge).ChangeCurves()); it.More(); it.Next())
      if (const auto curve = Handle(BRep_GCurve)::DownCast(it.Value()); !curve.IsNull()) damage(*curve);
  });
}

// Scales about the origin and shifts along x: Placed(2, 0) makes the block 200 by 120 by 80. The
// false keeps Located from throwing at a scale other than 1.
std::function<TopoDS_Shape()> Placed(double scale, double x) {
  return [=] {
    gp_Trsf place;
    place.SetValues(scale, 0, 0, x, 0, scale, 0, 0, 0, 0, scale, 0);
    return Block().Located(TopLoc_Location(place), false);
  };
}

// The normal is z, so `x` only shifts the origin within the plane z = 0: PlaneAt(7) and PlaneAt(0)
// cover the same points but count their parameters from different places.
gp_Pln PlaneAt(double x) {
  return gp_Pln(gp_Ax3(gp_Pnt(x, 0, 0), gp::DZ()));
}

}  // namespace

// The table is filled on the first call and lives until the program ends, so references to its
// entries stay valid. An entry without a volume keeps the default of 0.
const std::vector<DamagedSolid>& GetDamagedSolids() {
  static const std::vector<DamagedSolid> solids{
      // What is missing
      {"nothing", [] { return TopoDS_Shape(); }},
      {"a solid without shells", [] { return SolidOf({}); }},
      {"a shell without faces", [] { return SolidOfFaces({}); }},
      {"a face without surface", With(Block, [](auto& solid) { FaceOf(solid).Surface({}); })},
      {"a hole without surface", With(Drilled, [](auto& solid) { FaceOf(solid, -1).Surface({}); })},
      {"an edge without curves", With(Block, [](auto& solid) { EdgeOf(solid).ChangeCurves().Clear(); })},
      {"a circle without curves", With(Drilled, [](auto& solid) { EdgeOf(solid, -1).ChangeCurves().Clear(); })},
      {"an edge with images alone", With(Splines, [](auto& solid) { EdgeOf(solid).ChangeCurves().RemoveFirst(); }),
       DrilledVolume},
      {"all edges without curves", With(Drilled,
                                        [](auto& solid) {
                                          // Needed for the count alone; clearing curves leaves the
                                          // topology as it was, so EdgeOf finds the same edges
                                          // under the same numbers.
                                          TopTools_IndexedMapOfShape edges;
                                          TopExp::MapShapes(solid, TopAbs_EDGE, edges);
                                          for (int i = 1; i <= edges.Extent(); i++)
                                            EdgeOf(solid, i).ChangeCurves().Clear();
                                        })},
      {"an edge without corners", With(Block,
                                       [](auto& solid) {
                                         // Each round drops the first child that is left, so the
                                         // loop ends once the edge has no corners.
                                         const TopoDS_Shape edge = Part(solid, TopAbs_EDGE);
                                         while (edge.NbChildren()) Remove(edge, TopoDS_Iterator(edge).Value());
                                       })},
      {"a face without border",
       With(Block, [](auto& solid) { Remove(Part(solid, TopAbs_FACE), Part(Part(solid, TopAbs_FACE), TopAbs_WIRE)); })},
      {"a border without edges", With(Block,
                                      [](auto& solid) {
                                        const TopoDS_Shape wire = Part(solid, TopAbs_WIRE);
                                        while (wire.NbChildren()) Remove(wire, TopoDS_Iterator(wire).Value());
                                      })},
      {"a border that lacks an edge",
       With(Block, [](auto& solid) { Remove(Part(solid, TopAbs_WIRE), Part(solid, TopAbs_EDGE)); })},
      {"a box without a lid", With(Block, [](auto& solid) { Remove(ShellOf(solid), Part(solid, TopAbs_FACE)); })},
      {"a box without a lid that is said to be closed", With(Block,
                                                             [](auto& solid) {
                                                               // The flag belongs to the shell that the solid
                                                               // shares, so setting it through this handle marks
                                                               // the solid's own shell, now one face short.
                                                               TopoDS_Shape shell = ShellOf(solid);
                                                               Remove(shell, Part(solid, TopAbs_FACE));
                                                               shell.Closed(true);
                                                             })},
      {"a drilled block without the hole's wall",
       With(Drilled, [](auto& solid) { Remove(ShellOf(solid), Part(solid, TopAbs_FACE, -1)); })},
      {"a solid of one face", [] { return SolidOfFaces({Part(Block(), TopAbs_FACE)}); }},
      {"a face alone", [] { return Part(Drilled(), TopAbs_FACE); }},
      {"an edge alone", [] { return Part(Block(), TopAbs_EDGE); }},
      // What is no number, or none that can be
      {"a corner that is nowhere", With(Block,
                                        [](auto& solid) {
                                          // Only the point stored in the corner changes; the
                                          // curves of its edges still end at the old place.
                                          CornerOf(solid).Pnt({NoNumber, 0, 0});
                                        })},
      {"a corner at infinity", With(Block,
                                    [](auto& solid) {
                                      CornerOf(solid).Pnt({Infinite, 0, 0});
                                    })},
      {"a corner far away", With(Block,
                                 [](auto& solid) {
                                   // Finite, yet its square of 1e400 is beyond the range of a
                                   // double, so squared distances become infinite.
                                   CornerOf(solid).Pnt({1e200, 0, 0});
                                 })},
      {"a corner beside its edges", With(Block,
                                         [](auto& solid) {
                                           // Whichever corner this is, the new point lies inside
                                           // the block, about 4.24 from the nearest edges, far
                                           // more than the kernel's usual tolerance of 1e-7.
                                           CornerOf(solid).Pnt({3, 3, 3});
                                         })},
      {"a corner without tolerance", With(Block, [](auto& solid) { CornerOf(solid).Tolerance(NoNumber); })},
      {"a corner that reaches over all", With(Block, [](auto& solid) { CornerOf(solid).Tolerance(1000); })},
      {"a plane that is nowhere",
       With(Block, [](auto& solid) { FaceOf(solid).Surface(new Geom_Plane(PlaneAt(NoNumber))); })},
      {"a plane elsewhere", With(Block, [](auto& solid) { FaceOf(solid).Surface(new Geom_Plane(PlaneAt(7))); })},
      {"a cylinder for a plane",
       With(Block,
            [](auto& solid) {
              // Touches the plane z = 0 along the x axis and bends away from it: at y = 60 it lies
              // about 3.6 lower.
              FaceOf(solid).Surface(new Geom_CylindricalSurface(gp_Ax3({0, 0, -500}, gp::DX()), 500));
            })},
      {"a plane that is a line", With(Block,
                                      [](auto& solid) {
                                        // A line along x swept along x: every point is (u + v, 0,
                                        // 0), so the surface has no area and no normal.
                                        FaceOf(solid).Surface(
                                            new Geom_SurfaceOfLinearExtrusion(new Geom_Line(gp::OX()), gp::DX()));
                                      })},
      {"a line that is nowhere", WithRange(Block, 1,
                                           [](auto& curve) {
                                             // The images on the faces stay good, so curve and
                                             // images contradict each other.
                                             if (curve.IsCurve3D())
                                               curve.Curve3D(new Geom_Line(gp_Pnt(NoNumber, 0, 0), gp::DX()));
                                           })},
      {"a spline that is nowhere", With(Splines,
                                        [](auto& solid) {
                                          // The cast gives another handle to the surface the face
                                          // uses, so SetPole works in place and nothing has to be
                                          // set back.
                                          const auto spline =
                                              Handle(Geom_BSplineSurface)::DownCast(FaceOf(solid, -1).Surface());
                                          spline->SetPole(1, 1, {0, NoNumber, 0});
                                        })},
      {"an image that is nowhere", WithRange(Drilled, -1,
                                             [](auto& curve) {
                                               // The curve in space stays good; only images on
                                               // surfaces are replaced.
                                               if (curve.IsCurveOnSurface())
                                                 curve.PCurve(new Geom2d_Line(gp_Pnt2d(NoNumber, 0), gp::DX2d()));
                                             })},
      {"an edge of no length in parameters", WithRange(Block, 1, [](auto& curve) { curve.SetRange(5, 5); })},
      {"an edge that runs backwards", WithRange(Block, 1, [](auto& curve) { curve.SetRange(9, 2); })},
      {"an edge from nowhere", WithRange(Block, 1, [](auto& curve) { curve.SetRange(NoNumber, 5); })},
      {"an edge without end", WithRange(Block, 1, [](auto& curve) { curve.SetRange(0, Infinite); })},
      {"a place that is nowhere", Placed(1, NoNumber)},
      {"a side that is placed elsewhere", With(Block,
                                               [](auto& solid) {
                                                 const TopoDS_Shape shell = ShellOf(solid),
                                                                    face = TopoDS_Iterator(shell).Value();
                                                 // Mirrors at the plane x = 50, so x becomes 100 - x
                                                 // and a side at x = 0 lands on x = 100. Only the
                                                 // placement changes, not the surface or edges
                                                 // beneath; false keeps Located from throwing at the
                                                 // mirror.
                                                 gp_Trsf place;
                                                 place.SetMirror(gp_Ax2({50, 0, 0}, gp::DX()));
                                                 Remove(shell, face);
                                                 Add(shell, face.Located(TopLoc_Location(place), false));
                                               })},
      {"a place without scale", Placed(NoNumber, 0)},
      {"a place twice as large", Placed(2, 0)},
      {"a tiny box",
       [] {
         // 1e-5 is a hundred times the kernel's usual tolerance of 1e-7, so corners are still told
         // apart.
         return Box({0, 0, 0}, {1e-5, 1e-5, 1e-5});
       }},
      {"a plate without thickness",
       [] {
         // The thickness is only ten times the usual tolerance of 1e-7.
         return Box({0, 0, 0}, {100, 60, 1e-6});
       }},
      {"a rod without thickness",
       [] {
         return Box({0, 0, 0}, {100, 1e-6, 1e-6});
       }},
      {"a box larger than any model",
       [] {
         // Near 1e12 neighbouring doubles are about 1.2e-4 apart, so coordinates there cannot
         // resolve a tolerance of 1e-7.
         return Box({0, 0, 0}, {1e12, 1e12, 1e12});
       }},
      {"a half-space",
       [] {
         // A face made from a plane alone has no border. The point (0, 0, 1) tells on which side
         // the matter lies, so the solid is all of z > 0 and has no finite volume.
         const TopoDS_Face border = BRepBuilderAPI_MakeFace(gp_Pln());
         return TopoDS_Shape(BRepPrimAPI_MakeHalfSpace(border, gp_Pnt(0, 0, 1)).Solid());
       }},
      // What is all there, though not in order
      {"a shell for each face",
       [] {
         // SolidOfFaces serves only to wrap one face in a shell, which ShellOf takes out again.
         // The seven faces, six sides and the hole's wall, give seven shells that still share
         // edges, as all come from one drilled block.
         std::vector<TopoDS_Shape> shells;
         for (TopExp_Explorer face(Drilled(), TopAbs_FACE); face.More(); face.Next())
           shells.push_back(ShellOf(SolidOfFaces({face.Current()})));
         return SolidOf(shells);
       },
       DrilledVolume},
      {"faces that share no edges",
       [] {
         // Each face is copied by itself, so an edge between two faces becomes two edges that
         // coincide in place but not in identity.
         std::vector<TopoDS_Shape> faces;
         for (TopExp_Explorer face(Drilled(), TopAbs_FACE); face.More(); face.Next())
           faces.push_back(BRepBuilderAPI_Copy(face.Current()).Shape());
         return SolidOfFaces(faces);
       },
       DrilledVolume},
      {"a void in the shell around it",
       [] {
         // The inner box keeps its outward faces, yet the expected volume counts it as a void:
         // 240000 - 10 * 10 * 10 = 239000.
         return SolidOfFaces({Block(), Box({5, 5, 5}, {15, 15, 15})});
       },
       BlockVolume - 1000},
      {"a hole without images",
       With(Drilled,
            [](auto& solid) {
              // These are the last three edges: the hole's two circles and its seam.
              for (const int edge : {-1, -2, -3}) {
                // Relies on the curve in space being the first in the list, as does the entry that
                // keeps images alone by removing the first. The handle is taken before the list is
                // cleared and so keeps the curve alive.
                BRep_ListOfCurveRepresentation& curves = EdgeOf(solid, edge).ChangeCurves();
                const Handle(BRep_CurveRepresentation) line = curves.First();
                curves.Clear();
                curves.Append(line);
              }
            }),
       DrilledVolume},
      // What does not fit together
      {"two overlapping boxes in one shell",
       [] {
         // The boxes have 50 * 30 * 20 = 30000 in common, and no edges where their faces cross.
         return SolidOfFaces({Block(), Box({50, 30, 20}, {150, 90, 60})});
       }},
      {"two boxes side by side in one shell",
       [] {
         // A gap of 100 lies between them, so the one shell falls into two separate pieces.
         return SolidOfFaces({Block(), Box({200, 0, 0}, {300, 60, 40})});
       }},
      {"two boxes in one shell that share an edge",
       [] {
         // The boxes meet only along x = 100, y = 60. Fusing makes that one common edge, on which
         // four faces meet instead of two.
         return SolidOfFaces({BRepAlgoAPI_Fuse(Block(), Box({100, 60, 0}, {150, 90, 40})).Shape()});
       }},
      {"two overlapping shells",
       [] {
         return SolidOf({ShellOf(Block()), ShellOf(Box({50, 30, 20}, {150, 90, 60}))});
       }},
      {"a shell within another one",
       [] {
         // Neither shell is reversed, so only the nesting tells that the inner one is a void, as
         // the volume of 239000 expects.
         return SolidOf({ShellOf(Block()), ShellOf(Box({5, 5, 5}, {15, 15, 15}))});
       },
       BlockVolume - 1000},
      {"a void that reaches out",
       [] {
         // Reversed, the second shell bounds a void, but it runs on to x = 150 while the block
         // ends at 100.
         return SolidOf({ShellOf(Block()), ShellOf(Box({50, 30, 20}, {150, 90, 60})).Reversed()});
       }},
      {"voids that cross",
       [] {
         // Both voids lie within the block; the first is long in x, the second in y, and they
         // share a cube of 10 * 10 * 10.
         return SolidOf({ShellOf(Block()), ShellOf(Box({10, 20, 10}, {60, 30, 30})).Reversed(),
                         ShellOf(Box({20, 10, 15}, {30, 50, 25})).Reversed()});
       }},
      {"a void alone", [] { return SolidOf({ShellOf(Block()).Reversed()}); }},
      {"a shell twice",
       [] {
         // One shell listed twice, not two equal ones: both entries lead to the same object.
         const TopoDS_Shape shell = ShellOf(Block());
         return SolidOf({shell, shell});
       }},
      {"a face twice", With(Block, [](auto& solid) { Add(ShellOf(solid), Part(solid, TopAbs_FACE)); }), BlockVolume},
      {"a face inside out",
       With(Block,
            [](auto& solid) {
              // The reversed face still shares its edges with its neighbours; only its sense is
              // wrong, so the full volume is expected. It also moves to the end of the shell's
              // list.
              const TopoDS_Shape shell = ShellOf(solid), face = TopoDS_Iterator(shell).Value();
              Remove(shell, face);
              Add(shell, face.Reversed());
            }),
       BlockVolume},
      {"a border twice", With(Block, [](auto& solid) { Add(Part(solid, TopAbs_FACE), Part(solid, TopAbs_WIRE)); })},
      {"an edge twice", With(Block, [](auto& solid) { Add(Part(solid, TopAbs_WIRE), Part(solid, TopAbs_EDGE)); })},
      {"a face beside a corner of the box",
       [] {
         // The small box touches the block only in the point (100, 60, 40), and one face of it
         // encloses nothing.
         return SolidOfFaces({Block(), Part(Box({100, 60, 40}, {110, 70, 50}), TopAbs_FACE)});
       }},
      {"an outline that crosses itself",
       [] {
         // The two slanted sides cross at (25, 20), where the outline has no corner.
         return Prism({{0, 0, 0}, {50, 40, 0}, {50, 0, 0}, {0, 40, 0}});
       }},
      {"an outline that comes back on itself",
       [] {
         // From (50, 40) the outline runs out to (80, 40) and back: a spike 30 long that encloses
         // no area.
         return Prism({{0, 0, 0}, {50, 0, 0}, {50, 40, 0}, {80, 40, 0}, {50, 40, 0}, {0, 40, 0}});
       }},
      {"a ball head that the kernel bored beside its pole",
       [] {
         const auto pin = [](const gp_Pnt& from, double radius) {
           return BRepPrimAPI_MakeCylinder(gp_Ax2(from, gp::DZ()), radius, 60).Solid();
         };
         // The shaft of radius 3.2 runs from z = -65 to z = -5 and so ends within the ball of
         // radius 8.
         const TopoDS_Shape head = BRepAlgoAPI_Fuse(BRepPrimAPI_MakeSphere(8).Solid(), pin({0, 0, -65}, 3.2)).Shape();
         // The bore's axis is at x = 1.236866 and its radius 1.236865, so its wall passes the
         // ball's pole at a distance of only 1e-6. It starts at z = 6 and leaves through the top.
         return BRepAlgoAPI_Cut(head, pin({1.236866, 0, 6}, 1.236865)).Shape();
       }},
      {"a sphere with a border of its own seam",
       [] { return SolidOfFaces({Part(BRepPrimAPI_MakeSphere(10).Solid(), TopAbs_FACE)}); }},
  };
  return solids;
}
