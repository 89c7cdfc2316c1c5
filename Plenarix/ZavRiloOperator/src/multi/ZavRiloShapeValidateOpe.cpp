/*
 * Joins several bodies into one compatible body and tries to close wires with the geometry they
 * meet. A run first combines the inputs, then extracts wires from the combined body and asks a
 * nested operator for a closure of each suitable one. The closures are combined with the result,
 * and wires with branches send this round again until nothing more closes. With a draw body, the
 * final result is built from that body and the closures alone. Nested operators work in the same
 * infrastructure, and a flag for branches, shared between the run and the search for closures,
 * steers the repetition.
 */
#include "ZavRiloShapeValidateOpe.h"

#include <algorithm>
#include <deque>

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloDrawClosureOpe.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleCombineImpl.h"
#include "ZavRiloShapeSingleCompatibleImpl.h"
#include "ZavRiloShapeSingleCompatibleOpe.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

namespace {

// WriteInput fills this by position, so the order of the two fields matters there as well as in
// the stream.
struct ValidateInputs {
  static constexpr short Newest = 1;
  bool drawClosure = true;
  ZavBody* drawBody = nullptr;
  void Exchange(ZavOperatorRecord& record) {
    record.Flag(drawClosure, "DrawClosure");
    record.Object(drawBody);
  }
};

class ValidateImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using Bodies = ZavListPtrZavPersistentBody;
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;

  void SetDrawBody(ZavBody* body);
  void DisableDrawClosure() { _DrawClosure = false; }

  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeValidate; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  ZavPersistentBody* MakeCompatible(const Bodies& bodies);
  Bodies DrawClosure(ZavPersistentBody* body);
  ZavPersistentBody* RunDrawClosure(ZavPersistentBody* body, ZavPersistentBody* wire);

  ZavPersistentBody* _DrawBody = nullptr;
  // Reset at the start of a run and then only ever raised, so that the later rounds know that they
  // work on the remains of a branching wire.
  bool _HasBranches = false;  // some wire
  // Starts from the global setting. DisableDrawClosure can switch it off, but nothing here
  // switches it on against that setting.
  bool _DrawClosure = !GetLiveShapeDisableDrawClosure();
};

// The body must not be null, which the creation for drawing tests beforehand. It has to become an
// input before its persistent counterpart is looked up. Empty bodies and bodies with volumes are
// refused; points, wires and faces are accepted.
void ValidateImpl::SetDrawBody(ZavBody* body) {
  AppendInputBody(body);  // nothing to do when it is one already
  _DrawBody = GetPersistentCellInfra()->GetPersistentBodyFromBody(body);
  if (body->GetNbDomains() == 0 || body->GetHighestDimension() > 2) ZAV_THROW(InvalidInternalData);
}

int ValidateImpl::RunAllPassZavRiloShapeOperator() {
  const Bodies& inputs = GetInputPersistentBodies();
  // Only a body whose highest dimension is 1 counts. A wire inside a body that also has faces does
  // not start the search, but once started, the search looks at all wires of the combined body.
  const bool hasWires = std::any_of(inputs.begin(), inputs.end(),
                                    [](const auto* input) { return input->GetBody()->GetHighestDimension() == 1; });
  ZavPersistentBody* result = MakeCompatible(inputs);
  Bodies closures;
  _HasBranches = false;
  if (result && _DrawClosure && hasWires) closures = DrawClosure(result);
  // What stays of a wire with branches may close beside the faces that it has given.
  for (Bodies more = closures; !more.IsEmpty() && (_HasBranches || !_DrawBody);) {
    more.Append(result);
    result = MakeCompatible(more);
    more = result && _HasBranches ? DrawClosure(result) : Bodies();
    closures.Append(more);
  }
  // The combined inputs served only to find closures here. If there are none, the list holds the
  // draw body alone, MakeCompatible returns null for fewer than two bodies, and the run ends with
  // an error.
  if (_DrawBody) {
    closures.Append(_DrawBody);
    result = MakeCompatible(closures);
  }
  SetResultBeforeRedoFeature(result);
  // An error that is already recorded is kept, as it may tell more than the general one.
  if (!result && !GetPersistentCellInfra()->GetLastError())
    GetPersistentCellInfra()->SetLastError("TopOpIntInvalidInput");
  return result ? 0 : 1;
}

