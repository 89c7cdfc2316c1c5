#pragma once
#include "ZavHoxHashTableWithAssoc.h"
#include "ZavPersistentCell.h"
#include "ZavfynAPSuperEdge.h"
#include "ZavfynAPSweepDirection.h"
#include "ZavfynAPSweepableBodiesInterface.h"

using ZavListPtrZavfynAPSweepableBody = ZavListPtr<class ZavfynAPSweepableBody>;
using ZavListPtrZavfynAPSweepDirection = ZavListPtr<ZavfynAPSweepDirection>;

// A volume with all ways to sweep it, which are none for most solids. Once ComputeInterfaces has seen all volumes of a
// partition, each also knows its neighbours, as long as they live.
class ZavfynAPSweepableBody {
 public:
  using Interface = ZavfynAPSweepableBodiesInterface;

  explicit ZavfynAPSweepableBody(ZavBody* body = nullptr);
  ZavfynAPSweepableBody(const ZavfynAPSweepableBody& other);  // without neighbours
  ZavfynAPSweepableBody& operator=(const ZavfynAPSweepableBody&) = delete;
  ~ZavfynAPSweepableBody();

  ZavBody* GetBody() const { return _Body; }
  ZavListPtrZavFace GetFaces() const;

  // --- Directions, in the order of their creation ---------------------------------------------------------------
  ZavListPtrZavfynAPSweepDirection GetSweepDirections() const;
  int GetNbSweepDirections() const { return static_cast<int>(_Directions.size()); }
  bool HasSweepDirection() const { return !_Directions.empty(); }
  void AppendSweepDirection(std::unique_ptr<ZavfynAPSweepDirection> direction);
  void SetSweepDirections(const ZavListPtrZavfynAPSweepDirection& kept);  // of its own; the others go
  // Faces that are walls in some direction and an end in none; those that are a target in some and nothing else.
  ZavListPtrZavFace GetPureRibbonFaces() const { return GetPureRibbonFaces(GetSweepDirections()); }
  ZavListPtrZavFace GetPureTargetFaces() const { return GetPureTargetFaces(GetSweepDirections()); }
  static ZavListPtrZavFace GetPureRibbonFaces(const ZavListPtrZavfynAPSweepDirection& directions);
  static ZavListPtrZavFace GetPureTargetFaces(const ZavListPtrZavfynAPSweepDirection& directions);
  // Adds those that are pure in the given directions and not in its own. What the table held takes part.
  void GetOtherPureRibbonFaces(const ZavListPtrZavfynAPSweepDirection& directions, ZavFaceHashTable& faces) const;
  void GetOtherPureTargetFaces(const ZavListPtrZavfynAPSweepDirection& directions, ZavFaceHashTable& faces) const;

  // --- Quality --------------------------------------------------------------------------------------------------
  // The best grade, and all directions that reach it. False when none is graded.
  bool GetBestQualityGrade(double& best, ZavListPtrZavfynAPSweepDirection* directions = nullptr) const;
  // The best directions that run along all of these faces, or end on them.
  ZavListPtrZavfynAPSweepDirection GetBestSweepDirectionsWithRibbonFaces(const ZavListPtrZavFace& faces) const;
  ZavListPtrZavfynAPSweepDirection GetBestSweepDirectionsWithStartTargetFaces(const ZavListPtrZavFace& faces) const;
  // Curves that the mesh has to follow: borders between sides, and those that neighbours print on it.
  const std::vector<ZavfynAPSuperEdge>& GetConstraintSuperEdges() const { return _ConstraintSuperEdges; }
  void AppendConstraintSuperEdges(const std::vector<ZavfynAPSuperEdge>& superEdges);
  int GetQualityReport(ZavListValZavUnicodeString& lines) const;
  int GetSweepDirectionReport(int number, ZavListValZavUnicodeString& lines) const;  // from 1; 1 when there is none

  // --- Neighbours -----------------------------------------------------------------------------------------------
  static void ComputeInterfaces(const ZavListPtrZavfynAPSweepableBody& bodies, ZavListPtr<Interface>* made = nullptr);
  void ReleaseInterfaces();
  ZavListPtr<Interface> GetInterfaces() const;
  ZavListPtrZavfynAPSweepableBody GetNeighbourSweepableBodies() const;
  ZavListPtrZavfynAPSweepableBody GetNeighbourSweepableBodies(const ZavFace* face) const;
  ZavListPtrZavFace GetInterfaceFacesWith(const ZavfynAPSweepableBody* other) const;
  int CountFirstDirectionSidesAtVertex(const ZavVertex* vertex) const;  // sides whose border runs through it

  // The same on another body of the edit. 1 when a face has no image there; directions before it are kept.
  int SetFromMappedBody(const ZavfynAPSweepableBody& source, ZavPersistentBody* from, ZavPersistentBody* to);

  // Without constraint edges and neighbours.
  void Exchange(ZavOperatorRecord& record);

 private:
  ZavBody* _Body;
  std::vector<std::unique_ptr<ZavfynAPSweepDirection>> _Directions;
  ZavHoxHashTableWithAssoc<ZavFace, std::shared_ptr<Interface>> _Interfaces;
  std::vector<ZavfynAPSuperEdge> _ConstraintSuperEdges;
};
