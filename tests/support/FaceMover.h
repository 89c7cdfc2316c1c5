/*
 * Shifts selected plane faces of one body by replacing their surfaces with translated planes.
 * FaceMover passes the vector to its implementation; on a run, that builds the replacing operator
 * in CreateMove, runs it through the persistent cell infrastructure and stores the body that comes
 * out.
 */
#pragma once
// The smallest edit of one domain: moves the selected plane faces.

#include "ZavGeoFactory.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeOperator.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavfynSingleModifyFaceContext.h"

class FaceMoverImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  FaceMoverImpl(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavFace& faces,
                ZavSoftwareConfiguration* configuration)
      : ZavRiloShapeSingleModifyFaceImpl(factory, ZavListPtrZavBody{body}, configuration) {
    SetInputFacesToModify(faces);
  }
  // For a body that is persistent already: it works in the caller's infrastructure.
  FaceMoverImpl(ZavGeoFactory* factory, ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
      : ZavRiloShapeSingleModifyFaceImpl(factory, ZavListPtrZavPersistentBody{body}, configuration, infra) {
    SetInputFacesToModify(faces);
  }
  ZavMathVector move;

 protected:
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override {
    ZavPersistentBody* from = GetInputPersistentBodyAfterRemove();
    const std::unique_ptr<ZavTopFaceReplaceSurface> op = CreateMove(from);
    SetResultBeforeRedoFeature(GetPersistentCellInfra()->RunTopOperator(op.get(), {from}, &GetSingleModifyContext()));
    // 0 means success, 1 that no body came out.
    return GetResultBeforeRedoFeature() ? 0 : 1;
  }

 private:
  std::unique_ptr<ZavTopFaceReplaceSurface> CreateMove(ZavPersistentBody* from) {
    // The journal is a member and outlasts a run, so entries of an earlier one must go first.
    _Journal.RemoveAll();
    const ZavTopData data(GetSoftwareConfiguration(), &_Journal);
    auto op = ZavCreateFaceReplaceSurfaceOperator(GetFactory(), &data, from->GetBody());
    ZavListPtrZavFace faces;
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(GetPersistentFacesToModify(), from, faces);
    for (ZavFace* face : faces) {
      ZavMathPlane plane;
      // A selected face that is not plane ends the run with an exception.
      if (!face->GetSurface()->GetPlane(plane)) ZAV_THROW(InvalidInputData);
      // Only the part along the normal shows: the plane x = 100 moved by (5, 3, 0) becomes x =
      // 105.
      plane.Translate(move);
      op->Append(face, GetFactory()->CreatePlane(plane));
    }
    return op;
  }
  ZavHoxJournalList _Journal;
};

// With its front; `impl` stays valid as long as it lives. A persistent body needs its infrastructure as last argument.
class FaceMover : public ZavRiloShapeOperator {
 public:
  template <class Body, class... Infra>
  FaceMover(ZavGeoFactory* factory, const ZavTopData& data, Body* body, const ZavListPtrZavFace& faces,
            const ZavMathVector& move, Infra&... infra)
      : ZavRiloShapeOperator(
            factory, data,
            std::make_unique<FaceMoverImpl>(factory, body, faces, data.GetSoftwareConfiguration(), infra...)),
        impl(static_cast<FaceMoverImpl&>(*GetLiveImplementation())) {
    // CreateMove reads the vector during the run, so later changes through `impl` count only if
    // made before it.
    impl.move = move;
  }
  FaceMoverImpl& impl;
};
