/*
 * Fills in a meeting by matching the two faces of an edge to the two bundles and looking up the
 * ribbon on each face.
 */
#include "ZavRibMeeting.h"

#include <utility>

#include "ZavRibBFil.h"
#include "ZavTopRibEdg.h"

bool ZavRibMeeting::Find(ZavRibBFil* first, ZavRibBFil* second, ZavTopRibEdg* at) {
  bundleA = first, bundleB = second, edge = at;
  if (edge->GetNbFaces() != 2) edge->ThrowBadTopology();
  faceA = edge->GetFace(1), faceB = edge->GetFace(2);
  if (!bundleA->SkinContainsFace(faceA)) std::swap(faceA, faceB);
  // After the possible swap, each bundle must hold its own face.
  if (!bundleA->SkinContainsFace(faceA) || !bundleB->SkinContainsFace(faceB)) edge->ThrowBadTopology();
  a = bundleA->GetBoneOnFace(faceA), b = bundleB->GetBoneOnFace(faceB);
  return a && b;
}
