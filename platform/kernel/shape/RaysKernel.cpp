#include "RaysKernel.h"

#include <GeomAdaptor_Curve.hxx>
#include <Geom_Line.hxx>
#include <algorithm>

std::vector<double> Rays::Cross(const gp_Lin& line, double from, double to) {
  constexpr double Same = 1e-6;  // both faces answer for a place on their edge
  std::vector<double> places;
  if (!(from < to)) return places;
  for (_Faces.Init(GeomAdaptor_Curve(new Geom_Line(line), from, to)); _Faces.More(); _Faces.Next())
    places.push_back(_Faces.W());
  std::sort(places.begin(), places.end());
  places.erase(std::unique(places.begin(), places.end(), [](double a, double b) { return b - a <= Same; }),
               places.end());
  return places;
}
