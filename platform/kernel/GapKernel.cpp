/*
 * Hands the plans of the search to MakeGapFaces and keeps the latest outcome; an exception of the
 * kernel counts as no closed gap.
 */
#include "GapKernel.h"

#include <Standard_ErrorHandler.hxx>

#include "GapFaces.h"
#include "GapRim.h"
#include "GapSearch.h"

std::optional<ClosedGap> CloseGap(const FaceNet& net, const std::vector<int>& removed) {
  try {
    OCC_CATCH_SIGNALS
    const GapRim rim(net, removed);
    std::optional<ClosedGap> closed;
    GapSearch(rim).Run([&](const GapPlan& plan) {
      closed = MakeGapFaces(rim, plan);
      return closed.has_value();
    });
    return closed;
  } catch (const Standard_Failure&) {
    return {};
  }
}
