#pragma once
#include "ZavHoxVirtual.h"

// How far the defeature engine goes. The configuration of the caller decides; in the debug environment, with GetEnv in
// the variable ZavfynDefeaturePilot, single switches follow variables: ZavfynDefeature_Warnings and so on.
class ZavfynDefeatureSettings : public ZavHoxVirtual {
 public:
  // What RibbonFiltering, JournalCorrectionLevel, QuasiOffsetPostFiltering, FilterTolerances, PairingManifolds,
  // UseFacePairingAnalyzerOpe, PairingGroups, LogoFiltering and PerfosLevel once switched on is always on.
  enum Pilot {
    PerfosLevel,
    RibbonFiltering,
    JournalCorrectionLevel,
    DefaultDRepBehaviour,
    RibbonPropagation,
    QuasiOffsetPostFiltering,
    NRF,
    FilterTolerances,
    PairingManifolds,
    Healing,
    HoleFiltering,
    Warnings,
    UseFacePairingAnalyzerOpe,
    PairingGroups,
    DraftFiltering,
    ThicknessAnalysis,
    RemoveBubbles,
    LogoFiltering,
    CustomLimitValues,
    PlasticContext,
    NbPilots
  };
  enum Test {
    ProjectLevel,
    CustomContextThresholds,
    AdaptContextToSelection,
    AutoDetectIndustrialContext,
    FilterThinWallDrafts,
    RibbonPropagator,
    RemoveLogosSeparately,
    DisableRemoveRedoForDrafts,
    SpecializedFiltersForCastedParts,
    CanonicDetectionAndReplacement,
    DisableRemoveRedo,
    ForceSplitBody,
    MultiProc,
    ForcePairingsDetection,
    NbTests
  };
  enum Debug { CreateDebugBodies, ForceRecognitionOnly, DebugPairingManifolds, HtmlReport, NbDebugs };

  void Load(int level);

  int operator[](Pilot pilot) const { return _Pilots[pilot]; }
  int operator[](Test test) const { return _Tests[test]; }
  int operator[](Debug debug) const { return _Debugs[debug]; }

 private:
  int _Pilots[NbPilots]{}, _Tests[NbTests]{}, _Debugs[NbDebugs]{};
};
