/*
 * Splits a body with blades: it gathers the blades and their modes, passes them to single split
 * sons made for the parts of the body, and names the untouched parts that are to be dropped
 * afterwards. The blades, the faces they cut and their modes sit in _Blades under indices from 1,
 * which nearly all methods here share. Blades can be added by the caller or as images when the
 * body has mirrors or patterns. The domains on either side are not stored here but asked from the
 * sons, so they exist once there is a result.
 */
#include "ZavRiloShapeSplitImpl.h"

#include <algorithm>
#include <optional>

#include "OperatorIdentifiers.h"
#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavHoxOutput.h"
#include "ZavMathBox.h"
#include "ZavMathPlane.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleSplitOpe.h"

using Impl = ZavRiloShapeSplitImpl;

Impl::ZavRiloShapeSplitImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                            ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration), _Blades(*GetInputBodyWithCheck(), this) {}

// --- Blades -----------------------------------------------------------------------------------------------------

bool Impl::AppendSplitInputData(ZavPersistentBody* blade, const Modes& modes, const ZavListPtrZavFace& faces) {
  if (!blade) ZAV_THROW(InvalidInternalData);
  _Blades.ResetProcessedFlags();  // so that the last modes count
  // The definition of the input bodies lists the blades, so an earlier one no longer covers them
  // all.
  SetFullyDefinedForInputAndOutputObjects(false);
  return _Blades.AppendSplitInputData(blade, GetInputPersistentBody(), modes, faces);
}

// A plain body is first appended to the cell infra to get its persistent body. A null blade is
// passed on as null, so the other overload throws for it.
void Impl::AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade, const Modes& modes) {
  AppendSplitInputData(blade ? GetPersistentCellInfra()->AppendInputBody(blade) : nullptr, modes, faces);
}

// Replaces the content of the list and does not add to it.
void Impl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  _Blades.GetInputFaces(i, faces);
  cells = ZavListPtrZavCell(faces);
}

// The faces that blades cut tell which patterns they meet. Whatever was selected on further bodies: these are cut as a
// whole.
void Impl::FillSpecificInputDataWithCellManifoldData() {
  if (!IsNonManifold()) _Blades.GetAllInputFaces(_FacesToModify);
  ZavListPtrZavBody others;
  std::vector<ZavListPtrZavCell> selected;
  GetSelectionOnOtherBodies(others, selected);
  // The list counts from 1 and the vector from 0, so body 2 goes with selected[1]. A body with an
  // empty selection is skipped.
  for (int i = 1; i <= others.Size(); ++i)
    if (!selected[i - 1].IsEmpty()) _Blades.AppendFacesCutIn(GetEditedBody(others[i]));
}

// A blade that cuts what has images has one itself: beyond a mirror always, as none reaches across, and in a pattern
// where it cuts nothing but one instance.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (navigator.IsOffsetNavigator()) return false;  // a blade cuts both sides of a wall
  ZavListPtrZavCell cells, images;
  GetInputCells(i, cells);
  // Example for a pattern: a blade that cuts face F1 gets the images F2 and F3 and is replicated
  // for them. If it cuts all three and their images are these same faces, nothing is left after
  // the removal and no image blade is made. For a mirror the cut cells are not removed, so a face
  // that is its own image still counts.
  const bool hasAll = navigator.ReplicateCells(cells, images);
  if (!navigator.IsMirror()) images.Remove(cells);
  if (!navigator.IsMirror() && !hasAll) return false;
  ZavPersistentBody* image =
      images.IsEmpty() ? nullptr : navigator.ReplicatePersistentBody(_Blades.GetBladeBody(i), cells);
  if (!image) return false;
  StoreImagesOnOtherBodies(images);
  // Collects the bodies that own the images, each once. The new blade takes over the three modes
  // of the blade it comes from.
  Bodies bodies;
  for (const ZavCell* cell : images)
    bodies.AppendIfAbsent(GetPersistentCellInfra()->GetPersistentBodyFromBody(GetInputBodyFromInputCell(cell)));
  return _Blades.AppendImage(image, bodies,
                             {_Blades.GetSplitType(i), _Blades.GetSelectionMode(i), _Blades.GetExtrapolationMode(i)});
}

