#pragma once
#include "ZavListPtrTypes.h"

class ZavRiloShapeSingleModifyFaceImpl;

// What patterns and offsets repeat, after an edit that did not go through their references: the part of the result that
// lies there becomes the new reference, and whoever builds the other instances or skins learns of it.
class EditedReferences {
 public:
  explicit EditedReferences(ZavRiloShapeSingleModifyFaceImpl& op) : _Operator(op) {}
  void RunEditDRepOffset();
  // Fillets and other faces that the edit has given to both sides of a wall belong to it from now on.
  void CompleteOffsets();
  // Instances of patterns that the edit has left nothing of are named in a warning.
  void NameLostInstances();
  // So are equal holes and pins that continue an edited row without belonging to it, as beyond a step of the body. They
  // stay as they are.
  void NameThoseLeftBehind(const ZavListPtrZavFace& edited);
  void RunEditIsoPattern();
  // Follows the instances of the patterns that were taken off as they are now, after their number changed.
  void UpdatePatternFollower();

 private:
  ZavRiloShapeSingleModifyFaceImpl& _Operator;
};
