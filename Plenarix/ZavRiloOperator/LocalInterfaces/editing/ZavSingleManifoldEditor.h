/*
 * Gives callers a thin front for the editor of one domain, while the implementation class does the
 * work. The creators hand over ownership, and differ in what they start from: a persistent body
 * with its infrastructure, a plain body, or a recorded stream.
 */
#pragma once
#include "ZavRiloShapeSingleFrame.h"
#include "ZavSingleManifoldEditorImpl.h"

// Changes the values of features of one domain; see ZavManifoldEditor.
class ZavSingleManifoldEditor : public ZavRiloShapeSingleFront<ZavSingleManifoldEditor, ZavSingleManifoldEditorImpl> {
 public:
  static constexpr const char* Name = "ZavSingleManifoldEditor";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  ZavSingleManifoldEditor* CastToSingleManifoldEditor() override { return this; }
};

// Takes an infrastructure that is already there, as suits sons that work on persistent parts.
std::unique_ptr<ZavSingleManifoldEditor> ZavCreateSingleManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body, ZavRiloInfra* infra);
std::unique_ptr<ZavSingleManifoldEditor> ZavCreateSingleManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body);
std::unique_ptr<ZavSingleManifoldEditor> ZavLoadSingleManifoldEditor(ZavMathStream& stream, double scale = 1);
