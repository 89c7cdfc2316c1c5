#pragma once
// Recognises lettering and marks that were embossed on a plain solid or engraved into it, also around a rod.

#include "FormFeaturesKernel.h"

inline namespace kernel {

struct Logo {
  std::vector<int> forms;  // its characters among the recognised forms, with what lies in an O
  double height = 0;       // by which it stands out of the face, or lies below it
  double size = 0;         // its greatest extent along the face
};

// Two low shapes or more beside each other on one face, all of one height and not all alike: equal ones are a pattern.
// At least one has an inner corner: boxes alone are the components of a board, rings alone hold seals.
std::vector<Logo> RecogniseLogos(const std::vector<FormFeature>& forms);

}  // namespace kernel
