#pragma once
#include "JudgedEdit.h"

// Edges that were sharp between plain faces, and are rounded or bevelled after an edit that did not mean to.
class RoundedEdges {
 public:
  using Faces = ZavListPtrZavFace;
  explicit RoundedEdges(const JudgedEdit& edit) : _Edit(edit), _Live(edit.after.GetLiveBody()) {}

  // The rounds and bevels that lie there now, and did not lie between the same faces before.
  Faces FindRibbons() const;

 private:
  Faces FindInPlaceOf(const ZavEdge* edge) const;
  bool IsAcrossEdited(const Faces& sides) const;
  bool IsSharpBeside(ZavFace* ribbon, const Faces (&sides)[2]) const;
  bool IsOldBevel(ZavFace* bevel, const Faces& sidesBefore) const;
  bool IsOnlyCut(ZavFace* bevel) const;
  bool IsRunInto(ZavFace* bevel) const;
  bool EndsAt(ZavFace* bevel, const Faces& side, const ZavEdge* edge) const;
  bool IsNew(ZavFace* ribbon) const;

  const JudgedEdit& _Edit;
  const ZavLiveBody* const _Live;  // of the body after it
};
