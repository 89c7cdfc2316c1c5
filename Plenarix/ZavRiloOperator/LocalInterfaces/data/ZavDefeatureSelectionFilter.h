/*
 * Implements the selection filters for six kinds of features, each a class whose members are its
 * conditions. The constructor of a filter hands pointers to these members to a shared base, which
 * writes, reads, shows and records the filter through that list. Typed setters change the members
 * directly, so the base sees new values at once. A template between the two connects the JSON
 * methods of the public interface to the base.
 */
#pragma once
#include <memory>
#include <vector>

#include "ZavDefeatureCriteria.h"
#include "ZavPJexDefeatureSelectionFilter.h"

// What all filters do with their conditions, whatever these are.
class ZavDefeatureFilterForms {
 public:
  // Number of a kind in records; a recogniser's is one less.
  enum Kind : short { None = 0, Fillet, Chamfer, Hole, Draft, Logo, Slot };
  virtual ~ZavDefeatureFilterForms() = default;

  Kind GetKind() const { return _Kind; }
  const char* GetName() const;        // "Fillet"
  ZavUnicodeString ToString() const;  // "1mm <= radius <= 5mm", or "Empty"
  void Dump(ZavHoxOutput& output) const;
  void Exchange(ZavOperatorRecord& record);

  // The one of a filter that this library made; null for null and for a foreign one.
  static ZavDefeatureFilterForms* Of(ZavPJexDefeatureSelectionFilter* filter) {
    // The interface and this class do not derive from each other and meet only in the finished
    // filter, so the cast must go across at run time. The result points into the same object and
    // carries no ownership.
    return dynamic_cast<ZavDefeatureFilterForms*>(filter);
  }
  static std::unique_ptr<ZavPJexDefeatureSelectionFilter> Create(int kind);  // null for a number that is none

 protected:
  explicit ZavDefeatureFilterForms(Kind kind, short since = 0) : _Kind(kind), _Since(since) {}
  // Each filter calls this in its constructor, as the list starts empty. A condition left out
  // would still obey its setter but be unknown to the shared code.
  void SetCriteria(std::vector<ZavDefeatureCriterion*> criteria) { _Criteria = std::move(criteria); }
  // The list points at members of this very object; in a copy it would still point into the filter
  // that was copied, and dangle once that is gone.
  ZavDefeatureFilterForms(const ZavDefeatureFilterForms&) = delete;
  HRESULT Write(ZavUnicodeString& document) const;
  HRESULT Read(const ZavUnicodeString& document);

 private:
  Kind _Kind;
  short _Since;                                   // version of records that first held such filters
  std::vector<ZavDefeatureCriterion*> _Criteria;  // members of the filter
};

// A method of one base does not implement a virtual method of the other, so the overrides here
// pass the calls on. The inherited constructors stay protected, which leaves it to derived filters
// to use them.
template <class Interface>
class ZavDefeatureFilter : public Interface, public ZavDefeatureFilterForms {
 public:
  using ZavDefeatureFilterForms::ZavDefeatureFilterForms;
  HRESULT ToStringJSON(ZavUnicodeString& text) const override { return Write(text); }
  HRESULT BuildFromJSON(const ZavUnicodeString& text) override { return Read(text); }
};

class ZavDefeatureFilletSelectionFilter : public ZavDefeatureFilter<ZavPJexDefeatureFilletSelectionFilter> {
 public:
  ZavDefeatureFilletSelectionFilter() : ZavDefeatureFilter(Fillet) { SetCriteria({&radius, &length, &angle, &walls}); }
  ZavPJexDefeatureFilletSelectionFilter* GetAsFilletFilter() override { return this; }
  void SetRadiusInterval(double least, double greatest) override { radius.Set(least, greatest); }
  void SetLengthInterval(double least, double greatest) override { length.Set(least, greatest); }
  void SetAngleInterval(double least, double greatest) override { angle.Set(least, greatest); }
  void SetWallFilletPairsFiltering(const double* maxThickness) override { walls.Set(maxThickness); }

  ZavDefeatureInterval radius{"FilletRadius", "FILLET_RADIUS", "radius", "mm"};
  ZavDefeatureInterval length{"FilletLength", "FILLET_LENGTH", "length", "mm"};
  ZavDefeatureInterval angle{"FilletAngle", "FILLET_ANGLE", "angle", "rad"};
  // The filter itself counts from version 0, this condition from 14: a record of version 13 can
  // hold a fillet filter, but without it. The last name gives the thickness its own script line.
  ZavDefeatureWallCriterion walls{
      {"FilterOutWallFilletPairs", "FILTER_OUT_WALL_FILLET_PAIRS", 14, "MAX_WALL_THICKNESS"}};
};

class ZavDefeatureChamferSelectionFilter : public ZavDefeatureFilter<ZavPJexDefeatureChamferSelectionFilter> {
 public:
  // The 10 holds for the whole filter; chordLength can keep its default of 0, as older records
  // have no chamfer filter at all.
  ZavDefeatureChamferSelectionFilter() : ZavDefeatureFilter(Chamfer, 10) { SetCriteria({&chordLength}); }
  ZavPJexDefeatureChamferSelectionFilter* GetAsChamferFilter() override { return this; }
  void SetChordLengthInterval(double least, double greatest) override { chordLength.Set(least, greatest); }

