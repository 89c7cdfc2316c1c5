#pragma once
// Holes, pockets and bosses as bodies of their own: they come off a solid, go elsewhere or wait for it to change, and
// return to it.

#include <IntCurvesFace_Intersector.hxx>
#include <TopoDS_Face.hxx>
#include <functional>
#include <memory>
#include <optional>

#include "CombineKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

// A face of a solid with those that stand for it on a body made of it, or on what that became a part of.
struct Trace {
  TopoDS_Face origin;
  std::vector<TopoDS_Face> images;
};
using Traces = std::vector<Trace>;
void Follow(Traces& traces, const BRepTools_History& step);
Traces Present(Traces traces, const TopoDS_Shape& shape);  // what has made it into a shape
// The images alone are what became of their origins, whatever the kernel made of these.
void ReportPlaces(const Traces& traces, KernelResult& result);
// Of several on one surface, each origin leads to what lies where it lay, shifted.
void TellApart(Traces& traces, const gp_Vec& shift = {});

// A flat or round end of a form that is no wall of it: there, what it takes from a solid opens, and what it adds
// stands.
struct OpenEnd {
  TopoDS_Face face;
  gp_Dir outwards;      // along the walls
  int side = 0;         // of a round end instead: 1 when it looks away from its axis, -1 towards it
  bool isFree = false;  // nothing of the solid was beyond it

  gp_Dir OutwardsAt(const gp_Pnt& place) const;
};

struct FormBody {
  TopoDS_Shape shape;
  BooleanKind kind;  // how it comes to a solid: what is cut into that as a difference
  Traces traces;
  std::vector<OpenEnd> ends = {};

  std::vector<TopoDS_Face> Origins() const;
  std::vector<TopoDS_Face> Lids() const;  // that close it where the solid is or was
  void Then(const KernelResult& step);    // becomes longer, say
  FormBody At(const gp_Trsf& place) const;
  void Take(const FormBody& other);  // several come to a solid in one step, which costs the whole of that
};

// Those faces of a solid, as they lie in it: they may be given the other way round.
std::vector<TopoDS_Face> AsInSolid(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);

// What faces take from a solid, and what they add to it.
std::vector<FormBody> FormsOfFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);
// The same for each connected piece of them. What is added comes first: a tube is there before its hole.
std::vector<FormBody> FormsOfPieces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);

// True when the closed body lies on the side of the skin that had no material.
bool BoundedAPocket(const TopoDS_Shape& skin, const KernelResult& closed);

// `traces` are those of all forms before.
void Put(const FormBody& form, KernelResult& result, Traces& traces, bool mergeSeams = true);

// All of them at once. The history leads from each face to what lies where it lay, shifted: one drill may make several
// holes, as those opposite each other in a tube.
KernelResult Drilled(KernelResult solid, const std::vector<FormBody>& drills, const gp_Vec& shift = {});

// What is around the open ends of forms, in one solid.
class EndGround {
 public:
  explicit EndGround(const TopoDS_Shape& solid);

  // Of a form that this solid has; all its lids may be open ends.
  void FindEnds(FormBody& form);
  // Moves the ends farther off, where a hole would be closed or a pin would not reach the solid. The next border of the
  // material counts: a hole through the upper one of two plates leaves the lower one alone.
  void Reach(FormBody& form);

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
  Faces FacesAlong(const OpenEnd& end);
  static std::optional<Border> NextBorder(const Faces& faces, const gp_Pnt& from, const gp_Dir& way);
  static double WayOut(const Faces& faces, const gp_Pnt& from, const gp_Dir& way);  // of all that is there
  double WayToGround(const OpenEnd& end, BooleanKind kind);

  std::vector<Face> _Faces;
};

// A face beside the forms, and what stands in its place now.
struct MovedSupport {
  TopoDS_Face before, now;
};

// Puts faces back that were taken off `before`, on what an edit made of the rest. Where a support has moved, a form
// gets longer or shorter; one that stands on a single support moves along with it when `alongWithSupport`. What went
// right through the solid does so again. The history leads from `edited` and from the faces.
KernelResult RestoreFaces(const TopoDS_Shape& edited, const TopoDS_Shape& before, const std::vector<TopoDS_Face>& faces,
                          const std::vector<MovedSupport>& supports, bool alongWithSupport);
// The same around a change that they would be in the way of: `change` gets the solid without them.
KernelResult ChangeWithout(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                           const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
