#include "ZavDefeatureRunCounts.h"

#include <algorithm>
#include <cmath>

#include "ZavHoxOutput.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavTolerance.h"

using Counts = ZavDefeatureRunCounts;

#define ZAV_COUNT(name) \
  { #name, &Counts::name }
static constexpr struct {
  const char* key;
  int Counts::*count;
} Members[] = {ZAV_COUNT(NbInputFaces),
               ZAV_COUNT(NbPropagatedFaces),
               ZAV_COUNT(NbUnremovableFaces),
               ZAV_COUNT(NbFilletRibbons),
               ZAV_COUNT(NbChamferRibbons),
               ZAV_COUNT(NbHoles),
               ZAV_COUNT(NbDrafts),
               ZAV_COUNT(NbLogos),
               ZAV_COUNT(NbSlots),
               ZAV_COUNT(NbRemovedFilletRibbons),
               ZAV_COUNT(NbRemovedChamferRibbons),
               ZAV_COUNT(NbRemovedHoles),
               ZAV_COUNT(NbRemovedLogos),
               ZAV_COUNT(NbRemovedDrafts),
               ZAV_COUNT(NbRemovedSlots),
               ZAV_COUNT(NbFilletFaces),
               ZAV_COUNT(NbChamferFaces),
               ZAV_COUNT(NbHoleFaces),
               ZAV_COUNT(NbLogoFaces),
               ZAV_COUNT(NbSlotFaces),
               ZAV_COUNT(NbRemovedFilletFaces),
               ZAV_COUNT(NbRemovedChamferFaces),
               ZAV_COUNT(NbRemovedHoleFaces),
               ZAV_COUNT(NbRemovedLogoFaces),
               ZAV_COUNT(NbRemovedSlotFaces)};
#undef ZAV_COUNT

static constexpr const char* VersionKey = "DftRunCounts_JSVersion";

HRESULT Counts::ToStringJSON(ZavUnicodeString& text) const {
  ZavJexJsonObject document;
  HRESULT result = document.Add(VersionKey, 1);
  for (const auto& [key, count] : Members)
    if (SUCCEEDED(result)) result = document.Add(key, this->*count);
  if (SUCCEEDED(result)) text = document.Stringify();
  return result;
}

HRESULT Counts::BuildFromJSON(const ZavUnicodeString& text) {
  ZavJexJsonParser document;
  HRESULT result = document.Parse(text);
  for (const auto& [key, count] : Members)
    if (SUCCEEDED(result)) result = document.ReadInt(key, this->*count);
  return result;
}

// --- Comparison -------------------------------------------------------------------------------------------------

static double Ratio(int part, int all) {
  return all == 0 ? 0 : static_cast<double>(part) / all;
}

int Counts::Map(const Counts& reference, bool& mismatch) const {
  const struct {
    const char* label;
    int Counts::*all;
    int Counts::*part;
  } kinds[] = {{"DEFEATURED FACES : ", &Counts::NbPropagatedFaces, &Counts::NbUnremovableFaces},
               {"FILLET FACES : ", &Counts::NbFilletFaces, &Counts::NbRemovedFilletFaces},
               {"CHAMFER FACES : ", &Counts::NbChamferFaces, &Counts::NbRemovedChamferFaces},
               {"HOLES : ", &Counts::NbHoles, &Counts::NbRemovedHoles},
               {"LOGOS : ", &Counts::NbLogos, &Counts::NbRemovedLogos},
               {"DRAFTS : ", &Counts::NbDrafts, &Counts::NbRemovedDrafts},
               {"SlotS : ", &Counts::NbSlots, &Counts::NbRemovedSlots}};
  int result = 0;
  for (const auto& [label, all, part] : kinds) {
    const bool isKnown = reference.*all >= 0 && reference.*part >= 0;
    if (!isKnown || (this->*all == reference.*all && this->*part == reference.*part)) continue;
    mismatch = true;
    result = 34;
    // Of all faces those are counted that stayed.
    const auto removed = [&](const Counts& of) {
      return part == &Counts::NbUnremovableFaces ? of.*all - of.*part : of.*part;
    };
    const double here = Ratio(removed(*this), this->*all), there = Ratio(removed(reference), reference.*all);
    const double slack = (std::max(std::abs(here), std::abs(there)) + 1) * ZavGetDefaultTolerance().GetRelative();
    ZavHoxOutput::GetOut() << "ZavDefeatureRunCounts::Map MISMATCH " << label << removed(*this) << "/" << this->*all
                           << " (" << 100 * here << "%)"
                           << (here < there - slack   ? " ( < REFERENCE )"
                               : here > there + slack ? " (  > REFERENCE )"
                                                      : " ( = REFERENCE )")
                           << "\n";
  }
  return result;
}
