/*
 * Answers questions about the shells, faces and edges of a body, with a neutral result for null
 * arguments.
 */
#include "ZavTopTools.h"

#include "ZavHoxnull.h"

ZavShell* ZavTopTools::GetShell(const ZavBody* body, const ZavCell* cell, short* orientation) {
  if (body && cell) return body->GetShell(cell, orientation);
  ZavHoxnull();
  if (orientation) *orientation = 0;
  return nullptr;
}

int ZavTopTools::GetBnddFacesOnShell(const ZavEdge* edge, const ZavShell* shell, const ZavBody* body, int most,
                                     ZavListPtrZavFace& faces) {
  if (!edge || !shell || !body) return ZavHoxnull(), 0;
  ZavListPtrZavFace around;
  body->GetBnddFaces(edge, around);
  int count = 0;
  for (ZavFace* face : around) {
    if (count == most) break;
    // Faces that the shell does not use have orientation 0. They are skipped without counting, so
    // they do not use up the allowance.
    if (!shell->GetOrientation(face)) continue;
    faces.Append(face);
    ++count;
  }
  return count;
}

void ZavTopTools::GetAllEdges(const ZavFace* face, ZavListPtrZavEdge& edges) {
  if (!face) return ZavHoxnull();
  for (int loop = 1; loop <= face->GetNbLoops(); ++loop) face->GetLoopEdges(loop, edges);
}

bool ZavTopTools::IsAHoxExactTopology(const ZavBody* body) {
  // One face without a surface settles the answer; a body without faces counts as exact.
  if (!body) return false;
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  for (const ZavFace* face : faces)
    if (!face->GetSurface()) return false;
  return true;
}
