#pragma once
#include <algorithm>
#include <memory>
#include <string_view>

#include "EditEffort.h"
#include "WorkTask.h"

inline namespace kernel {

// All ways of an edit come to much the same searches. Once one was in vain, each further one gets half of what is left:
// where such a search leads on, it takes some hundredths of a second.
//
//   VainWork time("Sorting", 1.5);  // all that this edit may work in vain on it
//   ...                             // ends with a KernelFailure when that is spent
//   time.Succeeds();
class VainWork {
 public:
  VainWork(std::string_view name, double all)
      : _InVain(Known(name)), _Effort(*_InVain > 0 ? std::max(0., all - *_InVain) / 2 : EditEffort::Enough) {}
  ~VainWork() {
    if (_IsInVain) *_InVain += EditEffort::Worked() - _Start;
  }
  VainWork(const VainWork&) = delete;
  VainWork& operator=(const VainWork&) = delete;
  void Succeeds() { _IsInVain = false; }

 private:
  static std::shared_ptr<double> Known(std::string_view name) {
    const WorkTask task(name);
    if (const std::shared_ptr<void> kept = task.Kept()) return std::static_pointer_cast<double>(kept);
    const auto none = std::make_shared<double>(0);
    task.Keep(none);
    return none;
  }

  const std::shared_ptr<double> _InVain;
  const double _Start = EditEffort::Worked();
  const EditEffort _Effort;
  bool _IsInVain = true;
};

}  // namespace kernel
