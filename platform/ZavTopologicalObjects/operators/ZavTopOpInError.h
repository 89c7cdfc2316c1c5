#pragma once
#include <algorithm>
#include <vector>

#include "ZavError.h"
#include "ZavHoxDiagnosis.h"

// An error or a warning that the user can mend: a message of the operators' catalogue, the cells to show, and remarks
// on what else happened.
class ZavTopOpInError : public ZavHoxInputError {
 public:
  using ZavHoxInputError::ZavHoxInputError;
  ZAV_ERROR_KIND(ZavTopOpInError, ZavHoxInputError)

  void SetCells(const ZavListPtrZavCell& cells) { _Cells = cells; }
  const ZavListPtrZavCell& GetCells() const { return _Cells; }

  void AppendDiagnosis(const SharedPtr<ZavHoxDiagnosis>& diagnosis) { _Diagnoses.push_back(diagnosis); }
  const std::vector<SharedPtr<ZavHoxDiagnosis>>& GetDiagnoses() const { return _Diagnoses; }
  bool Contains(const std::string& key) const override {
    return ZavError::Contains(key) || std::any_of(_Diagnoses.begin(), _Diagnoses.end(),
                                                  [&](const auto& diagnosis) { return diagnosis->GetKey() == key; });
  }

 private:
  ZavListPtrZavCell _Cells;
  std::vector<SharedPtr<ZavHoxDiagnosis>> _Diagnoses;
};
