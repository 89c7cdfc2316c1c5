#pragma once
#include <memory>
#include <string>

#include "ZavDefeatureOptions.h"
#include "ZavDefeatureRunCounts.h"
#include "ZavPersistentOperator.h"

class ZavDefeatureImpl;
class ZavMathStream;

// Takes small features off a solid, ready for simulation: all fillets up to 2, all holes up to 3. What cannot go stays,
// and GetWarning names each with the reason; nothing goes that was not asked for. Run answers 0 also when nothing could
// go: the result is then the input. It refuses faces of other bodies; GetLastErrorText tells why.
//
//   const auto options = ZavCreateDefeatureRunOptions();
//   const auto filter = ZavCreateDefeatureFilletSelectionFilter();
//   auto op = ZavCreateDefeatureOpe(&factory, &topData, body, options.get());
//   options->SetRecognizeFillets(true);      // alone: those that touch a face of SetInputFaceList
//   options->SetSelectAllFilletFaces(true);  // these three lines: all fillets up to 2
//   filter->SetRadiusInterval(0, 2), op->AppendSelectionFilter(filter.get());
//   if (op->Run() == 0) result = op->GetResult();
//
// The bore of a tube is no hole: from two thirds of the tube's radius on it stays, however long the tube is, and with
// teeth around it, too. Nor is a round pillar that stands half in a wall or a corner a fillet, where its own fillets
// lead to it. Who wants them to go picks their faces. A slot whose sides lean is as wide as its wider end.
//
// A skin inside the solid, as that of a void, stays as it is and is told in a warning. Very large bodies are worked on
// as a whole: in pieces it would take longer. Every run starts from the present options. Options and filters stay the
// caller's and must outlive the runs.
class ZavDefeatureOpe : public ZavPersistentOperator {
 public:
  ZavDefeatureOpe(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavDefeatureImpl> implementation);
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;
  int RunOperator() override { return RunOrRefuse(); }

  // --- What goes ------------------------------------------------------------------------------------------------
  void AppendSelectionFilter(ZavPJexDefeatureSelectionFilter* filter);  // of those for one kind, one must let it pass
  // To take off, feature or not; who picks one half of a hole picks all of it.
  void SetInputFaceList(const ZavListPtrZavFace& faces);
  void SetStoppingFaceList(const ZavListPtrZavFace& faces);  // stay, with every feature that they belong to
  // Only these faces may go; or, frozen, all but these.
  void SetWorkArea(const ZavListPtrZavFace& faces, bool frozen);
  void SetRecognizeOnly(bool only);  // finds and counts, and leaves the body as it is; default: no
  void DeleteRunOptionsByDestructor(
      bool on);  // hands the options over to the operator; default: they stay the caller's

  // --- After a run ----------------------------------------------------------------------------------------------
  // Each replaces the list; faces of the input.
  void GetPropagatedFaceList(ZavListPtrZavFace& faces) const;   // all that should go
  void GetUnremovableFaceList(ZavListPtrZavFace& faces) const;  // those that are still there
  std::string GetReason(const ZavFace* face) const;             // why one of these is, in a sentence
  void GetDefeatureRunCounts(ZavDefeatureRunCounts& counts) const;
  int GetChosenIndustry() const;  // as what kind of part it was read, see ZavDeclarativeContextIndustry; 0 before
  // Counts of an earlier run, which DumpOutput and ValidateOutput compare with.
  void SetExpectedRunCounts(const ZavDefeatureRunCounts& counts);
  void WriteOutput(ZavMathStream& stream) const;
  // What a recorded run found; nothing at level 0. Later runs are compared with its counts.
  void DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level = 1);
  using ZavPersistentOperator::DumpOutput;
  // Whether the last run came out as a recorded one did. Differences are written out. The environment may ask to
  // compare less than that: ZavDefeatureOpe_LooseBodiesMappingForHoxReplay. The level has no effect.
  bool ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level = 1) const;
  bool ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) override;
  // For whoever looks at the bodies: what should have gone, what is left of it, and what it belongs to.
  HRESULT ColorizeInputBody() const;
  HRESULT ColorizeResultBody() const;

 private:
  ZavDefeatureImpl* GetImpl() const;
};

// Null when something is missing.
std::unique_ptr<ZavDefeatureOpe> ZavCreateDefeatureOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                       ZavPJexDefeatureRunOptions* options);
std::unique_ptr<ZavDefeatureOpe> ZavCreateDefeatureOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                                       ZavPJexDefeatureRunOptions& options);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavDefeatureOpe> ZavLoadZavDefeatureOpe(ZavMathStream& stream, double scale = 1);
