#pragma once
// Lets forms that get to another place of a solid end where that does.

#include <Bnd_Box.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>
#include <memory>
#include <optional>

#include "CombineKernel.h"

inline namespace kernel {

// A flat end of a form that is no wall of it: there, what it takes from a solid opens, and what it adds stands.
struct OpenEnd {
  TopoDS_Face face;
  gp_Dir outwards;  // along the walls
};

// What is around the open ends of forms, in one solid.
class EndGround {
 public:
  explicit EndGround(const TopoDS_Shape& solid);

  // Of a form that this solid has; all its faces but the walls may be open ends.
  std::vector<OpenEnd> EndsOf(const TopoDS_Shape& form, BooleanKind kind, const std::vector<TopoDS_Shape>& walls);
  // The form with ends farther off, where a hole would be closed or a pin would not reach the solid. The next border of
  // the material counts: a hole through the upper one of two plates leaves the lower one alone.
  KernelResult Reach(const TopoDS_Shape& form, BooleanKind kind, const std::vector<OpenEnd>& ends);

 private:
  struct Face {
    TopoDS_Face face;
    Bnd_Box box;
    std::unique_ptr<IntCurvesFace_Intersector> crossings = nullptr;  // most are never asked
  };
  struct Border {
    double distance;
    bool leaves;  // the material
  };
  using Faces = std::vector<Face*>;
  Faces FacesAlong(const TopoDS_Face& end, const gp_Dir& way);
  static std::optional<Border> NextBorder(const Faces& faces, const gp_Pnt& from, const gp_Dir& way);
  double WayToGround(const OpenEnd& end, BooleanKind kind);

  std::vector<Face> _Faces;
};

}  // namespace kernel
