#pragma once
#include "OwnedBodySystems.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeTransformFaceImpl.h"

// Sweeps faces of whole bodies. Faces of a skin that belongs to a volume become a part of that volume's edit.
class ZavRiloExtrudeImpl : public ZavRiloShapeTransformFaceImpl {
 public:
  using Systems = ZavListPtrZavRiloShapeBodySystem;
  struct Extrude {
    ZavListPtrZavFace faces;
    ZavListPtrZavBody bodies;
  };
  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<Extrude> extrudes;  // these and the next ones in the first record only
    OwnedBodySystems features;
    ZavMathTransformation transformation;
    ZavfynRevolPrismData filling;
    ZavBody* upTo = nullptr;
    ZavRiloShapeModifyFaceInputs others;
    ZavListPtrZavFace faces = {};  // given at creation
    void Exchange(ZavOperatorRecord& record);
  };

  using ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl;
  void AppendExtrude(const ZavListPtrZavFace& faces, const ZavListPtrZavBody& bodies);
  void AppendFeatures(const Systems& systems) { _Features.Append(systems); }
  void Own(const OwnedBodySystems& features);

  void CheckGivenValues() override { ZavRiloShapeModifyFaceImpl::CheckGivenValues(); }  // it finds its faces later
  void JustBeforeRunPersistentOperator() override;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;

 protected:
  const char* GetDumpedName() const override { return "RiloExtrude"; }
  ZavListPtrZavFace GetGivenFaces() const override;
  void GetSelectedCells(ZavListPtrZavCell& cells) const override;
  void GetFurtherSourcesOfResult(Bodies& sources) const override;
  void ReportFurtherBodies(ZavHoxJournalList& bodies) const override;
  void CreateSingleOperators() override;

 private:
  struct Feature {  // a skin that is used up, and the volume that it goes into
    ZavBody *skin, *volume;
    ZavListPtrZavFace faces = {};
    ZavPersistentBody* persistentSkin = nullptr;
  };
  void FindPairs();
  void AppendImages(Feature& pair) const;

  std::vector<Extrude> _Extrudes;
  Systems _Features;
  std::vector<Feature> _Pairs;
  OwnedBodySystems _Owned;
};
