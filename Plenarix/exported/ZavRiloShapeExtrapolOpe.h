#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// Extends skins beyond their borders and wires beyond their ends, or makes them shorter. The surfaces and curves go on
// as they are, and corners stay sharp.
//
// Refused are bodies with volumes, edges that are no border, and surfaces that end before the length is reached: Run
// answers non-zero then, and there is no result.
//
//   auto op = ZavCreateRiloShapeExtrapolOpe(&factory, &topData, skin);
//   op->AppendCell(borderEdge, 10);
//   op->AppendEdge(otherBorderEdge, target);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeExtrapolOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeExtrapolOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeExtrapolOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // Border edges of skins and ends of wires; a negative length makes them shorter. What comes again, alone or in another
  // list, gets the new length or target.
  void AppendCell(const ZavListPtrZavCell& cells, double length);
  void AppendCell(ZavCell* cell, double length);
  // Border edges move until the skin meets the target, which has to stop all of them.
  void AppendEdge(const ZavListPtrZavEdge& edges, ZavBody* target);
  void AppendEdge(ZavEdge* edge, ZavBody* target);

  // 1 (default): border edges that run on smoothly from a selected one move with it. 0: only the selected ones.
  void SetPropagationMode(short mode);
  // 2 (default): free-form surfaces and curves go on with the same curvature. 1: tangent.
  void SetContinuityMode(short mode);
  // On (default): a skin that runs through itself gets an edge there, which its faces share. Off: previews
  // leave it as it is.
  void SolveAutoIntersections(bool solve);
  // 0 (default): what is gained ends along the border edges beside it. Others: square to the old border.
  void SetNormalExtrapolation(short mode);
  // What becomes of skins that others are extended up to. 0 (default): they stay as they are. 1: the skin goes on along
  // the part of them that its normals point to, and both are one. 2: along the other part. Solids are refused then.
  void SetTargetBodiesTrimmingMode(short mode);

  // Takes over what another extension recorded, for who has opened the header of that record himself. The numbers play
  // no part.
  void ReadInput(ZavMathStream& stream, int, short);
};

std::unique_ptr<ZavRiloShapeExtrapolOpe> ZavCreateRiloShapeExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body);

// The same by references.
inline auto ZavCreateRiloShapeExtrapolOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body) {
  return ZavCreateRiloShapeExtrapolOpe(&factory, &data, &body);
}

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeExtrapolOpe> ZavLoadRiloShapeExtrapol(ZavMathStream& stream, double scale = 1);
