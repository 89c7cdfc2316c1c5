/*
 * Keeps for each thread a map from shapes to the names of the ways that led to them. By and
 * NoteWay add a name, CarryWays hands the names of one shape on to another, and WaysTo reads them.
 * Nothing is written unless the environment asks for it.
 */
#include "WaysTaken.h"

#include <TopTools_ShapeMapHasher.hxx>
#include <cstdlib>
#include <string_view>

inline namespace kernel {

namespace {

// The shapes stay in memory, so that no other one gets their place.
using Ways = NCollection_DataMap<TopoDS_Shape, std::set<std::string>, TopTools_ShapeMapHasher>;
thread_local Ways Known;

std::set<std::string>& WaysOf(const TopoDS_Shape& shape) {
  if (!Known.IsBound(shape)) Known.Bind(shape, {});
  return Known.ChangeFind(shape);
}

}  // namespace

bool AreWaysWanted() {
  // Read once per process: setting the variable later has no effect.
  static const char* const wanted = std::getenv("ZavShowWays");
  return wanted && std::string_view(wanted) == "1";
}

void NoteWay(const char* way, const TopoDS_Shape& shape) {
  if (AreWaysWanted() && !shape.IsNull()) WaysOf(shape).insert(way);
}

KernelResult By(const char* way, const KernelResult& result) {
  NoteWay(way, result.shape);
  return result;
}

void CarryWays(const TopoDS_Shape& from, const TopoDS_Shape& to) {
  // The map compares with IsSame, so such a shape has these names already.
  if (!AreWaysWanted() || from.IsNull() || to.IsNull() || from.IsSame(to) || !Known.IsBound(from)) return;
  const std::set<std::string> ways = Known.Find(from);
  WaysOf(to).insert(ways.begin(), ways.end());
}

std::set<std::string> WaysTo(const TopoDS_Shape& shape) {
  return Known.IsBound(shape) ? Known.Find(shape) : std::set<std::string>();
}

}  // namespace kernel
