#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavMathPlane.h"
#include "ZavRecognizerOperator.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

struct ZavPlanesOfSymmetry {
  static constexpr short Newest = 3;
  std::vector<ZavMathPlane> planes;
  int nbVotedFor = 0, mostVotes = 0;  // where pairs of elements elect one of several planes; not recorded
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;
  void DumpRecorded(ZavHoxOutput& output) const;
  bool Matches(const ZavPlanesOfSymmetry& recorded, ZavHoxOutput& output) const;  // in any order
};

// Finds the planes that mirror a body, or some of its faces, onto itself. Makes no body.
//
//   auto op = ZavCreateRiloShapeAutoMirrorOpe(&factory, &topData, body);
//   if (op->Run() == 0)  // see ZavWumBaseServices.h
//     for (const ZavMathPlane& plane : op->GetPlaneOfSymmetryList()) services.AppendMirrorPlane(plane);
class ZavRiloShapeAutoMirrorOpe : public ZavRecognizerOperator<ZavPlanesOfSymmetry, ZavRiloShapeOperator> {
 public:
  using ZavRecognizerOperator::ZavRecognizerOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // Up to three planes that are square to each other, those square to the main axes first.
  std::vector<ZavMathPlane> GetPlaneOfSymmetryList() const;
  // Appends copies, which are the caller's. False without any.
  bool GetPlaneOfSymmetryList(ZavListPtrZavMathPlane& planes) const {
    const std::vector<ZavMathPlane> found = GetPlaneOfSymmetryList();
    for (const ZavMathPlane& plane : found) planes.Append(new ZavMathPlane(plane));
    return !found.empty();
  }
  bool GetPlaneOfSymmetry(ZavMathPlane& plane) const;  // false, and the plane as it was, unless there is just one

 protected:
  ZavPlanesOfSymmetry GetFindings() const override;
};

std::unique_ptr<ZavRiloShapeAutoMirrorOpe> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData* data, ZavBody* body,
                                                                           const ZavListPtrZavFace& faces = {});
// On a body of a larger edit.
std::unique_ptr<ZavRiloShapeAutoMirrorOpe> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData* data,
                                                                           ZavPersistentBody* body, ZavRiloInfra& infra,
                                                                           const ZavListPtrZavFace& faces = {});

// The same with the data last.
inline auto ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavFace& faces,
                                            const ZavTopData* data) {
  return ZavCreateRiloShapeAutoMirrorOpe(factory, data, body, faces);
}
inline auto ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, ZavPersistentBody* body,
                                            const ZavListPtrZavFace& faces, const ZavTopData* data,
                                            ZavRiloInfra* infra) {
  return infra ? ZavCreateRiloShapeAutoMirrorOpe(factory, data, body, *infra, faces) : nullptr;
}
inline auto ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, ZavPersistentBody* body, const ZavTopData* data,
                                            ZavRiloInfra* infra) {
  return ZavCreateRiloShapeAutoMirrorOpe(factory, body, {}, data, infra);
}

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloShapeAutoMirrorOpe> ZavLoadRiloShapeAutoMirror(ZavMathStream& stream, double scale = 1);
