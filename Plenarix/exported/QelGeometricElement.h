#pragma once
#include <memory>
#include <utility>
#include <vector>

// What nodes and edges of a clustering graph have in common: each stands for a group of elementary items, by their
// numbers, and several of them can be merged into one. A locked one shall stay as it is.
template <class Element>
class QelGeometricElement {
 public:
  using ElementList = std::vector<std::shared_ptr<const Element>>;

  explicit QelGeometricElement(std::vector<unsigned> indices = {}) : _Indices(std::move(indices)) {}
  virtual ~QelGeometricElement() = default;

  const std::vector<unsigned>& getIndices() const { return _Indices; }
  bool isLocked() const { return _Locked; }
  void setLocked(bool locked) { _Locked = locked; }

  // One new element for all in the list, of which this is the first.
  virtual std::shared_ptr<Element> merge(const ElementList& elements) const = 0;

 private:
  std::vector<unsigned> _Indices;
  bool _Locked = false;
};
