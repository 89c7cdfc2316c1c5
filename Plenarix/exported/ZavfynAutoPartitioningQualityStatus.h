#pragma once
#include "ZavBody.h"
#include "ZavHoxHashTableWithAssoc.h"

class ZavHoxOutput;
class ZavOperatorRecord;

// Measures of a body, each with the cells that carry it: the angle between the faces at each edge, inner or outer (pi
// where they run on), lengths of edges, sizes and thicknesses of faces, and the volume. A cell keeps its first value.
//
//   double angle;
//   ZavListPtrZavEdge edges;
//   quality.GetMinAngle(angle, edges);  // the smallest one, and all edges that have it
class ZavfynAutoPartitioningQualityStatus : public ZavHoxVirtual {
 public:
  explicit ZavfynAutoPartitioningQualityStatus(ZavBody* body = nullptr) : _Body(body) {}

  ZavBody* GetInputBody() const { return _Body; }
  void AppendAngle(ZavEdge* edge, double angle) { _Angles.Insert(edge, angle); }  // radians
  void AppendEdgeSize(ZavEdge* edge, double length) { _EdgeSizes.Insert(edge, length); }
  void AppendFaceSize(ZavFace* face, double size) { _FaceSizes.Insert(face, size); }
  void AppendThickness(ZavFace* face, double thickness) { _Thicknesses.Insert(face, thickness); }
  void SetVolume(double volume) { _Volume = volume; }

  // 0 and no cells when nothing was measured.
  void GetMinAngle(double& angle, ZavListPtrZavEdge& edges) const;
  void GetMinEdgeSize(double& length, ZavListPtrZavEdge& edges) const;
  void GetMinFaceSize(double& size, ZavListPtrZavFace& faces) const;
  void GetMinThickness(double& thickness, ZavListPtrZavFace& faces) const;
  double GetVolume() const { return _Volume; }

  // The same body with the same measures; lengths of edges do not count, and are not recorded.
  bool IsEqual(const ZavfynAutoPartitioningQualityStatus& other) const;
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;

 private:
  ZavBody* _Body;
  ZavHoxHashTableWithAssoc<ZavEdge, double> _Angles, _EdgeSizes;
  ZavHoxHashTableWithAssoc<ZavFace, double> _FaceSizes, _Thicknesses;
  double _Volume = 0;
};
