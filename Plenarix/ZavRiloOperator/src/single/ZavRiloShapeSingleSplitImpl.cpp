/*
 * Splits a body with one or more blades. Blades are gathered in _Blades before the run; a check
 * against the mirror planes comes ahead of the removal of features. The run then sorts out blades
 * that have no effect, cuts with the others in one operator, and stores the faces on both sides of
 * a blade as persistent cells. GetSideDomains later reads these cells to find the parts of the
 * body on one side. Blades are counted from 1 throughout.
 */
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
  // A missing blade is an error of the caller and throws, also when it comes through the overload
  // that takes a plain body.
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
  // Without these services there are no mirror planes to compare with, so the check is skipped.
  if (!GetWumBaseServices()) return;
  const double resolution = GetFactory()->GetResolution();
  for (const ZavMathPlane* mirror : GetWumBaseServices()->GetMirrorPlanes())
    for (int i = 1; i <= _Blades.GetNbInputs(); ++i) {
      const ZavBody* blade = _Blades.GetExtrapolatedBlade(i, GetInputPersistentBody())->GetBody();
      ZavListPtrZavVertex vertices;
      blade->GetAllVertices(vertices);
      // The factor turns the signed distance round for the other side. With a resolution of 0.001,
      // vertices at 5 and -3 lie on both sides and the blade is refused; vertices at 5 and 0 lie
      // on one, as touching the mirror does not count.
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

// A cut has to go right through: a blade that ends inside has a border there, unless it ends at another one. Nothing is
// cut where the blade only lies on faces of the solid; walls between volumes part them.
bool Impl::CutsThrough(int i, ZavPersistentBody* body, const ZavListPtrZavFace& faces) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const ZavBody& solid = *body->GetBody();
  const auto meet =
      ZavCreateTopIntersect(GetFactory(), &data, body->GetBody(), _Blades.GetExtrapolatedBlade(i, body)->GetBody());
  ZavBody* cut = GetPersistentCellInfra()->RunTopOperatorWithoutCreatePersistentBody(meet.get());
  ZavListPtrZavEdge border;
  ZavListPtrZavFace common;
  // Where the operator yields no body, both lists stay empty, so the blade neither ends inside nor
  // cuts.
  if (cut) ZavRiloShapeUtilities::GetBorderEdgeList(cut, border), cut->GetAllFaces(common);

  // Looks at the extrapolated faces of the other blades, so that blades may end at each other and
  // still close the cut together.
  const auto isOnOther = [&](const ZavMathPoint& point) {
    ZavListPtrZavFace others;
    for (int j = 1; j <= _Blades.GetNbInputs(); ++j)
      if (j != i) _Blades.GetExtrapolatedBlade(j, body)->GetBody()->GetAllFaces(others);
    return std::ranges::any_of(others, [&](const ZavFace* face) { return face->Locate(point) <= 0; });
  };
  const auto endsInside = [&](const ZavEdge* edge) {
    // Tested at the middle of the edge. A border on the skin of the solid is where a complete cut
    // is expected to end, so it is not counted.
    return solid.Locate(edge->GetMiddlePoint()) < 0 && !isOnOther(edge->GetMiddlePoint());
  };
  const auto isInside = [&](const ZavFace* face, const ZavSurParam& at) {
    ZavMathVector normal;
    if (face->Locate(at) > 0 || !face->EvalNormal(at, normal)) return false;
    // Two resolutions off the face to each side, so 0.002 for a resolution of 0.001. Both points
    // must be in the solid: for a face that lies on the skin, one of them falls outside.
    const ZavMathVector step = normal * (2 * GetFactory()->GetResolution());
    const ZavMathPoint point = face->GetSurface()->EvalPoint(at);
    return solid.Locate(point + step) < 0 && solid.Locate(point - step) < 0;
  };
  // In some place: in another one, the blade may come near to the skin of the solid.
  const auto runsInside = [&](ZavFace* face) {
    const ZavSurParam inner = face->GetInnerParam();
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdgesFromFaces({face}, edges);
    // The inner point alone may happen to be near the skin, so points halfway to the middle of
    // each edge are tried as well. With the inner point at (2, 2) and an edge middle at (0, 4),
    // the point tested is (1, 3).
    return isInside(face, inner) || std::ranges::any_of(edges, [&](const ZavEdge* edge) {
             const ZavCrvLimits limits = edge->GetLimits();
             ZavSurParam at;
             return edge->GetParamOnFace(face, limits.GetMiddle(), at) &&
                    isInside(face,
                             {(at.GetParamU() + inner.GetParamU()) / 2, (at.GetParamV() + inner.GetParamV()) / 2});
           });
  };
  // Both answers are needed before the common body is removed, since the edges and faces in the
  // lists belong to it.
  const bool ends = std::ranges::any_of(border, endsInside), cuts = std::ranges::any_of(common, runsInside);
  if (cut) GetFactory()->Remove(cut);
  if (!ends) return cuts;
  GetPersistentCellInfra()->SetLastError("TopOpInDirectEditSplitOpe_ERR_8426", faces);
  ZAV_THROW(InvalidInternalData);
}

