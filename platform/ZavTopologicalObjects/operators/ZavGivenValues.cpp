/*
 * Uses what an operator writes into its record to check its input and to get the given values as
 * bytes. The check lets WriteInput fill a summary of numbers and tags, and throws at the first
 * fault; the other function returns the record itself, with warning mode and configuration added.
 */
#include "ZavGivenValues.h"

#include <algorithm>

#include "ZavExtTopOperator.h"
#include "ZavGeoFactory.h"
#include "ZavMathStream.h"
#include "ZavSessionReplay.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpInError.h"

void ZavRefuseInput(const char* reason, const ZavListPtrZavCell& cells) {
  ZavTopOpInError error("TopOpIntInvalidInput");
  error.AddParameter(reason);
  ZavListPtrZavCell known = cells;
  known.RemoveNulls();
  error.SetCells(known);
  throw error;
}

static const char* FindFault(const ZavMathStream::Contents& given, const ZavGeoFactory& factory) {
  // Comes first because a comparison with NaN is false and would let it pass the limit below.
  if (!given.hasOnlyNumbers) return "A value is no finite number.";
  if (given.greatest > factory.GetLength()) return "A value is larger than any model.";
  const auto isThere = [&](std::int64_t tag) { return factory.FindByTag(static_cast<unsigned long>(tag)) != nullptr; };
  // Holds for an empty list too, so an operator that names no objects passes.
  if (!std::all_of(given.objects.begin(), given.objects.end(), isThere))
    return "A selected face, edge or feature is gone, or there is none.";
  return nullptr;
}

void ZavCheckGivenValues(ZavExtTopOperator& op, const ZavListPtrZavCell& selected) {
  ZavMathStream::Contents given;
  ZavMathStream record;
  record.SetContents(&given);
  op.WriteInput(record);
  // Without a factory there is no limit and no tag to look up, so nothing is refused.
  const char* const fault = op.GetFactory() ? FindFault(given, *op.GetFactory()) : nullptr;
  if (fault) ZavRefuseInput(fault, selected);
}

std::string ZavGetGivenValues(ZavExtTopOperator& op) {
  const bool isDefined = op.IsFullyDefinedForInputAndOutputObjects();
  const auto here = SharedPtr<ZavSessionReplay>::Take(  // bodies are named there, not written
      new ZavSessionReplay(*op.GetFactory(), op.GetSoftwareConfiguration()));
  ZavMathStream record;
  record.SetReplay(here.get());
  op.WriteInput(record);
  // WriteInput may have declared the inputs; dropping them lets the next call declare them again.
  if (!isDefined) op.SetFullyDefinedForInputAndOutputObjects(false);  // further inputs may follow
  record.WriteLong(op.GetWarningMode());
  if (op.GetSoftwareConfiguration()) record.WriteString(op.GetSoftwareConfiguration()->Stream());
  return record.GetBytes();
}
