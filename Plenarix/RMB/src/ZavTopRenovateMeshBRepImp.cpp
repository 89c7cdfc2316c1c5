/*
 * Checks and keeps the operator's settings, runs the chosen mode once and clears up behind it.
 * RunOperator completes the tolerances in Init, hands over to the diagnosis or the renovation, and
 * leaves the working model to ReleaseModel whether it returns or throws. Debug bodies live longer,
 * until the destructor. RequireDefinitionOfInputAndOutputObjects and WriteInput record the objects
 * and values that a replay reads back, so their order and content form a contract with the loader.
 */
#include "ZavTopRenovateMeshBRepImp.h"

#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRenovationInputs.h"
#include "ZavTopOpIntError.h"
#include "ZavTopTools.h"
#include "ZavfynProjectPilot.h"

#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRenovateMeshBRepImp;

namespace {

const std::string Banner = "\n" + std::string(91, '=');
const std::string Indent(29, ' ');

}  // namespace

ZavTopRenovateMeshBRepImp::ZavTopRenovateMeshBRepImp(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavExtTopOperator(factory, data.GetSoftwareConfiguration()),
      _Body(body),
      _DebugMode(ZavMathDebug::integerGetEnv("ZavRMB_DbgMode")),
      _ShowsTimes(ZavMathDebug::integerGetEnv("ZavRMB_DbgPerf")),
      _ShowsBodies(ZavMathDebug::integerGetEnv("ZavRMB_DbgCBdy")),
      _KeepsBodies(ZavMathDebug::integerGetEnv("ZavRMB_DbgNDel")),
      _TraceLevel(ZavMathDebug::integerGetEnv("ZavRMB_DbgDiag")) {
  SetTopData(data);
  if (!ZavTopTools::IsAHoxExactTopology(body)) THROW(NotImplemented);
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  if (_DebugMode) out << "\n" << Banner << Banner;
  out << "\n" << Indent << "RenovateMeshBRep : iPart = " << body->GetTag();
  if (_DebugMode) out << Banner << Banner;
  out << "\n";
  // Stopped in the destructor, so the total also covers the time spent between construction,
  // settings and run.
  _WholeTime.Start();
}

ZavTopRenovateMeshBRepImp::~ZavTopRenovateMeshBRepImp() {
  if (!_KeepsBodies)
    for (ZavBody* body : _DebugBodies) GetFactory()->Remove(body);
  if (!_ShowsTimes) return;
  _WholeTime.Stop();
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  _WholeTime.Print(out, " Perfs p_Tot : ");
  _RunTime.Print(out, " Perfs p_Run     : ");
  const ZavTopHealPerf none;  // steps that later modes would add
  const std::pair<const ZavTopHealPerf&, const char*> steps[] = {{_RecognitionTime, " Perfs p_Rec : "},
                                                                 {_DiagnosisTime, " Perfs p_Dia : "},
                                                                 {none, " Perfs p_Hlt : "},
                                                                 {none, " Perfs p_Dft : "},
                                                                 {none, " Perfs p_Rft: "},
                                                                 {none, " Perfs p_Chk: "}};
  int shares = 0;
  double times = 0;
  for (const auto& [time, label] : steps) {
    // The shares add up as whole numbers, so their sum is coarser than the sum of times beside it.
    shares += time.Print(out, label, _RunTime.GetTime());
    times += time.GetTime();
  }
  out << "\nSomme des % = " << shares << "\n\n\nSomme precise des temps de Run= " << times << "\n\n";
}

// --- Settings ---------------------------------------------------------------------------------------------------

void ZavTopRenovateMeshBRepImp::RequireEnabled() {
  if (ZavMathDebug::IsEnv("ZavRMB_Enabled", "Yes")) return;
  ZavTopOpIntError error(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  error.AddParameter("renovation is switched off: set the environment variable ZavRMB_Enabled to Yes");
  throw error;
}

void ZavTopRenovateMeshBRepImp::SetShell(ZavDomain* shell) {
  // Null leaves the shell unset, and a later SetShell is still accepted.
  if (!shell) return ZavHoxnull();
  if (_Shell) THROW(InvalidInput);
  _Shell = shell;
}

void ZavTopRenovateMeshBRepImp::SetMode(ZavRmbMode mode) {
  if (mode < ZavRmbMode_Default || mode > ZavRmbMode_Refeature) THROW(InvalidInput);
  _Mode = mode;
}

void ZavTopRenovateMeshBRepImp::SetAdjustMode(ZavRmbAdjustMode mode) {
  RequireEnabled();
  // Once a mode other than None is set, it cannot be changed.
  if (_AdjustMode != ZavRmbAdjustMode_None) THROW(InvalidInput);
  _AdjustMode = mode;
}

void ZavTopRenovateMeshBRepImp::SetFacesToIgnore(const ZavListPtrZavFace& faces) {
  RequireEnabled();
  if (!_FacesToIgnore.IsEmpty() || faces.IsEmpty()) THROW(InvalidInput);
  _FacesToIgnore = faces;
  // A face named twice counts once, also in the number that WriteInput records.
  _FacesToIgnore.RemoveDuplicates();
}

void ZavTopRenovateMeshBRepImp::SetTolerance(double& field, double value) {
  // Written this way round to refuse NaN too, for which the comparison is false.
  if (!(value >= 0)) THROW(InvalidInput);
  field = value;
}

// --- Run --------------------------------------------------------------------------------------------------------

// However a run ends, the result stands for itself.
void ZavTopRenovateMeshBRepImp::ReleaseModel() {
  // The container works on the live body of _WorkingBody, which may be among the bodies removed
  // next, so it goes first.
  _Container.reset();
  for (ZavBody* body : _StepBodies)
    if (body != GetResult()) GetFactory()->Remove(body);
  _StepBodies.RemoveAll();
  _WorkingBody = nullptr;
}

int ZavTopRenovateMeshBRepImp::RunOperator() {
  RequireEnabled();
  // The deleter calls ReleaseModel when this scope ends, by return or by exception; being declared
  // before timed, it runs after timed is gone.
  const std::unique_ptr<Imp, void (*)(Imp*)> release(this, [](Imp* run) { run->ReleaseModel(); });
  const ZavTopHealPerf::Run timed(&_RunTime);
  SetResult(nullptr);
  Init();
  switch (_Mode) {
    case ZavRmbMode_Diagnosis:
      Diagnose();
      break;
    case ZavRmbMode_Renovation:
      Renovate();
      break;
    case ZavRmbMode_Defeature:
      Diagnose();
      CreateFaceTargets();
      if (_AdjustMode != ZavRmbAdjustMode_None) Adjust();
      THROW(NotImplemented);
    default:
      THROW(NotImplemented);
  }
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n\n" << std::string(24, ' ') << "RenovateMeshBRep :  Fin du Run\n";
  if (_DebugMode) out << std::string(91, '=') << "\n" << std::string(91, '=') << "\n";
  return 0;
}

void ZavTopRenovateMeshBRepImp::Init() {
  if (_HasRun) THROW(BadTopology);
  // Set before the tolerances are checked, so a run refused for them cannot be repeated either.
  _HasRun = true;
  // Slightly under 10 resolutions, so that rounding does not refuse the default of 10: with a
  // resolution of 0.001, 0.01 passes against 0.00999999999.
  const double least = 9.99999999 * GetFactory()->GetResolution();
  const auto complete = [](double& tolerance, double byDefault, double smallest) {
    // Negative means not set. A value given as 0 is kept here and refused by the next check.
    if (tolerance < 0) tolerance = byDefault;
    if (tolerance < smallest) THROW(InvalidInput);
  };
  complete(_GapTolerance, 10 * GetFactory()->GetResolution(), least);
  complete(_LinearTolerance, 10 * GetFactory()->GetResolution(), least);
  // In degrees; the limit just under 0.1 lets 0.1 itself pass.
  complete(_AngularTolerance, 0.2, 0.0999);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ZavTopRenovateMeshBRepImp::RequireDefinitionOfInputAndOutputObjects() {
  // Body, shell and faces go in this order, which ZavLoadRenovateMeshBRep relies on when it picks
  // objects by position.
  AddInputBody(_Body, 33);
  AddInputObject(_Shell);
  for (ZavFace* face : _FacesToIgnore) AddInputObject(face);
  ZavExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavTopRenovateMeshBRepImp::WriteInput(ZavMathStream& stream) {
  ZavExtTopOperator::WriteInput(stream);
  // The number of faces lets the loader notice one that could not be read back as a face.
  ZavWriteInputs(stream, ZavRenovationInputs{_Mode, _GapTolerance, _LinearTolerance, _AngularTolerance,
                                             _FacesToIgnore.Size(), _AdjustMode, _CanonicalDirections});
}

void ZavTopRenovateMeshBRepImp::Dump(ZavHoxOutput& output) {
  // Indexed by the mode, so the words have to follow the order of ZavRmbMode; SetMode keeps the
  // index in range.
  static const char* const words[] = {" Default",    " Diagnostic", " Recognition", " Healing",
                                      " Renovation", " Defeature",  " Refeature"};
  output << "Operator ZavTopRenovateMeshBRep\n";
  ZavExtTopOperator::Dump(output);
  output << "- Part  : " << _Body->GetTag() << "\n- Shell : " << (_Shell ? _Shell->GetTag() : 0ul)
         << "\n- Mode  : " << words[_Mode] << "\n- _GapCreationTol : " << _GapTolerance << "\n";
}
