#pragma once
#include <array>
#include <memory>
#include <vector>

#include "ZavBody.h"

class MirroredWholes;
class ZavMathPlane;
class ZavMathTransformation;
class ZavPersistentBody;
class ZavRiloInfra;

// Finds what lies on the other side of a mirror in some bodies, and the plane of symmetry between picked cells. Looks
// only; the bodies stay the caller's and must live as long.
//
//   const auto sides = ZavCreateRiloMirrorUtilities(body);
//   ZavMathPlane mirror;
//   if (sides->ComputePlaneOfSymmetry({left, right}, mirror) == S_OK) services.AppendMirrorPlane(mirror);
//   ZavCell* image = sides->GetSymmetricCell(face, mirror);
class ZavRiloMirrorUtilities {
 public:
  explicit ZavRiloMirrorUtilities(const ZavListPtrZavBody& bodies);

  // Itself for a cell that the mirror maps onto itself; null when there is nothing.
  ZavCell* GetSymmetricCell(const ZavCell* cell, const ZavMathPlane& mirror) const;
  // Appends what there is, each once. False when some cells have no counterpart. That of a face has the same outline,
  // whatever is cut out within it; halves of a hole may get both halves of the other one.
  bool MirrorCells(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror, ZavListPtrZavCell& images) const;
  // To show what a mirror covers: appends faces that have an image, with it; of other faces the edges that have one. Of
  // wires edges, or their ends. The borders without image of such cells go to the other list.
  void GetSymmetricCells(const ZavMathPlane& mirror, ZavListPtrZavCell& cells,
                         ZavListPtrZavCell* without = nullptr) const;
  ZavBody* GetBody(const ZavCell* cell) const;  // the first one that holds it; null when none does
  // The plane of symmetry of a flat face, of two vertices, of two faces, or of a face and a vertex. Halves of a hole
  // count as one face on a body that knows its features. E_FAIL, and the plane as it was, for anything else and where
  // there is none.
  HRESULT ComputePlaneOfSymmetry(const ZavListPtrZavCell& cells, ZavMathPlane& plane) const;
  static bool IsSymmetric(ZavBody* body, const ZavMathPlane& mirror);

 private:
  ZavListPtrZavCell GetImages(const ZavCell* cell, const ZavMathPlane& mirror) const;

  struct Place {
    double key;  // of the middle of its vertices
    ZavCell* cell;
  };
  std::array<std::vector<Place>, 4> _Places;  // by dimension, in order of their keys
  ZavListPtrZavBody _Bodies;
  double _Tolerance = 0;
  mutable std::shared_ptr<const MirroredWholes> _Wholes;  // made when it is needed
};

// Null without body. Bodies that are open beside it are looked through, too.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavBody* body,
                                                                     const ZavListPtrZavBody& bodiesInSession = {});
// Without bodies there is nothing to look through; planes between picked cells are found all the same.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities();
// On a body of a larger edit.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavPersistentBody* body, ZavRiloInfra& infra);
