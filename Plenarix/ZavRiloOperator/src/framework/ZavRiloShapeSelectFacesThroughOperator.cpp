#include "ZavRiloShapeSelectFacesThroughOperator.h"

#include "LibrarySwitches.h"
#include "ZavBody.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeSelectFaces.h"

// True when two of the faces look at each other across free space.
static bool FaceEachOther(const ZavBody& body, const ZavListPtrZavFace& faces) {
  struct Sight {
    ZavMathPoint from;
    ZavMathVector to;
  };
  std::vector<Sight> sights;
  for (const ZavFace* face : faces) {
    Sight one{face->GetInnerPoint(), {}};
    if (!body.GetOutwardNormal(face, face->GetInnerParam(), one.to)) continue;
    for (const Sight& other : sights)
      if ((other.from - one.from).Dot(one.to) > 0 && (one.from - other.from).Dot(other.to) > 0) return true;
    sights.push_back(one);
  }
  return false;
}

HRESULT ZavRiloShapeSelectFacesThroughOperator(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                               const ZavListPtrZavFace& faces, ZavListPtrZavFace& selected) {
  using Mode = ZavRiloShapeSelectFacePropagateMode;
  if (!configuration || !body || !body->GetLiveBody()) return E_FAIL;
  selected.RemoveAll();
  for (ZavFace* face : faces) {
    ZavListPtrZavFace form{face};
    for (const Mode mode : {Mode::Depression, Mode::Protrusion}) {
      ZavListPtrZavFace found;
      if (ZavRiloShapeSelectFaces(body, {face}, mode, found) != S_OK || found.Size() < 2) continue;
      // The larger part of a body is what forms stand on. Rounds beside a face make no pocket.
      if (2 * found.Size() > body->GetNbCells(2) || (mode == Mode::Depression && !FaceEachOther(*body, found)))
        continue;
      if (form.Size() == 1 || found.Size() < form.Size()) form = found;
    }
    selected.AppendIfAbsent(form);
  }
  return S_OK;
}

ZavListPtrZavFace ZavFurtherFacesOfForms(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                         const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace forms;
  if (LibrarySwitches::WQX_AdvancedStamp == 3)
    ZavRiloShapeSelectFacesThroughOperator(configuration, body, faces, forms);
  return forms.Difference(faces);
}
