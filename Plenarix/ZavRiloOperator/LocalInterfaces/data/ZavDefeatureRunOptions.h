/*
 * Stores the choices for a defeaturing run: callers set them through the interface, and the run
 * reads them from public members. The setters only store what they get, without checking it or
 * adjusting related options. Ranges live in interval conditions, which stay off until they are
 * set. The same choices can also travel as JSON text or through an operator record.
 */
#pragma once
#include "ZavDefeatureCriteria.h"
#include "ZavPJexDefeatureRunOptions.h"

// The options as the run reads them.
class ZavDefeatureRunOptions : public ZavPJexDefeatureRunOptions {
 public:
  void SetRecognizeFillets(bool on) override { RecognizeFillets = on; }
  void SetSelectAllFilletFaces(bool on) override { SelectAllFilletFaces = on; }
  // A call also marks the limit as given, so the 10 that FilletMaxRadius starts with can be told
  // from a 10 that was asked for.
  void SetFilletMaxRadius(double radius) override { HasMaxRadius = true, FilletMaxRadius = radius; }
  void SetRecognizeChamfers(bool on) override { RecognizeChamfers = on; }
  void SetSelectAllChamferFaces(bool on) override { SelectAllChamferFaces = on; }
  void SetRecognizeHoles(bool on) override { RecognizeHoles = on; }
  void SetSelectAllFacesFromHoles(bool on) override { SelectAllFacesFromHoles = on; }
  void SetRecognizeDraft(bool on) override { RecognizeDraft = on; }
  void SetSelectAllFacesFromDraft(bool on) override { SelectAllFacesFromDraft = on; }
  void SetRecognizeLogos(bool on) override { RecognizeLogos = on; }
  void SetSelectAllFacesFromLogos(bool on) override { SelectAllFacesFromLogos = on; }
  void SetRecognizeSlots(bool on) override { RecognizeSlots = on; }
  void SetSelectAllFacesFromSlots(bool on) override { SelectAllFacesFromSlots = on; }
  void SetAutoDetectIndustrialContext(bool on) override { AutoDetectIndustrialContext = on; }
  void SetAvailableIndustries(const ZavRawCollint& industries) override { ListOfAvailableIndustries = industries; }
  HRESULT ToStringJSON(ZavUnicodeString& text) const override;
  HRESULT BuildFromJSON(const ZavUnicodeString& text) override;  // industries are added to those there are
  // Turns the condition on whatever the numbers are, so 0 to 0 is an interval too and not the same
  // as none. FilletMaxRadius stays as it is.
  void SetFilletRadiusInterval(double least, double greatest) override { filletRadius.Set(least, greatest); }
  void SetFilletLengthInterval(double least, double greatest) override { filletLength.Set(least, greatest); }
  void SetFilletAngleInterval(double least, double greatest) override { filletAngle.Set(least, greatest); }
  void SetHoleRadiusInterval(double least, double greatest) override { holeRadius.Set(least, greatest); }

  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;

  // Named as in documents.
  bool RecognizeFillets = false, RecognizeChamfers = false, RecognizeHoles = false, RecognizeDraft = false;
  bool RecognizeLogos = false, RecognizeSlots = false;
  bool SelectAllFilletFaces = false, SelectAllChamferFaces = false, SelectAllFacesFromHoles = false;
  bool SelectAllFacesFromDraft = false, SelectAllFacesFromLogos = false, SelectAllFacesFromSlots = false;
  bool HasMaxRadius = false;
  double FilletMaxRadius = 10;
  bool FilterOutTubularHoles = true;  // the bore of a tube is no hole; only records say otherwise
  bool AutoDetectIndustrialContext = false;
  ZavRawCollint ListOfAvailableIndustries;

  // The last number is the first record version with the condition: a record of version 4 has this
  // one and holeRadius, but neither filletLength nor filletAngle.
  ZavDefeatureInterval filletRadius{"FilletRadius", "FILLET_RADIUS", "radius", "mm", 2};
  ZavDefeatureInterval filletLength{"FilletLength", "FILLET_LENGTH", "length", "mm", 5};
  // The unit is more than a label: as it is not "mm", this interval keeps its numbers when a
  // record is enlarged.
  ZavDefeatureInterval filletAngle{"FilletAngle", "FILLET_ANGLE", "angle", "rad", 5};
  ZavDefeatureInterval holeRadius{"HoleRadius", "HOLE_RADIUS", "radius", "mm", 3};
};
