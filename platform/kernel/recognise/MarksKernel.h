#pragma once
// What shapes look like from outside, to see whether one lies on another.

#include "KernelBasics.h"
#include "TolerancesKernel.h"

inline namespace kernel {

constexpr double NearMark = 10 * LengthTolerance;  // marks no farther apart are one

// What an edge looks like from outside, whatever its split points: arcs of one circle count together, and so do pieces
// of one curve.
struct Mark {
  gp_Pnt point;    // centre of mass of a line or free curve, centre of a circle
  gp_Vec towards;  // from there to the middle of what exists of the circle, times its length; null when it is closed
  double length = 0, radius = 0;
};

using Marks = std::vector<Mark>;

bool Fits(const Mark& a, const Mark& b);

// A place to look marks up by their point.
class MarkMap {
 public:
  explicit MarkMap(const Marks& marks) : _Marks(marks) {
    for (int i = 0; i < static_cast<int>(marks.size()); ++i) _Cells[CellOf(marks[i].point.XYZ())].push_back(i);
  }
  bool Has(const Mark& mark) const {
    for (double x : {-NearMark, NearMark})
      for (double y : {-NearMark, NearMark})
        for (double z : {-NearMark, NearMark}) {
          const auto cell = _Cells.find(CellOf(mark.point.XYZ() + gp_XYZ(x, y, z)));
          if (cell != _Cells.end() &&
              std::any_of(cell->second.begin(), cell->second.end(), [&](int i) { return Fits(mark, _Marks[i]); }))
            return true;
        }
    return false;
  }

 private:
  static size_t CellOf(const gp_XYZ& at) {
    constexpr double Size = 16 * NearMark;
    size_t hash = 0;
    for (double value : {at.X(), at.Y(), at.Z()})
      hash = hash * 0x9E3779B97F4A7C15u + static_cast<size_t>(static_cast<long long>(std::floor(value / Size)));
    return hash;
  }
  const Marks& _Marks;
  std::unordered_map<size_t, std::vector<int>> _Cells;
};

// What an edge adds to the marks of all lists that it is in.
struct MarkedEdge {
  explicit MarkedEdge(const TopoDS_Edge& edge);
  TopoDS_Edge edge;
  std::optional<Mark> arc;  // nothing when it is no arc
  gp_Dir axis;              // of the arc
};
Marks MarksOf(const std::vector<const MarkedEdge*>& edges);

// Whether all marks lie on others after a motion.
bool Covers(const Marks& marks, const gp_Trsf& motion, const MarkMap& onto);

}  // namespace kernel
