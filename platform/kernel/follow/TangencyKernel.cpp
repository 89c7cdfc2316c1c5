#include "TangencyKernel.h"

#include <BRep_Tool.hxx>
#include <Eigen/Dense>
#include <Eigen/Sparse>
#include <algorithm>
#include <gp_Quaternion.hxx>
#include <set>
#include <utility>

#include "ContactKernel.h"
#include "DriftKernel.h"
#include "GuardedKernel.h"
#include "PatchKernel.h"
#include "SurfaceFormKernel.h"
#include "TaperKernel.h"

inline namespace kernel {

namespace {

constexpr double FARTHEST = 4;  // times its misfit that a follower may go
constexpr double ASTRAY = 2.2;  // times the first misfit; the halves of a rim set out from each other, to twice that
constexpr size_t MOST_PATCHES = 40;
constexpr size_t MANY = 30;   // connected followers, from which on their places are worked out in another way
constexpr size_t MOST = 200;  // connected followers; beyond it the whole solid would be on the move

constexpr int UNKNOWNS = 5;
using Unknowns = Eigen::Matrix<double, UNKNOWNS, 1>;

// Radii that keep their value keep it exactly.
double Clean(double change) {
  return std::abs(change) < 1e-10 ? 0 : change;
}

// What is allowed to keep edges smooth; each step includes those before it.
enum class Freedom {
  Fillets,   // the round neighbours and what continues them shift
  Widening,  // tori get wider
  Supports,  // other round faces that they touch go along
  Ends,      // round ends between two sides get wider, with all that turns around their axis
  Radii,     // tubes get thicker
};

// How faces touched before the change, which every try asks for at every step.
class OldContacts {
 public:
  struct Place {
    Contact contact;
    Tube ball;       // or the place itself
    double gap = 0;  // between that and the other face: what did not quite touch need not do so now
  };
  explicit OldContacts(FaceChanges& changes) : _Changes(changes) {}
  const Place& At(int link, double fraction);

 private:
  FaceChanges& _Changes;
  std::map<std::pair<int, double>, Place> _Known;
};

const OldContacts::Place& OldContacts::At(int link, double fraction) {
  const std::pair place(link, fraction);
  if (const auto found = _Known.find(place); found != _Known.end()) return found->second;
  const Contact contact = ContactOf(_Changes, link, fraction);
  const gp_Pnt point = _Changes.OldPoint(link, fraction);
  const bool hasBall = contact.joint || contact.side;
  const Tube ball = hasBall ? TubeAt(_Changes.OldSheetOf(contact.tube), point) : Tube{point, {}, 0};
  const gp_Pnt2d near = _Changes.OldParameter(link, contact.other, fraction);
  const double gap = contact.joint ? 0 : FootOfBall(_Changes.OldSheetOf(contact.other), ball, point, near).distance;
  return _Known[place] = {contact, ball, gap};
}

class Followers {
 public:
  // With patches, free-form faces between fillets ask for nothing and are shaped anew in the end. Without them, these
  // may pull along what lies behind.
  Followers(FaceChanges& changes, OldContacts& contacts, Freedom freedom, bool withPatches, bool mayPull)
      : _Changes(changes), _Contacts(contacts), _Freedom(freedom), _WithPatches(withPatches), _MayPull(mayPull) {}
  ~Followers() {
    if (_Done) return;
    for (const auto& [face, drift] : _Drifts) _Changes.Drop(face);
    for (int face : _Grown) _Changes.Drop(face);
  }

  bool Find();
  bool HaveUnfitPatches() const { return _HasUnfitPatches; }  // though all else has found its place
  bool AreHopeless() const { return _AreHopeless; }           // whatever else is allowed
  bool HavePulled() const { return _HavePulled; }             // though they were not to

 private:
  struct Row {
    double misfit = 0;
    int link = 0;
    bool continues = false;                        // one face runs on in the other
    std::vector<std::pair<int, Unknowns>> slopes;  // by face
  };

  bool IsPatch(int face);
  bool IsBend(int face);
  bool AddFor(const std::vector<Row>& rows, const std::vector<double>& rest, double least);
  void GoOn(std::map<int, Unknowns>& moves);
  bool Bend(const std::vector<Row>& rows, const std::vector<double>& rest, double least);
  bool FitPatches();
  bool PartFromRounds();
  bool PullThroughFreeForms() const;
  double FarthestOf(int face);
  bool Finish(double misfit);
  void KeepHalvesAlike();
  void TakePiecesAlong();
  void Add(int face, int link);
  bool MayFollow(int face, int other, bool continues) const;  // its neighbour
  int OtherPieceOf(int face) const;
  bool Grow(int face, int link);
  int LeadOf(int face) const {
    const auto found = _Leads.find(face);
    return found == _Leads.end() ? face : found->second;
  }
  double TurnOf(int face);
  bool IsEnd(int face);
  void Turn(int lead);
  Unknowns Slope(int face, const gp_Pnt& at, const gp_Vec& direction, double thickness);
  void AddRows(int link, double fraction, std::vector<Row>& rows);
  struct CornerContact {
    int side, border, link;  // a border of the ball and one of the side that end there
    double fraction;         // of the latter
    double off;              // from the side to the centre of the ball, before the change
  };
  std::vector<CornerContact> ContactsInCorners(int ball);
  void AddBallsInCorners();
  void AddCornerRows(int ball, std::vector<Row>& rows);
  struct LedgeContact {
    int side, round, border;  // the latter between the round and the ledge
    double fraction, off;     // from the side, before the change
  };
  bool HasLostContact(int round, int border, int side, int edge);
  void AddRoundsOverLedges();
  bool IsOverLedge(int face) const;
  void AddLedgeRows(std::vector<Row>& rows);
  std::vector<Row> Rows();
  void Solve(const std::vector<Row>& rows, std::map<int, Unknowns>& moves, std::vector<double>& rest) const;

  FaceChanges& _Changes;
  OldContacts& _Contacts;
  Freedom _Freedom;
  bool _WithPatches, _MayPull;
  std::map<int, Drift> _Drifts;
  std::set<int> _Grown;
  std::vector<LedgeContact> _OverLedges;
  std::set<int> _Bent;        // round faces that become patches
  std::map<int, int> _Leads;  // of faces around one axis that go as one; the move of the lead counts for all
  bool _Done = false, _HasUnfitPatches = false, _AreHopeless = false, _HavePulled = false;
};

// A bent side that runs on from a changed face and from nothing else is no fillet. Shifted, it would leave a wall
// thicker here and thinner there: it grows evenly.
bool Followers::Grow(int face, int link) {
  const Sheet& old = _Changes.OldSheetOf(face);
  if (old.Type() == GeomAbs_Plane) return false;
  const int flat = _Changes.graph.Across(link, face);
  const FaceChange* leader = _Changes.Of(flat);
  if (!leader || _Changes.OldSheetOf(flat).Type() != GeomAbs_Plane || !leader->motion ||
      !leader->motion->GetRotation().IsEqual(gp_Quaternion()))
    return false;
  for (int other : _Changes.graph.LinksOf(face)) {
    if (_Changes.Link(other).second < 0) return false;  // it may have run on from what is missing there
    if (_Changes.bevels.contains(_Changes.graph.Across(other, face))) return false;  // it leads on to that
    if (const FaceChange* beside = _Changes.Of(_Changes.graph.Across(other, face));
        (_Changes.IsNearlySmooth(other) || _Changes.IsFolded(other)) && (!beside || beside->motion != leader->motion))
      return false;
  }
  const gp_Pnt2d at = _Changes.OldParameter(link, face, 0.5);
  const double growth =
      gp_Vec(old.FootNear(_Changes.OldPoint(link, 0.5), at).normal).Dot(leader->motion->TranslationPart());
  const BorderPlaces known(_Changes, face);
  const auto carry = [old, growth, known](const gp_Pnt& point) {
    return point.Translated(gp_Vec(old.FootNear(point, known.Nearest(point)).normal) * growth);
  };
  _Changes.Set(face, {{GrownSurface(old.Surface(), growth), {}}, carry, true, {}});
  _Grown.insert(face);
  return true;
}

// The changed piece of a flat side that a rib below its round has parted: all pieces go together. Those beside a groove
// do not. Else -1.
int Followers::OtherPieceOf(int face) const {
  if (_Changes.OldSheetOf(face).Type() != GeomAbs_Plane) return -1;
  const auto outOf = [&](int side) {
    const TopoDS_Face& flat = _Changes.graph.Face(side);
    return OutwardNormal(flat, InnerParameter(flat));
  };
  const auto endsAtRib = [&](int side) {
    return std::ranges::any_of(_Changes.graph.LinksOf(side), [&](int link) {
      return _Changes.Link(link).second >= 0 && BendAt(_Changes.graph, link) < -SmoothAngle;
    });
  };
  for (const auto& [piece, change] : _Changes.All())
    if (change.motion && !_Drifts.contains(piece) && _Changes.OldSheetOf(piece).Type() == GeomAbs_Plane &&
        OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)) && outOf(piece).Dot(outOf(face)) > 0 &&
        endsAtRib(piece) && endsAtRib(face))
      return piece;
  return -1;
}

