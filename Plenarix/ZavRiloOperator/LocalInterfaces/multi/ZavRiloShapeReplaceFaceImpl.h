/*
 * Exchanges faces of several bodies for faces of given skins, with one son for each part that
 * holds some of the faces. The replacements lie in _Skins, which the base class reaches through
 * GetCarriedInputs; it then deals them out through CreateSon, HandOverOptions and HandOver. The
 * two mode flags hold for the whole operator and not for a single skin.
 */
#pragma once
#include "ZavCarriedInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynReplaceFaceContext.h"

// Puts skins in the place of faces of whole bodies: a transformation of one domain does each domain that holds some.
class ZavRiloShapeReplaceFaceImpl : public ZavRiloShapeInputsImpl {
 public:
  ZavRiloShapeReplaceFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                              ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces);
  ZavRiloShapeReplaceFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                              ZavRiloInfra& infra, const ZavListPtrZavFace& faces);

  // Adds Carry but no data of its own, so the same type serves in the live list and in the record.
  struct Replacement : ZavfynReplaceFaceInputData::Data {
    void Carry(ZavCarried& way);
  };
  bool AppendSkin(const ZavListPtrZavFace& faces, ZavPersistentBody* skin, const ZavListPtrZavFace* skinFaces,
                  const ZavHoxJournalList* journal);
  void SetTrustMatterSideMode(bool trust) { _TrustMatterSide = trust; }
  void SetNeedLaydownInitMode(bool need) { _NeedLaydownInit = need; }
  const ZavListPtrZavFace& GetFacesGivenAtCreation() const { return _FacesGivenAtCreation; }

  const ZavCarriedList* GetCarriedInputs() const override { return &_Skins; }
  void GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const override;

  struct Inputs {
    static constexpr short Newest = 5;
    ZavListPtrZavFace faces;  // given at creation
    std::vector<Replacement> skins;
    bool trustMatterSide = false;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  // Not null: faces given at creation do not make a run by themselves, a skin is needed too.
  const char* GetReasonWithoutInputs() const override { return "There is no skin to put in the place of the faces."; }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  // HasTwoSides returns this value, so a wall between two volumes counts as a different edit for
  // either of them. HandOverFromBehind is not overridden here, so walls named from the other
  // volume's side go through the same HandOver.
  bool TakesWallsAlong() const override { return true; }

 private:
  // Const, so skins that are appended later cannot change it, and the reference from
  // GetFacesGivenAtCreation stays valid as long as the operator lives.
  const ZavListPtrZavFace _FacesGivenAtCreation;
  ZavCarriedInputs<Replacement> _Skins;
  bool _NeedLaydownInit = false, _TrustMatterSide = false;
};
