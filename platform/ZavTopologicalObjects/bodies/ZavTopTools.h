#pragma once
#include "ZavBody.h"

// Questions about a body that callers ask without knowing what kind of body it is. Null arguments give a neutral
// answer.
class ZavTopTools {
 public:
  // The shell that holds a cell, and how it uses it: surface normal x orientation on the surface x this one points into
  // the material of a solid.
  static ZavShell* GetShell(const ZavBody* body, const ZavCell* cell, short* orientation = nullptr);
  static ZavShell* GetShell(const ZavFace* face, const ZavBody* body) { return GetShell(body, face); }
  // At most `most` faces of the shell around an edge; one on a free border. Gives their number.
  static int GetBnddFacesOnShell(const ZavEdge* edge, const ZavShell* shell, const ZavBody* body, int most,
                                 ZavListPtrZavFace& faces);
  static void GetAllEdges(const ZavFace* face, ZavListPtrZavEdge& edges);
  static double CalcLength(const ZavEdge* edge, int = 1) { return edge ? edge->GetLength() : 0; }
  // False for a body with faceted faces, whose points are known but not their surface.
  static bool IsAHoxExactTopology(const ZavBody* body);
};
