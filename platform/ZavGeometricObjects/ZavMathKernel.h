#pragma once
// Points, vectors, frames and transformations on their way to the kernel and back.

#include <Bnd_Box.hxx>
#include <gp_Ax3.hxx>
#include <gp_Trsf.hxx>

#include "ZavMathBox.h"
#include "ZavMathPlane.h"
#include "ZavMathTransformation.h"

inline gp_Pnt KernelPoint(const ZavMathPoint& point) {
  return {point.GetX(), point.GetY(), point.GetZ()};
}
inline gp_Vec KernelVector(const ZavMathVector& vector) {
  return {vector.GetX(), vector.GetY(), vector.GetZ()};
}

inline gp_Ax3 KernelAxes(const ZavMathAxis& axis) {
  gp_Ax3 axes(KernelPoint(axis.GetOrigin()), KernelVector(axis.GetThirdDirection()),
              KernelVector(axis.GetFirstDirection()));
  if (!axis.IsDirect()) axes.YReverse();
  return axes;
}
inline gp_Ax3 KernelAxes(const ZavMathPlane& plane) {
  return KernelAxes(plane.GetAxis());
}

// Isometries, mirrors and uniform scalings; throws an input error for anything else.
gp_Trsf KernelTransformation(const ZavMathTransformation& transformation);

inline ZavMathPoint FromKernel(const gp_Pnt& point) {
  return {point.X(), point.Y(), point.Z()};
}
inline ZavMathVector FromKernel(const gp_Vec& vector) {
  return {vector.X(), vector.Y(), vector.Z()};
}

inline ZavMathAxis FromKernel(const gp_Ax3& axes) {
  return {FromKernel(axes.Location()), FromKernel(gp_Vec(axes.XDirection())), FromKernel(gp_Vec(axes.YDirection())),
          FromKernel(gp_Vec(axes.Direction()))};
}
// Keeps the normal, also of a left-handed frame.
inline ZavMathPlane PlaneFromKernel(const gp_Ax3& axes) {
  const gp_Vec first = axes.XDirection();
  return {FromKernel(axes.Location()), FromKernel(first), FromKernel(gp_Vec(axes.Direction()).Crossed(first))};
}

inline ZavMathBox FromKernel(const Bnd_Box& box) {
  if (box.IsVoid()) return {};
  return {FromKernel(box.CornerMin()), FromKernel(box.CornerMax())};
}
