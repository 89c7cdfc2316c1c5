/*
 * Collects groups of vertices, each with a radius, and passes them to operators that each work on
 * one part. AppendVertices stores a group and selects its cells, and HandOver later gives a son
 * its cells with the radius of the group they came from. The groups as given are also what is
 * recorded and dumped.
 */
#include "ZavRiloShapeCornerFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleCornerFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynUtilDebug.h"

using Impl = ZavRiloShapeCornerFaceImpl;

Impl::ZavRiloShapeCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                 ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration) {
  // The kind of body is checked at construction, before a corner can be added.
  Context::RequireSkinOrWire(GetInputBody());
  SetAllowRemoveRedoFeature(false);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::AppendVertices(const ZavListPtrZavCell& cells, double radius) {
  // An empty group is dropped here and so reaches neither the record nor the dump.
  if (cells.IsEmpty()) return;
  _Corners.Give({{{cells, radius, ZavfynLiveCellsInputData::Vertices}}});
  Select(cells);
}

// --- One edit for each domain -----------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleCornerFaceOpe(GetFactory(), &data, part, &GetLiveInfra());
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  // The cast is not checked at run time. It holds because CreateSon makes this kind of operator,
  // so the two methods must change together.
  static_cast<ZavRiloShapeSingleCornerFaceOpe&>(son).AppendVertices(cells, _Corners[i].value);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeCornerFace;
}

// The first record names the corners and their radii twice.
void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst()) {
    std::vector<double> radii;
    std::vector<ZavListPtrZavCell> vertices;
    for (const auto& corner : corners) vertices.push_back(corner.cells), radii.push_back(corner.value);
    // When writing, Count gets the number of groups and resize changes nothing. When reading,
    // vertices is still empty and takes its length from the stream, so that the loop below reads
    // the right number of lists. Two groups give the count 2, two lists and then the radii.
    vertices.resize(record.Count(static_cast<int>(vertices.size()), ""));
    for (ZavListPtrZavCell& each : vertices) record.Objects(each);
    record.Any(radii);
  }
  // This is what fills corners when reading. The local lists above are then dropped; they had to
  // be read only to bring the stream to this point.
  ZavExchangeRunInputs(record, corners);
}

void Impl::WriteInput(ZavMathStream& stream) {
  // The inputs of the base class are written the first time only. Later writes hold just the
  // corners, and the reader has to know which kind it has.
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteLiveInputs(stream, Inputs{_Corners.GetGiven()}, *this, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "");
  int rank = 0;
  for (const Corners& corner : _Corners.GetGiven()) {
    output << "------------------------\nInitialInput #" << ++rank << "\n";
    ZavfynUtilDebug::DumpList(corner.cells, "InputVertices", output);
    output << " - RadiusValue : " << corner.value << "\n\n";
  }
  // This context is filled for printing alone, with all groups together, so a dump leaves the
  // stored corners as they are.
  Context all(*GetInputBodyWithCheck(), this, GetSoftwareConfiguration());
  for (const Corners& each : _Corners.GetGiven()) all.AppendInputData(each.cells, each.value, each.type);
  all.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
