#pragma once

inline namespace kernel {

// For work that measures the volume of many solids with the same faces, as cutting one into pieces does. While it
// lives, this thread measures every face once: a new piece costs its new faces.
//
//   const MeasuredOnce faces;  // for the whole run; inside of another one it does nothing
class MeasuredOnce {
 public:
  MeasuredOnce();
  ~MeasuredOnce();
  MeasuredOnce(const MeasuredOnce&) = delete;
  MeasuredOnce& operator=(const MeasuredOnce&) = delete;

 private:
  const bool _IsFirst;
};

}  // namespace kernel
