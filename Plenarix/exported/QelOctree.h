#pragma once
#include <Eigen/Geometry>
#include <array>
#include <memory>
#include <set>
#include <vector>

// Numbered points, kept in a cell that splits itself into eight: finds the ones inside a box without looking at all.
//
//   QelOctree tree(center, halfSize, halfSize / 16);
//   for (unsigned i = 0; i < points.size(); ++i) tree.addElement(i, points[i]);
//   const QelOctree::OrientedBoundingBox box;
//   std::vector<unsigned> inside = tree.getElementsInsideBox(box, QelOctree::getAxisAlignedBoundingBox(box));
class QelOctree {
 public:
  struct OrientedBoundingBox {
    Eigen::Vector3d center{0, 0, 0};
    std::array<Eigen::Vector3d, 3> axes{Eigen::Vector3d::UnitX(), Eigen::Vector3d::UnitY(), Eigen::Vector3d::UnitZ()};
    Eigen::Vector3d halfExtents{0, 0, 0};  // along the axes
  };
  struct AxisAlignedBoundingBox {
    Eigen::Vector3d minimum{0, 0, 0}, maximum{0, 0, 0};
  };

  // Cells split until they hold one point or are as small as `smallestHalfSize` along any axis. Points may lie outside.
  QelOctree(const Eigen::Vector3d& center, const Eigen::Vector3d& halfSize, const Eigen::Vector3d& smallestHalfSize)
      : _Center(center), _HalfSize(halfSize), _SmallestHalfSize(smallestHalfSize) {}

  void addElement(unsigned index, const Eigen::Vector3d& position);
  bool isLeaf() const { return _Children.empty(); }
  bool isEmpty() const { return isLeaf() && _Elements.empty(); }

  // `bounds` is the upright box around the other one.
  std::vector<unsigned> getElementsInsideBox(const OrientedBoundingBox& box,
                                             const AxisAlignedBoundingBox& bounds) const;
  std::vector<std::set<unsigned>> getCommonCellElements() const;  // of every leaf that holds any

  static AxisAlignedBoundingBox getAxisAlignedBoundingBox(const OrientedBoundingBox& box);
  static bool isPointInsideBox(const Eigen::Vector3d& point, const OrientedBoundingBox& box);  // its surface counts

 private:
  struct Element {
    unsigned index;
    Eigen::Vector3d position;
  };
  QelOctree& childAt(const Eigen::Vector3d& position);
  template <class Visitor>
  void visitLeaves(const Visitor& visitor) const;

  Eigen::Vector3d _Center, _HalfSize, _SmallestHalfSize;
  Eigen::AlignedBox3d _Content;  // around the points, which may reach out of the cell
  std::vector<Element> _Elements;
  std::vector<std::shared_ptr<QelOctree>> _Children;  // none or eight, some of them null
};
