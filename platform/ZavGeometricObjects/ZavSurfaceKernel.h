/*
 * Hold the Open CASCADE geometry of a surface or curve next to a slot for its recognised form.
 */
#pragma once
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <optional>

#include "SurfaceFormKernel.h"
#include "ZavCurve.h"
#include "ZavSurface.h"

struct ZavSurface::Kernel {
  explicit Kernel(const Handle(Geom_Surface) & of) : surface(of) {}
  const SurfaceForm& GetForm() const;  // sees through free-form surfaces

  Handle(Geom_Surface) surface;
  // Empty until GetForm first runs and not refreshed afterwards, so the surface must not be
  // replaced once this is filled.
  mutable std::optional<SurfaceForm> form;
};

struct ZavCurve::Kernel {
  explicit Kernel(const Handle(Geom_Curve) & of) : curve(of) {}
  const CurveForm& GetForm() const;

  Handle(Geom_Curve) curve;
  mutable std::optional<CurveForm> form;
};
