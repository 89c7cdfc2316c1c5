#pragma once
#include "ZavRawColl.h"

// Values in order, numbered from 1: the same as the raw collections, for values of any class.
template <class T>
using ZavListVal = ZavRawColl<T>;

using ZavListValShort = ZavListVal<short>;
using ZavListValInt = ZavListVal<int>;
using ZavListValDouble = ZavListVal<double>;
using ZavListValZavMathPoint = ZavListVal<class ZavMathPoint>;
using ZavListValZavMathVector = ZavListVal<class ZavMathVector>;
using ZavListValZavMathDirection = ZavListVal<class ZavMathDirection>;
using ZavListValZavSurParam = ZavListVal<class ZavSurParam>;
using ZavListValZavString = ZavListVal<class ZavString>;
using ZavListValZavUnicodeString = ZavListVal<class ZavUnicodeString>;
