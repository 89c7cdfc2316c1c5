#pragma once
#include <Message_ProgressIndicator.hxx>
#include <TopTools_ListOfShape.hxx>

#include "EditEffort.h"
#include "WorkCosts.h"

inline namespace kernel {

// Stops an algorithm of the kernel after some work: it may go on for hours on free-form faces that lie almost on each
// other. The algorithm then reports an error, at the latest when the effort of the whole edit is spent. What it works
// is counted by its questions whether to go on; it must not run parallel, as these come in a fixed order then.
//
//   Handle(Patience) patience = new Patience(10, maker.Arguments());
//   maker.Perform(patience->Start());
class Patience : public Message_ProgressIndicator {
 public:
  Patience(double work, const TopTools_ListOfShape& given) : Patience(work, CostOfStep(given)) {}
  Patience(double work, double step) : _End(EditEffort::Worked() + EditEffort::Left(work)), _Step(step) {}
  Patience(double work, const TopoDS_Shape& given) : Patience(work, ListWith(given)) {}
  bool IsOver() const { return EditEffort::IsStopped() || EditEffort::Worked() >= _End; }
  Standard_Boolean UserBreak() override {
    EditEffort::Spend(_Step);
    return IsOver();
  }

 private:
  static TopTools_ListOfShape ListWith(const TopoDS_Shape& shape) {
    TopTools_ListOfShape list;
    list.Append(shape);
    return list;
  }
  void Show(const Message_ProgressScope&, const Standard_Boolean) override {}
  const double _End, _Step;
};

// For combinations of bodies: sound ones are done within seconds. Others report an error after this work.
template <class Algorithm>
void BuildInTime(Algorithm& algorithm, const TopTools_ListOfShape& given, double work = 30) {
  EditEffort::RefuseWhenSpent();  // to look at large bodies takes long, even if nothing is done with them
  const Handle(Patience) patience = new Patience(work, given);
  algorithm.SetRunParallel(false);
  algorithm.Build(patience->Start());
  if (algorithm.HasErrors()) EditEffort::RefuseWhenSpent();
}
template <class Algorithm>
void BuildInTime(Algorithm& algorithm, double work = 30) {
  TopTools_ListOfShape given = algorithm.Arguments();
  if constexpr (requires { algorithm.Tools(); })
    for (const TopoDS_Shape& tool : algorithm.Tools()) given.Append(tool);
  BuildInTime(algorithm, given, work);
}

}  // namespace kernel
