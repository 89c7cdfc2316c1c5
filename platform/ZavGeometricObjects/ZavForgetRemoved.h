#pragma once
#include <cstddef>

class ZavGeoFactory;

// Frees what ZavGeoFactory::Remove took out: bodies, the domains and cells that no other body uses, and the surfaces
// and curves that only those lay on, with the shapes from outside that they came from. The factory keeps them
// otherwise, because histories may still name them, so that long sessions grow with every edit. Whoever calls this
// promises that no journal, operator or list names them any more. Answers how many objects went.
//
//   factory.Remove(result);
//   delete op;
//   journal.RemoveAll();
//   ZavForgetRemoved(factory);
size_t ZavForgetRemoved(ZavGeoFactory& factory);
