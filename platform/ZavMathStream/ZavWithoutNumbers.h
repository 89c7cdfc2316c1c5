#pragma once
#include <string>

// The bytes of a record that was written here, with 0 for all numbers but whole ones. Two that are the same then tell
// of the same objects and choices, whatever the lengths and angles are.
std::string ZavWithoutNumbers(std::string record);
