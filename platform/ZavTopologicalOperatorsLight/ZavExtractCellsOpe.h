#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Makes one body of faces from several ones, which become neighbours where they share an edge. Nothing is sewn, so that
// the cells stay the same objects.
//
//   ZavExtractCellsOpe join(&factory, &data);
//   join.Append(edited);                 // all its faces
//   join.AppendOthers(before, replaced);  // all but these
//   join.SetVolumicResult(true);
class ZavExtractCellsOpe : public ZavBodyOperator {
 public:
  using ZavBodyOperator::ZavBodyOperator;
  void Append(ZavBody* body) { AppendOthers(body, {}); }
  void Append(ZavBody* body, const ZavListPtrZavFace& faces) { _Parts.push_back({body, faces}); }
  void AppendOthers(ZavBody* body, const ZavListPtrZavFace& faces);
  // One solid instead of a skin; refused when the faces do not close it. Default: a skin.
  void SetVolumicResult(bool volumic) { _Volumic = volumic; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Part {
    ZavBody* body;
    ZavListPtrZavFace faces;
  };
  std::vector<Part> _Parts;
  bool _Volumic = false;
};
