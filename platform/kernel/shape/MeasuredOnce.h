#pragma once

inline namespace kernel {

// While it lives, this thread finds out once whether a free-form face is a plane, a cylinder and so on.
class FormsOnce {
 public:
  FormsOnce();
  ~FormsOnce();
  FormsOnce(const FormsOnce&) = delete;
  FormsOnce& operator=(const FormsOnce&) = delete;

 private:
  const bool _IsFirst;
};

// For work that measures many solids with the same faces, as edits do, and cutting one into pieces. While it lives,
// this thread measures every face once: a new solid costs its new faces.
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
  const FormsOnce _Forms;
};

}  // namespace kernel
