/*
 * Gives classes of the ribbon model second names for the code that orders fillets. An alias makes
 * no new type: a list of ZavRfoBone is a list of ZavRibBone and passes between both sides without
 * a cast. The classes are only named here, which is enough for pointers and lists; code that calls
 * their members needs their own headers.
 */
#pragma once
#include "ZavRibLists.h"

// Separate classes, unlike the aliases below.
class ZavRfoBari;
class ZavRfoCasc;
class ZavRfoContainer;
class ZavRfoFeature;
class ZavRfoRaid;
using ZavListPtrZavRfoBFil = ZavListPtr<class ZavRfoBFil>;
using ZavListPtrZavRfoBoss = ZavListPtr<class ZavRfoBoss>;
using ZavListPtrZavRfoStif = ZavListPtr<class ZavRfoStif>;

// The order of ribbons runs on the ribbon model; here its classes have names of their own.
using ZavRfoObj = ZavRibObj;
using ZavRfoBFilBase = ZavRibBFilBase;
using ZavRfoCtxt = ZavRibCtxt;
using ZavRfoRibbon = ZavRibRibbon;
using ZavRfoBone = ZavRibBone;
using ZavRfoJoin = ZavRibJoin;
using ZavRfoLnkr = ZavRibLnkr;
using ZavRfoMeeting = ZavRibMeeting;
using ZavTopRfoVtx = ZavTopRibVtx;
using ZavTopRfoEdg = ZavTopRibEdg;
using ZavTopRfoFac = ZavTopRibFac;
using ZavTopRfoWir = ZavTopRibWir;
using ZavTopRfoSki = ZavTopRibSki;
using HTLpZavRfoObj = HTLpZavRibObj;
using HTLpZavRfoBFil = HTLpZavRibBFil;
using ZavListPtrZavRfoRibbon = ZavListPtrZavRibRibbon;
using ZavListPtrZavRfoBone = ZavListPtrZavRibBone;
using ZavListPtrZavRfoJoin = ZavListPtrZavRibJoin;
using ZavListPtrZavTopRfoVtx = ZavListPtrZavTopRibVtx;
using ZavListPtrZavTopRfoEdg = ZavListPtrZavTopRibEdg;
using ZavListPtrZavTopRfoFac = ZavListPtrZavTopRibFac;
