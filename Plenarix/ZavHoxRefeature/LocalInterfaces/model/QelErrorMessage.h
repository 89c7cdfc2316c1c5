#pragma once
#include <string>

// The two-line text of every error that the CAD model and the search raise: where it happened, then what.
std::string formatErrorMessage(const std::string& message, const std::string& function, const std::string& file,
                               unsigned line);

// Throws std::runtime_error with the formatted text of the raising statement.
#define QEL_THROW(message) throw std::runtime_error(formatErrorMessage((message), __func__, __FILE__, __LINE__))
