/*
 * Lengthens a skin along given edges, or a wire at given end vertices, by a length or, for a skin,
 * up to a target body. The inputs are gathered in _Extension first; its options and input list
 * then steer the building, the trimming and the recording. A run builds the longer body with one
 * operator, checks it for crossings and, if the options ask for it, trims the targets and joins
 * them to the result. The dimension of the input body decides which kind of input counts: a wire
 * uses the vertex inputs, a skin the others.
 */
#include "ZavRiloShapeSingleExtrapolImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavBodyChecker.h"
#include "ZavError.h"
#include "ZavFuzzyExtrapolOpe.h"
#include "ZavGivenValues.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopExtrapolWireOpe.h"
#include "ZavTopSplitShell.h"
#include "ZavfynModifyFaceUtil.h"

using Impl = ZavRiloShapeSingleExtrapolImpl;

// The base class is built before _Extension, which needs GetInputBody() to answer when it takes
// the body.
Impl::ZavRiloShapeSingleExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                     ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration),
      _Extension(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {}

Impl::ZavRiloShapeSingleExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                     ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration, infra),
      _Extension(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::AppendCells(const ZavListPtrZavCell& cells, double length, int type) {
  // An empty list adds no input, so the run later sees only inputs that had cells when they were
  // given.
  if (!cells.IsEmpty()) _Extension.AppendInputData(cells, length, type);
}

void Impl::AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) {
  if (!edges.IsEmpty()) _Extension.AppendUpToTargetInputData(ZavListPtrZavCell(edges), target);
}

// Splits the inputs by kind: true gives those of type Vertices, false gives the rest, where the
// run looks for edges and targets. The pointers are the ones held by _Extension, not copies.
std::vector<const Impl::Input*> Impl::GetInputs(bool vertices) const {
  std::vector<const Input*> inputs;
  for (int i = 1; i <= _Extension.GetNbInputData(); ++i)
    if ((_Extension.GetInputData(i)->data.type == Input::Vertices) == vertices)
      inputs.push_back(_Extension.GetInputData(i));
  return inputs;
}

// The other side of a thin wall would stay as it is.
void Impl::ThrowIfBelongsToOffsetGroup() {
  if (!GetLiveBodyHox()) return;
  for (int i = 1; i <= _Extension.GetNbInputData(); ++i) RefuseOnOffsets(_Extension.GetInputData(i)->data.cells);
}

// --- The run ----------------------------------------------------------------------------------------------------

std::unique_ptr<ZavTopOperator> Impl::CreateSkinExtension(const ZavTopData& data, ZavBody* skin,
                                                          bool beyondTargets) const {
  // With beyondTargets the skin runs on past its targets, which gives TrimTargets something to cut
  // them with. Without it the skin ends where it meets them.
  const Context::Options& options = _Extension.options;
  auto op = ZavCreateFuzzyExtrapolOpe(GetFactory(), &data, skin);
  op->SetTrimAtTargets(!beyondTargets);
  // Both 1 and 2 in normalExtrapolation give mode 1 here; only zero or not zero counts. The
  // propagation mode is reduced to a flag in the same way, while the continuity mode goes through
  // as it is.
  op->SetExtremitiesMode(options.normalExtrapolation != 0 ? 1 : 0);
  op->SetPropagationMode(options.propagationMode != 0);
  op->SetContinuityMode(options.continuityMode);
  for (const Input* input : GetInputs(false)) {
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdges(input->data.cells, edges);
    // A target takes precedence: if an input has both a target and a length, the length is
    // ignored. A length of 0 without a target adds nothing to the operator.
    if (input->data.target)
      op->Append(edges, input->data.target);
    else if (input->data.value != 0)
      op->Append(edges, input->data.value);
  }
  return op;
}

// First all that gets longer, then what is cut back.
std::unique_ptr<ZavTopOperator> Impl::CreateWireExtension(const ZavTopData& data, ZavBody* wire) const {
  // The inputs are walked twice, first for positive lengths, then for negative ones. Lengths 5, -2
  // and 3 are thus appended as 5, 3, -2, and a length of 0 fits neither pass.
  auto op = ZavCreateTopExtrapolWireOpe(GetFactory(), &data, wire);
  op->SetContinuityMode(_Extension.options.continuityMode);
  for (const bool longer : {true, false})
    for (const Input* input : GetInputs(true))
      for (ZavCell* end : input->data.cells)
        if (input->data.value != 0 && (input->data.value > 0) == longer)
          op->Append(end->GetAsVertex(), input->data.value);
  return op;
}

