#pragma once
#include <optional>
#include <vector>

#include "ZavRfoRibbon.h"

// The corner patch where ribbons meet. Every ribbon around it has a type, from 1; those of the highest type made the
// corner.
class ZavRfoJoin : public ZavRfoRibbon {
 public:
  explicit ZavRfoJoin(ZavRfoContainer* container) : ZavRfoRibbon(container, Joint) {}
  ZavRfoJoin* CastToJoin() override { return this; }

  void SetJointFillet(ZavJointFillet* fillet);  // once
  ZavJointFillet* GetJointFillet() const { return _JointFillet; }
  void Init() override;
  void Dump() override;

  // --- Ribbons around it ----------------------------------------------------------------------------------------
  const ZavListPtrZavRfoBone& GetBones() const { return _Bones; }
  ZavListPtrZavRfoBone GetMaxTypeBones() const;
  ZavListPtrZavRfoBone GetMainBones() const;  // of the highest type; a tritangent one only when there is no other
  void ComputeMaxType();
  int GetNbBoneFillets() const { return _BoneFillets.Size(); }
  int GetNbMaxTypeBones() const;
  bool IsMaxTypeBone(const ZavRfoBone* bone) const;
  bool IsMainBone(const ZavRfoBone* bone) const;

  // --- Links ----------------------------------------------------------------------------------------------------
  void AddSupportedBone(ZavRfoBone* bone);
  void SetPairedJoin(ZavRfoJoin* joint);  // the other corner at the point in which a ring closes; once
  ZavRfoJoin* GetPairedJoin() const { return _PairedJoin; }
  bool HasJoinLinks() const { return !_ReferringJoins.IsEmpty() || !_SupportedBones.IsEmpty(); }

  // --- Shape ----------------------------------------------------------------------------------------------------
  bool IsComplex();
  bool IsSphericalCorner();
  bool HasConvexEdge() const;
  void FindShortEdgeBone(ZavTopRfoFac* face);

 private:
  int GetTypeOf(const ZavRfoBone* bone) const;
  void AddAdjacent(const ZavCellManifold* manifold, bool inputsOnly);

  ZavJointFillet* _JointFillet = nullptr;
  ZavListPtr<ZavBoneFillet> _BoneFillets;
  std::vector<int> _Types;  // parallel
  ZavListPtrZavRfoBone _Bones;
  ZavListPtrZavRfoJoin _NeighbourJoins, _ReferringJoins;
  ZavListPtrZavRfoBone _SupportedBones;
  int _MaxType = -1, _NbMaxType = -1;
  std::optional<bool> _IsSphericalCorner, _IsComplex;
  ZavRfoBone* _ShortEdgeBone = nullptr;
  ZavRfoJoin* _PairedJoin = nullptr;
};
