#pragma once
#include <Geom_Surface.hxx>
#include <TopoDS_Shape.hxx>

#include "Solids.h"

// Makes a clean solid look as if it came from a mesh: faces in pieces that lie a little off. Edges stay where they
// were, with tolerances that reach the faces.
//
//   ZavBody* body = ConvertedSolid(scene.Block(100, 60, 40))
//                       .Split({50, 30, 40}, {30, 0, 0}, {1, 0, 0})  // the top, along x = 30
//                       .Shift({10, 30, 40}, {0, 0, 0.02})           // its smaller piece
//                       .Put(scene);
class ConvertedSolid {
 public:
  explicit ConvertedSolid(const ZavBody* clean);

  // Cuts the face at a point along a plane. All cuts come before the first face moves.
  ConvertedSolid& Split(const ZavMathPoint& at, const ZavMathPoint& on, const ZavMathVector& normal);
  ConvertedSolid& Shift(const ZavMathPoint& at, const ZavMathVector& by);
  ConvertedSolid& Turn(const ZavMathPoint& at, const ZavMathPoint& about, const ZavMathVector& axis, double degrees);
  ConvertedSolid& SetRadius(const ZavMathPoint& at, double radius);            // of a cylinder
  ConvertedSolid& Continue(const ZavMathPoint& at, const ZavMathPoint& from);  // on the surface of the other face
  ConvertedSolid& DescribeAsFreeForms();         // planes, cylinders, lines … all as splines; comes last
  ConvertedSolid& Open(const ZavMathPoint& at);  // a skin without that face
  // Turned in space, one corner in `every` up to `noise` off its place, and stored as files have it: in single
  // precision, or as text with so many digits. Each triangle may be cut in four, so many times.
  ConvertedSolid& DivideIntoTriangles(double noise = 0, int digits = 0, int every = 1, int cuts = 0);
  ZavBody* Put(Scene& scene);

 private:
  Handle(Geom_Surface) SurfaceAt(const ZavMathPoint& at);  // its own, to be changed where it stands

  TopoDS_Shape _Shape;
  bool _IsLoose = false;
};
