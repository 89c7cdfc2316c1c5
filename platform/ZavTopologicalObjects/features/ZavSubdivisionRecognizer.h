#pragma once

class ZavBody;
class ZavSubdivMesh;

// An agent that describes bodies made from a subdivision mesh.
class ZavSubdivisionRecognizer {
 public:
  virtual ~ZavSubdivisionRecognizer() = default;
  virtual void SetSubdivMesh(ZavSubdivMesh* mesh,
                             ZavBody* body) = 0;  // the mesh of the next result; stays the caller's
};
