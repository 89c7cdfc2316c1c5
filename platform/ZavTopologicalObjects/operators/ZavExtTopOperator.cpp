/*
 * Keeps the state that operators share (inputs with their types, warnings, progress, scale) and
 * writes the common part of a record. The first write has the inputs declared; the model, the
 * input objects, the behavior and a modified configuration then follow in that order. Progress
 * goes to the caller's check, which can end the run by an exception.
 */
#include "ZavExtTopOperator.h"

#include <sstream>

#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavExtHoxReplay.h"
#include "ZavGeoFactory.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxOutput.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynBodyUtil.h"

ZavExtTopOperator::ZavExtTopOperator(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration)
    : _Factory(factory), _Configuration(configuration) {}

ZavExtTopOperator::~ZavExtTopOperator() {
  RemoveAllWarnings();
}

void ZavExtTopOperator::SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration) {
  _Configuration = configuration;
  _TopData.SetSoftwareConfiguration(configuration);
}

void ZavExtTopOperator::PassCheckpoint(int percent) {
  // The count rises before the check is asked, so the first checkpoint reports 1. Calls of
  // StopIfAsked in between repeat the latest pair of numbers.
  ++_Checkpoint, _Percent = percent;
  StopIfAsked();
}
void ZavExtTopOperator::StopIfAsked() const {
  if (_InterruptCheck && _InterruptCheck(_Checkpoint, _Percent)) ZAV_THROW(Interrupt);
}

void ZavExtTopOperator::RemoveAllWarnings() {
  // Gives back the reference that AppendWarning took for each entry.
  for (ZavHoxDiagnosis* warning : _Warnings) warning->Release();
  _Warnings.clear();
}

void ZavExtTopOperator::AppendWarning(ZavHoxDiagnosis* warning) {
  if (!warning) return;
  warning->AddRef();
  _Warnings.push_back(warning);
}

const ZavString* ZavExtTopOperator::GetOperatorId() const {
  static const ZavString none;
  return &none;
}

void ZavExtTopOperator::AddInputObject(ZavGeometry* object, int checkJournalType) {
  // A type is added only together with a new object, which keeps both lists parallel. An object
  // declared twice keeps its first type.
  if (object && _InputObjects.AppendIfAbsent(object)) _InputTypes.push_back(checkJournalType);
}

void ZavExtTopOperator::GetInputObjects(int checkJournalType, ZavListPtrZavGeometry& objects) const {
  // The pointer list counts from 1, the vector of types from 0.
  for (int i = 1; i <= _InputObjects.Size(); ++i)
    if (checkJournalType == 0 || _InputTypes[i - 1] == checkJournalType) objects.Append(_InputObjects[i]);
}

void ZavExtTopOperator::SetFullyDefinedForInputAndOutputObjects(bool defined) {
  _FullyDefined = defined;
  // The inputs go together with the flag, so that the next WriteInput declares them afresh.
  if (!defined) _InputObjects.RemoveAll(), _InputTypes.clear();
}

// Of a body of another factory, with its features; null for everything else.
static ZavBody* CopyFromElsewhere(const ZavGeometry* object, ZavGeoFactory& factory,
                                  ZavSoftwareConfiguration* configuration) {
  const ZavBody* body = ZavCast<ZavBody>(object);
  if (!body || body->GetFactory() == &factory) return nullptr;
  ZavBody* copy = nullptr;
  if (body->GetLiveBody()) body->GetLiveBody()->Duplicate(&factory, configuration, copy);
  // Without a live body, or when its duplication yields nothing, a plain copy of the body has to
  // do.
  return copy ? copy : ZavfynBodyUtil::DuplicateBody(body, &factory);
}

// The bodies of the factory go into the record, so that it can be run again anywhere; everything else names their cells
// by tag. A body that comes from elsewhere, to be pasted, goes with them as a copy.
bool ZavExtTopOperator::FirstWriteInput(const ZavMathStream& stream) {
  return stream.IsEmpty();
}

void ZavExtTopOperator::WriteInput(ZavMathStream& stream) {
  // A stream that only collects contents gets nothing from here, neither model nor input objects.
  if (stream.GetContents()) return;  // the model is not what the operator was given
  if (!_FullyDefined) RequireDefinitionOfInputAndOutputObjects();
  std::ostringstream model;
  // For a replay that has a session neither copies nor the model are made; the model string is
  // written empty.
  const bool staysHere = stream.GetReplay() && stream.GetReplay()->GetSession();
  const auto remove = [this](ZavBody* copy) { _Factory->Remove(copy); };
  // The deleter takes each copy out of the factory when the function is left, also by an
  // exception.
  std::vector<std::unique_ptr<ZavBody, decltype(remove)>> copies;  // in the factory only while they are written
  ZavListPtrZavGeometry objects;
  for (ZavGeometry* object : _InputObjects) {
    ZavBody* copy = _Factory && !staysHere ? CopyFromElsewhere(object, *_Factory, _Configuration) : nullptr;
    if (copy) copies.emplace_back(copy, remove);
    objects.Append(copy ? copy : object);
  }
  if (_Factory && !staysHere) {
    // Has to come after the loop, so that the model includes the copies whose tags are written
    // below.
    _Factory->Write(model);
    stream.SetModel({_Factory, _Factory->GetKernel().lastTag, _Factory->GetKernel().alive});
  }
  stream.OpenWriteStreamHeader(1, "Inputs");
  stream.WriteString(model.str(), "Model");
  stream.WriteObjects(objects, "Objects");
  ZavDRepBehavior::Write(_DRepBehavior, stream);
  const ZavSoftwareConfiguration* configuration = GetSoftwareConfiguration();
  // A configuration without modifications leaves no entry in the record.
  if (configuration && configuration->GetModificationNb()) stream.WriteString(configuration->Stream(), "Configuration");
  stream.CloseWriteStreamHeader();
}

void ZavExtTopOperator::Dump(ZavHoxOutput& output) {
  for (const ZavGeometry* object : _InputObjects) output << "  Input tag = " << object->GetTag() << "\n";
}

void ZavExtTopOperator::DumpOutput(ZavHoxOutput& output) {
  const ZavBody* result = GetResult();
  if (!result) {
    output << "  Result = NULL\n";
    return;
  }
  output << "  Result: " << result->GetNbDomains() << " domains, " << result->GetNbCells(2) << " faces\n";
}

void ZavExtTopOperator::DumpOperatorName(ZavHoxOutput& output, const char* name) {
  output << name << "\n";
}

void ZavExtTopOperator::SetHoxXJWScaleManager(ZavHoxXJWScaleManager* manager) {
  _ScaleManager.reset(manager);
}

double ZavExtTopOperator::GetScaleRatio() const {
  // Without a manager the ratio is 1, which leaves lengths as they were read.
  return _ScaleManager ? _ScaleManager->GetScaleRatio() : 1.0;
}
