// The surfaces of bevels after the change: through their new sections, or the old ones, shifted.

#include "Bevels.h"
#include "EditEffort.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "MappedFormsKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "WorkTask.h"

inline namespace kernel {

// Whether a rough chain slides a little on its way beside a wall that leans. Its borders say too little to tell.
bool Bevels::Slides(const Strip& strip) {
  const auto leans = [&](int side) {
    return !_Changes.Of(side) && std::ranges::any_of(strip.places.front().sides, [&](int other) {
      const FaceChange* change = _Changes.Of(other);
      return change && change->motion && !RunsAlong(_Changes.OldSheetOf(side), *change->motion);
    });
  };
  return _Rough.contains(strip.bevel) && std::ranges::any_of(strip.places.front().sides, leans);
}

// Between walls that run along the way of a side, a chain of bevels goes with that as one piece.
FaceChange Bevels::WithItsSide(const Strip& strip) {
  std::shared_ptr<const gp_Trsf> motion;
  for (const int side : strip.places.front().sides)
    if (const FaceChange* change = _Changes.Of(side)) {
      if (!change->motion || (motion && motion != change->motion)) return {};
      motion = change->motion;
    }
  if (!motion) return {};
  return Moved(_Changes.OldSheetOf(strip.face), motion);
}

FaceChange Bevels::Shifted(int face, const gp_Vec& by) {
  const auto moved = Handle(Geom_Surface)::DownCast(_Changes.OldSheetOf(face).Surface()->Translated(by));
  return {{moved, {}}, [by](const gp_Pnt& point) { return point.Translated(by); }, true, {}};
}

// Where a face goes as it is. Nothing: in some other way.
std::optional<gp_Vec> Bevels::ShiftOf(int face) {
  if (!_Changes.Of(face)) return gp_Vec();
  std::optional<gp_Vec> shift;
  for (const int link : _Changes.graph.LinksOf(face))
    for (const double fraction : {0., 0.5}) {
      const gp_Pnt point = _Changes.OldPoint(link, fraction);
      const gp_Vec here(point, _Changes.Carry(face, point));
      if (shift && (here - *shift).Magnitude() > SETTLED) return {};
      shift = here;
    }
  return shift;
}

// Whether a bevel lies between its sides as before once it has gone this way as it is.
bool Bevels::SlidesTo(const Strip& strip, const gp_Vec& shift) {
  return std::ranges::all_of(strip.places, [&](const Place& place) {
    const gp_Pnt point = PointOf(place), next = point.Translated(shift);
    return std::ranges::all_of(place.sides, [&](int side) {
      const SheetNear was = Before(side, place), is = After(side, place);
      return std::abs(is.sheet->FootOf(next, is.hint).distance - was.sheet->FootOf(point, was.hint).distance) < FITS;
    });
  });
}

// The free-form pieces that one runs on into smoothly, itself first: where a rough chain slides, all do or none.
std::vector<int> Bevels::ChainOf(const Strip& strip) {
  std::vector<int> chain = {_StripOf.at(strip.face)};
  for (size_t i = 0; i < chain.size(); i++) {
    const int face = _Strips[chain[i]].face;
    for (const auto [link, next] : _Changes.Around(face)) {
      const auto found = _StripOf.find(next);
      if (found != _StripOf.end() && IsFreeForm(next) && _Changes.IsSmooth(link) &&
          std::ranges::find(chain, found->second) == chain.end())
        chain.push_back(found->second);
    }
  }
  return chain;
}

// Around walls that lean beside a flat side, a chain goes as it is, too, while these all run one way: it slides along
// them. A round wall tells that way, or else the next piece of the chain, as it may go anywhere along flat ones.
std::optional<FaceChange> Bevels::AlongItsWalls(const Strip& strip) {
  const std::vector<int> chain = Slides(strip) ? ChainOf(strip) : std::vector{_StripOf.at(strip.face)};
  const auto fits = [&](const gp_Vec& shift) {
    return std::ranges::all_of(
        chain, [&](int piece) { return !_Strips[piece].places.empty() && SlidesTo(_Strips[piece], shift); });
  };
  for (const int side : {0, 1}) {
    const int flat = strip.places.front().sides[1 - side];
    const std::optional<gp_Vec> push = IsFlat(flat) ? ShiftOf(flat) : std::nullopt;
    if (!push) continue;
    const gp_Vec normal = PlaneNear(_Changes.graph.Face(flat)).Axis().Direction();
    for (const int wall : strip.sides[side]) {
      const Sheet& sheet = _Changes.OldSheetOf(wall);
      const std::optional<gp_Dir> along = StraightAlong(sheet, normal);
      const std::optional<gp_Vec> own = ShiftOf(wall);
      if (IsFlat(wall) || !along || !own || std::abs(normal.Dot(*along)) < SmoothAngle) continue;
      const gp_Vec shift = *own + gp_Vec(*along) * (normal.Dot(*push - *own) / normal.Dot(*along));
      if (fits(shift)) return AsOnePiece(strip, shift);
    }
  }
  for (const auto [link, next] : _Changes.Around(strip.face)) {
    const FaceChange* change = _StripOf.contains(next) && _Changes.IsSmooth(link) ? _Changes.Of(next) : nullptr;
    if (!change || !change->IsShift()) continue;
    const gp_Vec shift(change->motion->TranslationPart());
    if (fits(shift)) return AsOnePiece(strip, shift);
  }
  return {};
}

FaceChange Bevels::AsOnePiece(const Strip& strip, const gp_Vec& shift) {
  for (const int side : strip.places.front().sides)
    if (const FaceChange* change = _Changes.Of(side); change && change->motion) _Ways.push_back(change->motion);
  const auto isSame = [&](const auto& way) {
    return IsShift(*way) && (gp_Vec(way->TranslationPart()) - shift).Magnitude() < SETTLED;
  };
  auto known = std::ranges::find_if(_Ways, isSame);
  if (known == _Ways.end()) {
    const gp_Trsf way = ShiftBy(shift);
    known = _Ways.insert(_Ways.end(), std::make_shared<const gp_Trsf>(way));
  }
  return Moved(_Changes.OldSheetOf(strip.face), *known);
}

// A plane stays one, and a cone.
FaceChange Bevels::OfItsForm(const Strip& strip) {
  const Sheet old = _Changes.OldSheetOf(strip.face);
  const Place& place = strip.places.front();
  const auto [was, now] = SectionsAt(strip, place);
  FaceChange change;
  if (!IsFlat(strip.face)) {
    change.support.surface = ConeOfBevel(old, was, now, {After(place.sides[0], place), After(place.sides[1], place)});
    if (change.support.surface.IsNull()) return change;
    const Sheet next(change.support.surface);
    change.carry = [old, next](const gp_Pnt& point) {  // all around it goes elsewhere
      const gp_Pnt2d at = old.FootOf(point, {}).parameter;
      return next.Surface()->Value(at.X(), at.Y());
    };
    return change;
  }
  change.support.surface = PlaneOfBevel(old, was, now);
  change.sameParameters = old.Type() == GeomAbs_Plane;
  const Sheet next(change.support.surface);
  change.carry = [next, shift = gp_Vec(was.ridge, now.ridge)](const gp_Pnt& point) {
    return next.FootOf(point.Translated(shift), {}).point;
  };
  return change;
}

// Free forms between sides that all go the same way.
FaceChange Bevels::AsItWas(const Strip& strip) {
  const auto [was, now] = SectionsAt(strip, strip.places.front());
  FaceChange change = Shifted(strip.face, {was.ridge, now.ridge});
  change.keepsBorders = true;
  return change;
}

// Between the rough sides of some files a bevel lay no better than its borders tell, and need not do so now.
double Bevels::ExactnessOf(const Strip& strip) const {
  double rough = 0;
  for (const Place& place : strip.places) rough = std::max(rough, BRep_Tool::Tolerance(_Changes.Link(place.link).edge));
  return std::clamp(rough / 2, FITS, LengthTolerance / 2);
}

// Each of its sections goes where the sides lead it.
Handle(Geom_Surface) Bevels::SurfaceBetweenSides(const Strip& strip) {
  constexpr int MOST_KNOTS = 40;  // more would be needed only where the sides do not hang together
  const Handle(Geom_Surface)& old = _Changes.OldSheetOf(strip.face).Surface();
  const double within = ExactnessOf(strip) / 10;
  const bool isRound = !IsFreeForm(strip.face);
  const auto shift = [&](double u, double v) {
    EditEffort::RefuseWhenSpent();
    const gp_Pnt point = old->Value(u, v);
    const auto off = [&](const Place& place) { return point.SquareDistance(PointOf(place)); };
    const Place& place = *std::ranges::min_element(strip.places, {}, off);
    return gp_Vec(point, isRound ? CarriedAlongWall(strip, place, point) : Carried(strip, place, point));
  };
  const FaceRange range(_Changes.graph.Face(strip.face));
  const double box[] = {range.u1, range.u2, range.v1, range.v2};
  if (!isRound) return ShiftedSurface(old, shift, within, box, MOST_KNOTS);
  // What is round bends more than its shift does, and is known at once.
  constexpr int MOST_OF_ROUND = 200;
  const auto way =
      SurfaceThrough([&](double u, double v) { return gp_Pnt(shift(u, v).XYZ()); }, within, box, 0, MOST_KNOTS);
  const auto shifted = [&](double u, double v) { return old->Value(u, v).Translated(gp_Vec(way->Value(u, v).XYZ())); };
  return way.IsNull() ? way : SurfaceThrough(shifted, within, box, 0, MOST_OF_ROUND);
}

// Others of its chain, and further ways of the edit, ask for it again and again between the same sides.
FaceChange Bevels::Shaped(const Strip& strip) {
  constexpr size_t MOST = 60;
  WorkTask task("ShapedBevel");
  task << _Changes.graph.Face(strip.face) << strip.as.growth[0] << strip.as.growth[1] << strip.as.keepsAngle;
  for (const Place& place : strip.places)
    for (const int side : place.sides) {
      const Sheet& sheet = _Changes.SheetOf(side);
      if (sheet.Type() != GeomAbs_Plane) {
        task << sheet.Surface();
        continue;
      }
      const gp_Ax3 frame = sheet.Adaptor().Plane().Position();  // of a surface that each way makes anew
      for (const gp_XYZ& at : {frame.Location().XYZ(), frame.Direction().XYZ()}) task << at.X() << at.Y() << at.Z();
    }
  auto shaped = std::static_pointer_cast<Handle(Geom_Surface)>(task.Kept());
  if (!shaped) task.Keep(shaped = std::make_shared<Handle(Geom_Surface)>(SurfaceBetweenSides(strip)), MOST);
  _Changes.hasShapedCones |= !IsFreeForm(strip.face);
  return shaped->IsNull() ? FaceChange() : WithParametersKept(_Changes, strip.face, *shaped);
}

bool Bevels::IsBesideChange(const Strip& strip) const {
  return std::ranges::any_of(strip.places, [&](const Place& place) {
    return std::ranges::any_of(place.sides, [&](int side) { return _Changes.Of(side) != nullptr; });
  });
}

// A chain that was swept along a bend turns a little before it gets there. Where the bend goes, the turn goes with it:
// the strip before it follows the ones beyond, though its own sides stay.
std::set<int> Bevels::LeadersOf(const Strip& strip) {
  constexpr double Misses = LengthTolerance / 20;
  std::set<int> leaders;
  if (!IsFreeForm(strip.face) || IsBesideChange(strip)) return leaders;
  for (const auto [link, next] : _Changes.Around(strip.face)) {
    const auto found = _StripOf.find(next);
    if (found == _StripOf.end() || !_Changes.Of(next) || !_Changes.IsSmooth(link)) continue;
    const auto misses = [&](double fraction) {
      const gp_Pnt2d near = _Changes.OldParameter(link, strip.face, fraction);
      const gp_Pnt now = _Changes.CarriedPoint(link, next, fraction);
      return std::abs(_Changes.OldSheetOf(strip.face).FootNear(now, near).distance) > Misses;
    };
    if (IsBesideChange(_Strips[found->second]) && std::ranges::any_of(std::array{0., 0.5, 1.}, misses))
      leaders.insert(next);
  }
  return leaders;
}

std::optional<FaceChange> Bevels::Slid(const Strip& strip, const std::set<int>& leaders) {
  constexpr int MOST_KNOTS = 100;  // rough bevels wave
  return OrNone([&]() -> std::optional<FaceChange> {
    SlidingBevel bevel(_Changes, strip.face, WholeBordersOf(strip), leaders);
    const Handle(Geom_Surface)& old = _Changes.OldSheetOf(strip.face).Surface();
    const FaceRange range(_Changes.graph.Face(strip.face));
    const auto shift = [&](double u, double v) { return bevel.ShiftAt({u, v}); };
    const auto staysAt = [&](double share) {
      return shift(std::lerp(range.u1, range.u2, share), std::lerp(range.v1, range.v2, share)).Magnitude() < FITS / 100;
    };
    // One far along the chain would only get another border where the file was rough.
    if (std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, staysAt))
      return WithParametersKept(_Changes, strip.face, old);
    const Handle(Geom_Surface) slid =
        ShiftedSurface(old, shift, ExactnessOf(strip) / 4, {range.u1, range.u2, range.v1, range.v2}, MOST_KNOTS);
    return slid.IsNull() ? std::nullopt : std::optional(WithParametersKept(_Changes, strip.face, slid));
  });
}

