/*
 * Writes the settings of a face move as text to the TransformFace trace, at level 3 throughout.
 */
#include "MoveTraces.h"

#include "TraceNumbers.h"
#include "ZavMathTransformation.h"
#include "ZavfynTrace.h"

static void Tell(const std::string& text) {
  FYNTraceLevelN(TraceNumbers::TransformFace, 3, text);
}
static const char* YesNo(bool value) {
  return value ? "TRUE" : "FALSE";
}

void MoveTraces::Move(const ZavMathTransformation& transformation) {
  if (!GetFYNTraceOuput()) return;  // whole moves take a while to write
  ZavHoxOutput text;
  transformation.Dump(text);
  Tell("MathTransfomation" + text.GetText());
}
void MoveTraces::Copies(int count) {
  // A count of zero writes nothing, so a move without copies leaves no line.
  if (count) Tell("Duplicate Mode : " + std::to_string(count) + " Instances");
}
void MoveTraces::Cloning(bool cloning) {
  Tell(std::string("Cloning Mode : ") + YesNo(cloning));
}
void MoveTraces::PasteType(int type) {
  static const char* const names[] = {"Unknown", "Depression", "Protrusion", "FullDomain"};
  // Types outside 1 to 3 fall back to entry 0, which keeps the index within the table: 2 gives
  // Protrusion, 7 gives Unknown.
  Tell(std::string("Paste Mode ExpliciteType : ") + names[type >= 1 && type <= 3 ? type : 0]);
}
void MoveTraces::TryToClose(bool close) {
  Tell(std::string("Paste Mode TryToClose : ") + YesNo(close));
}
