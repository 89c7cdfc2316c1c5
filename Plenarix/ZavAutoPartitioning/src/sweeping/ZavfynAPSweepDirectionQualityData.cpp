#include "ZavfynAPSweepDirectionQualityData.h"

#include "ModelRecord.h"
#include "ZavHoxOutput.h"

using Data = ZavfynAPSweepDirectionQualityData;

ZavListPtrZavEdge Data::GetLimitingEdgesAtVertex(const ZavVertex* vertex) const {
  ZavListPtrZavEdge edges;
  for (const ZavfynAPLimitingSuperEdges& entry : ribbonEntries) edges.Append(entry.GetLimitingEdgesAtVertex(vertex));
  return edges;
}

ZavListPtrZavVertex Data::GetCrossingExtremityVertices() const {
  ZavListPtrZavVertex vertices;
  for (const ZavfynAPLimitingSuperEdges& entry : ribbonEntries) vertices.Append(entry.GetCrossingExtremities());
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
  if (!smallestConstraintSuperEdge.GetEdges().IsEmpty()) output << " Tags " << smallestConstraintSuperEdge.ToText();
  output << "\n - Quality Grade: " << qualityGrade << "\n\n";
}

void Data::GetQualityReport(ZavListValZavUnicodeString& lines) const {
  const auto append = [&](const char* name, double number, const std::string& more = "") {
    lines.Append(ZavUnicodeString(name) + ZavUnicodeString::FromNumber(number) + more);
  };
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
  append("Smallest constraint edge length: ", smallestConstraintSuperEdgeLength,
         " mm" + (isKnown ? smallestConstraintSuperEdge.ToText() : ""));
}

void Data::Stream(ZavMathStream& stream) const {
  stream.WriteLong(static_cast<std::int32_t>(ribbonEntries.size()));
  for (const ZavfynAPLimitingSuperEdges& entry : ribbonEntries) entry.Stream(stream);
  for (const double number :
       {ribbonMinCrossingEdgesLengthRatio, ribbonMinLimitingEdgesLengthRatio, ribbonMaxDivergenceGrade,
        startTargetMaxDivergenceGrade, qualityGrade, smallestConstraintSuperEdgeLength})
    stream.WriteDouble(number);
  stream.WriteObject(ribbonMaxDivergenceVertex);
  stream.WriteObject(startTargetMaxDivergenceVertex);
  stream.WriteObjects(smallestConstraintSuperEdge.GetEdges());
}

void Data::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory) {
  for (int left = stream.ReadCount(); left > 0; --left) ribbonEntries.emplace_back().UnStream(stream, factory);
  for (double* number :
       {&ribbonMinCrossingEdgesLengthRatio, &ribbonMinLimitingEdgesLengthRatio, &ribbonMaxDivergenceGrade,
        &startTargetMaxDivergenceGrade, &qualityGrade, &smallestConstraintSuperEdgeLength})
    stream.ReadDouble(*number);
  ribbonMaxDivergenceVertex = stream.ReadObject<ZavVertex>(factory);
  startTargetMaxDivergenceVertex = stream.ReadObject<ZavVertex>(factory);
  smallestConstraintSuperEdge = ZavfynAPSuperEdge(ReadCells<ZavEdge>(stream, factory));
}