// A new follower starts out the way its neighbour went; from there the rest is found.
void Followers::Add(int face, int link) {
  if (_Changes.Of(face) || Grow(face, link)) return;
  if (const int piece = OtherPieceOf(face); piece >= 0) {
    _Changes.Set(face, FaceChange(*_Changes.Of(piece)));
    _Grown.insert(face);
    return;
  }
  if (_Freedom == Freedom::Ends && IsEnd(face)) return Turn(face);
  const int neighbour = _Changes.graph.Across(link, face);
  const gp_Pnt point = _Changes.OldPoint(link, 0.5);
  Drift& drift = _Drifts[face];
  drift.shift = gp_Vec(point, _Changes.Carry(neighbour, point));
  const Contact contact = ContactOf(_Changes, link, 0.5);
  const bool slides = _Changes.OldSheetOf(neighbour).Type() == GeomAbs_Plane;
  // What somebody shifts may have others shifted the same way. Else only how far it pushes counts.
  const FaceChange* leader = _Drifts.contains(neighbour) ? nullptr : _Changes.Of(neighbour);
  const bool isShifted = leader && leader->motion && leader->motion->Form() == gp_Translation;
  // A free form between rounds goes with them as one piece, but slides around a ring.
  const bool isPiece = _Changes.takesFreeFormsAlong && _Drifts.contains(neighbour) &&
                       _Changes.OldSheetOf(neighbour).Type() != GeomAbs_Torus &&
                       _Changes.OldSheetOf(face).Type() >= GeomAbs_BezierSurface;
  if (!isShifted && !isPiece && (slides || (contact.tube == neighbour && !contact.joint))) {
    const gp_Vec normal = OutwardNormal(_Changes.graph.Face(neighbour), point);
    drift.shift = normal * normal.Dot(drift.shift);
  }
  drift.shift = Across(_Changes.OldSheetOf(face), drift.shift);
  _Changes.Set(face, Drifted(_Changes.OldSheetOf(face), drift));
}

bool Followers::MayFollow(int face, int other, bool continues) const {
  if (_Changes.Of(face) || _Changes.bevels.contains(face)) return false;
  if (continues) return true;
  if (_Changes.OldSheetOf(face).Type() == GeomAbs_Plane) return OtherPieceOf(face) >= 0;
  const bool besideChange = _Changes.Of(other) && !_Drifts.contains(other);
  return besideChange || _Freedom >= Freedom::Supports;
}

// How far a cylinder turns between those that it touches, with all its pieces.
double Followers::TurnOf(int face) {
  const auto continues = [&](int next) {
    const Sheet &one = _Changes.OldSheetOf(face), &other = _Changes.OldSheetOf(next);
    return other.Type() == GeomAbs_Cylinder && IsSameAxis(*AxisOf(one), *AxisOf(other)) &&
           std::abs(one.Adaptor().Cylinder().Radius() - other.Adaptor().Cylinder().Radius()) < LengthTolerance / 100;
  };
  std::vector<int> pieces = {face};
  std::vector<gp_Dir> normals;
  for (size_t i = 0; i < pieces.size(); i++) {
    const int piece = pieces[i];
    for (int link : _Changes.graph.LinksOf(piece)) {
      const int next = _Changes.graph.Across(link, piece);
      if (!_Changes.IsSmooth(link)) continue;
      if (!continues(next))
        normals.push_back(OutwardNormal(_Changes.graph.Face(piece), _Changes.OldParameter(link, piece, 0.5)));
      else if (std::ranges::find(pieces, next) == pieces.end())
        pieces.push_back(next);
    }
  }
  double turn = 0;
  for (const gp_Dir& one : normals)
    for (const gp_Dir& other : normals) turn = std::max(turn, one.Angle(other));
  return turn;
}

