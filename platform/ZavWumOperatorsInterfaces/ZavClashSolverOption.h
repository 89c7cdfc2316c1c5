#pragma once

// What can be done about bodies that clash.
enum ZavClashSolverOption : int {
  ZavClashSolver_Unknown = -1,
  ZavClashSolver_Union = 0,
  ZavClashSolver_Difference = 1,
  ZavClashSolver_Intersection = 2,
  ZavClashSolver_CreateOneSystem = 3,
  ZavClashSolver_CreateSeveralSystems = 4,
};
