#pragma once
#include <memory>

#include "ZavBToD_Bdg.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavRawColl.h"
#include "ZavTopData.h"

class ZavGeoFactory;

// Recognises the fillets of a solid, and whatever else was asked for. The result is the same solid, which now knows its
// features: they are read with their sizes, and live edits keep them.
//
//   std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, body));
//   bridge->AddFeatureType(ZavBToD_BdgAdv::Holes);
//   if (bridge->Run() != 0) return;
//   bridge->GetResult(result);
//   const auto navigator = ZavPJexCreateDRepNavigatorInterface(configuration, result);
//   for (const auto& group : navigator->GetGroupNavigators())
//     if (const auto* hole = group->GetAsHoleNavigatorInterface())
//       std::cout << hole->GetDiameter() << (hole->IsThrough() ? " through, " : " blind, ") << hole->GetDepth() <<
//       "\n";
//
// Holes are told as they were drilled, whatever runs across them. Their depth counts on the axis, down to the tip of
// the drill; one that ends in another hole is as deep as the wall that it runs through. Asked for both, a slot is told
// as a pocket, too. Grooves that are turned into a shaft are not among what is found.
class ZavBToD_BdgAdv : public ZavBToD_Bdg {
 public:
  enum FeatureType : int { Holes = 1, Slots = 2, PadsAndPockets = 3, Notches = 4, Cutouts = 8, WallsAndBends = 9 };

  ZavBToD_BdgAdv(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
      : _Factory(factory), _TopData(data), _Body(body) {}

  void SetMode(int mode) override { _Mode = mode; }  // as what kind of part it is read: 2, 4 or any other
  int AddFeatureType(int type) override;             // its place among those asked for; unknown ones find nothing
  void SetReferenceFace(ZavFace* face) override;     // where walls and bends begin
  int Run() override;                                // 0 on success; without a result otherwise
  void GetResult(ZavBody*& result) override;         // hands it over: once

 private:
  void Recognise();

  ZavGeoFactory* _Factory;
  ZavTopData _TopData;
  ZavBody* _Body;
  ZavBody* _Result = nullptr;
  ZavFace* _ReferenceFace = nullptr;
  int _Mode = 0;
  ZavRawCollint _FeatureTypes;
};

// Null without factory, data or body.
extern "C" ZavBToD_Bdg* ZavBToD_BdgAdvCreate(ZavGeoFactory* factory, ZavTopData* data, ZavBody* body);
