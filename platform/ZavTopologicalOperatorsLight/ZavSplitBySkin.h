#pragma once
#include "ZavBodyOperator.h"

enum class ZavSplitSide { First = 0, Second = 1, Both = 3 };

// Cuts a volume or a skin with a skin and keeps a side. The first side is the one that the cutting skin's normals point
// to. Domains that it does not cut right through stay as they are. The two sides share no cells. No result when nothing
// is left.
class ZavSplitBySkin : public ZavBodyOperator {
 public:
  ZavSplitBySkin(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* tool)
      : ZavBodyOperator(factory, data), _Body(body), _Tool(tool) {}
  void SetSide(ZavSplitSide side) { _Side = side; }  // both unless set

  // After the run: faces of the result on each side; those of domains that were not cut are on none.
  const ZavListPtrZavFace& GetFirstSide() const { return _First; }
  const ZavListPtrZavFace& GetSecondSide() const { return _Second; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Body, *_Tool;
  ZavSplitSide _Side = ZavSplitSide::Both;
  ZavListPtrZavFace _First, _Second;
};

inline std::unique_ptr<ZavSplitBySkin> ZavCreateSplitBySkin(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body, ZavBody* tool) {
  return ZavCreateBodyOperator<ZavSplitBySkin>(factory, data, body, tool);
}
