#pragma once
#include "ZavIPJexFeatureTree.h"
#include "ZavTopOperator.h"

class QelCADFeatureTree;

// Works out how a plain solid could have been built: pads, pockets, holes and turned parts, in an order that rebuilds
// it. What was cut off at a slant is an extrusion that takes material away; one whose sides lean, as they do for
// moulds, is a `ZavIPJexDigitizationDraftedExtrude`. Edges that were rounded are `ZavIPJexDigitizationEdgeFillet`s at
// the end, where the rest is told better without them, and threads are `ZavIPJexDigitizationSweep`s after all others. A
// run answers 0, also when it cannot explain the whole solid.
// Then warnings tell, unless warning mode 702 turns them off: "TopOpInRefeatureOpePartialResult_WNG_9165" shows the
// faces that no feature makes, or not wholly, 9166 those that several have, and 9167, which follows whenever the tree
// makes another solid than this one, what the one has and the other has not. A body without volume gives 1 and no tree.
//
//   ZavTopData data(configuration);
//   std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&factory, &data, solid));
//   std::vector<ZavIPJexFeature*> features;
//   if (op->Run() == 0) op->GetFeatureTree()->GetFeatures(features);
//   for (ZavIPJexFeature* feature : features) ...
//   for (const auto& each : op->GetQelFeatureTree()->getFeatures())  // other heights; see QelCADFeatureTree.h
//     if (auto* pad = dynamic_cast<QelCADExtrude*>(each.get()); pad && !pad->getRemoveVolume())  // see QelCADExtrude.h
//       pad->setExtrudeLengths(50, 0);
//   if (GetZavBodyFromFeatureTree(op->GetFeatureTree(), &factory, body) == S_OK) ...  // the solid with these values
//
// Features whose values are changed keep their planes: a hole gets longer with its pad only when it is told. What is
// swept is the body of a profile. The segments only describe it: a hole gets another diameter by
// `getProfile()->setProfileBody` with a new circle, which `ZavBodyOf` makes of a closed wire of the kernel.
class ZavRefeatureOpe : public ZavTopOperator {
 public:
  ZavRefeatureOpe(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavExtTopOperator> implementation);
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  bool GivesBodyAsResult() const override { return false; }

  // Which one to keep where an extrusion that reaches through the whole body and a revolution explain the same faces.
  // Default: the extrusion.
  void PreferRevolveThanExtrude(bool prefer);

  // Null before a run. The tree, its features and their profiles live as long as the operator. `DumpOutput` writes a
  // line for each feature.
  ZavIPJexFeatureTree* GetFeatureTree() const;
  // The same tree with its sketches, as `QelFeatureTreeInference` makes it. Its written form names the profiles by the
  // tags of their bodies: who reads it again needs the body of this operator and its factory beside it.
  const QelCADFeatureTree* GetQelFeatureTree() const;
};

// Null without factory, data or body.
ZavRefeatureOpe* ZavCreateRefeatureOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);

// The body that a tree describes, built by RunFeatureTreeToZavBody in libZavRefeatureTestFrame.so, which is installed
// beside this library. The tree may be one of your own. E_FAIL without that library, or for a tree with a feature that
// cannot be built: the output (see ZavHoxOutputCapture) then tells which, and why.
HRESULT GetZavBodyFromFeatureTree(ZavIPJexFeatureTree* tree, ZavGeoFactory* factory, ZavBody*& body);
