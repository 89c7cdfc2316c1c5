/*
 * Finds forms whose canonical type is plane, cylinder, cone, torus or sphere but whose faces are
 * not all carried by such a surface, and puts elementary surfaces under the planar or the
 * cylindrical ones. Detect must come first: it fills the _Kinds entries that Clean,
 * GetDetectedCellList and DumpDetection read. A detection-only run gives back the input body. The
 * options are also written to a record, so that the run can be repeated.
 */
#include "ZavRiloShapeCleanGeomImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavTopFaceReplaceSurface.h"

using Impl = ZavRiloShapeCleanGeomImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeCleanGeom;
}

// In the order of the table that is written.
static constexpr struct {
  // The row number is also the index into _Kinds. Clean relies on row 0 being the plane and row 1
  // the cylinder, so moving rows here means changing it there.
  const char* name;
  int surface;
} Kinds[] = {{"Plan", ZavTypeId_Plane},
             {"Cylinder", ZavTypeId_Cylinder},
             {"Cone", ZavTypeId_Cone},
             {"Torus", ZavTypeId_Torus},
             {"Sphere", ZavTypeId_Sphere}};

int Impl::RunPersistentOperator() {
  if (!Detect()) return 1;
  if (!detectionOnly) return Clean();
  // Nothing has changed, so the input body itself is the result and its journal is empty.
  SetPersistentBodyResultAndLastJournalResult(GetInputPersistentBody(),
                                              new ZavHoxJournalList(GetSoftwareConfiguration()));
  return 0;
}

// Rounds and bevels are no forms of their own to a body that knows its features; a plain body knows none. Their faces
// count one by one.
bool Impl::Detect() {
  // Counting adds to _Kinds, so a second pass would double the numbers. Without an input body the
  // answer is false and the run fails.
  if (_IsDetected || !GetInputBody()) return _IsDetected;
  ZavListPtrZavFace others;
  GetInputBody()->GetAllFaces(others);
  ZavListPtrZavDeclarativeManifold features;
  if (const ZavLiveBody* live = GetLiveBodyHox()) live->GetDeclarativeManifolds(features);
  for (const ZavDeclarativeManifold* feature : features) {
    if (!feature->IsATypeOf(ZavTypeId_CanonicManifold)) continue;
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    Count(faces);
    others.Remove(faces);
  }
  for (ZavFace* face : others) Count({face});
  return _IsDetected = true;
}

void Impl::Count(const ZavListPtrZavFace& form) {
  if (form.IsEmpty()) return;
  // Lists count from 1. The first face decides the kind for the whole form.
  const int surface = form[1]->GetSurface()->GetCanonicalType();
  const auto kind =
      std::find_if(std::begin(Kinds), std::end(Kinds), [&](auto& each) { return each.surface == surface; });
  if (kind == std::end(Kinds)) return;
  Kind& own = _Kinds[kind - std::begin(Kinds)];
  ++own.count;
  // One face whose basic surface is of another type sends the whole form to be cleaned. A cylinder
  // of two faces, one of them stored as a spline, adds 1 to count, 1 to toClean and both faces to
  // the list.
  if (std::all_of(form.begin(), form.end(),
                  [&](ZavFace* face) { return face->GetSurface()->GetBasicSurface()->GetType() == surface; }))
    return;
  ++own.toClean;
  own.faces.Append(form);
}

int Impl::Clean() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody *input = GetInputPersistentBody(), *result = infra.CreatePersistentBodyWithSameCells(input);
  // Any type other than ZavCleanGeom_Cylinders cleans planes; cones, tori and spheres are only
  // detected.
  const ZavListPtrZavFace& faces = _Kinds[type == ZavCleanGeom_Cylinders ? 1 : 0].faces;
  if (!faces.IsEmpty()) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto op = ZavCreateFaceReplaceSurfaceOperator(GetFactory(), &data, input->GetBody());
    // Faces that could not be replaced may stay as they are; they lead to the warning below, not
    // to a failed run.
    op->SetMayLeaveSome(true);
    for (ZavFace* face : faces) {
      bool created = false;
      op->Append(face, ZavRiloShapeMathUtilities::GetElementarySurface(face, created));
    }
    result = infra.RunTopOperator(op.get(), {input}, GetPersistentContext());
    if (!op->GetFacesLeft().IsEmpty())
      infra.SetLastWarning("TopOpInWarningFacesStayFreeForms", ZavListPtrZavCell(op->GetFacesLeft()));
  }
  // With no faces to replace, result is still the copy made at the top; after the operator it may
  // be null.
  if (!result || infra.CreateManifolds(result, nullptr, GetPersistentContext(), {input}) == E_FAIL) return 1;
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  infra.FillHoxJournal(result, cells.get(), {input});
  SetPersistentBodyResultAndLastJournalResult(result, cells.release());
  return 0;
}

void Impl::GetDetectedCellList(ZavListPtrZavCell& cells) const {
  // The list gets the forms of all five kinds, even those Clean leaves alone, and stays empty
  // until Detect has run.
  cells.RemoveAll();
  for (const Kind& kind : _Kinds) cells.Append(kind.faces);
}

void Impl::DumpDetection(ZavHoxOutput& output) {
  if (!Detect()) return;
  output << "CleanGeomTrace,DRepType,NbDRep,NbToClean,RateToClean\n";
  for (size_t i = 0; i < _Kinds.size(); ++i) {
    const Kind& kind = _Kinds[i];
    // With 8 cylinders, 2 of them to clean, the line ends in Cylinder,8,2,0.25. A kind that does
    // not occur gets 0 instead of a division by zero.
    output << "CleanGeomTrace," << Kinds[i].name << "," << kind.count << "," << kind.toClean << ","
           << (kind.count ? static_cast<double>(kind.toClean) / kind.count : 0.0) << "\n";
  }
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Flag(partialClean, "PartialClean");
  // Older records lack the later fields, so a new field belongs at the end behind its own Since.
  if (record.Since(2)) record.Flag(detectionOnly, "DetectionOnly");
  if (record.Since(3)) record.Kind(type, "CleanGeomType");
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtTopOperator::WriteInput(stream);
  ZavWriteLiveInputs(stream, Inputs{.detectionOnly = detectionOnly, .type = type}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "CleanGeom");
  output << "\x95 Options \n - PartialClean : FALSE\n\n\n";
  ZavRiloShapeExtTopOperator::Dump(output);
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeExtTopOperator::DumpOutput(output);
  output << "---------------- Detection Result ------------------\n";
  DumpDetection(output);
  output << "----------------------------------------------------\n";
}
