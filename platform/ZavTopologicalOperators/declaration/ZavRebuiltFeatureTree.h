#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "ZavListPtrTypes.h"

class ZavGeoFactory;
class ZavIPJexFeatureTree;

// The solid that a feature tree describes: its features are built one after the other, from what callers can read of
// them. Anybody can implement a tree: a feature that makes no sense is one that cannot be built.
// The tree has to outlive it.
//
//   const ZavRebuiltFeatureTree rebuilt(*tree);
//   if (!rebuilt.IsSameAs(*solid)) show(rebuilt.CreateDifferences(*solid, factory));
class ZavRebuiltFeatureTree {
 public:
  // With `before`, another tree: what could be built of it are the first features of this one. Only the others are
  // built then.
  explicit ZavRebuiltFeatureTree(const ZavIPJexFeatureTree& tree, const ZavRebuiltFeatureTree* before = nullptr);
  // For extrusions and revolutions that fill or empty a place of their own each: nothing is built unless their volumes
  // add up to that of the solid, which takes a small part of the time.
  ZavRebuiltFeatureTree(const ZavIPJexFeatureTree& tree, const ZavBody& solid);
  ~ZavRebuiltFeatureTree();
  ZavRebuiltFeatureTree(const ZavRebuiltFeatureTree&) = delete;

  // False when a feature could not be built: the others were, without it. `GetFailed` gives the places of such features
  // from 0 with the reasons, but for those that had no time left.
  bool IsComplete() const;
  const std::map<int, std::string>& GetFailed() const;
  const std::set<int>& GetUnbuilt() const;            // the places of both
  ZavBody* CreateBody(ZavGeoFactory& factory) const;  // null when there is nothing

  // How far volume, centre and inertia are from those of a solid, as parts of them: the largest of these differences.
  // Solids that differ in shape but in none of these are not told apart.
  double GetDifference(const ZavBody& solid) const;
  // Up to which a solid is one with another; free faces and free borders measure less exactly.
  static double GetSame(const ZavBody& solid);
  bool IsSameAs(const ZavBody& solid) const;
  // Whether callers who measure both see a difference: more than a ten thousandth in volume or centre. Long solids may
  // be the same up to the limit above and have their centres that far apart.
  bool IsVisiblyOff(const ZavBody& solid) const;
  // The same for a solid with threads, which files draw some thousandths beside the way that they wind along.
  bool HasThreadsOf(const ZavBody& solid) const;
  // What the solid has more and what the tree makes more, as bodies; the whole tree's where the kernel cannot tell.
  ZavListPtrZavBody CreateDifferences(const ZavBody& solid, ZavGeoFactory& factory) const;

  // Which features of another tree take this one nearer to a solid, built after its own: those that leave the solid as
  // it is, and as few as will do, by their places from 0.
  std::vector<std::size_t> FindHelpful(const ZavIPJexFeatureTree& others, const ZavBody& solid) const;

 private:
  struct Kernel;
  std::unique_ptr<Kernel> _Kernel;
};
