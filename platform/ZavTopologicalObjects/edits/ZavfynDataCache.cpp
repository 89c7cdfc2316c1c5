/*
 * Goes through the listed bodies in order for each question, without an index.
 */
#include "ZavfynDataCache.h"

ZavBody* ZavfynDataCache::GetBody(const ZavCell* cell) const {
  for (ZavBody* body : _Bodies)
    if (body && body->Contains(cell)) return body;
  return nullptr;
}

void ZavfynDataCache::GetFaceList(const ZavEdge* edge, ZavListPtrZavFace& faces) const {
  // An edge that no listed body holds leaves the faces as they were.
  if (const ZavBody* body = GetBody(edge)) body->GetBnddFaces(edge, faces);
}
