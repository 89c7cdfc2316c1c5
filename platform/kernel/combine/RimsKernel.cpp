/*
 * Builds a solid from a skin and its offset copy by pairing their free edges and putting a face
 * between the two edges of each pair. SolidUpTo drives the work: Rims gathers the free edges of
 * both sides, and its Faces cuts them into pieces that match one to one and fills what remains at
 * corners. SolidOf then sews these faces to the two skins, or rebuilds the solid from enclosed
 * cells when sewing does not give one. The volume is checked last, and steps that find no answer
 * throw a KernelFailure.
 */
#include "RimsKernel.h"

#include <BOPAlgo_MakerVolume.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFill.hxx>
#include <array>
#include <functional>
#include <set>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr double SAME = 1e-3;  // of the distance
constexpr double ASKEW = 0.1;  // radians: what closes a corner runs elsewhere than the border

struct Border {
  TopoDS_Edge edge;  // forward
  TopoDS_Face face;
};

// A piece of an edge, told by parameters.
struct Piece {
  TopoDS_Edge edge;
  // `from` may be the greater one; the piece then runs against its edge, and At follows it. With 6
  // and 2, At(0.25) is 5.
  double from, to;
  double At(double share) const { return from + (to - from) * share; }
  gp_Pnt PointAt(double share) const { return BRepAdaptor_Curve(edge).Value(At(share)); }
};

// An edge is a border when its link has no second face. Turned forward, it runs with its curve,
// whatever way the face uses it.
std::vector<Border> BordersOf(const TopoDS_Shape& skin) {
  std::vector<Border> borders;
  const FaceGraph graph(skin);
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second < 0) borders.push_back({TopoDS::Edge(link.edge.Oriented(TopAbs_FORWARD)), graph.Face(link.first)});
  return borders;
}

TopoDS_Edge EdgeOf(const Piece& piece) {
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(piece.edge, first, last);
  // A piece that runs backwards gets a reversed curve, so that its edge still starts at `from`. On
  // a line, where reversing negates parameters, 5 to 2 becomes -5 to -2.
  if (piece.from < piece.to) return BRepBuilderAPI_MakeEdge(curve, piece.from, piece.to);
  return BRepBuilderAPI_MakeEdge(curve->Reversed(), curve->ReversedParameter(piece.from),
                                 curve->ReversedParameter(piece.to));
}

// What lies between two edges that run the same way, flat where it can be.
TopoDS_Face Between(const TopoDS_Edge& edge, const TopoDS_Edge& above) {
  // The wire runs along `edge`, across to the end of `above`, back along that and across to the
  // start. If the two ran opposite ways, the connecting lines would join the wrong ends.
  BRepBuilderAPI_MakeWire around(edge);
  around.Add(BRepBuilderAPI_MakeEdge(PointAt(edge, 1), PointAt(above, 1)));
  around.Add(above);
  around.Add(BRepBuilderAPI_MakeEdge(PointAt(above, 0), PointAt(edge, 0)));
  if (around.IsDone())
    if (const BRepBuilderAPI_MakeFace flat(around.Wire(), true); flat.IsDone()) return flat.Face();
  // Reached when the wire fails or does not lie in a plane; the face is then ruled between the two
  // edges.
  return BRepFill::Face(edge, above);
}

class Rims {
 public:
  Rims(const TopoDS_Shape& skin, const TopoDS_Shape& parallel, double distance);

  std::vector<TopoDS_Shape> Faces() const;

 private:
  bool StandsAbove(const TopoDS_Edge& above, double at, const Border& border) const;
  bool StandsAbove(const Piece& above, const Piece& piece, const Border& border) const;
  std::vector<Piece> PiecesAbove() const;
  std::vector<Piece> PiecesOf(const TopoDS_Edge& edge, const std::vector<Border>& others,
                              const std::function<bool(const TopoDS_Edge&, double)>& isOpposite) const;
  TopoDS_Shape InCorner(const TopoDS_Edge& edge) const;

  const double _Distance;
  // Free edges of the skin and of the parallel, each with the one face it belongs to, whose normal
  // StandsAbove needs.
  const std::vector<Border> _Borders, _Above;
};

Rims::Rims(const TopoDS_Shape& skin, const TopoDS_Shape& parallel, double distance)
    : _Distance(distance), _Borders(BordersOf(skin)), _Above(BordersOf(parallel)) {}

