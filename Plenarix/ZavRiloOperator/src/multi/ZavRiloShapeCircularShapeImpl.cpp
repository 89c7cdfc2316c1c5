/*
 * Stores circular shape requests, each a set of faces with a value and a mode, and passes them to
 * single-domain operators. CreateSon makes such an operator and the two HandOver methods fill it
 * from the request at a given index, with the sign turned when the cells are reached from behind.
 * The faces given at creation mark the request that GetValue looks for. Records and dumps are
 * built from the given requests, followed by the other inputs.
 */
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
    : ZavRiloShapeInputsImpl(factory, bodies, configuration), _FacesGivenAtCreation(faces) {
  // The faces are registered as modified, but no request exists until a value comes with SetValue
  // or AppendCircularShapeInputData.
  SetInputFacesToModify(faces);
}

Impl::ZavRiloShapeCircularShapeImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                    ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                    const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra), _FacesGivenAtCreation(faces) {
  SetInputFacesToModify(faces);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::SetValue(double value, int mode, bool ofAll) {
  // With ofAll false a new request is added for the creation faces, and nothing happens if there
  // are none. With true the given requests keep their faces and take the new value.
  if (!ofAll) return AppendCircularShapeInputData(_FacesGivenAtCreation, value, mode);
  _Shapes.ChangeGiven([&](Shape& shape) {
    // A radius must not overwrite a height or the reverse, so a request of another mode throws
    // before its value is touched.
    if (shape.mode != mode) ZAV_THROW(InvalidInternalData);
    shape.value = value;
  });
}

double Impl::GetValue(int mode) const {
  for (const Shape& shape : _Shapes.GetGiven()) {
    // One common face is enough. With creation faces A and B, a request on B and C is taken; a
    // request on C alone is passed over. The first match decides.
    if (shape.faces.Intersection(_FacesGivenAtCreation).IsEmpty()) continue;
    if (shape.mode != mode) ZAV_THROW(InvalidInternalData);
    return shape.value;
  }
  // Zero also stands for no matching request, so a caller cannot tell it from a stored value of 0.
  return 0;
}

void Impl::AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) {
  // An empty face list is dropped silently, neither stored nor selected.
  if (faces.IsEmpty()) return;
  _Shapes.Give({{faces, value, mode}});
  Select(ZavListPtrZavCell(faces));
}

// --- One edit for each domain -----------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  // The son works on this operator's live infra instead of one of its own.
  return ZavCreateRiloShapeSingleCircularShapeOpe(GetFactory(), &data, part, &GetLiveInfra());
}

// Shared by both ways of handing over. The cells are reduced to their faces, and the son must be
// of the kind CreateSon makes, because the cast is used without a test.
static void Bulge(const ZavListPtrZavCell& cells, double value, int mode, ZavRiloShapeOperator& son) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  son.CastToSingleCircularShapeOpe()->AppendCircularShapeInputData(faces, value, mode);
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  Bulge(cells, _Shapes[i].value, _Shapes[i].mode, son);
}

// A cap of one volume is a dent of the other one.
void Impl::HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
  // A value of 5 goes over as -5 here and as 5 in HandOver, with the mode unchanged.
  Bulge(walls, -_Shapes[i].value, _Shapes[i].mode, son);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeCircularShape;
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  // The same function serves reading and writing, so the order of the two parts is the layout of
  // the record: the requests first, then the other inputs.
  record.Section(1, [&] { record.Items(shapes, "NbCircularShapeInputData"); });
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  // The base inputs are written on the first call alone, and the same flag is passed on to the
  // writer of the requests.
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Shapes.GetGiven(), ZavRiloShapeModifyFaceInputs(*this)}, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "CircularShape");
  // A temporary context is filled with the given requests just to print them; the operator itself
  // stays unchanged.
  ZavfynCircularShapeContext shapes(*GetInputBodyWithCheck(), GetSoftwareConfiguration());
  for (const Shape& shape : _Shapes.GetGiven())
    shapes.AppendCircularShapeInputData(shape.faces, shape.value, false, shape.mode);
  shapes.Dump(output);
  output << "\n";
  ZavRiloShapeInputsImpl::Dump(output);
}
