#pragma once
#include <GeomAdaptor_Surface.hxx>

#include "EditEffort.h"

inline namespace kernel {

// For searches of the kernel that cannot be asked to stop: where free forms lie almost on each other, it follows lines
// of a hundred thousand points, for half a minute. What such a search works is counted by the points that it asks for,
// and ends it with a KernelFailure when the effort is spent. The average has been counted before (`WorkCosts.h`): only
// what goes far beyond that counts here.
class CountedSurface : public GeomAdaptor_Surface {
 public:
  using GeomAdaptor_Surface::GeomAdaptor_Surface;

  gp_Pnt Value(double u, double v) const override {
    Count();
    return GeomAdaptor_Surface::Value(u, v);
  }
  void D0(double u, double v, gp_Pnt& point) const override {
    Count();
    GeomAdaptor_Surface::D0(u, v, point);
  }
  void D1(double u, double v, gp_Pnt& point, gp_Vec& alongU, gp_Vec& alongV) const override {
    Count();
    GeomAdaptor_Surface::D1(u, v, point, alongU, alongV);
  }
  void D2(double u, double v, gp_Pnt& point, gp_Vec& alongU, gp_Vec& alongV, gp_Vec& bendU, gp_Vec& bendV,
          gp_Vec& twist) const override {
    Count();
    GeomAdaptor_Surface::D2(u, v, point, alongU, alongV, bendU, bendV, twist);
  }

 private:
  void Count() const {
    constexpr int Usual = 30000, Some = 1000;
    constexpr double CostOfPoint = 6e-7;
    if (++_Points <= Usual || _Points % Some != 0) return;
    EditEffort::Spend(Some * CostOfPoint);
    EditEffort::RefuseWhenSpent();
  }
  mutable int _Points = 0;
};

}  // namespace kernel
