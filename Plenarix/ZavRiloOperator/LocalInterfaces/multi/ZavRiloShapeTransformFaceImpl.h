/*
 * Collects what faces of several bodies should undergo and has it done by one single-domain
 * operator for each part. The first faces, their transformation and the mode come with
 * construction; setters add further moves, skins and limits, and options are changed through
 * references, all before the run. CreateSingleOperators makes the sons, and HandOverMoves passes
 * them the moves, with each part getting only its local faces. The sons then stay reachable
 * through GetSon.
 */
#pragma once
#include "ZavCarriedInputs.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynTransformFaceContext.h"

// Moves faces of whole bodies: a mover of faces in one domain does each domain that holds some.
class ZavRiloShapeTransformFaceImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  ZavRiloShapeTransformFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces,
                                const ZavMathTransformation& transformation, ZavRiloShapeRevolPrismMode mode);
  // Takes the infra by reference from the caller, and the bodies as Bodies instead of a list; the
  // other arguments are the same as above.
  ZavRiloShapeTransformFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                                ZavRiloInfra& infra, const ZavListPtrZavFace& faces,
                                const ZavMathTransformation& transformation, ZavRiloShapeRevolPrismMode mode);
  ZavRiloShapeTransformFaceImpl* CastToZavRiloShapeTransformFaceImpl() override { return this; }

  // One group of faces with its own goal, so that groups with different transformations can go
  // through the same run. Both pointers are null unless set, which means a plain move without
  // limit or replacement.
  struct Move {
    ZavListPtrZavFace faces;
    ZavMathTransformation transformation;
    ZavfynRevolPrismData filling = {};
    ZavPersistentBody* upTo = nullptr;
    ZavBody* skin = nullptr;  // that takes the place of the faces instead
    void Carry(ZavCarried& way);
  };
  using Options = ZavfynTransformFaceContext::Options;
  // Gives the member itself, so a change works at once and passes no check here; make it before
  // the sons are created.
  Options& GetOptions() { return _Options; }
  const Options& GetOptions() const { return _Options; }
  ZavfynRevolPrismData& GetRevolPrismData() { return _RevolPrism; }
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation);
  void AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin);
  void SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body);
  void SetFixedBodyForPasteMode(ZavBody* body);
  ZavBody* GetFixedBody() const;  // null when none
  void SetCloningMode(bool cloning);
  void ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const;
  ZavRiloShapeDRepPatternLevel GetDRepPatternLevel() const;

  void CheckGivenValues() override;
  void JustBeforeRunPersistentOperator() override;
  void GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) override;
  void CheckOnlyOneInstanceIsTouched(bool* touchesPattern) override;
  const ZavCarriedList* GetCarriedInputs() const override { return &_Moves; }
  bool NeedPatternReplicator() const override { return false; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  // A derived class overrides this to be dumped under its own name.
  virtual const char* GetDumpedName() const { return "ZavRiloShapeTransformFaceOpe"; }
  virtual ZavListPtrZavFace GetGivenFaces() const { return GetInputFacesToModify(); }  // to dump
  bool OnlyReads(const ZavBody* input) const override;
  void GetSelectedCells(ZavListPtrZavCell& cells) const override;
  ZavListPtrZavCell GetWholeCells(const ZavListPtrZavCell& cells) const override;
  void JustAfterRunPersistentOperator() override;
  void GetFurtherSourcesOfResult(Bodies& sources) const override;
  bool TakesWallsAlong() const override;
  void ReportFurtherBodies(ZavHoxJournalList& bodies) const override;
  void CreateSingleOperators() override;
  void HandOverMoves();  // to the sons
  std::unique_ptr<ZavRiloShapeOperator> CreateTheAllDomainsOperatorSpecificPart(const ZavTopData& data) override;

 private:
  void Start(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
             ZavRiloShapeRevolPrismMode mode);
  void RefuseToLeaveMirrors();
  std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> CreateSon(ZavPersistentBody* part);
  ZavRiloShapeSingleTransformFaceOpe* GetSon(int i) const;
  // Looks the body up by its place at each call, so it follows an exchange among the inputs. Do
  // not keep the pointer over such an exchange.
  ZavPersistentBody* GetFixedPersistentBody() const { return GetInputPersistentBody(_FixedInput); }
  ZavListPtrZavFace GetLocalFaces(ZavPersistentBody* part, const ZavListPtrZavFace& faces) const;

  // The vector is a new one; changing it leaves _Moves as it was.
  std::vector<Move> GetFurtherMoves() const;  // of the caller, and what takes the place of the first faces

  Options _Options;
  // Kept apart from _Moves because the first faces are not an entry there; GetFurtherMoves brings
  // both together. Null means that the first faces get no skin.
  ZavBody* _SkinOfFirstFaces = nullptr;
  ZavCarriedInputs<Move> _Moves;
  ZavfynRevolPrismData _RevolPrism;
  int _FixedInput = 0;  // its place among the inputs; the body there may be exchanged for one that knows its features
};
