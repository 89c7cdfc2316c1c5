#pragma once
#include <optional>

#include "ZavHoxVirtual.h"
#include "ZavString.h"

// Root of all operators: what a program may note on any of them, whatever they do.
class ZavHoxOperator : public ZavHoxVirtual {
 public:
  ZavHoxOperator();

  // The program's own name for this operator. Default: that of its kind, under which it is recorded anyway.
  void SetOperatorId(const ZavString& identifier) { _Identifier = identifier; }
  const ZavString* GetOperatorId() const { return _Identifier ? &*_Identifier : GetKindIdentifier(); }
  virtual const ZavString* GetKindIdentifier() const = 0;

  unsigned int GetSessionIdentifier() const { return _SessionIdentifier; }  // no other operator of the process has it

  // Two numbers for whoever gets the operator next. Default: zeros.
  void SetResultStatus(short status, short detail) { _Status = status, _StatusDetail = detail; }
  void GetResultStatus(short& status, short& detail) const { status = _Status, detail = _StatusDetail; }

  short GetNumberOfReplay() const { return _NumberOfReplay; }  // how often it was recorded
  void CountReplay() { ++_NumberOfReplay; }

 private:
  std::optional<ZavString> _Identifier;
  const unsigned int _SessionIdentifier;
  short _Status = 0, _StatusDetail = 0, _NumberOfReplay = 0;
};

// The members by which a class of operators names itself at run time.
#define ZAV_META_CLASS(Class, Base)                                            \
  static ZavHoxVirtualMetaClass& StaticMetaClass() {                           \
    static ZavHoxVirtualMetaClass metaClass(#Class, &Base::StaticMetaClass()); \
    return metaClass;                                                          \
  }                                                                            \
  ZavHoxVirtualMetaClass& GetMetaClass() const override {                      \
    return StaticMetaClass();                                                  \
  }