void Impl::GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const {
  // The stored extrapolated blade may be missing, hence the test for null. A blade used by several
  // inputs is listed once.
  for (int i = 1; i <= GetNbInput(); ++i)
    for (ZavPersistentBody* blade : {_Blades.GetBladeBody(i), _Blades.GetStoredExtrapolatedBlade(i)})
      if (blade) bodies.AppendIfAbsent(blade);
  ZavRiloShapeInputsImpl::GetPersistentBodiesNecessaryForNextRun(bodies);
}

// Pieces that lie side by side touch all over.
void Impl::GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  ZavRiloShapeInputsImpl::GetParametersForDynFilteringOfAnomalies(anomalies);
  // Without an anomalies object the loop ends before its first step.
  for (int i = 1; anomalies && i <= GetNbInput(); ++i)
    if (_Blades.GetSplitType(i) == ZavDynSplit_BothSides) anomalies->AllowPreviewAnomalies();
}

// --- One cut for each domain ------------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleSplitOpe(GetFactory(), &data, part, &GetLiveInfra());
}

// Those that cut no face of the body reach no son. A wire has none.
int Impl::RunAllPassSpecificPart() {
  // A highest dimension of 1 means a wire, which has no faces to cut. The error is set before the
  // throw so that the caller finds the reason in the infra.
  if (GetInputBody()->GetHighestDimension() == 1) {
    GetLiveInfra().SetLastError("TopOpIntInvalidInput", {});
    ZAV_THROW(InvalidInputData);
  }
  ZavListPtrZavFace useless;
  for (int i = 1; i <= GetNbInput(); ++i) {
    ZavListPtrZavFace cut, own;
    _Blades.GetInputFaces(i, cut);
    // From here on the blade cuts no face of the body. In a volumic body a negative location of
    // one of its faces' inner points refuses the whole run; otherwise its faces are kept for the
    // warning.
    if (!cut.IsEmpty()) continue;
    _Blades.GetBladeBody(i)->GetBody()->GetAllFaces(own);
    for (const ZavFace* face : own)
      if (GetInputBody()->IsVolumic() && GetInputBody()->Locate(face->GetInnerPoint()) < 0) {
        GetLiveInfra().SetLastError("TopOpInDirectEditSplitOpe_ERR_8426", own);
        ZAV_THROW(InvalidInputData);
      }
    useless.Append(own);
  }
  // One warning for all such blades together, given after the loop so that an error on a later
  // blade comes first. The run goes on.
  if (!useless.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningWithoutImpactLiveSplitOpe_WNG_8438", useless);
  return 0;
}

// The cells are not passed on: the son gets the blade and its modes without a list of faces.
void Impl::HandOver(int i, const ZavListPtrZavCell&, ZavRiloShapeOperator& son) {
  son.CastToSingleSplitOpe()->AppendSplitInputData(
      _Blades.GetBladeBody(i), {_Blades.GetSplitType(i), _Blades.GetSelectionMode(i), _Blades.GetExtrapolationMode(i)});
}

void Impl::GetSideDomains(bool first, ZavListPtrZavDomain& domains) const {
  ZavPersistentBody* result = GetResultPersistentBody();
  // Without a result the loop does not start and the list stays as it was. Indices that have no
  // son are skipped.
  for (int i = 1; i <= GetNbSingleInputPBodies() && result; ++i)
    if (ZavRiloShapeOperator* son = GetSingleOperator(i))
      son->CastToSingleSplitOpe()->GetImpl()->GetSideDomains(first, result, domains);
}

// The plane that all faces of a blade lie in, its normal on their side.
static std::optional<ZavMathPlane> PlaneOf(const ZavBody& blade, double tolerance) {
  // Gives nothing for a blade without faces, with a face that is not planar, or with faces that do
  // not share one plane and one direction.
  ZavListPtrZavFace faces;
  blade.GetAllFaces(faces);
  std::optional<ZavMathPlane> common;
  for (const ZavFace* face : faces) {
    ZavMathPlane plane;
    ZavMathVector normal;
    if (!face->GetSurface()->GetPlane(plane) ||
        !blade.GetOutwardNormal(face, face->GetSurface()->GetLimits().GetMiddle(), normal))
      return {};
    // Turned to the outward side, so that two faces in the same plane that look opposite ways fail
    // the test below with a product near -1.
    if (normal.Dot(plane.GetNormal()) < 0) plane.ReverseNormal();
    if (!common) common = plane;
    // For unit normals, 1 - 1e-9 allows an angle of about 4.5e-5 radians, as the cosine falls
    // short of 1 by half the square of the angle.
    if (common->DistanceTo(plane.GetOrigin()) > tolerance || common->GetNormal().Dot(plane.GetNormal()) < 1 - 1e-9)
      return {};
  }
  return common;
}

// Whether all that a part is made of is still there.
static bool IsWhole(const ZavBody& before, const ZavBody& after) {
  // Compares the volumes of a volumic body and the faces of any other. Contains asks for the very
  // same cells, so one that has been replaced is enough to make the part count as cut. A body
  // without such cells counts as whole.
  ZavListPtrZavCell cells;
  before.GetAllCells(before.IsVolumic() ? 3 : 2, cells);
  return std::ranges::all_of(cells, [&](const ZavCell* cell) { return after.Contains(cell); });
}

// Domains that no blade cuts, though it may touch them: a flat one tells on which side they lie.
void Impl::GetPersistentBodiesToRemove(const Bodies& inputs, const Bodies& outputs, Bodies& removed) const {
  Bodies untouched;
  // Inputs and outputs belong together by index. A part with no output has nothing left to remove.
  for (int i = 1; i <= inputs.Size(); ++i)
    if (outputs[i] && IsWhole(*inputs[i]->GetBody(), *outputs[i]->GetBody())) untouched.Append(outputs[i]);
  const double resolution = GetFactory()->GetResolution();
  for (int i = 1; i <= GetNbInput(); ++i) {
    if (_Blades.GetSelectionMode(i) == ZavDynSelection_CutDomains) {
      // This mode drops all untouched parts, wherever they lie.
      removed.AppendIfAbsent(untouched);
      continue;
    }
    const std::optional<ZavMathPlane> plane = PlaneOf(*_Blades.GetBladeBody(i)->GetBody(), resolution);
    const int type = _Blades.GetSplitType(i);
    // Without a common plane there is no side to tell, and a split that keeps both sides drops
    // nothing.
    if (!plane || type == ZavDynSplit_BothSides) continue;
    for (ZavPersistentBody* part : untouched) {
      const double above = plane->SignedDistanceTo(part->GetBody()->GetBoundingBox().GetBoxCenter());
      // With a resolution of 0.001 and the first side kept, a box center at -5 is removed and one
      // at 5 stays; for the other side it is the reverse. A center on the plane is removed in both
      // cases. Since the loop covers all blades, a part stays if none of them drops it.
      if ((type == ZavDynSplit_FirstSide ? above : -above) <= resolution) removed.AppendIfAbsent(part);
    }
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSplit;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavListPtrZavBody blades;
  _Blades.GetAllBladeBodies(blades);
  for (ZavBody* blade : blades) AddInputBody(blade);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Section(1, [&] { record.Items(blades, "NbSplitInputData"); });
  others.Exchange(record);
}

Impl::Outputs Impl::GetOutputs() const {
  Outputs outputs;
  GetSideDomains(true, outputs.positive);
  GetSideDomains(false, outputs.negative);
  return outputs;
}

void Impl::Outputs::Exchange(ZavOperatorRecord& record) {
  // Records before version 3 hold no side domains, so both lists are left untouched and nothing is
  // taken from the stream.
  if (record.Before(3)) return;
  record.CountedObjects(positive, "");
  record.CountedObjects(negative, "");
}

void Impl::WriteInput(ZavMathStream& stream) {
  // Asked once and kept, because the answer decides both whether the inputs of the base class are
  // written and how the blades are.
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Blades.GetInputsToRecord(), ZavRiloShapeModifyFaceInputs(*this)}, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "Split");
  _Blades.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeInputsImpl::DumpOutput(output);
  for (const bool first : {true, false}) {
    ZavDumpBanner(output, 35, first ? "           Positive domains " : "           Negative domains ");
    // Declared inside the loop so that the negative domains do not follow the positive ones in the
    // same list.
    ZavListPtrZavDomain domains;
    GetSideDomains(first, domains);
    for (const ZavDomain* domain : domains) output << "- " << domain->GetTag() << "\n";
  }
}
