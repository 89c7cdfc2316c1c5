#pragma once
#include <string>

class ZavError;

// What an error or a warning says to a user: a sentence in plain words, followed by what it names. New keys get their
// sentence here; a key without one is shown as it is.
//
//   std::cerr << ZavMessageText(*op->GetLastError()) << "\n";
std::string ZavMessageText(const ZavError& message);
