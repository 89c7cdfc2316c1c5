/*
 * Collects the measurements behind the grade of a sweep direction: one entry for each ribbon side
 * added, and the worst or smallest values with the place where they occur. The values are set from
 * outside; the code here gathers edges and vertices over the entries, prints the values and
 * exchanges them with a record. A null vertex or an empty super edge means that the place is not
 * known, and the texts then leave it out.
 */
#include "ZavfynAPSweepDirectionQualityData.h"

#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"

using Data = ZavfynAPSweepDirectionQualityData;

void ZavfynAPSweepDirectionQualityData::AddRibbonEntry(const ZavfynSweepableElementSide* side, const EdgeGroups& first,
                                                       const EdgeGroups& second, const EdgeGroups& crossing) {
  // The entry is filled in place; the reference holds only until the next one is added, which may
  // move the vector.
  ZavfynAPLimitingSuperEdges& entry = ribbonEntries.emplace_back();
  entry.SetRibbonSide(side);
  const auto superEdgesOf = [](const EdgeGroups& groups) {
    // Each group of edges becomes one super edge, so the number and order of the groups are kept.
    return std::vector<ZavfynAPSuperEdge>(groups.begin(), groups.end());
  };
  entry.first = superEdgesOf(first), entry.second = superEdgesOf(second), entry.crossing = superEdgesOf(crossing);
}

ZavListPtrZavEdge Data::GetLimitingEdgesAtVertex(const ZavVertex* vertex) const {
  ZavListPtrZavEdge edges;
  // Entries are joined as they come, so an edge that limits two ribbon sides can appear twice.
  for (const ZavfynAPLimitingSuperEdges& entry : ribbonEntries) edges.Append(entry.GetLimitingEdgesAtVertex(vertex));
  return edges;
}

ZavListPtrZavVertex Data::GetCrossingExtremityVertices() const {
  ZavListPtrZavVertex vertices;
  for (const ZavfynAPLimitingSuperEdges& entry : ribbonEntries) vertices.Append(entry.GetCrossingExtremities());
  // Neighbouring ribbon sides can share the ends of their crossing edges, so repeated vertices are
  // dropped.
  vertices.RemoveDuplicates();
  return vertices;
}

void Data::Dump(ZavHoxOutput& output) const {
  const auto at = [](const ZavVertex* vertex) { return vertex ? " Tag " + std::to_string(vertex->GetTag()) : ""; };
  output << " \nSweep Direction Quality Data:\n----------------------------\n"
         << " - Ribbon Min Crossing Edges Length Ratio: " << ribbonMinCrossingEdgesLengthRatio
         << "\n - Ribbon Max Angle Divergence to 90 Grade: " << ribbonMaxDivergenceGrade
         << at(ribbonMaxDivergenceVertex)
         << "\n - Start/Target Max Angle Divergence to 90 Grade: " << startTargetMaxDivergenceGrade
         << at(startTargetMaxDivergenceVertex)
         << "\n - Smallest Constraint Super Edge Length: " << smallestConstraintSuperEdgeLength;
  // The length is printed in any case, the tags only where the super edge has edges.
  if (!smallestConstraintSuperEdge.GetEdges().IsEmpty()) output << " Tags " << smallestConstraintSuperEdge.ToText();
  output << "\n - Quality Grade: " << qualityGrade << "\n\n";
}

void Data::GetQualityReport(ZavListValZavUnicodeString& lines) const {
  const auto append = [&](const char* name, double number, const std::string& more = "") {
    lines.Append(ZavUnicodeString(name) + ZavUnicodeString::FromNumber(number) + more);
  };
  // Tag 12 gives " (V_12)", and no vertex gives nothing, so the line ends after the number.
  const auto at = [](const ZavVertex* vertex) { return vertex ? " (V_" + std::to_string(vertex->GetTag()) + ")" : ""; };
  append("Quality grade: ", qualityGrade);
  lines.Append(" ");
  append("Ribbon min crossing edges length ratio: ", ribbonMinCrossingEdgesLengthRatio);
  append("Ribbon min limiting edges length ratio: ", ribbonMinLimitingEdgesLengthRatio);
  append("Ribbon angles max div to 90 grade: ", ribbonMaxDivergenceGrade, at(ribbonMaxDivergenceVertex));
  lines.Append(" ");
  append("Start/target angles max div to 90 grade: ", startTargetMaxDivergenceGrade,
         at(startTargetMaxDivergenceVertex));
  lines.Append(" ");
  const bool isKnown = !smallestConstraintSuperEdge.GetEdges().IsEmpty();
  // ToText brings its own leading blank: edges 3 and 7 give " mm [ E_3 E_7 ] ".
  append("Smallest constraint edge length: ", smallestConstraintSuperEdgeLength,
         " mm" + (isKnown ? smallestConstraintSuperEdge.ToText() : ""));
}

void Data::Exchange(ZavOperatorRecord& record) {
  // Reading and writing share these calls, so a value that is moved or added here changes the
  // layout of the record.
  record.Items(ribbonEntries, "");
  record.Double(ribbonMinCrossingEdgesLengthRatio, "");
  record.Double(ribbonMinLimitingEdgesLengthRatio, "");
  record.Double(ribbonMaxDivergenceGrade, "");
  record.Object(ribbonMaxDivergenceVertex);
  record.Double(startTargetMaxDivergenceGrade, "");
  record.Object(startTargetMaxDivergenceVertex);
  record.Double(qualityGrade, "");
  // Taken from the edges when writing and replaced by the recorded flag when reading, so an empty
  // super edge takes no more room than the flag.
  bool hasSmallest = !smallestConstraintSuperEdge.GetEdges().IsEmpty();
  record.Flag(hasSmallest, "");
  if (hasSmallest) smallestConstraintSuperEdge.Exchange(record);
  record.Length(smallestConstraintSuperEdgeLength, "");
}
