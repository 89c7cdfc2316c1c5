// Cleans a solid that was converted from a mesh: pieces of one surface become one face, and round faces touch their
// neighbours again. Triangles on one plane become one face, too.
//
//   clean_mesh [FILE [OUT]]     .step, .stp or .brep; without FILE, a built-in solid

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "SolidFiles.h"
#include "ZavDomain.h"
#include "ZavHoxOutput.h"
#include "ZavTopData.h"
#include "ZavTopOpInError.h"
#include "ZavTopRenovateMeshBRep.h"

static ZavBody* BlockInPieces(ZavGeoFactory& factory) {
  const TopoDS_Shape left = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(60, 60, 40)).Solid();
  const TopoDS_Shape right = BRepPrimAPI_MakeBox(gp_Pnt(60, 0, 0), gp_Pnt(100, 60, 40)).Solid();
  return ZavSolidBodyOf(factory, BRepAlgoAPI_Fuse(left, WithRoundEdge(right, 100, 0, 5)).Shape());
}

// A hollow solid has a skin inside, too.
static ZavListPtr<ZavDomain> ShellsOf(const ZavBody& body) {
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  ZavListPtr<ZavDomain> shells;
  for (ZavFace* face : faces)
    if (shells.IsEmpty() || !shells[shells.Size()]->Contains(face)) shells.AppendIfAbsent(body.GetShell(face));
  return shells;
}

static ZavBody* Cleaned(ZavGeoFactory& factory, ZavBody* body, ZavDomain* shell) {
  const ZavTopData data;
  const std::unique_ptr<ZavTopRenovateMeshBRep> renovation(ZavCreateTopRenovateMeshBRep(&factory, &data, body));
  renovation->SetShell(shell);
  renovation->SetMode(ZavRmbMode_Renovation);
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  const auto isRound = [](ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder; };
  if (std::any_of(faces.begin(), faces.end(), isRound)) renovation->SetAdjustMode(ZavRmbAdjustMode_ByLevel);
  if (renovation->Run() != 0) throw std::runtime_error("the solid cannot be cleaned");
  if (const auto warning = renovation->GetWarning())
    std::printf("%s faces should be joined, but stay in pieces\n", warning->GetParameters().front().c_str());
  return renovation->GetResult();
}

int main(int count, char** words) try {
  setenv("ZavRMB_Enabled", "Yes", 1);  // it runs only for who asks for it
  const ZavHoxOutputCapture quiet;
  ZavGeoFactory factory;
  ZavBody* const body = count > 1 ? ReadSolid(factory, words[1]) : BlockInPieces(factory);
  ZavBody* clean = body;
  for (int i = 1; i <= ShellsOf(*body).Size(); ++i) clean = Cleaned(factory, clean, ShellsOf(*clean)[i]);
  std::printf("%d faces became %d\n", body->GetNbCells(2), clean->GetNbCells(2));
  if (count > 2) WriteSolid(*clean, words[2]);
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
