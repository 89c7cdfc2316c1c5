/*
 * Draws the lines at which a face turns from looking along the frame's direction to looking
 * against it, laid flat into the frame's plane. A grid over the face's parameters is marked by
 * where the normal points, and sides of cells whose ends differ are linked to their neighbours.
 * These chains are then followed, each crossing is narrowed down by halving, and the parts inside
 * of the face's borders become edges. What changes twice between two neighbouring corners of the
 * grid goes unnoticed.
 */
#include "FormOutlines.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <map>

#include "FaceRange.h"
#include "OrNoneKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// Goes from cell to cell of a grid on the surface, through the sides at whose ends the face looks to different sides.
class OutlineSearch {
 public:
  OutlineSearch(const TopoDS_Face& face, const gp_Ax3& frame) : _Face(face), _Range(face), _Frame(frame) {
    // Row by row, as Join looks corners up by v * (Cells + 1) + u; all of them have to be known
    // before the first cell is joined.
    for (int v = 0; v <= Cells; ++v)
      for (int u = 0; u <= Cells; ++u) _IsAway.push_back(IsAway(Corner(u, v)));
    for (int v = 0; v < Cells; ++v)
      for (int u = 0; u < Cells; ++u) Join(u, v);
  }

  std::vector<TopoDS_Edge> Find() {
    std::vector<TopoDS_Edge> lines;
    // A side with one neighbour is the end of an open line. Started from the middle, such a line
    // would come out in two parts, so rings wait until only they are left.
    for (const size_t ends : {1, 2})  // closed ones last
      for (const auto& [side, next] : _Next)
        if (next.size() == ends && !_Done[side]) Draw(Follow(side), lines);
    return lines;
  }

 private:
  static constexpr int Cells = 48;      // each way
  static constexpr double Hair = 1e-6;  // a part of the range
  using Side = std::array<int, 4>;      // of a cell, by its corners
  using Line = std::vector<gp_Pnt2d>;

  // Just inside of a border: on one that is seen edge on, the face would look to no side.
  gp_Pnt2d Corner(int u, int v) const {
    const auto share = [](int i) { return std::clamp(double(i) / Cells, Hair, 1 - Hair); };
    return _Range.At(share(u), share(v));
  }
  // Lines that end there have to meet it.
  gp_Pnt2d OnBorder(const gp_Pnt2d& at) const {
    // Takes back the shift by Hair: in a range from 0 to 10 the first corner lies at 0.00001,
    // within the 0.00002 that snap to 0.
    const auto snap = [](double place, double low, double high) {
      const double near = 2 * Hair * (high - low);
      return place < low + near ? low : place > high - near ? high : place;
    };
    return {snap(at.X(), _Range.u1, _Range.u2), snap(at.Y(), _Range.v1, _Range.v2)};
  }
  bool IsAway(const gp_Pnt2d& at) const {
    // Where there is no normal, or it is square to the direction, the place counts as not away.
    const auto normal = OrNone([&] { return std::optional(OutwardNormal(_Face, at)); });
    return normal && normal->Dot(_Frame.Direction()) > 0;
  }

  void Join(int u, int v) {
    std::vector<Side> crossed;
    // Lower corner first, so that both cells beside a side use the same key: the right side of
    // cell 3, 5 and the left one of cell 4, 5 are both 4, 5, 4, 6.
    for (const Side& side :
         {Side{u, v, u + 1, v}, {u + 1, v, u + 1, v + 1}, {u, v + 1, u + 1, v + 1}, {u, v, u, v + 1}})
      if (_IsAway[side[1] * (Cells + 1) + side[0]] != _IsAway[side[3] * (Cells + 1) + side[2]]) crossed.push_back(side);
    // Around a cell the answer changes 0, 2 or 4 times, so crossed sides come in pairs. With 4,
    // the lower side goes with the right one and the upper with the left.
    for (size_t i = 0; i + 1 < crossed.size(); i += 2) {
      _Next[crossed[i]].push_back(crossed[i + 1]);
      _Next[crossed[i + 1]].push_back(crossed[i]);
    }
  }

