#pragma once
#include <algorithm>
#include <string>

#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynUtilDebug.h"

// What booleans and cuts have in common: they change what is there in one step, with its features on. Features that are
// still there keep their meaning, patterns those instances that are whole.
class ZavRiloShapeSingleCombineImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  ZavRiloShapeSingleCombineImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration)
      : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {
    SetAllowRemoveRedoFeature(false);
  }
  ZavRiloShapeSingleCombineImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
      : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {
    SetAllowRemoveRedoFeature(false);
  }
  bool NeverDealWithPatternReference() const override { return true; }
  int RunPersistentOperator() override {
    const int status = ZavRiloShapeSingleModifyFaceImpl::RunPersistentOperator();
    if (status != 0 || !isFromReference) return status;
    auto renamed = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    ZavfynJournalUtil::ChangeJournalType1ToType2(GetJournalForLastResult(), ZavJournal_Merge, ZavJournal_Creation,
                                                 renamed.get());
    SetJournalForLastResult(renamed.release(), false);
    return 0;
  }
  bool isFromReference = false;  // edits the reference of a pattern: there, what became one counts as new

 protected:
  int RunFirstPassSpecificPart() override { return 0; }
  Expectation GetExpectation() const override {  // cuts may leave pieces
    return {.mayEmpty = true, .mayCut = true, .mayJoin = true, .mayPart = true};
  }
  // The kernel can lose most of a solid on the way. A union holds both bodies, a difference what the tool leaves.
  static Expectation::Volume VolumeOfUnion(const ZavBody& a, const ZavBody& b) {
    const double one = a.GetVolume(), other = b.GetVolume(), slack = 1e-4 * (one + other);
    return {std::max(one, other) - slack, one + other + slack};
  }
  static Expectation::Volume VolumeOfDifference(const ZavBody& part, const ZavBody& tool) {
    const double whole = part.GetVolume(), slack = 1e-4 * whole;
    return {whole - tool.GetVolume() - slack, whole + slack};
  }
  void DumpReferenceEdition(ZavHoxOutput& output) const {
    output << "  _FromReferenceEdition = " << (isFromReference ? "TRUE" : "FALSE") << "\n";
  }
  ZavListPtrZavBody GetAllInputBodies() const {
    ZavListPtrZavBody bodies;
    for (const ZavPersistentBody* input : GetInputPersistentBodies()) bodies.Append(input->GetBody());
    return bodies;
  }
  // `kind` names the operation.
  void DumpResultAndInputs(ZavHoxOutput& output, const std::string& kind) {
    DumpReferenceEdition(output);
    output << "----------------------------------------------------\n <----+----- " << kind
           << " Output Body List ----+----->\n";
    ZavfynUtilDebug::DumpList(GetResult() ? ZavListPtrZavBody{GetResult()} : ZavListPtrZavBody(),
                              kind + "OutputBodyList", output);
    output << " <-----+----- " << kind << " Input Body List -----+----->\n";
    ZavfynUtilDebug::DumpList(GetAllInputBodies(), kind + "InputBodyList", output);
  }
};
