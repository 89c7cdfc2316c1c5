/*
 * Runs a union, difference or intersection of a part body with a tool body, and records and dumps
 * it. Where volumes share walls, or untouched domains are to be kept, the run first sorts out what
 * the tool does not reach, and joins it to the result afterwards. Crossing surfaces are first
 * tried by cutting along the wires in which they meet; other cases, and surfaces for which that
 * gives nothing, go through the general boolean. A null body stands for no result, and the run
 * turns it into an error unless one is already set.
 */
#include "ZavRiloShapeSingleBooleanImpl.h"

#include <algorithm>
#include <limits>
#include <string>

#include "OperatorIdentifiers.h"
#include "ZavCompatibleForHox.h"
#include "ZavDRepNavigator.h"
#include "ZavDynBoolean.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavRefusals.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavTopIntersect.h"
#include "ZavTopOpInError.h"
#include "ZavTopSplitShell.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynInputs.h"

using Impl = ZavRiloShapeSingleBooleanImpl;

// Both bodies must be there, neither may mix dimensions, and their highest dimensions must agree.
// Patterns are refused only when both bodies have them; the last error is then set before the
// throw, so that the reason is there when the exception is caught.
void Impl::CheckBeforeRun() {
  const ZavBody *part = GetInputBody(1), *tool = GetInputBody(2);
  if (!part || !tool || part->IsMixedDimension() || tool->IsMixedDimension() ||
      part->GetHighestDimension() != tool->GetHighestDimension())
    ZAV_THROW(InternalOperator);
  const auto hasPatterns = [](const ZavBody* body) {
    return body->GetLiveBody() && ZavDRepNavigator(body->GetLiveBody()).LiveBodyHasPatterns();
  };
  if (!hasPatterns(part) || !hasPatterns(tool)) return;
  GetLiveInfra().SetLastError("TopOpInDirectEditPatternInstancesLimitation_ERR_8417");
  ZAV_THROW(InternalOperator);
}

// --- Skins that cross: the wires in which they do cut out what lies within --------------------------------------

static ZavBody* ClosedWires(const ZavBody& common, ZavGeoFactory* factory) {
  ZavListPtrZavDomain wires, closed;
  common.GetDomains(1, 1, wires);
  // Open wires enclose nothing and are left out. When no closed one remains, null tells the caller
  // that there is nothing to cut along.
  for (ZavDomain* wire : wires)
    if (wire->IsClosed()) closed.Append(wire);
  return closed.IsEmpty() ? nullptr : ZavfynBodyUtil::CreateBodyWithDomains(closed, factory);
}

// Handles only difference and intersection, as Combine does not come here for a union. Null sends
// Combine on to the general boolean; that happens when the skins cannot be intersected, when they
// meet in something other than curves, or when the split fails.
ZavPersistentBody* Impl::CombineSkins(ZavPersistentBody* part) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());  // its own: what comes to nothing here leaves no report
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavPersistentBody* tool = GetTool();
  const auto meet = ZavCreateTopIntersect(GetFactory(), &data, part->GetBody(), tool->GetBody());
  ZavPersistentBody* common = infra.RunTopOperator(meet.get(), {part, tool}, GetPersistentContext());
  if (!common) return nullptr;
  if (common->GetBody()->GetHighestDimension() != 1)
    return infra.RemoveBody(common), nullptr;  // they lie on each other
  ZavBody* wires = ClosedWires(*common->GetBody(), GetFactory());
  const bool isDifference = _Option == ZavClashSolver_Difference;
  if (!wires && isDifference) infra.RemoveBody(common);
  // For an intersection without closed wires, the curves in which the skins cross are themselves
  // the result.
  if (!wires) return common;
  // A difference cuts the part and keeps what is outside the wires. An intersection cuts the tool
  // instead, so its result lies on the surface of the tool and not on that of the part.
  ZavPersistentBody* skin = isDifference ? part : tool;
  const auto split =
      ZavCreateTopSplitShell(GetFactory(), &data, skin->GetBody(), wires,
                             isDifference ? ZavHybSelectionMode::Outside : ZavHybSelectionMode::SecondSide);
  return infra.RunTopOperator(split.get(), {skin}, GetPersistentContext());
}

