#pragma once
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "ZavListPtr.h"
#include "ZavMathAxis.h"
#include "ZavMathCircle.h"
#include "ZavMathPlane.h"
#include "ZavTolerance.h"

class ZavBody;
class ZavCurve;
class ZavDomain;
class ZavEdge;
class ZavFace;
class ZavGeometry;
class ZavSurface;
class ZavVertex;
class ZavVolume;

// Creates, owns, finds by tag and removes every geometry, cell and body. They die with it; operators have to go before.
//
//   ZavGeoFactory factory;
//   ZavBody* body = factory.CreateBody("Result");
//   ...
//   factory.Remove(body);  // cells that another body still uses stay
class ZavGeoFactory {
 public:
  explicit ZavGeoFactory(double resolution = ZavResolution);
  ~ZavGeoFactory();
  ZavGeoFactory(const ZavGeoFactory&) = delete;
  ZavGeoFactory& operator=(const ZavGeoFactory&) = delete;

  ZavBody* CreateBody(const std::string& name = "Unknown");
  ZavSurface* CreatePlane(const ZavMathPlane& plane);
  ZavSurface* CreateCylinder(const ZavMathAxis& axis, double radius);
  ZavSurface* CreateCone(const ZavMathAxis& axisAtApex, double halfAngle);
  ZavSurface* CreateSphere(const ZavMathAxis& axis, double radius);
  ZavSurface* CreateTorus(const ZavMathAxis& axis, double majorRadius, double minorRadius);
  ZavCurve* CreateLine(const ZavMathPoint& from, const ZavMathPoint& to);
  ZavCurve* CreateCircle(const ZavMathPlane& plane, double radius);

  // Cells made by hand, for bodies that are put together of domains. Each throws an input error when its parts do not
  // fit together. An edge runs along its curve from `start` to `end`; a face keeps the surface's normal, its outer loop
  // comes first; a volume lies inside its first shell and outside the others.
  //
  //   ZavBody* body = factory.CreateBody();
  //   body->CreateDomain(3)->AddCell(factory.CreateVolume({shell}));
  //   body->Completed();
  ZavVertex* CreateVertex(const ZavMathPoint& point);
  ZavEdge* CreateEdge(const ZavCurve* curve, const ZavVertex* start, const ZavVertex* end);
  ZavFace* CreateFace(const ZavSurface* surface, const std::vector<ZavListPtr<ZavEdge>>& loops);
  ZavVolume* CreateVolume(const ZavListPtr<ZavDomain>& shells);

  // Takes an object out. Of a body goes what no other body uses; cells that go keep their address and tag, so that
  // histories may still name them, but answer no geometry any more. Mode 0 leaves domains and cells usable.
  // Cells of a body and what they lie on stay.
  void Remove(ZavGeometry* object, int mode = 1);

  ZavGeometry* FindByTag(unsigned long tag) const;  // null for tag 0, an unknown one or an object taken out
  template <class T>
  T* FindByTag(unsigned long tag) const {
    return ZavCast<T>(FindByTag(tag));
  }
  void GetBodies(ZavListPtr<ZavBody>& bodies) const;  // appended in order of creation

  const ZavTolerance* GetTolerance() const;
  double GetResolution(int = 0) const;  // lengths below it count as zero
  double GetLength(int = 0) const;      // largest length of a model

  // All bodies with their cells, tags and declarative representations. Reading into a factory that holds something
  // already, or from a damaged stream, throws and leaves the factory as it was. A
  // scale enlarges the features together with the bodies.
  void Write(std::ostream& stream) const;
  void Read(std::istream& stream, double scale = 1);

  struct Kernel;  // interning of the kernel's sub-shapes
  Kernel& GetKernel() const { return *_Kernel; }

 private:
  class Writer;
  class Reader;
  std::unique_ptr<Kernel> _Kernel;
};

ZavGeoFactory* ZavCreateHoxContainer(double resolution = ZavResolution);
void ZavCloseHoxContainer(ZavGeoFactory* factory);
