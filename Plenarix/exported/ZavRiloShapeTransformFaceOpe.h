#pragma once
#include <memory>

#include "ZavMathTransformation.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynRevolPrismData.h"

class ZavMathStream;
class ZavRiloInfra;

// Moves faces of a body. The fillets, chamfers and other features around them are taken off before and put back
// afterwards, with their values; the faces around the moved ones are extended or trimmed. What happens to one instance
// of a pattern that the body knows (ZavManifoldEditor.h), or beside a plane of symmetry, happens to its like as well. A
// move that leaves no sound solid is refused: Run answers non-zero, and the input is as it was. Every body stays in the
// caller's factory. Other flat faces keep their place: a top that gets past the floor of a pocket leaves that standing
// out as a boss. Move the floor with it to keep the pocket.
//
//   const ZavTopData data;
//   const ZavMathTransformation move(ZavMathVector(10, 0, 0));
//   auto op = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, body, {face}, move);
//   if (op->Run() == 0) result = op->GetResult();
//   data.GetJournal()->FindLasts(face, images);
class ZavRiloShapeTransformFaceOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeTransformFaceOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeTransformFaceOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // The next run starts from the input again.
  void SetMathTransformation(const ZavMathTransformation& transformation);
  void GetMathTransformation(ZavMathTransformation& transformation) const;
  // Other faces of the body, each list its own way.
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation);

  // The skin takes the place of the faces.
  void AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin);

  // --- Copies ---------------------------------------------------------------------------------------------------
  // The faces stay; the hole, the pocket or the boss that they form appears again `count` times, each one step of the
  // move farther on. Default: none.
  void SetNbDuplicatedInstances(int count, bool drepPattern);
  ZavRiloShapeDRepPatternLevel GetDRepPatternLevel() const;  // after a run

  // --- Filling the gap behind the faces, while the ones around them stay; needs a mode, given at creation -------
  void SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body);  // straight ways only; null clears it
  void SetRevolModeAngle(double angle);                       // radians. Default: the angle of the move
  void SetRevolParam(double angle, const ZavMathAxis& axis);  // around its third direction. Default: that of the move
  // The same again on the other side of the plane. Default: no.
  HRESULT SetBothSideParam(bool bothSides, const ZavMathPlane& plane);
  // The new sides lean inwards, or outwards, by an angle in radians, against the way or a direction. The face keeps its
  // size where it starts, or where it gets to. Only for drafted extrudes. Default: upright sides.
  void SetExtrudeDraftParam(double angle, bool outwards, bool fromEnd, const ZavMathDirection* direction = nullptr);
  void SetKeepInitialFaces(bool keep);         // new faces stay apart from old ones that they continue. Default: no
  void SetRequireVolumicResult(bool require);  // faces of a skin become the solid that they pass over. Default: no
  void SetKeepDanglingFaces(bool keep);        // with the rest of the skin beside it. Default: no

  // --- Putting a body onto another one --------------------------------------------------------------------------
  void SetTryToCloseForPasteMode(bool close);  // skins are closed first. Default: yes

  // After a run: the domains of the result that hold what was moved, copied or pasted.
  void ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const;
};

std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavCreateRiloShapeTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);
inline auto ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                               const ZavListPtrZavFace& faces,
                                               const ZavMathTransformation& transformation,
                                               ZavRiloShapeRevolPrismMode mode) {
  return ZavCreateRiloShapeTransformFaceOpe(&factory, &data, &body, faces, transformation, mode);
}
std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavCreateRiloShapeTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, ZavRiloInfra& infra,
    ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);

// Puts a whole body onto a fixed one: 0 as it fits, 1 as a pocket, 2 as a boss, 3 beside it. Without fixed body it only
// moves.
std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavCreateRiloShapeTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* fixedBody,
    const ZavMathTransformation& transformation, int pasteType);
// Copies a whole body to another place; the journal names every cell as a copy.
std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavCreateRiloShapeTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavMathTransformation& transformation);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavLoadRiloShapeTransformFace(ZavMathStream& stream, double scale = 1);
