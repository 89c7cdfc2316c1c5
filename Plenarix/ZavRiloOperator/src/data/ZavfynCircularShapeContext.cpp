#include "ZavfynCircularShapeContext.h"

#include "ZavRiloShapeUtilities.h"

using Context = ZavfynCircularShapeContext;
using Input = ZavfynCircularShapeInputData;

void Input::Data::Exchange(ZavOperatorRecord& record) {
  const short version = record.Version(2);
  record.Objects(faces);
  record.Length(value, version >= 2 ? "Value" : "RadiusValue");
  if (version >= 2) record.Short(mode, "ValueMode");
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  ZavDumpBanner(output, 32, "#     CircularShapeInputData      ");
  output << "  InputFaceList.Size = " << data.faces.Size() << "\n# -----------------------------\n";
  ZavDumpTags(output, data.faces, "  CircularShapeInputFace[");
  output << "  Value Mode : \n"
         << (data.mode == Height ? "  Height " : "  Radius ") << "\n  Value : " << data.value << "\n";
}

Context::ZavfynCircularShapeContext(ZavBody& body, ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&body, nullptr, configuration) {
  AttachChainMaster("CircularShapeI");
}

int Context::AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, bool internal, int mode) {
  Input* input =
      GetInputs().Find([&](const Input& each) { return ZavRiloShapeUtilities::AreSameLists(each.data.faces, faces); });
  if (input && input->isValueSet) return 0;
  if (!input) {
    input = new Input({faces, value, mode}, this, GetAdmin(0));
    input->isInternal = internal;
  }
  if (input->data.mode != mode) ZAV_THROW(InvalidInternalData);
  input->data.value = value, input->isValueSet = true;
  return 1;
}

void Context::SetValue(double value, int mode) {
  const auto isOfOtherMode = [&](const Input& each) { return !each.isInternal && each.data.mode != mode; };
  if (GetInputs().Find(isOfOtherMode)) ZAV_THROW(InvalidInternalData);
  for (Input& input : GetInputs())
    if (!input.isInternal) input.data.value = value, input.isValueSet = true;
}

void Context::ResetValueSetFlags() {
  for (Input& input : GetInputs()) input.isValueSet = false;
}

void Context::GetInputFaces(int index, ZavListPtrZavFace& faces) const {
  const Input* input = GetInputs().At(index);
  faces = input ? input->data.faces : ZavListPtrZavFace();
}

void Context::GetAllInputFaces(ZavListPtrZavFace& faces) const {
  faces.RemoveAll();
  for (const Input& input : GetInputs()) faces.Append(input.data.faces);
  faces.RemoveDuplicates();
}

double Context::GetInputValue(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->data.value : 0;
}

int Context::GetInputValueMode(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->data.mode : 0;
}

double Context::GetValueOfFaces(const ZavListPtrZavFace& faces, int mode) const {
  const Input* meeting = nullptr;
  for (const Input& input : GetInputs()) {
    if (!ZavRiloShapeUtilities::HaveCommonElements(input.data.faces, faces)) continue;
    if (meeting || input.data.mode != mode) ZAV_THROW(InvalidInternalData);
    meeting = &input;
  }
  return meeting ? meeting->data.value : 0;
}

void Context::WriteInput(ZavMathStream& stream) const {
  ZavWriteContext(stream, 1, "NbCircularShapeInputData", GetInputs());
}

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale) {
  for (const Input::Data& input : ZavReadContext<Input::Data>({stream, factory, scale}, "NbCircularShapeInputData"))
    op.AppendCircularShapeInputData(input.faces, input.value, input.mode);
}

void Context::Dump(ZavHoxOutput& output) const {
  ZavDumpInputs(output, *this, 30, "#     CircularShapeContext      ");
}
