#pragma once
#include "ZavfynDftrWorkBody.h"

// Tidies the bodies of a run. Each operation gives a new body, or null when it has nothing to do or cannot do it.
class ZavfynDftrHealingUtil {
 public:
  using WorkBody = ZavfynDftrWorkBody;

  // --- Voids ----------------------------------------------------------------------------------------------------
  // A void whose skin has less than half the faces of the outer one is put aside: nothing that a run takes off lies on
  // it. Notes every inner skin as a secondary domain, but for those that were picked. Without `putsAside` it only does
  // that.
  static ZavPersistentBody* CleanInputBody(ZavfynDefeatureContext& context, ZavPersistentBody* input,
                                           const ZavListPtrZavFace& picked, bool putsAside);
  // Puts them back. One that lay in what was taken off is gone with it. False when a new face runs through one.
  static bool RestoreBubbles(WorkBody*& result, const WorkBody& before);

  // --- Gaps -----------------------------------------------------------------------------------------------------
  struct Gaps {  // wider than the length tolerance
    ZavListPtrZavEdge edges;
    ZavListPtrZavVertex vertices;
    double largestAtEdge = 0, largestAtVertex = 0;
    bool IsEmpty() const { return edges.IsEmpty() && vertices.IsEmpty(); }
  };
  // At the borders of these faces, where they run on smoothly into others: there a gap decides whether they meet.
  static Gaps AnalyseBorderGaps(const ZavBody& body, const ZavListPtrZavFace& faces);
  static WorkBody* HealWorkBody(WorkBody& body, const Gaps& gaps);

  // --- Edges in pieces ------------------------------------------------------------------------------------------
  // Vertices that do nothing but split a smooth edge: they join two of the edges, which continue each other between the
  // same faces. The two halves of a closed edge keep theirs.
  static ZavListPtrZavVertex FindRemovableVertices(const ZavBody& body, const ZavListPtrZavEdge& edges);
  // Merges the edges of these faces across such vertices.
  static WorkBody* SimplifyVertices(WorkBody& body, const ZavListPtrZavFace& faces);

  // Merges flat ones of these faces with those that continue them.
  static WorkBody* MergeFlatFaces(WorkBody& body, const ZavListPtrZavFace& faces);

  // --- Cones ----------------------------------------------------------------------------------------------------
  // Free-form faces of a feature that all lie on one cone get it as their surface.
  static WorkBody* RunCanonicDetectionAndReplacement(WorkBody& body, const ZavListPtrZavDeclarativeManifold& features);
};
