#pragma once
#include <string>

#include "ZavListPtrTypes.h"

class ZavExtTopOperator;

// The one place where operators look at the numbers and cells that they are given, before they work with any: all that
// an operator would record as its input. Numbers must be finite and no larger than a model can be, cells and other
// objects must be there still. Throws an error that tells what is wrong and shows the selected cells.
void ZavCheckGivenValues(ZavExtTopOperator& op, const ZavListPtrZavCell& selected);

// All that the operator would record but the bodies themselves, which nobody changes, as one text. While that stays the
// same, so does what a run gives.
std::string ZavGetGivenValues(ZavExtTopOperator& op);

// Throws that error for what else is wrong with an input.
[[noreturn]] void ZavRefuseInput(const char* reason, const ZavListPtrZavCell& cells);
