#pragma once
#include "ZavManifold.h"
#include "ZavWallAnalyzer.h"
#include "ZavfynDftrRecognizedFeature.h"

// Two features of one kind that run along each other on both sides of a wall, as the rounds of a bent sheet do: the
// wall would change its thickness if one of them went alone.
class ZavfynDftrPairingManifolds : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::ManiPair;

  ZavfynDftrPairingManifolds(ZavfynDefeatureContext& context, ZavfynDftrFeatureKind kind, ZavDeclarativeManifold& first,
                             ZavDeclarativeManifold& second, ZavFacePairing pairing, double thickness)
      : ZavfynDftrElement(context, InChain),
        _Kind(kind),
        _First(&first),
        _Second(&second),
        _Pairing(pairing),
        _Thickness(thickness) {}

  static bool IsKnown(const ZavfynDefeatureContext& context, const ZavDeclarativeManifold* a,
                      const ZavDeclarativeManifold* b);
  // What runs along a feature, across walls up to a thickness.
  static ZavListPtrZavDeclarativeManifold GetPairedManifolds(const ZavfynDefeatureContext& context,
                                                             const ZavDeclarativeManifold& feature,
                                                             double maxThickness);

  // For whoever watches a run: both in one colour, and as a body of their own.
  void ColorPairing() const;
  void CreatePairingDebugBody() const;
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;

 private:
  ZavListPtrZavFace GetFaces() const;
  ZavDeclarativeManifold* Beside(const ZavDeclarativeManifold* feature) const {  // null when it is none of the two
    return feature == _First ? _Second : feature == _Second ? _First : nullptr;
  }

  ZavfynDftrFeatureKind _Kind;
  ZavDeclarativeManifold *_First, *_Second;
  ZavFacePairing _Pairing;
  double _Thickness;
};
