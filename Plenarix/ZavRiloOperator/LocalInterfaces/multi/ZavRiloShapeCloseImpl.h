/*
 * Keeps a list of skins with their bodies and answers from it how many inputs there are and which
 * cells belong to one. Append fills the list before a run. HandOver is empty, so a son learns of
 * its skin through the part that CreateSon gets, and through nothing else.
 */
#pragma once
#include "HRESULT.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"

// Makes solids of some skins of whole bodies. All other domains stay as they are.
class ZavRiloShapeCloseImpl : public ZavRiloShapeInputsImpl {
 public:
  ZavRiloShapeCloseImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                        ZavSoftwareConfiguration* configuration);
  ZavRiloShapeCloseImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                        ZavRiloInfra& infra);

  HRESULT Append(ZavBody* body, ZavDomain* skin);

  void JustBeforeRunPersistentOperator() override;
  int GetNbInput() const override { return static_cast<int>(_Skins.size()); }
  bool NeedPatternReplicator() const override { return true; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

  // Both pointers start as null, but GetInputCells goes through skin without a check, so a pair
  // needs its skin before it enters _Skins.
  struct SkinToClose {
    ZavDomain* skin = nullptr;
    ZavBody* body = nullptr;
    void Exchange(ZavOperatorRecord& record);
  };
  struct Inputs {
    static constexpr short Newest = 2;
    std::vector<SkinToClose> skins;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  const char* GetReasonWithoutInputs() const override { return "There is no skin to close."; }
  // Inputs count from 1, the vector from 0: with three skins, i runs from 1 to 3 and reads
  // _Skins[0] to _Skins[2].
  void GetInputCells(int i, ZavListPtrZavCell& cells) const override { _Skins[i - 1].skin->GetCells(cells, 2); }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int, const ZavListPtrZavCell&, ZavRiloShapeOperator&) override {}  // the part is all there is to say

 private:
  bool Contains(const ZavDomain* skin) const;
  std::vector<SkinToClose> _Skins;
};
