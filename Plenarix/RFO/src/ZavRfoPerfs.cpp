/*
 * Prints the total and run times, then a line for each step with its share of the run, and finally
 * the sums of shares and times as a cross-check.
 */
#include "ZavRfoPerfs.h"

void ZavRfoPerfs::Print(ZavHoxOutput& output) const {
  // Indexed like steps, so both must keep the same order.
  static constexpr const char* Names[NbSteps] = {"MdlInit", "Recog  ", "CascChk", "CascPpg", "BariChk",
                                                 "BariPpg", "RaidChk", "RaidPpg", "ChkRSCO", "ChkStep",
                                                 "ChkPpln", "ChkSRad", "ChkTrtg", "ChkNtch", "CreateR"};
  total.Print(output, " Perfs p_Total   : ");
  run.Print(output, " Perfs p_Run     : ");
  int shares = 0;
  double time = 0;
  for (int i = 0; i < NbSteps; ++i) {
    shares += steps[i].Print(output, std::string(" Perfs p_") + Names[i] + " : ", run.GetTime());
    time += steps[i].GetTime();
  }
  output << "\nSomme des % = " << shares << "\n\nSomme precise des temps de Run= " << time << "\n\n";
}
