#pragma once
#include <vector>

#include "ZavBodyOperator.h"

enum class ZavSplitSide { First = 0, Second = 1, Both = 3 };

// Cuts a volume or a skin with skins and keeps a side of each. The first side is the one that a cutting skin's normals
// point to. Domains that none cuts right through stay as they are. Pieces that a skin parts share no cells. Of several
// skins, all cut first: a piece is on a side of those only that it touches. What one keeps and another drops goes,
// unless nothing else is left. No result when nothing is left at all.
class ZavSplitBySkin : public ZavBodyOperator {
 public:
  ZavSplitBySkin(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* tool)
      : ZavBodyOperator(factory, data), _Body(body), _Tools{{tool, ZavSplitSide::Both, {}, {}}} {}
  void SetSide(ZavSplitSide side) { _Tools[0].side = side; }  // both unless set
  void AppendTool(ZavBody* tool, ZavSplitSide side) { _Tools.push_back({tool, side, {}, {}}); }

  // After the run: faces of the result on each side of a tool; those of domains that were not cut are on none.
  const ZavListPtrZavFace& GetFirstSide(int tool = 1) const { return _Tools[tool - 1].first; }
  const ZavListPtrZavFace& GetSecondSide(int tool = 1) const { return _Tools[tool - 1].second; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Tool {
    ZavBody* body;
    ZavSplitSide side;
    ZavListPtrZavFace first, second;
  };
  ZavBody* _Body;
  std::vector<Tool> _Tools;
};

inline std::unique_ptr<ZavSplitBySkin> ZavCreateSplitBySkin(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body, ZavBody* tool) {
  return ZavCreateBodyOperator<ZavSplitBySkin>(factory, data, body, tool);
}
