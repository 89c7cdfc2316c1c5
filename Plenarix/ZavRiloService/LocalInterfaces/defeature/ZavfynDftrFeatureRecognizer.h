#pragma once
#include "ZavDefeatureSelectionFilter.h"
#include "ZavManifold.h"
#include "ZavfynDftrRecognizedFeature.h"
#include "ZavfynDftrWorkBody.h"

// Finds the features of one kind on a work body that the options and filters ask for, and notes them with their faces.
class ZavfynDftrFeatureRecognizer : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::FeatureRecognizer;
  using Faces = ZavListPtrZavFace;

  ZavfynDftrFeatureRecognizer(ZavfynDftrWorkBody& body, ZavfynDftrFeatureKind kind);
  ZavfynDftrFeatureKind GetKind() const { return _Kind; }
  virtual void Recognize() = 0;  // throws when the caller wants to stop

 protected:
  ZavfynDftrWorkBody& GetWorkBody() const { return _Body; }
  const ZavDefeatureRunOptions& GetRunOptions() const { return GetDefeatureContext().GetRunOptions(); }

  // Whether a filter of this kind lets a feature pass; without filter all pass.
  template <class Filter, class Passes>
  bool PassesFilters(const Passes& passes) const {
    bool hasFilter = false;
    for (ZavPJexDefeatureSelectionFilter* filter : _Filters) {
      hasFilter = true;
      if (passes(static_cast<const Filter&>(*filter))) return true;
    }
    return !hasFilter;
  }

  bool IsPicked(const Faces& faces) const { return !faces.Intersection(_Picked).IsEmpty(); }
  const Faces& GetPickedFaces() const { return _Picked; }
  Faces GetFacesToGo() const;  // with those of the features that were found so far
  bool IsFrozen(const Faces& faces) const { return !faces.Intersection(_Frozen).IsEmpty(); }
  const Faces& GetFrozenFaces() const { return _Frozen; }
  ZavfynDftrRecognizedFeature* Record(const Faces& faces);  // as one feature; null without faces

  // Whether it matters to a filter, or to who watches the run, what runs along each other on both sides of a wall.
  bool NeedsWalls() const;
  // Notes which of these features do.
  void PairAcrossWalls(const ZavListPtrZavDeclarativeManifold& features);
  virtual bool MayPair(ZavDeclarativeManifold& a, ZavDeclarativeManifold& b, ZavFacePairing pairing) const {
    return false;
  }
  // Whether a filter leaves such features on the part, and this is one.
  bool IsOnWall(const ZavDeclarativeManifold& feature, const ZavDefeatureWallCriterion& walls) const;

 private:
  ZavfynDftrWorkBody& _Body;
  ZavfynDftrFeatureKind _Kind;
  ZavListPtrZavPJexDefeatureSelectionFilter _Filters;
  Faces _Picked, _Frozen;
};