  ZavDefeatureInterval chordLength{"ChamferChordLength", "CHAMFER_CHORDLENGTH", "chordLength", "mm"};
};

class ZavDefeatureHoleSelectionFilter : public ZavDefeatureFilter<ZavPJexDefeatureHoleSelectionFilter> {
 public:
  ZavDefeatureHoleSelectionFilter() : ZavDefeatureFilter(Hole) { SetCriteria({&radius, &depth}); }
  ZavPJexDefeatureHoleSelectionFilter* GetAsHoleFilter() override { return this; }
  void SetRadiusInterval(double least, double greatest) override { radius.Set(least, greatest); }
  void SetDepthInterval(double least, double greatest) override { depth.Set(least, greatest); }

  ZavDefeatureInterval radius{"HoleRadius", "HOLE_RADIUS", "radius", "mm"};
  ZavDefeatureInterval depth{"HoleDepth", "HOLE_DEPTH", "depth", "mm"};
};

class ZavDefeatureDraftSelectionFilter : public ZavDefeatureFilter<ZavPJexDefeatureDraftSelectionFilter> {
 public:
  ZavDefeatureDraftSelectionFilter() : ZavDefeatureFilter(Draft) { SetCriteria({&angle, &pulling, &walls}); }
  ZavPJexDefeatureDraftSelectionFilter* GetAsDraftFilter() override { return this; }
  void SetAngleInterval(double least, double greatest) override { angle.Set(least, greatest); }
  void SetPullingDirection(const ZavMathDirection& direction, double tolerance) override {
    pulling.Set(direction, tolerance);
  }
  void SetThinWallDraftsFiltering(const double* maxThickness) override { walls.Set(maxThickness); }

  // In degrees, whereas the angle of a fillet is in radians, and the setters convert nothing: a
  // right angle is 90 here and about 1.571 there.
  ZavDefeatureInterval angle{"DraftAngle", "DRAFT_ANGLE", "angle", "degree"};
  ZavDefeaturePullingCriterion pulling;
  // Null keeps the thickness on the same script line, unlike for fillets. A record of version 16
  // can hold a draft filter, but not this condition.
  ZavDefeatureWallCriterion walls{{"FilterOutThinWallDrafts", "FILTER_OUT_THIN_WALL_DRAFTS", 17, nullptr}};
};

class ZavDefeatureLogoSelectionFilter : public ZavDefeatureFilter<ZavPJexDefeatureLogoSelectionFilter> {
 public:
  ZavDefeatureLogoSelectionFilter() : ZavDefeatureFilter(Logo, 13) { SetCriteria({&height, &size}); }
  ZavPJexDefeatureLogoSelectionFilter* GetAsLogoFilter() override { return this; }
  void SetHeightInterval(double least, double greatest) override { height.Set(least, greatest); }
  void SetSizeInterval(double least, double greatest) override { size.Set(least, greatest); }

  ZavDefeatureInterval height{"LogoHeight", "LOGO_HEIGHT", "Height", "mm"};
  ZavDefeatureInterval size{"LogoSize", "LOGO_SIZE", "Size", "mm"};
};

class ZavDefeatureSlotSelectionFilter : public ZavDefeatureFilter<ZavPJexDefeatureSlotSelectionFilter> {
 public:
  ZavDefeatureSlotSelectionFilter() : ZavDefeatureFilter(Slot, 20) {
    SetCriteria({&width, &length, &depth, &extension});
  }
  ZavPJexDefeatureSlotSelectionFilter* GetAsSlotFilter() override { return this; }
  void SetWidthInterval(double least, double greatest) override { width.Set(least, greatest); }
  void SetLengthInterval(double least, double greatest) override { length.Set(least, greatest); }
  void SetDepthInterval(double least, double greatest) override { depth.Set(least, greatest); }
  // The condition ignores Any, so 0 does not undo an earlier choice: after 1 (Blind), a call with
  // 0 leaves Blind, and one with 2 makes it Through.
  void SetExtensionType(int type) override { extension.Set(type); }

  ZavDefeatureInterval width{"SlotWidth", "SLOT_WIDTH", "width", "mm"};
  ZavDefeatureInterval length{"SlotLength", "SLOT_LENGTH", "length", "mm"};
  ZavDefeatureInterval depth{"SlotDepth", "SLOT_DEPTH", "depth", "mm"};
  ZavDefeatureExtensionCriterion extension;
};

// This and the five functions below name the same shared text once for each filter class. With a
// radius from 1 to 5 and the other conditions off, it is "1mm <= radius <= 5mm".
inline ZavUnicodeString FilletFilterToString(const ZavDefeatureFilletSelectionFilter& filter) {
  return filter.ToString();
}
inline ZavUnicodeString ChamferFilterToString(const ZavDefeatureChamferSelectionFilter& filter) {
  return filter.ToString();
}
inline ZavUnicodeString HoleFilterToString(const ZavDefeatureHoleSelectionFilter& filter) {
  return filter.ToString();
}
inline ZavUnicodeString DraftFilterToString(const ZavDefeatureDraftSelectionFilter& filter) {
  return filter.ToString();
}
inline ZavUnicodeString LogoFilterToString(const ZavDefeatureLogoSelectionFilter& filter) {
  return filter.ToString();
}
inline ZavUnicodeString SlotFilterToString(const ZavDefeatureSlotSelectionFilter& filter) {
  return filter.ToString();
}
