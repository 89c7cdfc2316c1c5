#include "ZavExtHoxReplay.h"

#include "ZavMetaClass.h"

ZavMetaClass* ZavExtHoxReplay::MetaObject() {
  static ZavMetaClass meta("ZavExtHoxReplay", ZavBaseUnknown::MetaObject());
  return &meta;
}

ZavExtHoxReplay::~ZavExtHoxReplay() {
  while (!_Tools.empty()) _Tools.pop_back();  // later ones may use earlier ones
}
