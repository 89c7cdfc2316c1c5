#pragma once
#include "ZavListPtr.h"

// The model's classes by name, and lists of them. Lists never own.
class ZavRfoBari;
class ZavRfoCasc;
class ZavRfoContainer;
class ZavRfoCtxt;
class ZavRfoFeature;
class ZavRfoLnkr;
class ZavRfoRaid;
using ZavListPtrZavRfoObj = ZavListPtr<class ZavRfoObj>;
using ZavListPtrZavRfoRibbon = ZavListPtr<class ZavRfoRibbon>;
using ZavListPtrZavRfoBone = ZavListPtr<class ZavRfoBone>;
using ZavListPtrZavRfoJoin = ZavListPtr<class ZavRfoJoin>;
using ZavListPtrZavRfoBFil = ZavListPtr<class ZavRfoBFil>;
using ZavListPtrZavRfoBoss = ZavListPtr<class ZavRfoBoss>;
using ZavListPtrZavRfoStif = ZavListPtr<class ZavRfoStif>;
using ZavListPtrZavTopRfoVtx = ZavListPtr<class ZavTopRfoVtx>;
using ZavListPtrZavTopRfoEdg = ZavListPtr<class ZavTopRfoEdg>;
using ZavListPtrZavTopRfoFac = ZavListPtr<class ZavTopRfoFac>;
using ZavListPtrZavTopRfoWir = ZavListPtr<class ZavTopRfoWir>;
using ZavListPtrZavTopRfoSki = ZavListPtr<class ZavTopRfoSki>;
