#include "ZavDeclOpFactory.h"
#include "ZavIPJexDeclOpeItfBldrImpl.h"
#include "ZavOMModule.h"

// What the library enters in the object modeler when it is loaded.
static const ZavOMModule TheModule{ZavDeclOpFactory::Register, ZavRegisterInterfaceBuilder};
