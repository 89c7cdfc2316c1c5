#pragma once
#include "ZavMathDirection.h"
#include "ZavfynContext.h"

class ZavRiloInfra;

// Faces that lean alike, about the same neutral faces. A draft is taken off and put back group by group.
class ZavfynRemoveRedoDraftGroup : public ZavfynAlgoElt {
 public:
  struct Data {
    ZavListPtrZavFace faces;
    ZavMathDirection pullingDirection{1, 0, 0};
    double angle = 0;  // radians, after the run
    ZavListPtrZavFace neutralFaces;
    ZavPersistentBody* body = nullptr;     // holds the faces
    ZavListPtrZavFace limitingFaces = {};  // the rest of a side of which only a part leans
  };
  enum class RunStatus { NotRun, Ok, Ko };

  const Data& GetData() const { return _Data; }
  RunStatus GetRunStatus() const { return _Status; }
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  void DumpShortLine(ZavHoxOutput& output) const;

 protected:
  ZavfynRemoveRedoDraftGroup(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& data)
      : ZavfynAlgoElt(context, chain), _Data(data) {}
  ZavfynPersistentContext& GetPersistentContext() const;
  // What stands for faces of the group on a later body of the edit.
  ZavListPtrZavFace Represent(const ZavListPtrZavFace& faces, ZavPersistentBody* body) const;
  ZavPersistentBody* Finish(ZavPersistentBody* result) {
    _Status = result ? RunStatus::Ok : RunStatus::Ko;
    return result;
  }

 private:
  Data _Data;
  RunStatus _Status = RunStatus::NotRun;
};
