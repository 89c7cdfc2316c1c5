// A program that is linked to the system and calls none of its functions.

#include "ZavFillDictionary.h"
#include "ZavIPJexDeclOpeItfBldr.h"

int main() {
  void* found = nullptr;
  if (FAILED(ZavFillDictionary::Create("ZavHoxObjectBuilder", IID_ZavIPJexDeclOpeItfBldr, &found))) return 1;
  static_cast<ZavIPJexDeclOpeItfBldr*>(found)->Release();
}
