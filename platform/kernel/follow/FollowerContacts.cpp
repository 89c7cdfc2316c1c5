// How followers have to touch the faces around them, and the smallest moves that lead there.

#include <Eigen/Sparse>

#include "Cells.h"
#include "Followers.h"
#include "GroupsKernel.h"
#include "KernelBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr size_t Many = 30;   // connected followers, from which on their places are worked out in another way
constexpr size_t Most = 200;  // beyond it the whole solid would be on the move

}  // namespace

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
          const double fraction = _Changes.EndAt(link, corner);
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
        for (int ball : _Changes.graph.FacesAt(corner))
          if (!_Changes.Of(ball)) beside.insert(ball);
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
  const gp_Pnt onSide = _Changes.OldPoint(edge, 0.5);
  const double off = gp_Vec(tube.Location(), onSide).Dot(out);
  if (!gp_Vec(out).IsNormal(up, SmoothAngle / 100) || std::abs(std::abs(off) - tube.Radius()) >= TOUCHES) return false;
  for (const int link : {border, edge})
    if (gp_Vec(_Changes.OldPoint(link, 0), _Changes.OldPoint(link, 1)).Crossed(up).Magnitude() > LengthTolerance)
      return false;
  const gp_Pnt onRound = _Changes.OldPoint(border, 0.5);
  const gp_Dir level = OutwardNormal(_Changes.graph.Face(round), _Changes.OldParameter(border, round, 0.5));
  return level.Dot(out) > 0 && gp_Vec(tube.Location(), onRound).Dot(out) * off > 0 &&
         across(onRound, tube.Location()).Dot(across(tube.Location(), onSide)) > 0;
}

// A ledge is so low, and the round beyond it runs on nearly level with the side.
static constexpr double LOW = 10 * LengthTolerance, LEVEL = std::numbers::pi / 18;

// Soon told of the holes behind a side, which are many.
bool Followers::MayReachOverLedge(int side, int round) {
  const Sheet& sheet = _Changes.OldSheetOf(round);
  if (sheet.Type() != GeomAbs_Cylinder) return sheet.Type() != GeomAbs_Plane;
  const gp_Cylinder tube = sheet.Adaptor().Cylinder();
  const gp_Pln plane = _Changes.OldSheetOf(side).Adaptor().Plane();
  const double off = plane.Distance(tube.Location()), radius = tube.Radius();
  return !plane.Axis().Direction().IsNormal(tube.Axis().Direction(), Precision::Angular()) ||
         (off < radius + LOW && off > radius * std::cos(LEVEL) - LOW);
}

// As a boss does that just stands out of the side. A round along the edge bends across it.
bool Followers::BendsAlong(int border, double fraction, const gp_Vec& out, const gp_Vec& level) {
  constexpr double BESIDE = 0.01, SLIGHT = 1e-3;
  const gp_Vec way(_Changes.OldPoint(border, fraction - BESIDE), _Changes.OldPoint(border, fraction + BESIDE));
  const gp_Vec across = level.Crossed(way).Normalized();
  return std::abs(out.Dot(across.Crossed(level))) > std::abs(out.Dot(across)) + SLIGHT;
}

std::vector<Followers::LedgeContact> Followers::ContactsOverLedge(int side, int round, int border) {
  std::vector<LedgeContact> contacts;
  for (double fraction : {0.05, 0.5, 0.95}) {
    const Sheet::Foot foot = _Changes.OldSheetOf(side).FootNear(_Changes.OldPoint(border, fraction), {});
    if (std::abs(foot.distance) > LOW) return {};
    const gp_Dir out = OutwardNormal(_Changes.graph.Face(round), _Changes.OldParameter(border, round, fraction));
    const gp_Dir level = OutwardNormal(_Changes.graph.Face(side), foot.parameter);
    if (out.Angle(level) > LEVEL || BendsAlong(border, fraction, out, level)) return {};
    contacts.push_back({side, round, border, fraction, foot.distance});
  }
  return contacts;
}

// Of the rounds behind what may be a ledge beside a side; `edge` lies between these two.
std::vector<Followers::LedgeContact> Followers::ContactsBehind(int ledge, int edge, int side) {
  const FaceGraph& graph = _Changes.graph;
  std::vector<LedgeContact> all;
  for (const int piece : NumbersOf(graph, ContinuedFace(graph, graph.Face(ledge))))  // both halves of a bore
    for (const auto [border, round] : _Changes.Around(piece)) {
      if (round < 0 || round == side || IsCarried(round) || !MayReachOverLedge(side, round) ||
          std::ranges::count(graph.NeighboursOf(round), side))
        continue;
      std::vector<LedgeContact> contacts;
      if (piece == ledge) contacts = ContactsOverLedge(side, round, border);
      if (contacts.empty() && HasLostContact(round, border, side, edge)) {
        const Sheet::Foot foot = _Changes.OldSheetOf(side).FootNear(_Changes.OldPoint(border, 0.5), {});
        contacts.push_back({side, round, border, 0.5, foot.distance});
      }
      all.insert(all.end(), contacts.begin(), contacts.end());
    }
  return all;
}

// Some systems let a round end a hair's breadth below its side, with a ledge in between: it goes along with that all
// the same, and the ledge stays as low as it was. So does one that a bore has parted from its side.
void Followers::AddRoundsOverLedges() {
  for (const auto& [side, change] : _Changes.All()) {
    if (!_Changes.IsFlat(side)) continue;
    for (const auto [edge, ledge] : _Changes.Around(side)) {
      if (ledge < 0 || IsCarried(ledge) || _Changes.IsSmooth(edge)) continue;
      const std::vector<LedgeContact> contacts = ContactsBehind(ledge, edge, side);
      _OverLedges.insert(_OverLedges.end(), contacts.begin(), contacts.end());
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
    for (const auto [border, side] : _Changes.Around(round)) {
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
    for (const auto [link, other] : _Changes.Around(face)) {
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

static Eigen::VectorXd Smallest(const Eigen::MatrixXd& matrix, const Eigen::VectorXd& wanted) {
  Eigen::CompleteOrthogonalDecomposition<Eigen::MatrixXd> solver;
  solver.setThreshold(1e-7);
  return solver.compute(matrix).solve(wanted);
}

// Nearly the same, at a cost that only grows with the number of unknowns: each round comes closer, but for directions
// in which next to nothing holds the faces.
static Eigen::VectorXd SmallestOfMany(const Eigen::SparseMatrix<double>& matrix, const Eigen::VectorXd& wanted) {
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
  Groups touching(_Changes.graph.NbFaces());
  for (const Row& row : rows)
    if (row.slopes.size() == 2) touching.Join(LeadOf(row.slopes[0].first), LeadOf(row.slopes[1].first));
  std::map<int, std::vector<int>> groups;  // of rows
  rest.clear();
  for (size_t i = 0; i < rows.size(); i++) {
    rest.push_back(rows[i].misfit);
    if (!rows[i].slopes.empty()) groups[touching.Find(LeadOf(rows[i].slopes[0].first))].push_back(int(i));
  }

  for (const auto& [first, members] : groups) {
    std::map<int, int> column;
    for (int row : members)
      for (const auto& [face, slope] : rows[row].slopes)
        column.try_emplace(LeadOf(face), UNKNOWNS * int(column.size()));
    if (column.size() > Most) throw KernelFailure("Too many faces would have to follow.");
    const bool isLarge = column.size() > Many;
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

}  // namespace kernel