// --- Volumes that share walls -----------------------------------------------------------------------------------

bool Impl::IsReached(ZavPersistentBody* piece) const {
  return ZavfynBodyClashUtil::ComputeClash(piece->GetBody(), GetTool()->GetBody(), GetPersistentContext()) != 0;
}

// One domain built of three volumes has 3 cells against 1 domain, so some walls are shared. Two
// separate solids have 2 against 2, so none are.
static bool SharesWalls(const ZavBody& body) {
  return body.IsVolumic() && body.GetNbCells(3) > body.GetNbDomains();
}

// --- The run ----------------------------------------------------------------------------------------------------

ZavPersistentBody* Impl::Combine(ZavPersistentBody* part) {
  const int dimension = part->GetBody()->GetHighestDimension();
  // Null without an error of its own: the run then reports that nothing is left.
  if (dimension == 1 && _Option == ZavClashSolver_Difference) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  if (dimension == 2 && _Option != ZavClashSolver_Union)
    if (ZavPersistentBody* result = CombineSkins(part)) return result;
  // Whatever is neither union nor difference becomes an intersection here, which holds because the
  // run has already refused options out of range.
  const ZavDynBooleanType type = _Option == ZavClashSolver_Union        ? ZavDynBooleanType::Union
                                 : _Option == ZavClashSolver_Difference ? ZavDynBooleanType::Difference
                                                                        : ZavDynBooleanType::Intersection;
  const auto boolean = ZavCreateDynBoolean(GetFactory(), &data, type, part->GetBody(), GetTool()->GetBody());
  return GetPersistentCellInfra()->RunTopOperator(boolean.get(), {part, GetTool()}, GetPersistentContext());
}

// Nearly tangent faces can leave borders that do not close.
Expectation Impl::GetExpectation() const {
  Expectation expected = ZavRiloShapeSingleCombineImpl::GetExpectation();
  const ZavBody &part = *GetInputBody(), &tool = *GetTool()->GetBody();
  // The volume bounds below make sense for two solids only; other bodies keep what the base class
  // expects.
  if (!part.IsVolumic() || !tool.IsVolumic()) return expected;
  expected.mayComeAnywhere = true;
  if (_Option == ZavClashSolver_Union) expected.volume = VolumeOfUnion(part, tool);
  if (_Option == ZavClashSolver_Difference) expected.volume = VolumeOfDifference(part, tool);
  // min() is the smallest positive normal double, not the most negative one. A least volume of 0
  // thus becomes a little more than 0, while one of 5 stays 5.
  expected.volume.least = std::max(expected.volume.least, std::numeric_limits<double>::min());  // something is left
  return expected;
}

