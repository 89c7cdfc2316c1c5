#pragma once
#include "ZavCell.h"
#include "ZavHoxHashTableWithAssoc.h"

class ZavOperatorRecord;

// What became of faces on another body.
using ZavfynFaceImages = ZavHoxHashTableWithAssoc<ZavFace, ZavListPtrZavFace>;

// Fillet faces that border a side without belonging to it.
class ZavfynSweepableElementSideStoppingZone {
 public:
  struct Fillet {
    short convexity = 0;  // 1 a rounded outer edge, -1 a filled inner corner, 0 unknown
    double radius = 0;
  };

  void Add(ZavFace* face, const Fillet& fillet) { _Fillets.Insert(face, fillet); }
  void Add(ZavFace* face) { Add(face, Fillet()); }
  void RemoveFaces(const ZavListPtrZavFace& faces);
  void SetFromMapped(const ZavfynSweepableElementSideStoppingZone& source, const ZavfynFaceImages& images);

  bool HasFaces() const { return _Fillets.Size() > 0; }
  ZavListPtrZavFace GetFaces() const;
  ZavListPtrZavFace GetConcaveFaces() const;
  Fillet GetFillet(const ZavFace* face) const { return _Fillets.Locate(face); }
  bool IsSameAs(const ZavfynSweepableElementSideStoppingZone& other) const {
    return GetFaces().IsSameSet(other.GetFaces());
  }

  void Exchange(ZavOperatorRecord& record);

 private:
  ZavHoxHashTableWithAssoc<ZavFace, Fillet> _Fillets;
};
