#pragma once
#include <Bnd_Box.hxx>
#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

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
