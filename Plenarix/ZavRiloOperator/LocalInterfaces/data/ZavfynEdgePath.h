#pragma once
#include <optional>
#include <vector>

#include "HRESULT.h"
#include "ZavMathPlane.h"
#include "ZavPersistentCell.h"

class ZavHoxOutput;

// One way to close a wire that was drawn on a body. Starts as the wire itself and grows along edges of the body, in one
// plane, from the wire's end back to its start. Whoever looks for closures copies the path where it can go on in
// several ways:
//
//   ZavfynEdgePath path(body, infra);
//   path.InitFromWire(wire);
//   while (path.IsAlive() && !path.IsClosed()) {
//     path.GetCandidateNextEdges(edgesAroundItsEnd, candidates);  // one copy for each but the last, then on each of
//     them: if (path.AcceptsNextEdge(next)) path.UpdateLineMode(next, candidates); path.AddEdge(next);
//   }
//
// The face over a closed path is the closure body; the path tells whether it lies where the body leaves room for it.
class ZavfynEdgePath {
 public:
  enum State { New = -1, Starting = 0, Open = 1, Closed = 2, ClosureToCheck = 3, ClosedOnMatterSide = 4, Dead = 5 };

  ZavfynEdgePath(ZavPersistentBody* body, ZavPersistentCellInfra* infra, ZavVertex* start = nullptr,
                 ZavVertex* end = nullptr, const ZavMathPlane* plane = nullptr);
  ZavfynEdgePath(const ZavfynEdgePath& other);  // with a number of its own
  ZavfynEdgePath& operator=(const ZavfynEdgePath&) = delete;

  bool InitFromWire(const ZavDomain* wire);  // false for what is no open wire in a plane; the path is then dead
  void GetCandidateNextEdges(const ZavListPtrZavEdge& around, ZavListPtrZavEdge& candidates) const;
  // Where the path could have taken another edge it keeps that one, for CloseWithHalfLines.
  bool AcceptsNextEdge(const ZavEdge* edge) const { return edge && IsAlive(); }
  bool UpdateLineMode(const ZavEdge* edge, const ZavListPtrZavEdge& candidates);
  HRESULT AddEdge(ZavEdge* edge);  // E_FAIL without edge and for a dead path

  unsigned GetId() const { return _Id; }
  State GetState() const { return _State; }
  ZavVertex* GetCurrentVertex() const { return _Current; }
  bool IsAlive() const { return _State != Dead; }
  bool IsClosed() const { return _State == Closed; }
  bool IsClosedOnMatterSide() const { return _State == ClosedOnMatterSide; }
  bool IsMarked() const { return _Marked; }
  void SetMarked(bool marked) { _Marked = marked; }
  bool HasHalfLines() const { return !_NotTaken.IsEmpty(); }
  bool IsSameAs(const ZavfynEdgePath* other) const;  // the same edges in any order
  bool IsCoplanarWith(const ZavfynEdgePath* other) const;
  void GetEdgesAsCells(ZavListPtrZavCell& cells) const;

  // E_FAIL for none and for a second one.
  HRESULT SetClosureBody(ZavPersistentBody* face);
  // False when an edge that it did not take, or another face, lies inside the face over the closed path.
  bool CloseWithHalfLines(const ZavPersistentBody* closure) const;
  // Settles the side of a closure along edges of holes. E_FAIL when it cannot be compared with the input.
  HRESULT CheckMatterSide(ZavPersistentBody* input);

  void Dump(ZavHoxOutput& output) const;

 private:
  struct Step {
    ZavEdge* edge;
    ZavFace* face;      // that the edge bounds in the plane of the path; may be null
    short orientation;  // of the edge in that face
  };
  const ZavBody& GetBody() const;
  double GetTolerance() const;
  bool Contains(const ZavEdge* edge) const;
  bool AreCoplanar(const ZavMathPlane& a, const ZavMathPlane& b) const;
  bool IsInPlane(const ZavFace* face) const;
  bool HasCommonPlaneWith(const ZavEdge* edge, std::optional<ZavMathPlane>* plane) const;
  bool CanContinueWith(const ZavEdge* edge) const;
  bool IsSharpInPlane(const ZavEdge* edge) const;
  ZavFace* GetFaceInPlane(const ZavEdge* edge) const;
  void AppendEdge(ZavEdge* edge);
  bool UsesEdgeInSameSense(const ZavEdge* pathEdge, const ZavEdge* closureEdge, const ZavFace* closure) const;

  unsigned _Id;
  ZavPersistentBody* _Body;
  ZavPersistentCellInfra* _Infra;
  ZavVertex *_Start, *_End, *_Current;
  std::optional<ZavMathPlane> _Plane;  // none while all curves lie on one line
  std::vector<Step> _Steps;
  ZavListPtrZavEdge _NotTaken;
  ZavPersistentBody* _Closure = nullptr;
  State _State = New;
  bool _Marked = false, _MatterSideInDoubt = false;
};
