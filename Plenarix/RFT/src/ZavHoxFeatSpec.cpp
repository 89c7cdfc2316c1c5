/*
 * Admits only plain holes and fillets of one radius, and reports a body that is null.
 */
#include "ZavHoxFeatSpec.h"

#include "ZavHoxnull.h"
#include "ZavTopOpIntError.h"

ZavHoxFeatSpec::ZavHoxFeatSpec(ZavRftFeatType type, ZavBody* body) : _Type(type), _Body(body) {
  if (type != ZavRftFeatType_HoleBasic && type != ZavRftFeatType_FilletCst)
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  if (!body) ZavHoxnull();
}
