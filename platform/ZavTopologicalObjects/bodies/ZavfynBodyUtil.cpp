/*
 * Copies, moves, extracts, assembles and classifies bodies, and stores journals in a stream.
 * Copies and moves run a kernel algorithm, record the image of each part, and report the result to
 * the factory together with the journal. Extraction of persistent bodies gathers domains by
 * dimension and lets the infrastructure build a body from them. The two stream functions mirror
 * each other and must keep the same fields in the same order.
 */
#include "ZavfynBodyUtil.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRep_Builder.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Compound.hxx>

#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavError.h"
#include "ZavMathKernel.h"
#include "ZavMathStream.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentCellInfra.h"

// The outcome of a kernel algorithm that gives every sub-shape one image.
static KernelResult ImageOf(BRepBuilderAPI_ModifyShape& algorithm, const TopoDS_Shape& shape) {
  KernelResult result{algorithm.Shape()};
  TopTools_IndexedMapOfShape parts;
  TopExp::MapShapes(shape, parts);
  // The history accepts only vertices, edges, faces and solids, so wires, shells and compounds in
  // the map are left out.
  for (int i = 1; i <= parts.Extent(); ++i)
    if (BRepTools_History::IsSupportedType(parts(i)))
      result.history->AddModified(parts(i), algorithm.ModifiedShape(parts(i)));
  return result;
}

ZavBody* ZavfynBodyUtil::DuplicateBody(const ZavBody* body, ZavGeoFactory* factory, ZavHoxJournalList* journal) {
  if (!body || !factory) return nullptr;
  // A body without domains has nothing to copy, so an empty one of the same name stands in and the
  // journal gets no entry.
  if (body->GetNbDomains() == 0) return factory->CreateBody(body->GetName());
  BRepBuilderAPI_Copy copy(ZavShapeOf(*body));
  return ZavReportResult(*factory, ImageOf(copy, ZavShapeOf(*body)), {const_cast<ZavBody*>(body)}, journal,
                         body->GetName());
}

ZavBody* ZavfynBodyUtil::TransformBody(const ZavBody* body, const ZavMathTransformation& transformation,
                                       ZavGeoFactory* factory, ZavHoxJournalList* journal) {
  if (!body || !factory) return nullptr;
  const TopoDS_Shape& shape = ZavShapeOf(*body);
  const gp_Trsf way = KernelTransformation(transformation);
  // The last argument asks for transformed geometry of its own, not for a mere location on the
  // geometry shared with the source.
  BRepBuilderAPI_Transform move(shape, way, true);
  KernelResult moved = ImageOf(move, shape);
  // The normals of a shell are mirrored with it. The kernel forgets that where a face is all there is.
  if (way.IsNegative() && !shape.IsNull() && shape.ShapeType() == TopAbs_FACE) moved.shape.Reverse();
  return ZavReportResult(*factory, moved, {const_cast<ZavBody*>(body)}, journal, body->GetName());
}

ZavBody* ZavfynBodyUtil::CreateBodyByExtract(const ZavListPtrZavCell& cells, const ZavBody* from, ZavHoxJournalList*) {
  if (cells.IsEmpty()) return nullptr;
  BRep_Builder builder;
  TopoDS_Compound compound;
  builder.MakeCompound(compound);
  for (const ZavCell* cell : cells) {
    short side = cell->GetKernel().side;
    // The cell's own side is the starting value. For a face taken out of a body, the orientation
    // in its shell replaces it, so that the extract faces the way it did there.
    if (from && cell->GetDimension() == 2) from->GetShell(cell, &side);
    builder.Add(compound, side == 1 ? ZavShapeOf(*cell).Reversed() : ZavShapeOf(*cell));
  }
  return ZavBodyOf(*cells[1]->GetFactory(), compound, from ? from->GetName() : "Unknown");
}

ZavBody* ZavfynBodyUtil::CreateBodyWithDomains(const ZavListPtrZavDomain& domains, ZavGeoFactory* factory) {
  if (!factory) return nullptr;
  ZavBody* body = factory->CreateBody();
  for (ZavDomain* domain : domains) body->AddDomain(domain);
  // Comes after the loop, as the body must have all its domains before it is declared complete.
  body->Completed();
  return body;
}

void ZavfynBodyUtil::GetBodyDimensions(const ZavBody* body, int& lowest, int& highest) {
  // Dimensions start at 0 for vertices, so -1 cannot be mistaken for that of a real cell.
  lowest = body ? body->GetLowestDimension() : -1;
  highest = body ? body->GetHighestDimension() : -1;
}

static bool HasOnly(const ZavBody* body, int dimension) {
  // Both ends must match: a body with a face and a loose wire ranges from 1 to 2 and is neither
  // purely surfacic nor purely lineic.
  return body && body->GetLowestDimension() == dimension && body->GetHighestDimension() == dimension;
}

bool ZavfynBodyUtil::IsVolumic(const ZavBody* body) {
  return body && body->IsVolumic();
}
bool ZavfynBodyUtil::IsSurfacic(const ZavBody* body) {
  return HasOnly(body, 2);
}
bool ZavfynBodyUtil::IsLineic(const ZavBody* body) {
  return HasOnly(body, 1);
}

