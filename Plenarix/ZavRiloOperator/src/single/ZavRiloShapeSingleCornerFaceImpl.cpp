/*
 * Rounds chosen vertices of a body one after the other, each with the radius of its input entry.
 * Every success becomes the body for the next vertex, so a vertex is first traced from the input
 * body to its image on the current one. Vertices that fail are collected and reported as a
 * warning, as long as at least one other was rounded.
 */
#include "ZavRiloShapeSingleCornerFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavCornerFace.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"

using Impl = ZavRiloShapeSingleCornerFaceImpl;

Impl::ZavRiloShapeSingleCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                       ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration),
      _Corners(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {}

Impl::ZavRiloShapeSingleCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                       ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration, infra),
      _Corners(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {}

void Impl::AppendVertices(const ZavListPtrZavCell& vertices, double radius) {
  if (!vertices.IsEmpty()) _Corners.AppendInputData(vertices, radius, ZavfynLiveCellsInputData::Vertices);
}

// --- The run ----------------------------------------------------------------------------------------------------

// The corner may have moved to a new object when its neighbour was rounded.
ZavPersistentBody* Impl::Round(ZavCell* vertex, double radius, ZavPersistentBody* body) {
  ZavListPtrZavCell now;
  // Traced from the original input, not from the previous step, since callers know the vertex only
  // as it was there. No image, or more than one, counts as a failure.
  GetLiveInfra().GetCellImages(vertex, GetInputPersistentBody(), body, now);
  ZavVertex* corner = now.Size() == 1 ? now[1]->GetAsVertex() : nullptr;
  if (!corner) return nullptr;
  return RunStep(body, {vertex}, [&](const ZavTopData& data, ZavBody* skin) {
    return ZavPJexCreateCornerFace(GetFactory(), &data, skin, corner, radius);
  });
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* body = GetInputPersistentBody();
  ZavListPtrZavCell failed;
  // Take vertices A, B and C where B fails: C is rounded on the result of A, and the warning names
  // B.
  for (int i = 1; i <= _Corners.GetNbInputData(); ++i)
    for (ZavCell* vertex : _Corners.GetInputData(i)->data.cells)
      if (ZavPersistentBody* rounded = Round(vertex, _Corners.GetInputData(i)->data.value, body))
        body = rounded;
      else
        failed.Append(vertex);
  // An unchanged body means that nothing was rounded, be it that all vertices failed or that none
  // were given. The run then fails without a warning and without setting a result.
  if (body == GetInputPersistentBody()) return 1;
  if (!failed.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningLiveCornerFacePartialResult_WNG_8813", failed);
  SetResultBeforeRedoFeature(body);
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleCornerFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeSingleSkinImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleSkinImpl::WriteInput(stream);
  // Goes after the base class's part; the replay loader reads these corners back and appends them
  // again.
  ZavWriteLiveInputs(stream, Inputs{_Corners.GetInputsToRecord<Context::Recorded>()}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleSkinImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     SingleCornerFace           ");
  _Corners.Dump(output);
}