// In a chain of which other pieces slide, a plane beside a round wall does so, too: as wide as it was, it would lean a
// little more or less than the next piece.
std::optional<FaceChange> Bevels::SlidPlane(const Strip& strip) {
  const auto isRound = [&](int side) { return _Changes.OldSheetOf(side).Type() != GeomAbs_Plane; };
  if (!_Rough.contains(strip.bevel) || _Changes.OldSheetOf(strip.face).Type() != GeomAbs_Plane || IsResized(strip) ||
      std::ranges::none_of(strip.places.front().sides, isRound))
    return {};
  return OrNone([&]() -> std::optional<FaceChange> {
    SlidingBevel bevel(_Changes, strip.face, WholeBordersOf(strip));
    const gp_Vec normal(_Changes.OldSheetOf(strip.face).Adaptor().Plane().Axis().Direction());
    const auto shiftAt = [&](double fraction) {
      return bevel.ShiftAt(_Changes.OldParameter(strip.places.front().link, strip.face, fraction));
    };
    const gp_Vec shift = shiftAt(0.5);
    const auto isSame = [&](double fraction) { return std::abs(normal.Dot(shiftAt(fraction) - shift)) < FITS; };
    return isSame(0) && isSame(1) ? std::optional(AsOnePiece(strip, shift)) : std::nullopt;
  });
}

