/*
 * Supplies four agents that differ in what they are built with and share one body, which a macro
 * writes into each class: a priority of 16, a Clone that goes through CloneOf, and a
 * CreateImageManifolds that throws. The macro is undefined again at the end, so that it stays out
 * of files that include this one.
 */
#pragma once
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavListPtrTypes.h"
#include "ZavTopOpIntError.h"

class ZavIPJexTrimByThick;

// Recognisers of folded sheets and copied faces. They can be made and handed on; what they look for is not recognised
// yet, and a run says so.
#define ZAV_UNFINISHED_RECOGNIZER(Name)                                        \
  HRESULT CreateImageManifolds() override {                                    \
    throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, #Name, __LINE__); \
  }                                                                            \
  int GetPriority() const override {                                           \
    return 16;                                                                 \
  }                                                                            \
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override {        \
    return CloneOf(*this);                                                     \
  }

class ZavBRepCopyAdvancedRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  explicit ZavBRepCopyAdvancedRecognizer(const ZavListPtrZavFace& faces) : _Faces(faces) {}
  // The error carries this class's name, and __LINE__ is the line of this use, not of the macro's
  // definition.
  ZAV_UNFINISHED_RECOGNIZER(ZavBRepCopyAdvancedRecognizer)

 private:
  ZavListPtrZavFace _Faces;
};

class ZavCellManifoldGroupSplitter : public ZavDeclarativeManifoldAgent {
 public:
  explicit ZavCellManifoldGroupSplitter(ZavIPJexTrimByThick* trim) : _Trim(trim) {}
  ZavIPJexTrimByThick* GetTrimByThick() const { return _Trim; }
  ZAV_UNFINISHED_RECOGNIZER(ZavCellManifoldGroupSplitter)

 private:
  // Borrowed: the agent does not delete it and does not check it, so GetTrimByThick may give null.
  ZavIPJexTrimByThick* _Trim;
};

class ZavCutoutAdvancedRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  ZAV_UNFINISHED_RECOGNIZER(ZavCutoutAdvancedRecognizer)
};
class ZavWallAndBendRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  ZAV_UNFINISHED_RECOGNIZER(ZavWallAndBendRecognizer)
};
#undef ZAV_UNFINISHED_RECOGNIZER
