#pragma once
// Takes fillets off for the time of an edit and puts them back on the edges that stand in their place afterwards.

#include "BlendKernel.h"
#include "FeaturesKernel.h"

inline namespace kernel {

// What puts fillets of one radius on again, for who has only the solid without them.
struct LiftedRound {
  double radius = 0;
  std::vector<std::vector<gp_Pnt>> places;  // on each edge
  std::vector<TopoDS_Face> faces;           // that were taken off
};

class LiftedFillets {
 public:
  // Takes off every fillet that has one radius.
  explicit LiftedFillets(const TopoDS_Shape& solid);
  // Takes off every fillet that rests on the given faces, and those that run over these. Nothing to take off leaves the
  // solid as it is. A fillet that cannot go is refused by name.
  LiftedFillets(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& supports);

  bool IsEmpty() const { return _Steps.empty(); }
  // The solid without them, with its history.
  const KernelResult& Bare() const { return _Now; }
  std::vector<LiftedRound> Rounds() const;  // in the order in which they go on again
  // Where faces of the input are now.
  std::vector<TopoDS_Face> Follow(const std::vector<TopoDS_Face>& faces) const;

  // They return as they are on faces that went inwards by this: outer ones are smaller and may be none, inner ones
  // larger.
  void SetDepth(double inwards);
  // `edit` leads from the bare solid to its new shape; the answer from the input to the shape with its fillets on
  // again. A fillet whose edge is gone stays off; one that no longer fits is refused.
  KernelResult PutBack(const KernelResult& edit);

 private:
  struct Lifted {
    FilletRibbon ribbon;  // on the shape right after it was taken off
    bool convex = false;
    gp_Vec along;                    // where a varying radius runs to on a single edge
    std::vector<TopoDS_Face> faces;  // of the input
  };
  struct Step {
    FilletStep of;
    std::vector<Lifted> fillets;
    KernelResult since;  // from there to now
  };
  // Takes off the fillets of several steps at once.
  void Lift(const Fillets& fillets, const std::vector<FilletStep>& steps);
  void Advance(const KernelResult& next);

  KernelResult _Now;
  std::vector<Step> _Steps;
  std::vector<std::pair<int, int>> _Over;  // ribbons that run over others
};

}  // namespace kernel
