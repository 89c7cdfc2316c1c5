#pragma once

// How much an interrupted run left out. 1 to 4 leave a result that is not to be trusted; 5 leaves none.
enum ZavRiloShapeInterruptLevel : int {
  ZavRiloShapeInterruptLevel_Unknown = -1,
  ZavRiloShapeInterruptLevel_None = 0,
  ZavRiloShapeInterruptLevel_StepSkipped = 1,
  ZavRiloShapeInterruptLevel_NotChecked = 2,
  ZavRiloShapeInterruptLevel_AllMovingFaces = 3,
  ZavRiloShapeInterruptLevel_SelectedMovingFaces = 4,
  ZavRiloShapeInterruptLevel_NoBestResult = 5,
};

// Makes every interrupted run leave its best result: 0 off, 1 from the start, 2 before the operator's own modification.
// For the whole process; default: 0, or what the debug variable "Interrupt_ForceResultMode" said as it began.
int GetForceBestResultMode();
void SetForceBestResultMode(int mode);
