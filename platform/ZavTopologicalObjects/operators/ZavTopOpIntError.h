#pragma once
#include "ZavError.h"

// An operator found a model, its own or the caller's, that it cannot go on with. The usual ones:
//
//   throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
class ZavTopOpIntError : public ZavInternalError {
 public:
  struct Message {
    int number;
    const char* key;
  };
  static constexpr Message NotImplemented{14, "TopOpIntNotImplemented"};
  static constexpr Message BadTopology{15, "TopOpIntBadTopology"};
  static constexpr Message RibbonInternalError{23, "TopOpIntRibbonInternalError"};
  static constexpr Message InvalidInput{51, "TopOpIntInvalidInput"};

  ZavTopOpIntError(const Message& message, const char* source, int line)
      : ZavInternalError(message.key, "ZavTopologicalOperators", message.number) {
    SetPlace(source, line);
  }
  ZAV_ERROR_KIND(ZavTopOpIntError, ZavInternalError)
};
