#pragma once
#include <vector>

#include "ZavDynFilletRadius.h"
#include "ZavDynFilletRibbon.h"

class ZavMathTransformation;

enum ZavFilletRadiusType : int { ZavFilletRadiusType_Radius = 0, ZavFilletRadiusType_Chord = 1 };
enum ZavFilletSectionType : int { ZavFilletSectionType_Circle = 0, ZavFilletSectionType_Conic = 1 };

// A fillet on edges. Keeps copies of the radii, so that the caller's may go.
//
//   ZavDynFilletRadius five(5);
//   ZavDynEdgeFilletRibbon ribbon({edge}, {&five});
class ZavDynEdgeFilletRibbon : public ZavDynFilletRibbon {
 public:
  // Whether the fillet runs on over edges that continue the given ones.
  enum Propagation { None = 0, Limited = 1, Tangent = 2 };
  // Ways of building that only some operators offer; by default none of them.
  struct Options {
    int segmentation = 0, relimitation = 0, maximum = 0, sewing = 0;
    bool automaticPropagation = false, sameConvexity = false, notchRelimitation = false;
    bool operator==(const Options&) const = default;
  };

  ZavDynEdgeFilletRibbon() = default;
  ZavDynEdgeFilletRibbon(const ZavListPtrZavEdge& edges, const ZavListPtrZavDynFilletRadius& radii,
                         int propagation = Tangent, const ZavListPtrZavEdge& edgesToKeep = {}, int edgeCrossing = 0);
  ZavDynEdgeFilletRibbon(const ZavDynEdgeFilletRibbon& other);
  ZavDynEdgeFilletRibbon& operator=(const ZavDynEdgeFilletRibbon& other);
  short GetType() const override { return EdgeFillet; }
  const ZavListPtrZavEdge& GetInputEdges() const override { return _Edges; }

  const ZavListPtrZavEdge& GetSupport() const { return _Edges; }
  void SetSupport(const ZavListPtrZavEdge& edges) { _Edges = edges; }
  // The same fillet on other edges, in the same order. The way leads from the old ones to them; radii that are given at
  // places go along.
  void MoveTo(const ZavListPtrZavEdge& edges, const ZavMathTransformation& way);
  const ZavListPtrZavEdge& GetEdgesToKeep() const { return _EdgesToKeep; }
  const ZavListPtrZavDynFilletRadius& GetRadii() const {
    return _RadiusList;
  }  // the ribbon's own; null entries are kept
  void SetRadii(const ZavListPtrZavDynFilletRadius& radii);
  // Where a radius is given, as a share of the length from the start of the first edge. Throws when that is elsewhere.
  double GetPosition(const ZavDynFilletRadius& radius) const;

  int GetPropagationType() const { return _Propagation; }
  int GetEdgeCrossing() const { return _EdgeCrossing; }
  bool IsVariable() const { return _Variable; }
  void SetVariable(bool variable = true) { _Variable = variable; }
  int GetRadiusType() const { return _RadiusType; }
  void SetFilletRadiusType(int type) { _RadiusType = type; }
  int GetFilletSectionType() const { return _SectionType; }
  double GetConicParameter() const { return _ConicParameter; }
  // A conic begins and ends where the circle would. The parameter, between 0 and 1, says how far it reaches into the
  // corner: 1/2 is a parabola, less an ellipse, more a hyperbola.
  void SetFilletSectionType(int type, double conicParameter = 0.5) {
    _SectionType = type, _ConicParameter = conicParameter;
  }
  bool GetKeepEdgeMode() const { return _KeepEdge; }
  void SetKeepEdgeMode(bool keep) { _KeepEdge = keep; }
  const Options& GetOptions() const { return _Options; }
  void SetOptions(const Options& options) { _Options = options; }

  void Dump(ZavHoxOutput& output) const override;
  void Stream(const ZavGeoFactory* factory, ZavMathStream& stream, int level) const override;
  void UnStream(const ZavGeoFactory& factory, ZavMathStream& stream, int level, double scale = 1) override;

 private:
  ZavListPtrZavEdge _Edges, _EdgesToKeep;
  std::vector<std::unique_ptr<ZavDynFilletRadius>> _Radii;
  ZavListPtrZavDynFilletRadius _RadiusList;
  int _Propagation = Tangent, _EdgeCrossing = 0, _RadiusType = 0, _SectionType = 0;
  double _ConicParameter = 0.5;
  bool _Variable = false, _KeepEdge = false;
  Options _Options;
};
