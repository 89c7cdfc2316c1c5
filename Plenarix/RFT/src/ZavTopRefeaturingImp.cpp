/*
 * Holds the settings and state of one refeaturing and runs it as a whole. Start builds the
 * persistent infrastructure, the root body and the container; RunOperator then recognizes features
 * on the current body, turns them into specs and takes these off, once or in passes until nothing
 * new turns up. The interactive calls share the same state and the same Start, so an operator
 * serves either one full run or one interactive session. Settings have to be made before that, as
 * Start checks them.
 */
#include "ZavTopRefeaturingImp.h"

#include <utility>

#include "HoxTkCompatCtx.h"
#include "ZavBody.h"
#include "ZavDomain.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRefeaturingInputs.h"
#include "ZavTopOpIntError.h"
#include "ZavTopTools.h"
#include "ZavfynProjectPilot.h"

#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRefeaturingImp;

Imp::ZavTopRefeaturingImp(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavExtTopOperator(factory, data.GetSoftwareConfiguration()), _Body(body) {
  _TotalTime.Start();
  SetTopData(data);
  if (!ZavTopTools::IsAHoxExactTopology(body)) THROW(NotImplemented);
  const std::string rule = IsDebugMode() ? "\n" + std::string(91, '=') : "";
  ZavHoxOutput::GetOut() << (rule.empty() ? "" : "\n") << rule << rule << "\n"
                         << std::string(29, ' ') << "Refeaturing : iPart = " << body->GetTag() << rule << rule << "\n";
}

bool Imp::IsDebugMode() {
  return ZavMathDebug::IsEnv("Refeat_DbgMode", "Yes");
}

Imp::~ZavTopRefeaturingImp() {
  _TotalTime.Stop();
  // A finished run has stopped this clock itself. An interactive session, or a run broken off by
  // an exception, is still under way and is stopped here.
  if (_Status == UnderWay) _RunTime.Stop();
  if (!ZavMathDebug::IsEnv("Refeat_DbgPerf", "Yes")) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  _TotalTime.Print(out, " Perfs p_Total : ");
  _RunTime.Print(out, " Perfs p_Run     : ");
  const std::pair<const char*, const ZavTopHealPerf*> steps[]{{" Perfs p_Recog : ", &_RecognitionTime},
                                                              {" Perfs p_Graph : ", &_GraphTime},
                                                              {" Perfs p_Defeat : ", &_DefeatureTime},
                                                              {" Perfs p_Refeat: ", &_RefeatureTime},
                                                              {" Perfs p_Check: ", &_CheckTime}};
  int shares = 0;
  double time = 0;
  for (const auto& [label, step] : steps) {
    shares += step->Print(out, label, _RunTime.GetTime());
    time += step->GetTime();
  }
  out << "\nSomme des % = " << shares << "\n\n\nSomme precise des temps de Run= " << time << "\n\n";
}

// --- Settings ---------------------------------------------------------------------------------------------------

void Imp::SetShell(ZavDomain* shell) {
  if (!shell) return ZavHoxnull();
  // A second shell is refused, even the same one again, whereas a feature type given twice is
  // simply kept once.
  if (_Shell) THROW(InvalidInput);
  _Shell = shell;
}

void Imp::SetFeatureType(ZavRftFeatType type) {
  if (type != ZavRftFeatType_HoleBasic && type != ZavRftFeatType_FilletCst) THROW(InvalidInput);
  if (!_FeatureTypes.Contains(type)) _FeatureTypes.Append(type);
}

void Imp::SetMode(ZavRftModeType mode) {
  if (mode != ZavRftModeType_Strict && mode != ZavRftModeType_Lenient) THROW(InvalidInput);
  _Mode = mode;
}

// --- Start and run ----------------------------------------------------------------------------------------------

// An operator serves once. What is missing is refused before anything begins.
void Imp::Start(bool inPasses) {
  if (_Status != New || (!_Shell && !inPasses) || _FeatureTypes.Size() == 0) THROW(InvalidInput);
  _Status = UnderWay;
  _RunTime.Start();
  // The order matters: the root is made by the infrastructure, and the container is built on both.
  _Infra = std::make_unique<ZavPersistentCellInfra>(GetFactory(), GetSoftwareConfiguration());
  _Root = _Infra->AppendInputBody(_Body);
  _Container = std::make_unique<ZavTopRftContainer>(*_Infra, _Root);
}

// Runs a step on the clock and turns its failure into false, so that callers can go on with
// another feature. An interruption isn't a failure of the step and is thrown on.
bool Imp::Guard(ZavTopHealPerf& time, const std::function<void()>& step) {
  const ZavTopHealPerf::Run timed(&time);
  HoxTkCompatCtx guard;
  if (guard.Run(step)) return true;
  if (guard.GetError()->IsInterruption()) guard.Rethrow();
  return false;
}

// Everything comes off. In passes, what one pass lays bare is found by the next.
int Imp::RunOperator() {
  if (!_OnSeed && !ZavMathDebug::IsEnv("Refeat_Enabled", "Yes")) THROW(NotImplemented);
  // Passes need no shell, so this has to be known before Start checks the settings.
  const bool inPasses = _OnSeed || ZavMathDebug::IsEnv("Refeat_IncrRecog", "Yes");
  Start(inPasses);
  _IsRun = true;
  int before;
  do {
    // Counted before recognition, so specs added anywhere in the pass call for another. If the
    // first pass brings the count from 0 to 3, a second follows; if that adds none, 3 > 3 fails
    // and the loop ends. Specs are never dropped from the count here, even when they stay on the
    // body.
    before = _Container->GetNbPersistentSpecs();
    if (!Guard(_RecognitionTime, [&] { Recognize(GetCurrentBody()); })) THROW(BadTopology);
    if (!Guard(_GraphTime, [&] { BuildGraph(inPasses); })) THROW(BadTopology);
    TakeAllOff();
  } while (inPasses && _Container->GetNbPersistentSpecs() > before);
  RefuseToLeaveSome();

  ZavPersistentBody* result = GetCurrentBody();
  // When nothing came off, the result is the root itself and there is no change to put in the
  // journal.
  if (result != _Root && GetTopData().GetJournal()) _Infra->FillHoxJournal(result, GetTopData().GetJournal(), {_Root});
  SetResult(result->GetBody());
  _Status = Done;
  _RunTime.Stop();
  ZavHoxOutput::GetOut() << "\n\n\n" << std::string(26, ' ') << "Refeaturing :  Fin du Run\n";
  for (int line = 0; line < 2 && IsDebugMode(); ++line) ZavHoxOutput::GetOut() << std::string(91, '=') << "\n";
  return 0;
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void Imp::RequireDefinitionOfInputAndOutputObjects() {
  // The body goes before the shell because ZavLoadRefeaturing reads them back by position.
  AddInputBody(_Body, 33);
  AddInputObject(_Shell);
  ZavExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void Imp::WriteInput(ZavMathStream& stream) {
  ZavExtTopOperator::WriteInput(stream);
  ZavWriteInputs(stream, ZavRefeaturingInputs{_FeatureTypes, _Mode});
}

void Imp::Dump(ZavHoxOutput& output) {
  output << "Operator ZavTopRefeaturing\n";
  ZavExtTopOperator::Dump(output);
  output << "- Part  : " << _Body->GetTag() << "\n";
}
