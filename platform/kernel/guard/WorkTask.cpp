/*
 * Remembers, for each thread, what tasks have led to while a WorkOnce lives. The outermost
 * WorkOnce makes the memory and clears it; without one, Answer just does the work and Keep does
 * nothing. Results and refusals go into one list, work that others go on with into a list per
 * name. Both drop their oldest entry when they are full, and neither takes in anything once the
 * effort is spent.
 */
#include "WorkTask.h"

#include <deque>
#include <exception>

#include "EditEffort.h"
#include "KernelBasics.h"

inline namespace kernel {

namespace {

struct Done {
  WorkTask task;
  KernelResult result;
  std::vector<TopoDS_Face> left;
  std::exception_ptr refusal;
  double given = 0;  // of work, for want of which some faces may have stayed
};

struct KeptWork {
  WorkTask task;
  std::shared_ptr<void> work;
};

constexpr size_t MOST = 300;  // their shapes stay in memory

struct Memory {
  std::deque<Done> answers;
  // The keys are views, so the text of a name has to outlive the memory, as a literal does.
  std::map<std::string_view, std::deque<KeptWork>> kept;  // by the name of the task
};
thread_local std::optional<Memory> Known;

const Done* Find(const WorkTask& task) {
  // Needs a living memory: callers test Known first.
  const auto found = std::ranges::find(Known->answers, task, &Done::task);
  return found == Known->answers.end() ? nullptr : &*found;
}

void Remember(const Done& done) {
  if (EditEffort::IsSpent()) return;  // with more time, it might end otherwise
  Known->answers.push_back(done);
  if (Known->answers.size() > MOST) Known->answers.pop_front();
}

// Who gets a result may add steps to its history.
KernelResult CopyOf(const KernelResult& result) {
  KernelResult copy;
  copy.Then(result);
  return copy;
}

}  // namespace

WorkOnce::WorkOnce() : _IsFirst(!Known) {
  if (_IsFirst) Known.emplace();
}

WorkOnce::~WorkOnce() {
  if (_IsFirst) Known.reset();
}

WorkTask& WorkTask::operator<<(const TopoDS_Shape& shape) {
  _Shapes.push_back(shape);
  return *this;
}

WorkTask& WorkTask::operator<<(const Handle(Standard_Transient) & geometry) {
  _Geometry.push_back(geometry);
  return *this;
}

WorkTask& WorkTask::operator<<(const gp_Trsf& motion) {
  for (int row = 1; row <= 3; row++)
    for (int column = 1; column <= 4; column++) *this << motion.Value(row, column);
  return *this;
}

// Shapes have to agree in place and orientation too, geometry has to be the same object, and
// numbers match exactly. Each kind has its own list, so the order between kinds does not count.
bool WorkTask::operator==(const WorkTask& other) const {
  const auto same = [](const TopoDS_Shape& a, const TopoDS_Shape& b) { return a.IsEqual(b); };
  return _Name == other._Name && _Numbers == other._Numbers && _Geometry == other._Geometry &&
         std::ranges::equal(_Shapes, other._Shapes, same);
}

KernelResult WorkTask::Answer(const std::function<KernelResult()>& work, std::vector<TopoDS_Face>* left) const {
  if (!Known) return work();
  constexpr double Much = 2;  // times as much as before is worth another try
  const double given = left ? EditEffort::Left(EditEffort::Enough) : 0;
  const auto isWorthMore = [&](const Done& done) {
    // What was refused or left faces with 0.5 to spend is done again with 1.2, but not with 0.9.
    // Without `left`, `given` is 0 and nothing is dropped.
    return given > Much * done.given && (done.refusal || !done.left.empty()) && done.task == *this;
  };
  std::erase_if(Known->answers, isWorthMore);
  if (const Done* known = Find(*this)) {
    if (left) *left = known->left;
    if (known->refusal) std::rethrow_exception(known->refusal);
    return CopyOf(known->result);
  }
  Done done{*this, {}, {}, nullptr, given};
  try {
    done.result = work();
  } catch (...) {
    done.refusal = std::current_exception();
  }
  if (left) done.left = *left;
  // Before the rethrow, so that the refusal is remembered as well.
  Remember(done);
  if (done.refusal) std::rethrow_exception(done.refusal);
  return CopyOf(done.result);
}

KernelResult WorkTask::AnswerUnlessRefused(const std::function<KernelResult()>& work) const {
  if (!Known) return work();
  if (const Done* known = Find(*this)) std::rethrow_exception(known->refusal);
  try {
    return work();
  } catch (...) {
    // A success is not stored, so the work runs again at the next call.
    Remember({*this, {}, {}, std::current_exception()});
    throw;
  }
}

std::shared_ptr<void> WorkTask::Kept() const {
  if (!Known) return {};
  const std::deque<KeptWork>& alike = Known->kept[_Name];
  const auto found = std::ranges::find(alike, *this, &KeptWork::task);
  return found == alike.end() ? nullptr : found->work;
}

void WorkTask::Keep(std::shared_ptr<void> work, size_t most) const {
  if (!Known) return;
  std::deque<KeptWork>& alike = Known->kept[_Name];
  // The old entry goes even when the effort is spent and no new one follows.
  std::erase_if(alike, [&](const auto& kept) { return kept.task == *this; });
  if (EditEffort::IsSpent()) return;  // with more time, it might end otherwise
  alike.push_back({*this, std::move(work)});
  if (alike.size() > most) alike.pop_front();
}

}  // namespace kernel
