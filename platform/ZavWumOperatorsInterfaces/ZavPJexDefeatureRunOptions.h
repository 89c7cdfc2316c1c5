#pragma once
#include "HRESULT.h"
#include "ZavHoxVirtual.h"
#include "ZavRawColl.h"
#include "ZavUnicodeString.h"

// What a run of defeaturing looks for and takes. Everything is off at first. To recognise features finds those that
// touch a given face; to select all takes every feature of the kind that the filters let pass.
//
// The countersink of a hole is a chamfer around its mouth: it goes with the chamfers, and the hole stays without it.
// Who wants to keep countersinks limits the chamfers by a filter, or names their faces as those that stop the run.
class ZavPJexDefeatureRunOptions : public ZavHoxVirtual {
 public:
  virtual void SetRecognizeFillets(bool on) = 0;
  virtual void SetSelectAllFilletFaces(bool on) = 0;
  virtual void SetFilletMaxRadius(double radius) = 0;  // larger ones stay, whatever the filters say; default: no limit
  virtual void SetRecognizeChamfers(bool on) = 0;
  virtual void SetSelectAllChamferFaces(bool on) = 0;
  virtual void SetRecognizeHoles(bool on) = 0;
  virtual void SetSelectAllFacesFromHoles(bool on) = 0;
  virtual void SetRecognizeDraft(bool on) = 0;
  virtual void SetSelectAllFacesFromDraft(bool on) = 0;
  virtual void SetRecognizeLogos(bool on) = 0;
  virtual void SetSelectAllFacesFromLogos(bool on) = 0;
  virtual void SetRecognizeSlots(bool on) = 0;
  virtual void SetSelectAllFacesFromSlots(bool on) = 0;

  // Finds out what kind of part the body is, among these or all industries (ZavDeclarativeContextIndustry).
  virtual void SetAutoDetectIndustrialContext(bool on) = 0;
  virtual void SetAvailableIndustries(const ZavRawCollint& industries) = 0;

  virtual HRESULT ToStringJSON(ZavUnicodeString& text) const = 0;  // without the intervals below
  virtual HRESULT BuildFromJSON(const ZavUnicodeString& text) = 0;

  // The same as one filter for fillets and one for holes.
  virtual void SetFilletRadiusInterval(double least, double greatest) = 0;
  virtual void SetFilletLengthInterval(double least, double greatest) = 0;
  virtual void SetFilletAngleInterval(double least, double greatest) = 0;  // radians
  virtual void SetHoleRadiusInterval(double least, double greatest) = 0;
};
