/*
 * Turns a line, a circle, an arc or a spline into a body through one operator. Each factory
 * function stores a lambda that builds an OpenCASCADE edge; nothing is computed until Compute
 * calls it inside its try block, so kernel failures of all four kinds end in the same error.
 */
#include "ZavTopCurveOperator.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Standard_Failure.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <gp_Circ.hxx>

#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OperatorKernel.h"
#include "ZavMathKernel.h"

namespace {

class CurveOperator : public ZavBodyOperator {
 public:
  using Maker = std::function<BRepBuilderAPI_MakeEdge()>;
  CurveOperator(ZavGeoFactory* factory, const ZavTopData* data, const Maker& make)
      : ZavBodyOperator(factory, data), _Make(make) {}

 protected:
  ZavBody* Compute() override {
    // The input list is empty, since a curve is made from numbers and not from a body.
    return ZavRunAlgorithm(*this, {}, "Curve", "TopOpIntInvalidInput", [&] {
      try {
        // Edge() throws when the maker built nothing, for instance for a line between coincident
        // points, so it has to stay inside the try.
        return ToNormalForm(_Make().Edge());
      } catch (const Standard_Failure& failure) {
        Heed(failure);
        throw KernelFailure("the points make no curve");
      }
    });
  }

 private:
  Maker _Make;
};

std::unique_ptr<ZavTopOperator> Create(ZavGeoFactory* factory, const ZavTopData* data,
                                       const CurveOperator::Maker& make) {
  return ZavCreateBodyOperator<CurveOperator>(factory, data, make);
}

}  // namespace

std::unique_ptr<ZavTopOperator> ZavPJexCreateTopLineOperatorFromPoints(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       const ZavMathPoint& from,
                                                                       const ZavMathPoint& to) {
  // Captures by value, because the arguments may be gone when the operator runs later; the same
  // holds for the lambdas below.
  return Create(factory, data, [=] { return BRepBuilderAPI_MakeEdge(KernelPoint(from), KernelPoint(to)); });
}

std::unique_ptr<ZavTopOperator> ZavPJexCreateTopCircleCenterRadius(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   const ZavMathPlane& plane, double radius) {
  return Create(factory, data, [=] { return BRepBuilderAPI_MakeEdge(gp_Circ(KernelAxes(plane).Ax2(), radius)); });
}

std::unique_ptr<ZavTopOperator> ZavPJexCreateTopCircle(ZavGeoFactory* factory, const ZavTopData* data,
                                                       const ZavMathPlane& plane, double radius,
                                                       const ZavMathPoint& from, const ZavMathPoint& to) {
  return Create(factory, data, [=] {
    // The arc follows the circle's own sense from the first point to the second, so exchanging
    // them gives the other part of the circle.
    return BRepBuilderAPI_MakeEdge(gp_Circ(KernelAxes(plane).Ax2(), radius), KernelPoint(from), KernelPoint(to));
  });
}

std::unique_ptr<ZavTopOperator> ZavPJexCreateTopStableSplineOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     const std::vector<ZavMathPoint>& points) {
  return Create(factory, data, [=] {
    constexpr double Coincident = 1e-7;
    Handle(TColgp_HArray1OfPnt) through = new TColgp_HArray1OfPnt(1, static_cast<int>(points.size()));
    // The array counts from 1 and the vector from 0: with three points, i = 3 reads points[2].
    for (int i = 1; i <= through->Length(); ++i) through->SetValue(i, KernelPoint(points[i - 1]));
    // False asks for a curve that is not periodic. Neighbouring points closer than the tolerance
    // make the constructor throw, which Compute turns into its own error.
    GeomAPI_Interpolate interpolation(through, false, Coincident);
    interpolation.Perform();
    // A failed interpolation shows here: Curve() throws, and Compute catches it.
    return BRepBuilderAPI_MakeEdge(interpolation.Curve());
  });
}
