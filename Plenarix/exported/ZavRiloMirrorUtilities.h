#pragma once
#include <array>
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavListPtrTypes.h"

class MirroredWholes;
class ZavCellManifold;
class ZavMathPlane;
class ZavMathTransformation;
class ZavPersistentBody;
class ZavRiloInfra;
class ZavSoftwareConfiguration;
class ZavWumBaseServices;

// Finds what lies on the other side of a mirror in some bodies, and planes of symmetry: between picked cells, or of a
// whole body. Looks only; the bodies stay the caller's and must live as long.
//
//   const auto sides = ZavCreateRiloMirrorUtilities(body);  // see ZavWumBaseServices.h
//   ZavMathPlane mirror;
//   if (sides->ComputePlaneOfSymmetry({left, right}, mirror) == S_OK) services.AppendMirrorPlane(mirror);
//   ZavCell* image = sides->GetSymmetricCell(face, mirror);
class ZavRiloMirrorUtilities {
 public:
  explicit ZavRiloMirrorUtilities(const ZavListPtrZavBody& bodies);
  void AppendBody(ZavBody* body);                            // one more to look through; nothing for one that is known
  void SetBodiesInSession(const ZavListPtrZavBody& bodies);  // beside the main one, in place of earlier ones
  void SetWumBaseServices(const ZavWumBaseServices* services) {
    _Services = services;
  }  // stay the caller's; default: none

  // --- The other side -------------------------------------------------------------------------------------------
  // Itself for a cell that the mirror maps onto itself; null when there is nothing.
  ZavCell* GetSymmetricCell(const ZavCell* cell, const ZavMathPlane& mirror) const;
  ZavFace* GetSymmetricFace(const ZavFace* face, const ZavMathPlane& mirror) const;
  // Appends the images of the faces beyond every mirror of the base services, each once.
  void GetSymmetricFaces(const ZavListPtrZavFace& faces, ZavListPtrZavFace& images) const;
  // One entry for each cell, null for those without an image.
  void GetSymmetricCellList(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror,
                            ZavListPtrZavCell& images) const;
  // Appends what there is, each once. False when some cells have no counterpart. That of a face has the same outline,
  // whatever is cut out within it; halves of a hole may get both halves of the other one.
  bool MirrorCells(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror, ZavListPtrZavCell& images) const;
  // The same for features' own parts; null when there is none, or when it is split up there.
  ZavCellManifold* GetSymmetricCellManifold(const ZavCellManifold* manifold, const ZavMathPlane& mirror) const;
  // What has an image in the bodies, each behind its image. A cell that the mirror cuts is its own image and stands
  // twice.
  void GetAllSymmetricFaces(const ZavMathPlane& mirror, ZavListPtrZavFace& faces) const;
  void GetAllSymmetricEdges(const ZavMathPlane& mirror, ZavListPtrZavEdge& edges) const;
  void GetAllSymmetricVertices(const ZavMathPlane& mirror, ZavListPtrZavVertex& vertices) const;
  // To show what a mirror covers: appends faces that have an image, with it; of other faces the edges that have one. Of
  // wires edges, or their ends. The borders without image of such cells go to the other list.
  void GetSymmetricCells(const ZavMathPlane& mirror, ZavListPtrZavCell& cells,
                         ZavListPtrZavCell* without = nullptr) const;
  ZavBody* GetBody(const ZavCell* cell) const;  // the first one that holds it; null when none does
  static bool IsSymmetric(ZavBody* body, const ZavMathPlane& mirror);

  // --- Planes of symmetry ---------------------------------------------------------------------------------------
  // That of a flat face, of two vertices, of two faces, or of a face and a vertex. Halves of a hole count as one face
  // on a body that knows its features. E_FAIL, and the plane as it was, for anything else and where there is none.
  HRESULT ComputePlaneOfSymmetry(const ZavListPtrZavCell& cells, ZavMathPlane& plane) const;
  HRESULT ComputePlaneOfSymmetry(const ZavListPtrZavCellManifold& manifolds, ZavMathPlane& plane) const;
  HRESULT ComputePlaneOfSymmetryBetweenFaces(ZavFace* a, ZavFace* b, ZavMathPlane& plane) const;  // just these two
  // Whether there is one, to tell users while they pick; `isRight` says the same as the answer.
  HRESULT CheckPlaneOfSymmetryInput(const ZavListPtrZavCell& cells, unsigned char* isRight = nullptr) const;
  HRESULT CheckPlaneOfSymmetryInput(const ZavListPtrZavCellManifold& manifolds, unsigned char* isRight = nullptr) const;
  HRESULT CheckPlaneOfSymmetryInput(const ZavListPtrZavCell& cells, unsigned char& isRight) const {
    return CheckPlaneOfSymmetryInput(cells, &isRight);
  }
  HRESULT CheckPlaneOfSymmetryInput(const ZavListPtrZavCellManifold& manifolds, unsigned char& isRight) const {
    return CheckPlaneOfSymmetryInput(manifolds, &isRight);
  }
  // Of the whole first body, or of some of its faces: up to three that are square to each other.
  std::vector<ZavMathPlane> ComputePlaneOfSymmetryList(const ZavListPtrZavFace& faces = {}) const;
  // Appends copies, which are the caller's.
  void ComputePlaneOfSymmetryList(const ZavListPtrZavFace& faces, ZavListPtrZavMathPlane& planes) const {
    for (const ZavMathPlane& plane : ComputePlaneOfSymmetryList(faces)) planes.Append(new ZavMathPlane(plane));
  }
  void ComputePlaneOfSymmetryList(ZavListPtrZavMathPlane& planes) const { ComputePlaneOfSymmetryList({}, planes); }
  // Of the whole first body. False, and the plane as it was, unless there is just one.
  bool ComputePlaneOfSymmetry(ZavMathPlane& plane) const;
  // The same; a search of whole bodies measures no value and raises no flag.
  bool ComputePlaneOfSymmetry(ZavMathPlane& plane, double& value, unsigned char& flag) const {
    value = flag = 0;
    return ComputePlaneOfSymmetry(plane);
  }

 private:
  void LookThrough(ZavBody* body);
  template <class T>
  void GetAllSymmetric(const ZavMathPlane& mirror, ZavListPtr<T>& cells) const;
  ZavListPtrZavCell GetImages(const ZavCell* cell, const ZavMathPlane& mirror) const;
  ZavCell* FindAlike(const ZavCell* cell, const ZavMathPlane& mirror) const;  // with the same corners

  struct Place {
    double key;  // of the middle of its vertices
    ZavCell* cell;
  };
  std::array<std::vector<Place>, 4> _Places;  // by dimension, in order of their keys
  ZavListPtrZavBody _Bodies;
  ZavBody* _Main = nullptr;  // stays when others take the places of those in session
  const ZavWumBaseServices* _Services = nullptr;
  double _Tolerance = 0;
  mutable std::shared_ptr<const MirroredWholes> _Wholes;  // made when it is needed
};

// Null without body. Bodies that are open beside it are looked through, too.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavBody* body,
                                                                     const ZavListPtrZavBody& bodiesInSession = {});
// Without bodies there is nothing to look through; planes between picked cells are found all the same.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities();
// The same with a configuration, which changes nothing: planes are looked for in one way.
inline std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavBody* body, ZavSoftwareConfiguration*) {
  return ZavCreateRiloMirrorUtilities(body);
}
inline std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavSoftwareConfiguration*) {
  return ZavCreateRiloMirrorUtilities();
}
// On a body of a larger edit.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavPersistentBody* body, ZavRiloInfra& infra);