// Between a side and a wall along its way a piece could lie anywhere. Where the chain bends, it hangs together with the
// next piece, which the bend takes along: as a whole, too, where that leans.
std::optional<FaceChange> Bevels::WithNextPiece(const Strip& strip, const FaceChange& alone) {
  const Sheet& old = _Changes.OldSheetOf(strip.face);
  const auto offOf = [&](const Sheet& sheet, int link, const gp_Pnt& point) {
    return std::abs(sheet.FootNear(point, _Changes.OldParameter(link, strip.face, 0.5)).distance);
  };
  const auto isBend = [&](int piece) {
    return std::ranges::any_of(_Strips[_StripOf.at(piece)].places, [&](const Place& place) {
      return std::ranges::any_of(place.sides, [&](int side) { return !IsFlat(side); });
    });
  };
  for (const auto [link, next] : _Changes.Around(strip.face)) {
    if (!_StripOf.contains(next) || !_Changes.Of(next) || !_Changes.IsSmooth(link)) continue;
    if (_Changes.Of(next)->motion && !isBend(next)) continue;
    const gp_Pnt point = _Changes.OldPoint(link, 0.5), now = _Changes.CarriedPoint(link, next, 0.5);
    const gp_Vec shift(point, now);
    const double off = offOf(Sheet(alone.support.surface), link, now);
    if (offOf(old, link, point) > FITS || off < FITS) continue;
    if (SlidesTo(strip, shift)) return AsOnePiece(strip, shift);
    // Around a round wall it would not fit as it was, and gets longer or shorter.
    if (off > LengthTolerance)
      if (auto slid = Slid(strip, {next})) return slid;
  }
  return {};
}

