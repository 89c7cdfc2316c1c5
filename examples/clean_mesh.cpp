// Cleans a solid that was converted from a mesh: pieces of one surface become one face, and round faces touch their
// neighbours again. Triangles on one plane become one face, too.
//
//   clean_mesh [FILE [OUT]]     .step, .stp or .brep; without FILE, a built-in solid

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "SolidFiles.h"
#include "ZavHoxOutput.h"
#include "ZavTopData.h"
#include "ZavTopOpInError.h"
#include "ZavTopRenovateMeshBRep.h"

static ZavBody* BlockInPieces(ZavGeoFactory& factory) {
  const TopoDS_Shape left = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(60, 60, 40)).Solid();
  const TopoDS_Shape right = BRepPrimAPI_MakeBox(gp_Pnt(60, 0, 0), gp_Pnt(100, 60, 40)).Solid();
  return ZavSolidBodyOf(factory, BRepAlgoAPI_Fuse(left, WithRoundEdge(right, 100, 0, 5)).Shape());
}

int main(int count, char** words) try {
  setenv("ZavRMB_Enabled", "Yes", 1);  // it runs only for who asks for it
  const ZavHoxOutputCapture quiet;
  ZavGeoFactory factory;
  const ZavTopData data;
  ZavBody* const body = count > 1 ? ReadSolid(factory, words[1]) : BlockInPieces(factory);
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);

  const std::unique_ptr<ZavTopRenovateMeshBRep> renovation(ZavCreateTopRenovateMeshBRep(&factory, &data, body));
  renovation->SetShell(body->GetShell(faces[1]));
  renovation->SetMode(ZavRmbMode_Renovation);
  const auto isRound = [](ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder; };
  if (std::any_of(faces.begin(), faces.end(), isRound)) renovation->SetAdjustMode(ZavRmbAdjustMode_ByLevel);
  if (renovation->Run() != 0) return std::fprintf(stderr, "the solid cannot be cleaned\n"), 1;

  const ZavBody* const clean = renovation->GetResult();
  std::printf("%d faces became %d\n", faces.Size(), clean->GetNbCells(2));
  if (const auto warning = renovation->GetWarning())
    std::printf("%s of them should be joined, but stay in pieces\n", warning->GetParameters().front().c_str());
  if (count > 2) WriteSolid(*clean, words[2]);
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
