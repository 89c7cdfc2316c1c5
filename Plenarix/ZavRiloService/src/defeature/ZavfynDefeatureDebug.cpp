#include "ZavfynDefeatureDebug.h"

#include <cmath>

#include "ZavHoxOutput.h"
#include "ZavMassProperties.h"
#include "ZavfynDefeatureContext.h"

namespace {

constexpr const char* Title = "LooseBodiesMapping : ";

struct Findings {
  ZavHoxOutput& trace;
  bool isSame = true;

  template <class T>
  void Compare(const char* what, const T& computed, const T& expected, bool isError) {
    if (computed == expected) return;
    Tell(isError) << what << " = " << computed << " / Expected = " << expected << "\n";
  }
  ZavHoxOutput& Tell(bool isError) {
    isSame &= !isError;
    return trace << Title << (isError ? "ERROR. " : "WARNING. ");
  }
};

void CompareMass(const ZavBody& computed, const ZavBody& expected, const ZavfynDefeatureDebug::LooseCheckOptions& check,
                 Findings& findings) {
  constexpr double Length = ZavfynDefeatureContext::LengthTolerance, Relative = 1e-6;  // of integrals over free forms
  const ZavMassProperties3D now(computed), before(expected);
  if ((now.GetCenter() - before.GetCenter()).Norm() > Length)
    findings.Tell(check.CoG) << "Distance between centers of gravity exceeds tolerance.\n"
                             << Title << "ComputedCoG = " << now.GetCenter()
                             << " / ExpectedCoG = " << before.GetCenter() << "\n";
  if (!findings.isSame) return;
  const bool isVolume = computed.IsVolumic();
  const double size = isVolume ? now.GetVolume() : now.GetArea();
  const double reference = isVolume ? before.GetVolume() : before.GetArea();
  if (std::abs(size - reference) <= std::max(std::pow(Length, isVolume ? 3 : 2), Relative * reference)) return;
  const char* name = isVolume ? "Vol" : "Area";
  findings.Tell(check.Mas) << "Difference between computed and expected " << (isVolume ? "volumes" : "areas")
                           << " exceeds tolerance.\n"
                           << Title << "Computed" << name << " = " << size << " / Expected" << name << " = "
                           << reference << "\n";
}

}  // namespace

bool ZavfynDefeatureDebug::CheckLooseBodies(const ZavBody* computed, const ZavBody* expected,
                                            const LooseCheckOptions& options, ZavHoxOutput& trace) {
  Findings findings{trace, !computed == !expected};
  if (computed && expected) {
    findings.Compare("NbDomains", computed->GetNbDomains(), expected->GetNbDomains(), true);
    findings.Compare("MaxDimension", computed->GetHighestDimension(), expected->GetHighestDimension(), options.Dim);
    findings.Compare("IsHomogeneous", !computed->IsMixedDimension(), !expected->IsMixedDimension(), options.Dim);
    if (findings.isSame) {
      findings.Compare("NbVolumes", computed->GetNbCells(3), expected->GetNbCells(3), options.Vol);
      findings.Compare("NbFaces", computed->GetNbCells(2), expected->GetNbCells(2), options.Fac);
      findings.Compare("NbEdges", computed->GetNbCells(1), expected->GetNbCells(1), options.Edg);
      findings.Compare("NbVertices", computed->GetNbCells(0), expected->GetNbCells(0), options.Vtx);
    }
    if (findings.isSame) CompareMass(*computed, *expected, options, findings);
  }
  trace << Title << (findings.isSame ? "SUCCEEDED" : "FAILED") << "\n";
  return findings.isSame;
}
