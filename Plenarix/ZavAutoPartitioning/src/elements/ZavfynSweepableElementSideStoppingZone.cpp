/*
 * Keeps the fillet data of a side's stopping faces in a table with the face as key. Mapping copies
 * the data to the images of the faces in another body. Recording goes through the faces first and
 * then through one column each for convexity and radius, so the table has its keys before the
 * values arrive.
 */
#include "ZavfynSweepableElementSideStoppingZone.h"

#include "RecordPart.h"

void ZavfynSweepableElementSideStoppingZone::RemoveFaces(const ZavListPtrZavFace& faces) {
  for (const ZavFace* face : faces) _Fillets.Remove(face);
}

void ZavfynSweepableElementSideStoppingZone::SetFromMapped(const ZavfynSweepableElementSideStoppingZone& source,
                                                           const ZavfynFaceImages& images) {
  // A face with several images gives its fillet data to each of them; one without an image drops
  // out.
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
    for (ZavFace* face : faces) Add(face);           // when it is new
    const auto column = [&](const auto& exchange) {  // each with its faces
      const int count = record.Count(faces.Size(), "");
      for (int i = 1; i <= count; ++i) {
        ZavFace* face = record.IsReading() ? nullptr : faces[i];
        record.Object(face);
        // The faces were entered just before, so a face missing here means that the record
        // contradicts itself.
        if (!_Fillets.Contains(face)) ZAV_THROW(InvalidInputData);
        exchange(_Fillets[face]);
      }
    };
    column([&](Fillet& fillet) {
      // The convexity is a short, so it passes through an int and is written back after the
      // exchange in either direction.
      int convexity = fillet.convexity;
      record.Long(convexity, "");
      fillet.convexity = static_cast<short>(convexity);
    });
    column([&](Fillet& fillet) { record.Length(fillet.radius, ""); });
  });
}