bool Followers::IsEnd(int face) {
  constexpr double OPPOSITE = 5 * std::numbers::pi / 6;  // at least
  return _Changes.OldSheetOf(face).Type() == GeomAbs_Cylinder && TurnOf(face) > OPPOSITE;
}

// Takes together what runs on smoothly around one axis, so that a groove in a round end keeps its profile.
void Followers::Turn(int lead) {
  const gp_Ax1 axis = *AxisOf(_Changes.OldSheetOf(lead));
  std::vector<int> found = {lead};
  for (size_t i = 0; i < found.size(); i++) {
    const int face = found[i];
    _Leads[face] = lead, _Drifts[face] = {};
    _Changes.Set(face, Drifted(_Changes.OldSheetOf(face), {}));
    for (int link : _Changes.graph.LinksOf(face)) {
      const int next = _Changes.graph.Across(link, face);
      if (!_Changes.IsSmooth(link) || std::ranges::find(found, next) != found.end() || _Leads.contains(next) ||
          (_Changes.Of(next) && !_Drifts.contains(next)))
        continue;
      if (const auto other = AxisOf(_Changes.OldSheetOf(next)); other && IsSameAxis(axis, *other))
        found.push_back(next);
    }
  }
}

// How far a point that goes along with a face moves in a direction, for each of the face's unknowns.
Unknowns Followers::Slope(int face, const gp_Pnt& at, const gp_Vec& direction, double thickness) {
  Unknowns slope;
  const Sheet& sheet = _Changes.SheetOf(face);
  if (const auto lead = _Leads.find(face); lead != _Leads.end()) {
    const gp_Vec across = Across(_Changes.OldSheetOf(lead->second), direction);
    const double wider = sheet.Type() == GeomAbs_Torus ? AwayFrom(sheet.Adaptor().Torus().Axis(), at).Dot(direction)
                                                       : thickness * SlantOf(sheet);
    slope << across.X(), across.Y(), across.Z(), wider, 0;
    return slope;
  }
  const bool widens = _Freedom >= Freedom::Widening && sheet.Type() == GeomAbs_Torus;
  const double wider = widens ? AwayFrom(sheet.Adaptor().Torus().Axis(), at).Dot(direction) : 0;
  const bool thickens = _Freedom >= Freedom::Radii && TubeAt(sheet, at).radius > 0;
  const gp_Vec free = Across(sheet, direction);
  slope << free.X(), free.Y(), free.Z(), wider, thickens ? thickness : 0;
  return slope;
}

void Followers::AddRows(int link, double fraction, std::vector<Row>& rows) {
  const OldContacts::Place& before = _Contacts.At(link, fraction);
  const Contact& contact = before.contact;
  const Tube& old = before.ball;
  const Sheet &rolled = _Changes.SheetOf(contact.tube), &other = _Changes.SheetOf(contact.other);
  const Tube ball = BallAt(_Changes, contact, link, fraction);
  const auto demand = [&](double misfit, const gp_Vec& direction, const gp_Pnt& onOther, double thickness,
                          double otherThickness) {
    const bool planes = rolled.Type() == GeomAbs_Plane && other.Type() == GeomAbs_Plane;
    Row row{misfit, link, contact.joint || planes, {}};
    if (_Drifts.contains(contact.tube))
      row.slopes.emplace_back(contact.tube, Slope(contact.tube, ball.centre, direction, thickness));
    if (_Drifts.contains(contact.other))
      row.slopes.emplace_back(contact.other, -Slope(contact.other, onOther, direction, otherThickness));
    rows.push_back(row);
  };
  if (contact.joint) {
    const Tube next = TubeAt(other, ball.centre);
    const Tube oldNext = TubeAt(_Changes.OldSheetOf(contact.other), old.centre);
    const gp_Vec off = gp_Vec(next.centre, ball.centre) - gp_Vec(oldNext.centre, old.centre);
    demand(ball.radius - next.radius - old.radius + oldNext.radius, {}, next.centre, 1, 1);
    if (next.along.Magnitude() < 0.5) {
      for (const gp_Dir& axis : {gp::DX(), gp::DY(), gp::DZ()}) demand(off.Dot(axis), axis, next.centre, 0, 0);
    } else {
      const gp_Ax2 across(next.centre, next.along);
      demand(off.Dot(across.XDirection()), across.XDirection(), next.centre, 0, 0);
      demand(off.Dot(across.YDirection()), across.YDirection(), next.centre, 0, 0);
    }
    return;
  }
  const gp_Pnt place = PlaceOf(_Changes, contact, link, fraction);
  const Sheet::Foot foot = FootOfBall(other, ball, place, _Changes.HintFor(link, contact.other, fraction));
  const gp_Vec away(TubeAt(other, foot.point).centre, foot.point);
  const double otherThickness = away.Magnitude() > 1e-9 ? away.Normalized().Dot(foot.normal) : 0;
  // Without a ball it is a place on the tube that touches the other face: that goes outwards with the tube's wall.
  const gp_Vec outwards(TubeAt(rolled, ball.centre).centre, ball.centre);
  const bool isOnWall = !contact.side && outwards.Magnitude() > 1e-9;
  demand(foot.distance - before.gap - contact.side * (ball.radius - old.radius), foot.normal, foot.point,
         isOnWall ? outwards.Normalized().Dot(foot.normal) : -contact.side, otherThickness);
}

// A ball between patches may touch a side in a corner only, where the patches end.
std::vector<Followers::CornerContact> Followers::ContactsInCorners(int ball) {
  constexpr double TOUCHING = 1e-3;  // of the radius
  std::vector<CornerContact> contacts;
  if (_Changes.OldSheetOf(ball).Type() != GeomAbs_Sphere) return contacts;
  const gp_Sphere sphere = _Changes.OldSheetOf(ball).Adaptor().Sphere();
  std::set<int> known{ball};
  for (int link : _Changes.graph.LinksOf(ball)) known.insert(_Changes.graph.Across(link, ball));
  for (int border : _Changes.graph.LinksOf(ball))
    for (const TopoDS_Vertex& corner : _Changes.EndsOf(border))
      for (int link : _Changes.graph.LinksAt(corner))
        for (int side : {_Changes.Link(link).first, _Changes.Link(link).second}) {
          if (side < 0 || !known.insert(side).second) continue;
          const double fraction = _Changes.EndsOf(link)[0].IsSame(corner) ? 0 : 1;
          const gp_Pnt2d near = _Changes.OldParameter(link, side, fraction);
          const double off = _Changes.OldSheetOf(side).FootNear(sphere.Location(), near).distance;
          const double rough = std::min(BRep_Tool::Tolerance(corner), LengthTolerance);  // as files are
          if (std::abs(std::abs(off) - sphere.Radius()) < std::max(rough, TOUCHING * sphere.Radius()))
            contacts.push_back({side, border, link, fraction, off});
        }
  return contacts;
}