// The simplest surface on which it is as wide as it was all along, of some forms.
std::optional<FaceChange> Bevels::Find(const Strip& strip, std::initializer_list<Form> forms, double within) {
  for (const Form form : forms) {
    FaceChange change = (this->*form)(strip);
    if (!change.support.surface.IsNull() && Fits(strip, Sheet(change.support.surface), within)) return change;
  }
  return {};
}

// It stays when the end leans.
FaceChange Bevels::AlongWithEnd(const Strip& strip) {
  gp_Vec shift;
  for (const int end : strip.sides[0]) {
    const Sheet &before = _Changes.OldSheetOf(end), &after = _Changes.SheetOf(end);
    if (before.Type() != GeomAbs_Plane || after.Type() != GeomAbs_Plane) continue;
    const gp_Pln was = before.Adaptor().Plane(), is = after.Adaptor().Plane();
    const gp_Vec along(was.Axis().Direction());
    if (along.IsParallel(is.Axis().Direction(), 1e-9)) shift = along * along.Dot(gp_Vec(was.Location(), is.Location()));
  }
  return Shifted(strip.face, shift);
}

bool Bevels::Fits(const Strip& strip, const Sheet& next, double within) {
  return std::ranges::all_of(strip.places, [&](const Place& place) {
    const gp_Pnt2d near = _Changes.OldParameter(place.link, strip.face, place.fraction);
    return std::abs(next.FootOf(Carried(strip, place, PointOf(place)), near).distance) <
           within + 2 * BRep_Tool::Tolerance(_Changes.Link(place.link).edge);  // it lay no better
  });
}

}  // namespace kernel
