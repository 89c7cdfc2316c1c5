/*
 * Picks the steps that bring one solid closer to another, and recasts a piece of volume as a
 * turned body or a prism. For the choice, places are spread over each step along skewed lines,
 * rays tell which of them lie in either solid, and steps are taken greedily by the volume they
 * gain. The two recasting functions try candidate axes or directions in order and return the first
 * whose body passes. A turned body is weighed with the same rough places before the exact and
 * slower subtraction is made. A kernel failure in a guarded attempt only rules out that candidate.
 */
#include "StepsTowardsKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools.hxx>
#include <Bnd_Box.hxx>
#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

namespace {

// The first try runs 8 x 8 = 64 lines through a box; OffersFor doubles it once, to 256.
constexpr int Lines = 8;       // each way
constexpr double Seen = 1e-7;  // part of the volume: what makes one plain solid differ from another

// Into a frame whose axes hardly any face or edge runs along.
gp_Trsf Skew() {
  gp_Trsf into;
  into.SetTransformation(gp_Ax3(gp::Origin(), gp_Dir(0.3117, 0.4733, 0.8239)));
  return into;
}

// Stays void when either box is void or they lie apart, which OffersFor takes as a step that
// cannot matter.
Bnd_Box CommonOf(const Bnd_Box& a, const Bnd_Box& b) {
  Bnd_Box common;
  if (a.IsVoid() || b.IsVoid() || a.IsOut(b)) return common;
  const gp_Pnt lowA = a.CornerMin(), lowB = b.CornerMin(), highA = a.CornerMax(), highB = b.CornerMax();
  common.Update(std::max(lowA.X(), lowB.X()), std::max(lowA.Y(), lowB.Y()), std::max(lowA.Z(), lowB.Z()),
                std::min(highA.X(), highB.X()), std::min(highA.Y(), highB.Y()), std::min(highA.Z(), highB.Z()));
  return common;
}

// Places all over what a shape has in a box, on lines that run through it.
class Places {
 public:
  // The box must be measured in the skewed frame, while the shape stays where it is: the lines are
  // laid out in the box and then brought back to the shape.
  Places(Rays& shape, const Bnd_Box& box, int steps) {
    const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    const double width = (high.X() - low.X()) / steps, height = (high.Y() - low.Y()) / steps;
    const gp_Trsf back = Skew().Inverted();
    // Counts row by row: with 8 steps, i = 10 is column 2 of row 1, so its line starts 2.4637
    // widths and 1.4637 heights from the corner.
    for (int i = 0; i < steps * steps; ++i) {
      constexpr double Off = 0.4637;  // not where something is symmetrical
      const gp_Pnt start(low.X() + (i % steps + Off) * width, low.Y() + (i / steps + Off) * height, low.Z());
      // Moving the line back keeps lengths, so its parameter still runs from 0 at the bottom of
      // the box to the box's extent in Z.
      AddLine(gp_Lin(start, gp::DZ()).Transformed(back), shape, high.Z() - low.Z(), width * height);
    }
  }

  // One answer for each place, in the order of the places. A place is inside when an odd number of
  // crossings comes before it: with crossings at 2, 5, 9 and 12, a place at 10 has three before it
  // and is in, one at 7 has two and is out.
  std::vector<bool> HeldBy(Rays& other) const {
    std::vector<bool> isIn;
    std::vector<double> crossings;
    for (std::size_t i = 0; i < _Places.size(); ++i) {
      // Places of one line follow each other, so the rays are asked once per line and not once per
      // place. The search below relies on crossings in ascending order.
      if (i == 0 || _Places[i].line != _Places[i - 1].line) crossings = Crossings(other, _Lines[_Places[i].line]);
      isIn.push_back((std::ranges::upper_bound(crossings, _Places[i].at) - crossings.begin()) % 2 == 1);
    }
    return isIn;
  }
  // The flags must be in the order of the places, as HeldBy gives them. Each place stands for its
  // share of the line's length times the area around the line.
  double VolumeOf(const std::vector<bool>& some) const {
    double volume = 0;
    for (std::size_t i = 0; i < some.size(); ++i) volume += some[i] ? _Places[i].volume : 0;
    return volume;
  }