// Runs a part of the work in the same infrastructure; what it refuses has no result.
static ZavPersistentBody* RunInside(ZavRiloShapeExtTopOperator& op, ZavPersistentOperator* son) {
  ZavPersistentBody* result = nullptr;
  // Tested outside the try block, so an operator that could not be created ends the whole run and
  // is not taken for a refusal.
  if (!son) ZAV_THROW(InvalidInternalData);
  try {
    const int status = op.GetLiveInfra().RunSameInfraOperator(son, result, op.GetPersistentContext());
    return status == 0 ? result : nullptr;
  } catch (const ZavError& error) {
    // An interruption must pass through. Swallowed here, it would look like a wire that does not
    // close, and the search would go on.
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}

ZavPersistentBody* ValidateImpl::MakeCompatible(const Bodies& bodies) {
  // One body has nothing to be combined with. A run with a single input therefore has no result,
  // even if that input is valid.
  if (bodies.Size() < 2) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto together = ZavCreateRiloShapeSingleCompatibleOpe(GetFactory(), &data, &GetLiveInfra(), bodies);
  // Has to be set before the run. If the creation failed this is skipped, and RunInside throws for
  // the null.
  if (together) static_cast<ZavRiloShapeSingleCompatibleImpl*>(together->RequireExtensible())->KeepAll();
  return RunInside(*this, together.get());
}

// --- Wires that close with the others ---------------------------------------------------------------------------

namespace {

// The vertices of a wire, each with its own edges there, and whether others meet it.
struct WireCorner {
  ZavVertex* vertex;
  ZavListPtrZavEdge edges;
  bool isMet;
};

// Compares the edges that the whole body has at a vertex with those of the wire. With three edges
// around and two of them in the wire, something else meets the vertex; with equal numbers the
// vertex belongs to the wire alone.
std::vector<WireCorner> CornersOf(const ZavDomain& wire, const ZavBody& body) {
  ZavListPtrZavCell vertices, edges;
  wire.GetCells(vertices, 0);
  wire.GetCells(edges, 1);
  std::vector<WireCorner> corners;
  for (ZavCell* vertex : vertices) {
    ZavListPtrZavEdge around;
    body.GetEdgesAround(vertex->GetAsVertex(), around);
    WireCorner& corner = corners.emplace_back(WireCorner{vertex->GetAsVertex(), {}, false});
    for (ZavEdge* edge : around)
      if (edges.Contains(edge)) corner.edges.Append(edge);
    corner.isMet = corner.edges.Size() < around.Size();
  }
  return corners;
}

// The ways through a wire with branches from one place where it meets the others to the next, the shortest first.
std::vector<ZavListPtrZavCell> WaysThrough(const std::vector<WireCorner>& corners) {
  const auto at = [&](const ZavVertex* vertex) { return std::ranges::find(corners, vertex, &WireCorner::vertex); };
  std::vector<ZavListPtrZavCell> ways;
  for (const WireCorner& start : corners) {
    if (!start.isMet) continue;
    // Shared by all ways from this start, so a vertex is reached once, by a way with the fewest
    // edges. It also keeps a way from returning to its start or running in circles.
    ZavListPtrZavVertex seen{start.vertex};
    std::deque<std::pair<const WireCorner*, ZavListPtrZavCell>> open{{&start, {}}};
    for (; !open.empty(); open.pop_front()) {
      const auto [corner, way] = open.front();
      for (ZavEdge* edge : corner->edges) {
        const bool isForward = edge->GetStartVertex() == corner->vertex;
        const auto next = at(isForward ? edge->GetEndVertex() : edge->GetStartVertex());
        if (next == corners.end() || !seen.AppendIfAbsent(next->vertex)) continue;
        ZavListPtrZavCell longer = way;
        longer.Append(edge);
        // A way ends at the first corner that others meet and never runs through it. For a star of
        // three edges with all three tips met, each tip gives two ways of two edges, six in all,
        // as each pair is found from both ends.
        if (next->isMet)
          ways.push_back(longer);
        else
          open.emplace_back(&*next, longer);
      }
    }
  }
  // Stable, so ways of equal length keep the order in which they were found and the choice between
  // them does not vary.
  std::ranges::stable_sort(ways, {}, &ZavListPtrZavCell::Size);
  return ways;
}

}  // namespace

// The later wires may also close along the earlier ones. Of one with branches this gives the first way that closes, and
// of what such ways leave one face at a time, as the next may end at it.
ValidateImpl::Bodies ValidateImpl::DrawClosure(ZavPersistentBody* body) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavListPtrZavDomain all, wires;
  body->GetBody()->GetDomains(0, 3, all);
  body->GetBody()->GetDomains(1, 1, wires);
  // The wires are taken out of the surroundings, since each is merged in again on its own when its
  // turn comes.
  Bodies others{infra.CreateNewPersistentBodyWithDomainList(all.Difference(wires), {body})}, closures;
  for (const ZavDomain* wire : wires) {
    // Once a wire has branches, a closure changes what is left of it. The search stops and the
    // caller combines the bodies before it asks again.
    if (_HasBranches && !closures.IsEmpty()) break;
    const std::vector<WireCorner> corners = CornersOf(*wire, *body->GetBody());
    // A wire that others meet at fewer than two places is skipped, and later wires do not get it
    // as a neighbour either.
    if (std::ranges::count_if(corners, &WireCorner::isMet) < 2) continue;
    // More than two own edges at a corner make a branch. In rounds after a branching wire, two are
    // enough where others meet: what is left may run through the end of an earlier closure and has
    // to be split there, which WaysThrough does.
    const bool branches = std::ranges::any_of(corners, [&](const WireCorner& corner) {
      return corner.edges.Size() > (_HasBranches && corner.isMet ? 1 : 2);
    });
    _HasBranches |= branches;
    std::vector<ZavListPtrZavCell> ways(1);
    // A wire without branches is one single way made of all its edges.
    branches ? void(ways = WaysThrough(corners)) : wire->GetCells(ways[0], 1);
    for (const ZavListPtrZavCell& way : ways) {
      ZavPersistentBody* alone = infra.CreateExtractPersistentBody(body, way);
      Bodies together = others;
      together.Append(alone);
      ZavPersistentBody* closure =
          RunDrawClosure(infra.CreateNewPersistentBodyByMergingPersistentBodyList(together), alone);
      // Added whether or not its own closure succeeds, and only after the merge, where the wire is
      // already present. Parts of a branching wire are not added, as the next round finds them in
      // the combined body.
      if (!branches) others.Append(alone);
      // A way that does not close is no error; the next longer one is tried, and the first success
      // ends the attempts for this wire.
      if (!closure) continue;
      closures.Append(closure);
      break;
    }
  }
  return closures;
}

