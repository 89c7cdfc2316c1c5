#pragma once
#include "ZavBody.h"

// What is left to spend on cuts. It is counted, never measured, so that a solid is cut in the same way on every
// machine, however busy: every step costs what it takes on average for so many faces, in thousandths of a second.
//
//   CuttingEffort effort(2000);        // until the end of the block, with all operators that run inside
//   ...
//   if (CuttingEffort::IsSpent()) ...  // leave the rest as it is
class CuttingEffort {
 public:
  // Inside of another one, both hold.
  explicit CuttingEffort(double enough);
  ~CuttingEffort();
  CuttingEffort(const CuttingEffort&) = delete;
  CuttingEffort& operator=(const CuttingEffort&) = delete;

  static bool IsSpent();  // never, where nothing counts
  static double GetLeft();
  static void Spend(double work);

  // How much there is to look at.
  struct Size {
    int faces = 0;
    int patches = 0;  // of those that are neither flat nor round like a cylinder: they take far longer
  };
  static Size SizeOf(const ZavBody* body);

 private:
  const double _EndBefore, _EndOfWorkBefore, _SpentBefore;
};
