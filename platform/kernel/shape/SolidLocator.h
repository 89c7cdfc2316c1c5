#pragma once
#include <BRepClass3d_SolidClassifier.hxx>
#include <Bnd_Box.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <TopoDS_Face.hxx>
#include <memory>
#include <optional>
#include <vector>

#include "TolerancesKernel.h"

inline namespace kernel {

// `LocateInSolid` for many points: what the first one takes to learn about the faces serves all others.
class SolidLocator {
 public:
  explicit SolidLocator(const TopoDS_Shape& solid) : _Solid(solid) {}
  int Locate(const gp_Pnt& point, double tolerance = LengthTolerance);  // -1 in, 0 border, 1 out

 private:
  struct Wall {
    TopoDS_Face face;
    Bnd_Box box;
    std::unique_ptr<IntCurvesFace_Intersector> crossings;  // most are never asked
  };
  void Prepare();
  std::optional<int> LocateAlong(const gp_Lin& ray);

  const TopoDS_Shape _Solid;
  Bnd_Box _Box;
  std::vector<Wall> _Walls;
  std::optional<BRepClass3d_SolidClassifier> _Classifier;
};

// Tells how far places lie from faces: most of them are too far away to be asked.
class DepthGauge {
 public:
  struct Foot {
    double distance = RealLast();  // without faces, endless
    gp_Pnt point;
    TopoDS_Face face;
  };

  explicit DepthGauge(const std::vector<TopoDS_Face>& faces);
  // What lies farther than `most` is not looked for: then that is the distance.
  Foot Nearest(const gp_Pnt& place, double most = RealLast()) const;
  double At(const gp_Pnt& place, double most = RealLast()) const { return Nearest(place, most).distance; }

 private:
  struct Bounded {
    TopoDS_Face face;
    Bnd_Box box;
  };
  std::vector<Bounded> _Faces;
};

}  // namespace kernel
