/*
 * Defines a string constant for each listed operator, spelled like its identifier.
 */
#include "OperatorIdentifiers.h"

namespace OperatorIdentifiers {
#define ZAV_DEFINE(identifier) const ZavString identifier(#identifier);
ZAV_OPERATOR_IDENTIFIERS(ZAV_DEFINE)
#undef ZAV_DEFINE
}  // namespace OperatorIdentifiers
