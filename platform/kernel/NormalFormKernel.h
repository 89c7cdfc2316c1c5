#pragma once
// The form that every solid of the platform layer has.

#include "ResultKernel.h"

// No closed faces and no closed edges: a full cylinder side is two faces, a full circle two arcs. What is in this form
// already stays the same object.
KernelResult ToNormalForm(const TopoDS_Shape& shape);
