#include "CuttingEffort.h"

#include <algorithm>
#include <limits>

#include "EditEffort.h"
#include "ZavPatchCount.h"

namespace {
thread_local double Spent = 0;
constexpr double Never = std::numeric_limits<double>::infinity();
thread_local double End = Never, EndOfWork = Never;

// Free-form walls can take far longer to cut than what is counted here. The algorithms below count, too, but now and
// then several times too much: so that limits only the whole run.
double WorkedBelow() {
  return 1000 * EditEffort::Worked();
}
}  // namespace

// The outermost one counts from nothing: its sums are the same to the last bit, whatever came before it.
CuttingEffort::CuttingEffort(double enough)
    : _EndBefore(End), _EndOfWorkBefore(EndOfWork), _SpentBefore(End == Never ? std::exchange(Spent, 0) : 0) {
  End = std::min(End, Spent + enough);
  if (EndOfWork == Never) EndOfWork = WorkedBelow() + enough;
}
CuttingEffort::~CuttingEffort() {
  End = _EndBefore;
  EndOfWork = _EndOfWorkBefore;
  Spent += _SpentBefore;
}

bool CuttingEffort::IsSpent() {
  return GetLeft() <= 0;
}
double CuttingEffort::GetLeft() {
  return std::max(0., std::min(End - Spent, EndOfWork - WorkedBelow()));
}
void CuttingEffort::Spend(double work) {
  Spent += work;
}

CuttingEffort::Size CuttingEffort::SizeOf(const ZavBody* body) {
  ZavListPtrZavFace faces;
  if (body) body->GetAllFaces(faces);
  return {faces.Size(), body ? ZavCountPatches(*body) : 0};
}
