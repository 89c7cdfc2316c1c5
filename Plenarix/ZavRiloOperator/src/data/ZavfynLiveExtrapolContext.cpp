#include "ZavfynLiveExtrapolContext.h"

#include "ZavRiloShapeUtilities.h"

using Context = ZavfynLiveExtrapolContext;
using Input = ZavfynLiveCellsInputData;

void ZavfynLiveExtrapolInputData::AppendTo(ZavPersistentOperator& op) const {
  auto* receiver = ZavGetReceiver<Context::Receiver>(op);
  if (!receiver) return;
  if (data.type != EdgesUpToTarget) return receiver->AppendCells(data.cells, data.value, data.type);
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdges(data.cells, edges);
  receiver->AppendEdgesUpToTarget(edges, data.target);
}

int Context::AppendUpToTargetInputData(const ZavListPtrZavCell& edges, ZavBody* target, bool streamed) {
  if (!target) ZAV_THROW(InvalidInternalData);
  return Update({edges, 0, Input::EdgesUpToTarget, target}, nullptr, streamed);
}

void Context::GetAllCells(int chain, ZavListPtrZavCell& cells) const {
  cells.RemoveAll();
  for (const Input& input : GetInputs(chain)) cells.Append(input.data.cells);
  cells.RemoveDuplicates();
}

void Context::GetAllInputPersistentCells(ZavListPtrZavPersistentCell& cells) const {
  cells.RemoveAll();
  for (int chain = 0; chain < GetNbChains(); ++chain)
    for (const Input& input : GetInputs(chain)) cells.Append(input.GetPersistentCells());
}

// --- Options and records ----------------------------------------------------------------------------------------

void Context::Take(Options other) {
  if (other.continuityMode != 1 && other.continuityMode != 2) other.continuityMode = options.continuityMode;
  options = other;
}

static void Exchange(ZavOperatorRecord& record, Context::Options& options) {
  if (record.Version(1) != 1) ZAV_THROW(InvalidInternalData);
  record.Short(options.propagationMode, "PropagationMode");
  record.Short(options.normalExtrapolation, "NormalExtrapolation");
  record.Flag(options.manageAutoIntersections, "ManageAutoIntersections");
  record.Short(options.targetBodiesTrimmingMode, "TargetBodiesTrimmingMode");
  record.Short(options.continuityMode, "ContinuityMode");
}

void Context::WriteOptions(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  Options copy = options;
  Exchange(record, copy);
}

void Context::ReadOptions(ZavMathStream& stream) {
  ZavOperatorRecord record(stream, *GetFactory());
  Options read{1, 0, false, 0, 0};
  Exchange(record, read);
  Take(read);
}

namespace {
struct OldData : Input::Data {
  void Exchange(ZavOperatorRecord& record) { Data::Exchange(record, "ExtrapolValue", false); }
};
}  // namespace

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale) {
  for (const OldData& input : ZavReadContext<OldData>({stream, factory, scale}, "nbExtrapolInputData"))
    op.AppendCells(input.cells, input.value, input.type);
}

void Context::ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op) {
  for (const OldData& input : ZavReadContext<OldData>({stream, factory}, "nbExtrapolInputData"))
    if (input.type == Input::Vertices || input.type == Input::Edges)
      op.AppendCells(input.cells, input.value, input.type);
}

void Context::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 30, "#     LiveExtrapolContext       ");
  output << "\x95"
            " Options \n"
         << " - ContiuityMode : " << options.continuityMode << "\n - PropagationMode : " << options.propagationMode
         << "\n - NormalExtrapolation : " << options.normalExtrapolation
         << "\n - TargetBodiesTrimmingMode : " << options.targetBodiesTrimmingMode
         << "\n - ManageAutoIntersections = " << options.manageAutoIntersections << "\n\n";
  GetAdmin(0)->DumpChain(output);
  if (GetAdmin(0)->GetNbElts()) output << "\n";
  GetAdmin(1)->DumpChain(output);
  output << "\n";
}
