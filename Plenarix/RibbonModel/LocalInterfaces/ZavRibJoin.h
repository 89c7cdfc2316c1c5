#pragma once
#include <optional>
#include <vector>

#include "ZavRibRibbon.h"

// The corner patch where ribbons meet. Every ribbon around it has a type, from 1; those of the highest type made the
// corner.
class ZavRibJoin : public ZavRibRibbon {
 public:
  explicit ZavRibJoin(ZavRibContainer* container) : ZavRibRibbon(container, Joint) {}
  ZavRibJoin* CastToJoin() override { return this; }

  void SetJointFillet(ZavJointFillet* fillet);  // once
  ZavJointFillet* GetJointFillet() const { return _JointFillet; }
  void Init() override;
  void Dump() override;

  // --- Ribbons around it ----------------------------------------------------------------------------------------
  const ZavListPtrZavRibBone& GetBones() const { return _Bones; }
  ZavListPtrZavRibBone GetMaxTypeBones() const;
  ZavListPtrZavRibBone GetMainBones() const;  // of the highest type; a tritangent one only when there is no other
  void ComputeMaxType();
  int GetNbBoneFillets() const { return _BoneFillets.Size(); }
  int GetNbMaxTypeBones() const;
  bool IsMaxTypeBone(const ZavRibBone* bone) const;
  bool IsMainBone(const ZavRibBone* bone) const;

  // --- Links ----------------------------------------------------------------------------------------------------
  void AddSupportedBone(ZavRibBone* bone);
  void SetPairedJoin(ZavRibJoin* joint);  // the other corner at the point in which a ring closes; once
  ZavRibJoin* GetPairedJoin() const { return _PairedJoin; }
  bool HasJoinLinks() const { return !_ReferringJoins.IsEmpty() || !_SupportedBones.IsEmpty(); }

  // --- Shape ----------------------------------------------------------------------------------------------------
  bool IsComplex();
  bool IsSphericalCorner();
  bool HasConvexEdge() const;
  void FindShortEdgeBone(ZavTopRibFac* face);

 private:
  int GetTypeOf(const ZavRibBone* bone) const;
  void AddAdjacent(const ZavCellManifold* manifold, bool inputsOnly);

  ZavJointFillet* _JointFillet = nullptr;
  ZavListPtr<ZavBoneFillet> _BoneFillets;
  std::vector<int> _Types;  // parallel
  ZavListPtrZavRibBone _Bones;
  ZavListPtrZavRibJoin _NeighbourJoins, _ReferringJoins;
  ZavListPtrZavRibBone _SupportedBones;
  int _MaxType = -1, _NbMaxType = -1;
  std::optional<bool> _IsSphericalCorner, _IsComplex;
  ZavRibBone* _ShortEdgeBone = nullptr;
  ZavRibJoin* _PairedJoin = nullptr;
};
