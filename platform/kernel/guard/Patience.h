#pragma once
#include <Message_ProgressIndicator.hxx>
#include <atomic>
#include <chrono>

#include "EditEffort.h"

inline namespace kernel {

// Stops an algorithm of the kernel after some processor time: it may work for hours on free-form faces that lie almost
// on each other. The algorithm then reports an error, at the latest when the whole edit has had its time.
//
//   Handle(Patience) patience = new Patience(10);
//   maker.Perform(patience->Start());
class Patience : public Message_ProgressIndicator {
 public:
  explicit Patience(double seconds) : _End(EditEffort::Worked() + EditEffort::Left(seconds)) {}
  // Asked thousands of times a second, while reading the time of a thread takes long.
  Standard_Boolean UserBreak() override {
    constexpr std::chrono::milliseconds Often(5);
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    if (now - _Read.load() < Often) return _IsOver;
    _Read = now;
    return _IsOver = EditEffort::IsStopped() || EditEffort::Worked() >= _End;
  }

 private:
  void Show(const Message_ProgressScope&, const Standard_Boolean) override {}
  const double _End;
  std::atomic<std::chrono::steady_clock::duration> _Read{};  // the algorithm may ask from several threads
  std::atomic<bool> _IsOver = false;
};

// For combinations of bodies: sound ones are done within seconds. Others report an error after this time.
template <class Algorithm>
void BuildInTime(Algorithm& algorithm, double seconds = 30) {
  const Handle(Patience) patience = new Patience(seconds);
  algorithm.Build(patience->Start());
  if (algorithm.HasErrors()) EditEffort::RefuseWhenSpent();
}

}  // namespace kernel
