#pragma once
#include <memory>
#include <vector>

#include "ZavCell.h"
#include "ZavHashTable.h"
#include "ZavMathPlane.h"

// Faces that lie on one surface of a given kind.
class FacesOnSurface {
 public:
  bool AddFace(ZavFace* face);  // false when it lies elsewhere
  const ZavListPtrZavFace& GetFaces() const { return _Faces.GetList(); }
  bool SharesFacesWith(const ZavListPtrZavFace& faces) const { return !GetFaces().Intersection(faces).IsEmpty(); }

  // A face touches the plane or reaches through it.
  bool IsMetByPlane(const ZavMathPlane& plane, double tolerance) const;
  // A face reaches through it.
  bool IsSeparatedByPlane(const ZavMathPlane& plane, double tolerance) const;

 protected:
  explicit FacesOnSurface(ZavTypeId kind) : _Kind(kind) {}
  ZavSurface* GetSurface() const;  // null without faces

  // One record for each surface, added to those given. Nothing when a face is of another kind.
  template <class Record>
  static void SortBySurface(const ZavListPtrZavFace& faces, std::vector<std::unique_ptr<Record>>& records) {
    const auto fits = [](ZavFace* face) { return Record().AddFace(face); };
    if (!std::all_of(faces.begin(), faces.end(), fits)) return;
    for (ZavFace* face : faces) {
      const auto takes = [&](const auto& record) { return record->AddFace(face); };
      if (std::any_of(records.begin(), records.end(), takes)) continue;
      records.push_back(std::make_unique<Record>());
      records.back()->AddFace(face);
    }
  }

 private:
  ZavTypeId _Kind;
  ZavFaceHashTable _Faces;
};
