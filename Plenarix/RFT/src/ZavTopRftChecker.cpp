/*
 * Compares three states of a body: before a feature is taken off, without it, and with it put on
 * again. Check accepts the rebuilt body by volume first, then by number of faces. Identify gives
 * the feature's persistent faces their representation among the faces that the rebuild made.
 */
#include "ZavTopRftChecker.h"

#include <algorithm>
#include <cmath>

#include "ZavBodiesMapping.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavTopRftContainer.h"

void ZavTopRftChecker::Identify(const ZavPstFeatSpec& feature) const {
  ZavPersistentCellInfra& infra = GetContainer().GetPersistentCellInfra();
  ZavListPtrZavCell all, made;
  _Again->GetBody()->GetAllCells(2, all);
  for (ZavCell* face : all) {
    if (_Without->Contains(face)) continue;
    ZavListPtrZavCell origins;
    infra.GetCellImages(face, _Again, _Without, origins);
    // No origin in the body without the feature means that the rebuild made this face.
    if (origins.IsEmpty()) made.Append(face);
  }
  if (made.IsEmpty()) return;
  const auto mapping = ZavCreateBodiesMapping(_Before->GetBody(), _Again->GetBody());
  // With only these as targets, an identity cannot land on a face that was there without the
  // feature.
  mapping->SetTargets(made);
  ZavListPtrZavPersistentFace identities;
  feature.GetFeatureFaces(identities);
  for (ZavPersistentFace* identity : identities) {
    ZavListPtrZavFace then;
    ZavListPtrZavCell now;
    infra.GetPersistentFaceRepresentation(identity, _Before, then);
    for (ZavFace* face : then) {
      ZavListPtrZavCell images;
      mapping->GetNearestImages(face, images);
      now.AppendIfAbsent(images);
    }
    infra.SetRepresentationOfPersistentCellInContainerFromList(identity, _Again, now);
  }
}

// What goes on over an edge on the same surface is one face: taking a feature off can join the pieces beside it.
static int CountWhole(const ZavBody& body) {
  ZavListPtrZavFace left, whole;
  body.GetAllFaces(left);
  int count = 0;
  for (; !left.IsEmpty(); ++count) {
    ZavRiloShapeSelectFaces(&body, {left[1]}, ZavRiloShapeSelectFacePropagateMode::SameSurface, whole);
    // Each round must take out at least its starting face, or the loop would not end.
    left = left.Difference(whole);
  }
  return count;
}

bool ZavTopRftChecker::Check() const {
  // Fillets that come off together may differ a little in radius.
  constexpr double ShareOfFeature = 0.01, ShareOfBody = 1e-4, Rounding = 1e-9;
  const double before = _Before->GetBody()->GetVolume();
  const double feature = std::abs(_Without->GetBody()->GetVolume() - before);
  const double difference = std::abs(_Again->GetBody()->GetVolume() - before);
  // The smaller share decides: for a body of 1000000 and a feature of 500 that is min(5, 100),
  // plus 0.001 for rounding, so 5.001 passes.
  if (difference > std::min(ShareOfFeature * feature, ShareOfBody * before) + Rounding * before) return false;

  ZavListPtrZavFace wanted, there;
  _Before->GetBody()->GetAllFaces(wanted), _Again->GetBody()->GetAllFaces(there);
  return wanted.Size() == there.Size() || CountWhole(*_Before->GetBody()) == CountWhole(*_Again->GetBody());
}
