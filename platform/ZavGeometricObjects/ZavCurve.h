#pragma once
#include <memory>

#include "ZavGeometry.h"
#include "ZavMathCircle.h"
#include "ZavMathLine.h"

class ZavCrvLimits {
 public:
  ZavCrvLimits(double low = 0, double high = 0) : _Low(low), _High(high) {}
  double GetLow() const { return _Low; }
  double GetHigh() const { return _High; }
  double GetMiddle() const { return (_Low + _High) / 2; }

 private:
  double _Low, _High;
};

// A curve of the factory. Edges that lie on one curve may share it.
class ZavCurve : public ZavGeometry {
 public:
  static constexpr int TypeId = ZavTypeId_Curve;
  struct Kernel;

  ZavCurve(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);
  ~ZavCurve() override;

  int GetType() const override;
  void Eval(double at, ZavMathPoint& point, ZavMathVector* first = nullptr, ZavMathVector* second = nullptr) const;
  bool GetParamOfPoint(const ZavMathPoint& point, double& at) const;
  ZavCrvLimits GetLimits() const;
  bool IsSameAs(const ZavCurve* other) const;

  // Canonical description, also behind free-form curves. False for another kind.
  bool GetLine(ZavMathLine& line) const;
  bool GetCircle(ZavMathCircle& circle) const;

  const Kernel& GetKernel() const { return *_Kernel; }

 private:
  std::unique_ptr<Kernel> _Kernel;
};
