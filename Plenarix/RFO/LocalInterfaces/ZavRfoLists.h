#pragma once
#include "ZavRibLists.h"

// The order of ribbons runs on the ribbon model; here its classes have names of their own.
using ZavRfoObj = ZavRibObj;
using ZavRfoBFilBase = ZavRibBFilBase;
using ZavRfoContainer = ZavRibContainer;
using ZavRfoCtxt = ZavRibCtxt;
using ZavRfoRibbon = ZavRibRibbon;
using ZavRfoBone = ZavRibBone;
using ZavRfoJoin = ZavRibJoin;
using ZavRfoBFil = ZavRibBFil;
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
using ZavListPtrZavRfoBFil = ZavListPtrZavRibBFil;
using ZavListPtrZavTopRfoVtx = ZavListPtrZavTopRibVtx;
using ZavListPtrZavTopRfoEdg = ZavListPtrZavTopRibEdg;
using ZavListPtrZavTopRfoFac = ZavListPtrZavTopRibFac;
using ZavListPtrZavTopRfoWir = ZavListPtrZavTopRibWir;
using ZavListPtrZavTopRfoSki = ZavListPtrZavTopRibSki;
