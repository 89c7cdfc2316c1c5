#include "ZavDefeatureSelectionFilter.h"

#include "ZavDefeatureOptions.h"
#include "ZavHoxOutput.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavOperatorRecord.h"

const char* ZavDefeatureFilterForms::GetName() const {
  constexpr const char* Names[] = {"", "Fillet", "Chamfer", "Hole", "Draft", "Logo", "Slot"};
  return Names[_Kind];
}

ZavUnicodeString ZavDefeatureFilterForms::ToString() const {
  std::string text;
  for (const ZavDefeatureCriterion* criterion : _Criteria) {
    const std::string own = criterion->ToString();
    if (!own.empty()) text += (text.empty() ? "" : criterion->GetJoint()) + own;
  }
  return text.empty() ? "Empty" : text;
}

void ZavDefeatureFilterForms::Dump(ZavHoxOutput& output) const {
  for (const ZavDefeatureCriterion* criterion : _Criteria) criterion->Dump(output);
}

void ZavDefeatureFilterForms::Exchange(ZavOperatorRecord& record) {
  if (!record.Since(_Since)) return;
  for (ZavDefeatureCriterion* criterion : _Criteria) criterion->Exchange(record);
}

HRESULT ZavDefeatureFilterForms::Write(ZavUnicodeString& text) const {
  ZavJexJsonObject document;
  HRESULT result = document.Add("FilterType", GetName());
  for (const ZavDefeatureCriterion* criterion : _Criteria)
    if (SUCCEEDED(result)) result = criterion->AddTo(document);
  if (SUCCEEDED(result)) text = document.Stringify();
  return result;
}

HRESULT ZavDefeatureFilterForms::Read(const ZavUnicodeString& text) {
  ZavJexJsonParser document;
  std::string name;
  if (FAILED(document.Parse(text)) || FAILED(document.ReadString("FilterType", name)) || name != GetName())
    return E_FAIL;
  const bool whole = _Kind == Chamfer || _Kind == Draft;
  HRESULT result = S_OK;
  for (ZavDefeatureCriterion* criterion : _Criteria)
    if (SUCCEEDED(result)) result = criterion->ReadFrom(document, whole);
  return result;
}

std::unique_ptr<ZavPJexDefeatureSelectionFilter> ZavDefeatureFilterForms::Create(int kind) {
  switch (kind) {
    case Fillet:
      return ZavCreateDefeatureFilletSelectionFilter();
    case Chamfer:
      return ZavCreateDefeatureChamferSelectionFilter();
    case Hole:
      return ZavCreateDefeatureHoleSelectionFilter();
    case Draft:
      return ZavCreateDefeatureDraftSelectionFilter();
    case Logo:
      return ZavCreateDefeatureLogoSelectionFilter();
    case Slot:
      return ZavCreateDefeatureSlotSelectionFilter();
    default:
      return nullptr;
  }
}

#define ZAV_FILTER_CREATOR(Kind)                                                                         \
  std::unique_ptr<ZavPJexDefeature##Kind##SelectionFilter> ZavCreateDefeature##Kind##SelectionFilter() { \
    return std::make_unique<ZavDefeature##Kind##SelectionFilter>();                                      \
  }
ZAV_FILTER_CREATOR(Fillet)
ZAV_FILTER_CREATOR(Chamfer)
ZAV_FILTER_CREATOR(Hole)
ZAV_FILTER_CREATOR(Draft)
ZAV_FILTER_CREATOR(Logo)
ZAV_FILTER_CREATOR(Slot)
#undef ZAV_FILTER_CREATOR
