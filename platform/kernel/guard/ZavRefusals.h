#pragma once
// Why something is refused: a sentence for people, and a kind where callers go on by it.
//
//     throw KernelFailure("the wire is not closed");        // nobody does anything else then
//     throw KernelFailure(ZavRefusal::NothingIsLeft);       // no other way of the edit is tried
//     if (error.GetRefusal() == ZavRefusal::NothingIsLeft)  // how they see it

#include <string>

enum class ZavRefusal {
  None,
  Other,
  NothingIsLeft,
  NotSound,
  NoRoomAhead,
  CrossingHasNoEnd,
  OnTheWrongSide,
  FallsIntoPieces,
  DoesNotArrive,
  NoWallIsLeft,
  TakesTooLong,
  Stopped,
};

class ZavReason {
 public:
  ZavReason() = default;       // there is none
  ZavReason(ZavRefusal kind);  // with the sentence that belongs to it
  ZavReason(std::string text);
  ZavReason(const char* text) : ZavReason(std::string(text)) {}

  bool IsNone() const { return _Kind == ZavRefusal::None; }
  ZavRefusal GetKind() const { return _Kind; }
  const std::string& GetText() const { return _Text; }

 private:
  ZavRefusal _Kind = ZavRefusal::None;
  std::string _Text;
};
