/*
 * Guards face lists that are set once and can be read only when filled.
 */
#include "ZavHoxFeatSpecHoleBasic.h"

#include "ZavTopOpIntError.h"

void ZavHoxFeatSpecHoleBasic::Read(const ZavListPtrZavFace& stored, ZavListPtrZavFace& faces) {
  if (stored.IsEmpty()) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  faces = stored;
}

// An empty list is accepted where none is needed, and leaves the place open for a later call.
void ZavHoxFeatSpecHoleBasic::Set(ZavListPtrZavFace& stored, const ZavListPtrZavFace& faces, bool needsSome) {
  if (!stored.IsEmpty() || (needsSome && faces.IsEmpty()))
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  stored = faces;
}