 private:
  static std::vector<double> Crossings(Rays& rays, const gp_Lin& line) {
    // The reach goes far to both sides of the start, since counting in pairs only works from
    // outside the shape.
    constexpr double Far = 1e6;  // mm
    return rays.Cross(line, -Far, Far);
  }
  void AddLine(const gp_Lin& line, Rays& shape, double end, double area) {
    constexpr int Many = 3;  // between two faces
    const std::vector<double> crossings = Crossings(shape, line);
    // Without pairs, inside and outside cannot be told apart, so the line leaves neither places
    // nor an entry in the list.
    if (crossings.size() % 2 != 0) return;  // it runs along a face
    for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
      // Cut to the box. A stretch wholly outside it gets a length of zero or less and so no
      // places. One from 2 to 8 gets places at 3, 5 and 7, each standing for a length of 2.
      const double from = std::max(crossings[i], 0.), length = std::min(crossings[i + 1], end) - from;
      for (int k = 0; k < Many && length > 0; ++k)
        _Places.push_back({_Lines.size(), from + (k + 0.5) / Many * length, area * length / Many});
    }
    // Added only now: until here the size of the list was the index that the new places refer to.
    _Lines.push_back(line);
  }

  struct Place {
    std::size_t line;
    double at, volume;
  };
  std::vector<gp_Lin> _Lines;
  std::vector<Place> _Places;
};

// A step together with what is known of its use. The flags run parallel to the places, and the
// gain shrinks as chosen steps close open places, while the harm stays as first measured.
struct Offer {
  std::size_t place;  // of the step
  Bnd_Box box;
  // Kept so that places of later offers can be tested against this step once it is chosen.
  std::shared_ptr<Rays> rays;
  Places places;             // all over the step
  std::vector<bool> isOpen;  // those that no chosen step makes
  double harm;               // volume of the solid that it takes away, or that it puts beside it
  double Gain() const { return places.VolumeOf(isOpen) - harm; }
};

// Steps that make something of what differs.
std::vector<Offer> OffersFor(const TopoDS_Shape& solid, const TopoDS_Shape& made, const std::vector<SolidStep>& steps,
                             bool adds) {
  std::vector<Offer> offers;
  Rays other(made);
  const Bnd_Box around = BoxOf((adds ? solid : made).Moved(Skew()));  // a cut may reach far beyond
  // When the effort is spent, the offers found so far are still returned.
  for (std::size_t i = 0; i < steps.size() && !EditEffort::IsSpent(); ++i) {
    if (steps[i].adds != adds || steps[i].solid.IsNull()) continue;
    const Bnd_Box box = CommonOf(BoxOf(steps[i].solid.Moved(Skew())), around);
    if (box.IsVoid()) continue;
    const auto rays = std::make_shared<Rays>(steps[i].solid);
    // The denser second try is made only if the first found no open place; a step without any
    // after both is no offer.
    for (int lines = Lines; lines <= 2 * Lines; lines *= 2) {  // few meet a thin step
      Places places(*rays, box, lines);
      // For a cut, a place is wrong if the solid has it and open if it is in what is made but not
      // in the solid. For an added step both answers are flipped: wrong is outside the solid, open
      // is what the solid has and is not made yet.
      std::vector<bool> isWrong = places.HeldBy(*RaysThrough(solid)), isOpen = places.HeldBy(other);
      if (adds) isWrong.flip(), isOpen.flip();
      for (std::size_t k = 0; k < isOpen.size(); ++k) isOpen[k] = isOpen[k] && !isWrong[k];
      if (std::ranges::find(isOpen, true) == isOpen.end()) continue;
      // Must be worked out before the places are moved into the offer.
      const double harm = places.VolumeOf(isWrong);
      offers.push_back({i, WideBoxOf(steps[i].solid), rays, std::move(places), std::move(isOpen), harm});
      break;
    }
  }
  return offers;
}

}  // namespace