// The patches beside a changed face ask for nothing that would lead on to the balls between them.
void Followers::AddBallsInCorners() {
  std::set<int> beside;
  for (const auto& [face, change] : _Changes.All())
    for (int border : _Changes.graph.LinksOf(face))
      for (const TopoDS_Vertex& corner : _Changes.EndsOf(border))
        for (int link : _Changes.graph.LinksAt(corner))
          for (int ball : {_Changes.Link(link).first, _Changes.Link(link).second})
            if (ball >= 0 && !_Changes.Of(ball)) beside.insert(ball);
  for (int ball : beside) {
    const auto isChanged = [&](const CornerContact& contact) { return _Changes.Of(contact.side) != nullptr; };
    if (std::ranges::none_of(ContactsInCorners(ball), isChanged)) continue;
    _Drifts[ball] = {};
    _Changes.Set(ball, Drifted(_Changes.OldSheetOf(ball), {}));
  }
}

void Followers::AddCornerRows(int ball, std::vector<Row>& rows) {
  const gp_Pnt centre = TubeAt(_Changes.SheetOf(ball), {}).centre;
  for (const auto& [side, border, link, fraction, off] : ContactsInCorners(ball)) {
    const Sheet::Foot foot = _Changes.SheetOf(side).FootNear(centre, _Changes.HintFor(link, side, fraction));
    Row row{foot.distance - off, border, false, {{ball, Slope(ball, centre, foot.normal, 0)}}};
    if (_Drifts.contains(side)) row.slopes.emplace_back(side, -Slope(side, foot.point, foot.normal, 0));
    rows.push_back(row);
  }
}

// Whether a round would touch a side if something, such as a bore, had not cut away that part of it: along the whole
// edge, from a border of the round to one of the side.
bool Followers::HasLostContact(int round, int border, int side, int edge) {
  const Sheet& sheet = _Changes.OldSheetOf(round);
  if (sheet.Type() != GeomAbs_Cylinder) return false;
  const gp_Cylinder tube = sheet.Adaptor().Cylinder();
  const gp_Dir out = OutwardNormal(_Changes.graph.Face(side), _Changes.OldParameter(edge, side, 0.5));
  const gp_Vec up(tube.Axis().Direction());
  const auto across = [&](const gp_Pnt& from, const gp_Pnt& to) {
    const gp_Vec way(from, to);
    return way - up * way.Dot(up) - gp_Vec(out) * way.Dot(out);
  };
  for (const int link : {border, edge})
    if (gp_Vec(_Changes.OldPoint(link, 0), _Changes.OldPoint(link, 1)).Crossed(up).Magnitude() > LengthTolerance)
      return false;
  const gp_Pnt onRound = _Changes.OldPoint(border, 0.5), onSide = _Changes.OldPoint(edge, 0.5);
  const double off = gp_Vec(tube.Location(), onSide).Dot(out);
  const bool wouldTouch =
      gp_Vec(out).IsNormal(up, SmoothAngle / 100) && std::abs(std::abs(off) - tube.Radius()) < TOUCHES;
  const gp_Dir level = OutwardNormal(_Changes.graph.Face(round), _Changes.OldParameter(border, round, 0.5));
  return wouldTouch && level.Dot(out) > 0 && gp_Vec(tube.Location(), onRound).Dot(out) * off > 0 &&
         across(onRound, tube.Location()).Dot(across(tube.Location(), onSide)) > 0;
}

// Some systems let a round end a hair's breadth below its side, with a ledge in between: it goes along with that all
// the same, and the ledge stays as low as it was. So does one that a bore has parted from its side.
void Followers::AddRoundsOverLedges() {
  constexpr double LOW = 10 * LengthTolerance, LEVEL = std::numbers::pi / 18;
  // As a boss does that just stands out of the side. A round along the edge bends across it.
  const auto bendsAlong = [&](int border, double fraction, const gp_Vec& out, const gp_Vec& level) {
    constexpr double BESIDE = 0.01, SLIGHT = 1e-3;
    const gp_Vec way(_Changes.OldPoint(border, fraction - BESIDE), _Changes.OldPoint(border, fraction + BESIDE));
    const gp_Vec across = level.Crossed(way).Normalized();
    return std::abs(out.Dot(across.Crossed(level))) > std::abs(out.Dot(across)) + SLIGHT;
  };
  const auto contactsOf = [&](int side, int round, int border) {
    std::vector<LedgeContact> contacts;
    for (double fraction : {0.05, 0.5, 0.95}) {
      const Sheet::Foot foot = _Changes.OldSheetOf(side).FootNear(_Changes.OldPoint(border, fraction), {});
      const gp_Dir out = OutwardNormal(_Changes.graph.Face(round), _Changes.OldParameter(border, round, fraction));
      const gp_Dir level = OutwardNormal(_Changes.graph.Face(side), foot.parameter);
      if (std::abs(foot.distance) > LOW || out.Angle(level) > LEVEL || bendsAlong(border, fraction, out, level))
        return std::vector<LedgeContact>();
      contacts.push_back({side, round, border, fraction, foot.distance});
    }
    return contacts;
  };
  const auto isCarried = [&](int face) { return _Changes.Of(face) || _Changes.bevels.contains(face); };
  const auto areBeside = [&](int side, int face) {
    return std::ranges::any_of(_Changes.graph.LinksOf(face),
                               [&](int link) { return _Changes.graph.Across(link, face) == side; });
  };
  const auto withOtherHalf = [&](int face) {  // of a bore
    std::set<int> halves{face};
    for (int link : _Changes.graph.LinksOf(face))
      if (const int next = _Changes.graph.Across(link, face);
          next >= 0 && _Changes.IsSmooth(link) && OnSameSurface(_Changes.graph.Face(face), _Changes.graph.Face(next)))
        halves.insert(next);
    return halves;
  };
  for (const auto& [side, change] : _Changes.All()) {
    if (_Changes.OldSheetOf(side).Type() != GeomAbs_Plane) continue;
    for (int edge : _Changes.graph.LinksOf(side)) {
      const int ledge = _Changes.graph.Across(edge, side);
      if (ledge < 0 || isCarried(ledge) || _Changes.IsSmooth(edge)) continue;
      for (const int piece : withOtherHalf(ledge))
        for (const int border : _Changes.graph.LinksOf(piece)) {
          const int round = _Changes.graph.Across(border, piece);
          if (round < 0 || round == side || isCarried(round) || _Changes.OldSheetOf(round).Type() == GeomAbs_Plane ||
              areBeside(side, round))
            continue;
          std::vector<LedgeContact> contacts;
          if (piece == ledge) contacts = contactsOf(side, round, border);
          if (contacts.empty() && HasLostContact(round, border, side, edge)) {
            const Sheet::Foot foot = _Changes.OldSheetOf(side).FootNear(_Changes.OldPoint(border, 0.5), {});
            contacts.push_back({side, round, border, 0.5, foot.distance});
          }
          _OverLedges.insert(_OverLedges.end(), contacts.begin(), contacts.end());
        }
    }
  }
  for (const LedgeContact& contact : _OverLedges) {
    if (!_Drifts.try_emplace(contact.round).second) continue;
    _Changes.Set(contact.round, Drifted(_Changes.OldSheetOf(contact.round), {}));
    for (int border : _Changes.graph.LinksOf(contact.round))  // rough ones bend a little at their ends
      if (_Changes.IsNearlySmooth(border)) _Changes.TakeAsSmooth(border);
  }
}

