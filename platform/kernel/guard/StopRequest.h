#pragma once
#include <functional>

inline namespace kernel {

// Lets a search of the kernel end early: who starts it says what to ask on the way, and throws there to stop it. Asked
// in the thread of the search alone.
//
//   const StopRequest asked([&] { if (user.WantsToStop()) throw Stopped(); });
class StopRequest {
 public:
  explicit StopRequest(std::function<void()> ask);
  ~StopRequest();
  StopRequest(const StopRequest&) = delete;

  static void Ask();  // between two steps of a search

 private:
  std::function<void()> _Ask;
  const StopRequest* _Outer;
};

}  // namespace kernel