// Samples the shape and not the solid, so lines are spent only where the shape is. The result is
// an estimate, which callers have to compare with some tolerance.
double RoughVolumeWithin(const TopoDS_Shape& shape, const TopoDS_Shape& solid) {
  Rays rays(shape);
  const Places places(rays, BoxOf(shape.Moved(Skew())), Lines);
  return places.VolumeOf(places.HeldBy(*RaysThrough(solid)));
}

// Returns indices into the steps: the chosen cuts first, then the chosen additions, each kind by
// falling gain as it was before any choice. Both kinds are measured against what was made at the
// start.
std::vector<std::size_t> StepsTowards(const TopoDS_Shape& solid, const TopoDS_Shape& made,
                                      const std::vector<SolidStep>& steps) {
  // For a solid of 1,000,000 cubic mm a step has to gain more than 0.1.
  const double least = Seen * MeasureVolume(solid).amount;
  std::vector<std::size_t> all;
  for (const bool adds : {false, true}) {
    std::vector<Offer> offers = OffersFor(solid, made, steps, adds);
    std::ranges::stable_sort(offers, std::greater(), &Offer::Gain);
    // Points into the offers, which therefore must not grow or be sorted again while choosing.
    std::vector<const Offer*> chosen;
    for (Offer& offer : offers) {
      for (const Offer* other : chosen) {
        // Steps whose boxes lie apart share no places, which saves asking the rays.
        if (other->box.IsOut(offer.box)) continue;
        const std::vector<bool> isMade = offer.places.HeldBy(*other->rays);
        // What an earlier step makes no longer counts for this one. With 50 open and a harm of 10
        // it gains 40; if 45 of the open volume is already made, 5 - 10 = -5 remains and it is
        // passed over.
        for (std::size_t i = 0; i < isMade.size(); ++i) offer.isOpen[i] = offer.isOpen[i] && !isMade[i];
      }
      if (offer.Gain() > least) chosen.push_back(&offer), all.push_back(offer.place);
    }
  }
  return all;
}

namespace {

constexpr int PlacesOnEdge = 16;

// How far a piece reaches around the axis.
Sector ReachOf(const FaceGraph& piece, const gp_Ax3& frame) {
  // Places on the axis have no angle of their own and would spoil the sector, so they are left
  // out.
  std::vector<double> turns;
  for (const FaceGraph::Link& link : piece.Links())
    for (int i = 0; i <= PlacesOnEdge; ++i)
      if (const AxialPlace at = PlaceAbout(frame, PointAt(link.edge, double(i) / PlacesOnEdge));
          at.radius > LengthTolerance)
        turns.push_back(at.angle);
  const Sector sector = SectorOf(turns);
  // Half a circle in 16 steps leaves gaps of 11.25 degrees, so a sector with a gap below about
  // 11.4 degrees counts as closed.
  constexpr double Closed = 1.01 * ZavMathPI / PlacesOnEdge;  // what half a circle leaves between two places
  if (sector.angle > 2 * ZavMathPI - Closed) return {sector.from};
  return sector;
}

// The largest of some sections, brought to where the turn begins.
TopoDS_Wire ProfileIn(const FaceGraph& piece, const gp_Ax3& frame, const Sector& sector) {
  // Stays null if no section qualifies. Several places are tried because a single section may miss
  // the full profile where something else cuts into the piece.
  TopoDS_Wire profile;
  double most = 0;
  for (const double part : {0.5, 0.25, 0.75, 0.05, 0.95}) {
    // The plane holds both the axis and this direction, so it also cuts the piece on the far side
    // of the axis; sections centred there are dropped below.
    const gp_Dir out = frame.XDirection().Rotated(frame.Axis(), sector.from + part * sector.angle);
    for (const TopoDS_Wire& border : BordersAcross(piece, gp_Pln(frame.Location(), out.Crossed(frame.Direction())))) {
      const TopoDS_Face face = FlatFaceIn(border);
      if (face.IsNull()) continue;
      const Measure area = MeasureArea(face);
      // The tiny margin keeps the earlier of two equal sections, so the one from the middle is
      // preferred.
      if (gp_Vec(frame.Location(), area.centre).Dot(gp_Vec(out)) < 0 || area.amount <= most * (1 + 1e-6)) continue;
      gp_Trsf back;
      // With a sector from 30 degrees over 90, the middle section lies at 75 and is turned back by
      // 45, to where the turn starts.
      back.SetRotation(frame.Axis(), -part * sector.angle);
      most = area.amount, profile = TopoDS::Wire(BRepBuilderAPI_Transform(border, back, true).Shape());
    }
  }
  return profile;
}

}  // namespace

