/*
 * Carries a caller's declarations about features as public lists, and works through them in one
 * operator run. RunPersistentOperator hands straight over to the private RunAllPassSpecificPart.
 * The lists have no setters, so the class is not told when one of them changes.
 */
#pragma once
#include <vector>

#include "ZavCellManifoldGroup.h"
#include "ZavManifoldNavigator.h"
#include "ZavRiloShapeExtVectorialOperator.h"

class ZavDeclarativeExtTopOperator : public ZavRiloShapeExtVectorialOperator {
 public:
  using ZavRiloShapeExtVectorialOperator::ZavRiloShapeExtVectorialOperator;
  ~ZavDeclarativeExtTopOperator() override;
  const ZavString* GetOperatorId() const override;

  // The pointer and the number have no initialisers: "Request r;" leaves both indeterminate,
  // "Request{}" gives null and 0.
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

  int RunPersistentOperator() override { return RunAllPassSpecificPart(); }
  // Adds nothing: the caller's list stays as it was passed in.
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) override {}

  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  int RunAllPassSpecificPart();
  bool CheckFillets(const ZavLiveBody& live) const;
  ZavPersistentBody* RunChangeContext(ZavPersistentBody* body, ZavHoxJournalList& journal);
  ZavPersistentBody* RunDeclaration(ZavPersistentBody* body, ZavHoxJournalList& journal);
  bool RemovePatterns(ZavBody* body) const;
};
