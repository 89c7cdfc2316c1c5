/*
 * Gives criteria the tolerance of the factory holding their element's body.
 */
#include "ZavfynSweepableElementCriteria.h"

#include "ZavGeoFactory.h"
#include "ZavfynSweepableElement.h"

const ZavTolerance& ZavfynSweepableElementCriteria::GetTolerance() const {
  return *_Element.GetBody()->GetFactory()->GetTolerance();
}