std::optional<TurnedPiece> TurnedPieceOf(const TopoDS_Shape& piece, bool adds, const TopoDS_Shape& solid,
                                         const FaceGraph& graph) {
  const FaceGraph faces(piece);
  // A thousandth of the piece may be left over by the turned body.
  const double most = 1e-3 * MeasureVolume(piece).amount;
  for (const gp_Ax1& axis : RoundAxesOf(FormsOf(faces))) {
    const gp_Ax3 frame(axis.Location(), axis.Direction());
    const Sector sector = ReachOf(faces, frame);
    TurnedPiece found;
    Revolution& turn = found.turn;
    turn.axis = axis;
    turn.adds = adds;
    turn.angle = sector.angle;
    turn.isPart = sector.angle < 2 * ZavMathPI;
    turn.start = frame.XDirection().Rotated(axis, sector.from);
    turn.profile = OrNone([&] { return ProfileIn(faces, frame, sector); });
    const TopoDS_Face profile = turn.profile.IsNull() ? TopoDS_Face() : SoundFaceIn(turn.profile);
    if (profile.IsNull()) continue;
    const bool fits = OrNone([&] {
      const TopoDS_Shape own = BRepBuilderAPI_Copy(profile).Shape();
      const TopoDS_Shape whole = turn.isPart ? BRepPrimAPI_MakeRevol(own, axis, sector.angle).Shape()
                                             : BRepPrimAPI_MakeRevol(own, axis).Shape();
      // An added body must lie nearly all within the solid, a cut nearly all outside it. Of a body
      // of 5000, at most 100 may be on the wrong side.
      const double within = RoughVolumeWithin(whole, solid), all = MeasureVolume(whole).amount;
      constexpr double Rough = 0.02;  // of its volume: more than places are wrong by
      if ((adds ? all - within : within) > Rough * all) return false;
      // Kept in the result too, so the caller learns how much of the piece remains.
      found.left = MeasureVolume(Minus(piece, whole)).amount;
      return found.left <= most;
    });
    if (!fits) continue;
    // Records the faces of the graph that lie on the turned surfaces. Flat sides are left out, and
    // a face met by several sides is listed once.
    for (int side = 0; side < faces.NbFaces(); ++side)
      for (int face = 0; face < graph.NbFaces(); ++face)
        if (FormOf(faces.Face(side)).kind != SurfaceKind::Plane && OnSameSurface(faces.Face(side), graph.Face(face)))
          AddOnce(turn.faces, graph.Face(face));
    return found;
  }
  return {};
}

namespace {

constexpr double Beyond = 0.1;  // of the piece's size

// Searches for a prism that holds the whole piece and takes nothing notable from the solid. It
// keeps references to both shapes, so they must outlive it.
class Around {
 public:
  Around(const TopoDS_Shape& piece, const TopoDS_Shape& solid)
      : _Piece(piece), _Solid(solid), _Graph(piece), _Whole(MeasureVolume(piece)), _Nothing(NoVolumeOf(piece)) {
    // One inner point decides for the whole face whether it lies on the solid's boundary.
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (LocateInSolid(solid, InnerPoint(_Graph.Face(face))) == 0) _Sides.push_back(_Graph.Face(face));
  }

