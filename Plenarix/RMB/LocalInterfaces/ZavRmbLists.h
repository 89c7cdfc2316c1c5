#pragma once
#include "ZavRibLists.h"

// The renovation works on the ribbon model; here its classes have names of their own. Lists never own.
using ZavRmbObj = ZavRibObj;
using ZavRmbCtxt = ZavRibCtxt;
using ZavRmbRibbon = ZavRibRibbon;
using ZavRmbBone = ZavRibBone;
using ZavRmbJoin = ZavRibJoin;
using ZavRmbBFil = ZavRibBFil;
using ZavRmbLnkr = ZavRibLnkr;
using ZavTopRmbWir = ZavTopRibWir;
using ZavTopRmbSki = ZavTopRibSki;

class ZavRmbContainer;
class ZavRmbPpgSPln;
using ZavListPtrZavTopRmbEdg = ZavListPtr<class ZavTopRmbEdg>;
using ZavListPtrZavTopRmbFac = ZavListPtr<class ZavTopRmbFac>;
using ZavListPtrZavRmbFltB = ZavListPtr<class ZavRmbFltB>;
using ZavListPtrZavRmbPpgA = ZavListPtr<class ZavRmbPpgA>;
using ZavListPtrZavSpcRmbEdg = ZavListPtr<class ZavSpcRmbEdg>;
using ZavListPtrZavSpcRmbFac = ZavListPtr<class ZavSpcRmbFac>;
using ZavListPtrZavBldRmbFac = ZavListPtr<class ZavBldRmbFac>;
