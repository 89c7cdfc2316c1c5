#pragma once

class ZavBody;
class ZavEdge;
class ZavVertex;

// How exactly the cells of a body meet; other systems leave gaps between them.
class ZavEdgeCurveQuality {
 public:
  // The farthest that an edge runs off one of its faces.
  static double GetMaximumGap(const ZavEdge& edge, const ZavBody& body);
  // The farthest that an edge ends off its vertex.
  static double GetMaximumGap(const ZavVertex& vertex, const ZavBody& body);
};
