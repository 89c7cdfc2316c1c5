/*
 * Makes new bodies out of existing ones, as copies or by sharing cells. Duplicating and
 * transforming run a kernel algorithm, let ImageOf record which sub-shape became which, and hand
 * that history to ZavReportResult together with the journal. Extraction and building from domains
 * need no history, as they reuse what they are given.
 */
#include "ZavfynBodyUtil.h"

#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"
#include "ZavMathTransformation.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRep_Builder.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Compound.hxx>

// The outcome of a kernel algorithm that gives every sub-shape one image.
static KernelResult ImageOf(BRepBuilderAPI_ModifyShape& algorithm, const TopoDS_Shape& shape) {
  KernelResult result;
  result.shape = algorithm.Shape();
  TopTools_IndexedMapOfShape parts;
  TopExp::MapShapes(shape, parts);
  // The map counts from 1 and holds a shared sub-shape once. A history takes vertices, edges,
  // faces and solids, so wires, shells and compounds are passed over.
  for (int i = 1; i <= parts.Extent(); ++i)
    if (BRepTools_History::IsSupportedType(parts(i))) result.history->AddModified(parts(i), algorithm.ModifiedShape(parts(i)));
  return result;
}

ZavBody* ZavfynBodyUtil::DuplicateBody(const ZavBody* body, ZavGeoFactory* factory, ZavHoxJournalList* journal) {
  if (!body || !factory) return nullptr;
  // An empty body is answered without the kernel: a new empty one of the same name, and no journal
  // entry.
  if (body->GetNbDomains() == 0) return factory->CreateBody(body->GetName());
  BRepBuilderAPI_Copy copy(ZavShapeOf(*body));
  return ZavReportResult(*factory, ImageOf(copy, ZavShapeOf(*body)), {const_cast<ZavBody*>(body)}, journal, body->GetName());
}

ZavBody* ZavfynBodyUtil::TransformBody(const ZavBody* body, const ZavMathTransformation& transformation, ZavGeoFactory* factory,
                                       ZavHoxJournalList* journal) {
  if (!body || !factory) return nullptr;
  // The last argument asks for copied geometry; without it a rigid move would only set a location
  // on shapes still shared with the input.
  BRepBuilderAPI_Transform move(ZavShapeOf(*body), KernelTransformation(transformation), true);
  return ZavReportResult(*factory, ImageOf(move, ZavShapeOf(*body)), {const_cast<ZavBody*>(body)}, journal, body->GetName());
}

ZavBody* ZavfynBodyUtil::CreateBodyByExtract(const ZavListPtrZavCell& cells, const ZavBody* from, ZavHoxJournalList*) {
  if (!from || cells.IsEmpty()) return nullptr;
  BRep_Builder builder;
  TopoDS_Compound compound;
  builder.MakeCompound(compound);
  for (const ZavCell* cell : cells) {
    // A local handle: reversing it changes how the compound uses the face, not the cell's own
    // shape.
    TopoDS_Shape shape = ZavShapeOf(*cell);
    short side = 1;
    // Faces keep the side on which the body uses them, so that the skin's normals still leave the material.
    if (cell->GetDimension() == 2 && from->GetShell(cell, &side) && side == 1) shape.Orientation(TopAbs_REVERSED);
    builder.Add(compound, shape);
  }
  return ZavBodyOf(*from->GetFactory(), compound, from->GetName());
}

ZavBody* ZavfynBodyUtil::CreateBodyWithDomains(const ZavListPtrZavDomain& domains, ZavGeoFactory* factory) {
  if (!factory) return nullptr;
  ZavBody* body = factory->CreateBody();
  for (ZavDomain* domain : domains) body->AddDomain(domain);
  body->Completed();
  return body;
}
