#include "ZavDefeatureRunOptions.h"

#include "ZavDeclarativeContext.h"
#include "ZavDefeatureOptions.h"
#include "ZavHoxOutput.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavOperatorRecord.h"

using Options = ZavDefeatureRunOptions;

std::unique_ptr<ZavPJexDefeatureRunOptions> ZavCreateDefeatureRunOptions() {
  return std::make_unique<Options>();
}

namespace {

struct Flag {
  const char* key;
  bool Options::*value;
  bool isLater = false;  // older documents lack it
};
constexpr Flag Flags[] = {
    {"RecognizeFillets", &Options::RecognizeFillets},
    {"RecognizeChamfers", &Options::RecognizeChamfers},
    {"RecognizeHoles", &Options::RecognizeHoles},
    {"RecognizeDraft", &Options::RecognizeDraft},
    {"RecognizeLogos", &Options::RecognizeLogos},
    {"RecognizeSlots", &Options::RecognizeSlots, true},
    {"SelectAllFilletFaces", &Options::SelectAllFilletFaces},
    {"HasMaxRadius", &Options::HasMaxRadius},
    {"SelectAllChamferFaces", &Options::SelectAllChamferFaces},
    {"SelectAllFacesFromHoles", &Options::SelectAllFacesFromHoles},
    {"SelectAllFacesFromDraft", &Options::SelectAllFacesFromDraft},
    {"SelectAllFacesFromLogos", &Options::SelectAllFacesFromLogos},
    {"SelectAllFacesFromSlots", &Options::SelectAllFacesFromSlots, true},
    {"AutoDetectIndustrialContext", &Options::AutoDetectIndustrialContext},
};

}  // namespace

HRESULT Options::ToStringJSON(ZavUnicodeString& text) const {
  ZavJexJsonObject document;
  HRESULT result = S_OK;
  for (const Flag& flag : Flags) {
    if (SUCCEEDED(result)) result = document.Add(flag.key, static_cast<unsigned char>(this->*flag.value));
    if (SUCCEEDED(result) && flag.value == &Options::HasMaxRadius)
      result = document.Add("FilletMaxRadius", FilletMaxRadius);
  }
  const std::vector<int> industries(ListOfAvailableIndustries.begin(), ListOfAvailableIndustries.end());
  if (SUCCEEDED(result)) result = document.Add("NbAvailableIndustries", static_cast<int>(industries.size()));
  if (SUCCEEDED(result) && !industries.empty()) result = document.Add("ListOfAvailableIndustries", industries);
  if (SUCCEEDED(result)) text = document.Stringify();
  return result;
}

HRESULT Options::BuildFromJSON(const ZavUnicodeString& text) {
  ZavJexJsonParser document;
  HRESULT result = document.Parse(text);
  for (const Flag& flag : Flags) {
    if (FAILED(result)) return result;
    unsigned char value = this->*flag.value;
    const HRESULT read = document.ReadBoolean(flag.key, value);
    this->*flag.value = value != 0;
    if (!flag.isLater) result = read;
  }
  if (SUCCEEDED(result)) result = document.ReadDouble("FilletMaxRadius", FilletMaxRadius);
  int count = 0;
  if (SUCCEEDED(result)) result = document.ReadInt("NbAvailableIndustries", count);
  if (FAILED(result) || count == 0) return result;
  std::vector<int> industries;
  result = document.ReadIntegers("ListOfAvailableIndustries", industries);
  for (const int industry : industries) ListOfAvailableIndustries.Append(industry);
  return result;
}

// --- Records ----------------------------------------------------------------------------------------------------

void Options::Exchange(ZavOperatorRecord& record) {
  const auto flags = [&](short since, std::initializer_list<bool*> values) {
    for (bool* value : values)
      if (record.Since(since)) record.Flag(*value, "");
  };
  flags(0, {&RecognizeFillets, &HasMaxRadius});
  record.Length(FilletMaxRadius, "");
  flags(2, {&SelectAllFilletFaces});
  for (ZavDefeatureInterval* interval : {&filletRadius, &filletLength, &filletAngle}) interval->Exchange(record);
  flags(0, {&RecognizeChamfers});
  flags(3, {&SelectAllChamferFaces, &RecognizeHoles, &SelectAllFacesFromHoles});
  holeRadius.Exchange(record);
  ZavDefeatureInterval unused("", "", "", "", 4);  // that nobody sets any more
  unused.Exchange(record);
  flags(21, {&FilterOutTubularHoles});
  flags(8, {&RecognizeDraft, &SelectAllFacesFromDraft});
  flags(10, {&RecognizeLogos, &SelectAllFacesFromLogos});
  flags(19, {&RecognizeSlots, &SelectAllFacesFromSlots});
  flags(11, {&AutoDetectIndustrialContext});
  if (!record.Since(18)) return;
  ZavRawCollint& industries = ListOfAvailableIndustries;
  const int count = record.Count(industries.Size(), ""), known = record.IsReading() ? industries.Size() : 0;
  for (int i = 1; i <= count; ++i) {
    if (record.IsReading()) industries.Append(0);
    record.Short(industries[known + i], "");
  }
}

// --- Script -----------------------------------------------------------------------------------------------------

void Options::Dump(ZavHoxOutput& output) const {
  const auto flag = [&](const char* name, bool value, bool shown) {
    if (shown) output << "  SET " << name << (value ? 1 : 0) << "\n";
  };
  if (RecognizeFillets) {
    output << "  SET RECOGNIZE_FILLETS\n";
    if (HasMaxRadius) output << "  SET FILLET_MAX_RADIUS   " << FilletMaxRadius << "\n";
    flag("SELECT_ALL_FILLET_FACES   ", true, SelectAllFilletFaces);
    for (const ZavDefeatureInterval* interval : {&filletRadius, &filletLength, &filletAngle}) interval->Dump(output);
  }
  const auto kind = [&](const char* name, bool recognize, const char* selectName, bool select) {
    if (recognize) output << "\n  SET RECOGNIZE_" << name << "\n";
    flag(selectName, true, recognize && select);
  };
  kind("CHAMFERS", RecognizeChamfers, "SELECT_ALL_CHAMFER_FACES   ", SelectAllChamferFaces);
  kind("HOLES", RecognizeHoles, "SELECT_ALL_FACES_FROM_HOLES   ", SelectAllFacesFromHoles);
  if (RecognizeHoles) holeRadius.Dump(output);
  flag("FILTER_OUT_TUBULAR_HOLES  ", false, RecognizeHoles && !FilterOutTubularHoles);
  kind("DRAFT", RecognizeDraft, "SELECT_ALL_FACES_FROM_DRAFT   ", SelectAllFacesFromDraft);
  kind("LOGOS", RecognizeLogos, "SELECT_ALL_FACES_FROM_LOGOS   ", SelectAllFacesFromLogos);
  kind("SLOTS", RecognizeSlots, "SELECT_ALL_FACES_FROM_SLOTS   ", SelectAllFacesFromSlots);
  if (!AutoDetectIndustrialContext) return;
  output << "\n  SET AUTODETECT_INDUSTRIAL_CONTEXT\n";
  for (const int industry : ListOfAvailableIndustries)
    if (const char* name = ZavDeclarativeContext::GetContextIndustryName(industry))
      output << "  SET AVAILABLE_INDUSTRY  " << name << "\n";
}
