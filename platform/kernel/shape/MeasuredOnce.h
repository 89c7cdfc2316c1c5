#pragma once

inline namespace kernel {

// For work that measures many solids with the same faces, as edits do, and cutting one into pieces. While it lives,
// this thread measures every face once, and finds out once where it has an inside, and which of the free forms are
// planes, cylinders and so on: a new solid costs its new faces.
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

// In this thread; `MeasuredOnce` calls them.
void RememberForms(bool remember);    // of free-form faces
void RememberInsides(bool remember);  // places inside faces

}  // namespace kernel
