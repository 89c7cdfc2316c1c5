/*
 * Writes the definitions of a services object to a stream and builds them again from it. Flags for
 * presence and a count go ahead of the data they govern, so the reader knows what comes next. Both
 * functions must keep the same order, types and names of entries; a change to one needs the same
 * change in the other.
 */
#include "ZavVariationalUtilities.h"

#include "ZavMathStream.h"
#include "ZavWumBaseServices.h"

void ZavVariationalUtilities::StreamHoxBaseServices(ZavMathStream& stream, const ZavWumBaseServices* services) {
  stream.WriteBoolean(services != nullptr, "HasServices");
  if (!services) return;
  stream.WriteLong(static_cast<int>(services->GetDefinitions().size()), "NbDefinitions");
  for (const ZavWumBaseServices::Definition& definition : services->GetDefinitions()) {
    stream.WriteLong(definition.kind, "Kind");
    stream.WriteBoolean(definition.ignored, "Ignored");
    stream.WriteBoolean(definition.plane != nullptr, "HasPlane");
    if (definition.plane) stream.Write(*definition.plane, "Plane");
  }
}

std::unique_ptr<ZavWumBaseServices> ZavVariationalUtilities::UnStreamHoxBaseServices(ZavMathStream& stream,
                                                                                     double scale) {
  bool any = false;
  // A failed read of the flag gives null, just like a record without services.
  if (!stream.ReadBoolean(any, "HasServices") || !any) return nullptr;
  auto services = std::make_unique<ZavWumBaseServices>();
  for (int left = stream.ReadCount("NbDefinitions"); left > 0; --left) {
    ZavWumBaseServices::Definition definition;
    bool hasPlane = false;
    stream.ReadLong(definition.kind, "Kind");
    stream.ReadBoolean(definition.ignored, "Ignored");
    stream.ReadBoolean(hasPlane, "HasPlane");
    if (hasPlane) {
      ZavMathPlane plane;
      stream.Read(plane, "Plane");
      const ZavMathPoint origin = plane.GetOrigin();
      // Just the origin is scaled, since directions carry no length. With scale 0.001 an origin of
      // (10, 0, 5) becomes (0.01, 0, 0.005).
      plane.SetOrigin({origin.GetX() * scale, origin.GetY() * scale, origin.GetZ() * scale});
      definition.plane = std::make_unique<ZavMathPlane>(plane);
    }
    services->Append(std::move(definition));
  }
  return services;
}
