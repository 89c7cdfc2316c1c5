#pragma once
#include "ZavTolerance.h"

class ZavfynSweepableElement;

// One property of a sweepable element. It is computed when somebody first asks for it and then kept, whatever happens
// to the element. An error leaves it open, and the next question computes it again.
class ZavfynSweepableElementCriteria {
 public:
  explicit ZavfynSweepableElementCriteria(const ZavfynSweepableElement& element) : _Element(element) {}
  virtual ~ZavfynSweepableElementCriteria() = default;
  ZavfynSweepableElementCriteria(const ZavfynSweepableElementCriteria&) = delete;

  const ZavfynSweepableElement& GetSweepableElement() const { return _Element; }
  bool IsComputed() const { return _IsComputed; }

 protected:
  virtual void Compute() = 0;
  // First line of every question.
  void Require() const {
    if (_IsComputed) return;
    const_cast<ZavfynSweepableElementCriteria*>(this)->Compute();
    _IsComputed = true;
  }
  const ZavTolerance& GetTolerance() const;  // of the element's factory

 private:
  const ZavfynSweepableElement& _Element;
  mutable bool _IsComputed = false;
};
