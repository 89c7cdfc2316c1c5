#include "LostPieceKernel.h"

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <Bnd_Box.hxx>
#include <ElCLib.hxx>
#include <gp_Lin.hxx>
#include <iterator>

#include "EditEffort.h"
#include "FaceRange.h"
#include "HollowsKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "SilhouetteKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Parts of the solid's volume: what is worth a further prism when all faces are explained, and when some cannot be.
constexpr double Visible = 1e-4, Worth = 0.01;
constexpr double SameGain = 0.005;      // part of it by which samples are wrong as a rule,
constexpr double Doubt = 1.5;           // and the factor by which they may be
constexpr double Doubtful = 0.1;        // part of what was chosen: no more than that may not be there at all
constexpr int MostTries = 15;           // of prisms, for a piece that they cannot explain
constexpr int MostLooks = 3;            // at what samples have missed
constexpr std::size_t MostGrooves = 5;  // ways in which one may run through a piece
constexpr int MostFaces = 300;          // of a piece that is put together from several prisms

double VolumeOf(const TopoDS_Shape& shape) {
  return MeasureVolume(shape).amount;
}

bool IsFlatWithoutHoles(const TopoDS_Face& face) {
  return FormOf(face).kind == SurfaceKind::Plane && face.NbChildren() == 1;
}

gp_Dir Inwards(const TopoDS_Face& face) {
  return OutwardNormal(face, InnerParameter(face)).Reversed();
}

// A whole piece as one prism on this face: everything runs along the sweep but the face itself and its image.
std::optional<Prism> SweptFrom(const TopoDS_Face& face, const FaceGraph& piece, double volume, double doubt) {
  if (!IsFlatWithoutHoles(face)) return {};
  const gp_Dir along = Inwards(face);
  int across = 0;
  double depth = 0;
  for (int other = 0; other < piece.NbFaces(); ++other) {
    if (piece.Face(other).IsSame(face) || RunsAlong(piece.Face(other), along)) continue;
    const SurfaceForm form = FormOf(piece.Face(other));
    if (++across > 1 || form.kind != SurfaceKind::Plane || !form.frame.Direction().IsParallel(along, SmoothAngle))
      return {};
    depth = Along(form.frame.Location(), along) - Along(FormOf(face).frame.Location(), along);
  }
  if (across != 1 || std::abs(MeasureArea(face).amount * depth - volume) > doubt) return {};
  return Prism{face, along, depth};
}

