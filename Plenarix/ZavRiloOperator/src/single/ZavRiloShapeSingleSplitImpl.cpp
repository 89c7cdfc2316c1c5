#include "ZavRiloShapeSingleSplitImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavMathPlane.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSplitBySkin.h"
#include "ZavTopIntersect.h"
#include "ZavWumBaseServices.h"

using Impl = ZavRiloShapeSingleSplitImpl;

Impl::ZavRiloShapeSingleSplitImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                  ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleCombineImpl(factory, bodies, configuration), _Blades(*GetInputBodyWithCheck(), this) {}

Impl::ZavRiloShapeSingleSplitImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                  ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleCombineImpl(factory, bodies, configuration, infra), _Blades(*GetInputBodyWithCheck(), this) {}

bool Impl::AppendSplitInputData(ZavPersistentBody* blade, const Modes& modes) {
  if (!blade) ZAV_THROW(InvalidInternalData);
  _Blades.ResetProcessedFlags();  // so that the last modes count
  return _Blades.AppendSplitInputData(blade, GetInputPersistentBody(), modes);
}

void Impl::AppendSplitInputData(const ZavListPtrZavFace&, ZavBody* blade, const Modes& modes) {
  AppendSplitInputData(blade ? GetPersistentCellInfra()->AppendInputBody(blade) : nullptr, modes);
}

// --- The run ----------------------------------------------------------------------------------------------------

// What a blade does on one side of a mirror, its image does on the other: where they cross, both would cut.
void Impl::CheckBeforeRemoveFeature() {
  if (!GetWumBaseServices()) return;
  const double resolution = GetFactory()->GetResolution();
  for (const ZavMathPlane* mirror : GetWumBaseServices()->GetMirrorPlanes())
    for (int i = 1; i <= _Blades.GetNbInputs(); ++i) {
      const ZavBody* blade = _Blades.GetExtrapolatedBlade(i, GetInputPersistentBody())->GetBody();
      ZavListPtrZavVertex vertices;
      blade->GetAllVertices(vertices);
      const auto isOn = [&](double side) {
        return std::any_of(vertices.begin(), vertices.end(), [&](const ZavVertex* vertex) {
          return side * mirror->SignedDistanceTo(vertex->GetPoint()) > resolution;
        });
      };
      if (!isOn(1) || !isOn(-1)) continue;
      ZavListPtrZavFace faces;
      blade->GetAllFaces(faces);
      GetPersistentCellInfra()->SetLastError("TopOpInLiveMirrorDirectEditSplitOpe_ERR_8440", faces);
      ZAV_THROW(InvalidInternalData);
    }
}

// A cut has to go right through: a blade that ends inside has a border there. Nothing is cut where the blade only lies
// on faces of the solid.
bool Impl::CutsThrough(ZavPersistentBody* blade, ZavPersistentBody* body, const ZavListPtrZavFace& faces) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto meet = ZavCreateTopIntersect(GetFactory(), &data, body->GetBody(), blade->GetBody());
  const ZavBody* cut = GetPersistentCellInfra()->RunTopOperatorWithoutCreatePersistentBody(meet.get());
  ZavListPtrZavEdge border;
  ZavListPtrZavFace common;
  if (cut) ZavRiloShapeUtilities::GetBorderEdgeList(cut, border), cut->GetAllFaces(common);
  const auto isInside = [&](const ZavMathPoint& point) { return body->GetBody()->Locate(point) < 0; };
  if (std::none_of(border.begin(), border.end(), [&](auto* edge) { return isInside(edge->GetMiddlePoint()); }))
    return std::any_of(common.begin(), common.end(), [&](auto* face) { return isInside(face->GetInnerPoint()); });
  GetPersistentCellInfra()->SetLastError("TopOpInDirectEditSplitOpe_ERR_8426", faces);
  ZAV_THROW(InvalidInternalData);
}

