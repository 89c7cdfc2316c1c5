#include "ZavRiloShapeCircularShapeImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleCircularShapeOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeCircularShapeImpl;

Impl::ZavRiloShapeCircularShapeImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                    ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration),
      _FacesGivenAtCreation(faces),
      _Shapes(*GetInputBodyWithCheck(), configuration) {
  SetInputFacesToModify(faces);
}

Impl::ZavRiloShapeCircularShapeImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                    ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                    const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra),
      _FacesGivenAtCreation(faces),
      _Shapes(*GetInputBodyWithCheck(), configuration) {
  SetInputFacesToModify(faces);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::SetValue(double value, int mode) {
  if (GetNumberOfRun() == 0)
    AppendCircularShapeInputData(_FacesGivenAtCreation, value, mode);
  else
    _Shapes.SetValue(value, mode);
}

void Impl::AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) {
  if (faces.IsEmpty()) return;
  _Shapes.ResetValueSetFlags();  // so that the last value counts
  _Shapes.AppendCircularShapeInputData(GetNumberOfRun() == 0 ? faces : GetWholeFaces(faces), value, false, mode);
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
}

void Impl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  _Shapes.GetInputFaces(i, faces);
  cells = ZavListPtrZavCell(faces);
}

void Impl::RepeatFirstInputOn(ZavPersistentBody*, const ZavListPtrZavCell& cells) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  _Shapes.AppendCircularShapeInputData(GetWholeFaces(faces), _Shapes.GetInputValue(1), true,
                                       _Shapes.GetInputValueMode(1));
}

// Faces that the caller has named himself keep the value that he gave them.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavFace faces, images;
  _Shapes.GetInputFaces(i, faces);
  navigator.ReplicateCells(faces, images);
  images.Remove(_Shapes.GetGivenFaces());
  if (images.IsEmpty() ||
      !_Shapes.AppendCircularShapeInputData(images, _Shapes.GetInputValue(i), true, _Shapes.GetInputValueMode(i)))
    return false;
  _FacesToModify.AppendIfAbsent(images);
  StoreImagesOnOtherBodies(ZavListPtrZavCell(images));
  return true;
}

// --- One edit for each domain -----------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleCircularShapeOpe(GetFactory(), &data, part, &GetLiveInfra());
}

static void Bulge(const ZavListPtrZavCell& cells, double value, int mode, ZavRiloShapeOperator& son) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  son.CastToSingleCircularShapeOpe()->AppendCircularShapeInputData(faces, value, mode);
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  Bulge(cells, _Shapes.GetInputValue(i), _Shapes.GetInputValueMode(i), son);
}

// A cap of one volume is a dent of the other one.
void Impl::HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
  Bulge(walls, -_Shapes.GetInputValue(i), _Shapes.GetInputValueMode(i), son);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeCircularShape;
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Section(1, [&] { record.Items(shapes, "NbCircularShapeInputData"); });
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Shapes.GetInputsToRecord(), ZavRiloShapeModifyFaceInputs(*this)}, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "CircularShape");
  _Shapes.Dump(output);
  output << "\n";
  ZavRiloShapeInputsImpl::Dump(output);
}
