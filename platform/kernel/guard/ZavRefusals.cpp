/*
 * Turns a kind of refusal into its sentence, and a free text into a reason of kind Other, or None
 * if it is empty.
 */
#include "ZavRefusals.h"

#include <algorithm>
#include <utility>

using Text = std::pair<ZavRefusal, const char*>;
// Each kind needs a row here: the constructor uses what it finds without asking whether there was
// any.
static constexpr Text TEXTS[] = {
    {ZavRefusal::None, ""},
    {ZavRefusal::Other, "It cannot be done."},
    {ZavRefusal::NothingIsLeft, "Nothing of the solid is left."},
    {ZavRefusal::NotSound, "The change leaves no sound solid."},
    {ZavRefusal::NoRoomAhead, "The walls beside the moved face meet before it gets there."},
    {ZavRefusal::CrossingHasNoEnd, "The faces around the change take too long to intersect."},
    {ZavRefusal::OnTheWrongSide, "The faces around the change would end up on the wrong side of the material."},
    {ZavRefusal::FallsIntoPieces, "The solid would fall into pieces."},
    {ZavRefusal::DoesNotArrive, "The moved face does not get where it should."},
    {ZavRefusal::NoWallIsLeft, "The face would go through the whole wall behind it."},
    {ZavRefusal::TakesTooLong, "The edit takes too long."},
    {ZavRefusal::Stopped, "The run was stopped."},
};

ZavReason::ZavReason(ZavRefusal kind) : _Kind(kind), _Text(std::ranges::find(TEXTS, kind, &Text::first)->second) {}

// _Kind is declared before _Text, so the text is looked at before it is moved away. A text equal
// to one of the sentences above still counts as Other.
ZavReason::ZavReason(std::string text)
    : _Kind(text.empty() ? ZavRefusal::None : ZavRefusal::Other), _Text(std::move(text)) {}
