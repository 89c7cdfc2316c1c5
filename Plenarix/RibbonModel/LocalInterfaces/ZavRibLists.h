/*
 * Declares the model's classes without defining them, so that headers which refer to each other,
 * such as ZavRibObj.h, need not include one another. Code that calls a member or derives from a
 * class must include its full header.
 */
#pragma once
#include "ZavListPtr.h"

// The model's classes by name, and lists of them. Lists never own.
class HTLpZavRibBFil;
class HTLpZavRibObj;
class ZavRibBFilBase;
class ZavRibCascades;
class ZavRibContainer;
class ZavRibCtxt;
class ZavRibFeature;
class ZavRibLnkr;
// A struct here, as in its definition. Classes named in the aliases below need no line of their
// own: the class keyword there declares them.
struct ZavRibMeeting;
struct ZavRibModel;
using ZavListPtrZavRibObj = ZavListPtr<class ZavRibObj>;
using ZavListPtrZavRibRibbon = ZavListPtr<class ZavRibRibbon>;
using ZavListPtrZavRibBone = ZavListPtr<class ZavRibBone>;
using ZavListPtrZavRibJoin = ZavListPtr<class ZavRibJoin>;
using ZavListPtrZavRibBFil = ZavListPtr<class ZavRibBFil>;
using ZavListPtrZavTopRibVtx = ZavListPtr<class ZavTopRibVtx>;
using ZavListPtrZavTopRibEdg = ZavListPtr<class ZavTopRibEdg>;
using ZavListPtrZavTopRibFac = ZavListPtr<class ZavTopRibFac>;
using ZavListPtrZavTopRibWir = ZavListPtr<class ZavTopRibWir>;
using ZavListPtrZavTopRibSki = ZavListPtr<class ZavTopRibSki>;