ZavPersistentBody* ValidateImpl::RunDrawClosure(ZavPersistentBody* body, ZavPersistentBody* wire) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // The operator lives until the end of this statement, long enough for the run, while the body it
  // returns is used after it is gone.
  return RunInside(*this, ZavCreateRiloDrawClosureOpe(GetFactory(), &data, body, wire, &GetLiveInfra()).get());
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ValidateImpl::RequireDefinitionOfInputAndOutputObjects() {
  for (const ZavPersistentBody* input : GetInputPersistentBodies()) AddInputBody(input->GetBody(), 33);
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ValidateImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  // Written as a plain body, or as null without a draw body, which is how loading chooses between
  // the two creations.
  ZavWriteLiveInputs(stream, ValidateInputs{_DrawClosure, _DrawBody ? _DrawBody->GetBody() : nullptr}, *this);
}

void ValidateImpl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  const std::string line = "# -----------------------------\n";
  output << line << "#     LiveShapeValidate        \n" << line;
  if (_DrawBody) output << "  Special POSTDRAW Mode : [InputDrawBody=tag" << _DrawBody->GetBody()->GetTag() << "]\n";
  output << "  _DrawClosureON = " << (_DrawClosure ? "TRUE" : "FALSE") << "\n\n";
  output << " ---------- LiveValidate Input Body List -----------\n";
  ZavfynUtilDebug::DumpList(GetAllInputBodies(), "ValidateInputBodyList", output);
  output << "#--------------------------------------------------#\n";
}

