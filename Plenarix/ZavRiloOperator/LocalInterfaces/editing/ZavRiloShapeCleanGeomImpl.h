/*
 * Looks for geometry that can be cleaned and, unless only detection is wanted, cleans it. Findings
 * stay in the operator, sorted into kinds, so the cells found can be listed or dumped apart from
 * the result.
 */
#pragma once
#include <array>

#include "ZavRiloShapeCleanGeomOpe.h"
#include "ZavRiloShapeExtTopOperator.h"

class ZavOperatorRecord;

class ZavRiloShapeCleanGeomImpl : public ZavRiloShapeExtTopOperator {
 public:
  using ZavRiloShapeExtTopOperator::ZavRiloShapeExtTopOperator;

  ZavCleanGeomType type = ZavCleanGeom_Default;
  bool detectionOnly = false;

  struct Inputs {
    static constexpr short Newest = 3;
    bool partialClean = false;  // nobody reads it
    bool detectionOnly = false;
    ZavCleanGeomType type = ZavCleanGeom_Default;
    void Exchange(ZavOperatorRecord& record);
  };

  int RunPersistentOperator() override;
  void GetDetectedCellList(ZavListPtrZavCell& cells) const;
  void DumpDetection(ZavHoxOutput& output);

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 private:
  bool Detect();
  void Count(const ZavListPtrZavFace& form);  // the faces of one form
  int Clean();

  // The two numbers count forms while the list holds faces, so a form of several faces makes the
  // list longer than toClean.
  struct Kind {
    int count = 0;            // of forms
    int toClean = 0;          // of these
    ZavListPtrZavFace faces;  // to clean
  };
  std::array<Kind, 5> _Kinds;
  // Empty kinds alone could not tell a body with nothing to clean from one that nobody has looked
  // at.
  bool _IsDetected = false;
};
