#pragma once
#include <optional>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavMathDirection.h"

// Agents that find extruded and turned features and make groups of them. Not among the agents of a plain recognition.
// They read the body as it is, whatever was known of it before.

// Holes: bores with their steps and bottoms.
class ZavHoleManifoldCreator : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 20; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};

// Pads and pockets of any contour, and round bosses. With a direction the outer walls of the body along it are a pad
// too.
class ZavPadPocketManifoldCreator : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 21; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  void SetExtrusionDirection(const ZavMathDirection& direction) { _Direction = direction; }

 private:
  std::optional<ZavMathDirection> _Direction;
};

// Shafts and grooves: faces turned about one axis, wholly or in part.
class ZavShaftsAndGroovesManifoldCreator : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 22; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};
