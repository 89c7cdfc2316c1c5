#pragma once
class ZavPJexDefeatureDraftSelectionFilter;

// Lets a tester steer the recognition of drafts from outside. The variable ZavDefeature_AddDraftFilter holds conditions
// in brackets: [Angle:1,3][PullDir:0,0,1,2][ThinWalls:Auto], where a number instead of Auto is the greatest thickness.
// What it does not hold in this form is passed over. False when it sets nothing.
bool ZavApplyDraftVariable(ZavPJexDefeatureDraftSelectionFilter& filter);
