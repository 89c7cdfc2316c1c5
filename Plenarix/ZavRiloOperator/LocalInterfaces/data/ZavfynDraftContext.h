#pragma once
#include "ZavDynDraftDomain.h"
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"

// Faces that are drafted together, hinged on neutral faces, on edges or on a plane.
class ZavfynDraftInputData : public ZavfynStreamableAlgoElt {
 public:
  struct Data {
    ZavListPtrZavFace faces;
    ZavMathDirection pullingDirection{1, 0, 0};
    double angle = 0;  // radians
    ZavListPtrZavFace neutralFaces = {};
    ZavListPtrZavEdge neutralWire = {};
    std::optional<ZavMathPlane> neutralPlane = {};
    bool option = true;                    // handed on to the draft as it is
    ZavListPtrZavFace limitingFaces = {};  // continue the faces and stay upright; of drafts that return, never recorded
    bool HasNeutral() const { return !neutralFaces.IsEmpty() || !neutralWire.IsEmpty() || neutralPlane; }
    short Exchange(ZavOperatorRecord& record);  // the version
  };
  ZavfynDraftInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given);

  const Data& GetData() const { return _Data; }
  bool IsModified() const { return _Modified; }  // since it was made
  // Neutral faces take the place of neutral edges and the other way; with both, nothing changes.
  void SetPullingDirectionAndAngle(const ZavMathDirection& direction, double angle,
                                   const ZavListPtrZavFace* neutralFaces, const ZavListPtrZavEdge* neutralWire,
                                   bool option = true);
  void TakeOver(const Data& given);  // all of it
  // With those that continue the neutral faces, where nothing else is to be drafted.
  void GetFacesToDraft(ZavListPtrZavFace& faces) const;
  int GetNeutralFaceCells(ZavListPtrZavCell& cells) const;  // 1 without any, else 0
  int GetNeutralWireCells(ZavListPtrZavCell& cells) const;

  // What a draft operator needs on a later body of the edit; null when the neutral element is gone from it.
  std::unique_ptr<ZavDynDraftDomain> CreateDynDraftDescription(
      ZavPersistentBody* body, const ZavListPtrZavPersistentFace* faces = nullptr) const;

  std::unique_ptr<ZavHoxVirtual> attached;  // an object of the operator

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  void WriteInputData(ZavMathStream& stream) const override;
  void ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) override;
  void AppendTo(ZavPersistentOperator& op) const override;

 private:
  void FollowCells();
  void PropagateFacesToDraft();
  void ComputeNeutralFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const;

  Data _Data;
  ZavListPtrZavFace _PropagatedFaces;
  ZavListPtrZavPersistentFace _PersistentFaces, _PersistentNeutralFaces, _PersistentLimitingFaces;
  ZavListPtrZavPersistentEdge _PersistentNeutralWire;
  bool _Modified = false;
};

// The drafts that an operator is asked for.
class ZavfynDraftContext : public ZavfynLiveContext {
 public:
  using Input = ZavfynDraftInputData;
  ZavfynDraftContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration = nullptr);

  // 1 for a new input, 0 when one for the same faces took its place, -1 when there is nothing to draft.
  // Without faces the neutral ones count. Initial inputs are those of the caller, which are recorded.
  int AppendDraftInputData(const Input::Data& data, bool initial);
  // A copy, on other faces when they are given. -1 when an input for the same faces took its values over.
  int AppendDraftInputData(const Input& input, const ZavListPtrZavFace* faces);
  Input* GetDraftInputData(int index) const { return GetInputs().At(index); }  // from 1; null outside
  Input* GetFirstDraftInputData() const { return GetDraftInputData(1); }
  int GetNbDraftInputData() const { return GetInputs().Size(); }
  void GetInitialNeutralFaces(ZavListPtrZavFace& faces) const;  // appends them
  void DeleteAttachedObjects();

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendInputDomain(const Input::Data& domain) = 0;
  };
  // Lists of inputs as older records have them.
  static void ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale = 1);
  static void ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale = 1);
  std::vector<Input::Data> GetInitialInputs() const;  // those that are recorded
  std::unique_ptr<ZavfynStreamableAlgoElt> GetInputDataObject(int) override;

  void Dump(ZavHoxOutput& output) const override;

 private:
  ZavfynInputs<Input> GetInputs() const { return ZavfynInputs<Input>(GetAdmin(0)); }
  Input* Find(const ZavListPtrZavFace& faces, const ZavListPtrZavFace& neutralFaces) const;
};
