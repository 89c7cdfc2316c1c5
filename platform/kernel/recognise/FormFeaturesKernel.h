#pragma once
// Recognises what was cut into a plain solid or put onto it: holes, pockets, bosses and pads.

#include <gp_Ax1.hxx>

#include "FaceGraph.h"

inline namespace kernel {

// Round ones turn about one axis with all their steps and bottoms; the others are pockets and pads.
enum class FormKind { Hole, Pocket, Boss, Pad };

struct FormFeature {
  FormKind kind = FormKind::Hole;
  std::vector<TopoDS_Face> faces;    // with the fillets and chamfers at its rim and foot
  std::vector<TopoDS_Face> bases;    // what it was put on
  std::vector<TopoDS_Face> exits;    // where a hole or pocket comes out again
  std::vector<TopoDS_Edge> rims;     // its borders on these, and between the steps of a hole
  std::vector<TopoDS_Edge> contour;  // the closed border on its bases
  gp_Ax1 axis;                       // of a round one, out of the material
  std::vector<double> radii;         // of its cylinders, each once, from the smallest
  int on = -1;                       // the feature that holds its base, -1 for the body itself
};

// Features are separated from the rest by closed borders inside a face; slots and steps that are open at the side are
// none.
std::vector<FormFeature> RecogniseForms(const FaceGraph& graph);

std::vector<double> RadiiOf(const std::vector<TopoDS_Face>& faces);  // as a feature tells them

}  // namespace kernel
