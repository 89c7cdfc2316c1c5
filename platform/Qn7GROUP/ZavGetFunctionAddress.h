#pragma once

// A function of a library that may be absent: "Name" stands for libName.so, found the way the system finds libraries,
// and stays loaded. Null when there is no such library or function.
void* ZavGetFunctionAddress(const char* library, const char* function);
