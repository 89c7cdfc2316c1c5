#include "CuttingEffort.h"

#include <algorithm>
#include <limits>

#include "ZavPatchCount.h"

namespace {
thread_local double Spent = 0;
thread_local double End = std::numeric_limits<double>::infinity();
}  // namespace

CuttingEffort::CuttingEffort(double enough) : _EndBefore(End) {
  End = std::min(End, Spent + enough);
}
CuttingEffort::~CuttingEffort() {
  End = _EndBefore;
}

bool CuttingEffort::IsSpent() {
  return Spent >= End;
}
double CuttingEffort::GetLeft() {
  return std::max(0., End - Spent);
}
void CuttingEffort::Spend(double work) {
  Spent += work;
}

CuttingEffort::Size CuttingEffort::SizeOf(const ZavBody* body) {
  ZavListPtrZavFace faces;
  if (body) body->GetAllFaces(faces);
  return {faces.Size(), body ? ZavCountPatches(*body) : 0};
}
