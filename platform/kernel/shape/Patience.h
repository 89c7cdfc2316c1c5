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
  explicit Patience(double seconds) : _End(std::clock() + std::clock_t(seconds * CLOCKS_PER_SEC)) {}
  Standard_Boolean UserBreak() override { return std::clock() > _End; }

 private:
  void Show(const Message_ProgressScope&, const Standard_Boolean) override {}
  const std::clock_t _End;
};
