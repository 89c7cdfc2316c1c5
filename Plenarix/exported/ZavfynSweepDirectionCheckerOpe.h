#pragma once
#include "ZavfynAPSweepableBody.h"
#include "ZavfynAnalysisOpe.h"

class ZavfynSweepDirectionCheckerImpl;

// Lets the volumes of a partition agree on their sweep directions: a mesh cannot end on a face that a neighbour sweeps
// along, or that the neighbour's own mesh can only end on. Directions that do so are taken out, until none is left. The
// given volumes stay as they are.
//
//   auto checker = ZavCreatefynSweepDirectionCheckerOpe(&factory, topData, *body, volumes);
//   checker->Run();
//   for (const auto& volume : checker->GetOutputSweepableBodyList())
//     if (!volume->HasSweepDirection()) ...
class ZavfynSweepDirectionCheckerOpe : public ZavfynAnalysisFront<ZavfynSweepDirectionCheckerImpl> {
 public:
  using Volumes = std::vector<std::unique_ptr<ZavfynAPSweepableBody>>;

  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  static const ZavString& GetDefaultOperatorId();

  void SetSweepableBodies(const ZavListPtrZavfynAPSweepableBody& volumes);
  // Appends the faces across which a volume lost its last direction.
  void GetInconsistentInterfaceList(ZavListPtrZavFace& faces) const;
  Volumes GetOutputSweepableBodyList();  // with their neighbours; empty when called again
  // The same, appended to a list whose owner deletes them; the faces between them, each once, live as long as they do.
  void GetOutputSweepableBodyList(ZavListPtrZavfynAPSweepableBody& bodies,
                                  ZavListPtr<ZavfynAPSweepableBodiesInterface>* interfaces = nullptr);

  // Whether some volume would be left without direction if these volumes kept only the given ones. Volumes that this
  // concerns are added, each with what it would keep; the directions themselves stay.
  using DirectionTable = ZavHoxHashTableWithAssoc<ZavfynAPSweepableBody, ZavListPtrZavfynAPSweepDirection>;
  static bool CheckDirectionTable(DirectionTable& table);
};

std::unique_ptr<ZavfynSweepDirectionCheckerOpe> ZavCreatefynSweepDirectionCheckerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavfynAPSweepableBody& volumes);
std::unique_ptr<ZavfynSweepDirectionCheckerOpe> ZavCreatefynSweepDirectionCheckerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body, ZavPersistentCellInfra& infra,
    const ZavListPtrZavfynAPSweepableBody& volumes);
std::unique_ptr<ZavfynSweepDirectionCheckerOpe> ZavLoadfynSweepDirectionChecker(ZavMathStream& stream);
