#pragma once
#include "QelCADProfileSurface.h"

// Cuts the body with a surface and keeps one side of it. Takes over the faces that the surface has when the split is
// made.
class QelCADSplit : public QelCADFeature_3D {
 public:
  explicit QelCADSplit(std::shared_ptr<QelCADProfileSurface> splitSurface, bool sideToKeep = false);
  explicit QelCADSplit(const ZavJexJsonParser& json);

  const std::shared_ptr<QelCADProfileSurface>& getSplitSurface() const { return _SplitSurface; }
  bool getSideToKeep() const { return _SideToKeep; }
  void setSideToKeep(bool sideToKeep) { _SideToKeep = sideToKeep; }

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  std::shared_ptr<QelCADProfileSurface> _SplitSurface;
  bool _SideToKeep = false;
};
