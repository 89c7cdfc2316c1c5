#include "StopRequest.h"

#include <utility>

inline namespace kernel {

static thread_local const StopRequest* Innermost = nullptr;

StopRequest::StopRequest(std::function<void()> ask) : _Ask(std::move(ask)), _Outer(std::exchange(Innermost, this)) {}
StopRequest::~StopRequest() {
  Innermost = _Outer;
}

// A search within a search ends with it.
void StopRequest::Ask() {
  for (const StopRequest* request = Innermost; request; request = request->_Outer) request->_Ask();
}

}  // namespace kernel
