/*
 * Moves plane faces across several domains by giving each domain that has some a FaceMover. The
 * operator passes faces and vector to its implementation, which sorts the faces by body and builds
 * the sons; `sons` counts those really made.
 */
#pragma once
// The smallest edit of whole bodies.

#include "FaceMover.h"
#include "Solids.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// Moves the selected plane faces of whole bodies, each domain by an operator of its own.
class BodyFaceMoverImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;
  int GetNbInput() const override { return 1; }
  ZavMathVector move;
  int sons = 0;

 protected:
  void CreateSingleOperators() override {
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
      ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
      ZavListPtrZavFace faces;
      GetLocalListOfFacesToModify(part, faces);
      std::unique_ptr<FaceMover> son;
      if (!faces.IsEmpty()) {
        son = std::make_unique<FaceMover>(GetFactory(), CreateTopDataForSon(), GetSingleInputPBodyWithLiveCheck(i),
                                          faces, move, GetLiveInfra());
        ++sons;
      }
      // A domain without selected faces hands over a null son here, so the call is made once for
      // each domain.
      AppendInteface(std::move(son), part);
    }
  }
};

class BodyFaceMover : public ZavRiloShapeModifyFaceOperator {
 public:
  BodyFaceMover(Scene& scene, ZavBody* body, const ZavListPtrZavFace& faces, const ZavMathVector& move)
      : ZavRiloShapeModifyFaceOperator(
            &scene.factory, scene.topData,
            std::make_unique<BodyFaceMoverImpl>(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration)),
        impl(static_cast<BodyFaceMoverImpl&>(*GetLiveImplementation())) {
    // The sons are built from faces and move, so both must be set before the operator runs.
    impl.SetInputFacesToModify(faces);
    impl.move = move;
    SetDRepBehavior(&scene.behavior);
  }
  // Refers to the implementation that the base holds; not to be used after this operator is gone.
  BodyFaceMoverImpl& impl;
};