void ValidateImpl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::DumpOutput(output);
  output << "  _DrawClosureON = " << (_DrawClosure ? "TRUE" : "FALSE")
         << "\n\n <----+----- LiveValidate OutputBody ----+----->\n\nValidateOutputBodyList";
  if (GetResult()) output << " " << GetResult()->GetTag();
  output << "\n";
}

}  // namespace

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeValidateOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built on the first call, so it does not depend on the order in which static objects of other
  // files are initialised.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeValidateOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeValidate;
}
void Front::DisableDrawClosure() {
  // The cast relies on the creation functions below, which put a ValidateImpl behind the front.
  auto* implementation = static_cast<ValidateImpl*>(RequireExtensible());
  implementation ? implementation->DisableDrawClosure() : ZavHoxnull();
}

std::unique_ptr<Front> ZavCreateRiloShapeValidate(ZavGeoFactory* factory, const ZavTopData* data,
                                                  const ZavListPtrZavBody& bodies) {
  if (!factory || !data || bodies.IsEmpty() || bodies.Contains(nullptr)) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<ValidateImpl>(factory, bodies, data->GetSoftwareConfiguration()));
}

std::unique_ptr<Front> ZavCreateRiloShapeValidate(ZavGeoFactory* factory, const ZavTopData* data,
                                                  const ZavListPtrZavPersistentBody& bodies, ZavRiloInfra* infra) {
  // The list must be non-empty and free of nulls, as the bodies are used later without a test.
  if (!factory || !data || !infra || bodies.IsEmpty() || bodies.Contains(nullptr)) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<ValidateImpl>(factory, bodies, data->GetSoftwareConfiguration(), *infra));
}

std::unique_ptr<Front> ZavCreateRiloShapeValidateForDraw(ZavGeoFactory* factory, const ZavTopData* data,
                                                         const ZavListPtrZavBody& bodies, ZavBody* drawBody) {
  if (!drawBody) return ZavHoxnull(), nullptr;
  auto front = ZavCreateRiloShapeValidate(factory, data, bodies);
  // May throw for a draw body that is empty or has volumes; the front is then released on the way
  // out.
  if (front) static_cast<ValidateImpl*>(front->RequireExtensible())->SetDrawBody(drawBody);
  return front;
}

std::unique_ptr<Front> ZavLoadRiloShapeValidate(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, ValidateInputs>(stream, scale, [](auto& recorded, ValidateInputs& in) {
    ZavListPtrZavBody bodies;
    // Recorded objects that are not bodies are skipped. The draw body became an input when it was
    // set, so it may stand in this list too, and appending it again changes nothing.
    for (ZavGeometry* object : recorded.inputs)
      if (ZavBody* body = ZavCast<ZavBody>(object)) bodies.Append(body);
    auto front = in.drawBody ? ZavCreateRiloShapeValidateForDraw(recorded.factory, &recorded.data, bodies, in.drawBody)
                             : ZavCreateRiloShapeValidate(recorded.factory, &recorded.data, bodies);
    // Only a recorded "off" is applied. With a recorded "on", the global setting at load time
    // decides.
    if (front && !in.drawClosure) front->DisableDrawClosure();
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeValidate)
