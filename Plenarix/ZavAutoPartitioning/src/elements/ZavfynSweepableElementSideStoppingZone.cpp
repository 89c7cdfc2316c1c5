#include "ZavfynSweepableElementSideStoppingZone.h"

#include "RecordPart.h"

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

void ZavfynSweepableElementSideStoppingZone::Exchange(ZavOperatorRecord& record) {
  ExchangePart(record, 1, [&] {
    ZavListPtrZavFace faces = GetFaces();
    record.Objects(faces);
    for (ZavFace* face : faces) {
      Fillet fillet = GetFillet(face);
      record.Short(fillet.convexity, "");
      record.Length(fillet.radius, "");
      Add(face, fillet);  // when it is new
    }
  });
}
