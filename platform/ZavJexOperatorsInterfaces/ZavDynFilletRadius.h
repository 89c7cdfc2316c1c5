#pragma once
#include <memory>
#include <optional>

#include "ZavHoxVirtual.h"

class ZavCell;
class ZavDynLiveFilletRadius;
class ZavGeoFactory;
class ZavGeometry;
class ZavHoxOutput;
class ZavMathStream;

// One radius of a fillet. A constant fillet has a single one, without location; a variable one has one for each place
// where the radius is given: a vertex, or an edge with a ratio along it.
class ZavDynFilletRadius : public ZavHoxVirtual {
 public:
  explicit ZavDynFilletRadius(double radius, ZavCell* location = nullptr) : _Radius(radius), _Location(location) {}
  virtual std::unique_ptr<ZavDynFilletRadius> Clone() const { return std::make_unique<ZavDynFilletRadius>(*this); }
  virtual ZavDynLiveFilletRadius* GetAsZavDynLiveFilletRadius() { return nullptr; }

  double GetRadius() const { return _Radius; }
  void SetRadius(double radius) { _Radius = radius; }
  ZavCell* GetLocation() const { return _Location; }
  void SetLocation(ZavCell* location) { _Location = location; }

  bool HasRatio() const { return _Ratio.has_value(); }
  double GetRatio() const { return _Ratio.value_or(0); }  // 0 at the start of the edge, 1 at its end
  void SetRatio(double ratio) { _Ratio = ratio; }
  bool HasDirection() const { return _Direction.has_value(); }
  double GetDirection() const { return _Direction.value_or(0); }  // slope of the radius along the edge
  void SetDirection(double slope) { _Direction = slope; }

  virtual void Dump(ZavHoxOutput& output) const;
  virtual void Stream(ZavMathStream& stream) const;
  static std::unique_ptr<ZavDynFilletRadius> CreateFromStream(const ZavGeoFactory& factory, ZavMathStream& stream,
                                                              double scale);

 private:
  virtual bool IsLive() const { return false; }
  double _Radius;
  ZavCell* _Location;
  std::optional<double> _Ratio, _Direction;
};

// A radius that an edit knows by name: it sits at a place of the declarative representation and answers to one of its
// parameters.
class ZavDynLiveFilletRadius : public ZavDynFilletRadius {
 public:
  ZavDynLiveFilletRadius(double radius, ZavGeometry* hVertex, ZavCell* location, double ratio = 0)
      : ZavDynFilletRadius(radius, location), _HVertex(hVertex) {
    SetRatio(ratio);
  }
  std::unique_ptr<ZavDynFilletRadius> Clone() const override { return std::make_unique<ZavDynLiveFilletRadius>(*this); }
  ZavDynLiveFilletRadius* GetAsZavDynLiveFilletRadius() override { return this; }

  ZavGeometry* GetHVertex() const { return _HVertex; }  // null when the location says it all
  int GetManifoldParameterDescription() const { return _Parameter; }
  void SetManifoldParameterDescription(int identifier) { _Parameter = identifier; }

  void Stream(ZavMathStream& stream) const override;

 private:
  bool IsLive() const override { return true; }
  ZavGeometry* _HVertex;
  int _Parameter = 0;
};
