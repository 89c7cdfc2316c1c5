#pragma once

// The store of edited parameter values of one edit, by operator number.
class ZavJexSpecInfra {
 public:
  virtual ~ZavJexSpecInfra() = default;
};
