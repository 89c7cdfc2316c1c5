/*
 * Extracts the faces of chosen ribbons, and the supports of bones, into a separate body that can
 * be named. Call SetObjects, Extract, then SaveAs. The body belongs to this object, which removes
 * it from the factory on destruction or before a new extraction.
 */
#include "ZavRfoPhoto.h"

#include "HoxTkCompatCtx.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavRfoBone.h"
#include "ZavRfoJoin.h"
#include "ZavTopRfoFac.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTrace.h"

ZavRfoPhoto::~ZavRfoPhoto() {
  Discard();
}

void ZavRfoPhoto::Discard() {
  if (_ResultBody) GetFactory()->Remove(_ResultBody);
  // Cleared so that a second call does not remove the same body again.
  _ResultBody = nullptr;
}

void ZavRfoPhoto::SetObjects(const ZavListPtrZavRfoObj& objects, int mode) {
  if (mode != 1 || objects.IsEmpty()) ThrowInvalidInput();
  _Objects = objects;
}

// The faces of ribbons, each with the supports that it touches, and of corners.
void ZavRfoPhoto::CollectCells(ZavListPtrZavCell& cells) const {
  for (ZavRfoObj* object : _Objects) {
    ZavRfoRibbon* ribbon = object ? object->CastToRibbon() : nullptr;
    if (!ribbon) continue;
    ZavListPtrZavFace faces;
    ribbon->GetFaces(faces);
    if (const ZavRfoBone* bone = ribbon->CastToBone()) {
      for (int i = 1; i <= bone->GetNbSupportRfoFacs1(); ++i) faces.Append(bone->GetSupportRfoFac1(i)->GetCell());
      for (int i = 1; i <= bone->GetNbSupportRfoFacs2(); ++i) faces.Append(bone->GetSupportRfoFac2(i)->GetCell());
    }
    // Neighbouring bones can share a support face, which must be extracted once.
    cells.AppendIfAbsent(faces);
  }
}

void ZavRfoPhoto::Extract() {
  Discard();
  const bool done = HoxTkCompatCtx().Run([&] {
    ZavListPtrZavCell cells;
    CollectCells(cells);
    if (cells.IsEmpty()) ThrowInvalidInput();
    _ResultBody = ZavfynBodyUtil::CreateBodyByExtract(cells, GetInputBody());
  });
  // The caller gets no status: failure shows as an anomaly and a null body, on which SaveAs does
  // nothing useful.
  if (!done || !_ResultBody) AddAnomaly();
}

void ZavRfoPhoto::SaveAs(const std::string& name) {
  if (!_ResultBody) return ZavHoxnull();
  _ResultBody->SetName(name);
  FYNTraceMessage1Run("photo " + name);
}
