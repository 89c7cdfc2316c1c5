#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavMathPlane.h"
#include "ZavPlane.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavRiloInfra;

// Leans walls of a body, flat or bent, so that it leaves its mould: each turns about its line in a neutral element,
// which stays where it is: the faces or edges on which it stands, or a plane. Angles are radians, from the pulling
// direction; a positive one takes material away on the side that the direction points to. A face that leans already
// gets the new angle, and 0 puts it upright.
//
// Fillets and chamfers beside the faces or among them come back with their sizes; rounds that are to become cones are
// none (ZavDeclarativeOperator::IsNotAFillet). Instances of a pattern lean together. A face that touches nothing neutral
// is refused: Run answers non-zero, there is no result, and the input is as it was.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeDraftFaceOpe(&factory, &data, body, {side}, 3 * ZavDegreeToRadian);
//   op->SetNeutral({ground});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeDraftFaceOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeDraftFaceOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeDraftFaceOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  int RunOperator() override;  // of several faces, a refusal names those that cannot lean even alone
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // --- The faces given at creation; the last values count -------------------------------------------------------
  void SetAngle(double angle);
  void SetPullDir(const ZavMathDirection& direction);  // default: across the neutral element, to where the faces lie
  void SetNeutral(const ZavListPtrZavFace& faces);     // each takes the place of the others
  void SetNeutral(const ZavMathPlane& plane);          // then nothing leans beyond a plane of symmetry
  void SetNeutralWire(const ZavListPtrZavEdge& edges);

  // --- Further drafts, each with faces and values of its own ----------------------------------------------------
  // For faces that have one already, it takes over the values. Without others than neutral faces, those around lean.
  // The last option has no effect.
  void AppendInputDomain(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                         const ZavListPtrZavFace& neutralFaces, unsigned char option = 1);
  void AppendInputDomain(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                         const ZavListPtrZavEdge& neutralWire, unsigned char option = 1);
  void AppendInputDomain(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                         const ZavMathPlane& neutralPlane, unsigned char option = 1);
  // The same with the surface that lies in the plane, and with the body that holds the edges, which has to be the
  // edited one. Both may be null.
  void AppendInputDomainExt(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                            const ZavMathPlane& neutralPlane, const ZavPlane* surface, unsigned char option = 1);
  void AppendInputDomainExt(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                            const ZavListPtrZavEdge& neutralWire, const ZavBody* wireBody, unsigned char option = 1);
  // New values for the only draft there is; throws when there are several.
  void SetSingleInputDomain(const ZavMathDirection& direction, const double& angle);

  // Walls that run on smoothly from the faces, as around a slot with round ends, lean along where these cannot lean
  // alone. Off: they stay, and such a draft is refused. Default: on.
  void SetInitialFacePropag(unsigned char propagate);
  // The drafts end at a skin or at the border of a solid: the body leans only where its normals point to, or for a
  // negative side where they do not, and a step lies between. With `grows`, a skin goes on until it leaves the body;
  // else it has to go right through. Several leave what all of them do. Null is ignored.
  void AddLimiting(ZavBody* body, short side, unsigned char grows);
};

std::unique_ptr<ZavRiloShapeDraftFaceOpe> ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body);
std::unique_ptr<ZavRiloShapeDraftFaceOpe> ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body, const ZavListPtrZavFace& faces,
                                                                         const double& angle);
// On a body of a larger edit.
std::unique_ptr<ZavRiloShapeDraftFaceOpe> ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavPersistentBody* body, ZavRiloInfra& infra);

// The same by references.
inline auto ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body) {
  return ZavCreateRiloShapeDraftFaceOpe(&factory, &data, &body);
}
inline auto ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                           const ZavListPtrZavFace& faces, const double& angle) {
  return ZavCreateRiloShapeDraftFaceOpe(&factory, &data, &body, faces, angle);
}

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeDraftFaceOpe> ZavLoadRiloShapeDraftFace(ZavMathStream& stream, double scale = 1);
