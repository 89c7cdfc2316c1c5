#pragma once
#include <optional>

#include "ZavMathPoint.h"
#include "ZavRibRibbon.h"

class ZavMathPlane;

// A ribbon that runs between two sides: its radius and convexity, its supports, the joints at its ends, which other
// ribbons go before or after it, and what lies across each edge of its faces.
class ZavRibBone : public ZavRibRibbon {
 public:
  explicit ZavRibBone(ZavRibContainer* container) : ZavRibRibbon(container, Bone) {}
  ZavRibBone* CastToBone() override { return this; }

  void SetBoneFillet(ZavBoneFillet* fillet);  // once
  ZavBoneFillet* GetBoneFillet() const;
  void Init() override;
  void Build() override;

  double GetRadius() const;  // throws for one that varies
  bool IsVariableRadius() const { return RequireInitialised(), _VariableRadius; }
  bool IsTritangent() const { return RequireInitialised(), _Tritangent; }
  void ComputeConvexity();
  bool IsConcaveBone() { return GetConvexity() == -1; }
  bool IsConvexBone() { return GetConvexity() == 1; }

  // --- Supports: all faces of each side, and those in the model that the ribbon touches -------------------------
  void GetSupportFaces1(ZavListPtrZavFace& faces) const { faces = _Sides[0].faces; }
  void GetSupportFaces2(ZavListPtrZavFace& faces) const { faces = _Sides[1].faces; }
  int GetNbSupportFaces1() const { return _Sides[0].faces.Size(); }
  int GetNbSupportFaces2() const { return _Sides[1].faces.Size(); }
  int GetNbSupportRfoFacs1() const { return _Sides[0].rfoFacs.Size(); }
  int GetNbSupportRfoFacs2() const { return _Sides[1].rfoFacs.Size(); }
  ZavTopRibFac* GetSupportRfoFac1(int i) const { return GetSupportRfoFac(_Sides[0], i); }  // from 1
  ZavTopRibFac* GetSupportRfoFac2(int i) const { return GetSupportRfoFac(_Sides[1], i); }
  bool IsSupportRfoFac(const ZavTopRibFac* face) const;
  bool IsSoleSupport(const ZavTopRibFac* face) const;  // the only one of a side
  // False when side 1 or 2 has several. Of the recorded sides of a wall only the one beside the ribbon's face counts.
  // Null for a support outside the model.
  bool GetOnlySupport(int side, const ZavTopRibFac* face, ZavTopRibFac*& support);
  bool HasPairedSupport() const { return RequireInitialised(), _PairedSupport; }  // a recorded side of a wall
  // How many supports of the side touch one of the ribbon's faces; the only one can be taken afterwards, once.
  int CountSupportNeighbours1(const ZavTopRibFac* face) { return CountSupportNeighbours(face, 0); }
  int CountSupportNeighbours2(const ZavTopRibFac* face) { return CountSupportNeighbours(face, 1); }
  ZavTopRibFac* TakeSupportNeighbour1(const ZavTopRibFac* face) { return TakeSupportNeighbour(face, 0); }
  ZavTopRibFac* TakeSupportNeighbour2(const ZavTopRibFac* face) { return TakeSupportNeighbour(face, 1); }

  // --- Joints ---------------------------------------------------------------------------------------------------
  const ZavListPtrZavRibJoin& GetJoins() const { return _Joins; }
  int CountCommonJoins(const ZavRibBone* other) const;
  ZavRibJoin* GetCommonJoin(const ZavRibBone* other) const;        // throws when there are two
  void AddJoin(ZavRibJoin* joint) { Link(_RestingJoins, joint); }  // one that rests on the ribbon
  bool HasJoins() const { return !_RestingJoins.IsEmpty(); }

  // --- Which ribbon goes first, by kind of reason. "Hi" ones go before this one, "Lo" ones after it -------------
  void AddRSCO(ZavRibBone* bone) { Link(_RSCO, bone); }  // built in one go
  void AddStepHi(ZavRibBone* bone) { Link(_Step.hi, bone); }
  void AddStepLo(ZavRibBone* bone) { Link(_Step.lo, bone); }
  void AddPplnHi(ZavRibBone* bone) { Link(_Ppln.hi, bone); }
  void AddPplnLo(ZavRibBone* bone) { Link(_Ppln.lo, bone); }
  void AddTrtgHi(ZavRibBone* bone) { Link(_Trtg.hi, bone); }
  void AddTrtgLo(ZavRibBone* bone) { Link(_Trtg.lo, bone); }
  void AddSRadHi(ZavRibBone* bone) { Link(_SRad.hi, bone); }
  void AddSRadLo(ZavRibBone* bone) { Link(_SRad.lo, bone); }
  void AddNtchHi(ZavRibBone* bone) { Link(_Ntch.hi, bone); }
  void AddNtchLo(ZavRibBone* bone) { Link(_Ntch.lo, bone); }
  bool IsStepHi(const ZavRibBone* bone) const { return Has(_Step.hi, bone); }
  bool IsPplnHi(const ZavRibBone* bone) const { return Has(_Ppln.hi, bone); }
  bool IsTrtgHi(const ZavRibBone* bone) const { return Has(_Trtg.hi, bone); }
  bool IsSRadHi(const ZavRibBone* bone) const { return Has(_SRad.hi, bone); }
  bool IsNtchHi(const ZavRibBone* bone) const { return Has(_Ntch.hi, bone); }
  bool HasStepHi() const { return !_Step.hi.IsEmpty(); }
  bool HasPplnHi() const { return !_Ppln.hi.IsEmpty(); }
  bool HasTrtgHi() const { return !_Trtg.hi.IsEmpty(); }
  bool HasSRadHi() const { return !_SRad.hi.IsEmpty(); }
  bool HasNtchHi() const { return !_Ntch.hi.IsEmpty(); }
  bool GetRSCOBones(ZavListPtrZavRibBone* bones = nullptr) const;  // false when there are none

