#pragma once
#include <vector>

#include "HRESULT.h"
#include "ZavHoxVirtual.h"
#include "ZavListPtr.h"

class ZavBody;
class ZavEdge;
class ZavFace;
class ZavMathDirection;
class ZavCellManifoldHoleNavigatorInterface;
class ZavIPJexDigitizationChamfer;
class ZavIPJexDigitizationDraft;
class ZavIPJexDigitizationDraftedExtrude;
class ZavIPJexDigitizationEdgeFillet;
class ZavIPJexDigitizationExtrude;
class ZavIPJexDigitizationFillet;
class ZavIPJexDigitizationHole;
class ZavIPJexDigitizationRevolve;
class ZavIPJexDigitizationSplit;
class ZavIPJexDigitizationSweep;
class ZavMathPoint;
class ZavMathVector;

// A feature as callers see it. Ask for its kind, then for its interface of that kind:
//
//   if (ZavIPJexDigitizationExtrude* extrude = feature->GetAsDigitizationExtrude()) extrude->GetHeightLimits(ahead,
//   behind);
//
// What a getter hands out stays the feature's. Getters answer S_OK, or E_FAIL when there is nothing to tell.
class ZavIPJexFeature : public ZavHoxVirtual {
 public:
  enum Type {
    Plain = 0,
    Extrude = 1,
    Revolve = 2,
    Hole = 3,
    Split = 4,
    Fillet = 5,
    Chamfer = 6,
    Draft = 7,
    DraftedExtrude = 8
  };
  virtual int GetType() const = 0;

  // Null for every other kind.
  virtual ZavIPJexDigitizationExtrude* GetAsDigitizationExtrude() { return nullptr; }
  virtual ZavIPJexDigitizationRevolve* GetAsDigitizationRevolve() { return nullptr; }
  virtual ZavIPJexDigitizationHole* GetAsDigitizationHole() { return nullptr; }
  virtual ZavIPJexDigitizationSplit* GetAsDigitizationSplit() { return nullptr; }
  virtual ZavIPJexDigitizationFillet* GetAsDigitizationFillet() { return nullptr; }
  virtual ZavIPJexDigitizationChamfer* GetAsDigitizationChamfer() { return nullptr; }
  virtual ZavIPJexDigitizationDraft* GetAsDigitizationDraft() { return nullptr; }
  virtual ZavIPJexDigitizationDraftedExtrude* GetAsDigitizationDraftedExtrude() { return nullptr; }
  virtual ZavIPJexDigitizationEdgeFillet* GetAsDigitizationEdgeFillet() { return nullptr; }  // a plain one
  virtual ZavIPJexDigitizationSweep* GetAsDigitizationSweep() { return nullptr; }            // a plain one, too
};

class ZavIPJexFeature_3D : public ZavIPJexFeature {
 public:
  virtual HRESULT IsSolid(bool& solid) const = 0;
};

// A profile that was moved between two limits.
class ZavIPJexProfileSurface : public ZavIPJexFeature_3D {
 public:
  virtual HRESULT IsRemoveVolume(bool& removes) const = 0;
  virtual HRESULT GetProfileBody(ZavBody*& profile) const = 0;  // null until there is one
  virtual HRESULT IsUpToSurface(bool& first, bool& second) const = 0;
  virtual HRESULT IsProfileSupport(bool& first, bool& second) const = 0;
  // Up to a surface, the limiting feature answers as the extrusion or revolution of an open profile that makes it; one
  // of no height has the surface itself as its profile. What is extruded lies in between, as far as its limits reach.
  virtual HRESULT GetLimitingFeatures(ZavIPJexFeature_3D*& first, ZavIPJexFeature_3D*& second) const = 0;
};

class ZavIPJexDigitizationExtrude : public ZavIPJexProfileSurface {
 public:
  virtual HRESULT GetDirection(ZavMathVector& direction) const = 0;
  virtual HRESULT GetHeightLimits(double& first, double& second) const = 0;  // along the direction, and against it
};

