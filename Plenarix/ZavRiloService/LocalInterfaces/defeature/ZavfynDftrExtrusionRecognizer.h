#pragma once
#include "ZavDRepNavigatorInterface.h"
#include "ZavfynDftrFeatureRecognizer.h"

// Holes, slots and logos. Who picks one face picks the whole feature.
class ZavfynDftrExtrusionRecognizer : public ZavfynDftrFeatureRecognizer {
 public:
  using ZavfynDftrFeatureRecognizer::ZavfynDftrFeatureRecognizer;
  void Recognize() override;

 protected:
  virtual bool IsSelectAll() const = 0;
  virtual bool IsRejected(const ZavCellManifoldGroupNavigator& group) const = 0;
};

class ZavfynDftrHoleRecognizer : public ZavfynDftrExtrusionRecognizer {
 public:
  explicit ZavfynDftrHoleRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrExtrusionRecognizer(body, ZavfynDftrFeatureKind::Hole) {}

 protected:
  bool IsSelectAll() const override;
  bool IsRejected(const ZavCellManifoldGroupNavigator& group) const override;

 private:
  bool IsBoreOfTube(const ZavHoleNavigator& hole) const;
};

class ZavfynDftrSlotRecognizer : public ZavfynDftrExtrusionRecognizer {
 public:
  explicit ZavfynDftrSlotRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrExtrusionRecognizer(body, ZavfynDftrFeatureKind::Slot) {}

 protected:
  bool IsSelectAll() const override;
  bool IsRejected(const ZavCellManifoldGroupNavigator& group) const override;
};

class ZavfynDftrLogoRecognizer : public ZavfynDftrExtrusionRecognizer {
 public:
  explicit ZavfynDftrLogoRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrExtrusionRecognizer(body, ZavfynDftrFeatureKind::Logo) {}

 protected:
  bool IsSelectAll() const override;
  bool IsRejected(const ZavCellManifoldGroupNavigator& group) const override;

 private:
  bool IsHigherThanWalls(double height) const;
};