class Piece {
 public:
  Piece(const TopoDS_Shape& shape, const std::vector<gp_Pnt>& sides, const CutSolid& from)
      : _Shape(shape), _Graph(shape), _Volume(VolumeOf(shape)), _Sides(sides), _From(from) {
    for (const FaceGraph::Link& link : _Graph.Links())
      for (double fraction : {0.25, 0.5, 0.75}) _RoundPoints.push_back(PointAt(link.edge, fraction));
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (FormOf(_Graph.Face(face)).kind == SurfaceKind::Plane) continue;
      for (const gp_Pnt2d& at : FaceRange(_Graph.Face(face)).Grid({0.25, 0.5, 0.75}))
        _RoundPoints.push_back(PointAt(_Graph.Face(face), at));
    }
  }

  CutPrisms Explain() const {
    if (const std::optional<Prism> whole = WholePrismOf(_Shape, _From.stock)) return {{*whole}};
    return PutTogether();
  }

 private:
  struct Sampled {
    gp_Pnt place;
    double volume;
  };
  struct Offer {
    Prism prism;
    bool isFree = false;                     // known not to cut into the solid
    std::vector<std::size_t> explains = {};  // sides
    std::vector<gp_Pnt> feet = {};           // where lines along the prism begin, spread evenly
    std::vector<Sampled> samples = {};       // of what it has of the piece and no chosen one has
    Bnd_Box box = {};                        // around them
    bool isNew = true;
    double gain = 0;  // their volume
  };

  // Of those that gain as much: one that cuts right through, else the one that cuts least twice.
  template <class IsWanted>
  static Offer* BestOf(std::vector<Offer>& offers, const IsWanted& isWanted) {
    double most = 0;
    for (const Offer& offer : offers)
      if (isWanted(offer)) most = std::max(most, offer.gain);
    Offer* best = nullptr;
    for (Offer& offer : offers) {
      if (!isWanted(offer) || offer.gain < (1 - SameGain) * most) continue;
      if (offer.isFree) return &offer;
      if (!best || offer.prism.Volume() < best->prism.Volume() * (1 - ExactVolume)) best = &offer;
    }
    return best;
  }

  // Of all prisms that explain a face the one that gains most is taken, again and again; when all faces are explained,
  // others for the rest. Samples tell what each gains: booleans would take a hundred times as long, and so the chosen
  // ones are cut off together.
  CutPrisms PutTogether() const {
    const double least = 10 * ExactVolume * _Volume;
    std::vector<Offer> offers = _Graph.NbFaces() <= MostFaces ? MakeOffers() : std::vector<Offer>();
    std::vector<int> explained(_Sides.size());  // by how many of the chosen ones
    const auto explains = [&](const Offer& offer) {
      return std::ranges::any_of(offer.explains, [&](std::size_t side) { return explained[side] == 0; });
    };
    CutPrisms found{{}, _Volume};
    TopoDS_Shape rest = _Shape;
    std::vector<Offer> chosen;  // and still in the rest
    enum { Sides, Rest, Anything } stage = Sides;
    double worth = least;
    int looks = 0, tries = 0;  // at slivers between samples; of prisms that explain nothing
    for (bool isSampled = false; !EditEffort::IsSpent();) {
      if (!isSampled && found.left > least) {
        const Room room(rest);
        for (Offer& offer : offers) {
          if (EditEffort::IsSpent()) break;
          Sample(room, offer);
        }
        isSampled = true;
      }
      Offer* const best = found.left <= least ? nullptr : BestOf(offers, [&](const Offer& offer) {
        return offer.gain > worth && (stage != Sides || _Sides.empty() || explains(offer));
      });
      // What is little beside the chosen ones may only be what their samples are wrong by.
      double gain = 0;
      for (const Offer& offer : chosen) gain += offer.gain;
      if (!chosen.empty() && (!best || stage == Anything || found.left < Doubtful * gain)) {
        for (const Offer& refused : CutOff(std::exchange(chosen, {}), rest, found, least)) {
          for (const std::size_t side : refused.explains) --explained[side];
          isSampled = false;
        }
        continue;
      }
      if (found.left <= least) break;
      if (!best) {
        if (!rest.IsSame(_Shape) && ++looks <= MostLooks) {
          isSampled = false;
        } else if (stage == Sides && found.left > Visible * _From.volume) {
          stage = Rest, worth = Visible * _From.volume;
        } else if (stage != Anything && found.left > _From.Enough()) {
          // No prism makes the faces that are left. What takes much away still brings the solid nearer.
          stage = Anything, worth = Worth * _From.volume, isSampled = false;
          for (const Prism& gap : _From.Gaps()) offers.push_back({.prism = gap, .isFree = true});
        } else {
          break;
        }
        continue;
      }
      Offer offer = std::move(*best);
      offers.erase(offers.begin() + (best - offers.data()));
      if (!offer.isFree) {
        if (ReachesIntoCore(offer.prism)) continue;
        if (stage == Anything && ++tries > MostTries) break;
      }
      for (const std::size_t side : offer.explains) ++explained[side];
      for (Offer& other : offers)
        if (!offer.box.IsOut(other.box)) LeaveOut(offer.prism, other);
      found.left -= offer.gain;
      chosen.push_back(std::move(offer));
    }
    for (const Offer& offer : chosen) found.left += offer.gain;  // there was no time left for them
    return found;
  }

  // Takes prisms off the rest, and hands back those that would cut into the solid. Free forms go one after the other:
  // the kernel takes long where they lie on each other.
  std::vector<Offer> CutOff(std::vector<Offer> chosen, TopoDS_Shape& rest, CutPrisms& found, double least) const {
    std::vector<Offer> refused, plain;
    const auto cut = [&](std::vector<Offer> offers) { CutTogether(std::move(offers), rest, found, least, refused); };
    for (Offer& offer : chosen) {
      if (IsPlain(offer.prism)) {
        plain.push_back(std::move(offer));
        continue;
      }
      cut(std::exchange(plain, {}));
      if (EditEffort::IsSpent())
        found.left += offer.gain, refused.push_back(std::move(offer));
      else
        cut({std::move(offer)});
    }
    cut(std::move(plain));
    return refused;
  }
  static bool IsPlain(const Prism& prism) {
    const auto isPlain = [](const TopoDS_Edge& edge) { return BRepAdaptor_Curve(edge).GetType() <= GeomAbs_Circle; };
    return std::ranges::all_of(EachEdge(prism.profile), isPlain);
  }
  void CutTogether(std::vector<Offer> chosen, TopoDS_Shape& rest, CutPrisms& found, double least,
                   std::vector<Offer>& refused) const {
    const std::vector<bool> areFree = AreFree(chosen, least);
    std::vector<TopoDS_Shape> solids;
    double gain = 0;
    for (std::size_t i = 0; i < chosen.size(); ++i) {
      found.left += chosen[i].gain;
      if (areFree[i])
        solids.push_back(chosen[i].prism.Solid()), gain += chosen[i].gain, found.prisms.push_back(chosen[i].prism);
      else
        refused.push_back(std::move(chosen[i]));
    }
    if (solids.empty()) return;
    const TopoDS_Shape left = OrNone([&] { return Minus(rest, solids); });
    const double now = left.IsNull() ? 0 : VolumeOf(left);
    if (found.left - now <= Doubt * gain + least)  // else the kernel lost more than the prisms have
      found.left = now, rest = left;
    else
      found.left -= gain;
  }

  // Something that lines run through.
  struct Room {
    explicit Room(const TopoDS_Shape& shape) : own(std::in_place, shape), rays(*own), box(BoxOf(shape)) {}
    Room(Rays& known, const TopoDS_Shape& shape) : rays(known), box(BoxOf(shape)) {}
    std::optional<Rays> own;
    Rays& rays;
    Bnd_Box box;
  };

  static std::vector<gp_Pnt> FeetOf(const Prism& prism) {
    constexpr std::size_t Enough = 100;
    constexpr double WorkOfOne = 3e-7;
    const gp_Ax3 frame(gp::Origin(), prism.direction, FormOf(prism.profile).frame.XDirection());
    gp_Trsf into;
    into.SetTransformation(frame);
    const Bnd_Box box = BoxOf(prism.profile.Moved(into));
    const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    const double start = prism.Start();
    std::vector<gp_Pnt> feet;
    for (int steps = 12; feet.size() < Enough && steps <= 192; steps *= 2) {  // thin profiles are hit seldom
      feet.clear();
      EditEffort::Spend(WorkOfOne * steps * steps);
      for (int i = 0; i < steps * steps; ++i) {
        constexpr double Offset = 0.4637;  // not on edges that lie in the middle of something
        const double x = low.X() + (i % steps + Offset) / steps * (high.X() - low.X()),
                     y = low.Y() + (i / steps + Offset) / steps * (high.Y() - low.Y());
        const gp_Pnt foot(frame.XDirection().XYZ() * x + frame.YDirection().XYZ() * y + prism.direction.XYZ() * start);
        if (prism.Region().Locate(foot) < 0) feet.push_back(foot);
      }
    }
    return feet;
  }
  // Points spread evenly through what the prism has of the room.
  static void Sample(const Room& room, Offer& offer) {
    constexpr int Places = 8;  // on each line, from end to end of the prism
    Prism& prism = offer.prism;
    if (offer.isNew) offer.feet = FeetOf(prism);
    const std::vector<gp_Pnt>& feet = offer.feet;
    const double area = MeasureArea(prism.profile).amount / double(std::max<std::size_t>(1, feet.size()));
    const bool isFirst = std::exchange(offer.isNew, false);
    double farthest = 0;
    offer.samples.clear();
    for (const gp_Pnt& foot : feet) {
      const double far = std::sqrt(room.box.SquareExtent()) + foot.Distance(room.box.CornerMin());
      const gp_Lin line(foot, prism.direction);
      const std::vector<double> crossings = room.rays.Cross(line, -far, far);
      for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
        const double from = std::max(0., crossings[i]), length = std::min(prism.depth, crossings[i + 1]) - from;
        if (length <= 0) continue;
        farthest = std::max(farthest, from + length);
        const int places = 1 + static_cast<int>(Places * length / prism.depth);
        for (int k = 0; k < places; ++k)
          offer.samples.push_back({ElCLib::Value(from + (k + 0.5) / places * length, line), area * length / places});
      }
    }
    // Far beyond the piece it would only take longer to combine.
    if (isFirst && farthest > 0) prism.depth = std::min(prism.depth, 3 * farthest);
    Sum(offer);
  }
  static void Sum(Offer& offer) {
    offer.gain = 0, offer.box.SetVoid();
    for (const Sampled& sample : offer.samples) offer.gain += sample.volume, offer.box.Add(sample.place);
  }
  static void LeaveOut(const Prism& prism, Offer& offer) {
    if (std::erase_if(offer.samples, [&](const Sampled& sample) { return prism.Holds(sample.place); }) > 0) Sum(offer);
  }

  bool ReachesIntoCore(const Prism& prism) const {
    return std::ranges::any_of(
        _From.core, [&](const gp_Pnt& point) { return prism.Holds(point) && prism.Locate(point) == Prism::Apart; });
  }
  // Whether each leaves the solid as it is.
  std::vector<bool> AreFree(const std::vector<Offer>& offers, double least) const {
    std::vector<bool> areFree(offers.size(), true);
    std::vector<TopoDS_Shape> solids;
    for (const Offer& offer : offers)
      if (!offer.isFree) solids.push_back(offer.prism.Solid());
    if (solids.empty()) return areFree;
    const TopoDS_Shape common = OrNone([&] { return Overlap(_From.solid, solids); });
    if (common.IsNull()) {
      const Room room(_From.Through(), _From.solid);
      for (std::size_t i = 0; i < offers.size(); ++i)
        areFree[i] = offers[i].isFree || SeemsFree(room, offers[i], least);
      return areFree;
    }
    for (const TopoDS_Shape& solid : EachSolid(common)) {
      if (VolumeOf(solid) <= least) continue;
      std::vector<gp_Pnt> places;
      for (const TopoDS_Face& face : FacesIn(solid)) places.push_back(InnerPoint(face));
      for (std::size_t i = 0; i < offers.size(); ++i)
        areFree[i] =
            areFree[i] && (offers[i].isFree || !AreIn(offers[i].prism, places) || IsPadWithin(offers[i].prism, places));
    }
    return areFree;
  }
  static bool AreIn(const Prism& prism, const std::vector<gp_Pnt>& places) {
    return std::ranges::all_of(places, [&](const gp_Pnt& place) { return prism.Holds(place); });
  }
  // Whether places of the solid are those of a pad inside the prism. Such are no hindrance: they are put on afterwards.
  bool IsPadWithin(const Prism& prism, const std::vector<gp_Pnt>& places) const {
    return std::ranges::any_of(_From.pads, [&](const Prism& pad) {
      const gp_Pnt foot = InnerPoint(pad.profile);
      return AreIn(pad, places) && AreIn(prism, {foot, foot.Translated(gp_Vec(pad.direction) * pad.depth)});
    });
  }
  // Where the kernel gives no answer, or there is no time left for one.
  bool SeemsFree(const Room& solid, Offer offer, double least) const {
    Sample(solid, offer);
    std::erase_if(offer.samples, [&](const Sampled& sample) { return IsPadWithin(offer.prism, {sample.place}); });
    Sum(offer);
    return offer.gain <= least;
  }
  std::vector<Offer> MakeOffers() const {
    std::vector<Offer> offers;
    const auto add = [&](const Prism& prism, bool isFree = false) {
      if (!(prism.depth > LengthTolerance) || prism.profile.IsNull()) return false;
      Offer& offer = offers.emplace_back(Offer{.prism = prism, .isFree = isFree});
      for (std::size_t side = 0; side < _Sides.size(); ++side)
        if (prism.Locate(_Sides[side]) != Prism::Apart) offer.explains.push_back(side);
      return true;
    };
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (FormOf(_Graph.Face(face)).kind == SurfaceKind::Cylinder) add(BoreAt(_Graph.Face(face)));
      if (FormOf(_Graph.Face(face)).kind != SurfaceKind::Plane) continue;
      if (!add(CutOff(_Graph.Face(face)), true)) add(SweptThroughAir(_Graph.Face(face)));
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
    for (const TopoDS_Edge& edge : EachEdge(face))
      for (double fraction : {0.1, 0.5, 0.9}) {
        const gp_Pnt border = PointAt(edge, fraction);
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
    if (IsHollow(wall)) return {};
    const SurfaceForm form = FormOf(wall);
    const gp_Dir& along = form.frame.Direction();
    const Bnd_Box box = BoxAlong(along);
    const double low = box.CornerMin().Z(), high = box.CornerMax().Z();
    return {FlatFaceIn(CircleAt(form, along, low)), along, high - low};
  }

  // A groove whose ends are not flat: its cross-section in the middle, over its whole length.
  Prism CutAcross(const gp_Dir& along) const {
    const Bnd_Box box = BoxAlong(along);
    const double low = box.CornerMin().Z(), high = box.CornerMax().Z();
    const TopoDS_Wire border = SectionOf(FacesIn(_Shape), along, (low + high) / 2, low);
    return border.IsNull() ? Prism() : Prism{FlatFaceIn(border), along, high - low};
  }

  // Everything beyond a face of the solid, where the solid itself does not reach: a bevel of any length.
  Prism CutOff(const TopoDS_Face& face) const {
    const gp_Dir along = Inwards(face);
    const double start = Along(InnerPoint(face), along);
    for (const TopoDS_Vertex& corner : EachVertex(_From.solid))
      if (Along(BRep_Tool::Pnt(corner), along) > start + LengthTolerance) return {};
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
    for (const TopoDS_Vertex& corner : EachVertex(_Shape)) corners.Add(BRep_Tool::Pnt(corner).Transformed(into));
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

std::optional<Prism> WholePrismOf(const TopoDS_Shape& piece, const Stock& stock) {
  const FaceGraph graph(piece);
  const double volume = VolumeOf(piece), doubt = NoVolumeOf(piece);
  std::vector<Prism> wholes;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (const std::optional<Prism> whole = SweptFrom(graph.Face(face), graph, volume, doubt)) wholes.push_back(*whole);
  if (wholes.empty()) return {};
  // From an open side down to the floor.
  const auto merit = [&](const Prism& prism) {
    const gp_Pnt inner = InnerPoint(prism.profile);
    return stock.IsOnSurface(inner) - stock.IsOnSurface(inner.Translated(gp_Vec(prism.direction) * prism.depth));
  };
  return *std::ranges::max_element(wholes, [&](auto& a, auto& b) { return merit(a) < merit(b); });
}

CutPrisms PrismsOf(const TopoDS_Shape& piece, const std::vector<gp_Pnt>& sides, const CutSolid& from) {
  return Piece(piece, sides, from).Explain();
}

}  // namespace kernel
