/*
 * Holds what an operator on a body and a list of input fillets needs around its run: declaring
 * inputs, tracing, choosing which runs to record, checking recorded inputs and building the
 * result. The result is a new body extracted from faces of the input body, with the extraction
 * reported to a journal.
 */
#include "ZavRfoOrderImp.h"

#include <algorithm>

#include "ZavHoxOutput.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpIntError.h"
#include "ZavTopTools.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

ZavRfoOrderImp::ZavRfoOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body)
    : ZavExtTopOperator(factory, configuration), _Body(body) {
  // A body that fails this test stops the construction with an exception.
  if (!ZavTopTools::IsAHoxExactTopology(body))
    throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
}

void ZavRfoOrderImp::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(_Body);
  for (ZavDeclarativeManifold* fillet : _Inputs) AddInputObject(fillet);
  ZavExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRfoOrderImp::WriteInput(ZavMathStream& stream) {
  ZavExtTopOperator::WriteInput(stream);
  // Writing the input also switches on the creation of a result.
  _CreateResult = true;
}

void ZavRfoOrderImp::DumpInputs(ZavHoxOutput& output, const char* kind) const {
  if (_Inputs.IsEmpty()) return;
  output << "- Rubans fillet en entree (" << kind << ") - " << _Inputs.Size() << " rubans:\n";
  for (const ZavDeclarativeManifold* fillet : _Inputs) output << fillet->GetTag() << " ";
  output << "\n";
}

static const std::string Rules = std::string(91, '=') + "\n" + std::string(91, '=') + "\n", Indent(26, ' ');

void ZavRfoOrderImp::TellStart(const std::string& name) const {
  ZavHoxOutput::GetOut() << "\n" + Rules + Indent + name + " : iPart = " << _Body->GetTag() << "\n" + Rules;
}
void ZavRfoOrderImp::TellEnd(const std::string& name, bool isDebugged) {
  ZavHoxOutput::GetOut() << Indent + name + " :  Fin du Run\n" + (isDebugged ? Rules : "");
}

bool ZavRfoOrderImp::IsRecordable(const char* ribbonVariable, const char* faceVariable, bool skipSingle) const {
  // A non-zero _RibTag wins over the environment variable.
  const auto ribbon = static_cast<unsigned long>(_RibTag ? _RibTag : ZavMathDebug::integerGetEnv(ribbonVariable));
  const auto face = static_cast<unsigned long>(ZavMathDebug::integerGetEnv(faceVariable));
  // With no filter set, every run qualifies, except one with a single fillet when skipSingle is
  // true.
  if (!ribbon && !face) return !skipSingle || _Inputs.Size() != 1;
  return std::any_of(_Inputs.begin(), _Inputs.end(), [&](const ZavDeclarativeManifold* fillet) {
    // The face filter takes precedence: with ribbon 7 and face 12 both set, a fillet qualifies by
    // owning face 12 and the 7 is ignored.
    if (!face) return fillet->GetTag() == ribbon;
    ZavListPtrZavFace faces;
    fillet->GetFaces(faces);
    return std::any_of(faces.begin(), faces.end(), [&](const ZavFace* each) { return each->GetTag() == face; });
  });
}

bool ZavRfoOrderImp::GetRecordedInputs(const ZavListPtrZavGeometry& objects, int nbFillets, ZavBody*& body,
                                       ZavListPtrZavDeclarativeManifold& fillets) {
  // The body comes first and the fillets follow, so 2 fillets need exactly 3 objects.
  if (nbFillets < 0 || objects.Size() != nbFillets + 1) return false;
  body = ZavCast<ZavBody>(objects[1]);
  for (int i = 2; i <= objects.Size(); ++i)
    if (auto* fillet = ZavCast<ZavDeclarativeManifold>(objects[i])) fillets.Append(fillet);
  // An object of the wrong type was passed over above and shows up here as a short count. The list
  // must be empty on entry for the count to match, and the outputs may be partly filled when false
  // is returned.
  return body && fillets.Size() == nbFillets;
}

void ZavRfoOrderImp::CreateResult(const ZavListPtrZavDeclarativeManifold& found, const ZavListPtrZavFace& others) {
  ZavListPtrZavFace faces = others;
  for (const ZavDeclarativeManifold* fillet : found) fillet->GetFaces(faces);
  ZavBody* result = ZavfynBodyUtil::CreateBodyByExtract(faces, _Body);
  // A failed extraction is stored too, as a null result, and nothing is reported for it.
  SetResult(result);
  if (!result) return;
  if (!GetTopData().GetJournal()) {
    // The member keeps the journal alive, as ZavTopData is handed a raw pointer.
    _Journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    SetTopData(ZavTopData(GetSoftwareConfiguration(), _Journal.get()));
  }
  ZavRiloShapeUtilities::ReportExtract(result, _Body, *GetTopData().GetJournal());
}
