/*
 * Stores points in a tree of boxes, each split into up to eight, and finds those inside an
 * oriented box. Adding a point goes down from the root and divides a leaf that is already taken,
 * until the points are apart or the cells reach the smallest size. On the way the cells widen the
 * bounds of their content, and the search skips branches by these bounds, not by the cell's own
 * box.
 */
#include "QelOctree.h"

namespace {

constexpr double ShortestAxis = 0.001;  // the product of nearly parallel axes separates nothing

// The directions along which an oriented and an upright box that do not meet can be told apart.
std::vector<Eigen::Vector3d> SeparatingAxes(const QelOctree::OrientedBoundingBox& box) {
  const QelOctree::OrientedBoundingBox upright;
  std::vector<Eigen::Vector3d> axes(upright.axes.begin(), upright.axes.end());
  axes.insert(axes.end(), box.axes.begin(), box.axes.end());
  for (const Eigen::Vector3d& a : upright.axes) {
    for (const Eigen::Vector3d& b : box.axes) axes.push_back(a.cross(b));
  }
  return axes;
}

bool Separates(const Eigen::Vector3d& axis, const QelOctree::OrientedBoundingBox& box,
               const Eigen::AlignedBox3d& content) {
  if (axis.norm() < ShortestAxis) return false;
  // Half the extents of both boxes along the axis, added up. With half extents of 1 each the reach
  // is 2, so centers 3 apart are separated and centers 2 apart just touch. The axis needs no unit
  // length, as both sides scale with it.
  double reach = axis.cwiseAbs().dot(content.sizes()) / 2;
  for (int i = 0; i < 3; ++i) reach += std::abs(box.axes[i].dot(axis)) * box.halfExtents[i];
  return std::abs((box.center - content.center()).dot(axis)) > reach;
}

}  // namespace

QelOctree& QelOctree::childAt(const Eigen::Vector3d& position) {
  unsigned octant = 0;
  Eigen::Vector3d center = _Center;
  for (int i = 0; i < 3; ++i) {
    // A point on the middle plane goes to the upper half. The first axis gives the highest bit:
    // upper, lower, upper is octant 5.
    const bool upper = position[i] >= _Center[i];
    octant = 2 * octant + upper;
    center[i] += (upper ? 0.5 : -0.5) * _HalfSize[i];
  }
  auto& child = _Children[octant];
  if (!child) child = std::make_shared<QelOctree>(center, _HalfSize / 2, _SmallestHalfSize);
  return *child;
}

void QelOctree::addElement(unsigned index, const Eigen::Vector3d& position) {
  QelOctree* cell = this;
  for (;; cell = &cell->childAt(position)) {
    cell->_Content.extend(position);
    if (!cell->isLeaf()) continue;
    // One axis at the smallest size is enough to stop. This ends the division for equal points,
    // which no cut can part, so such a leaf may hold several elements.
    const bool smallest = (cell->_SmallestHalfSize.array() >= cell->_HalfSize.array()).any();
    if (smallest || cell->_Elements.empty()) break;
    cell->_Children.resize(8);
    for (const Element& element : cell->_Elements)
      cell->childAt(element.position).addElement(element.index, element.position);
    cell->_Elements.clear();
  }
  cell->_Elements.push_back({index, position});
}

// From the last child to the first; the visitor tells for every cell whether to go on into it.
template <class Visitor>
void QelOctree::visitLeaves(const Visitor& visitor) const {
  if (!visitor(*this)) return;
  for (auto child = _Children.rbegin(); child != _Children.rend(); ++child) {
    if (*child) (*child)->visitLeaves(visitor);
  }
}

std::vector<unsigned> QelOctree::getElementsInsideBox(const OrientedBoundingBox& box,
                                                      const AxisAlignedBoundingBox& bounds) const {
  const std::vector<Eigen::Vector3d> axes = SeparatingAxes(box);
  // Wider by what rounding may lose: points on the surface of the box count as inside.
  const double slack = 1e-9 * (box.center.norm() + box.halfExtents.norm());
  OrientedBoundingBox wide = box;
  wide.halfExtents.array() += slack;
  const Eigen::AlignedBox3d upright(bounds.minimum.array() - slack, bounds.maximum.array() + slack);
  std::vector<unsigned> inside;
  visitLeaves([&](const QelOctree& cell) {
    // The cheap test comes first. A cell without content has an empty box and meets nothing. The
    // bounds must enclose the whole oriented box, or points would be lost here.
    if (!cell._Content.intersects(upright)) return false;
    if (!cell.isLeaf()) return true;
    for (const Eigen::Vector3d& axis : axes) {
      if (Separates(axis, wide, cell._Content)) return false;
    }
    for (const Element& element : cell._Elements) {
      // Tests against the box itself; the widened one just decides which cells are looked at.
      if (isPointInsideBox(element.position, box)) inside.push_back(element.index);
    }
    return false;
  });
  return inside;
}

std::vector<std::set<unsigned>> QelOctree::getCommonCellElements() const {
  std::vector<std::set<unsigned>> cells;
  visitLeaves([&](const QelOctree& cell) {
    if (!cell._Elements.empty()) {
      auto& indices = cells.emplace_back();
      for (const Element& element : cell._Elements) indices.insert(element.index);
    }
    return true;
  });
  // Turns the order round, as the visit runs from the last child to the first.
  return {cells.rbegin(), cells.rend()};
}

QelOctree::AxisAlignedBoundingBox QelOctree::getAxisAlignedBoundingBox(const OrientedBoundingBox& box) {
  Eigen::Vector3d reach(0, 0, 0);
  for (int i = 0; i < 3; ++i) reach += box.axes[i].cwiseAbs() * box.halfExtents[i];
  return {box.center - reach, box.center + reach};
}

bool QelOctree::isPointInsideBox(const Eigen::Vector3d& point, const OrientedBoundingBox& box) {
  for (int i = 0; i < 3; ++i) {
    // Written as a negated comparison so that NaN counts as outside.
    if (!(std::abs((point - box.center).dot(box.axes[i])) <= box.halfExtents[i])) return false;
  }
  return true;
}
