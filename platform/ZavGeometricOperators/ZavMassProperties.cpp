/*
 * Measures curves, faces and bodies with the kernel. Lengths are computed at each call from the
 * curve that is referred to, so the curve must outlive the object. Areas, volumes, centres and
 * inertia are computed once, in the constructor, and do not follow later changes of the shape.
 */
#include "ZavMassProperties.h"

#include <GCPnts_AbscissaPoint.hxx>
#include <GeomAdaptor_Curve.hxx>

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavHoxnull.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

double ZavMassProperties1D::GetLength(double from, double to) const {
  const double length = GCPnts_AbscissaPoint::Length(GeomAdaptor_Curve(_Curve.GetKernel().curve), from, to);
  // The kernel's length has no sign, so the order of the parameters supplies it: from 5 to 2 on a
  // straight line of unit speed gives -3.
  return to < from ? -length : length;
}

// A negative length walks back from `from`.
double ZavMassProperties1D::GetParamAtLength(double from, double length) const {
  return GCPnts_AbscissaPoint(GeomAdaptor_Curve(_Curve.GetKernel().curve), length, from).Parameter();
}

static ZavMath3x3Matrix FromKernel(const gp_Mat& m) {
  return {FromKernel(gp_Vec(m.Column(1))), FromKernel(gp_Vec(m.Column(2))), FromKernel(gp_Vec(m.Column(3)))};
}

ZavMassProperties3D::ZavMassProperties3D(const ZavBody& body) {
  if (ZavShapeOf(body).IsNull()) return;
  // Centre and inertia come from this one measure, of the volume for a solid and of the area for a
  // skin, whereas the area is summed over the faces in both cases.
  const Measure main = (body.IsVolumic() ? MeasureVolume : MeasureArea)(ZavShapeOf(body));
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  for (const ZavFace* face : faces) _Area += face->GetArea();  // each is measured only once
  _Volume = body.IsVolumic() ? main.amount : 0;
  _Center = FromKernel(main.centre);
  _Inertia = FromKernel(main.inertia);
}

ZavMassProperties3D::ZavMassProperties3D(const ZavFace& face) {
  if (!face.IsAlive()) return;
  const Measure area = MeasureArea(ZavShapeOf(face));
  _Area = area.amount;
  _Center = FromKernel(area.centre);
  _Inertia = FromKernel(area.inertia);
}

template <class Properties, class T>
static std::unique_ptr<Properties> Create(const T* of) {
  if (of) return std::make_unique<Properties>(*of);
  ZavHoxnull();
  return nullptr;
}

std::unique_ptr<ZavMassProperties1D> ZavDynCreateMassProperties1D(const ZavSoftwareConfiguration*,
                                                                  const ZavCurve* curve) {
  return Create<ZavMassProperties1D>(curve);
}
std::unique_ptr<ZavMassProperties3D> ZavDynCreateMassProperties3D(const ZavTopData*, const ZavBody* body) {
  return Create<ZavMassProperties3D>(body);
}
std::unique_ptr<ZavMassProperties3D> ZavDynCreateMassProperties3D(const ZavTopData*, const ZavFace* face) {
  return Create<ZavMassProperties3D>(face);
}