// Whether a border of the parallel runs along one of the skin at that parameter, at the distance along the normal.
bool Rims::StandsAbove(const TopoDS_Edge& above, double at, const Border& border) const {
  const gp_Pnt place = BRepAdaptor_Curve(above).Value(at);
  const EdgeFoot foot = ProjectOnEdge(border.edge, place);
  // At a distance of 2 this lets through 0.002 plus the length tolerance.
  if (std::abs(foot.distance - _Distance) > SAME * _Distance + LengthTolerance) return false;
  // Opposite directions count as parallel too, so a match says nothing about which way the borders
  // run; Faces settles that afterwards.
  if (!TangentAt(border.edge, foot.parameter).IsParallel(TangentAt(above, at), ASKEW)) return false;
  const gp_Vec normal(OutwardNormal(border.face, ParameterOn(border.face, border.edge, foot.parameter)));
  // The dot product is the distance times the cosine of the angle to the normal, so the direction
  // may be off by about 2.5 degrees. The absolute value accepts either side of the skin.
  return std::abs(gp_Vec(foot.point, place).Dot(normal)) > (1 - SAME) * foot.distance;
}

// Cut where two borders of the other skin run on into each other opposite to it.
std::vector<Piece> Rims::PiecesOf(const TopoDS_Edge& edge, const std::vector<Border>& others,
                                  const std::function<bool(const TopoDS_Edge&, double)>& isOpposite) const {
  // Borders are tested a little inside their ends, but it is the end points themselves that are
  // kept.
  constexpr double NEAR = 0.01;
  std::vector<std::pair<gp_Pnt, double>> ends;  // of borders opposite to it, with the place on it
  for (const Border& other : others)
    for (const bool isLast : {false, true})
      if (isOpposite(other.edge, ParameterAt(other.edge, isLast ? 1 - NEAR : NEAR)))
        ends.emplace_back(PointAt(other.edge, isLast), ProjectOnEdge(edge, PointAt(other.edge, isLast)).parameter);
  double first = 0, last = 0;
  BRep_Tool::Range(edge, first, last);
  // Sorted, and holding both ends of the edge from the start, so an edge without cuts comes back
  // as one whole piece.
  std::set<double> cuts{first, last};
  const double least = 1e-6 * (last - first);
  // A single end makes no cut; two that coincide do, and a closed border brings both itself. On a
  // range from 0 to 10, borders that meet opposite 4 give the pieces 0 to 4 and 4 to 10. Feet
  // closer than `least` to an earlier cut are dropped, which avoids slivers and repeats.
  for (size_t i = 0; i < ends.size(); i++)
    for (size_t k = 0; k < i; k++)
      if (ends[i].first.Distance(ends[k].first) < LengthTolerance &&
          std::ranges::none_of(cuts, [&](double cut) { return std::abs(cut - ends[i].second) < least; }))
        cuts.insert(ends[i].second);
  std::vector<Piece> pieces;
  for (auto cut = cuts.begin(); std::next(cut) != cuts.end(); ++cut) pieces.push_back({edge, *cut, *std::next(cut)});
  return pieces;
}

// From the nearest corner of the skin.
TopoDS_Shape Rims::InCorner(const TopoDS_Edge& edge) const {
  const gp_Pnt middle = PointAt(edge, 0.5);
  gp_Pnt corner;
  double least = RealLast();
  for (const Border& border : _Borders)
    for (const double end : {0., 1.})
      if (const double distance = PointAt(border.edge, end).Distance(middle); distance < least)
        least = distance, corner = PointAt(border.edge, end);
  BRepBuilderAPI_MakeWire around;
  around.Add(BRepBuilderAPI_MakeEdge(corner, PointAt(edge, 0)));
  around.Add(edge);
  around.Add(BRepBuilderAPI_MakeEdge(PointAt(edge, 1), corner));
  // Only a plane will do here: an edge that does not lie in one plane with the corner is refused.
  const BRepBuilderAPI_MakeFace face(around.Wire(), true);
  if (!face.IsDone()) throw KernelFailure("the skin cannot be thickened", {edge});
  return face.Face();
}

// The parallel's borders, cut as they stand above those of the skin.
std::vector<Piece> Rims::PiecesAbove() const {
  std::vector<Piece> above;
  for (const Border& each : _Above) {
    // PiecesOf passes edges of the skin here, so the roles are swapped: the place on the skin's
    // border is first projected on the parallel's. The search cannot fail, as these edges come
    // from _Borders.
    const auto isBelow = [&](const TopoDS_Edge& below, double at) {
      const auto border = std::ranges::find_if(_Borders, [&](const Border& one) { return one.edge.IsSame(below); });
      const gp_Pnt place = BRepAdaptor_Curve(below).Value(at);
      return StandsAbove(each.edge, ProjectOnEdge(each.edge, place).parameter, *border);
    };
    for (const Piece& piece : PiecesOf(each.edge, _Borders, isBelow)) above.push_back(piece);
  }
  return above;
}

