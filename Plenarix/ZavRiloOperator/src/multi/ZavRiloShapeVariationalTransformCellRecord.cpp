#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeVariationalTransformCellImpl.h"
#include "ZavfynVariationalTransformCellContext.h"

using Impl = ZavRiloShapeVariationalTransformCellImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeVariationalTransformCell;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  if (_WorkBody) AddInputBody(_WorkBody->GetBody(), 34);
  if (GetUpToBody()) AddInputBody(GetUpToBody(), 34);
  RequireDefinitionOfOtherInputBodies();
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  const auto labelsOf = [](const auto& requests) {
    std::vector<Label> labels;
    for (const auto& request : requests) {
      labels.push_back({request->GetBody(), request->GetManifold(), request->GetDRepLabel(),
                        request->GetParameterKey().value_or(-1)});
      if (const ZavManifoldModification* change = request->GetAsManifoldModification())
        labels.back().wanted.emplace_back(change->GetWanted());
    }
    return labels;
  };
  Inputs inputs;
  inputs.moved = _CellsToTransform, inputs.fixed = _CellsToFix, inputs.transformation = _Transformation;
  inputs.fixOnlyIfPossible = _FixOnlyIfPossible, inputs.noTopologicalBuild = noTopologicalBuild;
  inputs.isoTopologicalBuildOnly = isoTopologicalBuildOnly;
  inputs.workBody = _WorkBody ? _WorkBody->GetBody() : nullptr, inputs.workJournal = _WorkJournal;
  inputs.upTo = GetGivenBody(GetUpToBody()), inputs.filling = filling, inputs.callingMode = _CallingMode,
  inputs.systems = systems;
  inputs.publish = labelsOf(_Publish), inputs.remove = labelsOf(_Remove), inputs.changes = labelsOf(_Changes);
  inputs.others = _Others;
  inputs.driver = ZavRiloShapeModifyFaceInputs(*this);
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::GiveInputs(Inputs& in, bool isNew) {
  noTopologicalBuild = in.noTopologicalBuild, isoTopologicalBuildOnly = in.isoTopologicalBuildOnly;
  SetUpToBody(in.transformation, in.upTo);
  filling = in.filling;
  for (const Move& move : in.others) AppendOtherTransformation(move);
  if (!isNew) return;
  if (in.workBody) AppendWorkBody(in.workBody, in.workJournal.get());
  systems = in.systems;
  const auto requestOf = [](const Label& label) {
    const std::optional<int> key = label.key < 0 ? std::nullopt : std::optional(label.key);
    return SharedPtr<ZavDRepLabelRequest>::Take(
        label.wanted.empty() ? new ZavDRepLabelRequest(label.body, label.manifold, label.name, key)
                             : new ZavManifoldModification(label.body, label.wanted[0].get(), label.name));
  };
  for (const bool remove : {false, true})
    for (const Label& label : remove ? in.remove : in.publish) AppendLabels({requestOf(label).get()}, remove);
  for (const Label& label : in.changes)
    if (const auto request = requestOf(label)) AppendChanges({request->GetAsManifoldModification()});
}

// --- Dumps ------------------------------------------------------------------------------------------------------

static void DumpCells(ZavHoxOutput& output, const char* name, const ZavListPtrZavCell& cells) {
  output << name << " (" << cells.Size() << ")";
  for (const ZavCell* cell : cells) output << " " << (cell ? cell->GetTag() : 0);
  output << "\n";
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  DumpOperatorName(output, "VariationalTransformCell");
  static const char* const modes[] = {"MoveCell", "InternalUpdate", "ConstraintUpdate", "ChangeOfDRepIndustry"};
  output << " _CallingMode = " << modes[_CallingMode - 1] << "\n\n";
  if (noTopologicalBuild) output << "  _NoTopologicalBuild = TRUE\n\n";
  if (isoTopologicalBuildOnly) output << "  _IsoTopologicalBuildOnly = TRUE\n\n";
  if (GetUpToBody()) output << "  _pUpToBody = tag" << GetUpToBody()->GetTag() << "\n";
  filling.Dump(output);
  if (!_CellsToTransform.IsEmpty()) {
    _Transformation.Dump(output);
    DumpCells(output, "_CellsToTransformList", _CellsToTransform);
  } else {
    output << "  FixIfPossible = " << (_FixOnlyIfPossible ? "TRUE" : "FALSE") << "\n";
    DumpCells(output, "_CellsToFixList", _CellsToFix);
  }
  if (!_Others.empty()) output << "  Faces from AppendOtherTransformation \n  ------------------------------------ \n";
  for (const Move& other : _Others) {
    other.transformation.Dump(output);
    DumpCells(output, "InputCellsToModify", other.cells);
  }
  for (const auto& change : GetChanges()) change->GetWanted()->Dump(output);
  ZavRiloShapeModifyFaceImpl::Dump(output);
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  const std::string line = "------------------------------\n";
  if (!noTopologicalBuild) ZavRiloShapeModifyFaceImpl::DumpOutput(output);
  output << line << "  ImpactDetected = " << (impactDetected ? "TRUE" : "FALSE")
         << "\n\n  NbMovingAreas = " << GetCellContext().GetFaceLists().Size() << "\n";
  int index = 0;
  for (const auto& list : GetCellContext().GetFaceLists()) {
    output << line << "  IndexAreas = " << index++ << "\n";
    list.transformation.Dump(output);
    DumpCells(output, "Faces ", ZavListPtrZavCell(list.faces));
  }
  output << "  nbMovingEdges = " << GetCellContext().GetEdgeLists().Size() << "\n";
  index = 0;
  for (const auto& list : GetCellContext().GetEdgeLists()) {
    output << line << "  IndexAreas = " << index++ << "\n";
    list.transformation.Dump(output);
    DumpCells(output, "Edges ", list.cells);
  }
  output << "\n" << line;
}
