/*
 * Leads from faces and cell manifolds to the features they belong to, and from features to the
 * faces around them. A cell manifold names its feature itself, while a cell is looked up in the
 * live body. The ribbon queries build on this: they step over fillets and chamfers to the faces
 * these rest on, and the path query intersects two such neighbourhoods. Results are appended to
 * the caller's lists.
 */
#include "ZavFeaturesOfFaces.h"

#include "CellSets.h"
#include "ZavCellLists.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellsAround.h"
#include "ZavLiveBody.h"

using namespace CellSets;

void ZavFeaturesOfFaces::GetDeclManifolds(const ZavListPtrZavGeometry& objects, const ZavLiveBody* liveBody,
                                          ZavListPtrZavDeclarativeManifold& features) {
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavGeometry* object : objects) {
    if (const auto* manifold = ZavCast<ZavCellManifold>(object)) append(manifold->GetDeclarativeManifold());
    // Without a live body cells are passed over, while cell manifolds still give their features.
    if (const auto* cell = ZavCast<ZavCell>(object); cell && liveBody) append(liveBody->GetDeclarativeManifold(cell));
  }
}

void ZavFeaturesOfFaces::GetContManifolds(const ZavListPtrZavCellManifold& manifolds,
                                          ZavListPtrZavDeclarativeManifold& features) {
  ZavListPtrZavDeclarativeManifold all;
  // Cell manifolds need no live body to find their features, hence the null.
  GetDeclManifolds(manifolds, nullptr, all);
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavDeclarativeManifold* feature : all)
    if (feature->IsContextual()) append(feature);
}

// Searches backwards: it goes through all features of the live body and keeps those whose context
// names one of the manifolds. The cost therefore grows with the body, not with the list given.
void ZavFeaturesOfFaces::GetDependencies(const ZavListPtrZavCellManifold& manifolds, const ZavLiveBody* liveBody,
                                         ZavListPtrZavDeclarativeManifold& features) {
  ZavListPtrZavDeclarativeManifold all;
  if (liveBody) liveBody->GetDeclarativeManifolds(all);
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavDeclarativeManifold* feature : all) {
    // Declared inside the loop, since a context left from the feature before would make this one
    // match wrongly.
    ZavListPtrZavCellManifold context;
    feature->GetContextCellManifolds(context);
    if (ZavCellLists::HaveCommonElements(context, manifolds)) append(feature);
  }
}

void ZavFeaturesOfFaces::SortManifolds(const ZavListPtrZavManifold& manifolds,
                                       ZavListPtrZavDeclarativeManifold& features,
                                       ZavListPtr<ZavCellManifoldGroup>& groups) {
  Appender<ZavDeclarativeManifold> appendFeature(features);
  Appender<ZavCellManifoldGroup> appendGroup(groups);
  // Each manifold is offered to both lists, and the cast gives null for the wrong kind. The split
  // holds only as long as Appender drops null.
  for (ZavManifold* manifold : manifolds) {
    appendFeature(ZavCast<ZavDeclarativeManifold>(manifold));
    appendGroup(ZavCast<ZavCellManifoldGroup>(manifold));
  }
}

namespace {

// Keeps the order of the manifolds, not of the kinds, and skips null entries.
void KeepKinds(const ZavListPtrZavManifold& manifolds, std::initializer_list<int> kinds,
               ZavListPtrZavDeclarativeManifold& features) {
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavManifold* manifold : manifolds)
    for (const int kind : kinds)
      if (manifold && manifold->IsATypeOf(kind)) append(ZavCast<ZavDeclarativeManifold>(manifold));
}

}  // namespace

void ZavFeaturesOfFaces::GetFilletsManifold(const ZavListPtrZavManifold& manifolds,
                                            ZavListPtrZavDeclarativeManifold& fillets) {
  // ribbonOf below lists the same fillet types: a further type has to be added in both places.
  KeepKinds(manifolds, {ZavTypeId_BoneFillet, ZavTypeId_JointFillet}, fillets);
}
void ZavFeaturesOfFaces::GetChamfersManifold(const ZavListPtrZavManifold& manifolds,
                                             ZavListPtrZavDeclarativeManifold& chamfers) {
  KeepKinds(manifolds, {ZavTypeId_BoneChamfer}, chamfers);
}
void ZavFeaturesOfFaces::GetDraftsManifold(const ZavListPtrZavManifold& manifolds,
                                           ZavListPtrZavDeclarativeManifold& drafts) {
  KeepKinds(manifolds, {ZavTypeId_DraftManifold}, drafts);
}

