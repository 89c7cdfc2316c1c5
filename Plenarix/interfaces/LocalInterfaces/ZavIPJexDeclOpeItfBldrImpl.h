#pragma once

// Enters the builder where programs find it; see ZavIPJexDeclOpeItfBldr.h.
void ZavRegisterInterfaceBuilder();
