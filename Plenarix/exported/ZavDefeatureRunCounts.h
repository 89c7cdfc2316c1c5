#pragma once
#include "HRESULT.h"
#include "ZavUnicodeString.h"

// What a run of defeaturing found, and what of it went. As a reference, a negative count is one that is not known.
struct ZavDefeatureRunCounts {
  int NbInputFaces = 0, NbPropagatedFaces = 0, NbUnremovableFaces = 0;
  int NbFilletRibbons = 0, NbChamferRibbons = 0, NbHoles = 0, NbLogos = 0, NbSlots = 0, NbDrafts = 0;
  int NbRemovedFilletRibbons = 0, NbRemovedChamferRibbons = 0, NbRemovedHoles = 0, NbRemovedLogos = 0,
      NbRemovedSlots = 0, NbRemovedDrafts = 0;
  int NbFilletFaces = 0, NbChamferFaces = 0, NbHoleFaces = 0, NbLogoFaces = 0, NbSlotFaces = 0;
  int NbRemovedFilletFaces = 0, NbRemovedChamferFaces = 0, NbRemovedHoleFaces = 0, NbRemovedLogoFaces = 0,
      NbRemovedSlotFaces = 0;

  void Reset() { *this = {}; }
  // 0 when they agree with the reference. Else 34, `mismatch` is set, and the differences are written out.
  int Map(const ZavDefeatureRunCounts& reference, bool& mismatch) const;
  int Map(const ZavDefeatureRunCounts& reference, unsigned char& mismatch) const {
    bool differs = false;
    const int answer = Map(reference, differs);
    if (differs) mismatch = 1;
    return answer;
  }

  HRESULT ToStringJSON(ZavUnicodeString& text) const;
  HRESULT BuildFromJSON(const ZavUnicodeString& text);  // refuses a text without one of the counts

  bool operator==(const ZavDefeatureRunCounts&) const = default;
};
