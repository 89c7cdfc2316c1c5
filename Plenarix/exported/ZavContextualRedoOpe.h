#pragma once
#include "ZavBodyOperator.h"
#include "ZavIPJexContextualFeatureFollower.h"
#include "ZavIPJexFeature.h"

class ZavRiloBoneFollower;
class ZavRiloDraftFollower;

// Tells where a feature that ZavContextualRemoveOpe took off sits on another body: its edges or faces there, and its
// values. Builds nothing.
//
//   auto op = ZavCreateContextualRedoOpe(&factory, &data, sharp, follower);
//   op->Run();
//   if (auto* located = op->GetContextualFeature()) located->GetAsDigitizationFillet()->GetEdges(edges);
class ZavContextualRedoOpe : public ZavBodyOperator {
 public:
  ZAV_META_CLASS(ZavContextualRedoOpe, ZavBodyOperator)
  bool GivesBodyAsResult() const override { return false; }

  ZavContextualRedoOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                       ZavIPJexContextualFeatureFollower* follower)
      : ZavBodyOperator(factory, data), _Body(body), _Follower(follower), _Data(data ? *data : ZavTopData(nullptr)) {}

  ZavIPJexFeature_3D* GetContextualFeature() const { return _Feature.get(); }  // null when it has no place there
  // A body of the edges and supports that it left behind; made by the first question.
  ZavBody* GetContextualLocation();

 protected:
  ZavBody* Compute() override;

 private:
  void LocateRibbon(const ZavRiloBoneFollower& follower);
  void LocateDraft(const ZavRiloDraftFollower& follower);
  ZavListPtrZavCell Map(ZavBody* from, ZavBody* to, const ZavListPtrZavCell& cells) const;

  ZavBody* _Body;
  ZavIPJexContextualFeatureFollower* _Follower;
  ZavTopData _Data;
  std::unique_ptr<ZavIPJexFeature_3D> _Feature;
  ZavListPtrZavCell _LocationCells;
  ZavBody* _Location = nullptr;
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavContextualRedoOpe> ZavCreateContextualRedoOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                 ZavBody* body,
                                                                 ZavIPJexContextualFeatureFollower* follower);
