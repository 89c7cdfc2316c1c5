#pragma once
#include "ZavPersistentOperator.h"
#include "ZavRiloRemoveFeature.h"

// Takes features off a body so that it can be edited without them. Selected faces stand for the features that they
// belong to and for those that lean on them: moving a side of a block takes the fillets around it off. The result is
// the input body itself when there is nothing to take off. Run fails, with the cells in the way as last error of the
// infrastructure, when a feature cannot go and the settings don't allow a removal in part.
//
//   auto op = ZavCreateRiloRemoveFeatureOpe(factory, &data, body, persistentFaces, infra, settings);
//   infra->RunSameInfraOperator(op.get(), bared, context);
//   infra->AddContextualFeatureFollowers(op->TakeContextualFeatureFollowers());
class ZavRiloRemoveFeatureOpe : public ZavPersistentOperator {
 public:
  ZavRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData& data,
                          std::unique_ptr<ZavRiloRemoveFeature> implementation)
      : ZavPersistentOperator(factory, data, std::move(implementation)) {}
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString* GetDefaultOperatorId();

  // --- Options: those of the settings, each as there ------------------------------------------------------------
  void SetSettings(const ZavfynRemoveFeatureSettings& settings) { Get().settings = settings; }
  void SetMinimumPropagation() { Get().settings.SetMinimumPropagation(true); }
  void SetKeepAllSelectedFeatures(bool keep) { Get().settings.SetKeepAllSelectedFeatures(keep); }
  void SetFollowersCreation(bool create) { Get().settings.SetFollowersCreation(create); }
  void SetSimulationMode() { Get().settings.SetSimulationMode(true); }
  void SetStraightRemoval() { Get().settings.SetStraightRemoval(true); }
  void SetAllowPatternRemoveRedo(bool allow) { Get().settings.SetAllowPatternRemoveRedo(allow); }
  void AppendNotMandatoryManifoldsToRemove(const ZavListPtrZavManifold& features) {
    Get().settings.AppendNotMandatoryManifoldsToRemove(features);
  }

  // --- Options of the run ---------------------------------------------------------------------------------------
  // Bodies that bound the gaps of fillets. The first form replaces those there are, the second adds to them.
  void SetLimitingBodies(const ZavListPtrZavBody& bodies);
  void SetPersistentLimitingBodies(const ZavListPtrZavPersistentBody& bodies) { Get().limitingBodies.Append(bodies); }
  void GetPersistentLimitingBodies(ZavListPtrZavPersistentBody& bodies) const { bodies = Get().limitingBodies; }
  // Features that go too when the others cannot go without them.
  void SetSensitiveDM(const ZavListPtrZavDeclarativeManifold& features) { Get().sensitiveManifolds = features; }
  void GetSensitiveDM(ZavListPtrZavDeclarativeManifold& features) const { features = Get().sensitiveManifolds; }
  void SetRemoveFilletStoppedOnJoint(bool stopped) { Get().filletStoppedOnJoint = stopped; }
  bool GetRemoveFilletStoppedOnJoint() const { return Get().filletStoppedOnJoint; }
  // Stays the caller's; a run that succeeds fills it.
  void SetRemoveFeatureResultData(ZavRemoveFeatureResultData* data) { Get().resultData = data; }

  // --- After a run ----------------------------------------------------------------------------------------------
  ZavRiloFeatureFollowers TakeContextualFeatureFollowers() { return Get().TakeContextualFeatureFollowers(); }
  // The result may be the input body and come with followers all the same: of patterns and offsets that the edit
  // changes.
  bool GetEditNoRemoveRedoPattern() const { return Get().GetEditNoRemoveRedoPattern(); }
  // Replaces the caller's list: every face that went, or would have gone, of the body of its pass.
  void GetListOfPropagatedFacesToRemove(ZavListPtrZavFace& faces) const {
    faces = Get().GetListOfPropagatedFacesToRemove();
  }

  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

 private:
  ZavRiloRemoveFeature& Get() const { return static_cast<ZavRiloRemoveFeature&>(*GetPersistentOperatorImpl()); }
};

// Null, and noted, when something is missing or the body has no declarative representation.
std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body, const ZavListPtrZavFace& faces,
                                                                       const ZavfynRemoveFeatureSettings& settings);
std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavPersistentFace& faces,
                                                                       ZavRiloInfra* infra,
                                                                       const ZavfynRemoveFeatureSettings& settings);
std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavManifold& features,
                                                                       ZavRiloInfra* infra,
                                                                       const ZavfynRemoveFeatureSettings& settings);

// Makes a recorded operator again; null for a record without body or of an unknown version.
extern "C" ZavTopOperator* ZavLoadRiloRemoveFeature(ZavMathStream& stream);
