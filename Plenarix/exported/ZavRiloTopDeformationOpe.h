#pragma once
#include <memory>

#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavTopDeformation.h"

class ZavRiloInfra;

// What both operators below offer. Options count from the next run on.
template <class Base>
class ZavDeformationFront : public Base {
 public:
  using Base::Base;

  // --- How the body follows its map -----------------------------------------------------------------------------
  void SetGeometricalApply(ZavFDFGeoApplyType type);          // default: planes and round faces remain where they can
  void SetApproxStrategy(const ZavApproxStrategy* strategy);  // default, and for null: within the factory's resolution
  void SetProgressBarAuthorized(bool authorized);             // tells how far it has got face by face. Default: off
  void SetWarningForNewGap();                                 // warns of edges at which the faces came apart
  // Faces of the body that move without changing their form; the faces around them take that over smoothly. Each domain
  // of the zone goes its own way unless they go together. Answers 0.
  int SetSubBodiesToMove(ZavBody* rigidZone, bool together = false);

  // --- How well it did ------------------------------------------------------------------------------------------
  // How far apart the faces of an edge lie, and by which angle they turn there: on the result, or as it was before. The
  // edge may be one of the input. 0; 1 when there is no answer, as for edges with one face.
  int G0MaxError(ZavEdge* edge, double& error, bool before = false) const;
  int G1MaxError(ZavEdge* edge, double& error, bool before = false) const;
  // Edges of the result at which faces came apart, or are no longer smooth. Appended; 0.
  int GetOpenEdges(ZavListPtrZavEdge& edges) const;
  int GetSharpEdges(ZavListPtrZavEdge& edges) const;
  // Domains of the rigid zone that are not in the result as a whole; and those that run on smoothly into the faces
  // around them. The journal, when given, learns what became of their faces.
  ZavListPtrZavBody GetNotKeptRigidZones(ZavHoxJournalList* journal = nullptr) const;
  ZavListPtrZavBody GetRigidZonesWithSmoothCommonEdges(ZavHoxJournalList* journal = nullptr) const;

  void* GetImplForTests() const { return this->GetLiveImplementation(); }
};

// Deforms whole bodies: every point goes where a map says, and every face and edge stays the same one. In direct
// editing features stay as the map leaves them; on other bodies, and beside a rigid zone, fillets come off before and
// are built anew afterwards. Without a map the run is refused, and so are maps that fold the body. Records keep smooth
// maps; a run with another one can be recorded, but not repeated.
//
//   struct Widening : ZavSpaceDeformationTopoMap { ZavMathPoint Map(const ZavMathPoint& point) const override; };
//
//   const Widening map;
//   auto deform = ZavCreateRiloTopDeformationOpe(&factory, &data, body, &map);
//   deform->SetProgressBarAuthorized(true);
//   if (deform->Run() == 0) result = deform->GetResult();
class ZavRiloTopDeformationOpe : public ZavDeformationFront<ZavRiloShapeModifyFaceFront<ZavRiloTopDeformationOpe>> {
 public:
  static constexpr const char* Name = "ZavRiloTopDeformationOpe";
  using ZavDeformationFront::ZavDeformationFront;
  static const ZavString& GetDefaultOperatorId();
};

// The map stays the caller's and must outlive the runs.
std::unique_ptr<ZavRiloTopDeformationOpe> ZavCreateRiloTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body,
                                                                         const ZavSpaceDeformationTopoMap* map);
std::unique_ptr<ZavRiloTopDeformationOpe> ZavCreateRiloTopDeformationOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavSpaceDeformationMapDefine* definition);
template <class Map>  // either of them
auto ZavCreateRiloTopDeformationOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const Map* map) {
  return ZavCreateRiloTopDeformationOpe(&factory, &data, &body, map);
}
std::unique_ptr<ZavRiloTopDeformationOpe> ZavLoadRiloShapeTopDeformation(ZavMathStream& stream, double scale = 1);

// The same for one domain; callers with whole bodies use the operator above.
class ZavRiloSingleTopDeformationOpe : public ZavDeformationFront<ZavRiloShapeOperator> {
 public:
  using ZavDeformationFront::ZavDeformationFront;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }
};

std::unique_ptr<ZavRiloSingleTopDeformationOpe> ZavCreateRiloSingleTopDeformationOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavSpaceDeformationTopoMap* map);
inline auto ZavCreateRiloSingleTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                 const ZavSpaceDeformationMapDefine* definition) {
  return ZavCreateRiloSingleTopDeformationOpe(factory, data, body, definition ? definition->GetTopoMap() : nullptr);
}
template <class Map>  // either of them
auto ZavCreateRiloSingleTopDeformationOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                          const Map* map) {
  return ZavCreateRiloSingleTopDeformationOpe(&factory, &data, &body, map);
}
std::unique_ptr<ZavRiloSingleTopDeformationOpe> ZavCreateRiloSingleTopDeformationOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavSpaceDeformationTopoMap* map,
    ZavRiloInfra* infra);
