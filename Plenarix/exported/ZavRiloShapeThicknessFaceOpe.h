#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavMathStream;

// Offsets faces of a body, hollows it out, or makes a solid of a skin.
//
// An offset adds material when it is positive: planes move outwards, shafts become thicker, holes narrower. The faces
// beside them are extended or trimmed, fillets and chamfers between them keep their size, those picked alone get
// another one. A countersink is such a chamfer and gets wider with its hole, unless it was told to be none
// (ZavDeclarativeOperator.h). All of a hole goes with one half of it, and all instances of a pattern with one, if the
// body knows it (ZavManifoldEditor.h). A face between two volumes moves to where its own normal points: what one of them wins, the
// other one loses. Further faces picked with it change the same volume alike. An offset that leaves no sound body is
// refused: Run answers non-zero, there is no result, and the input is as it was. Other flat faces keep their place: a
// top that gets past the floor of a pocket leaves that standing out as a boss.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeThicknessFaceOpe(&factory, &data, body, {top}, 5);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeThicknessFaceOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeThicknessFaceOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeThicknessFaceOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // --- Offsets; the last value counts ---------------------------------------------------------------------------
  // Of the faces given at creation. After the first run: of all faces.
  void SetThicknessValue(const double& value);
  double GetThicknessValue() const;
  void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value);  // of further faces

  // --- Whole bodies: instead of offsets -------------------------------------------------------------------------
  // Hollows the body: the faces become openings; without any, a void remains inside. The wall fills what lies between
  // two distances from the old faces, measured inwards; negative ones lie outside. Its corners are sharp unless the
  // body's are round. Fillets smaller than the wall stay on the outside only. What is cut into an opening and ends
  // there, or stands on it, goes with it, with a warning, as nothing would hold its wall. Hollowed in direct editing,
  // it knows its wall: later edits of one side reach the other one, so that it stays as thick as it is, and are refused
  // where that cannot be. All of it gets another thickness by its value (ZavManifoldEditor). A side moves alone on a
  // body made anew from the shape, which knows nothing of the wall: ZavBodyOf(factory, ZavShapeOf(*body)).
  void SetShellValues(const double& value1, const double& value2);
  // Makes a solid between two offsets of a skin, measured along its normals. The faces say which skins; without any,
  // all. The last option has no effect: rims are as smooth as the skin's border.
  void SetThickSurfaceValues(const double& value1, const double& value2, unsigned char smoothRibbon = 0);

  // --- Up to a skin ---------------------------------------------------------------------------------------------
  // After the offset the skin takes the place of the faces. They stay where they are when it cannot. Default: none.
  void SetUpToSurface(ZavBody* skin);
  bool GetUpToSurfaceSuccess() const;  // of the last run, everywhere
};

std::unique_ptr<ZavRiloShapeThicknessFaceOpe> ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data, ZavBody* body,
                                                                                 const ZavListPtrZavFace& faces);
std::unique_ptr<ZavRiloShapeThicknessFaceOpe> ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data, ZavBody* body,
                                                                                 const ZavListPtrZavFace& faces,
                                                                                 const double& value);

// The same by references.
inline auto ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                               const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShapeThicknessFaceOpe(&factory, &data, &body, faces);
}
inline auto ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                               const ZavListPtrZavFace& faces, const double& value) {
  return ZavCreateRiloShapeThicknessFaceOpe(&factory, &data, &body, faces, value);
}

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeThicknessFaceOpe> ZavLoadRiloShapeThicknessFace(ZavMathStream& stream, double scale = 1);
