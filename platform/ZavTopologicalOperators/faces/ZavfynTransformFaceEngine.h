#pragma once
#include "ZavfynTransformFaceContext.h"

class ZavTopOperator;

// The heart of direct editing: gives faces, edges and vertices of a body their new places and lets everything around
// them follow. Or repeats faces at other places, or puts the whole body onto another one.
class ZavfynTransformFaceEngine {
 public:
  explicit ZavfynTransformFaceEngine(ZavfynTransformFaceContext& context) : _Context(context) {}

  // 0 on success. On failure the infrastructure's last error names the faces that stood in the way.
  int RunAllPassZavRiloShapeOperator(ZavPersistentBody*& result);
  // Features that kept the move from succeeding: their removal may help.
  const ZavListPtrZavPersistentFace& GetPersistentFacesForNextRemoveFeature() const { return _InTheWay; }
  // Only the moved faces, for a run that is interrupted.
  ZavPersistentBody* RunOnlyMovingFacesForBestResult(ZavHoxJournalList* journal);
  // True when every face of the body moves the same way.
  bool IsFullDomainMove(ZavMathTransformation& transformation) const;
  // The domains of a result that hold what was moved or copied.
  void ComputeTransformedDomainList(ZavPersistentBody* result, ZavListPtrZavDomain& domains) const;

 private:
  ZavListPtrZavPersistentFace Identify(const ZavListPtrZavFace& faces) const;
  ZavListPtrZavFace FacesIn(ZavPersistentBody* body, const ZavListPtrZavFace& faces) const;
  ZavListPtrZavCell CellsIn(ZavPersistentBody* body, const ZavListPtrZavCell& cells) const;
  bool Run(ZavTopOperator* step, ZavPersistentBody*& body) const;
  ZavPersistentBody* Extrapolate(ZavBody* skin, const ZavPersistentBody* over) const;
  bool NeedsWall(const ZavfynTransformFaceInputFaceList& list) const;
  bool RunMoves(ZavPersistentBody*& body) const;
  bool RunSweeps(ZavPersistentBody*& body) const;
  bool RunLeaningSweep(const ZavfynTransformFaceInputFaceList& list, const ZavListPtrZavFace& faces,
                       ZavPersistentBody*& body) const;
  bool RunWalls(ZavPersistentBody*& body) const;
  std::vector<const ZavfynTransformFaceInputFaceList*> GetSkinsInOrder() const;
  bool RunSkins(ZavPersistentBody*& body) const;
  bool RunCopies(ZavPersistentBody*& body) const;
  bool RunPaste(ZavPersistentBody*& body) const;
  bool SetBeside(ZavPersistentBody*& body, const ZavListPtrZavPersistentBody& others) const;
  bool Close(ZavPersistentBody*& body) const;
  bool KeepsCells(ZavPersistentBody* body) const;
  bool HasPassedRibbons(ZavPersistentBody* result) const;
  void FindFeaturesInTheWay();

  ZavfynTransformFaceContext& _Context;
  ZavListPtrZavPersistentFace _InTheWay;
};
