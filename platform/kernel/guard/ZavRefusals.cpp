#include "ZavRefusals.h"

#include <utility>

static const char* TextOf(ZavRefusal kind) {
  switch (kind) {
    case ZavRefusal::None:
      return "";
    case ZavRefusal::Other:
      return "It cannot be done.";
    case ZavRefusal::NothingIsLeft:
      return "Nothing of the solid is left.";
    case ZavRefusal::NoRoomAhead:
      return "The walls beside the moved face meet before it gets there.";
    case ZavRefusal::CrossingHasNoEnd:
      return "The faces around the change take too long to intersect.";
    case ZavRefusal::OnTheWrongSide:
      return "The faces around the change would end up on the wrong side of the material.";
    case ZavRefusal::FallsIntoPieces:
      return "The solid would fall into pieces.";
    case ZavRefusal::DoesNotArrive:
      return "The moved face does not get where it should.";
    case ZavRefusal::NoWallIsLeft:
      return "The face would go through the whole wall behind it.";
    case ZavRefusal::TakesTooLong:
      return "The edit takes too long.";
    case ZavRefusal::Stopped:
      return "The run was stopped.";
  }
  return "";
}

ZavReason::ZavReason(ZavRefusal kind) : _Kind(kind), _Text(TextOf(kind)) {}

ZavReason::ZavReason(std::string text)
    : _Kind(text.empty() ? ZavRefusal::None : ZavRefusal::Other), _Text(std::move(text)) {}
