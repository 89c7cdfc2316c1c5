#include "ZavGetFunctionAddress.h"

#include <dlfcn.h>

#include <string>

void* ZavGetFunctionAddress(const char* library, const char* function) {
  if (!library || !function) return nullptr;
  void* handle = dlopen(("lib" + std::string(library) + ".so").c_str(), RTLD_NOW | RTLD_LOCAL);
  return handle ? dlsym(handle, function) : nullptr;
}
