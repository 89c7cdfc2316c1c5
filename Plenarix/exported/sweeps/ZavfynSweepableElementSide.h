#pragma once
#include <optional>

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavfynSweepableElementSideStoppingZone.h"

class ZavHoxOutput;

using ZavListPtrZavfynSweepableElementSide = ZavListPtr<class ZavfynSweepableElementSide>;

// A connected set of faces that can be one wall of a sweep. Once its neighbours are known, a side that they surround
// like a rectangle has two pairs of opposite ones, a ring one pair. A side that can be no wall has none.
class ZavfynSweepableElementSide : public ZavHoxVirtual {
 public:
  using Sides = ZavListPtrZavfynSweepableElementSide;
  enum Kind { Unknown, Plain, Fillet, PseudoSharp };
  enum Part { Border, FirstPair, SecondPair };  // the whole border, or what it shares with one pair of neighbours

  explicit ZavfynSweepableElementSide(const ZavListPtrZavFace& faces = {}, Kind kind = Unknown, int number = 0)
      : _Faces(faces), _Kind(kind), _Number(number) {}
  ZavfynSweepableElementSide(const ZavListPtrZavFace& faces, const ZavfynSweepableElementSideStoppingZone& zone,
                             Kind kind, int number)
      : _Faces(faces), _Zone(zone), _Kind(kind), _Number(number) {}
  // Without neighbours, which belong to the sides around the other one.
  ZavfynSweepableElementSide(const ZavfynSweepableElementSide& other)
      : _Faces(other._Faces), _Zone(other._Zone), _Kind(other._Kind), _Number(other._Number) {}

  const ZavListPtrZavFace& GetFaces() const { return _Faces.GetList(); }
  Kind GetKind() const { return _Kind; }
  int GetNumber() const { return _Number; }  // in its context, from 1
  void SetNumber(int number) { _Number = number; }
  ZavMathBox GetBoundingBox() const;
  int CountFacesAtVertex(const ZavVertex* vertex) const;
  ZavListPtrZavEdge GetOuterLoopEdges() const;

  // --- Neighbours -----------------------------------------------------------------------------------------------
  // Finds them among the sides of the same solid. A side that meets others in more than four places, or in four that
  // do not form two pairs, stays without.
  void ComputeNeighbourhood(const Sides& sides);
  bool HasValidNeighbourhood() const { return _IsClassified; }
  bool HasFourNeighbours() const { return _Pairs[0].Size() + _Pairs[1].Size() == 4; }
  const Sides& GetNeighbours(Part pair) const;  // a neighbour that it meets at both ends stands twice
  bool IsAdjacentTo(const ZavfynSweepableElementSide& other) const;

  // --- Borders --------------------------------------------------------------------------------------------------
  const ZavEdgeHashTable& GetBorderEdges() const;
  ZavEdgeHashTable GetEdges(Part part) const;
  ZavListPtrZavCell GetCells(Part part) const;  // with the fillet faces there
  ZavListPtrZavCell GetSharedCells(const ZavfynSweepableElementSide& other, bool withZones = false) const;
  ZavEdgeHashTable GetSharedEdges(const ZavfynSweepableElementSide& other) const;

  // --- Fillets around it ----------------------------------------------------------------------------------------
  bool HasStoppingZone() const { return _Zone && _Zone->HasFaces(); }
  ZavListPtrZavFace GetStoppingFaces() const { return _Zone ? _Zone->GetFaces() : ZavListPtrZavFace(); }
  ZavListPtrZavFace GetConcaveStoppingFaces() const { return _Zone ? _Zone->GetConcaveFaces() : ZavListPtrZavFace(); }
  ZavfynSweepableElementSideStoppingZone::Fillet GetStoppingFillet(const ZavFace* face) const;
  void RemoveStoppingFaces(const ZavListPtrZavFace& faces);

  // Becomes the image of a side on another body. 1 when a face has no image; the fillets are then not taken over.
  int SetFromMappedSide(const ZavfynSweepableElementSide& other, const ZavfynFaceImages& images);

  // The same sets of faces, in whatever order. A side without fillets around it matches one that has some.
  static bool HaveSameSides(const Sides& first, const Sides& second);
  static ZavListPtrZavFace GetFaces(const Sides& sides);
  static void DumpSides(const Sides& sides, ZavHoxOutput& output);
  void Dump(ZavHoxOutput& output) const;

  // Neighbours are not recorded.
  void Exchange(ZavOperatorRecord& record);
  static void Exchange(ZavOperatorRecord& record, ZavListPtrZavFace& faces);  // of a side that is nothing else

 private:
  struct Contact;  // one place where another side touches this one
  std::vector<Contact> FindContacts(const Sides& sides, std::size_t most) const;
  bool PairUp(const std::vector<Contact>& contacts);

  ZavFaceHashTable _Faces;
  std::optional<ZavfynSweepableElementSideStoppingZone> _Zone;
  Kind _Kind;
  int _Number;
  bool _IsClassified = false;
  Sides _Pairs[2];
  mutable std::optional<ZavEdgeHashTable> _BorderEdges;
};
