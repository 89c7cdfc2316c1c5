/*
 * Gathers the pieces of cell faces where the cells of one owner meet something else, and orders
 * them into an outline. Pieces are joined into faces, the edges between different faces become
 * links, the links around a face are walked into its border, and faces that run smoothly into each
 * other get the same patch number. The order counts: links need the faces, and borders and patches
 * need the links. When an edge does not have exactly two pieces, isSound is false and none of
 * these steps is run.
 */
#include "VolumeOutline.h"

#include <algorithm>
#include <numbers>
#include <numeric>

inline namespace kernel {

using std::numbers::pi;

// --- Clusters ---------------------------------------------------------------------------------------------------

Clusters::Clusters(size_t count) : _Next(count) {
  std::iota(_Next.begin(), _Next.end(), 0);
}
// The smaller root stays root, which Number relies on. Joining two of the same cluster changes
// nothing.
void Clusters::Join(int one, int other) {
  _Next[std::max(Of(one), Of(other))] = std::min(Of(one), Of(other));
}
// Shortens the chain while it climbs: what it passes is pointed two steps on, so later calls have
// less to walk. It writes to _Next although it only answers a question.
int Clusters::Of(int one) {
  while (_Next[one] != one) one = _Next[one] = _Next[_Next[one]];
  return one;
}
// A root is the smallest of its cluster, so it has its number before the others look it up. With
// four items of which 1 and 3 are joined, the numbers are 0, 1, 2, 1 and the count is 3.
int Clusters::Number(std::vector<int>& numbers) {
  int count = 0;
  numbers.resize(_Next.size());
  for (int i = 0; i < static_cast<int>(_Next.size()); ++i) numbers[i] = Of(i) == i ? count++ : numbers[Of(i)];
  return count;
}

// --- Borders of a face ------------------------------------------------------------------------------------------

namespace {

class BorderWalk {
 public:
  BorderWalk(const VolumeNet& net, const VolumeOutline& outline, const VolumeOutline::Face& face,
             const std::vector<int>& around)
      : _Net(net), _Outline(outline), _Around(around) {
    // A closed edge is entered twice at its one vertex, so it can form a border by itself.
    for (const int link : around)
      for (const int vertex : {EdgeOf(link).start, EdgeOf(link).end}) _At[vertex].push_back(link);
    // Several pieces of the face can have a corner at the same vertex; their angles add up to the
    // angle of the face there.
    for (const int piece : face.pieces)
      for (const auto& [vertex, angle] : net.faces[piece].corners) _Angles[vertex] += angle;
  }

  // Nothing when there are several borders, or one that touches itself.
  std::vector<VolumeOutline::Step> Walk() const {
    std::vector<VolumeOutline::Step> border;
    int link = _Around[0], vertex = EdgeOf(link).end;
    do {
      const std::vector<int>& meeting = _At.at(vertex);
      const auto angle = _Angles.find(vertex);
      if (meeting.size() != 2 || angle == _Angles.end()) return {};
      // The angle belongs to the vertex where the walk leaves this link, not to the one where it
      // came in.
      border.push_back({link, angle->second});
      link = meeting[meeting[0] == link ? 1 : 0];
      vertex = EdgeOf(link).start == vertex ? EdgeOf(link).end : EdgeOf(link).start;
    } while (link != _Around[0] && border.size() < _Around.size());
    // Back at the first link with some left over means that those lie on another border.
    return link == _Around[0] && border.size() == _Around.size() ? border : std::vector<VolumeOutline::Step>();
  }

 private:
  const VolumeNet::Edge& EdgeOf(int link) const { return _Net.edges[_Outline.links[link].edge]; }

  const VolumeNet& _Net;
  const VolumeOutline& _Outline;
  const std::vector<int>& _Around;
  std::map<int, std::vector<int>> _At;  // links by vertex
  std::map<int, double> _Angles;        // by vertex
};

// Exactly four corners, and none that goes inwards.
bool IsFourSided(const std::vector<VolumeOutline::Step>& border) {
  // Vertices within Corner of a straight angle count as neither, so a side may have several links:
  // a rectangle with one side split in two has five steps and still four corners.
  const auto isCorner = [](const auto& step) { return step.angle < pi - VolumeOutline::Corner; };
  const auto goesInwards = [](const auto& step) { return step.angle > pi + VolumeOutline::Corner; };
  return std::count_if(border.begin(), border.end(), isCorner) == 4 &&
         std::none_of(border.begin(), border.end(), goesInwards);
}

}  // namespace

// --- The outline ------------------------------------------------------------------------------------------------

VolumeOutline::VolumeOutline(const VolumeNet& net, const std::vector<int>& cells, const std::vector<int>& ownerOf) {
  // Needs at least one cell; the first one's owner stands for them all.
  const int own = ownerOf[cells[0]];
  Pieces pieces;
  PiecesAt piecesAt;
  for (const int cell : cells)
    for (const int face : net.facesOf[cell]) {
      const int other = net.Across(face, cell), behind = other < 0 ? net.faces[face].origin.beyond : ownerOf[other];
      // Faces between two cells of the same owner lie inside. Without a cell across, the face is
      // kept even if what lies beyond has the owner's number.
      if (other >= 0 && behind == own) continue;
      for (const int edge : net.faces[face].edges) piecesAt[edge].push_back(static_cast<int>(pieces.size()));
      pieces.emplace_back(face, behind);
    }
  // The steps below read sides[0] and sides[1] unchecked, so they may run only after this.
  isSound = std::all_of(piecesAt.begin(), piecesAt.end(), [](const auto& each) { return each.second.size() == 2; });
  if (!isSound) return;
  std::vector<int> faceOf;
  JoinPieces(net, pieces, piecesAt, faceOf);
  FindLinks(net, piecesAt, faceOf, ownerOf, own);
  FindBorders(net);
  FindPatches();
}

void VolumeOutline::JoinPieces(const VolumeNet& net, const Pieces& pieces, const PiecesAt& piecesAt,
                               std::vector<int>& faceOf) {
  Clusters joined(pieces.size());
  const auto wholeOf = [&](int piece) { return net.faces[pieces[piece].first].origin.whole; };
  for (const auto& [edge, sides] : piecesAt)
    if (wholeOf(sides[0]) == wholeOf(sides[1]) && pieces[sides[0]].second == pieces[sides[1]].second)
      joined.Join(sides[0], sides[1]);
  faces.resize(joined.Number(faceOf));
  for (size_t i = 0; i < pieces.size(); ++i) {
    faces[faceOf[i]].behind = pieces[i].second;
    faces[faceOf[i]].pieces.push_back(pieces[i].first);
  }
}

void VolumeOutline::FindLinks(const VolumeNet& net, const PiecesAt& piecesAt, const std::vector<int>& faceOf,
                              const std::vector<int>& ownerOf, int own) {
  for (const auto& [edge, sides] : piecesAt) {
    const int first = faceOf[sides[0]], second = faceOf[sides[1]];
    if (first == second) continue;
    VolumeNet::Angles sum{};
    // Only the owner's cells count: two of them with a right angle each make a flat edge of pi.
    for (const auto& [cell, angles] : net.edges[edge].around)
      if (ownerOf[cell] == own)
        for (size_t i = 0; i < sum.size(); ++i) sum[i] += angles[i];
    const auto [least, most] = std::minmax_element(sum.begin(), sum.end());
    links.push_back({edge, {first, second}, *least, *most});
  }
}

void VolumeOutline::FindBorders(const VolumeNet& net) {
  std::vector<std::vector<int>> around(faces.size());
  for (size_t i = 0; i < links.size(); ++i)
    for (const int face : links[i].faces) around[face].push_back(static_cast<int>(i));
  for (size_t i = 0; i < faces.size(); ++i) {
    const auto hasPole = [&](int piece) { return net.faces[piece].hasPole; };
    // Walk starts from the first link, so a face without links must not get there.
    if (around[i].empty() || std::any_of(faces[i].pieces.begin(), faces[i].pieces.end(), hasPole)) continue;
    faces[i].border = BorderWalk(net, *this, faces[i], around[i]).Walk();
    faces[i].isFourSided = IsFourSided(faces[i].border);
  }
}

void VolumeOutline::FindPatches() {
  constexpr double Smooth = 1 * ZavDegreeToRadian;
  Clusters smooth(faces.size());
  // Both ends of the range must be within a degree: 179.5 to 180.5 degrees joins the faces, 178 to
  // 180 does not.
  for (const Link& link : links)
    if (link.least > pi - Smooth && link.most < pi + Smooth) smooth.Join(link.faces[0], link.faces[1]);
  std::vector<int> numbers;
  nbPatches = smooth.Number(numbers);
  for (size_t i = 0; i < faces.size(); ++i) faces[i].patch = numbers[i];
}

}  // namespace kernel
