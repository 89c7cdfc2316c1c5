#pragma once
// What an edit may ask for again. The same work on the same shapes gives the same answer, which is remembered as long
// as a `WorkOnce` lives:
//
//   return (WorkTask("Move") << solid << faces << motion).Answer([&] { return Move(solid, faces, motion); });

#include <TopoDS_Face.hxx>
#include <functional>
#include <gp_Trsf.hxx>
#include <memory>
#include <string_view>
#include <type_traits>
#include <vector>

#include "ResultKernel.h"
#include "WorkOnce.h"

inline namespace kernel {

class WorkTask {
 public:
  explicit WorkTask(std::string_view name) : _Name(name) {}

  // Everything that the answer depends on.
  WorkTask& operator<<(const TopoDS_Shape& shape);
  WorkTask& operator<<(const Handle(Standard_Transient) & geometry);
  WorkTask& operator<<(const gp_Trsf& motion);
  template <class Number>
  requires std::is_arithmetic_v<Number> WorkTask& operator<<(Number number) {
    _Numbers.push_back(static_cast<double>(number));
    return *this;
  }
  template <class Each>
  WorkTask& operator<<(const std::vector<Each>& list) {
    *this << list.size();
    for (const Each& each : list) *this << each;
    return *this;
  }
  bool operator==(const WorkTask& other) const;

  // A refusal is an answer, too, unless it came for lack of time. `left`: faces that the work could not do.
  KernelResult Answer(const std::function<KernelResult()>& work, std::vector<TopoDS_Face>* left = nullptr) const;
  // Remembers refusals alone: for work on shapes that are made anew each time, which the task tells by numbers.
  KernelResult AnswerUnlessRefused(const std::function<KernelResult()>& work) const;
  // For work that others go on with from where it stands, and for answers that are no results: what was kept for the
  // task, or null. Of tasks with the same name the last few are kept, as such work may be large.
  std::shared_ptr<void> Kept() const;
  void Keep(std::shared_ptr<void> work, size_t most = 4) const;

 private:
  std::string_view _Name;
  std::vector<TopoDS_Shape> _Shapes;
  std::vector<Handle(Standard_Transient)> _Geometry;
  std::vector<double> _Numbers;
};

}  // namespace kernel
