// Moves a face of a solid through interfaces alone. The program is linked to the platform library only, and loads the
// operators by name.

#include <dlfcn.h>

#include <BRepPrimAPI_MakeBox.hxx>
#include <iostream>

#include "ZavBodyKernel.h"
#include "ZavFillDictionary.h"
#include "ZavIPJexDeclOpeItfBldr.h"
#include "ZavIPRiloShapeTransformFaceOpe.h"
#include "ZavMathBox.h"
#include "ZavTopData.h"

int main() {
  void* found = nullptr;
  if (!dlopen("libPlenarix.so", RTLD_NOW)) return std::cerr << dlerror() << "\n", 1;
  if (FAILED(ZavFillDictionary::Create("ZavHoxObjectBuilder", IID_ZavIPJexDeclOpeItfBldr, &found))) return 1;
  const auto builder = SharedPtr<ZavIPJexDeclOpeItfBldr>::Take(static_cast<ZavIPJexDeclOpeItfBldr*>(found));

  const ZavTopData data;
  ZavGeoFactory factory;
  ZavBody* body = ZavBodyOf(factory, BRepPrimAPI_MakeBox(100, 60, 40).Solid());
  ZavListPtrZavFace faces, right;
  body->GetAllFaces(faces);
  for (ZavFace* face : faces)
    if (face->GetBoundingBox().GetLowLimit().GetX() > 99) right.Append(face);

  const ZavMathTransformation outwards(ZavMathVector(10, 0, 0));
  ZavIPRiloShapeTransformFaceOpe* move =
      builder->CreateRiloShapeTransformFaceOpe(&factory, &data, body, right, outwards);
  const int status = move->Run();
  if (status == 0) std::cout << "now " << move->GetResult()->GetBoundingBox().GetExtents().GetX() << " wide\n";
  move->Release();
  return status;
}
