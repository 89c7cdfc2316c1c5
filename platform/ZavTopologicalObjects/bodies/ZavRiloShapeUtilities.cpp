/*
 * Finds the lump around a volume, assembles bodies from existing domains, and finds the faces that
 * a wire lies on. Merging collects the domains of the bodies and passes them on with the bodies as
 * sources.
 */
#include "ZavRiloShapeUtilities.h"

#include <algorithm>

#include "CellSets.h"
#include "ZavCellManifoldsManager.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavfynBodyUtil.h"

using namespace CellSets;

using Utilities = ZavRiloShapeUtilities;

ZavDomain* Utilities::GetLumpDomainFromVolume(const ZavVolume* volume, const ZavBody* body) {
  for (int i = 1; body && i <= body->GetNbDomains(); ++i)
    if (body->GetDomain(i)->IsLump() && body->GetDomain(i)->Contains(volume)) return body->GetDomain(i);
  return nullptr;
}

ZavBody* Utilities::CreateNewBodyByMergingBodyList(const ZavListPtrZavBody& bodies) {
  ZavListPtrZavDomain domains;
  for (const ZavBody* body : bodies) ZavfynBodyUtil::GetAllDomains(body, domains);
  return CreateNewBodyWithDomainList(domains, bodies);
}

ZavBody* Utilities::CreateNewBodyWithDomainList(const ZavListPtrZavDomain& domains, const ZavListPtrZavBody& from) {
  if (domains.IsEmpty()) return nullptr;
  ZavBody* body = ZavfynBodyUtil::CreateBodyWithDomains(domains, domains[1]->GetFactory());
  // Manifolds are carried over only if at least one source has a live body; otherwise the new body
  // is returned as assembled.
  if (std::any_of(from.begin(), from.end(), ZavLiveBody::GetLiveBody))
    ZavCellManifoldsManager(body, from).CreateImageManifolds();
  return body;
}

void Utilities::GetLyingOnFacesFromWire(const ZavWire* wire, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (!wire || !body) return;
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Appender<ZavFace> append(faces);
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    const ZavEdge* edge = ZavCast<ZavEdge>(wire->GetCell(i));
    if (!edge) continue;
    const ZavMathPoint middle = edge->GetMiddlePoint();
    // An edge is represented by its middle point alone, so its ends may lie elsewhere. The box
    // test comes first to spare most faces the costlier location.
    for (ZavFace* face : all)
      if (face->GetBoundingBox().IsContaining(middle) && face->Locate(middle) <= 0) append(face);
  }
}
