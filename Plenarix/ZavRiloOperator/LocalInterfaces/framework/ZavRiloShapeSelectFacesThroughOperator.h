#pragma once
#include "HRESULT.h"
#include "ZavListPtrTypes.h"

class ZavBody;
class ZavSoftwareConfiguration;

// The bosses, pockets and holes that hold some faces of a body, each as a whole; faces that belong to none stay alone.
// E_FAIL, with nothing selected, without configuration or for a body that does not know its features.
HRESULT ZavRiloShapeSelectFacesThroughOperator(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                               const ZavListPtrZavFace& faces, ZavListPtrZavFace& selected);