// Which blades cut the body. The others are named in a warning.
std::vector<int> Impl::FindEffectiveBlades(ZavPersistentBody* body) {
  std::vector<int> effective;
  ZavListPtrZavFace useless;
  for (int i = 1; i <= _Blades.GetNbInputs(); ++i) {
    ZavListPtrZavFace faces;
    _Blades.GetInputFaces(i, faces);
    // A body that is not volumic has no inside to test, so there a blade with faces counts as
    // effective at once. For a volume, CutsThrough decides and may throw.
    if (!faces.IsEmpty() && (!body->GetBody()->IsVolumic() || CutsThrough(i, body, faces)))
      effective.push_back(i);
    else
      _Blades.GetExtrapolatedBlade(i, body)->GetBody()->GetAllFaces(useless);
  }
  if (!useless.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningWithoutImpactLiveSplitOpe_WNG_8438", useless);
  return effective;
}

static ZavSplitSide SideOf(int type) {
  switch (type) {
    case ZavDynSplit_BothSides:
      return ZavSplitSide::Both;
    case ZavDynSplit_FirstSide:
      return ZavSplitSide::First;
    case ZavDynSplit_SecondSide:
      return ZavSplitSide::Second;
    default:
      // An unknown type throws instead of falling back to a side, which would keep the wrong part.
      ZAV_THROW(InvalidInputData);
  }
}

// Runs the chosen blades as tools of one operator. The list must not be empty, because the first
// blade creates the operator and the later ones are appended to it.
ZavPersistentBody* Impl::Cut(const std::vector<int>& blades, ZavPersistentBody* body) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavListPtrZavPersistentBody inputs{body};
  std::unique_ptr<ZavSplitBySkin> cut;
  for (const int i : blades) {
    ZavPersistentBody* blade = _Blades.GetExtrapolatedBlade(i, body);
    // The run gets the body first and then the blades in the order of the tools.
    inputs.Append(blade);
    const ZavSplitSide side = SideOf(_Blades.GetSplitType(i));
    if (cut) {
      cut->AppendTool(blade->GetBody(), side);
    } else {
      cut = ZavCreateSplitBySkin(GetFactory(), &data, body->GetBody(), blade->GetBody());
      cut->SetSide(side);
    }
  }
  ZavPersistentBody* result = infra.RunTopOperator(cut.get(), inputs, GetPersistentContext());
  if (!result) return nullptr;

  const auto identify = [&](const ZavListPtrZavFace& side) {
    ZavListPtrZavPersistentCell cells;
    infra.GetListOfPersistentCellsInContainer(ZavListPtrZavCell(side), result, cells);
    return cells;
  };
  bool isCut = false;
  for (int tool = 1; tool <= static_cast<int>(blades.size()); ++tool) {
    const ZavListPtrZavFace &first = cut->GetFirstSide(tool), &second = cut->GetSecondSide(tool);
    isCut |= !first.IsEmpty() || !second.IsEmpty();
    // Tools are numbered in the order of the list, which holds the numbers of the blades. For
    // blades 1 and 3, tool 2 is blades[1], so its sides are stored for blade 3.
    const int i = blades[tool - 1];
    // Sides are stored only where both parts are kept; the one-sided blades keep the empty cells
    // set at the start of the run.
    if (_Blades.GetSplitType(i) != ZavDynSplit_BothSides) continue;
    _Blades.SetFirstSideCells(i, identify(first));
    _Blades.SetSecondSideCells(i, identify(second));
  }
  // One tool with a face on either side is enough. If none has left any, the operator ran without
  // cutting and the input faces are reported.
  if (isCut) return result;
  ZavListPtrZavFace faces;
  _Blades.GetAllInputFaces(faces);
  infra.SetLastError("TopOpInDirectEditSplitOpe_ERR_8427", faces);
  ZAV_THROW(InvalidInternalData);
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  if (!body || !body->GetBody()) return ZavHoxnull(), 1;
  // The body may have changed with the removal, so the blades bring their input faces up to date
  // before they are tested against it.
  _Blades.UpdateInputFacesFromBlades(body);
  // Cleared for all blades, as one that has no effect this time would otherwise keep the sides of
  // the run before.
  for (int i = 1; i <= _Blades.GetNbInputs(); ++i) _Blades.SetFirstSideCells(i, {}), _Blades.SetSecondSideCells(i, {});
  // If no blade is effective, the body itself becomes the result and the run succeeds with the
  // warning given above.
  if (const std::vector<int> blades = FindEffectiveBlades(body); !blades.empty()) body = Cut(blades, body);
  _Blades.ResetProcessedFlags();
  SetResultBeforeRedoFeature(body);
  return body ? 0 : 1;
}

// Collects the faces stored for one side of the blades, then takes each domain that holds at least
// one of them. A domain that touches several blades is listed once.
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
  // The blades are inputs as well as the body, so they are added to what the base class lists.
  _Blades.GetAllBladePersistentBodies(bodies);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleSplit;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  // The split body is declared before the blades, and the base class adds its own objects last.
  AddInputBody(GetInputBody(), 33);
  ZavListPtrZavBody blades;
  _Blades.GetAllBladeBodies(blades);
  for (ZavBody* blade : blades) AddInputBody(blade);
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  // The blades follow the data of the base class in the stream, so a reader has to take them in
  // the same order.
  ZavWriteLiveInputs(stream, Inputs{_Blades.GetInputsToRecord()}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  ZavDumpBanner(output, 24, "#     SingleSplit         ");
  output << "\n";
  _Blades.Dump(output);
  output << "\n";
}
