#pragma once
#include "HRESULT.h"
#include "ZavListPtrTypes.h"

class ZavBody;
class ZavSoftwareConfiguration;

// The bosses, pockets and holes that hold some faces of a body, each as a whole; faces that belong to none stay alone.
// E_FAIL, with nothing selected, without configuration or for a body that does not know its features.
HRESULT ZavRiloShapeSelectFacesThroughOperator(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                               const ZavListPtrZavFace& faces, ZavListPtrZavFace& selected);
// What a direct edit of some faces selects with them: the rest of their forms when the environment asks for whole ones
// (see LibrarySwitches), else nothing.
ZavListPtrZavFace ZavFurtherFacesOfForms(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                         const ZavListPtrZavFace& faces);
// The cones and domes in which round faces end, as drilled holes, pins and rivets do: they belong to these. So does one
// that leads to a narrower bore, and with `onwards` that as well, with its own end.
ZavListPtrZavFace ZavRoundEndsOf(const ZavBody* body, const ZavListPtrZavFace& faces, bool onwards);