// An extrusion whose sides lean. A kind of its own, so that nobody takes it for a straight one.
class ZavIPJexDigitizationDraftedExtrude : public ZavIPJexDigitizationExtrude {
 public:
  // In radians, the same for all sides. With a positive one it gets narrower along the direction; in the plane of its
  // profile it is as wide as that.
  virtual HRESULT GetDraftAngle(double& angle) const = 0;
};

class ZavIPJexDigitizationRevolve : public ZavIPJexProfileSurface {
 public:
  virtual HRESULT GetAngleLimits(double& first, double& second) const = 0;  // degrees
  virtual HRESULT GetAxis(ZavMathPoint& center, ZavMathVector& direction) const = 0;
};

// A profile that keeps its place beside a guide which winds about an axis, as that of a thread does.
class ZavIPJexDigitizationSweep : public ZavIPJexProfileSurface {
 public:
  virtual HRESULT GetGuideBody(ZavBody*& guide) const = 0;
  virtual HRESULT GetAxis(ZavMathPoint& center, ZavMathVector& direction) const = 0;
};

class ZavIPJexDigitizationHole : public ZavIPJexProfileSurface {
 public:
  virtual ZavCellManifoldHoleNavigatorInterface* GetHoleNavigator() const = 0;
  virtual HRESULT GetDirection(ZavMathVector& direction) const = 0;
  virtual HRESULT GetDepth(double& depth) const = 0;
  // Of one that is not turned: along the direction, and against it.
  virtual HRESULT GetHeightLimits(double& first, double& second) const { return second = 0, GetDepth(first); }
};

class ZavIPJexDigitizationSplit : public ZavIPJexFeature_3D {
 public:
  virtual HRESULT GetSplitSurface(ZavIPJexProfileSurface*& surface) const = 0;
  virtual HRESULT GetSideToKeep(bool& side) const = 0;
};

// Ribbons and drafts by what they are built from; the codes are those of the recognised feature.
class ZavIPJexDigitizationFillet : public ZavIPJexFeature_3D {
 public:
  virtual HRESULT GetEdges(ZavListPtr<ZavEdge>& edges) const = 0;  // replaces the list, as the others here do
  virtual double GetRadius() const = 0;
  virtual int GetFilletCode1() const = 0;  // kind
  virtual int GetFilletCode2() const = 0;  // radius type
  virtual int GetFilletCode3() const = 0;  // section type
  virtual double GetFilletParameter() const = 0;
};

// Rounds edges of what the features before it make. These exist only while a tree is built, so places tell them.
class ZavIPJexDigitizationEdgeFillet : public ZavIPJexFeature_3D {
 public:
  // For each edge some, of which it runs through one at least.
  virtual HRESULT GetPlacesNearEdges(std::vector<std::vector<ZavMathPoint>>& places) const = 0;
  virtual double GetRadius() const = 0;
};

class ZavIPJexDigitizationChamfer : public ZavIPJexFeature_3D {
 public:
  virtual HRESULT GetEdges(ZavListPtr<ZavEdge>& edges) const = 0;
  virtual HRESULT GetChamferValues(double& first, double& second) const = 0;
  virtual int GetChamferType() const = 0;
  virtual HRESULT GetSupportFaces(ZavListPtr<ZavFace>& first, ZavListPtr<ZavFace>& second) const = 0;
};

class ZavIPJexDigitizationDraft : public ZavIPJexFeature_3D {
 public:
  virtual int GetDraftType() const = 0;            // 0: hinged on faces
  virtual int GetDraftCode2() const = 0;           // 0: by one angle
  virtual bool GetAngle(double& angle) const = 0;  // radians
  virtual bool GetPullingDirection(ZavMathDirection& direction) const = 0;
  virtual HRESULT GetFacesToDraft(ZavListPtr<ZavFace>& faces) const = 0;
  virtual HRESULT GetNeutralFaces(ZavListPtr<ZavFace>& faces) const = 0;
};
