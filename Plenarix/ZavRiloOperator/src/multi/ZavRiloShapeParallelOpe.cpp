/*
 * Turns faces or edges of a body, with an offset and a count, into inputs of the parallel
 * implementation. The public append calls differ in the type of cells and the form of the support,
 * and meet in one static function that sorts and checks the cells. The operator is created without
 * a body, as each input names its own. Loading and updating both go through Set, which gives the
 * recorded inputs to the implementation.
 */
#include "ZavRiloShapeParallelOpe.h"

#include "ZavError.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeParallelImpl.h"
#include "ZavRiloShapeUtilities.h"

using Front = ZavRiloShapeParallelOpe;
using Impl = ZavRiloShapeParallelImpl;
using Data = ZavfynParallelInputData::Data;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeParallel;
}

// --- Inputs -----------------------------------------------------------------------------------------------------

static int Append(const Front& front, Data data, const ZavListPtrZavCell& cells,
                  const ZavListPtrZavFace& support = {}) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  if (!implementation) return 0;
  data.type == ZavfynParallelInputData::Faces ? ZavRiloShapeUtilities::GetFaces(cells, data.faces)
                                              : ZavRiloShapeUtilities::GetEdges(cells, data.edges);
  // The lists of data come in empty, so the sizes tell whether a cell was of the wrong kind: three
  // cells given as edges, one of them a face, leave 2 against 3 and throw.
  if (data.faces.Size() + data.edges.Size() != cells.Size()) ZAV_THROW(InternalOperator);
  return implementation->Append(data, support) ? 1 : 0;
}

// The count is cast because braces don't allow narrowing from unsigned int to int.
int Front::AppendFaces(ZavBody* body, const ZavListPtrZavCell& faces, double offset, unsigned int count) {
  return Append(
      *this,
      {.body = body, .offset = offset, .instances = static_cast<int>(count), .type = ZavfynParallelInputData::Faces},
      faces);
}

int Front::AppendEdges(ZavBody* body, const ZavListPtrZavCell& edges, double offset, unsigned int count,
                       ZavBody* support) {
  return Append(*this,
                {.body = body,
                 .offset = offset,
                 .instances = static_cast<int>(count),
                 .support = support,
                 .type = ZavfynParallelInputData::Edges},
                edges);
}

int Front::AppendEdges(ZavBody* body, const ZavListPtrZavCell& edges, double offset, unsigned int count,
                       const ZavListPtrZavCell& support) {
  // Only the faces among the support cells go on. Unlike the edges, they aren't checked for cells
  // of another kind.
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(support, faces);
  return Append(
      *this,
      {.body = body, .offset = offset, .instances = static_cast<int>(count), .type = ZavfynParallelInputData::Edges},
      edges, faces);
}

void Front::SetBothSide(bool both) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetBothSide(both);
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloShapeParallelOpe(ZavGeoFactory* factory, const ZavTopData* data) {
  return ZavCreateRiloShapeWithoutBody<Front, Impl>(factory, data);
}

static void Set(Front& front, Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  if (!implementation) return;
  implementation->SetBothSide(inputs.bothSides);
  // Goes past the static Append, since recorded cells are already sorted into faces and edges.
  for (const Impl::Recorded& each : inputs.inputs) implementation->Append(each.data, each.support);
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeParallel(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(
      stream, scale,
      [](auto& recorded, auto& inputs) {
        auto front = ZavCreateRiloShapeParallelOpe(recorded.factory, &recorded.data);
        // A null front is returned as it is, without inputs.
        if (front) Set(*front, inputs);
        return front;
      },
      false);
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  // Set gives no result, so the comma supplies true: once the inputs have been read, the update
  // counts as done.
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeParallel)
