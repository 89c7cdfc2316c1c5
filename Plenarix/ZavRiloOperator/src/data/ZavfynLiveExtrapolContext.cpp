/*
 * Holds the inputs and options of an extrapolation and moves them between context, streams and
 * operator. Inputs are cells with a value or edges with a target body, and both end up in the
 * Receiver through Recorded or directly from a stream. Older stream layouts are read through
 * OldData, which knows no target. Options are exchanged separately from the inputs.
 */
#include "ZavfynLiveExtrapolContext.h"

#include "ZavRiloShapeUtilities.h"

using Context = ZavfynLiveExtrapolContext;
using Input = ZavfynLiveCellsInputData;

void ZavfynLiveExtrapolInputData::AppendTo(ZavPersistentOperator& op) const {
  if (auto* receiver = ZavGetReceiver<Context::Receiver>(op)) Context::Recorded{data}.AppendTo(*receiver);
}

void Context::Recorded::AppendTo(Receiver& op) const {
  // Other types carry their value along; up-to-target input is reduced to edges and passes its
  // target instead.
  if (type != Input::EdgesUpToTarget) return op.AppendCells(cells, value, type);
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdges(cells, edges);
  op.AppendEdgesUpToTarget(edges, target);
}

int Context::AppendUpToTargetInputData(const ZavListPtrZavCell& edges, ZavBody* target, bool streamed) {
  if (!target) ZAV_THROW(InvalidInternalData);
  // The value is a fixed 0, so Update tells such records apart by cells and target. As the type is
  // not Vertices, they go to chain 0.
  return Update({edges, 0, Input::EdgesUpToTarget, target}, nullptr, streamed);
}

void Context::GetAllCells(int chain, ZavListPtrZavCell& cells) const {
  cells.RemoveAll();
  for (const Input& input : GetInputs(chain)) cells.Append(input.data.cells);
  // Different records may name the same cell, so duplicates are dropped here.
  // GetAllInputPersistentCells keeps them.
  cells.RemoveDuplicates();
}

void Context::GetAllInputPersistentCells(ZavListPtrZavPersistentCell& cells) const {
  cells.RemoveAll();
  for (int chain = 0; chain < GetNbChains(); ++chain)
    for (const Input& input : GetInputs(chain)) cells.Append(input.GetPersistentCells());
}

// --- Options and records ----------------------------------------------------------------------------------------

void Context::Take(Options other) {
  // A continuity mode other than 1 or 2 does not replace the current one. With 2 stored and 0
  // given, 2 stays while the other options are taken over.
  if (other.continuityMode != 1 && other.continuityMode != 2) other.continuityMode = options.continuityMode;
  options = other;
}

void Context::Options::Exchange(ZavOperatorRecord& record) {
  const short version = record.Section(1, [&] {
    record.Short(propagationMode, "PropagationMode");
    record.Short(normalExtrapolation, "NormalExtrapolation");
    record.Flag(manageAutoIntersections, "ManageAutoIntersections");
    record.Short(targetBodiesTrimmingMode, "TargetBodiesTrimmingMode");
    record.Short(continuityMode, "ContinuityMode");
  });
  // The section has a single known layout, so another version is an error.
  if (version != 1) ZAV_THROW(InvalidInternalData);
}

void Context::Options::ExchangeOld(ZavOperatorRecord& record, short trimmingSince) {
  // Streams before version 2 lack this flag, so it is reset rather than left at its previous
  // value. The trimming mode is read from the version the caller names, and keeps its value in
  // older streams.
  manageAutoIntersections = false;
  record.Short(propagationMode, "PropagationMode");
  record.Short(normalExtrapolation, "NormalExtrapolation");
  if (record.Since(2)) record.Flag(manageAutoIntersections, "ManageAutoIntersections");
  if (record.Since(trimmingSince)) record.Short(targetBodiesTrimmingMode, "TargetBodiesTrimmingMode");
}

void Context::WriteOptions(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  Options(options).Exchange(record);
}

void Context::ReadOptions(ZavMathStream& stream) {
  ZavOperatorRecord record(stream, *GetFactory());
  // Reading goes into a separate object, so a failed exchange leaves the options of the context
  // unchanged. Take then filters the continuity mode.
  Options read{1, 0, false, 0, 0};
  read.Exchange(record);
  Take(read);
}

namespace {
// Fixes the value key and leaves out the target, whatever the version of the record.
struct OldData : Input::Data {
  void Exchange(ZavOperatorRecord& record) { Data::Exchange(record, "ExtrapolValue", false); }
};
}  // namespace

void Context::ExchangeInputs(ZavOperatorRecord& record, std::vector<Recorded>& inputs, short since) {
  // Records from version since on use the common run input layout. Older ones are read as OldData
  // and copied into the inputs.
  if (!record.Before(since)) return ZavExchangeRunInputs(record, inputs);
  std::vector<OldData> old;
  record.Section(0, [&] { record.Items(old, "nbExtrapolInputData"); });
  for (const OldData& each : old) inputs.push_back({each});
}

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale) {
  for (const OldData& input : ZavReadContext<OldData>({stream, factory, scale}, "nbExtrapolInputData"))
    op.AppendCells(input.cells, input.value, input.type);
}

void Context::ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op) {
  // Types other than vertices and edges are dropped silently here, whereas ReadInput passes them
  // all on and also applies a scale.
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
  // The separating blank line is written only if the edge chain has elements.
  if (GetAdmin(0)->GetNbElts()) output << "\n";
  GetAdmin(1)->DumpChain(output);
  output << "\n";
}
