#pragma once
#include <optional>
#include <vector>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavMathDirection.h"

// Agents that find features on the new faces of a body. What another agent or an earlier body declared already stays.

// Fillets with their supports and corners, and which of two touching ones was built later.
class ZavFilletRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 10; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};
using ZavFilletAdvancedRecognizer = ZavFilletRecognizer;

// Chamfers with their supports and lengths.
class ZavChamferRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 12; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};
using ZavChamferAdvancedRecognizer = ZavChamferRecognizer;

// Walls that lean against a common direction. Not among the agents of a plain recognition: nothing tells a draft from a
// wall that was meant to lean.
class ZavDraftAdvancedRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 14; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

  // Else the likeliest one. With a tolerance, in radians, one that the body has.
  void SetPullingDirection(const ZavMathDirection& direction, double tolerance = 0) {
    _Pulling = direction, _PullingTolerance = tolerance;
  }
  void SetAllowRemoteNeutral(bool allow) { _AllowRemoteNeutral = allow; }  // off: without neutral face, no draft

 private:
  std::optional<ZavMathDirection> _Pulling;
  double _PullingTolerance = 0;
  bool _AllowRemoteNeutral = false;
};

// Planes, cylinders, cones, tori and spheres, also behind free-form surfaces.
class ZavCanonicAdvancedRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 15; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};

// The context stays the caller's and must outlive the run; null for no limits.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateFilletAdvancedRecognizer(ZavRecognizerContext* context = nullptr);
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateChamferAdvancedRecognizer(
    ZavRecognizerContext* context = nullptr);
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateCanonicAdvancedRecognizer(
    ZavRecognizerContext* context = nullptr);
// What is recognised when nobody asks for anything else: fillets, chamfers, canonical faces.
std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> ZavCreateBaseAgents(ZavRecognizerContext* context = nullptr);
