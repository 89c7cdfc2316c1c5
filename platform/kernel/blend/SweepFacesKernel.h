#pragma once
// Changes a solid by bodies that its own faces make: what they pass over on a way, and what they add to it or take from
// it.

#include <TopoDS_Face.hxx>
#include <functional>
#include <gp_Ax1.hxx>
#include <gp_Pln.hxx>
#include <gp_Trsf.hxx>
#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// The way of faces: along a vector, or around an axis when there is an angle.
struct FaceSweep {
  gp_Vec along;
  gp_Ax1 axis;
  double angle = 0;              // radians
  double draft = 0;              // the new sides lean inwards by so much; straight ways of flat faces only
  bool draftFromEnd = false;     // the face keeps its size at the end of the way, not at the start
  std::optional<gp_Dir> pull;    // what the sides lean against, if not the way
  TopoDS_Shape upTo;             // ends there, not at the vector's end; without vector, straight off the face
  std::optional<gp_Pln> mirror;  // the same again on its other side
  bool keepSeams = false;  // new faces stay apart from old ones that they continue; a skin keeps the face at the start
  bool solidFromSkin = false;  // faces of a skin become the solid that they pass over
  bool keepRest = false;       // with the other faces of the skin beside it
};

// Adds what each face passes over, or takes it away where the face moves into the material. The faces around it stay
// where they are. On a skin, walls lead to the new places. The old faces lead to their new places.
KernelResult SweepFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const FaceSweep& sweep);

// Repeats a hole, a pocket or a boss at further places; all faces of the solid repeat the whole of it. The faces
// generate their copies, and stay unless they are to leave. Copies reach as far as the solid does at their place: what
// went right through it does so again.
KernelResult RepeatFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         const std::vector<gp_Trsf>& places, bool leave = false);

struct FacesToMove {
  std::vector<TopoDS_Face> faces;
  gp_Trsf motion;
};
// Moves whole holes, pockets and bosses along the flat faces that they stand on, whatever they run into there or beyond
// their borders. They reach as far as the solid does there. All come off first, so that they can exchange their places.
// Refuses faces that are only a part of one, but for round holes that run out of a side: these may come back.
KernelResult MoveForms(const TopoDS_Shape& solid, const std::vector<FacesToMove>& groups);
// The whole of one that stands in the middle of such faces, open nowhere else: also the floors, tops and ledges within
// the faces, which only slide along themselves. Nothing for other faces.
std::vector<TopoDS_Face> WholeFormOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                     const gp_Vec& way);
// Whether faces show the whole of the way a front or a back, as the end of a rod does: the walls that run along the way
// have none, and so cannot close the gap that the faces would leave.
bool TurnToWay(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way);
// Whether a form, or some of its walls, get beyond the face that it is open to or stands on, or below what stands
// there.
bool LeaveTheirGround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way);
bool TurnOffTheirGround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& turn);
bool OutgrowTheirGround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance);  // outwards
// Makes a pocket, window or pad larger by changing some of its walls, which get onto other ground: it is open to that,
// or reaches down to it, all over. The bevels between its walls go along.
using FacesChange = std::function<KernelResult(const TopoDS_Shape& form, const std::vector<TopoDS_Face>& walls,
                                               bool isCutOut, const std::vector<BevelToKeep>& bevels)>;
KernelResult StretchForm(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         const std::vector<BevelToKeep>& bevels, const FacesChange& change);

// Puts a solid or a skin onto another solid. A skin is closed first; whether it bounded a pocket or a boss tells what
// it does there. `Automatic` adds what sticks out and cuts what does not. Volumes that share walls keep these: what is
// added joins the one that it touches most.
enum class PasteKind { Automatic, Depression, Protrusion };
KernelResult Paste(const TopoDS_Shape& onto, const TopoDS_Shape& body, PasteKind kind);

// Walls along free edges of a skin, sewn to it: what the edges pass over on a way. With a target the walls end there;
// without a way the skin itself goes on up to the target. Each edge generates its wall and the edge at its far end.
KernelResult SweepBorder(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges, const FaceSweep& sweep);

}  // namespace kernel
