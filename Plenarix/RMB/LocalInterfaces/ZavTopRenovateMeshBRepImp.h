#pragma once
#include <vector>

#include "ZavMathDirection.h"
#include "ZavRibCtxt.h"
#include "ZavRmbContainer.h"
#include "ZavRmbLists.h"
#include "ZavTopHealPerf.h"
#include "ZavTopRenovateMeshBRep.h"

// What the renovation of converted solids does: looks the solid over, decides which faces it should have and where they
// belong, and builds it anew on them.
//
// ZavTopRenovateMeshBRepImp.cpp holds the settings and the run, …Diagnosis.cpp the model of the solid and its reports,
// …Renovation.cpp the clean solid.
class ZavTopRenovateMeshBRepImp : public ZavExtTopOperator {
 public:
  ZavTopRenovateMeshBRepImp(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);
  ~ZavTopRenovateMeshBRepImp() override;
  const ZavString* GetOperatorId() const override { return ZavTopRenovateMeshBRep::GetDefaultOperatorId(); }

  void SetShell(ZavDomain* shell);
  void SetMode(ZavRmbMode mode);
  void SetAdjustMode(ZavRmbAdjustMode mode);
  void SetFacesToIgnore(const ZavListPtrZavFace& faces);
  void SetGapCreationTolerance(double tolerance) { SetTolerance(_GapTolerance, tolerance); }
  void SetAdjustLinTolerance(double tolerance) { SetTolerance(_LinearTolerance, tolerance); }
  void SetAdjustAngTolerance(double degrees) { SetTolerance(_AngularTolerance, degrees); }
  void AllowUsageOfCanonicalDirections() { _CanonicalDirections = true; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  static void RequireEnabled();
  static void SetTolerance(double& field, double value);
  void Init();
  void ReleaseModel();

  // --- The solid as it is ---------------------------------------------------------------------------------------
  void TakeInput();
  void Diagnose();
  bool IsWatched() const;
  void Recognise();
  void BuildFaceWrappers();
  void BuildRibbons();
  void OrderBundles();
  // Each writes what it finds when asked for traces, and shows it in bodies when asked for these.
  void Analyse_Mics();  // faces too narrow and edges too short
  void Analyse_Gaps();  // edges whose faces lie apart
  void Analyse_Free();
  void Analyse_NMFs();  // edges of more than two faces
  void Analyse_Ribs();  // radii of the fillets
  void Analyse_Surf();  // kinds of surfaces
  void Analyse_Axis();  // directions that most of the area has
  void Analyse_Srnm();  // fillets, and what they rest on
  void Analyse_Vivs();  // angles along edges
  void Analyse_Tgts();  // edges that were meant to be smooth
  void Analyse_PpgA();  // faces around one axis
  void Analyse_FltB();  // radii of fillets in pieces
  void Analyse_Deps();  // who rests on whom
  struct Colored {
    ZavListPtrZavTopRmbFac faces;
    int color;  // of ZavTopRmbUtilities
  };
  void ShowFaces(const char* name, const std::vector<Colored>& groups);
  void ShowEdges(const char* name, const ZavListPtrZavTopRmbEdg& edges, int color);

  // --- The solid as it should be --------------------------------------------------------------------------------
  void Renovate();
  void JoinFlatFaces(ZavHoxJournalList& steps);
  bool HasRoundFaces() const;
  void CreateFaceTargets();
  void Adjust();
  ZavBody* BuildResult(ZavHoxJournalList& steps);
  void ReportResult(const ZavHoxJournalList& steps, const ZavBody* result);
  void WarnOfPieces(const ZavHoxJournalList& steps, const ZavBody* result);
  ZavListPtrZavCell OriginsOf(const ZavListPtrZavCell& cells, const ZavHoxJournalList& steps) const;

  ZavBody* _Body;
  ZavDomain* _Shell = nullptr;
  ZavRmbMode _Mode = ZavRmbMode_Default;
  ZavRmbAdjustMode _AdjustMode = ZavRmbAdjustMode_None;
  double _GapTolerance = -1, _LinearTolerance = -1, _AngularTolerance = -1;  // negative: not set
  bool _CanonicalDirections = false;
  ZavListPtrZavFace _FacesToIgnore;

  // Debug variables.
  int _DebugMode, _ShowsTimes, _ShowsBodies, _KeepsBodies, _TraceLevel;

  bool _HasRun = false;
  ZavBody* _WorkingBody = nullptr;  // the input, or what the last step made of it
  ZavDomain* _WorkingShell = nullptr;
  ZavListPtrZavFace _WorkingFacesToIgnore;
  ZavListPtrZavBody _StepBodies;    // live as long as the run, but for its result
  ZavListPtrZavFace _LeftInPieces;  // faces of any step that should have been joined
  std::unique_ptr<ZavRmbCtxt> _Context;
  std::unique_ptr<ZavRmbContainer> _Container;
  std::vector<ZavMathDirection> _CanonicalAxes;
  ZavListPtrZavBody _DebugBodies;
  std::vector<std::unique_ptr<ZavHoxJournalList>> _DebugJournals;
  ZavTopHealPerf _WholeTime, _RunTime, _RecognitionTime, _DiagnosisTime;
};
