/*
 * Wraps the surface of a split as an extrusion or a revolution according to its dynamic type; any
 * other type, or a null surface, gets no wrapper here.
 */
#include "ZavDigitizationSplit.h"

#include "QelDigitizationExtrude.h"
#include "ZavDigitizationExtrude.h"
#include "ZavDigitizationRevolve.h"

ZavDigitizationSplit::ZavDigitizationSplit(const QelCADSplit& split) : _Split(split) {
  const QelCADProfileSurface* surface = split.getSplitSurface().get();
  if (const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(surface))
    _Surface = std::make_unique<ZavDigitizationExtrude>(*extrude);
  else if (const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(surface))
    _Surface = std::make_unique<ZavDigitizationRevolve>(*revolve);
}
