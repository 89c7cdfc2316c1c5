/*
 * Picks from a list of cuts and pads those that bring a nearly right solid closer to the wanted
 * one. Booleans give only what is missing and what is too much; how far a step helps is measured
 * by sample places on skewed lines, each standing for a bit of volume. OffersFor rates the steps
 * against one such rest, and StepsTowards then takes them greedily, best first, counting only what
 * earlier choices leave open. RoughVolumeWithin uses the same places for a single shape.
 */
#include "StepsTowardsKernel.h"

#include <algorithm>

#include "EditEffort.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "RaysKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr int Lines = 8;       // each way
constexpr double Seen = 1e-7;  // part of the volume: what makes one plain solid differ from another

// Into a frame whose axes hardly any face or edge runs along.
gp_Trsf Skew() {
  gp_Trsf into;
  into.SetTransformation(gp_Ax3(gp::Origin(), gp_Dir(0.3117, 0.4733, 0.8239)));
  return into;
}
// Gives a void box if the two do not meet. Void ones are sorted out first, because a void box has
// no corners to ask for.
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
  // The box is in skewed coordinates, and the lines are turned back to where the shape is. Each
  // starts at the bottom of the box, so places are measured from there. With a box 16 by 8 wide
  // and 8 steps a line stands for 2 by 1, and its volume is its length in the shape times 2.
  Places(Rays& shape, const Bnd_Box& box, int steps) {
    const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    const double width = (high.X() - low.X()) / steps, height = (high.Y() - low.Y()) / steps;
    const gp_Trsf back = Skew().Inverted();
    for (int i = 0; i < steps * steps; ++i) {
      constexpr double Off = 0.4637;  // not where something is symmetrical
      const gp_Pnt start(low.X() + (i % steps + Off) * width, low.Y() + (i / steps + Off) * height, low.Z());
      AddLine(gp_Lin(start, gp::DZ()).Transformed(back), shape, high.Z() - low.Z(), width * height);
    }
  }

  // A place lies within if an odd number of crossings comes before it: with crossings at 2 and 9,
  // the place at 5 has one and is in, that at 12 has two and is out. This needs the crossings in
  // rising order, and places of one line next to each other, so that each line is crossed once.
  std::vector<bool> HeldBy(Rays& other) const {
    std::vector<bool> isIn;
    std::vector<double> crossings;
    for (std::size_t i = 0; i < _Places.size(); ++i) {
      if (i == 0 || _Places[i].line != _Places[i - 1].line) crossings = Crossings(other, _Lines[_Places[i].line]);
      isIn.push_back((std::ranges::upper_bound(crossings, _Places[i].at) - crossings.begin()) % 2 == 1);
    }
    return isIn;
  }
  double VolumeOf(const std::vector<bool>& some) const {
    double volume = 0;
    for (std::size_t i = 0; i < some.size(); ++i) volume += some[i] ? _Places[i].volume : 0;
    return volume;
  }

 private:
  static std::vector<double> Crossings(Rays& rays, const gp_Lin& line) {
    constexpr double Far = 1e6;  // mm
    // Reaches far beyond the box on purpose: the count of crossings tells in from out only if it
    // begins outside the shape.
    return rays.Cross(line, -Far, Far);
  }
  void AddLine(const gp_Lin& line, Rays& shape, double end, double area) {
    constexpr int Many = 3;  // between two faces
    const std::vector<double> crossings = Crossings(shape, line);
    if (crossings.size() % 2 != 0) return;  // it runs along a face
    for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
      // Clips the stretch to the box. With crossings at 2 and 14, an end of 10 and an area of 4, a
      // length of 8 is left; its places lie at 3.33, 6 and 8.67, with a volume of 10.67 each.
      const double from = std::max(crossings[i], 0.), length = std::min(crossings[i + 1], end) - from;
      for (int k = 0; k < Many && length > 0; ++k)
        _Places.push_back({_Lines.size(), from + (k + 0.5) / Many * length, area * length / Many});
    }
    // Must come after the places, which take the number of lines so far as the index of this one.
    _Lines.push_back(line);
  }

  struct Place {
    std::size_t line;
    double at, volume;
  };
  std::vector<gp_Lin> _Lines;
  std::vector<Place> _Places;
};