  gp_Pnt2d Crossing(const Side& side) const {
    return Halve(Corner(side[0], side[1]), Corner(side[2], side[3]), [this](const gp_Pnt2d& at) { return IsAway(at); });
  }
  // The last place before which the answer is as at the start.
  template <class Ask>
  static gp_Pnt2d Halve(gp_Pnt2d from, gp_Pnt2d to, Ask ask) {
    // Brings a step of one cell down to about 2e-11 of the range.
    constexpr int Times = 30;
    const bool atStart = ask(from);
    for (int i = 0; i < Times; ++i) {
      const gp_Pnt2d middle((from.XY() + to.XY()) / 2);
      (ask(middle) == atStart ? from : to) = middle;
    }
    return from;
  }

  Line Follow(Side side) {
    Line line;
    for (bool goesOn = true; goesOn;) {
      _Done[side] = true;
      line.push_back(Crossing(side));
      goesOn = false;
      for (const Side& next : _Next[side])
        if (!_Done[next]) {
          side = next, goesOn = true;
          break;
        }
    }
    // Ending at a side with two neighbours, both done, means that the line came round to its
    // start; the first place is repeated to close it.
    if (_Next[side].size() == 2 && line.size() > 2) line.push_back(line.front());
    return line;
  }

  bool IsInside(const gp_Pnt2d& at) const { return LocateInFace(_Face, at) <= 0; }

  // Piece by piece where the face has borders across, or a line turns back as it is seen.
  void Draw(const Line& line, std::vector<TopoDS_Edge>& lines) const {
    std::vector<gp_Pnt> seen;
    const auto add = [&](const gp_Pnt2d& at) {
      const gp_Pnt place = PointAt(_Face, OnBorder(at));
      const gp_Vec up(_Frame.Direction());
      const gp_Pnt flat = place.Translated(-gp_Vec(_Frame.Location(), place).Dot(up) * up);
      // Places that coincide once flat, as where the line runs along the view, would give the
      // interpolation no direction.
      if (!seen.empty() && seen.back().Distance(flat) < LengthTolerance) return;
      // A negative product is a turn by more than a right angle, which one smooth curve would
      // overshoot. Steps of (1, 0) and (-0.5, 0.1) give -0.5, so the piece ends and the next
      // starts from the same corner.
      if (seen.size() > 1 && gp_Vec(seen[seen.size() - 2], seen.back()).Dot(gp_Vec(seen.back(), flat)) < 0) {
        const gp_Pnt corner = seen.back();
        End(seen, lines);
        seen.push_back(corner);
      }
      seen.push_back(flat);
    };
    for (size_t i = 0; i < line.size(); ++i) {
      const bool isInside = IsInside(line[i]);
      if (i > 0 && isInside != IsInside(line[i - 1])) {
        // The place on the border is added before the piece ends on the way out, and opens a new
        // one on the way in.
        add(Halve(line[i - 1], line[i], [this](const gp_Pnt2d& at) { return IsInside(at); }));
        if (!isInside) End(seen, lines);
      }
      if (isInside) add(line[i]);
    }
    End(seen, lines);
  }

  static void End(std::vector<gp_Pnt>& seen, std::vector<TopoDS_Edge>& lines) {
    // Leaves the list empty for the next piece. A single place makes no edge, two make a straight
    // one, and a curve that fails is left out.
    const std::vector<gp_Pnt> points = std::exchange(seen, {});
    if (points.size() == 2) lines.push_back(BRepBuilderAPI_MakeEdge(points[0], points[1]));
    if (points.size() < 3) return;
    const Handle(TColgp_HArray1OfPnt) places = new TColgp_HArray1OfPnt(1, static_cast<int>(points.size()));
    for (size_t i = 0; i < points.size(); ++i) places->SetValue(static_cast<int>(i) + 1, points[i]);
    GeomAPI_Interpolate curve(places, false, Precision::Confusion());
    curve.Perform();
    if (curve.IsDone()) lines.push_back(BRepBuilderAPI_MakeEdge(curve.Curve()));
  }

  const TopoDS_Face& _Face;
  const FaceRange _Range;
  const gp_Ax3& _Frame;
  std::vector<bool> _IsAway;  // by corner
  std::map<Side, std::vector<Side>> _Next;
  std::map<Side, bool> _Done;
};

}  // namespace

std::vector<TopoDS_Edge> OutlinesOnForm(const TopoDS_Face& face, const gp_Ax3& frame) {
  return OutlineSearch(face, frame).Find();
}

}  // namespace kernel
