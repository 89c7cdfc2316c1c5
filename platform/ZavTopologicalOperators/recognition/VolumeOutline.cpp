/*
 * Finds the skin around solids of a net that belong to one owner, and describes it without the
 * walls inside. The constructor takes the faces towards other owners or the outside as pieces,
 * pairs these at their edges and joins them into faces. Edges between two different faces become
 * links, which are then put in order as borders and tell which faces go on smoothly. Each step
 * reads what the ones before it stored, so their order is fixed. If the pieces do not pair up, it
 * stops with `isSound` false and without faces or links.
 */
#include "VolumeOutline.h"

#include <algorithm>
#include <numbers>
#include <numeric>

inline namespace kernel {

using std::numbers::pi;

// --- Clusters ---------------------------------------------------------------------------------------------------

Clusters::Clusters(size_t count) : _Next(count) {
  // Everything starts alone, as the root of itself.
  std::iota(_Next.begin(), _Next.end(), 0);
}
void Clusters::Join(int one, int other) {
  // The greater root is hung below the lesser one, so that a root is the least number of its
  // cluster; `Number` relies on that.
  _Next[std::max(Of(one), Of(other))] = std::min(Of(one), Of(other));
}
// While it climbs, each visited entry is hung below the one after its next, which shortens later
// searches and leaves the roots as they are.
int Clusters::Of(int one) {
  while (_Next[one] != one) one = _Next[one] = _Next[_Next[one]];
  return one;
}
int Clusters::Number(std::vector<int>& numbers) {
  int count = 0;
  numbers.resize(_Next.size());
  // A root comes before its members and has its number by the time they copy it: with 0-2 and 1-3
  // joined, the numbers are 0, 1, 0, 1 and the count is 2.
  for (int i = 0; i < static_cast<int>(_Next.size()); ++i) numbers[i] = Of(i) == i ? count++ : numbers[Of(i)];
  return count;
}

// --- Borders of a face ------------------------------------------------------------------------------------------

namespace {

// Around a face along its links. Faces have few, so that plain lists are searched.
class BorderWalk {
 public:
  BorderWalk(const VolumeNet& net, const VolumeOutline& outline, const VolumeOutline::Face& face,
             const std::vector<int>& around)
      : _Net(net), _Outline(outline), _Face(face), _Around(around) {}

  // Nothing when there are several borders, or one that touches itself.
  std::vector<VolumeOutline::Step> Walk() const {
    std::vector<VolumeOutline::Step> border;
    // The walk leaves the first link at its end vertex; which way round that goes depends on how
    // the edge runs.
    int link = _Around[0], vertex = EdgeOf(link).end;
    do {
      border.push_back({link, AngleAt(vertex)});
      link = FindNext(link, vertex);
      if (link < 0) return {};
      vertex = EdgeOf(link).start == vertex ? EdgeOf(link).end : EdgeOf(link).start;
    } while (link != _Around[0] && border.size() < _Around.size());
    // Back at the start with links left over means that there are more borders. A single closed
    // link gives nothing either, as `FindNext` does not let a link follow itself.
    return link == _Around[0] && border.size() == _Around.size() ? border : std::vector<VolumeOutline::Step>();
  }

 private:
  const VolumeNet::Edge& EdgeOf(int link) const { return _Net.edges[_Outline.links[link].edge]; }

  // A second candidate at the vertex means that the border touches itself there, so the walk has
  // no clear way on.
  int FindNext(int link, int vertex) const {  // -1 unless there is exactly one
    int next = -1;
    for (const int other : _Around) {
      if (other == link || (EdgeOf(other).start != vertex && EdgeOf(other).end != vertex)) continue;
      if (next >= 0) return -1;
      next = other;
    }
    return next;
  }

  // Several pieces of one face can meet at a vertex: two with 90 degrees each make 180, which is
  // no corner of the face.
  double AngleAt(int vertex) const {
    double sum = 0;
    for (const int piece : _Face.pieces)
      for (const VolumeNet::Corner& corner : _Net.faces[piece].corners)
        if (corner.vertex == vertex) sum += corner.angle;
    return sum;
  }

  const VolumeNet& _Net;
  const VolumeOutline& _Outline;
  const VolumeOutline::Face& _Face;
  const std::vector<int>& _Around;
};

// Exactly four corners, and sides that bend no more than that.
bool IsFourSided(const std::vector<VolumeOutline::Step>& border, double mostBend) {
  // With a bend of 15 degrees, a corner has less than 165 and an inward turn more than 195. An
  // empty border has no corners and so fails.
  const auto isCorner = [&](const auto& step) { return step.angle < pi - mostBend; };
  const auto goesInwards = [&](const auto& step) { return step.angle > pi + mostBend; };
  return std::count_if(border.begin(), border.end(), isCorner) == 4 &&
         std::none_of(border.begin(), border.end(), goesInwards);
}

}  // namespace

// --- The outline ------------------------------------------------------------------------------------------------

VolumeOutline::VolumeOutline(const VolumeNet& net, const std::vector<int>& cells, const std::vector<int>& ownerOf) {
  // The first cell speaks for all, so `cells` must not be empty and should have one owner.
  const int own = ownerOf[cells[0]];
  std::vector<Piece> pieces;
  for (const int cell : cells)
    for (const int face : net.facesOf[cell]) {
      const int other = net.Across(face, cell);
      // Walls between two cells of this owner are left out. Normals point out of the first cell of
      // a face, so they point inwards here if ours is the second.
      if (other < 0 || ownerOf[other] != own)
        pieces.push_back(
            {face, other < 0 ? net.faces[face].origin.beyond : ownerOf[other], net.faces[face].cells[0] != cell});
    }
  const std::vector<Meeting> meetings = FindMeetings(net, pieces);
  if (!isSound) return;
  std::vector<int> faceOf;
  JoinPieces(net, pieces, meetings, faceOf);
  FindLinks(net, meetings, faceOf, ownerOf, own);
  FindBorders(net);
  FindPatches();
}

// Sorting brings equal edges side by side, so that they can be read in pairs. An edge with one
// piece, or with three or more, makes the outline unsound.
std::vector<VolumeOutline::Meeting> VolumeOutline::FindMeetings(const VolumeNet& net,
                                                                const std::vector<Piece>& pieces) {
  std::vector<std::pair<int, int>> sides;  // edges with their pieces
  for (int piece = 0; piece < static_cast<int>(pieces.size()); ++piece)
    for (const int edge : net.faces[pieces[piece].face].edges) sides.emplace_back(edge, piece);
  std::sort(sides.begin(), sides.end());
  std::vector<Meeting> meetings;
  for (size_t i = 0; i < sides.size() && isSound; i += 2) {
    const bool isPair = i + 1 < sides.size() && sides[i].first == sides[i + 1].first;
    isSound = isPair && (i + 2 == sides.size() || sides[i].first != sides[i + 2].first);
    if (isSound) meetings.push_back({sides[i].first, sides[i].second, sides[i + 1].second});
  }
  return meetings;
}

void VolumeOutline::JoinPieces(const VolumeNet& net, const std::vector<Piece>& pieces,
                               const std::vector<Meeting>& meetings, std::vector<int>& faceOf) {
  Clusters joined(pieces.size());
  for (const auto& [edge, first, second] : meetings) {
    const Piece &a = pieces[first], &b = pieces[second];
    // Pieces of one original face stay apart where different neighbours lie behind them.
    if (a.behind == b.behind && net.faces[a.face].origin.whole == net.faces[b.face].origin.whole)
      joined.Join(first, second);
  }
  faces.resize(joined.Number(faceOf));
  for (size_t i = 0; i < pieces.size(); ++i) {
    faces[faceOf[i]].behind = pieces[i].behind;
    faces[faceOf[i]].pieces.push_back(pieces[i].face);
    faces[faceOf[i]].isTurned.push_back(pieces[i].isTurned);
    // Turned areas change sign, so that all parts of the sum point outwards.
    faces[faceOf[i]].area += net.faces[pieces[i].face].area * (pieces[i].isTurned ? -1 : 1);
  }
}

void VolumeOutline::FindLinks(const VolumeNet& net, const std::vector<Meeting>& meetings,
                              const std::vector<int>& faceOf, const std::vector<int>& ownerOf, int own) {
  for (const auto& [edge, first, second] : meetings) {
    // An edge inside a joined face is no link.
    if (faceOf[first] == faceOf[second]) continue;
    VolumeNet::Angles sum{};
    // Angles of the own cells are added place by place along the edge: two of 45 degrees give 90.
    // The extremes are taken from the sums, not from single cells.
    for (const auto& [cell, angles] : net.edges[edge].around)
      if (ownerOf[cell] == own)
        for (size_t i = 0; i < sum.size(); ++i) sum[i] += angles[i];
    const auto [least, most] = std::minmax_element(sum.begin(), sum.end());
    links.push_back({edge, {faceOf[first], faceOf[second]}, *least, *most});
  }
}

void VolumeOutline::FindBorders(const VolumeNet& net) {
  std::vector<std::vector<int>> around(faces.size());
  for (size_t i = 0; i < links.size(); ++i)
    for (const int face : links[i].faces) around[face].push_back(static_cast<int>(i));
  for (size_t i = 0; i < faces.size(); ++i) {
    const auto hasPole = [&](int piece) { return net.faces[piece].hasPole; };
    // Such faces keep an empty border and do not count as four-sided.
    if (around[i].empty() || std::any_of(faces[i].pieces.begin(), faces[i].pieces.end(), hasPole)) continue;
    faces[i].border = BorderWalk(net, *this, faces[i], around[i]).Walk();
    // The second, laxer bound saves sides with a slight bend: angles of 90, 90, 90, 90 and 150
    // degrees have five corners below 165, but four below 100.
    faces[i].isFourSided = IsFourSided(faces[i].border, Corner) || IsFourSided(faces[i].border, MostBend);
  }
}

void VolumeOutline::FindPatches() {
  constexpr double Smooth = 1 * ZavDegreeToRadian;
  Clusters smooth(faces.size());
  // The angle must stay within one degree of flat at every measured place. Smoothness is passed
  // on, so faces of one patch need not touch each other.
  for (const Link& link : links)
    if (link.least > pi - Smooth && link.most < pi + Smooth) smooth.Join(link.faces[0], link.faces[1]);
  std::vector<int> numbers;
  nbPatches = smooth.Number(numbers);
  for (size_t i = 0; i < faces.size(); ++i) faces[i].patch = numbers[i];
}

}  // namespace kernel
