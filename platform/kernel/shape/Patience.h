#pragma once
#include <Message_ProgressIndicator.hxx>
#include <ctime>

// Stops an algorithm of the kernel after some processor time: it may work for hours on free-form faces that lie almost
// on each other. The algorithm then reports an error.
//
//   Handle(Patience) patience = new Patience(10);
//   maker.Perform(patience->Start());
class Patience : public Message_ProgressIndicator {
 public:
  explicit Patience(double seconds) : _End(Worked() + seconds) {}
  Standard_Boolean UserBreak() override { return Worked() > _End; }

 private:
  void Show(const Message_ProgressScope&, const Standard_Boolean) override {}
  // By this thread alone, so that a busy host takes nothing away.
  static double Worked() {
    timespec time = {};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
  }
  const double _End;
};

// For combinations of bodies: sound ones are done within seconds. Others report an error after this time.
template <class Algorithm>
void BuildInTime(Algorithm& algorithm, double seconds = 30) {
  const Handle(Patience) patience = new Patience(seconds);
  algorithm.Build(patience->Start());
}
