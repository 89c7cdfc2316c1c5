#pragma once
#include "ZavHoxJournalList.h"
#include "ZavMathTransformation.h"

// Moved copies of bodies, surfaces and curves, and which copy belongs to which cell.
//
//   ZavTransfoManager manager(mirror, factory);
//   manager.Add(body);
//   manager.Run();
//   ZavFace* image = ZavCast<ZavFace>(manager.ReadImage(face));
class ZavTransfoManager {
 public:
  ZavTransfoManager(const ZavMathTransformation& transformation, ZavGeoFactory* factory)
      : _Transformation(transformation), _Factory(factory) {}

  void Add(ZavGeometry* object) { _Objects.AppendIfAbsent(object); }
  int Run();                                          // 0 on success; throws when the transformation cannot be applied
  ZavGeometry* ReadImage(ZavGeometry* object) const;  // null for what was not copied

 private:
  ZavMathTransformation _Transformation;
  ZavGeoFactory* _Factory;
  ZavListPtrZavGeometry _Objects;
  ZavHoxJournalList _Cells, _Others;
};
