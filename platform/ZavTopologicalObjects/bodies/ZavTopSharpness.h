#pragma once

// How two faces meet at their common edge, judged along the whole edge.
class ZavTopSharpness {
 public:
  enum Kind : short { Unknown = 0, Sharp = 1, Smooth = 2 };

  ZavTopSharpness(short kind = Unknown, short convexity = 0) : _Kind(kind), _Convexity(convexity) {}
  short GetKind() const { return _Kind; }
  bool IsSmooth() const { return _Kind == Smooth; }
  // 1 convex like the outer edge of a block, -1 concave, 0 for a smooth edge and one that changes.
  short GetConvexity() const { return _Convexity; }
  bool operator==(const ZavTopSharpness&) const = default;

 private:
  short _Kind, _Convexity;
};
