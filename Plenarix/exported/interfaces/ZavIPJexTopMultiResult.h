#pragma once
#include "ZavIPJexVirtual.h"

class ZavBody;
class ZavHoxJournalList;

// Answered beside ZavIPJexRunnerOperator by a program's own operator that makes several bodies. Whoever runs it puts
// them together:
//
//   results->BeginningResult();
//   do bodies.Append(results->GetLiveResult(&journal));
//   while (results->NextResult());
class ZavIPJexTopMultiResult : public ZavIPJexVirtual {
 public:
  virtual int GetNumberOfResults() = 0;
  virtual void BeginningResult() = 0;
  virtual bool NextResult() = 0;                                   // false past the last one
  virtual ZavBody* GetLiveResult(ZavHoxJournalList* journal) = 0;  // which learns where its cells come from
};
inline constexpr GUID IID_ZavIPJexTopMultiResult = ZavInterfaceIdentifier("ZavIPJexTopMultiResult");