bool Followers::IsOverLedge(int face) const {
  return std::ranges::any_of(_OverLedges, [&](const LedgeContact& contact) { return contact.round == face; });
}

// Such a round slides along its other sides. It may be a free form, which has no ball: its border touches them.
void Followers::AddLedgeRows(std::vector<Row>& rows) {
  const auto touch = [&](int round, int side, int border, double fraction, double off, const gp_Pnt2d& hint) {
    const gp_Pnt place = _Changes.Carry(round, _Changes.OldPoint(border, fraction));
    const Sheet::Foot foot = _Changes.SheetOf(side).FootNear(place, hint);
    Row row{foot.distance - off, border, false, {{round, Slope(round, place, foot.normal, 0)}}};
    if (_Drifts.contains(side)) row.slopes.emplace_back(side, -Slope(side, foot.point, foot.normal, 0));
    rows.push_back(row);
  };
  std::set<int> rounds;
  for (const auto& [side, round, border, fraction, off] : _OverLedges) {
    if (!_Drifts.contains(round)) continue;
    touch(round, side, border, fraction, off, {});
    rounds.insert(round);
  }
  for (int round : rounds)
    for (int border : _Changes.graph.LinksOf(round)) {
      const int side = _Changes.graph.Across(border, round);
      if (!_Changes.IsSmooth(border) || IsPatch(side)) continue;
      for (double fraction : {0.05, 0.5, 0.95}) {
        const gp_Pnt2d hint = _Changes.OldParameter(border, side, fraction);
        const double off = _Changes.OldSheetOf(side).FootNear(_Changes.OldPoint(border, fraction), hint).distance;
        touch(round, side, border, fraction, off, _Changes.HintFor(border, side, fraction));
      }
    }
}

std::vector<Followers::Row> Followers::Rows() {
  std::set<int> links;
  const auto isBevel = [&](int face) { return _Changes.bevels.contains(face); };
  const auto asks = [&](int face) {
    return !IsPatch(face) && (!_Changes.bevelsToCome.contains(face) || _Changes.Of(face));
  };
  for (const auto& [face, change] : _Changes.All())
    for (int link : _Changes.graph.LinksOf(face)) {
      const int other = _Changes.graph.Across(link, face);
      const bool isOfChain = isBevel(face) && isBevel(other);            // these go by their widths
      const bool isOverLedge = IsOverLedge(face) || IsOverLedge(other);  // that asks in its own way
      if (_Changes.IsSmooth(link) && !isOfChain && !isOverLedge && asks(other)) links.insert(link);
    }
  std::vector<Row> rows;
  for (int link : links)
    for (double fraction : {0.05, 0.35, 0.65, 0.95}) AddRows(link, fraction, rows);
  AddLedgeRows(rows);
  if (_WithPatches)
    for (const auto& [face, drift] : _Drifts) AddCornerRows(face, rows);
  return rows;
}

Eigen::VectorXd Smallest(const Eigen::MatrixXd& matrix, const Eigen::VectorXd& wanted) {
  Eigen::CompleteOrthogonalDecomposition<Eigen::MatrixXd> solver;
  solver.setThreshold(1e-7);
  return solver.compute(matrix).solve(wanted);
}

// Nearly the same, at a cost that only grows with the number of unknowns: each round comes closer, but for directions
// in which next to nothing holds the faces.
Eigen::VectorXd SmallestOfMany(const Eigen::SparseMatrix<double>& matrix, const Eigen::VectorXd& wanted) {
  constexpr double HOLD = 1e-9;
  constexpr int ROUNDS = 4;
  Eigen::SparseMatrix<double> squared = matrix.transpose() * matrix, hold(matrix.cols(), matrix.cols());
  hold.setIdentity();
  squared += HOLD * hold;
  const Eigen::SimplicialLDLT<Eigen::SparseMatrix<double>> solver(squared);
  if (solver.info() != Eigen::Success) return Smallest(matrix, wanted);
  Eigen::VectorXd solution = Eigen::VectorXd::Zero(matrix.cols());
  for (int round = 0; round < ROUNDS; round++)
    solution += solver.solve(matrix.transpose() * (wanted - matrix * solution));
  return solution;
}

