#pragma once
#include "HRESULT.h"
#include "ZavHoxVirtual.h"
#include "ZavListPtr.h"
#include "ZavMathDirection.h"
#include "ZavUnicodeString.h"

class ZavPJexDefeatureChamferSelectionFilter;
class ZavPJexDefeatureDraftSelectionFilter;
class ZavPJexDefeatureFilletSelectionFilter;
class ZavPJexDefeatureHoleSelectionFilter;
class ZavPJexDefeatureLogoSelectionFilter;
class ZavPJexDefeatureSlotSelectionFilter;

// Lets features of one kind pass that fulfil all of its conditions. Without a condition all pass; of several filters
// for a kind, one is enough. Both ends belong to an interval. Lengths in mm.
class ZavPJexDefeatureSelectionFilter : public ZavHoxVirtual {
 public:
  virtual HRESULT ToStringJSON(ZavUnicodeString& text) const = 0;
  virtual HRESULT BuildFromJSON(const ZavUnicodeString& text) = 0;  // refuses the text of another kind

  // Each null for another kind.
  virtual ZavPJexDefeatureFilletSelectionFilter* GetAsFilletFilter() { return nullptr; }
  virtual ZavPJexDefeatureHoleSelectionFilter* GetAsHoleFilter() { return nullptr; }
  virtual ZavPJexDefeatureChamferSelectionFilter* GetAsChamferFilter() { return nullptr; }
  virtual ZavPJexDefeatureDraftSelectionFilter* GetAsDraftFilter() { return nullptr; }
  virtual ZavPJexDefeatureLogoSelectionFilter* GetAsLogoFilter() { return nullptr; }
  virtual ZavPJexDefeatureSlotSelectionFilter* GetAsSlotFilter() { return nullptr; }
};
using ZavListPtrZavPJexDefeatureSelectionFilter = ZavListPtr<ZavPJexDefeatureSelectionFilter>;

class ZavPJexDefeatureFilletSelectionFilter : public ZavPJexDefeatureSelectionFilter {
 public:
  virtual void SetRadiusInterval(double least, double greatest) = 0;  // the least and greatest radius of the ribbon
  virtual void SetLengthInterval(double least, double greatest) = 0;
  virtual void SetAngleInterval(double least, double greatest) = 0;  // radians
  // Leaves out the two rounds of a bent wall. Thicker walls count as none; null: as the part tells.
  virtual void SetWallFilletPairsFiltering(const double* maxThickness) = 0;
};

class ZavPJexDefeatureChamferSelectionFilter : public ZavPJexDefeatureSelectionFilter {
 public:
  virtual void SetChordLengthInterval(double least, double greatest) = 0;  // across the face: 1 x 1 is 1.4142 wide
};

class ZavPJexDefeatureHoleSelectionFilter : public ZavPJexDefeatureSelectionFilter {
 public:
  // All cylinders of a stepped one, from whichever side they were drilled. A cone without any, and a funnel, are as
  // wide as their mouth.
  virtual void SetRadiusInterval(double least, double greatest) = 0;
  virtual void SetDepthInterval(double least, double greatest) = 0;
};

class ZavPJexDefeatureDraftSelectionFilter : public ZavPJexDefeatureSelectionFilter {
 public:
  // Unlike all others, the angles of drafts are in degrees.
  virtual void SetAngleInterval(double leastDegrees, double greatestDegrees) = 0;
  // Also finds drafts along it that are too small to tell where the mould opens.
  virtual void SetPullingDirection(const ZavMathDirection& direction, double toleranceInDegrees) = 0;
  virtual void SetThinWallDraftsFiltering(const double* maxThickness) = 0;  // leaves out drafts on both sides of a wall
};

class ZavPJexDefeatureLogoSelectionFilter : public ZavPJexDefeatureSelectionFilter {
 public:
  virtual void SetHeightInterval(double least, double greatest) = 0;
  virtual void SetSizeInterval(double least, double greatest) = 0;
};

class ZavPJexDefeatureSlotSelectionFilter : public ZavPJexDefeatureSelectionFilter {
 public:
  virtual void SetWidthInterval(double least, double greatest) = 0;   // between the straight walls
  virtual void SetLengthInterval(double least, double greatest) = 0;  // from tip to tip
  virtual void SetDepthInterval(double least, double greatest) = 0;
  virtual void SetExtensionType(int type) = 0;  // 1 blind only, 2 through only; 0 changes nothing
};
