#pragma once
#include "ZavHoxVersionLevel.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeEraseOptions.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavSoftwareConfiguration.h"

// Since when erasing works as told below. Models from before keep the ways that they were edited with.
enum ZavRiloEraseLevel : int {
  ZavRiloEraseLevel_RibbonsBeside =
      ZavHoxVersionLevel_RiloShape,  // ribbons beside an open gap come off for another try
  ZavRiloEraseLevel_AfterRemoval,    // in every pass, not in the first one only
  ZavRiloEraseLevel_Simulation,      // a trial tells which selected ribbons come off as features; once all of them did
  ZavRiloEraseLevel_HolesBesideRibbons,
};

// Takes faces, edges and vertices off one domain. On the bared body, in every pass:
//
//   ribbons among the selected faces     come off as features                     RemoveSelectedRibbons
//   edges and vertices                   merge what they separate; what does not
//                                        merge goes with the faces around it      EraseEdgesAndVertices
//   faces                                their neighbours close the gap           CloseGap
//   faces whose gap stays open           leave a hole, stay, or are refused       DecideAboutOpenGaps
//
// When ribbons lie beside a gap that stays open, the run starts over without them. When ribbons around the erased ones
// do not all return, or bring back what was erased, other ways are tried: all come off at once, or stay where they are.
class ZavRiloShapeSingleEraseFaceImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  ZavRiloShapeSingleEraseFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                  ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces);
  ZavRiloShapeSingleEraseFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                  ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                  const ZavListPtrZavFace& faces);
  ZavRiloShapeSingleEraseFaceImpl* CastSingleEraseFaceImpl() override { return this; }

  ZavRiloShapeEraseOptions options;
  // The domain was cut out of volumes that share walls; the walls that are its own.
  bool fromNonManifoldLump = false;
  ZavListPtrZavPersistentFace nonManifoldFaces;

  // --- After a run ----------------------------------------------------------------------------------------------
  bool GetClosureSuccess() const { return GetErasure().isClosed; }
  bool GetDimensionChanged() const { return GetErasure().hasOtherDimension; }
  const ZavListPtrZavFace& GetNotErasedFaces() const { return GetErasure().left; }  // of the input

  void ComputeTheNewReference(ZavPersistentBody* reference, ZavHoxJournalList* oldToNewReference,
                              ZavCellManifoldPatternNavigator& pattern, int touchedInstance, bool referenceBuilt,
                              std::unique_ptr<ZavRiloShapeOperator>& op, const ZavTopData& data, int selectionMode,
                              const ZavListPtrZavCellManifold& manifolds, short modelInstance) override;

  struct Inputs : ZavRiloShapeEraseInputs {
    static constexpr short Newest = 13;
    using ZavRiloShapeEraseInputs::ZavRiloShapeEraseInputs;
    bool fromNonManifoldLump = false, hasRemovedNoFeature = false;  // the latter tells about a run
    ZavRiloShapeInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  void TreatmentBeforeRemoveFeature() override;
  std::vector<EditWay> GetWays() const override;
  void JudgeFurther(ZavPersistentBody& result, const ChangeReport& change, EditFaults& faults) override;
  Expectation GetExpectation() const override { return {.mayEmpty = true, .removes = true}; }
  void GetSpecificPersistentFacesToModify(ZavListPtrZavPersistentFace& faces) override { faces = _FacesToErase; }
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override;
  int RunFirstPassSpecificPart() override;
  int RunAllPassZavRiloShapeOperator() override;

 private:
  bool Reaches(const char* behaviour, ZavRiloEraseLevel level) const {
    return GetHoxLevel(GetSoftwareConfiguration(), behaviour) >= level;
  }
  bool HasRemovedNoFeature() const {
    return GetNumberOfRun() > 0 && options.closureMode == ZavRiloShapeEraseOptions::NoClosure;
  }
  bool ErasesInFirstPass() const { return !Reaches("EraseFaceNotInFirstPass", ZavRiloEraseLevel_AfterRemoval); }
  int RunErase();
  bool _ErasedInFirstPass = false;
  void RepeatOnPatterns();
  using Faces = ZavListPtrZavFace;
  static constexpr const char* CannotErase = "TopOpInDirectEditEraseOpe_ERR_8425";
  // Crossing: the faces around could only close the gap by running through others. Then no hole may take its place.
  enum class Closure { Done, Failed, Crossing };

  ZavPersistentBody* Erase(ZavPersistentBody* body);
  ZavPersistentBody* EraseInWires(ZavPersistentBody* body);
  ZavPersistentBody* EraseWithBoundaries(ZavPersistentBody* body);
  ZavPersistentBody* EraseFaces(ZavPersistentBody* body);
  ZavPersistentBody* DecideAboutOpenGaps(ZavPersistentBody* before, ZavPersistentBody* closed, const Faces& open,
                                         bool startsOver);
  ZavPersistentBody* TakeOutOfShell(ZavPersistentBody* body, const Faces& faces);
  bool TouchesThread() const;
  bool IsStraight() const { return options.straightRemoval || FollowsInPlace(); }  // other ribbons stay
  bool MayChangeDimension() const { return options.allowDimensionChange && !(_Dimension == 3 && _OnlyRibbons); }
  Faces Represent(const ZavListPtrZavPersistentFace& faces, ZavPersistentBody* body) const;
  ZavPersistentBody* CreateEmptyBody();

  // Ribbons among the faces, and beside them.
  void FindSelectedRibbons(ZavPersistentBody* body);
  bool AddCorners(ZavPersistentBody* body);
  ZavPersistentBody* RemoveUppermost(ZavPersistentBody* body);
  Faces SimulateRemoval(ZavPersistentBody* body, const Faces& faces, bool straight);
  ZavPersistentBody* RemoveNamedFeatures(ZavPersistentBody* body);
  ZavfynRemoveFeatureSettings GetRibbonSettings(const ZavPersistentBody& body, bool straight);
  ZavPersistentBody* RemoveSelectedRibbons(ZavPersistentBody* body);
  bool AskForRibbonsBeside();
  void ForgetFollowers(const ZavRiloInfra::Followers& followers);
  void ForgetErasedRibbons();
  Faces FindTooMuchLoss(const ChangeReport& change) const;
  bool HaveRibbonsComeBack(ZavPersistentBody* result) const;

  // Gaps, edges and vertices.
  ZavPersistentBody* CloseGap(ZavPersistentBody* body, Faces& open, Closure& closure);
  ZavPersistentBody* CloseGapOfInput();
  Faces GetStayingBevels() const;
  Faces TakeOutUnclosable(const ZavBody* body, Faces& faces) const;
  bool EraseEdgesAndVertices(ZavPersistentBody*& body);
  ZavPersistentBody* MergeAcross(ZavPersistentBody* body, const ZavListPtrZavEdge& edges,
                                 const ZavListPtrZavVertex& vertices);
  ZavPersistentBody* FlattenOnNeighbour(ZavPersistentBody* body, const ZavListPtrZavEdge& edges);
  ZavListPtrZavEdge GetEdgesHere(ZavPersistentBody* body) const;
  ZavListPtrZavVertex GetVerticesHere(ZavPersistentBody* body) const;
  ZavListPtrZavVertex GetCornersHere(ZavPersistentBody* body) const;  // without those within a circle

  // Of the current pass.
  ZavListPtrZavPersistentFace _FacesToErase, _RibbonFaces;
  bool _OnlyRibbons = false;  // everything selected is a ribbon
  ZavRiloInfra::Followers _FollowersOfThisPass;
  int _Dimension = -1;
  // The last closure that left faces: a pass that starts from the same body need not try again.
  struct {
    const ZavPersistentBody* body = nullptr;
    ZavPersistentBody* result = nullptr;
    Faces faces;
    bool isCrossing = false;
  } _OpenGap;
};