  std::optional<Prism> Find() const {
    constexpr std::size_t Most = 4;  // sides: a piece between more of them takes more than one prism
    if (_Sides.size() > Most) return {};
    // Up to six attempts for each direction: first with room around the piece, then tight, each
    // cut in the middle and near both ends. The first prism that passes wins, so the order of
    // directions matters.
    for (const gp_Dir& along : Directions())
      for (const double reach : {Beyond, 0.})
        for (const double height : {0.5, 0.02, 0.98})
          if (const std::optional<Prism> prism = OrNone([&] { return SweptAlong(along, reach, height); });
              prism && OrNone([&] { return LeavesSolid(*prism); }))
            return prism;
    return {};
  }

 private:
  // Along which all sides run, or lie across it.
  std::vector<gp_Dir> Directions() const {
    std::vector<gp_Dir> found;
    const auto add = [&](const gp_Dir& along) {
      // Without sides this accepts every direction, and the piece's own edges then supply the
      // candidates.
      const auto fits = [&](const TopoDS_Face& side) {
        return RunsAlong(side, along) || IsAcross(FormOf(side), along);
      };
      const auto isSame = [&](const gp_Dir& other) { return other.IsParallel(along, NearlySameDirection); };
      if (std::ranges::all_of(_Sides, fits) && std::ranges::none_of(found, isSame)) found.push_back(along);
    };
    std::vector<gp_Dir> normals;
    for (const TopoDS_Face& side : _Sides)
      if (const SurfaceForm form = FormOf(side); form.kind == SurfaceKind::Plane)
        normals.push_back(form.frame.Direction());
      else if (form.kind == SurfaceKind::Cylinder)
        add(form.frame.Direction());
    // Two planes that are not parallel both run along the line in which they meet; parallel ones
    // have no such line and are skipped.
    for (std::size_t i = 0; i < normals.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (!normals[i].IsParallel(normals[j], SmoothAngle)) add(normals[i].Crossed(normals[j]));
    for (const TopoDS_Face& side : _Sides) AddEdgesOf(FaceUnder(side), add);
    for (const gp_Dir& normal : normals) add(normal);
    if (_Sides.empty()) AddEdgesOf(_Piece, add);
    return found;
  }
  // The longest first.
  template <class Add>
  static void AddEdgesOf(const TopoDS_Shape& shape, const Add& add) {
    constexpr std::size_t Most = 3;
    std::vector<std::pair<double, gp_Dir>> lines;
    if (shape.IsNull()) return;
    for (const TopoDS_Edge& edge : EachEdge(shape))
      if (const CurveForm form = FormOf(edge); form.kind == CurveKind::Line)
        lines.emplace_back(MeasureLength(edge).amount, form.frame.Direction());
    std::ranges::stable_sort(lines, std::greater(), [](const auto& line) { return line.first; });
    for (std::size_t i = 0; i < std::min(Most, lines.size()); ++i) add(lines[i].second);
  }
  // The face of the solid on which a side lies.
  TopoDS_Face FaceUnder(const TopoDS_Face& side) const {
    const gp_Pnt place = InnerPoint(side);
    for (const TopoDS_Face& face : FacesIn(_Solid))
      if (!WideBoxOf(face).IsOut(place) && LocateInFace(face, place) < 0) return face;
    return {};
  }

  // What is free beside the solid at a height, given as a part of the piece's, over the whole length of the piece.
  std::optional<Prism> SweptAlong(const gp_Dir& along, double reach, double height) const {
    gp_Ax3 frame(gp::Origin(), along);
    // Turns the rectangle flush with a flat side that runs along the direction; of several, the
    // last one decides.
    for (const TopoDS_Face& side : _Sides)
      if (const SurfaceForm form = FormOf(side); form.kind == SurfaceKind::Plane && !IsAcross(form, along))
        frame = gp_Ax3(gp::Origin(), along, form.frame.Direction());
    gp_Trsf into;
    into.SetTransformation(frame);
    const Bnd_Box box = BoxOf(_Piece.Moved(into));
    gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    // The margin is a part of the box's diagonal: with a diagonal of 100 and a reach of 0.1 it is
    // 10 on each side.
    const double more = reach * low.Distance(high);
    // Whether a flat side of the piece closes it at this height. There the prism must stop, as
    // going on would run into the solid.
    const auto ends = [&](double at) {
      return std::ranges::any_of(_Sides, [&](const TopoDS_Face& side) {
        const SurfaceForm form = FormOf(side);
        return IsAcross(form, along) && std::abs(Along(form.frame.Location(), along) - at) <= LengthTolerance;
      });
    };
    // The frame sits at the origin, so its Z is also the place along the direction. A piece from 0
    // to 40 with a side at 0 and a margin of 10 gives a prism from 0 to 50.
    const double from = low.Z() - (ends(low.Z()) ? 0 : more), to = high.Z() + (ends(high.Z()) ? 0 : more);
    const double middle = low.Z() + height * (high.Z() - low.Z());
    const auto corner = [&](double x, double y) { return gp_Pnt(x, y, middle).Transformed(into.Inverted()); };
    const TopoDS_Face all =
        FlatFaceIn(BRepBuilderAPI_MakePolygon(
                       corner(low.X() - more, low.Y() - more), corner(high.X() + more, low.Y() - more),
                       corner(high.X() + more, high.Y() + more), corner(low.X() - more, high.Y() + more), true)
                       .Wire());
    // The centre of the piece, slid into the cutting plane, tells which free region belongs to the
    // piece.
    const gp_Pnt inner = _Whole.centre.Translated(gp_Vec(along) * (middle - Along(_Whole.centre, along)));
    for (const TopoDS_Face& free : FacesIn(Minus(all, _Solid))) {
      // Regions with holes are passed over, as are those that do not have the centre.
      if (free.NbChildren() != 1 || LocateInFace(free, inner) > 0) continue;
      // The region was cut at the middle height, but the prism has to start at its lower end.
      const gp_Trsf toStart = ShiftBy(gp_Vec(along) * (from - middle));
      const Prism prism{TopoDS::Face(BRepBuilderAPI_Transform(free, toStart, true).Shape()), along, to - from};
      if (HasPiece(prism)) return prism;
    }
    return {};
  }
  bool HasPiece(const Prism& prism) const {
    // Corners and middles of edges are cheap to test and rule out most misfits before the costly
    // subtraction.
    return std::ranges::all_of(_Graph.Points(), [&](const gp_Pnt& corner) { return prism.Holds(corner); }) &&
           std::ranges::all_of(_Graph.Links(), [&](const auto& link) { return prism.Holds(MiddlePoint(link.edge)); }) &&
           MeasureVolume(Minus(_Piece, prism.Solid())).amount <= _Nothing;
  }
  bool LeavesSolid(const Prism& prism) const {
    const TopoDS_Shape common = Overlap(_Solid, prism.Solid());
    // Each overlapping solid is held against the limit by itself, not their sum.
    return std::ranges::all_of(EachSolid(common),
                               [&](const TopoDS_Shape& solid) { return MeasureVolume(solid).amount <= _Nothing; });
  }

  const TopoDS_Shape &_Piece, &_Solid;
  const FaceGraph _Graph;
  const Measure _Whole;
  const double _Nothing;            // volume
  std::vector<TopoDS_Face> _Sides;  // of the piece, on faces of the solid
};

}  // namespace

// Gives nothing when the piece has more than four sides on the solid or when no attempt passes.
std::optional<Prism> PrismAround(const TopoDS_Shape& piece, const TopoDS_Shape& solid) {
  return Around(piece, solid).Find();
}

}  // namespace kernel
