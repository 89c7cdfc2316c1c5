/*
 * Adds a guide sketch to the profile, limits and JSON exchange of QelCADProfileSurface.
 */
#pragma once
#include "QelCADProfileSurface.h"

// A profile moved along a guide. Both sketches are shared.
class QelCADSimpleSweep : public QelCADProfileSurface {
 public:
  // Only the pointers are copied, so later changes to either sketch show here too. A null guide is
  // kept as null.
  QelCADSimpleSweep(const std::shared_ptr<QelCADSketch>& profile, const std::shared_ptr<QelCADSketch>& guide,
                    bool solid)
      : QelCADProfileSurface(profile, solid), _Guide(guide) {}
  explicit QelCADSimpleSweep(const ZavJexJsonParser& json);

  // The guide has no setter, unlike the profile.
  const std::shared_ptr<QelCADSketch>& getGuide() const { return _Guide; }

  std::pair<Eigen::Vector3d, Eigen::Vector3d> pickCornerPointAndNormal() const override;
  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  std::shared_ptr<QelCADSketch> _Guide;
};
