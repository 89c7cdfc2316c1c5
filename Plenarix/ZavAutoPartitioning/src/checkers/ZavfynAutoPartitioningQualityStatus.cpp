/*
 * Answers questions about measures taken on a body: the least value of each kind with the cells
 * that have it, whether two statuses agree, and a text dump. Each kind of measure sits in a table
 * from cell to number. The queries and the dump share FindLeast, while comparison and recording go
 * through AreSame and ExchangeMeasures. Edge sizes can be queried and dumped, but take no part in
 * the comparison or the record.
 */
#include "ZavfynAutoPartitioningQualityStatus.h"

#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"

using Status = ZavfynAutoPartitioningQualityStatus;
template <class Cell>
using Measures = ZavHoxHashTableWithAssoc<Cell, double>;

// Margins within which two measures count as equal; SameSize also serves thicknesses.
static constexpr double SameAngle = 1e-6, SameSize = 1e-3;

// One pass gathers the cells within the margin of the least value. With a margin of 0.001, the
// values 5.0, 2.0 and 2.0005 in that order drop the first cell and keep the other two, with least
// at 2.0. An empty table gives 0 and no cells, so only the empty list tells it from a measured 0.
template <class Cell>
static void FindLeast(const Measures<Cell>& measures, double same, double& least, ZavListPtr<Cell>& cells) {
  least = 0;
  cells.RemoveAll();
  for (const auto& [cell, value] : measures) {
    if (cells.IsEmpty() || value < least - same) {
      least = value;
      cells.RemoveAll();
    }
    if (value <= least + same) cells.Append(cell);
  }
}

void Status::GetMinAngle(double& angle, ZavListPtrZavEdge& edges) const {
  FindLeast(_Angles, SameAngle, angle, edges);
}
void Status::GetMinEdgeSize(double& length, ZavListPtrZavEdge& edges) const {
  FindLeast(_EdgeSizes, SameSize, length, edges);
}
void Status::GetMinFaceSize(double& size, ZavListPtrZavFace& faces) const {
  FindLeast(_FaceSizes, SameSize, size, faces);
}
void Status::GetMinThickness(double& thickness, ZavListPtrZavFace& faces) const {
  FindLeast(_Thicknesses, SameSize, thickness, faces);
}

template <class Cell>
static bool AreSame(const Measures<Cell>& a, const Measures<Cell>& b, double same) {
  // With equal sizes, finding each cell of a in b is enough to show that both hold the same cells.
  return a.Size() == b.Size() && std::all_of(a.begin(), a.end(), [&](const auto& measure) {
           const double* other = b.Find(measure.first);
           return other && std::abs(*other - measure.second) <= same;
         });
}

bool Status::IsEqual(const Status& other) const {
  return _Body == other._Body && AreSame(_Angles, other._Angles, SameAngle) &&
         AreSame(_Thicknesses, other._Thicknesses, SameSize) && AreSame(_FaceSizes, other._FaceSizes, SameSize) &&
         ZavGetDefaultTolerance().IsEqual(_Volume, other._Volume);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

template <class Cell>
static void ExchangeMeasures(ZavOperatorRecord& record, Measures<Cell>& measures) {
  ZavListPtr<Cell> cells;
  ZavListVal<double> values;
  for (const auto& [cell, value] : measures) cells.Append(cell), values.Append(value);
  record.Any(values);
  record.Objects(cells);
  // Values and cells are paired by position, so lists of different lengths cannot be matched.
  if (values.Size() != cells.Size()) ZAV_THROW(InvalidInputData);
  for (int i = 1; i <= cells.Size(); ++i) measures.Insert(cells[i], values[i]);  // when it is new
}

void Status::Exchange(ZavOperatorRecord& record) {
  record.Object(_Body);
  ExchangeMeasures(record, _Angles);
  ExchangeMeasures(record, _Thicknesses);
  ExchangeMeasures(record, _FaceSizes);
  record.Double(_Volume, "");
}

void Status::Dump(ZavHoxOutput& output) const {
  const auto write = [&](const char* name, const auto& measures, double same, const char* others) {
    double least;
    // The cell type is derived from the key of the table, so one lambda serves edges and faces.
    ZavListPtr<std::remove_pointer_t<std::decay_t<decltype(measures.begin()->first)>>> cells;
    FindLeast(measures, same, least, cells);
    output << "#    Min " << name << " : " << least << "\n";
    if (!cells.IsEmpty())
      output << "For example on : " << cells[1]->GetTag() << " and " << cells.Size() - 1 << others << "\n";
  };
  output << "# --------------------------------------\n#    AutoPartitioning Quality Status    \n";
  write("Angle", _Angles, SameAngle, " other edges.");
  write("Thickness", _Thicknesses, SameSize, " other faces.");
  write("Face Size", _FaceSizes, SameSize, " other faces.");
  output << "#    Volume : " << _Volume << "\n";
  write("Edge Size", _EdgeSizes, SameSize, " other edges.");
}
