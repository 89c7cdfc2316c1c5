#include "ZavfynSweepableElementSideStoppingZone.h"

#include "ModelRecord.h"

void ZavfynSweepableElementSideStoppingZone::RemoveFaces(const ZavListPtrZavFace& faces) {
  for (const ZavFace* face : faces) _Fillets.Remove(face);
}

void ZavfynSweepableElementSideStoppingZone::SetFromMapped(const ZavfynSweepableElementSideStoppingZone& source,
                                                           const ZavfynFaceImages& images) {
  for (const auto& [face, fillet] : source._Fillets)
    for (ZavFace* image : images.Locate(face)) Add(image, fillet);
}

ZavListPtrZavFace ZavfynSweepableElementSideStoppingZone::GetFaces() const {
  ZavListPtrZavFace faces;
  for (const auto& [face, fillet] : _Fillets) faces.Append(face);
  return faces;
}

ZavListPtrZavFace ZavfynSweepableElementSideStoppingZone::GetConcaveFaces() const {
  ZavListPtrZavFace faces;
  for (const auto& [face, fillet] : _Fillets)
    if (fillet.convexity == -1) faces.Append(face);
  return faces;
}

void ZavfynSweepableElementSideStoppingZone::Stream(ZavMathStream& stream) const {
  WriteModelVersion(stream, 1);
  stream.WriteObjects(GetFaces());
  for (const auto& [face, fillet] : _Fillets) {
    stream.WriteShort(fillet.convexity);
    stream.WriteDouble(fillet.radius);
  }
}

void ZavfynSweepableElementSideStoppingZone::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory) {
  ReadModelVersion(stream, 1);
  for (ZavFace* face : ReadCells<ZavFace>(stream, factory)) {
    Fillet fillet;
    stream.ReadShort(fillet.convexity);
    stream.ReadDouble(fillet.radius);
    Add(face, fillet);
  }
}
