#include "GapKernel.h"

#include <Standard_ErrorHandler.hxx>

#include "GapFaces.h"
#include "GapRim.h"
#include "GapSearch.h"
#include "GuardedKernel.h"
#include "RemovalCheck.h"
#include "ShortSurfaces.h"

inline namespace kernel {

namespace {

bool IsPlausible(const GapRim& rim, const ClosedGap& closed) {
  std::vector<TopoDS_Face> removed;
  for (int face : rim.Removed()) removed.push_back(rim.Face(face));
  FacesOfTwo exchanged{removed, {}};
  for (const auto& [index, face] : closed.faces) {
    exchanged.gone.push_back(rim.Face(index));
    if (!face.IsNull()) exchanged.come.push_back(face);
  }
  return FillsGap(removed, exchanged);
}

// Rather a plan that leaves all faces looking where they did, and at least leaves them.
std::optional<ClosedGap> Close(const GapRim& rim, bool* twists) {
  std::optional<ClosedGap> closed, turning, losing;
  bool any = false;
  GapSearch(rim).Run([&](const GapPlan& plan) {
    closed = MakeGapFaces(rim, plan, any);
    if (closed && !IsPlausible(rim, *closed)) closed.reset();
    if (!closed || (!closed->turnsFace && !closed->losesFace)) return closed.has_value();
    std::optional<ClosedGap>& second = closed->losesFace ? losing : turning;
    if (!second) second = closed;
    closed.reset();
    return false;
  });
  if (!closed) closed = turning ? turning : losing;
  if (twists) *twists = any && !closed;
  return closed;
}

}  // namespace

std::optional<ClosedGap> CloseGap(const FaceNet& net, const std::vector<int>& removed, bool* twists) {
  try {
    OCC_CATCH_SIGNALS
    const GapRim rim(net, removed);
    if (const auto closed = Close(rim, twists)) return closed;
    constexpr size_t FEW = 10;  // among more faces that have got longer the search takes seconds, and finds nothing
    if (rim.Loops().size() > FEW) return {};
    FaceNet longer = net;
    const Handle(BRepTools_History) history = new BRepTools_History;
    if (!LengthenSurfaces(longer, rim, *history)) return {};
    std::optional<ClosedGap> closed = Close(GapRim(longer, removed), twists);
    if (!closed) return {};
    history->Merge(closed->history);
    closed->history = history;
    return closed;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return {};
  }
}

}  // namespace kernel
