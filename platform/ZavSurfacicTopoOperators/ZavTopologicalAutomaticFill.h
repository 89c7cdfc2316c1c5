#pragma once
#include "ZavBodyOperator.h"
#include "ZavTopologicalFillType.h"

// Fills a closed wire: flat where the wire is and nothing else is asked, else with what is missing of the faces around
// it. The wire is a body of its own, or edges of any body.
//
//   auto fill = ZavCreateTopologicalAutomaticFill(&factory, &data, skin, rim);
//   fill->SetContinuity(edge, besideIt, 1);
//   if (fill->Run() == 0) patch = fill->GetResult();
class ZavTopologicalAutomaticFill : public ZavBodyOperator {
 public:
  ZavTopologicalAutomaticFill(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                              const ZavListPtrZavEdge& edges = {})
      : ZavBodyOperator(factory, data), _Body(body), _Edges(edges) {}

  // How the new face leaves the one beside an edge of its border, or passes that beside an inner edge: 0 contact (the
  // default), 1 tangency, 2 curvature.
  void SetContinuity(ZavEdge* edge, ZavFace* face, int continuity) { _Contacts.push_back({edge, face, continuity}); }
  void SetInnerEdges(const ZavListPtrZavEdge& edges) { _InnerEdges = edges; }  // the face passes through them
  // Default: autofill_level1.
  void SetFillType(ZavTopologicalFillType type) { _Type = type; }
  // Other than 0 (the default): a plane, whatever is asked about the faces around. Refused where none fits.
  void SetFlatFaceMode(int mode) { _FlatFaceMode = mode; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Contact {
    ZavEdge* edge;
    ZavFace* face;
    int continuity;
  };
  ZavBody* _Body;
  ZavListPtrZavEdge _Edges, _InnerEdges;
  std::vector<Contact> _Contacts;
  ZavTopologicalFillType _Type = ZavTopologicalFillType_autofill_level1;
  int _FlatFaceMode = 0;
};

inline std::unique_ptr<ZavTopologicalAutomaticFill> ZavPJexCreateTopologicalAutomaticFill(ZavGeoFactory* factory,
                                                                                          const ZavTopData* data,
                                                                                          ZavBody* wire) {
  return ZavCreateBodyOperator<ZavTopologicalAutomaticFill>(factory, data, wire);
}
inline std::unique_ptr<ZavTopologicalAutomaticFill> ZavCreateTopologicalAutomaticFill(ZavGeoFactory* factory,
                                                                                      const ZavTopData* data,
                                                                                      ZavBody* body,
                                                                                      const ZavListPtrZavEdge& edges) {
  return ZavCreateBodyOperator<ZavTopologicalAutomaticFill>(factory, data, body, edges);
}