int Impl::RunAllPassZavRiloShapeOperator() {
  if (_Option < ZavClashSolver_Union || _Option > ZavClashSolver_Intersection) ZAV_THROW(InvalidInputData);
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavPersistentBody* part = GetInputPersistentBody();
  const bool isIntersection = _Option == ZavClashSolver_Intersection;
  const bool sharesWalls = !isIntersection && SharesWalls(*part->GetBody());

  // What the tool does not reach: volumes beside others, or whole domains.
  ZavListPtrZavCell reached, apart;
  if (sharesWalls || (isIntersection && keepUntouchedDomains)) {
    ZavListPtrZavDomain domains;
    part->GetBody()->GetDomains(0, 3, domains);
    // The extracted piece exists only for the clash test and is removed again. What is kept are
    // the cells, which belong to the part and can be extracted anew later.
    const auto sort = [&](const ZavListPtrZavCell& cells) {
      ZavPersistentBody* piece = infra.CreateExtractPersistentBody(part, cells);
      (IsReached(piece) ? reached : apart).Append(cells);
      infra.RemoveBody(piece);
    };
    // With shared walls each volume is tested by itself. Otherwise a domain is tested as a whole,
    // so one that the tool meets in a single corner counts as reached entirely.
    for (const ZavDomain* domain : domains) {
      ZavListPtrZavCell cells;
      domain->GetCells(cells, domain->GetDimension());
      if (!sharesWalls) sort(cells);
      for (ZavCell* cell : cells)
        if (sharesWalls) sort({cell});
    }
  }
  // Example: volumes A, B and C share walls and the tool meets only A in a union. Then reached is
  // {A} and apart is {B, C}, A alone is combined with the tool, and B and C come back as the rest
  // below. An intersection takes the whole part, since untouched domains add nothing to it.
  const bool isDivided = !reached.IsEmpty() && !apart.IsEmpty();
  ZavPersistentBody* result =
      Combine(isDivided && sharesWalls ? infra.CreateExtractPersistentBody(part, reached) : part);
  const bool areSolids = part->GetBody()->IsVolumic() && GetTool()->GetBody()->IsVolumic();
  if (result && isIntersection && areSolids && !result->GetBody()->IsVolumic()) result = nullptr;  // they only touch
  if (result && !apart.IsEmpty()) {
    ZavPersistentBody* rest = infra.CreateExtractPersistentBody(part, apart);
    // Volumes that had walls in common are put together by an operator that works on both bodies;
    // whole domains are merely merged into one body.
    if (sharesWalls) {
      ZavHoxJournalList journal(GetSoftwareConfiguration());
      const ZavTopData data(GetSoftwareConfiguration(), &journal);
      const auto together = ZavCreateCompatibleForHox(GetFactory(), &data, result->GetBody(), rest->GetBody());
      result = infra.RunTopOperator(together.get(), {result, rest}, GetPersistentContext());
    } else {
      result = infra.CreateNewPersistentBodyByMergingPersistentBodyList({result, rest});
    }
  }
  SetResultBeforeRedoFeature(result);
  // An error set by one of the operators says more than this general one, so it is not replaced.
  if (!result && !infra.GetLastError()) {
    auto reason = std::make_unique<ZavTopOpInError>("TopOpIntBadTopology");
    reason->AddReason(_Option == ZavClashSolver_Intersection ? ZavReason("The bodies have nothing in common.")
                                                             : ZavRefusal::NothingIsLeft);
    infra.SetLastError(std::move(reason));
  }
  return result ? 0 : 1;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleBoolean;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  for (const ZavPersistentBody* input : GetInputPersistentBodies()) AddInputBody(input->GetBody(), 33);
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  // The values follow the order of the fields in Inputs, the same type through which the loader
  // reads them back.
  ZavWriteLiveInputs(stream, Inputs{_Option, isFromReference, keepUntouchedDomains}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     Single Boolean           ");
  static const char* const Options[] = {
      "Unknown", "Union", "Difference", "Intersection", "Create One System", "Create Several Systems"};
  const auto tag = [](const ZavPersistentBody* body) {
    return body ? std::to_string(body->GetBody()->GetTag()) : std::string("NULL");
  };
  // The table starts at option -1, hence the shift by one: -1 prints Unknown, 0 prints Union and 4
  // prints Create Several Systems. Values beyond either end print Not defined.
  output << "  _ClashSolverOption            = "
         << (_Option >= -1 && _Option < 5 ? Options[_Option + 1] : "Not defined")
         << "\n  _KeepUntouchedDomains = " << (keepUntouchedDomains ? "TRUE" : "FALSE") << "\n";
  DumpReferenceEdition(output);
  output << " ---------- Boolean Input Bodies -----------\n  _PartBody = " << tag(GetInputPersistentBody())
         << "\n  _ToolBody = " << tag(GetTool()) << "\n#--------------------------------------------------#\n";
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::DumpOutput(output);
  DumpResultAndInputs(output, "Boolean");
}
