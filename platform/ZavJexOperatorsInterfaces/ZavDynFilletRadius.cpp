/*
 * Prints a fillet radius and carries it through a stream. Stream writes one record for the plain
 * part, and a live radius adds a second one behind it. CreateFromStream reads them back and makes
 * the kind of object that the Live flag names. Fields are read in the order of writing, so both
 * sides must change together.
 */
#include "ZavDynFilletRadius.h"

#include "ZavCell.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

void ZavDynFilletRadius::Dump(ZavHoxOutput& output) const {
  output << "    Radius = " << _Radius;
  if (_Location) output << " at " << _Location->GetTag();
  if (_Ratio) output << " ratio " << *_Ratio;
  if (_Direction) output << " slope " << *_Direction;
  output << "\n";
}

void ZavDynFilletRadius::Stream(ZavMathStream& stream) const {
  stream.OpenWriteStreamHeader(1, "Radius");
  stream.WriteBoolean(IsLive(), "Live");
  stream.WriteDouble(_Radius, "Radius");
  stream.WriteObject(_Location, "Location");
  // The flags tell a ratio or slope of 0 from one that was not given, since the getters return 0
  // for both.
  stream.WriteBoolean(HasRatio(), "HasRatio");
  stream.WriteDouble(GetRatio(), "Ratio");
  stream.WriteBoolean(HasDirection(), "HasDirection");
  stream.WriteDouble(GetDirection(), "Direction");
  stream.CloseWriteStreamHeader();
}

void ZavDynLiveFilletRadius::Stream(ZavMathStream& stream) const {
  ZavDynFilletRadius::Stream(stream);
  stream.OpenWriteStreamHeader(1, "LiveRadius");
  stream.WriteObject(_HVertex, "HVertex");
  stream.WriteLong(_Parameter, "Parameter");
  stream.CloseWriteStreamHeader();
}

// The scale applies to the radius alone: 5 read with a scale of 2 becomes 10, while ratio and
// slope stay as written.
std::unique_ptr<ZavDynFilletRadius> ZavDynFilletRadius::CreateFromStream(const ZavGeoFactory& factory,
                                                                         ZavMathStream& stream, double scale) {
  bool live = false, hasRatio = false, hasDirection = false;
  double value = 0, ratio = 0, direction = 0;
  stream.OpenReadStreamHeader(1, "Radius");
  stream.ReadBoolean(live, "Live");
  stream.ReadDouble(value, "Radius");
  ZavCell* location = stream.ReadObject<ZavCell>(factory, "Location");
  stream.ReadBoolean(hasRatio, "HasRatio");
  stream.ReadDouble(ratio, "Ratio");
  stream.ReadBoolean(hasDirection, "HasDirection");
  stream.ReadDouble(direction, "Direction");
  stream.CloseReadStreamHeader();

  std::unique_ptr<ZavDynFilletRadius> radius;
  if (live) {
    std::int32_t parameter = 0;
    std::uint64_t hVertex = 0;
    stream.OpenReadStreamHeader(1, "LiveRadius");
    stream.ReadULong(hVertex, "HVertex");
    stream.ReadLong(parameter, "Parameter");
    stream.CloseReadStreamHeader();
    auto made = std::make_unique<ZavDynLiveFilletRadius>(value * scale, factory.FindByTag(hVertex), location);
    made->SetManifoldParameterDescription(parameter);
    radius = std::move(made);
  } else {
    radius = std::make_unique<ZavDynFilletRadius>(value * scale, location);
  }
  // A live radius is constructed with a ratio of 0, which the one from the stream replaces here.
  if (hasRatio) radius->SetRatio(ratio);
  if (hasDirection) radius->SetDirection(direction);
  return radius;
}