  // --- What lies across the edges of its faces ------------------------------------------------------------------
  enum EdgeLabel : int {
    Unlabelled = 0,
    Internal = 1,  // another face of the ribbon
    Support = 2,
    AtJoint = 3,
    End = 4,
    EndBetweenInternals = 5,
    RingCap = 6,     // far side of a ring on one plane
    TangentEnd = 7,  // an end that the ribbon runs out along
    FlatKeep = 8,    // a straight cut across a face
    InnerLoop = 9,
    OtherEnd = 10,
  };
  void ClassifyFaceEdges(ZavTopRibFac* face);  // labels the edges of one of its faces
  int GetEdgeLabel(const ZavTopRibEdg* edge) const;
  // Both ways along the border of the ribbon lead from the edge to the same support side.
  bool IsNotchEdge(ZavTopRibEdg* edge);
  ZavTopRibFac* GetSkinFaceOfEdge(const ZavTopRibEdg* edge) const;
  // Its steps, for callers that need no more.
  void ComputeInternalEdges();
  void ComputeSupportEdges();
  void ComputeRingCapEdges();
  void CollectJointFaces();
  void MarkFlatKeepEdges(ZavTopRibFac* face);
  void MarkFlatKeepWire();
  void MarkEndEdges();

  // --- Shape ----------------------------------------------------------------------------------------------------
  bool HasSinglePlanarNeighbour() const;  // one face, with one plane square to it over convex edges
  // The two planes between which it is the whole top, and the plane in the middle of them.
  bool GetTritangentSymmetry(ZavTopRibFac*& first, ZavTopRibFac*& second, ZavMathPlane& middle);

  // --- Sorting --------------------------------------------------------------------------------------------------
  void ComputeSortKey();
  bool IsBefore(ZavRibBone* other);  // also true for equals
  ZavRibBone* GetNext() const { return _Next; }
  void SetNext(ZavRibBone* bone);

 private:
  struct Side {
    ZavListPtrZavCellManifold manifolds;
    ZavListPtrZavFace faces;
    ZavListPtrZavTopRibFac rfoFacs;
    ZavListPtrZavTopRibEdg edges;
  };
  struct Links {
    ZavListPtrZavRibBone hi, lo;
  };
  struct SortKey {
    int nbFaces, kind, surfaceWeight;
    double area, distance;
    ZavMathPoint centroid;
  };
  struct SupportPoints;

  template <class T>
  void Link(ZavListPtr<T>& links, T* object) {
    RequireObject(object);
    if (object) links.AppendIfAbsent(object);
  }
  bool Has(const ZavListPtrZavRibBone& links, const ZavRibBone* bone) const {
    return RequireObject(bone), links.Contains(bone);
  }
  static void RequireObject(const void* object);

  short GetConvexity();
  void CollectSupportRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRibFac& rfoFacs) const;
  ZavTopRibFac* GetSupportRfoFac(const Side& side, int i) const;
  int CountSupportNeighbours(const ZavTopRibFac* face, int side);
  ZavTopRibFac* TakeSupportNeighbour(const ZavTopRibFac* face, int side);
  bool GetSupportPoints(int side, const ZavTopRibFac* axisFace, SupportPoints& points) const;

  void RequireSkin() const;
  void LabelOnOwnFaces(ZavTopRibEdg* edge, int label) const;
  void LabelOnBothFaces(ZavTopRibEdg* edge, int label) const;
  void LabelInnerLoops(const ZavTopRibFac* face);
  void CountSupportSides(ZavTopRibFac* face) const;
  enum class FlatKeepResult { Failed, Passed, Stop };
  FlatKeepResult CheckFlatKeep(const ZavTopRibFac* face, const ZavTopRibEdg* edge) const;
  bool GetStretches(const ZavListPtrZavTopRibEdg& wire, ZavListPtrZavTopRibEdg (&stretches)[2]) const;
  bool MarkStretch(const ZavListPtrZavTopRibEdg& edges, bool mayTurnBack);
  void LabelChains(ZavTopRibFac* face) const;
  void LabelChain(const ZavTopRibFac* face, const ZavListPtrZavTopRibEdg& chain, const ZavTopRibEdg* before,
                  const ZavTopRibEdg* after) const;
  int GetMixedChainLabel(const ZavTopRibFac* face, const ZavListPtrZavTopRibEdg& chain, const ZavTopRibEdg* atSupport,
                         const ZavTopRibEdg* internal, ZavTopRibFac*& reference) const;
  int ReachedSupportSide(ZavTopRibEdg* edge, ZavTopRibVtx* from) const;

  ZavBoneFillet* _BoneFillet = nullptr;
  Side _Sides[2];
  ZavListPtrZavRibJoin _Joins;
  ZavListPtrZavTopRibFac _JointFaces;
  ZavListPtrZavRibBone _RSCO;
  Links _Step, _Ppln, _Trtg, _SRad, _Ntch;
  ZavListPtrZavRibJoin _RestingJoins;
  bool _VariableRadius = false, _Tritangent = false, _PairedSupport = false;
  double _Radius = 0;
  short _Convexity = 0;
  ZavListPtrZavTopRibFac _ClassifiedFaces;
  ZavListPtrZavTopRibEdg _InternalEdges, _InnerLoopEdges;
  std::optional<bool> _RingCap, _FlatKeep, _EndEdges;  // found or not, once looked for
  std::optional<SortKey> _SortKey;
  ZavRibBone* _Next = nullptr;
  ZavTopRibFac* _PendingSupport = nullptr;
  int _PendingSide = -1;
};