// What stays of a target on one side of the skin. Where that is too narrow to cut right through, it goes on sideways.
ZavPersistentBody* Impl::TrimTarget(ZavBody* target, ZavPersistentBody* cutter) {
  // The journal is declared ahead of the data that points to it, so that it is destroyed after it.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // Mode 1 keeps the first side and other values keep the second. Mode 0 does not get here, since
  // the run calls TrimTargets only for a mode other than 0.
  const auto mode = _Extension.options.targetBodiesTrimmingMode == 1 ? ZavHybSelectionMode::FirstSide
                                                                     : ZavHybSelectionMode::SecondSide;
  ZavPersistentBody* input = GetPersistentCellInfra()->AppendInputBody(target);
  // The split has to run before its dropped faces can be counted. If it dropped none, the target
  // was not parted, and the lambda returns null even though a body was built.
  const auto cut = [&](ZavPersistentBody* by) -> ZavPersistentBody* {
    const auto op = ZavCreateTopSplitShell(GetFactory(), &data, target, by->GetBody(), mode);
    ZavPersistentBody* kept = GetLiveInfra().RunTopOperator(op.get(), {input, by}, GetPersistentContext());
    return op->GetNbDroppedFaces() > 0 ? kept : nullptr;
  };
  if (ZavPersistentBody* kept = cut(cutter)) return kept;
  // The second try extends the whole border of the cutter up to this target, not just the edges
  // given as inputs. If that step fails, wider is null and the target is refused in the same way
  // as when the wider skin drops no face.
  ZavPersistentBody* wider = RunStep(cutter, {}, [&](const ZavTopData& own, ZavBody* skin) {
    ZavListPtrZavEdge border;
    ZavRiloShapeUtilities::GetBorderEdgeList(skin, border);
    auto op = ZavCreateFuzzyExtrapolOpe(GetFactory(), &own, skin);
    op->Append(border, target);
    return op;
  });
  ZavPersistentBody* kept = wider ? cut(wider) : nullptr;
  if (!kept) ZavRefuseInput("The extended skin does not cut through its target.", {});
  return kept;
}

// The skin takes the place of what it cuts off its targets: both are one afterwards.
ZavPersistentBody* Impl::TrimTargets(ZavPersistentBody* extended) {
  // Several inputs may end at the same target; it is listed once, so that it is cut and assembled
  // once.
  ZavListPtrZavBody targets;
  for (const Input* input : GetInputs(false))
    if (input->data.target) targets.AppendIfAbsent(input->data.target);
  if (targets.IsEmpty()) return extended;
  // What ends at a target cuts nothing off it.
  ZavPersistentBody* cutter = RunStep(GetInputPersistentBody(), {}, [&](const ZavTopData& data, ZavBody* body) {
    return CreateSkinExtension(data, body, true);
  });
  // The cutter is a second extension made from the input body, not from the extended skin, which
  // stops at the targets and so could not part them.
  if (!cutter) return nullptr;
  for (ZavBody* target : targets) {
    if (target->IsVolumic()) ZavRefuseInput("Only skins can be trimmed where an extended one meets them.", {});
    ZavPersistentBody* kept = TrimTarget(target, cutter);
    // Each round assembles onto the result of the round before: with two targets, the second is
    // joined to the shell that already holds the first. A null from one round ends the whole
    // trimming.
    extended = ZavfynModifyFaceUtil::CallAssembleShell({extended, kept}, GetPersistentContext());
    if (!extended) return nullptr;
  }
  return extended;
}

