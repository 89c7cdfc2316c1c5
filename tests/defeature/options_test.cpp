// The forms in which options, filters and counts are kept and shown.
#include <gtest/gtest.h>

#include "ZavDefeatureDraftVariable.h"
#include "ZavDefeatureOptions.h"
#include "ZavDefeatureRecord.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavfynProjectPilot.h"

namespace {

// The cast is to a reference, so a filter without these forms throws instead of giving an empty
// text.
std::string TextOf(const ZavPJexDefeatureSelectionFilter& filter) {
  return dynamic_cast<const ZavDefeatureFilterForms&>(filter).ToString().ToStdString();
}

// EXPECT_EQ does not stop the test, so after a failure the caller goes on with whatever text there
// is.
template <class Value>
std::string DocumentOf(const Value& value) {
  ZavUnicodeString text;
  EXPECT_EQ(value.ToStringJSON(text), S_OK);
  return text.ToStdString();
}

// Writes one and reads it into the other.
template <class Recorded>
void Replay(Recorded& from, Recorded& to, short version = ZavDefeatureInputs::Newest, double scale = 1) {
  // Exchange serves both directions, so both records get the same version before it is called. The
  // scale acts on reading alone.
  ZavMathStream out;
  ZavOperatorRecord writing(out);
  writing.SetVersion(version);
  from.Exchange(writing);
  const ZavGeoFactory factory;
  ZavMathStream in(out.GetBytes());
  ZavOperatorRecord reading(in, factory, scale);
  reading.SetVersion(version);
  to.Exchange(reading);
}

// One of each kind with all its conditions.
std::vector<std::unique_ptr<ZavPJexDefeatureSelectionFilter>> FullFilters() {
  // A pointer sets a fixed thickness, as for the fillets; null, as for the drafts below, leaves it
  // AUTO in the text.
  const double thickness = 2.5;
  auto fillet = ZavCreateDefeatureFilletSelectionFilter();
  fillet->SetRadiusInterval(1, 5), fillet->SetLengthInterval(2, 60), fillet->SetAngleInterval(0.1, 0.2);
  fillet->SetWallFilletPairsFiltering(&thickness);
  auto chamfer = ZavCreateDefeatureChamferSelectionFilter();
  chamfer->SetChordLengthInterval(0.5, 1);
  auto hole = ZavCreateDefeatureHoleSelectionFilter();
  hole->SetRadiusInterval(1, 3), hole->SetDepthInterval(4, 8);
  auto draft = ZavCreateDefeatureDraftSelectionFilter();
  draft->SetAngleInterval(1, 3), draft->SetPullingDirection({0, 0, 1}, 2), draft->SetThinWallDraftsFiltering(nullptr);
  auto logo = ZavCreateDefeatureLogoSelectionFilter();
  logo->SetHeightInterval(0.1, 1), logo->SetSizeInterval(5, 50);
  auto slot = ZavCreateDefeatureSlotSelectionFilter();
  slot->SetWidthInterval(7, 9), slot->SetLengthInterval(20, 40), slot->SetDepthInterval(1, 2),
      slot->SetExtensionType(1);
  std::vector<std::unique_ptr<ZavPJexDefeatureSelectionFilter>> filters;
  // The order counts: SayWhatTheyLetPass pairs these filters with its texts by index.
  filters.push_back(std::move(fillet)), filters.push_back(std::move(chamfer)), filters.push_back(std::move(hole));
  filters.push_back(std::move(draft)), filters.push_back(std::move(logo)), filters.push_back(std::move(slot));
  return filters;
}

TEST(SelectionFilters, SayWhatTheyLetPass) {
  // One text for each entry of FullFilters, in its order. The loop below runs to the number of
  // filters, so a new filter there needs its text here.
  const char* expected[] = {
      "1mm <= radius <= 5mm AND 2mm <= length <= 60mm AND 0.1rad <= angle <= 0.2rad AND "
      "FilterOutWallFilletPairs(MaxThickness=2.5mm)",
      "0.5mm <= chordLength <= 1mm",
      "1mm <= radius <= 3mm AND 4mm <= depth <= 8mm",
      "1degree <= angle <= 3degree AND \nReference Direction (0, 0, 1) with AngleTol 2degree AND "
      "FilterOutThinWallDrafts(MaxThickness=AUTO)",
      "0.1mm <= Height <= 1mm AND 5mm <= Size <= 50mm",
      "7mm <= width <= 9mm AND 20mm <= length <= 40mm AND 1mm <= depth <= 2mm AND blind slots only"};
  const auto filters = FullFilters();
  for (size_t i = 0; i < filters.size(); ++i) EXPECT_EQ(TextOf(*filters[i]), expected[i]);
  const auto any = ZavCreateDefeatureSlotSelectionFilter();
  // Type 0 sets no condition, while type 1 in FullFilters lets only blind slots pass.
  any->SetExtensionType(0);
  EXPECT_EQ(TextOf(*any), "Empty");
}

TEST(SelectionFilters, ComeBackFromDocumentsAndRecords) {
  for (const auto& filter : FullFilters()) {
    auto& forms = dynamic_cast<ZavDefeatureFilterForms&>(*filter);
    // The kind of the original picks an empty filter of the same class. Each way back gets its own
    // one, so that nothing read from the document can hide a gap in the record.
    const auto read = ZavDefeatureFilterForms::Create(forms.GetKind());
    EXPECT_EQ(read->BuildFromJSON(DocumentOf(*filter)), S_OK);
    EXPECT_EQ(TextOf(*read), TextOf(*filter));

    const auto replayed = ZavDefeatureFilterForms::Create(forms.GetKind());
    Replay(forms, dynamic_cast<ZavDefeatureFilterForms&>(*replayed));
    EXPECT_EQ(TextOf(*replayed), TextOf(*filter));
  }
}

TEST(SelectionFilters, RefuseDocumentsOfOtherKindsAndWithHoles) {
  const auto fillet = ZavCreateDefeatureFilletSelectionFilter();
  const auto chamfer = ZavCreateDefeatureChamferSelectionFilter();
  chamfer->SetChordLengthInterval(1, 2);
  EXPECT_EQ(fillet->BuildFromJSON(DocumentOf(*chamfer)), E_FAIL);
  // The refused document has left nothing behind in the filter.
  EXPECT_EQ(TextOf(*fillet), "Empty");
  // The right kind is not enough: the other entries have to be there, even where the interval is
  // switched off with 0.
  EXPECT_TRUE(FAILED(chamfer->BuildFromJSON(R"({"FilterType":"Chamfer","HasChamferChordLengthInterval":0})")));
  EXPECT_TRUE(FAILED(ZavCreateDefeatureHoleSelectionFilter()->BuildFromJSON(R"({"FilterType":"Hole"})")));
  EXPECT_TRUE(FAILED(fillet->BuildFromJSON("no document")));
}

TEST(SelectionFilters, ForDraftsMayComeFromTheEnvironment) {
  // Conditions stand in brackets, one after the other. A direction of length 0 becomes the x axis.
  // A missing bracket, a third number for the angle or a name in small letters leaves the filter
  // without conditions.
  const struct {
    const char *variable, *filter;
  } cases[] = {
      {"[Angle:1,3]", "1degree <= angle <= 3degree"},
      {"[PullDir:0,0,0,5][ThinWalls:2.5]",
       "Reference Direction (1, 0, 0) with AngleTol 5degree AND FilterOutThinWallDrafts(MaxThickness=2.5mm)"},
      {"[Angle:1,3", "Empty"},
      {"[Angle:1]3]", "Empty"},
      {"[Angle:1,2,3]", "Empty"},
      {"[angle:1,3]", "Empty"},
      {"Angle:1,3]", "Empty"},
  };
  for (const auto& [variable, expected] : cases) {
    const ZavScopedSwitch set = ZavScopedSwitch::Environment("ZavDefeature_AddDraftFilter", variable);
    const auto filter = ZavCreateDefeatureDraftSelectionFilter();
    // The result tells whether the variable was applied. The text becomes a std::string here
    // because comparing two char pointers would compare addresses.
    EXPECT_EQ(ZavApplyDraftVariable(*filter), std::string(expected) != "Empty") << variable;
    EXPECT_EQ(TextOf(*filter), expected);
  }
}

TEST(RunOptions, ComeBackFromDocuments) {
  const auto options = ZavCreateDefeatureRunOptions();
  // An empty list of industries is left out of the document.
  EXPECT_EQ(DocumentOf(*options).find("ListOfAvailableIndustries"), std::string::npos);
  options->SetRecognizeHoles(true), options->SetSelectAllFacesFromSlots(true), options->SetFilletMaxRadius(4);
  options->SetAvailableIndustries({1, 13});
  ZavDefeatureRunOptions read;
  // Reading appends to the list instead of replacing it: 9 stays in front of 1 and 13.
  read.ListOfAvailableIndustries = {9};
  EXPECT_EQ(read.BuildFromJSON(DocumentOf(*options)), S_OK);
  EXPECT_TRUE(read.RecognizeHoles && read.SelectAllFacesFromSlots && read.HasMaxRadius && !read.RecognizeFillets);
  EXPECT_EQ(read.FilletMaxRadius, 4);
  EXPECT_EQ(read.ListOfAvailableIndustries, ZavRawCollint({9, 1, 13}));

  // The count is written even when the list is empty. Spoiling the first two letters of its name
  // makes the entry missing for the reader.
  std::string withoutCount = DocumentOf(ZavDefeatureRunOptions());
  withoutCount.replace(withoutCount.find("NbAvailable"), 2, "xx");
  EXPECT_TRUE(FAILED(read.BuildFromJSON(withoutCount)));
}

TEST(RunOptions, GrowWithTheRecordTheyAreReadFrom) {
  ZavDefeatureRunOptions options;
  options.SetFilletRadiusInterval(1, 2), options.SetFilletAngleInterval(0.1, 0.2),
      options.FilterOutTubularHoles = false;
  // Version 20 does not carry FilterOutTubularHoles yet, so the reader keeps its default, true;
  // from 21 on it gets the false set above.
  for (const short version : {20, 21}) {
    ZavDefeatureRunOptions read;
    Replay(options, read, version, 10);
    // Lengths are scaled, 1 to 2 becoming 10 to 20 with a scale of 10, but angles are not.
    EXPECT_EQ(read.filletRadius.ToString(), "10mm <= radius <= 20mm");
    EXPECT_EQ(read.filletAngle.ToString(), "0.1rad <= angle <= 0.2rad");
    EXPECT_EQ(read.FilterOutTubularHoles, version < 21);
  }
}

TEST(RunCounts, AreComparedWithWhatIsKnownOfAReference) {
  ZavDefeatureRunCounts counts, reference;
  counts.NbHoles = 4, counts.NbRemovedHoles = 3;
  // With -1 the reference does not know its holes, so 3 removed ones against 1 are no mismatch.
  reference.NbHoles = -1, reference.NbRemovedHoles = 1;
  bool mismatch = false;
  EXPECT_EQ(counts.Map(reference, mismatch), 0);
  EXPECT_FALSE(mismatch);
  reference.NbHoles = 4;
  // The capture has to exist before Map writes its message. With the number of holes known, 3 of
  // 4, or 75%, is more than the reference has.
  const ZavHoxOutputCapture written;
  EXPECT_EQ(counts.Map(reference, mismatch), 34);
  EXPECT_TRUE(mismatch);
  EXPECT_EQ(written.GetText(), "ZavDefeatureRunCounts::Map MISMATCH HOLES : 3/4 (75%) (  > REFERENCE )\n");

  ZavDefeatureRunCounts read;
  EXPECT_EQ(read.BuildFromJSON(DocumentOf(counts)), S_OK);
  EXPECT_EQ(read, counts);
  // Counts have no optional form: an empty document is refused.
  EXPECT_TRUE(FAILED(read.BuildFromJSON("{}")));
}

}  // namespace
