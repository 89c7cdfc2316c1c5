#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Extends a skin beyond some of its border edges, on the surfaces that it has there: by a length, or up to a target.
// Lengths come first, then targets in the order in which they were appended.
//
//   auto op = ZavCreateFuzzyExtrapolOpe(&factory, &data, skin);
//   op->Append(borderEdges, 5);
//   if (op->Run() == 0) extended = op->GetResult();
class ZavFuzzyExtrapolOpe : public ZavBodyOperator {
 public:
  ZavFuzzyExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin)
      : ZavBodyOperator(factory, data), _Skin(skin) {}
  void Append(const ZavListPtrZavEdge& edges, double length) { _Steps.push_back({edges, length, nullptr}); }
  void Append(const ZavListPtrZavEdge& edges, ZavBody* target) { _Steps.push_back({edges, 0, target}); }

  // The skin ends where it meets its targets. Default: it goes on until it leaves them.
  void SetTrimAtTargets(bool trim) { _TrimAtTargets = trim; }
  // Border edges that run on smoothly from a named one move with it. Default: on.
  void SetPropagationMode(bool propagate) { _Propagates = propagate; }
  // What is gained ends along the border edges beside it (0, the default), or square to the old border (1).
  void SetExtremitiesMode(int mode) { _EndsSquare = mode == 1; }
  // Free-form surfaces go on tangent (1, the default) or with the same curvature (2).
  void SetContinuityMode(int continuity) { _Continuity = continuity; }
  // Holes are closed, and an open skin on a cylinder, cone or ball goes all around. Default: off.
  void SetRemoveHoles(bool remove) { _RemovesHoles = remove; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Step {
    ZavListPtrZavEdge edges;
    double length;
    ZavBody* target;                   // in place of a length
    std::vector<double> lengths = {};  // of each edge, where they differ
  };
  std::vector<Step> GetStepsTogether() const;
  double GetLengthOutOf(const ZavBody* target) const;

  ZavBody* _Skin;
  std::vector<Step> _Steps;
  bool _TrimAtTargets = false, _Propagates = true, _EndsSquare = false, _RemovesHoles = false;
  int _Continuity = 1;
};

inline std::unique_ptr<ZavFuzzyExtrapolOpe> ZavCreateFuzzyExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      ZavBody* skin) {
  return ZavCreateBodyOperator<ZavFuzzyExtrapolOpe>(factory, data, skin);
}
