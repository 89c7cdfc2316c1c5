/*
 * Declares a shared recogniser for ribbons and its two kinds, fillets and chamfers. The kinds
 * decide through virtual hooks which ribbons are their own and which are rejected, while the
 * private steps for accepting, keeping and propagating belong to the shared class and cannot be
 * called from the kinds. Both kinds also override Recognize itself.
 */
#pragma once
#include <functional>

#include "ZavManifold.h"
#include "ZavfynDftrFeatureRecognizer.h"

// Fillets and chamfers. A ribbon is taken whole, with its corners and with those that it was built with; ribbons that
// hang together make one feature.
class ZavfynDftrRibbonRecognizer : public ZavfynDftrFeatureRecognizer {
 public:
  using ZavfynDftrFeatureRecognizer::ZavfynDftrFeatureRecognizer;
  void Recognize() override;

 protected:
  virtual bool IsSelectAll() const = 0;
  virtual bool IsOwnKind(ZavDeclarativeManifold& ribbon) const = 0;  // without corners
  virtual bool IsRejected(ZavDeclarativeManifold& ribbon) const = 0;
  // This hook and the next default to false, and chamfers leave them so; only fillets answer them.
  virtual bool IsRoundEnd(const ZavDeclarativeManifold& ribbon) const { return false; }
  virtual bool IsInsideOfBend(const ZavDeclarativeManifold& ribbon, const Faces& going) const { return false; }

 private:
  ZavListPtrZavDeclarativeManifold GetAcceptedRibbons();
  // The list comes in by a non-const reference, so the caller must expect it to be changed.
  Faces TakeKept(Faces& ribbons, const std::function<bool(const ZavDeclarativeManifold&)>& isKept) const;
  void Keep(const Faces& ribbons, const char* reason);
  Faces GetCornersBetween(const Faces& ribbons) const;
  Faces Propagate(const Faces& faces, const Faces& accepted) const;
  Faces SimulateRemoval(const Faces& faces) const;
};

class ZavfynDftrFilletRecognizer : public ZavfynDftrRibbonRecognizer {
 public:
  explicit ZavfynDftrFilletRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrRibbonRecognizer(body, ZavfynDftrFeatureKind::Fillet) {}
  void Recognize() override;  // also rounds with other sections than arcs

 protected:
  bool IsSelectAll() const override;
  bool IsOwnKind(ZavDeclarativeManifold& ribbon) const override;
  bool IsRejected(ZavDeclarativeManifold& ribbon) const override;
  bool IsRoundEnd(const ZavDeclarativeManifold& ribbon) const override;
  bool IsInsideOfBend(const ZavDeclarativeManifold& ribbon, const Faces& going) const override;
  // Chamfers have no such override, so for them the base still refuses each pair.
  bool MayPair(ZavDeclarativeManifold& a, ZavDeclarativeManifold& b, ZavFacePairing pairing) const override;
};

class ZavfynDftrChamferRecognizer : public ZavfynDftrRibbonRecognizer {
 public:
  explicit ZavfynDftrChamferRecognizer(ZavfynDftrWorkBody& body)
      : ZavfynDftrRibbonRecognizer(body, ZavfynDftrFeatureKind::Chamfer) {}
  void Recognize() override;  // also the turned corners of nuts

 protected:
  bool IsSelectAll() const override;
  bool IsOwnKind(ZavDeclarativeManifold& ribbon) const override;
  bool IsRejected(ZavDeclarativeManifold& ribbon) const override;

 private:
  double MeasureWidestPicked() const;
  bool IsTooWideToGoAlong(const ZavBoneChamfer& chamfer) const;
  bool IsSideOfWeb(const ZavDeclarativeManifold& ribbon) const;

  // MeasureWidestPicked is const and returns its result, so it cannot fill this field itself; the
  // value stays 0 until it is assigned.
  double _WidestPicked = 0;
};