// The smallest moves that mend the misfits as well as can be, and what is left of these. Followers that do not touch
// each other are solved apart.
void Followers::Solve(const std::vector<Row>& rows, std::map<int, Unknowns>& moves, std::vector<double>& rest) const {
  std::map<int, int> leader;
  for (const auto& [face, drift] : _Drifts) leader[face] = face;
  const auto leaderOf = [&](int face) {
    while (leader[face] != face) face = leader[face] = leader[leader[face]];
    return face;
  };
  for (const Row& row : rows)
    if (row.slopes.size() == 2) leader[leaderOf(LeadOf(row.slopes[0].first))] = leaderOf(LeadOf(row.slopes[1].first));
  std::map<int, std::vector<int>> groups;  // of rows
  rest.clear();
  for (size_t i = 0; i < rows.size(); i++) {
    rest.push_back(rows[i].misfit);
    if (!rows[i].slopes.empty()) groups[leaderOf(LeadOf(rows[i].slopes[0].first))].push_back(int(i));
  }

  for (const auto& [first, members] : groups) {
    std::map<int, int> column;
    for (int row : members)
      for (const auto& [face, slope] : rows[row].slopes)
        column.try_emplace(LeadOf(face), UNKNOWNS * int(column.size()));
    if (column.size() > MOST) throw KernelFailure("Too many faces would have to follow.");
    const bool isLarge = column.size() > MANY;
    std::vector<Eigen::Triplet<double>> terms;
    Eigen::VectorXd misfits(members.size());
    // Where rough borders ask for a little else than exact ones, these win.
    const auto weightOf = [&](int row) { return NEARLY / ToleranceAt(_Changes, rows[row].link); };
    for (size_t i = 0; i < members.size(); i++) {
      const double weight = weightOf(members[i]);
      misfits(i) = weight * rows[members[i]].misfit;
      for (const auto& [face, slope] : rows[members[i]].slopes)
        for (int k = 0; k < UNKNOWNS; k++)
          if (slope(k) != 0) terms.emplace_back(i, column[LeadOf(face)] + k, weight * slope(k));
    }
    Eigen::SparseMatrix<double> matrix(members.size(), UNKNOWNS * column.size());
    matrix.setFromTriplets(terms.begin(), terms.end());
    const Eigen::VectorXd solution = isLarge ? SmallestOfMany(matrix, -misfits) : Smallest(matrix, -misfits);
    const Eigen::VectorXd left = matrix * solution + misfits;
    for (size_t i = 0; i < members.size(); i++) rest[members[i]] = left(i) / weightOf(members[i]);
    for (const auto& [face, at] : column) moves[face] = solution.segment<UNKNOWNS>(at);
  }
}

// A shallow round between two sides, or the fillet along it.
bool Followers::IsBend(int face) {
  constexpr double SHALLOW = std::numbers::pi / 18;
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (sheet.Type() == GeomAbs_Cylinder) {
    const double turn = TurnOf(face);
    return turn > SmoothAngle && turn < SHALLOW;
  }
  return sheet.Type() == GeomAbs_Torus && std::ranges::any_of(_Changes.graph.LinksOf(face), [&](int link) {
           const int other = _Changes.graph.Across(link, face);
           return _Changes.IsSmooth(link) && _Changes.OldSheetOf(other).Type() == GeomAbs_Cylinder &&
                  IsSameAxis(*AxisOf(sheet), *AxisOf(_Changes.OldSheetOf(other))) && IsBend(other);
         });
}

// Fillets that lead from a face that moves to one that stays.
bool Followers::Bend(const std::vector<Row>& rows, const std::vector<double>& rest, double least) {
  if (!_Changes.shapesBends) return false;
  const size_t before = _Bent.size();
  for (size_t i = 0; i < rows.size(); i++)
    for (const auto& [face, slope] : rows[i].slopes)
      if (std::abs(rest[i]) > least && _Changes.OldSheetOf(face).Type() == GeomAbs_Torus && !_Leads.contains(face))
        _Bent.insert(face);
  for (int face : _Bent)
    if (_Drifts.erase(face)) _Changes.Drop(face);
  return _Bent.size() > before;
}

// A free-form face that runs on smoothly into several others. A wall that stands along a move stays as it is.
bool Followers::IsPatch(int face) {
  if (!_WithPatches || face < 0 || _Changes.Of(face)) return false;
  if (_Changes.shapesBends && (_Bent.contains(face) || IsBend(face))) return true;
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (sheet.Type() < GeomAbs_BezierSurface) return false;
  const auto isPushed = [&](int link) {
    const int other = _Changes.graph.Across(link, face);
    const FaceChange* beside = _Changes.Of(other);
    if (!beside || !_Changes.IsSmooth(link)) return false;
    const bool slides =
        _Drifts.contains(other) && (_Changes.OldSheetOf(other).Type() == GeomAbs_Sphere || IsOverLedge(other));
    return !slides && !(beside->motion && RunsAlong(sheet, *beside->motion));
  };
  if (!StraightWaysOf(sheet).empty() && std::ranges::none_of(_Changes.graph.LinksOf(face), isPushed)) return false;
  std::set<int> beside;
  for (int link : _Changes.graph.LinksOf(face))
    if (_Changes.IsSmooth(link) || _Changes.IsNearlySmooth(link)) beside.insert(_Changes.graph.Across(link, face));
  return beside.size() > 1;
}

// Those beside a changed face; where they alone can't get smooth, the next ones as well.
bool Followers::FitPatches() {
  std::set<int> patches;
  const auto addBeside = [&](int face) {
    for (int link : _Changes.graph.LinksOf(face))
      if (const int other = _Changes.graph.Across(link, face); _Changes.IsSmooth(link) && IsPatch(other))
        patches.insert(other);
  };
  for (const auto& [face, change] : _Changes.All()) addBeside(face);
  if (patches.empty()) return true;
  if (_Changes.shapesBends)
    for (int face : std::set(patches)) addBeside(face);
  constexpr int MOST_RINGS = 3;
  size_t before = 0;
  for (int ring = 0; ring < MOST_RINGS && before < patches.size() && patches.size() < MOST_PATCHES; ring++) {
    if (ShapePatches(_Changes, patches)) return true;
    before = patches.size();
    for (int face : std::set(patches)) addBeside(face);
  }
  _HasUnfitPatches = true;
  return false;
}

// A round at the foot of a step may run on into the one at its head, with nothing of the wall left between them. When
// the foot moves away from the head, the wall has to come back: the rounds alone would cut in below it.
bool Followers::PartFromRounds() {
  const auto leavesWall = [&](int round, int link, const gp_Dir& out, double way) {
    const int head = _Changes.graph.Across(link, round);
    if (head < 0 || _Changes.Of(head) || !_Changes.IsSmooth(link)) return false;
    const gp_Pnt point = _Changes.OldPoint(link, 0.5);
    const Tube below = TubeAt(_Changes.OldSheetOf(round), point), above = TubeAt(_Changes.OldSheetOf(head), point);
    const gp_Vec toBelow(point, below.centre), toAbove(point, above.centre);
    if (!below.radius || !above.radius || toBelow.Dot(toAbove) > -0.99 * below.radius * above.radius) return false;
    if (above.along.Magnitude() > 0.5 && above.along.IsParallel(out, SmoothAngle)) return false;  // the wall of a hole
    const bool isUpright = std::abs(toBelow.Dot(out)) < 1e-3 * below.radius;
    const TopoDS_Face& face = _Changes.graph.Face(round);
    return isUpright && way * gp_Vec(point, PointAt(face, InnerParameter(face))).Dot(out) > 0;
  };
  for (const auto& [round, drift] : _Drifts)
    for (int foot : _Changes.graph.LinksOf(round)) {
      const int ground = _Changes.graph.Across(foot, round);
      if (ground < 0 || _Drifts.contains(ground) || !_Changes.Of(ground) || !_Changes.IsSmooth(foot) ||
          _Changes.OldSheetOf(ground).Type() != GeomAbs_Plane)
        continue;
      const gp_Pnt point = _Changes.OldPoint(foot, 0.5);
      const gp_Dir out = OutwardNormal(_Changes.graph.Face(ground), point);
      const double way = gp_Vec(point, _Changes.Carry(ground, point)).Dot(out);
      for (int link : _Changes.graph.LinksOf(round))
        if (std::abs(way) > TOUCHES && leavesWall(round, link, out, way)) return true;
    }
  return false;
}

