#pragma once

inline namespace kernel {

// The ways of one edit begin alike: they take off the same features, move the same faces and build the same rounds.
// While it lives, this thread does each `WorkTask` once.
//
//   const WorkOnce once;  // for the whole edit; inside of another one it does nothing
class WorkOnce {
 public:
  WorkOnce();
  ~WorkOnce();
  WorkOnce(const WorkOnce&) = delete;
  WorkOnce& operator=(const WorkOnce&) = delete;

 private:
  const bool _IsFirst;
};

}  // namespace kernel
