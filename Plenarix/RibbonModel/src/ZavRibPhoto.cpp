/*
 * Extracts the faces of a chosen list of ribbon objects from the input body into a separate body.
 * SetObjects comes first, then Extract gathers the cells and builds the body, and SaveAs gives it
 * a name. The photo keeps hold of the result: a new extraction or the destructor removes it
 * through the factory.
 */
#include "ZavRibPhoto.h"

#include "HoxTkCompatCtx.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavRibBone.h"
#include "ZavRibJoin.h"
#include "ZavTopRibFac.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTrace.h"

ZavRibPhoto::~ZavRibPhoto() {
  Discard();
}

void ZavRibPhoto::Discard() {
  if (_ResultBody) GetFactory()->Remove(_ResultBody);
  _ResultBody = nullptr;
}

void ZavRibPhoto::SetObjects(const ZavListPtrZavRibObj& objects, int mode) {
  if (mode != 1 || objects.IsEmpty()) ThrowInvalidInput();
  _Objects = objects;
}

// The faces of ribbons, each with the supports that it touches, and of corners.
void ZavRibPhoto::CollectCells(ZavListPtrZavCell& cells) const {
  for (ZavRibObj* object : _Objects) {
    ZavRibRibbon* ribbon = object ? object->CastToRibbon() : nullptr;
    if (!ribbon) continue;
    ZavListPtrZavFace faces;
    ribbon->GetFaces(faces);
    if (const ZavRibBone* bone = ribbon->CastToBone()) {
      for (int i = 1; i <= bone->GetNbSupportRfoFacs1(); ++i) faces.Append(bone->GetSupportRfoFac1(i)->GetCell());
      for (int i = 1; i <= bone->GetNbSupportRfoFacs2(); ++i) faces.Append(bone->GetSupportRfoFac2(i)->GetCell());
    }
    // Two bones can rest on the same support face; it goes into the list once.
    cells.AppendIfAbsent(faces);
  }
}

void ZavRibPhoto::Extract() {
  // The old body goes before the work starts, so a run that fails leaves no stale result behind.
  Discard();
  const bool done = HoxTkCompatCtx().Run([&] {
    ZavListPtrZavCell cells;
    CollectCells(cells);
    if (cells.IsEmpty()) ThrowInvalidInput();
    _ResultBody = ZavfynBodyUtil::CreateBodyByExtract(cells, GetInputBody());
  });
  if (!done || !_ResultBody) AddAnomaly();
}

void ZavRibPhoto::SaveAs(const std::string& name) {
  if (!_ResultBody) return ZavHoxnull();
  _ResultBody->SetName(name);
  FYNTraceMessage1Run("photo " + name);
}