// Beside an edge between faces a border may be much longer than what it stands on.
bool Rims::StandsAbove(const Piece& above, const Piece& piece, const Border& border) const {
  // One matching place is enough. The middle is tried first, then places near the ends, because
  // the middle may stand beyond the piece.
  return std::ranges::any_of(std::array{0.5, 0.02, 0.98, 0.1, 0.9, 0.25, 0.75}, [&](double share) {
    const double foot = ProjectOnEdge(border.edge, above.PointAt(share)).parameter;
    return foot >= piece.from && foot <= piece.to && StandsAbove(above.edge, above.At(share), border);
  });
}

std::vector<TopoDS_Shape> Rims::Faces() const {
  std::vector<TopoDS_Shape> faces;
  // A working list: each piece taken for a rim is erased, so none serves twice and the rest
  // belongs to corners.
  std::vector<Piece> above = PiecesAbove();
  for (const Border& border : _Borders) {
    const auto isAbove = [&](const TopoDS_Edge& edge, double at) { return StandsAbove(edge, at, border); };
    for (const Piece& piece : PiecesOf(border.edge, _Above, isAbove)) {
      const auto found =
          std::ranges::find_if(above, [&](const Piece& each) { return StandsAbove(each, piece, border); });
      if (found == above.end()) throw KernelFailure("the skin cannot be thickened", {border.edge});
      const auto footOf = [&](double share) { return ProjectOnEdge(border.edge, found->PointAt(share)).parameter; };
      // Feet on the skin's border that go down from 0.4 to 0.6 show a piece running the other way.
      // It is turned, as Between needs both edges to run alike.
      if (footOf(0.4) > footOf(0.6)) std::swap(found->from, found->to);
      faces.push_back(Between(EdgeOf(piece), EdgeOf(*found)));
      above.erase(found);
    }
  }
  for (const Piece& left : above) faces.push_back(InCorner(EdgeOf(left)));
  return faces;
}

// Where the skin branches off beside its border, rims lie on each other in part, and what is sewn stays open.
KernelResult SolidOf(const std::vector<TopoDS_Shape>& faces) {
  KernelResult sewn = Sew(faces);
  if (!OnlySolidOf(sewn.shape).IsNull()) return sewn;
  KernelResult cut = GeneralFuse(faces);
  BOPAlgo_MakerVolume maker;
  maker.SetArguments(ListOf(CellListOf(cut.shape, TopAbs_FACE)));
  // GeneralFuse has already cut the faces along each other, so they need not be intersected again.
  maker.SetIntersect(false);
  maker.SetAvoidInternalShapes(true);
  maker.Perform();
  if (maker.HasErrors()) throw KernelFailure("the skin cannot be thickened", faces);
  std::vector<TopoDS_Shape> cells;
  for (const TopoDS_Shape& solid : EachSolid(maker.Shape())) cells.push_back(solid);
  // Without any enclosed cell, the sewn shell from the first attempt is closed instead.
  if (cells.empty()) {
    sewn.Then(CloseShell(sewn.shape));
    return sewn;
  }
  cut.shape = CompoundOf(cells);
  if (cells.size() > 1) cut.Then(Join(cells));
  cut.Then(ToNormalForm(cut.shape));
  return cut;
}

}  // namespace

KernelResult SolidUpTo(const TopoDS_Shape& skin, const KernelResult& offset, double distance) {
  constexpr double ALIKE = 0.05;  // of the volume
  KernelResult result{skin};
  // Images that are the face itself are left out, so that no face is recorded as generated from
  // itself.
  for (const TopoDS_Face& face : EachFace(skin))
    for (const TopoDS_Face& image : ImagesOf(std::vector{face}, *offset.history))
      if (!image.IsSame(face)) result.history->AddGenerated(face, image);
  std::vector<TopoDS_Shape> faces = Rims(skin, offset.shape, distance).Faces();
  for (const TopoDS_Shape& side : {skin, offset.shape})
    for (const TopoDS_Face& face : EachFace(side)) faces.push_back(face);
  // A closed skin has no rims: one of the two lies within the other.
  result.Then(FreeEdges(skin).empty() ? ToNormalForm(ShellOf(FacesIn(CompoundOf(faces)))) : SolidOf(faces));
  // The mean of both areas times the distance estimates the volume. Areas of 100 and 120 at a
  // distance of 2 give 220: a volume of 225 passes, being 5 off with 11.25 allowed, while 200 is
  // refused, being 20 off with 10 allowed.
  const double middle = (MeasureArea(skin).amount + MeasureArea(offset.shape).amount) / 2;
  const double volume = MeasureVolume(result.shape).amount;
  if (std::abs(volume - middle * distance) > ALIKE * volume || !ChangeIsSound(skin, result.shape))
    throw KernelFailure("the skin cannot be thickened", {skin});
  return result;
}

}  // namespace kernel