// Connects the faces of all manifolds together first, then hands each manifold to a set of faces.
// A manifold without faces lands in no group.
void ZavFeaturesOfFaces::GetGroupsOfConnexCellManifolds(const ZavListPtrZavCellManifold& manifolds,
                                                        std::vector<ZavListPtrZavCellManifold>& groups) {
  ZavListPtrZavFace faces;
  ZavCellLists::GetFaces(manifolds, faces);
  for (const ZavListPtrZavFace& set : GroupsOf(faces)) {
    const ZavFaceHashTable members(set);
    ZavListPtrZavCellManifold group;
    for (ZavCellManifold* manifold : manifolds) {
      ZavListPtrZavFace own;
      ZavCellLists::GetFaces({manifold}, own);
      // The pieces of one manifold need not touch each other: it goes where its first face is.
      if (!own.IsEmpty() && members.Contains(own[1])) group.AppendIfAbsent(manifold);
    }
    // A set can stay without a manifold. If M has the separate faces 1 and 5, and the sets are {1,
    // 2} and {5}, M goes to the first, and the second is dropped unless another manifold starts
    // there.
    if (!group.IsEmpty()) groups.push_back(group);
  }
}

void ZavFeaturesOfFaces::ExtendTroughDeclarativeManifolds(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                                          ZavListPtrZavFace& extended) {
  ZavListPtrZavDeclarativeManifold features;
  GetDeclManifolds(faces, liveBody, features);
  // The faces go in themselves first, so that those without a feature are kept too.
  AppendOnce<ZavFace>(extended, faces);
  ZavCellLists::GetFaces(features, extended);
}

// Goes one step over a ribbon. With a fillet F between A and B, starting from A finds F as
// adjacent; F rests on A and B, so B becomes the neighbour and F goes to `ribbons`.
void ZavFeaturesOfFaces::GetNeighboorFaceListThrowRibbons(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                                          ZavListPtrZavFace& neighbours, ZavListPtrZavFace* ribbons) {
  if (!liveBody) return;
  // Gives the feature of a face only if it is a fillet or chamfer, and null for other features and
  // plain faces alike.
  const auto ribbonOf = [&](const ZavFace* face) -> const ZavDeclarativeManifold* {
    const ZavDeclarativeManifold* feature = liveBody->GetDeclarativeManifold(face);
    const bool is = feature && (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_JointFillet) ||
                                feature->IsATypeOf(ZavTypeId_BoneChamfer));
    return is ? feature : nullptr;
  };
  ZavListPtrZavFace adjacent;
  ZavCellsAround::GetAdjacentFaces(ZavListPtrZavCell(faces), liveBody->GetBody(), adjacent);
  Appender<ZavFace> append(neighbours);
  // A ribbon rests on both its sides, so its supports include the faces it was reached from; these
  // must not come back as neighbours.
  append.Ignore(faces);
  for (ZavFace* face : adjacent) {
    const ZavDeclarativeManifold* ribbon = ribbonOf(face);
    if (!ribbon) {
      append(face);
      continue;
    }
    // Noted before the supports are looked up, so a corner that leads to no neighbour is still
    // listed.
    if (ribbons) ribbons->AppendIfAbsent(face);
    // What it rests on, on both sides; a corner rests on ribbons only.
    ZavListPtrZavCellManifold context;
    ZavListPtrZavFace supports;
    ribbon->GetContextCellManifolds(context);
    ZavCellLists::GetFaces(context, supports);
    for (ZavFace* support : supports)
      if (!ribbonOf(support)) append(support);
  }
}

// With A and C joined by one fillet and C and B by another, both A and B have C as neighbour, and
// the path is C. The starting faces are ignored on their own side, so no face of `from` or `to` is
// in the path, even where the sets touch. Without a live body both sides are empty and nothing is
// added.
void ZavFeaturesOfFaces::GetPathFaceListThrowRibbons(const ZavListPtrZavFace& from, const ZavListPtrZavFace& to,
                                                     const ZavLiveBody* liveBody, ZavListPtrZavFace& path) {
  ZavListPtrZavFace besideFrom, besideTo;
  GetNeighboorFaceListThrowRibbons(from, liveBody, besideFrom);
  GetNeighboorFaceListThrowRibbons(to, liveBody, besideTo);
  path.AppendIfAbsent(besideFrom.Intersection(besideTo));
}
