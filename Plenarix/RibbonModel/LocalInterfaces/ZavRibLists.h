#pragma once
#include "ZavListPtr.h"

// The model's classes by name, and lists of them. Lists never own.
class HTLpZavRibBFil;
class HTLpZavRibObj;
class ZavRibBFilBase;
class ZavRibContainer;
class ZavRibCtxt;
class ZavRibLnkr;
struct ZavRibMeeting;
struct ZavRibModel;
// Its features, which only the order of ribbons has.
class ZavRfoBari;
class ZavRfoCasc;
class ZavRfoFeature;
class ZavRfoRaid;
using ZavListPtrZavRibObj = ZavListPtr<class ZavRibObj>;
using ZavListPtrZavRibRibbon = ZavListPtr<class ZavRibRibbon>;
using ZavListPtrZavRibBone = ZavListPtr<class ZavRibBone>;
using ZavListPtrZavRibJoin = ZavListPtr<class ZavRibJoin>;
using ZavListPtrZavRibBFil = ZavListPtr<class ZavRibBFil>;
using ZavListPtrZavRfoBoss = ZavListPtr<class ZavRfoBoss>;
using ZavListPtrZavRfoStif = ZavListPtr<class ZavRfoStif>;
using ZavListPtrZavTopRibVtx = ZavListPtr<class ZavTopRibVtx>;
using ZavListPtrZavTopRibEdg = ZavListPtr<class ZavTopRibEdg>;
using ZavListPtrZavTopRibFac = ZavListPtr<class ZavTopRibFac>;
using ZavListPtrZavTopRibWir = ZavListPtr<class ZavTopRibWir>;
using ZavListPtrZavTopRibSki = ZavListPtr<class ZavTopRibSki>;
