/*
 * Wraps a recognised body in a ribbon container and lets callers find faces, edges and bones by a
 * point in space. The constructor ties body, context and container together. Ribbons exist once
 * BuildRibbons has run, while faces and edges are fetched or created at lookup.
 */
#pragma once
#include <memory>

#include "RecognisedScene.h"
#include "ZavRfoContainer.h"
#include "ZavRfoLists.h"
#include "ZavRibBone.h"
#include "ZavRibCtxt.h"
#include "ZavRibJoin.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRibWir.h"

// A model of a recognised body, with all its ribbons when asked for.
class RibbonModel {
 public:
  explicit RibbonModel(RecognisedScene& scene, ZavBody* recognised)
      : body(recognised),
        context(GetHoxLevel(&scene.configuration)),
        container(&scene.factory, &scene.topData, recognised->GetLiveBody(), ShellOf(recognised)) {
    // The container gets the address of a member declared before it, so the context is destroyed
    // after the container; keep that order.
    container.SetContext(&context);
  }

  void BuildRibbons() {
    ZavListPtrZavDeclarativeManifold features;
    body->GetLiveBody()->GetDeclarativeManifolds(features);
    for (ZavDeclarativeManifold* feature : features) {
      if (ZavBoneFillet* fillet = feature->GetAsBoneFillet()) container.CreateBone()->SetBoneFillet(fillet);
      if (ZavJointFillet* fillet = feature->GetAsJointFillet()) container.CreateJoin()->SetJointFillet(fillet);
    }
    // Creating, initialising and building are separate passes, so no ribbon is built while a
    // neighbour is still missing. Ribbons count from 1.
    for (int i = 1; i <= container.GetNbRibbons(); ++i)
      container.GetRibbon(i)->SetInput(true), container.GetRibbon(i)->Init();
    for (int i = 1; i <= container.GetNbRibbons(); ++i) container.GetRibbon(i)->Build();
  }

  ZavTopRfoFac* FacAt(const ZavMathPoint& at) {
    ZavTopRfoFac* face = container.GetOrCreateFac(FaceAt(body, at));
    if (!face->AreEdgesBuilt()) face->BuildEdges();
    return face;
  }
  ZavTopRfoEdg* EdgAt(const ZavMathPoint& at) {
    ZavTopRfoEdg* edge = container.GetOrCreateEdg(EdgeNear(body, at));
    edge->BuildVertices(), edge->BuildFaces();
    return edge;
  }
  // Null means either that the face has no ribbon or that its ribbon is not a bone.
  ZavRfoBone* BoneAt(const ZavMathPoint& at) {
    ZavRfoRibbon* ribbon = FacAt(at)->GetRibbon();
    return ribbon ? ribbon->CastToBone() : nullptr;
  }

  ZavBody* body;
  ZavRfoCtxt context;
  ZavRfoContainer container;

 private:
  // Takes the shell of the first face, so the body needs at least one.
  static ZavDomain* ShellOf(const ZavBody* body) {
    ZavListPtrZavFace faces;
    body->GetAllFaces(faces);
    return body->GetShell(faces[1]);
  }
};
