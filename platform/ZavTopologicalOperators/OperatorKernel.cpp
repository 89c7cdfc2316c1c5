/*
 * Carries bodies and cells into the kernel algorithms, and shapes and failures back out. A run
 * turns the algorithm's shape into a reported body, and every kernel failure that it catches into
 * an error with the caller's key. The cell checks throw the same kind of failure, so they belong
 * inside the algorithm that is handed over, where it gets translated.
 */
#include "OperatorKernel.h"

#include <Standard_Failure.hxx>

#include "GuardedKernel.h"
#include "WorkOnce.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavTopOperator.h"

ZavBody* ZavRunAlgorithm(const ZavTopOperator& op, const ZavListPtrZavBody& inputs, const char* name,
                         const char* errorKey, const std::function<KernelResult()>& algorithm) {
  ZavGeoFactory* factory = op.GetFactory();
  if (!factory || inputs.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  try {
    EditEffort::RefuseWhenSpent();
    const WorkOnce once;
    // This and the object above live until the try block is left, so they span the algorithm and
    // the report of its result.
    const HopelessGaps::Loan known(factory->GetKernel().hopelessGaps);
    const KernelResult result = algorithm();
    // The types up to TopAbs_COMPSOLID are the mere containers, so an empty compound counts as
    // nothing left. The null test comes first because a null shape has no type to ask for.
    if (result.shape.IsNull() || (result.shape.ShapeType() <= TopAbs_COMPSOLID && result.shape.NbChildren() == 0))
      return nullptr;
    return ZavReportResult(*factory, result, inputs, op.GetJournal(), name);
  } catch (const KernelFailure& failure) {
    throw ZavErrorOf(failure, factory, errorKey);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    // This failure names no culprits, so the error shows no cells.
    throw ZavErrorOf(KernelFailure(std::string("the kernel gave up: ") + failure.GetMessageString()), factory,
                     errorKey);
  }
}

ZavTopOpInError ZavErrorOf(const KernelFailure& failure, ZavGeoFactory* factory, const char* errorKey) {
  ZavTopOpInError error(errorKey);
  error.AddReason(failure.reason);
  ZavListPtrZavCell cells;
  for (const TopoDS_Shape& culprit : failure.culprits) {
    const auto& known = factory->GetKernel().cells;
    // The lookup goes by the underlying TShape, so a culprit is found whatever its location or
    // orientation. One that the factory does not know is left out.
    const auto found = known.find(culprit.TShape().get());
    if (found != known.end()) cells.AppendIfAbsent(found->second);
  }
  error.SetCells(cells);
  return error;
}

void ZavCheckCells(const ZavBody& body, const ZavListPtrZavCell& cells) {
  for (const ZavCell* cell : cells)
    if (cell && !body.Contains(cell))
      throw KernelFailure("a selected cell belongs to another body", {ZavShapeOf(*cell)});
}

// Null faces are dropped, so the result can be shorter than the list and positions need not match.
std::vector<TopoDS_Face> ZavFacesOf(const ZavBody& body, const ZavListPtrZavFace& faces) {
  ZavCheckCells(body, faces);
  std::vector<TopoDS_Face> shapes;
  for (const ZavFace* face : faces)
    if (face) shapes.push_back(ZavFaceOf(*face));
  return shapes;
}
