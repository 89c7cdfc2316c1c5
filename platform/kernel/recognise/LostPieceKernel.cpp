#include "LostPieceKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <iterator>

#include "EditEffort.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "SilhouetteKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Parts of the solid's volume: what is worth a further prism when all faces are explained, and when some cannot be.
constexpr double Visible = 1e-4, Worth = 0.01;
constexpr double Doubt = 1.2, EnoughSamples = 20;  // how far samples may be wrong: a factor, and a number of them
constexpr int MostTries = 15;                      // of prisms, for a piece that they cannot explain
constexpr std::size_t MostGrooves = 5;             // ways in which one may run through a piece
constexpr int MostFaces = 300;                     // of a piece that is put together from several prisms

double VolumeOf(const TopoDS_Shape& shape) {
  return MeasureVolume(shape).amount;
}

bool IsFlatWithoutHoles(const TopoDS_Face& face) {
  return FormOf(face).kind == SurfaceKind::Plane && face.NbChildren() == 1;
}

class Piece {
 public:
  Piece(const TopoDS_Shape& shape, const std::vector<gp_Pnt>& sides, const CutSolid& from)
      : _Shape(shape), _Graph(shape), _Volume(VolumeOf(shape)), _Sides(sides), _From(from) {
    for (const FaceGraph::Link& link : _Graph.Links())
      for (double fraction : {0.25, 0.5, 0.75})
        _RoundPoints.push_back(BRepAdaptor_Curve(link.edge).Value(ParameterAt(link.edge, fraction)));
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (FormOf(_Graph.Face(face)).kind == SurfaceKind::Plane) continue;
      double u1, u2, v1, v2;
      BRepTools::UVBounds(_Graph.Face(face), u1, u2, v1, v2);
      for (double u : {0.25, 0.5, 0.75})
        for (double v : {0.25, 0.5, 0.75})
          _RoundPoints.push_back(PointAt(_Graph.Face(face), {u1 + u * (u2 - u1), v1 + v * (v2 - v1)}));
    }
  }

  CutPrisms Explain() const {
    std::vector<Prism> wholes;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (const std::optional<Prism> whole = SweptFrom(_Graph.Face(face))) wholes.push_back(*whole);
    if (wholes.empty()) return PutTogether();
    // From an open side down to the floor, as it would be milled.
    const auto merit = [&](const Prism& prism) {
      const gp_Pnt inner = InnerPoint(prism.profile);
      return _From.stock.IsOnSurface(inner) -
             _From.stock.IsOnSurface(inner.Translated(gp_Vec(prism.direction) * prism.depth));
    };
    return {{*std::max_element(wholes.begin(), wholes.end(), [&](auto& a, auto& b) { return merit(a) < merit(b); })}};
  }

 private:
  struct Offer {
    Prism prism;
    bool isFree = false;                     // known not to cut into the solid
    std::vector<std::size_t> explains = {};  // sides
    std::vector<std::size_t> holds = {};     // samples of the piece
    bool isSampled = false;
    double gain = 1e100;       // volume that it would take from the rest, at most
    TopoDS_Shape own = {};     // what it would take, when that was worked out exactly,
    std::size_t measured = 0;  // and how many prisms had been chosen then
  };

  static gp_Pnt InnerPoint(const TopoDS_Face& face) { return PointAt(face, InnerParameter(face)); }
  static gp_Dir Inwards(const TopoDS_Face& face) { return OutwardNormal(face, InnerParameter(face)).Reversed(); }

  // The whole piece as one prism on this face: everything runs along the sweep but the face itself and its image.
  std::optional<Prism> SweptFrom(const TopoDS_Face& face) const {
    if (!IsFlatWithoutHoles(face)) return {};
    const gp_Dir along = Inwards(face);
    int across = 0;
    double depth = 0;
    for (int other = 0; other < _Graph.NbFaces(); ++other) {
      if (_Graph.Face(other).IsSame(face) || RunsAlong(_Graph.Face(other), along)) continue;
      const SurfaceForm form = FormOf(_Graph.Face(other));
      if (++across > 1 || form.kind != SurfaceKind::Plane || !form.frame.Direction().IsParallel(along, SmoothAngle))
        return {};
      depth = Along(form.frame.Location(), along) - Along(FormOf(face).frame.Location(), along);
    }
    if (across != 1 || std::abs(MeasureArea(face).amount * depth - _Volume) > ExactVolume * _Volume) return {};
    return Prism{face, along, depth};
  }

  // Of two that gain the same the one that cuts less twice is better, unless the other one cuts right through.
  static bool IsWorse(const Offer& a, const Offer& b) {
    if (std::abs(a.gain - b.gain) > ExactVolume * std::max(a.gain, b.gain)) return a.gain < b.gain;
    return !a.isFree && !b.isFree && a.prism.Volume() > b.prism.Volume() * (1 + ExactVolume);
  }

  // Of all prisms that explain a face the one that gains most is taken, again and again; when all faces are explained,
  // others for the rest. Samples tell what each can gain at most: booleans are left to the best ones.
  CutPrisms PutTogether() const {
    const double least = 10 * ExactVolume * _Volume;
    const std::vector<gp_Pnt> samples = SamplesOf(_Shape);
    std::vector<bool> isTaken(samples.size());
    std::vector<Offer> offers = _Graph.NbFaces() <= MostFaces ? MakeOffers() : std::vector<Offer>(), others;
    FindSamples(samples, offers);
    std::vector<bool> isExplained(_Sides.size());
    std::vector<Prism> chosen;
    std::vector<TopoDS_Shape> solids;  // of them
    double left = _Volume, worth = least;
    bool isGivenUp = false;
    int tries = 0;  // since then
    while (left > least && !EditEffort::IsSpent()) {
      const bool isAllExplained = std::find(isExplained.begin(), isExplained.end(), false) == isExplained.end();
      const auto explains = [&](const Offer& offer) {
        return isAllExplained || std::any_of(offer.explains.begin(), offer.explains.end(),
                                             [&](std::size_t side) { return !isExplained[side]; });
      };
      const auto idle = std::stable_partition(offers.begin(), offers.end(), explains);
      others.insert(others.end(), std::make_move_iterator(idle), std::make_move_iterator(offers.end()));
      offers.erase(idle, offers.end());
      for (Offer& offer : offers) {
        const auto isLeft = [&](std::size_t sample) { return !isTaken[sample]; };
        const auto count = double(std::count_if(offer.holds.begin(), offer.holds.end(), isLeft));
        const double most = (Doubt * count + EnoughSamples) * _Volume / double(samples.size());
        offer.gain = std::min({offer.gain, offer.prism.Volume(), offer.isSampled ? most : 1e100});
      }
      std::erase_if(offers, [&](const Offer& offer) { return offer.gain <= worth; });
      if (offers.empty() && isAllExplained && !others.empty() && left > Visible * _From.volume) {
        worth = Visible * _From.volume;
        std::swap(offers, others);
        continue;
      }
      if (offers.empty() && !isGivenUp && left > _From.Enough()) {
        // No prism makes the faces that are left. What takes much away still brings the solid nearer.
        isGivenUp = true;
        isExplained.assign(_Sides.size(), true);
        worth = Worth * _From.volume;
        std::swap(offers, others);
        std::vector<Offer> gaps;
        for (const Prism& gap : _From.Gaps()) gaps.push_back({.prism = gap, .isFree = true});
        FindSamples(samples, gaps);
        offers.insert(offers.end(), std::make_move_iterator(gaps.begin()), std::make_move_iterator(gaps.end()));
        continue;
      }
      if (offers.empty()) break;
      const auto best = std::max_element(offers.begin(), offers.end(), IsWorse);
      if (!best->isFree && ReachesIntoCore(best->prism)) {
        offers.erase(best);
        continue;
      }
      const bool isStale = best->own.IsNull() || best->measured != chosen.size();
      if (isStale) {
        if (isGivenUp && ++tries > MostTries) break;
        const bool isNew = best->own.IsNull();
        Measure(*best, solids);
        if (best->gain <= worth || (isNew && !best->isFree && !IsFree(best->prism, least))) {
          offers.erase(best);
          continue;
        }
      }
      if (isStale &&
          std::any_of(offers.begin(), offers.end(), [&](const Offer& other) { return IsWorse(*best, other); }))
        continue;  // the rest only shrinks: what was more before may be less now
      const Offer offer = std::move(*best);
      offers.erase(best);
      for (const std::size_t side : offer.explains) isExplained[side] = true;
      for (const std::size_t sample : offer.holds) isTaken[sample] = true;
      chosen.push_back(offer.prism);
      solids.push_back(offer.prism.Solid());
      left -= offer.gain;
    }
    return {std::move(chosen), left};
  }

  // What the prism has of this piece and the chosen ones have not. One that does not reach into the solid has all that
  // the stock has of it, which takes far less than asking the piece with its many faces.
  void Measure(Offer& offer, const std::vector<TopoDS_Shape>& chosen) const {
    offer.own = OrNone([&] {
      const bool isNew = offer.own.IsNull();
      TopoDS_Shape own = isNew ? InPiece(Overlap(_From.stock.solid, offer.prism.Solid())) : offer.own;
      const Bnd_Box box = BoxOf(own);
      const auto leaveOut = [&](const TopoDS_Shape& other) {
        if (!box.IsOut(BoxOf(other))) own = Minus(own, other);
      };
      if (isNew)
        for (const Prism& pad : _From.pads) leaveOut(pad.Solid());
      for (std::size_t i = offer.measured; i < chosen.size(); ++i) leaveOut(chosen[i]);
      return own;
    });
    offer.gain = offer.own.IsNull() ? 0 : VolumeOf(offer.own);
    offer.measured = chosen.size();
  }

  // Of solids that lie where the solid does not reach. Pieces do not meet in faces: one point of a solid's surface
  // tells.
  TopoDS_Shape InPiece(const TopoDS_Shape& solids) const {
    TopoDS_Compound own;
    BRep_Builder().MakeCompound(own);
    for (TopExp_Explorer it(solids, TopAbs_SOLID); it.More(); it.Next())
      if (LocateInSolid(_Shape, InnerPoint(TopoDS::Face(TopExp_Explorer(it.Current(), TopAbs_FACE).Current()))) <= 0)
        BRep_Builder().Add(own, it.Current());
    return own;
  }

  // Points spread evenly through a solid.
  static std::vector<gp_Pnt> SamplesOf(const TopoDS_Shape& solid) {
    constexpr int Steps = 20;          // each way
    constexpr double Offset = 0.4637;  // not on edges that lie in the middle of something
    const Bnd_Box box = BoxOf(solid);
    const gp_XYZ low = box.CornerMin().XYZ(), step = (box.CornerMax().XYZ() - low) / Steps;
    Rays rays(solid);
    std::vector<gp_Pnt> samples;
    for (int i = 0; i < Steps * Steps; ++i) {
      const gp_Pnt start(low.X() + (i % Steps + Offset) * step.X(), low.Y() + (i / Steps + Offset) * step.Y(), low.Z());
      const std::vector<double> crossings = rays.Cross(gp_Lin(start, gp::DZ()), -1, Steps * step.Z() + 1);
      for (int k = 0; k < Steps; ++k) {
        const double height = (k + Offset) * step.Z();
        const auto below = std::lower_bound(crossings.begin(), crossings.end(), height) - crossings.begin();
        if (below % 2 == 1) samples.push_back(start.Translated({0, 0, height}));
      }
    }
    return samples;
  }
  static void FindSamples(const std::vector<gp_Pnt>& samples, std::vector<Offer>& offers) {
    for (Offer& offer : offers) {
      const Prism& prism = offer.prism;
      offer.isSampled = !samples.empty();
      if (!offer.isSampled) continue;
      const double start = prism.Start();
      for (std::size_t i = 0; i < samples.size(); ++i) {
        const double height = Along(samples[i], prism.direction) - start;
        if (height >= 0 && height <= prism.depth && prism.Region().Locate(samples[i]) < 0) offer.holds.push_back(i);
      }
    }
  }

  bool ReachesIntoCore(const Prism& prism) const {
    return std::any_of(_From.core.begin(), _From.core.end(),
                       [&](const gp_Pnt& point) { return prism.Holds(point) && prism.Locate(point) == Prism::Apart; });
  }
  // Pads inside the prism are no hindrance: they are put on afterwards.
  bool IsFree(const Prism& prism, double least) const {
    const TopoDS_Shape common = OrNone([&] { return Overlap(prism.Solid(), _From.solid); });
    if (common.IsNull()) return false;
    double inside = VolumeOf(common);
    for (const Prism& pad : _From.pads) {
      if (inside <= least) return true;
      const gp_Pnt foot = InnerPoint(pad.profile);
      if (prism.Holds(foot) && prism.Holds(foot.Translated(gp_Vec(pad.direction) * pad.depth))) inside -= pad.Volume();
    }
    return std::abs(inside) <= least;
  }
  std::vector<Offer> MakeOffers() const {
    std::vector<Offer> offers;
    const auto add = [&](const Prism& prism, bool isFree = false) {
      if (!(prism.depth > LengthTolerance) || prism.profile.IsNull()) return;
      Offer& offer = offers.emplace_back(Offer{.prism = prism, .isFree = isFree});
      for (std::size_t side = 0; side < _Sides.size(); ++side)
        if (prism.Locate(_Sides[side]) != Prism::Apart) offer.explains.push_back(side);
    };
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (FormOf(_Graph.Face(face)).kind == SurfaceKind::Cylinder) add(BoreAt(_Graph.Face(face)));
      if (FormOf(_Graph.Face(face)).kind != SurfaceKind::Plane) continue;
      add(CutOff(_Graph.Face(face)), true);  // the first one of two that gain as much is taken
      add(SweptThroughAir(_Graph.Face(face)));
    }
    std::vector<WallDirection> directions = WallDirections(_Graph);  // the largest walls first
    if (directions.size() > MostGrooves) directions.resize(MostGrooves);
    for (const WallDirection& along : directions) add(CutAcross(along.direction));
    return offers;
  }

  // A face of the piece with its holes filled, swept into the piece until it meets the solid or leaves the piece.
  Prism SweptThroughAir(const TopoDS_Face& face) const {
    const gp_Dir along = Inwards(face);
    const gp_Pnt inner = InnerPoint(face);
    std::vector<gp_Pnt> places{inner};
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next())
      for (double fraction : {0.1, 0.5, 0.9}) {
        const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
        const gp_Pnt border = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
        places.push_back(border.Translated(gp_Vec(border, inner) * 0.01));
      }
    double depth = BoxAlong(along).CornerMax().Z() - Along(inner, along);
    const FlatRegion region(face);
    for (const gp_Pnt& place : places) {
      if (region.Locate(place) >= 0) continue;
      const std::vector<double> crossings = _From.Through().Cross(gp_Lin(place, along), 2 * LengthTolerance, depth);
      if (!crossings.empty()) depth = std::min(depth, crossings.front());
    }
    if (face.NbChildren() == 1) return {face, along, depth};
    return {FlatFaceIn(BRepTools::OuterWire(face)), along, depth};
  }

  // A whole bore where the piece has a part of its wall: others may have cut into it.
  Prism BoreAt(const TopoDS_Face& wall) const {
    const SurfaceForm form = FormOf(wall);
    const gp_Pnt place = PointAt(wall, InnerParameter(wall));
    if (gp_Vec(OutwardNormal(wall, place)).Dot(gp_Vec(form.frame.Location(), place)) < 0) return {};
    const gp_Dir& along = form.frame.Direction();
    const Bnd_Box box = BoxAlong(along);
    const double low = box.CornerMin().Z(), high = box.CornerMax().Z();
    return {FlatFaceIn(CircleAt(form, along, low)), along, high - low};
  }

  // A groove whose ends are not flat: its cross-section in the middle, over its whole length.
  Prism CutAcross(const gp_Dir& along) const {
    const Bnd_Box box = BoxAlong(along);
    const double low = box.CornerMin().Z(), high = box.CornerMax().Z();
    std::vector<TopoDS_Face> sides;
    for (int face = 0; face < _Graph.NbFaces(); ++face) sides.push_back(_Graph.Face(face));
    const TopoDS_Wire border = SectionOf(sides, along, (low + high) / 2, low);
    return border.IsNull() ? Prism() : Prism{FlatFaceIn(border), along, high - low};
  }

  // Everything beyond a face of the solid, where the solid itself does not reach: a bevel of any length.
  Prism CutOff(const TopoDS_Face& face) const {
    const gp_Dir along = Inwards(face);
    const double start = Along(InnerPoint(face), along);
    for (TopExp_Explorer corner(_From.solid, TopAbs_VERTEX); corner.More(); corner.Next())
      if (Along(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())), along) > start + LengthTolerance) return {};
    if (ReachAlong(_From.solid, along).second > start + LengthTolerance) return {};
    const gp_Ax3 frame(gp::Origin(), along, FormOf(face).frame.XDirection());
    const Bnd_Box box = BoxAlong(frame);
    const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    const auto corner = [&](double x, double y) {
      return gp_Pnt(frame.XDirection().XYZ() * x + frame.YDirection().XYZ() * y + along.XYZ() * start);
    };
    BRepBuilderAPI_MakePolygon border(corner(low.X(), low.Y()), corner(high.X(), low.Y()), corner(high.X(), high.Y()),
                                      corner(low.X(), high.Y()), true);
    return {FlatFaceIn(border.Wire()), along, high.Z() - start};
  }

  // Around the piece in a frame; a little wider where it ends in something round.
  Bnd_Box BoxAlong(const gp_Ax3& frame) const {
    gp_Trsf into;
    into.SetTransformation(frame);
    Bnd_Box corners, all;
    for (TopExp_Explorer it(_Shape, TopAbs_VERTEX); it.More(); it.Next())
      corners.Add(BRep_Tool::Pnt(TopoDS::Vertex(it.Current())).Transformed(into));
    for (const gp_Pnt& point : _RoundPoints) all.Add(point.Transformed(into));
    all.Add(corners);
    const gp_Pnt low = all.CornerMin(), high = all.CornerMax(), in = corners.CornerMin(), out = corners.CornerMax();
    const double more = 0.01 * low.Distance(high);
    const auto beyond = [&](double at, double corner, double by) {
      return std::abs(at - corner) > LengthTolerance ? at + by : at;
    };
    Bnd_Box box;
    box.Add(gp_Pnt(beyond(low.X(), in.X(), -more), beyond(low.Y(), in.Y(), -more), beyond(low.Z(), in.Z(), -more)));
    box.Add(gp_Pnt(beyond(high.X(), out.X(), more), beyond(high.Y(), out.Y(), more), beyond(high.Z(), out.Z(), more)));
    return box;
  }
  Bnd_Box BoxAlong(const gp_Dir& direction) const { return BoxAlong(gp_Ax3(gp::Origin(), direction)); }

  TopoDS_Shape _Shape;
  FaceGraph _Graph;
  double _Volume;
  std::vector<gp_Pnt> _RoundPoints;  // on edges and round faces
  std::vector<gp_Pnt> _Sides;
  const CutSolid& _From;
};

}  // namespace

const std::vector<Prism>& CutSolid::Gaps() const {
  if (_Gaps) return *_Gaps;
  _Gaps.emplace();
  for (const gp_Dir& direction : _Directions) {
    const std::vector<Prism> gaps = GapsAlong(solid, stock.solid, direction);
    _Gaps->insert(_Gaps->end(), gaps.begin(), gaps.end());
  }
  return *_Gaps;
}

CutPrisms PrismsOf(const TopoDS_Shape& piece, const std::vector<gp_Pnt>& sides, const CutSolid& from) {
  return Piece(piece, sides, from).Explain();
}

}  // namespace kernel