// Times its misfit that a follower may go by itself. A round between two sides that hardly bend slides far along them.
double Followers::FarthestOf(int face) {
  constexpr double SHALLOW = std::numbers::pi / 6;
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (sheet.Type() == GeomAbs_Cone) return FARTHEST / SlantOf(sheet);  // the flatter, the farther ramps go beside it
  if (sheet.Type() != GeomAbs_Cylinder) return FARTHEST;
  const double turn = TurnOf(face);
  return turn > SHALLOW ? FARTHEST : FARTHEST / std::max(2 * std::sin(turn), SmoothAngle);
}

// Whether something has come along that only free forms lead to, as a bore does whose mouth is rounded. It stays, where
// the mouth can be shaped anew.
bool Followers::PullThroughFreeForms() const {
  const auto isFree = [&](int face) { return _Changes.OldSheetOf(face).Type() >= GeomAbs_BezierSurface; };
  std::set<int> reached;
  std::vector<int> open;
  for (const auto& [face, change] : _Changes.All())
    if (!_Drifts.contains(face)) open.push_back(face), reached.insert(face);
  while (!open.empty()) {
    const int face = open.back();
    open.pop_back();
    for (int link : _Changes.graph.LinksOf(face)) {
      const int next = _Changes.graph.Across(link, face);
      if (_Drifts.contains(next) && !isFree(next) && reached.insert(next).second) open.push_back(next);
    }
  }
  return std::ranges::any_of(_Drifts, [&](const auto& each) {
    return _Changes.Of(each.first) && !isFree(each.first) && !reached.contains(each.first);
  });
}

bool Followers::Finish(double misfit) {
  if (PartFromRounds()) return false;
  // Both ends of a slot touch its sides, which now lean a little, where these are as far apart as before: in one place.
  const auto ranOff = [&](const auto& each) {
    const double way = each.second.shift.Magnitude() - TOUCHES;
    const std::vector<int>& borders = _Changes.graph.LinksOf(each.first);
    return way > FarthestOf(each.first) * misfit && std::ranges::none_of(borders, [&](int link) {  // nor taken along
             const int other = _Changes.graph.Across(link, each.first);
             return _Changes.IsSmooth(link) && _Drifts.contains(other) && way < FarthestOf(other) * misfit;
           });
  };
  if (std::any_of(_Drifts.begin(), _Drifts.end(), ranOff)) return false;
  for (const auto& [face, drift] : _Drifts)
    if (drift.shift.Magnitude() + std::abs(drift.widening) + std::abs(drift.thickening) < TOUCHES) _Changes.Drop(face);
  if (!_WithPatches && !_MayPull && PullThroughFreeForms()) return !(_HavePulled = true);
  KeepHalvesAlike();
  TakePiecesAlong();
  return _Done = !_WithPatches || FitPatches();
}

// The halves of a round around a rim have found the same place, up to the last digits: they are one surface still.
void Followers::KeepHalvesAlike() {
  const auto positionOf = [&](int face) { return _Changes.OldSheetOf(face).Adaptor().Torus().Position(); };
  for (const auto& [face, drift] : _Drifts)
    for (int link : _Changes.graph.LinksOf(face)) {
      const int other = _Changes.graph.Across(link, face);
      const auto half = _Drifts.find(other);
      if (other <= face || half == _Drifts.end() || !_Changes.Of(face) || !_Changes.Of(other) ||
          _Changes.OldSheetOf(face).Type() != GeomAbs_Torus || _Changes.OldSheetOf(other).Type() != GeomAbs_Torus)
        continue;
      const gp_Ax3 one = positionOf(face), two = positionOf(other);
      const bool isHalf =
          one.Location().Distance(two.Location()) < TOUCHES && one.Direction().IsEqual(two.Direction(), TOUCHES) &&
          one.XDirection().IsEqual(two.XDirection(), TOUCHES) && one.Direct() == two.Direct() &&
          (drift.shift - half->second.shift).Magnitude() + std::abs(drift.widening - half->second.widening) +
                  std::abs(drift.thickening - half->second.thickening) <
              TOUCHES;
      if (!isHalf) continue;
      half->second = drift;
      FaceChange change = Drifted(_Changes.OldSheetOf(other), drift);
      const Support& support = _Changes.SupportOf(face);  // a copy of its own: one shared by both would have a seam
      change.support = {Handle(Geom_Surface)::DownCast(support.surface->Copy()), support.location};
      _Changes.Set(other, change);
    }
}

// What stands on a round may cut a piece off it that touches only one of the walls which they run along: it is still
// one round, also where that wall moves.
void Followers::TakePiecesAlong() {
  std::map<int, Drift> pieces;
  const auto smoothNeighbours = [&](int face) {
    std::set<int> neighbours;
    for (int link : _Changes.graph.LinksOf(face))
      if (_Changes.IsSmooth(link)) neighbours.insert(_Changes.graph.Across(link, face));
    return neighbours;
  };
  for (const auto& [face, drift] : _Drifts) {
    if (!_Changes.Of(face) || _Changes.OldSheetOf(face).Type() != GeomAbs_Cylinder) continue;
    const std::set<int> beside = smoothNeighbours(face);
    // A slot may cut the wall, too.
    const auto isOnWall = [&](int other) {
      return !_Changes.Of(other) && std::ranges::any_of(beside, [&](int wall) {
        return !_Changes.Of(wall) && OnSameSurface(_Changes.graph.Face(wall), _Changes.graph.Face(other));
      });
    };
    for (int piece = 0; piece < _Changes.graph.NbFaces(); piece++)
      if (!_Drifts.contains(piece) && (!_Changes.Of(piece) || _Grown.contains(piece)) &&
          OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)))
        if (const std::set<int> walls = smoothNeighbours(piece);
            walls.size() == 1 && std::ranges::all_of(walls, isOnWall))
          pieces[piece] = drift;
    for (int wall : beside)
      if (!_Drifts.contains(wall))
        for (int piece : smoothNeighbours(wall))
          if ((_Changes.Of(wall) ? _Grown.contains(piece) : !_Changes.Of(piece)) &&
              OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)) &&
              std::ranges::includes(beside, smoothNeighbours(piece)))
            pieces[piece] = drift;
  }
  for (const auto& [piece, drift] : pieces) _Changes.Set(piece, Drifted(_Changes.OldSheetOf(piece), drift));
  _Drifts.merge(pieces);
}

