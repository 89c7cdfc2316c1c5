/*
 * Declares one shared recogniser for features built from groups of cells, and three kinds of it
 * that pass Hole, Slot or Logo to the base. None of the three replaces Recognize; they differ in
 * the virtual hooks they override. Slots supply just the two pure ones, holes also form their own
 * features and choose their faces, and logos have their own checkpoint.
 */
#pragma once
#include "ZavDRepNavigatorInterface.h"
#include "ZavfynDftrFeatureRecognizer.h"

// Holes, slots and logos. Who picks one face picks the whole feature.
class ZavfynDftrExtrusionRecognizer : public ZavfynDftrFeatureRecognizer {
 public:
  using ZavfynDftrFeatureRecognizer::ZavfynDftrFeatureRecognizer;
  void Recognize() override;

 protected:
  using Parts = std::vector<const ZavCellManifoldGroupNavigator*>;  // that are one feature to a user
  static Faces GetFacesOf(const Parts& parts);
  virtual std::vector<Parts> GetFeatures(const ZavDRepNavigatorInterface::Groups& groups) const;
  // By default all faces of the parts go; a kind for which that is wrong overrides this, as holes
  // do.
  virtual Faces GetFacesToTakeOff(const Parts& parts) const { return GetFacesOf(parts); }
  virtual int GetCheckpoint() const { return 22307001; }  // where the caller may stop it
  virtual bool IsSelectAll() const = 0;
  virtual bool IsRejected(const Parts& parts) const = 0;
};

class ZavfynDftrHoleRecognizer : public ZavfynDftrExtrusionRecognizer {
 public:
  explicit ZavfynDftrHoleRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrExtrusionRecognizer(body, ZavfynDftrFeatureKind::Hole) {}

 protected:
  std::vector<Parts> GetFeatures(const ZavDRepNavigatorInterface::Groups& groups) const override;
  Faces GetFacesToTakeOff(const Parts& parts) const override;
  bool IsSelectAll() const override;
  bool IsRejected(const Parts& parts) const override;

 private:
  struct Size {
    // Everything starts at 0, so a size that was never filled in has no extent.
    double least = 0, greatest = 0;  // radii
    double depth = 0;
  };
  static Size GetSize(const Parts& parts);
  bool IsBoreOfTube(const Parts& parts, double radius) const;
};

class ZavfynDftrSlotRecognizer : public ZavfynDftrExtrusionRecognizer {
 public:
  explicit ZavfynDftrSlotRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrExtrusionRecognizer(body, ZavfynDftrFeatureKind::Slot) {}

 protected:
  bool IsSelectAll() const override;
  bool IsRejected(const Parts& parts) const override;
};

class ZavfynDftrLogoRecognizer : public ZavfynDftrExtrusionRecognizer {
 public:
  explicit ZavfynDftrLogoRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrExtrusionRecognizer(body, ZavfynDftrFeatureKind::Logo) {}

 protected:
  // Differs from the 22307001 that holes and slots inherit, so a stop here can be told from one
  // there.
  int GetCheckpoint() const override { return 22305001; }
  bool IsSelectAll() const override;
  bool IsRejected(const Parts& parts) const override;

 private:
  bool IsHigherThanWalls(double height) const;
};
