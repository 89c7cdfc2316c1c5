#pragma once
#include <map>
#include <string>

#include "ZavfynEdgePath.h"

class ZavHoxOutput;

// What became of each way to close a wire, for who wants to know why a face is missing.
class EdgePathTraces {
 public:
  enum End { InitialPath, ClosedPath, DuplicatePath, MatterLine, MatterSide };  // at which step it was given up

  explicit EdgePathTraces(bool isOn = false) : _IsOn(isOn) {}
  void Grow(const ZavfynEdgePath& path, unsigned parent = 0);  // after a path began or got an edge
  void GiveUp(const ZavfynEdgePath& path, End end);
  void Write(ZavHoxOutput& output) const;

 private:
  struct Trace {
    std::string text, end;
  };
  bool _IsOn;
  std::map<unsigned, Trace> _Traces;
};