ZavPersistentBody* Impl::Cut(int i, ZavPersistentBody* body) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavPersistentBody* blade = _Blades.GetExtrapolatedBlade(i, body);
  ZavListPtrZavFace faces;
  _Blades.GetInputFaces(i, faces);
  if (faces.IsEmpty() || (body->GetBody()->IsVolumic() && !CutsThrough(blade, body, faces))) {
    ZavListPtrZavFace useless;
    blade->GetBody()->GetAllFaces(useless);
    GetLiveInfra().SetLastWarning("TopOpInWarningWithoutImpactLiveSplitOpe_WNG_8438", useless);
    return body;
  }

  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto cut = ZavCreateSplitBySkin(GetFactory(), &data, body->GetBody(), blade->GetBody());
  const int type = _Blades.GetSplitType(i);
  if (type < ZavDynSplit_BothSides || type > ZavDynSplit_SecondSide) ZAV_THROW(InvalidInputData);
  cut->SetSide(type == ZavDynSplit_BothSides   ? ZavSplitSide::Both
               : type == ZavDynSplit_FirstSide ? ZavSplitSide::First
                                               : ZavSplitSide::Second);
  ZavPersistentBody* result = infra.RunTopOperator(cut.get(), {body, blade}, GetPersistentContext());
  if (!result) return nullptr;
  if (cut->GetFirstSide().IsEmpty() && cut->GetSecondSide().IsEmpty()) {
    infra.SetLastError("TopOpInDirectEditSplitOpe_ERR_8427", faces);
    ZAV_THROW(InvalidInternalData);
  }
  const auto identify = [&](const ZavListPtrZavFace& side) {
    ZavListPtrZavPersistentCell cells;
    infra.GetListOfPersistentCellsInContainer(ZavListPtrZavCell(side), result, cells);
    return cells;
  };
  const bool both = type == ZavDynSplit_BothSides;
  _Blades.SetFirstSideCells(i, both ? identify(cut->GetFirstSide()) : ZavListPtrZavPersistentCell());
  _Blades.SetSecondSideCells(i, both ? identify(cut->GetSecondSide()) : ZavListPtrZavPersistentCell());
  return result;
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  if (!body || !body->GetBody()) return ZavHoxnull(), 1;
  _Blades.UpdateInputFacesFromBlades(body);
  for (int i = 1; i <= _Blades.GetNbInputs() && body; ++i) body = Cut(i, body);
  _Blades.ResetProcessedFlags();
  SetResultBeforeRedoFeature(body);
  return body ? 0 : 1;
}

void Impl::GetSideDomains(bool first, ZavPersistentBody* body, ZavListPtrZavDomain& domains) const {
  ZavListPtrZavFace faces;
  for (int i = 1; i <= _Blades.GetNbInputs(); ++i)
    first ? _Blades.GetFirstSideFaces(i, body, faces) : _Blades.GetSecondSideFaces(i, body, faces);
  ZavListPtrZavDomain all;
  body->GetBody()->GetDomains(2, 3, all);
  for (ZavDomain* domain : all) {
    ZavListPtrZavCell held;
    domain->GetCells(held, 2);
    if (!held.Intersection(ZavListPtrZavCell(faces)).IsEmpty()) domains.AppendIfAbsent(domain);
  }
}

void Impl::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  for (int i = 1; i <= _Blades.GetNbInputs(); ++i)
    for (ZavPersistentBody* blade : {_Blades.GetBladeBody(i), _Blades.GetStoredExtrapolatedBlade(i)})
      if (blade) bodies.AppendIfAbsent(blade);
  ZavRiloShapeSingleCombineImpl::GetPersistentBodiesNecessaryForNextRun(bodies);
}

void Impl::GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const {
  ZavRiloShapeSingleCombineImpl::GetLocalInputPersistentBodyList(bodies);
  _Blades.GetAllBladePersistentBodies(bodies);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleSplit;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavListPtrZavBody blades;
  _Blades.GetAllBladeBodies(blades);
  for (ZavBody* blade : blades) AddInputBody(blade);
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  ZavWriteLiveInputs(stream, Inputs{_Blades.GetInputsToRecord()}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  ZavDumpBanner(output, 24, "#     SingleSplit         ");
  output << "\n";
  _Blades.Dump(output);
  output << "\n";
}
