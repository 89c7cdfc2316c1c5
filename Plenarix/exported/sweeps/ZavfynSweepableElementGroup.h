#pragma once
#include "ZavfynSweepableElement.h"

// Elements of one body that belong together. What that means tells the type:
//     1  they share an axis and are linked by contact, by their ends or through other elements
//     2  they share an axis and touch
//     3  they run between the same ends
//     4  cylinders with parallel axes
//     5  revolutions around one axis
class ZavfynSweepableElementGroup : public ZavHoxVirtual {
 public:
  static constexpr int NbTypes = 5;

  explicit ZavfynSweepableElementGroup(int type) : _Type(type) {}

  int GetGroupType() const { return _Type; }
  // The first element always fits, later ones when they belong to one of the members.
  bool AddIfCompatible(ZavfynSweepableElement* element);
  void Merge(const ZavfynSweepableElementGroup& other);  // of the same type

  bool Contains(const ZavfynSweepableElement* element) const { return _Elements.Contains(element); }
  const ZavListPtrZavfynSweepableElement& GetSweepableElements() const { return _Elements; }
  ZavListPtrZavfynSweepableElement GetOtherElements(const ZavfynSweepableElement* element) const;  // none of a stranger
  ZavListPtrZavFace GetAllFaces() const;
  ZavListPtrZavFace GetRibbonFaces() const;
  double GetMaxRadius() const;
  double GetMinRadius() const;
  bool IsClosed() const;  // every member is
  void Dump(ZavHoxOutput& output) const;

 private:
  int _Type;
  ZavListPtrZavfynSweepableElement _Elements;
};
