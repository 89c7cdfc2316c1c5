#pragma once
#include <vector>

#include "ZavCellManifoldGroup.h"
#include "ZavManifoldNavigator.h"
#include "ZavRiloShapeModifyFaceImpl.h"

// Works on the whole body at once, without sons. What it says of a feature holds for its like on other instances of a
// pattern and beyond a mirror, too.
class ZavDeclarativeExtTopOperator : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;
  ~ZavDeclarativeExtTopOperator() override;
  const ZavString* GetOperatorId() const override;

  struct Request {
    ZavManifold* manifold;
    short type;
    ZavListPtrZavCellManifold context;
  };
  // What the caller asked for.
  ZavListPtrZavDeclarativeManifold notFillets, notChamfers, notButtons, notDrafts;
  ZavListPtrZavCellManifoldGroup notPatterns;
  ZavListPtrZavManifoldNavigator navigators;
  std::vector<Request> requests;

  int RunPersistentOperator() override;
  int GetNbInput() const override;  // features, then patterns, then requests
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  bool NeedPatternReplicator() const override { return true; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  void CreateSingleOperators() override {}
  int RunAllPassSpecificPart() override;
  // With their images.
  ZavListPtrZavDeclarativeManifold GetWronglyDeclared() const;
  ZavListPtrZavCellManifoldGroup GetWrongPatterns() const;
  std::vector<Request> GetAllRequests() const;
  bool ReplicateRequest(ZavRiloShapeHyperNavigator& navigator, const Request& request);
  bool CheckFillets(const ZavLiveBody& live) const;
  ZavPersistentBody* RunChangeContext(ZavPersistentBody* body, ZavHoxJournalList& journal);
  ZavPersistentBody* RunDeclaration(ZavPersistentBody* body, ZavHoxJournalList& journal);
  void RememberNoButtons(const ZavLiveBody& live) const;
  bool RemovePatterns(ZavBody* body) const;

  // Of what the caller named.
  ZavListPtrZavDeclarativeManifold _Images;
  ZavListPtrZavCellManifoldGroup _PatternImages;
  std::vector<Request> _RequestImages;
};