struct Offer {
  std::size_t place;  // of the step
  Bnd_Box box;
  std::shared_ptr<Rays> rays;
  Places places;             // of the step, around what is to be made
  std::vector<bool> isOpen;  // those that no chosen step makes
  double harm;               // volume of the solid that it takes away, or that it puts beside it
  double Gain() const { return places.VolumeOf(isOpen) - harm; }
};

// Steps that make some of the rest.
std::vector<Offer> OffersFor(const TopoDS_Shape& rest, const std::vector<SolidStep>& steps, bool adds,
                             const TopoDS_Shape& solid) {
  std::vector<Offer> offers;
  const Bnd_Box around = WideBoxOf(rest), skew = BoxOf(rest.Moved(Skew()));
  Rays open(rest);
  // Stops early once the effort is spent; the offers made until then still count.
  for (std::size_t i = 0; i < steps.size() && !EditEffort::IsSpent(); ++i) {
    if (steps[i].adds != adds || steps[i].solid.IsNull()) continue;
    const Bnd_Box box = WideBoxOf(steps[i].solid);
    if (box.IsOut(around)) continue;
    const Bnd_Box whole = BoxOf(steps[i].solid.Moved(Skew())), common = CommonOf(whole, skew);
    if (common.IsVoid()) continue;
    const auto rays = std::make_shared<Rays>(steps[i].solid);
    // Tries 8, 16 and 32 lines each way, and goes finer only while no place of the step falls into
    // the rest. A step that still has none makes no offer.
    for (int lines = Lines; lines <= 4 * Lines; lines *= 2) {  // few meet a thin rest
      Places places(*rays, common, lines);
      std::vector<bool> isOpen = places.HeldBy(open);
      if (std::ranges::find(isOpen, true) == isOpen.end()) continue;
      const Places all(*rays, whole, Lines);
      std::vector<bool> isWrong = all.HeldBy(*RaysThrough(solid));
      // A cut does harm where it meets the wanted solid, a pad where it lies outside it.
      if (adds) isWrong.flip();
      offers.push_back({i, box, rays, std::move(places), std::move(isOpen), all.VolumeOf(isWrong)});
      break;
    }
  }
  return offers;
}

}  // namespace

double RoughVolumeWithin(const TopoDS_Shape& shape, const TopoDS_Shape& solid) {
  Rays rays(shape);
  const Places places(rays, BoxOf(shape.Moved(Skew())), Lines);
  return places.VolumeOf(places.HeldBy(*RaysThrough(solid)));
}

std::vector<std::size_t> StepsTowards(const TopoDS_Shape& solid, const TopoDS_Shape& made,
                                      const std::vector<SolidStep>& steps) {
  // Scaled by the solid, so that the same bound serves small and large ones: at a volume of 1000,
  // gains up to 0.0001 are ignored.
  const double least = Seen * MeasureVolume(solid).amount;
  std::vector<std::size_t> all;
  const auto [missing, excess] = OrNone([&] { return BothDifferences(solid, made); });
  // Cuts come first in the result, then pads; within each, in the order chosen.
  for (const bool adds : {false, true}) {
    const TopoDS_Shape& rest = adds ? missing : excess;
    if (rest.IsNull() || MeasureVolume(rest).amount <= least) continue;
    std::vector<Offer> offers = OffersFor(rest, steps, adds, solid);
    std::ranges::stable_sort(offers, std::greater(), &Offer::Gain);
    // Points into the offers, which must not grow or be sorted again from here on.
    std::vector<const Offer*> chosen;
    for (Offer& offer : offers) {
      for (const Offer* other : chosen) {
        if (other->box.IsOut(offer.box)) continue;
        const std::vector<bool> isMade = offer.places.HeldBy(*other->rays);
        // What a chosen step makes is no longer open, but the harm stays in full. If one step
        // makes 60 and the next makes 50 that all lie within it, the second has no gain left and
        // is dropped.
        for (std::size_t i = 0; i < isMade.size(); ++i) offer.isOpen[i] = offer.isOpen[i] && !isMade[i];
      }
      if (offer.Gain() > least) chosen.push_back(&offer), all.push_back(offer.place);
    }
  }
  return all;
}

}  // namespace kernel
