/*
 * Copies the collected objects with one transformation and journals each copy against its
 * original. Bodies go through the body utility, which is handed the cell journal; surfaces and
 * curves are transformed in the kernel and wrapped by the factory. Add comes first, then Run, then
 * ReadImage.
 */
#include "ZavTransfoManager.h"

#include "ZavGeoFactoryKernel.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"
#include "ZavfynBodyUtil.h"

int ZavTransfoManager::Run() {
  const gp_Trsf move = KernelTransformation(_Transformation);
  auto& factory = _Factory->GetKernel();
  for (ZavGeometry* object : _Objects) {
    ZavGeometry* image = nullptr;
    if (const ZavBody* body = ZavCast<ZavBody>(object))
      image = ZavfynBodyUtil::TransformBody(body, _Transformation, _Factory, &_Cells);
    else if (const ZavSurface* surface = ZavCast<ZavSurface>(object))
      image = factory.NewSurface(Handle(Geom_Surface)::DownCast(surface->GetKernel().surface->Transformed(move)));
    else if (const ZavCurve* curve = ZavCast<ZavCurve>(object))
      image = factory.NewCurve(Handle(Geom_Curve)::DownCast(curve->GetKernel().curve->Transformed(move)));
    // An object of another kind also ends here. Images reported before it stay readable, and the
    // list keeps its objects.
    if (!image) return 1;
    _Others.ReportModification(object, image);
  }
  // A further Run copies only what is added after this.
  _Objects.RemoveAll();
  return 0;
}

ZavGeometry* ZavTransfoManager::ReadImage(ZavGeometry* object) const {
  for (const ZavHoxJournalList* journal : {&_Others, &_Cells}) {
    ZavListPtrZavGeometry images;
    journal->FindLasts(object, images);
    // Lists count from 1, so this is the first image.
    if (!images.IsEmpty()) return images[1];
  }
  return nullptr;
}
