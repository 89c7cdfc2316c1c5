#include "GapKernel.h"

#include <Standard_ErrorHandler.hxx>

#include "GapFaces.h"
#include "GapRim.h"
#include "GapSearch.h"

std::optional<ClosedGap> CloseGap(const FaceNet& net, const std::vector<int>& removed, bool* twists) {
  try {
    OCC_CATCH_SIGNALS
    const GapRim rim(net, removed);
    std::optional<ClosedGap> closed;
    bool any = false;
    GapSearch(rim).Run([&](const GapPlan& plan) {
      closed = MakeGapFaces(rim, plan, any);
      return closed.has_value();
    });
    if (twists) *twists = any && !closed;
    return closed;
  } catch (const Standard_Failure&) {
    return {};
  }
}
