#pragma once
#include <vector>

class ZavBody;

// What all drafts of an operator have in common. Edits of whole bodies hand it to those of single domains.
struct ZavRiloShapeDraftOptions {
  struct Limit {
    ZavBody* body;
    short side;
    bool grows;
  };
  std::vector<Limit> limits;
  bool propagates = true;
};
