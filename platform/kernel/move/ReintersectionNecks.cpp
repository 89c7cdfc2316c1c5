// Where all faces are in order but for borders that cross, as beside engraved letters that a side gets over: their
// necks close.

#include <BRepFeat_SplitShape.hxx>
#include <numbers>

#include "BordersKernel.h"
#include "Cells.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "Reintersection.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// From one border of a face to another. The places are on the curves of these.
struct NeckEnd {
  TopoDS_Face face;
  TopoDS_Edge borders[2];
  double at[2];
};

// Each neck as a face of its own, between two of its ends: what is there afterwards can do without.
struct NecksApart {
  KernelResult result;
  std::vector<TopoDS_Face> necks;  // none where the ends don't belong together in pairs
};

// Across a face, from one of its borders to another.
TopoDS_Edge SeamAt(const NeckEnd& end) {
  const auto placeOf = [&](int side) {
    double first = 0, last = 0;
    return BRep_Tool::CurveOnSurface(end.borders[side], end.face, first, last)->Value(end.at[side]);
  };
  const gp_Pnt2d from = placeOf(0), to = placeOf(1);
  TopLoc_Location location;
  const Handle(Geom_Surface) own = BRep_Tool::Surface(end.face, location), surface = BRep_Tool::Surface(end.face);
  const CurvePiece piece = CurveThrough([&](double share) {
    const gp_Pnt2d at = from.Translated(gp_Vec2d(from, to) * share);
    return surface->Value(at.X(), at.Y());
  });
  const TopoDS_Edge seam =
      EdgeBetween(piece, NewCorner(piece.curve->Value(piece.first)), NewCorner(piece.curve->Value(piece.last)));
  const Sheet sheet(surface);
  if (sheet.Type() != GeomAbs_Plane)
    AddImage(seam, ImageOn(sheet, piece, from.Translated(gp_Vec2d(from, to) / 2)), own, location);
  AdmitDeviation(seam);
  return seam;
}

NecksApart WithNecksApart(const TopoDS_Shape& solid, const std::vector<NeckEnd>& ends) {
  BRepFeat_SplitShape divided(solid);
  std::vector<TopoDS_Face> faces;
  for (const NeckEnd& end : ends) {
    divided.Add(SeamAt(end), end.face);
    AddCell(faces, end.face);
  }
  divided.Build();
  NecksApart apart{StepOf({solid}, divided.Shape(), ImagesOf(divided)), {}};
  const FaceGraph graph(apart.result.shape);
  std::set<int> parted;
  for (const TopoDS_Face& face : faces) {
    std::vector<TopoDS_Face> pieces = ImagesOf(std::vector{face}, *apart.result.history);
    std::ranges::sort(pieces, {}, AreaOf);  // a neck is smaller than what it joins
    const std::set<int> numbers = NumbersOf(graph, pieces);
    for (const TopoDS_Face& piece : pieces) {
      std::set<int> seams;
      const int number = graph.FindFace(piece);
      for (const int link : graph.LinksOf(number))
        if (numbers.contains(graph.Across(link, number)) && !parted.contains(link)) seams.insert(link);
      if (seams.size() != 2) continue;
      parted.merge(seams);
      apart.necks.push_back(piece);
    }
  }
  return apart.necks.size() * 2 == ends.size() ? apart : NecksApart();
}

// The ends of the necks that close, on the borders as they were. Nothing where others than these have changed there, or
// where a face is no neck but a step that gets as low as its ground.
std::vector<NeckEnd> NecksThatClose(const FaceChanges& changes, const Reshaping& work) {
  std::vector<NeckEnd> ends;
  for (const int face : work.crossed) {
    const TopoDS_Face& old = changes.graph.Face(face);
    const auto before = [&](const TopoDS_Edge& edge) {
      for (const int link : changes.graph.LinksOf(face)) {
        const TopoDS_Edge& known = changes.Link(link).edge;
        const TopoDS_Shape* next = work.Next().Seek(known);
        if (next ? next->IsSame(edge) : known.IsSame(edge)) return link;
      }
      return -1;
    };
    for (const BorderCrossing& crossing : BorderCrossingsOf(TopoDS::Face(work.Next().Find(old)))) {
      const int links[] = {before(crossing.edges[0]), before(crossing.edges[1])};
      if (links[0] < 0 || links[1] < 0) return {};
      if (BendAt(changes.graph, links[0]) * BendAt(changes.graph, links[1]) < 0) return {};
      NeckEnd end{old, {}, {}};
      for (const int side : {0, 1}) {
        end.borders[side] = changes.graph.EdgeOn(links[side], face);
        double first = 0, last = 0, from = 0, to = 0;
        BRep_Tool::Range(crossing.edges[side], first, last);
        BRep_Tool::Range(end.borders[side], from, to);
        end.at[side] = std::lerp(from, to, (crossing.at[side] - first) / (last - first));
      }
      ends.push_back(end);
    }
  }
  return ends;
}

// The edges between the halves of a ring.
std::vector<TopoDS_Edge> SeamsOf(const FaceGraph& graph, const std::set<int>& faces) {
  std::vector<TopoDS_Edge> seams;
  for (const int face : faces)
    for (const int link : graph.LinksOf(face))
      if (!IsFlat(graph.Face(face)) && OnSameSurface(graph.Face(face), graph.Face(graph.Across(link, face))))
        seams.push_back(graph.Edge(link));
  return seams;
}

}  // namespace

std::optional<KernelResult> Reintersection::WithNecksClosed() {
  constexpr size_t MostEnds = 16;
  constexpr double NearlyRound = 1.99 * std::numbers::pi;  // as a ring that is open now was before
  if (IsOpen() || !_Gone.empty() || !_Work.LostCorners().empty() || _Work.crossed.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<NeckEnd> ends = NecksThatClose(changes, _Work);
    if (ends.empty() || ends.size() > MostEnds || ends.size() % 2 == 1) return {};
    const NecksApart divided = WithNecksApart(_Solid, ends);
    if (divided.necks.empty()) return {};
    std::optional<KernelResult> closed = ChangedAlike(divided.result, [&](Reintersection& closing) {
      std::set<int> touched;
      return std::ranges::all_of(
          divided.necks, [&](const TopoDS_Face& neck) { return closing.Swallow(closing.FaceOf(neck), touched); });
    });
    if (!closed) return {};
    const std::vector<TopoDS_Edge> seams = ImagesOf(SeamsOf(changes.graph, _Work.crossed), *closed->history);
    if (!seams.empty()) closed->Then(WithoutSeams(closed->shape, seams, NearlyRound));
    return closed;
  });
}

}  // namespace kernel
