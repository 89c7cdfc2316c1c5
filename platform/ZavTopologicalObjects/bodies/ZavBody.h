#pragma once
#include <string>

#include "ZavDomain.h"
#include "ZavListVal.h"

class ZavLiveBody;
class ZavMathBox;
class ZavMathOBB;

using ZavListPtrZavBody = ZavListPtr<class ZavBody>;

// A solid, skin, wire or set of points, possibly of mixed dimension, made of domains. Once an operation has handed it
// back it does not change any more; edits give new bodies that share the untouched cells.
//
//   ZavListPtrZavFace faces;
//   body->GetAllFaces(faces);
//   if (body->IsVolumic()) volume = body->GetVolume();
class ZavBody : public ZavGeometry {
 public:
  static constexpr int TypeId = ZavTypeId_Body;
  struct Kernel;  // see ZavBodyKernel.h

  ZavBody(ZavGeoFactory* factory, unsigned long tag, const std::string& name);
  ~ZavBody() override;
  int GetType() const override { return TypeId; }
  const std::string& GetName() const { return _Name; }
  void SetName(const std::string& name) { _Name = name; }

  // Content, each cell once, in a stable order, appended to the list. Dimension -1 gives all cells.
  void GetAllCells(int dimension, ZavListPtrZavCell& cells) const;
  void GetAllFaces(ZavListPtrZavFace& faces) const;
  void GetAllEdges(ZavListPtrZavEdge& edges) const;
  void GetAllVertices(ZavListPtrZavVertex& vertices) const;
  int GetNbCells(int dimension) const;
  bool Contains(const ZavCell* cell) const;

  int GetNbDomains() const { return _Domains.Size(); }
  ZavDomain* GetDomain(int i) const { return _Domains[i]; }  // from 1
  void GetDomains(int lowDimension, int highDimension, ZavListPtrZavDomain& domains) const;

  int GetHighestDimension() const;  // -1 for an empty body
  int GetLowestDimension() const;
  bool IsVolumic() const { return GetHighestDimension() == 3; }
  bool IsSurfacic() const { return GetHighestDimension() == 2 && GetLowestDimension() == 2; }
  bool IsMixedDimension() const { return GetHighestDimension() != GetLowestDimension(); }
  bool IsNonManifold() const;

  // Neighbourhood, answered from one table of the body and appended to the list.
  void GetBoundedCells(const ZavCell* cell, ZavListPtrZavCell& cells) const;  // next dimension
  void GetBnddFaces(const ZavEdge* edge, ZavListPtrZavFace& faces) const;
  void GetEdgesAround(const ZavVertex* vertex, ZavListPtrZavEdge& edges) const;
  ZavFace* GetAdjacentFace(const ZavFace* face, const ZavEdge* edge) const;  // null on a free border
  // Sets joined by edges (faces) or by vertices (edges), one after the other, with the size of each. Sets follow their
  // first cells, cells keep their order.
  static void SplitIntoConnectedSets(const ZavListPtrZavCell& cells, ZavListPtrZavCell& grouped,
                                     std::vector<int>& sizes);
  static std::vector<std::vector<int>> ConnectedSets(const ZavListPtrZavCell& cells);  // places from 0

  // The shell that holds a face, and the side on which it uses the face: 1 when the face's own normal points into the
  // material, -1 when it points out of it, 2 when there is material on both sides.
  ZavShell* GetShell(const ZavCell* cell, short* orientation = nullptr) const;
  // Unit normal out of the material; on a skin the normal of the oriented face.
  bool GetOutwardNormal(const ZavFace* face, const ZavSurParam& at, ZavMathVector& normal) const;

  double GetVolume() const;
  double GetArea() const;
  long GetStreamSize() const;  // bytes that its shape takes in a record
  ZavMathBox GetBoundingBox() const;
  ZavMathOBB GetOrientedBox() const;
  // -1 inside, 1 outside, 0 on the border.
  int Locate(const ZavMathPoint& point) const;

  // Building by hand. Completed closes the building; afterwards the body is checked and fixed.
  void AddDomain(ZavDomain* domain);
  void RemoveDomain(ZavDomain* domain);
  ZavDomain* CreateDomain(int dimension);
  void Completed(int freezeMode = 1, const std::string& operatorName = "");
  bool IsCompleted() const;

  // The declarative representation, when the body carries one; the body owns it.
  ZavLiveBody* GetLiveBody() const { return _LiveBody.get(); }
  void SetLiveBody(std::unique_ptr<ZavLiveBody> liveBody);

  Kernel& GetKernel() const { return *_Kernel; }

 private:
  friend class ZavGeoFactory;
  friend class ZavBodyMaker;
  struct Neighbourhood;
  void Discard(bool withCells);
  void TakeCells();
  const Neighbourhood& GetNeighbourhood() const;
  template <class T>
  void AppendAround(const ZavCell* cell, ZavListPtr<T>& cells) const;

  std::string _Name;
  ZavListPtrZavDomain _Domains;
  std::unique_ptr<Kernel> _Kernel;
  std::unique_ptr<ZavLiveBody> _LiveBody;
};
