#include "ZavWumBaseServices.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

int ZavWumBaseServices::AppendMirrorPlane(const ZavMathPlane& plane) {
  const int identifier = static_cast<int>(_Definitions.size()) + 1;
  _Definitions.push_back({MirrorKind, false, identifier, std::make_unique<ZavMathPlane>(plane)});
  return identifier;
}

std::vector<const ZavMathPlane*> ZavWumBaseServices::GetMirrorPlanes() const {
  std::vector<const ZavMathPlane*> planes;
  for (const Definition& definition : _Definitions) {
    if (definition.kind != MirrorKind || definition.ignored) continue;
    if (!definition.plane) ZAV_THROW(InvalidInternalData);
    planes.push_back(definition.plane.get());
  }
  return planes;
}

void ZavWumBaseServices::Dump(ZavHoxOutput& output) const {
  for (const Definition& definition : _Definitions) {
    output << "  Definition " << definition.identifier << ", kind " << definition.kind;
    if (definition.plane) output << ", plane at " << definition.plane->GetOrigin();
    output << "\n";
  }
}

void ZavWumBaseServices::Stream(ZavMathStream& stream) const {
  stream.WriteBoolean(true, "HasServices");
  stream.WriteLong(static_cast<int>(_Definitions.size()), "NbDefinitions");
  for (const Definition& definition : _Definitions) {
    stream.WriteLong(definition.kind, "Kind");
    stream.WriteBoolean(definition.ignored, "Ignored");
    stream.WriteBoolean(definition.plane != nullptr, "HasPlane");
    if (definition.plane) stream.Write(*definition.plane, "Plane");
  }
}

void ZavWumBaseServices::StreamNone(ZavMathStream& stream) {
  stream.WriteBoolean(false, "HasServices");
}

std::unique_ptr<ZavWumBaseServices> ZavWumBaseServices::Unstream(ZavMathStream& stream, double scale) {
  bool any = false;
  if (!stream.ReadBoolean(any, "HasServices") || !any) return nullptr;
  auto services = std::make_unique<ZavWumBaseServices>();
  for (int left = stream.ReadCount("NbDefinitions"); left > 0; --left) {
    Definition definition;
    bool hasPlane = false;
    stream.ReadLong(definition.kind, "Kind");
    stream.ReadBoolean(definition.ignored, "Ignored");
    stream.ReadBoolean(hasPlane, "HasPlane");
    if (hasPlane) {
      ZavMathPlane plane;
      stream.Read(plane, "Plane");
      const ZavMathPoint origin = plane.GetOrigin();
      plane.SetOrigin({origin.GetX() * scale, origin.GetY() * scale, origin.GetZ() * scale});
      definition.plane = std::make_unique<ZavMathPlane>(plane);
    }
    definition.identifier = static_cast<int>(services->_Definitions.size()) + 1;
    services->_Definitions.push_back(std::move(definition));
  }
  return services;
}
