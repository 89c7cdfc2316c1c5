/*
 * Formats an error as two lines, the first like "f in a.cpp:12", the second with the message.
 */
#include "QelErrorMessage.h"

std::string formatErrorMessage(const std::string& message, const std::string& function, const std::string& file,
                               unsigned line) {
  return function + " in " + file + ":" + std::to_string(line) + "\nERROR: " + message + "\n";
}
