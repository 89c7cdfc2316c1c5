#include "EdgePathTraces.h"

#include "ZavHoxOutput.h"

void EdgePathTraces::Grow(const ZavfynEdgePath& path, unsigned parent) {
  if (!_IsOn) return;
  ZavListPtrZavCell edges;
  path.GetEdgesAsCells(edges);
  const auto [trace, isNew] = _Traces.try_emplace(path.GetId());
  std::string& text = trace->second.text;
  if (isNew) text = parent ? "{ Son of ID#" + std::to_string(parent) + " } " : "{ Inital } ";
  for (int i = isNew ? 1 : edges.Size(); i <= edges.Size(); ++i)
    text += "E_" + std::to_string(edges[i]->GetTag()) + " --> ";
}

void EdgePathTraces::GiveUp(const ZavfynEdgePath& path, End end) {
  if (!_IsOn) return;
  static const char* const steps[] = {"Initial Path", "Closed Path", "Duplicate Path", "MatterLine", "MatterSide"};
  _Traces[path.GetId()].end = " [" + std::string(steps[end]) + "] Invalid !";
}

void EdgePathTraces::Write(ZavHoxOutput& output) const {
  if (_Traces.empty()) return;
  output << "\nLiveDrawClosure Execution Traces\n------------------------------------------ \n";
  for (const auto& [id, trace] : _Traces)
    output << "FynEdgePath_ID#" << static_cast<int>(id) << " : " << trace.text
           << (trace.end.empty() ? std::string(" OK !") : trace.end) << "\n";
  output << "\n";
}
