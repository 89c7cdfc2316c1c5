#pragma once
#include "ZavExtHoxReplay.h"

// Names the operators that this library can run again from a record. Operators hand one out when they are recorded;
// programs that do not link to the library get one through the late type "ZavDeclOpFactoryCreate".
class ZavDeclOpFactory : public ZavExtHoxReplay {
 public:
  static ZavMetaClass* MetaObject();
  ZavMetaClass* GetMetaObject() const override { return MetaObject(); }

  HRESULT GetAvailableOperators(ZavListValZavString& identifiers) override;
  HRESULT GetSharedlibOfOperator(const ZavString& identifier, ZavString*& library) override;

  static void Register();  // enters the late type; called when the library is loaded
};
