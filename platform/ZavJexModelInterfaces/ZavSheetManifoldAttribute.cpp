/*
 * Reads a sheet wall or bend back; any kind other than Bend becomes Wall, and the thickness goes
 * through a record made with the factory's read scale.
 */
#include "ZavSheetManifoldAttribute.h"

#include "ZavGeoFactoryKernel.h"
#include "ZavOperatorRecord.h"

void ZavSheetManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  std::int32_t kind = Wall;
  stream.ReadLong(kind, "Kind");
  _Kind = kind == Bend ? Bend : Wall;
  ZavOperatorRecord(stream, factory, factory.GetKernel().readScale).Length(_Thickness, "Thickness");
}