// What cannot be satisfied needs another face to move: first those that continue a follower.
bool Followers::AddFor(const std::vector<Row>& rows, const std::vector<double>& rest, double least) {
  bool added = false;
  for (bool continues : {true, false}) {
    for (size_t i = 0; i < rows.size(); i++) {
      if (rows[i].continues != continues || std::abs(rest[i]) < least) continue;
      const FaceGraph::Link& edge = _Changes.graph.Links()[rows[i].link];
      const bool first = MayFollow(edge.first, edge.second, continues),
                 second = MayFollow(edge.second, edge.first, continues);
      if (first) Add(edge.first, rows[i].link);
      if (second) Add(edge.second, rows[i].link);
      added = added || first || second;
    }
    if (added) break;
  }
  return added;
}

// As far as the equations tell each of them.
void Followers::GoOn(std::map<int, Unknowns>& moves) {
  for (auto& [face, drift] : _Drifts) {
    const Unknowns& move = moves[LeadOf(face)];
    drift.shift += gp_Vec(move(0), move(1), move(2));
    const bool isTurned = _Leads.contains(face) && _Changes.OldSheetOf(face).Type() != GeomAbs_Torus;
    (isTurned ? drift.thickening : drift.widening) +=
        Clean(move(3)) * (isTurned ? SlantOf(_Changes.OldSheetOf(face)) : 1);
    drift.thickening += Clean(move(4));
    _Changes.Set(face, Drifted(_Changes.OldSheetOf(face), drift));
  }
}

bool Followers::Find() {
  const double rough = _WithPatches ? LengthTolerance / 10 : 0;  // long chains of fillets do not close any better
  const double hopeless = _WithPatches ? 0.5 : 0.02;             // the share of misfits that a step leaves
  double first = 0;                                              // what the followers have to make good
  AddRoundsOverLedges();
  if (_WithPatches) AddBallsInCorners();
  for (int step = 0; step < 60; step++) {
    const std::vector<Row> rows = Rows();
    double worst = 0;
    for (const Row& row : rows) worst = std::max(worst, std::abs(row.misfit));
    if (step == 0) first = worst;
    if (worst < TOUCHES * 1e-2) return Finish(first);  // also without any smooth edge
    if (worst > ASTRAY * first) return false;          // ever more faces would go ever farther
    // Sides that nobody touched don't go along for what their rounds lack beside free forms.
    const double least = _Freedom >= Freedom::Supports ? std::min(1e-3 * first, LengthTolerance / 10)
                                                       : std::min(1e-4 * first, LengthTolerance / 20);
    // Wider tori may close what shifts alone leave open.
    const bool mayFitBetter = _Freedom < Freedom::Widening && std::ranges::any_of(_Drifts, [&](const auto& each) {
                                return _Changes.OldSheetOf(each.first).Type() == GeomAbs_Torus;
                              });
    const auto isSmall = [&](const Row& row) {
      return std::abs(row.misfit) < least + ToleranceAt(_Changes, row.link) + (mayFitBetter ? 0 : rough);
    };
    const auto isGiven = [&](const Row& row) {  // both faces are where they shall be
      const auto isPlaced = [&](int face) { return _Changes.Of(face) && !_Drifts.contains(face); };
      return isPlaced(_Changes.Link(row.link).first) && isPlaced(_Changes.Link(row.link).second);
    };
    if (step == 0)
      _AreHopeless = std::ranges::any_of(rows, [&](const Row& row) { return isGiven(row) && !isSmall(row); });
    if (_AreHopeless) return false;

    std::vector<double> rest;
    std::map<int, Unknowns> moves;
    Solve(rows, moves, rest);
    const double worstRest = std::abs(
        *std::max_element(rest.begin(), rest.end(), [](double a, double b) { return std::abs(a) < std::abs(b); }));

    if (worstRest > hopeless * worst && std::ranges::all_of(rows, isSmall)) return Finish(first);
    if (worstRest > std::max(hopeless * worst, rough)) {
      if (!AddFor(rows, rest, 1e-3 * worst) && !Bend(rows, rest, 0.5 * worstRest)) return false;
      continue;
    }
    GoOn(moves);
  }
  return false;
}

}  // namespace

void LetSmoothNeighboursFollow(FaceChanges& changes) {
  OldContacts contacts(changes);
  bool areHopeless = false, havePulled = false;
  const auto succeeds = [&](Freedom freedom, bool withPatches, bool mayPull) {
    try {
      Followers followers(changes, contacts, freedom, withPatches, mayPull);
      const bool found = followers.Find();
      areHopeless = followers.AreHopeless();
      havePulled = havePulled || followers.HavePulled();
      return found || (followers.HaveUnfitPatches() && !changes.shapesBends && !havePulled);
    } catch (const KernelFailure&) {  // a radius ran out: the next try may leave it alone
    } catch (const Standard_Failure& failure) {
      Heed(failure);
    }
    return false;
  };
  using enum Freedom;
  const std::vector<Freedom> few = {Fillets, Ends}, all = {Fillets, Widening, Supports, Ends, Radii};
  const int skipped = std::exchange(changes.triesToSkip, 0);
  int tries = 0;
  for (const auto& [withPatches, mayPull] : {std::pair{false, false}, {true, false}, {false, true}}) {
    if (mayPull && !havePulled) break;
    areHopeless = false;
    for (const Freedom freedom : changes.shapesBends ? few : all) {
      if (tries++ < skipped || areHopeless || (!withPatches && changes.shapesBends) ||
          !succeeds(freedom, withPatches, mayPull))
        continue;
      if (!changes.foundIn) changes.foundIn = tries - 1;
      return;
    }
  }
  if (!TurnFillets(changes)) TaperRoundEnds(changes);
}

}  // namespace kernel