// Where the skin has run through itself its faces get a common edge.
ZavPersistentBody* Impl::CutAtCrossings(ZavPersistentBody* extended) {
  // Faces the input body does not contain count as grown; the remaining ones are extracted
  // together as the starting body.
  ZavListPtrZavFace faces, grown;
  extended->GetBody()->GetAllFaces(faces);
  for (ZavFace* face : faces)
    if (!GetInputBody()->Contains(face)) grown.Append(face);
  // Returns null for an empty list. The starting body is therefore null if the input's own faces
  // are all gone, and the loop below then starts from the first grown face.
  const auto extract = [&](const ZavListPtrZavFace& some) {
    return some.IsEmpty() ? nullptr
                          : GetPersistentCellInfra()->CreateExtractPersistentBody(extended, ZavListPtrZavCell(some));
  };
  ZavPersistentBody* solved = extract(faces.Difference(grown));
  for (ZavFace* face : grown) {
    ZavPersistentBody* piece = extract({face});
    // Grown faces come in one at a time, so that each is cut against what is already solved. With
    // starting faces k and grown faces a and b, k is made compatible with a, and that result with
    // b.
    solved = solved ? ZavfynModifyFaceUtil::CallCompatible(GetPersistentContext(), solved, piece) : piece;
    if (!solved) return nullptr;
  }
  return solved;
}

// Returns 0 once a result is set and 1 otherwise. Having no input of the right kind is a failure
// too: a wire that was given only edge inputs returns 1.
int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* input = GetInputPersistentBody();
  const bool isWire = input->GetBody()->GetHighestDimension() == 1;
  ZavListPtrZavCell border;
  for (const Input* each : GetInputs(isWire)) border.Append(each->data.cells);
  if (border.IsEmpty()) return 1;
  ZavPersistentBody* result = RunStep(input, border, [&](const ZavTopData& data, ZavBody* body) {
    return isWire ? CreateWireExtension(data, body) : CreateSkinExtension(data, body, false);
  });
  if (!result) return 1;
  // The lambda captures result by reference, so the second call below judges what CutAtCrossings
  // returned, and a null result counts as invalid.
  const auto isValid = [&] { return result && ZavBodyChecker::IsValid(result->GetBody(), input->GetBody()); };
  // A run that is not the last skips the check unless manageAutoIntersections is set, and then
  // also disallows the previous body result.
  const bool isChecked = IsLastRun() || _Extension.options.manageAutoIntersections;
  if (!isChecked) SetAllowPreviousBodyResult(false);
  // Crossings are cut once, and the outcome is checked again before the error is set on the border
  // cells. A wire has no faces to cut, so CutAtCrossings returns null for it and an invalid wire
  // ends in that error.
  if (isChecked && !isValid()) result = CutAtCrossings(result);
  if (isChecked && !isValid()) {
    GetLiveInfra().SetLastError("TopOpInAutoIntersectionErrorLiveOpe_ERR_8419", border);
    return 1;
  }
  if (!isWire && _Extension.options.targetBodiesTrimmingMode != 0) result = TrimTargets(result);
  if (!result) return 1;
  SetResultBeforeRedoFeature(result);
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleExtrapol;
}

// The targets are declared as input bodies beside the skin, because the result depends on them as
// well.
void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (const Input* input : GetInputs(false))
    if (input->data.target) AddInputBody(input->data.target);
  ZavRiloShapeSingleSkinImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  // The options come before the inputs in both layouts; only the form of the options differs for
  // records before 5.
  record.Before(5) ? options.ExchangeOld(record, 4) : options.Exchange(record);
  Context::ExchangeInputs(record, inputs, 3);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleSkinImpl::WriteInput(stream);
  // Loading uses the same Inputs type, so a change to Inputs::Exchange affects writing and reading
  // together.
  ZavWriteLiveInputs(stream, Inputs{_Extension.options, _Extension.GetInputsToRecord<Context::Recorded>()}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleSkinImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     SingleExtrapol           ");
  const Context::Options& options = _Extension.options;
  output << " - PropagationMode : " << options.propagationMode
         << "\n - NormalExtrapolation : " << options.normalExtrapolation
         << "\n - TargetBodiesTrimmingMode : " << options.targetBodiesTrimmingMode
         << "\n - ManageAutoIntersections : " << (options.manageAutoIntersections ? 1 : 0) << "\n\n";
  _Extension.Dump(output);
}