bool ZavfynBodyUtil::IsMixedDimensionWithLineic(const ZavBody* body) {
  ZavListPtrZavDomain wires;
  if (body) body->GetDomains(1, 1, wires);
  // The order matters: a null body leaves the list empty, so the second test is reached only with
  // a body.
  return !wires.IsEmpty() && body->IsMixedDimension();
}

void ZavfynBodyUtil::GetAllDomains(const ZavBody* body, ZavListPtrZavDomain& domains) {
  if (body) body->GetDomains(0, 3, domains);
}

void ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(const ZavBody* body, ZavListPtrZavFace& faces) {
  ZavListPtrZavFace all;
  if (body) body->GetAllFaces(all);
  for (ZavFace* face : all) {
    ZavListPtrZavCell volumes;
    // A face between two volumes bounds both and counts 2, while an outer face of a solid counts 1
    // and is left out.
    if (face->GetBoundedCells(body, volumes) > 1) faces.Append(face);
  }
}

static ZavPersistentBody* BodyOf(ZavPersistentBody* from, const ZavListPtrZavDomain& domains) {
  // The empty test also covers a null source, since the callers below gather no domains without a
  // body.
  return domains.IsEmpty() ? nullptr : from->GetInfra()->CreateNewPersistentBodyWithDomainList(domains, {from});
}

ZavPersistentBody* ZavfynBodyUtil::CreatePersistentBodyExtractFromDimension(ZavPersistentBody* body, int dimension) {
  ZavListPtrZavDomain domains;
  if (body && body->GetBody()) body->GetBody()->GetDomains(dimension, dimension, domains);
  return BodyOf(body, domains);
}

ZavPersistentBody* ZavfynBodyUtil::CreatePersistentBodyExtractFromOtherDimensions(ZavPersistentBody* body,
                                                                                  int dimension) {
  ZavListPtrZavDomain all, others;
  if (body) GetAllDomains(body->GetBody(), all);
  // Keeps what the extract by dimension leaves: for dimension 3, the faces, wires and points that
  // are domains of their own.
  for (ZavDomain* domain : all)
    if (domain->GetDimension() != dimension) others.Append(domain);
  return BodyOf(body, others);
}

void ZavfynBodyUtil::ExplodePersistentBodyPerDomain(ZavPersistentBody* body, ZavListPtrZavPersistentBody& parts) {
  ZavListPtrZavDomain domains;
  if (body) GetAllDomains(body->GetBody(), domains);
  // Each domain makes a body of its own, so a body with one solid and two loose wires gives three
  // parts.
  for (ZavDomain* domain : domains) parts.Append(BodyOf(body, {domain}));
}

void ZavfynBodyUtil::GetMonoVolumePBodyList(ZavPersistentBody* body, ZavListPtrZavPersistentBody& volumes) {
  ZavListPtrZavCell cells;
  if (body && body->GetBody()) body->GetBody()->GetAllCells(3, cells);
  // Goes by volume and not by domain, and passes over a volume for which no body could be made.
  for (ZavCell* volume : cells)
    if (ZavPersistentBody* part = body->GetInfra()->CreateExtractPersistentBody(body, ZavListPtrZavCell{volume}))
      volumes.Append(part);
}

void ZavfynBodyUtil::StreamJournal(ZavMathStream& stream, const ZavHoxJournalList* journal) {
  stream.OpenWriteStreamHeader(1, "Journal");
  // The flag keeps a null journal apart from an empty one, which writes true and then no items.
  stream.WriteBoolean(journal != nullptr, "Journal");
  // No count is written; the reader goes on until the stream is at its end. The four fields of an
  // item must therefore stay together and in this order.
  for (const ZavHoxJournalItem* item = journal ? journal->Next(nullptr) : nullptr; item; item = journal->Next(item)) {
    stream.WriteLong(item->GetType(), "Type");
    stream.WriteLong(item->GetInfo(), "Info");
    stream.WriteObjects(item->GetFirstObjs(), "Firsts");
    stream.WriteObjects(item->GetLastObjs(), "Lasts");
  }
  stream.CloseWriteStreamHeader();
}

std::unique_ptr<ZavHoxJournalList> ZavfynBodyUtil::UnStreamJournal(ZavMathStream& stream, const ZavGeoFactory* factory,
                                                                   ZavSoftwareConfiguration* configuration) {
  if (!factory) ZAV_THROW(InvalidInternalData);
  stream.OpenReadStreamHeader(1, "Journal");
  std::unique_ptr<ZavHoxJournalList> journal;
  bool present = false;
  stream.ReadBoolean(present, "Journal");
  // The journal exists only if the flag was true; otherwise the loop is skipped and null is
  // returned.
  if (present) journal = std::make_unique<ZavHoxJournalList>(configuration);
  while (present && !stream.IsAtEnd()) {
    std::int32_t type = 0, info = ZavHoxJournalItem::NoInfo;
    ZavListPtrZavGeometry firsts, lasts;
    if (!stream.ReadLong(type, "Type")) ZAV_THROW(InvalidInputData);  // another field, which nobody would pass
    stream.ReadLong(info, "Info");
    stream.ReadObjects(*factory, firsts, "Firsts");
    stream.ReadObjects(*factory, lasts, "Lasts");
    // Objects that come back as null are dropped, so that the report names existing ones only. An
    // item is still reported if a list becomes empty by this.
    firsts.RemoveNulls();
    lasts.RemoveNulls();
    journal->Report(type, firsts, lasts, info);
  }
  stream.CloseReadStreamHeader();
  return journal;
}
