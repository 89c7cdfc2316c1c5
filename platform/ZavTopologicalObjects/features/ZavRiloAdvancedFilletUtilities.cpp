#include "ZavRiloAdvancedFilletUtilities.h"

#include <BRep_Tool.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <algorithm>
#include <limits>
#include <vector>

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

namespace {

struct Section {
  double width, angle;
};

struct Track {
  ZavListPtrZavEdge edges;
  ZavListPtrZavFace faces;  // of the ribbon, parallel
};

Track TrackOf(const ZavDeclarativeManifold& ribbon, const ZavListPtrZavCellManifold& side) {
  ZavListPtrZavFace own, beside;
  ribbon.GetFaces(own);
  for (const ZavCellManifold* manifold : side) manifold->GetFaces(beside);
  Track track;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(own, beside, track.edges, &track.faces);
  return track;
}

// The nearest place on the whole curve of an edge: a ribbon that ends at an angle is as wide there as elsewhere.
gp_Pnt FootOn(const TopoDS_Edge& edge, const gp_Pnt& point) {
  double from = 0, to = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, from, to);
  const GeomAPI_ProjectPointOnCurve foot(point, curve);
  return foot.NbPoints() > 0 ? foot.NearestPoint() : ProjectOnEdge(edge, point).point;
}

bool RunBeside(const TopoDS_Edge& edge, const TopoDS_Edge& other) {
  constexpr double Parallel = 0.9;
  const gp_Pnt middle = MiddlePoint(edge);
  const EdgeFoot foot = ProjectOnEdge(other, middle);
  const gp_Vec along(TangentAt(edge, ParameterAt(edge, 0.5)));
  return FootOn(other, middle).Distance(middle) > LengthTolerance &&
         std::abs(along * gp_Vec(TangentAt(other, foot.parameter))) > Parallel;
}

// A support may begin behind a round. Then the strip is measured between its own borders: those that run along the
// track on the other side, or along the longest one.
void CompleteTracks(const ZavDeclarativeManifold& strip, Track (&tracks)[2]) {
  ZavListPtrZavFace own;
  strip.GetFaces(own);
  Track borders;
  ZavListPtrZavCell all;
  for (const ZavFace* face : own) face->GetCells(1, all);
  for (ZavFace* face : own) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges)
      if (std::ranges::count(all, edge) == 1) borders.edges.Append(edge->GetAsEdge()), borders.faces.Append(face);
  }
  if (tracks[0].edges.IsEmpty() && tracks[1].edges.IsEmpty() && !borders.edges.IsEmpty()) {
    const auto longest =
        std::ranges::max_element(borders.edges, {}, [](const ZavEdge* edge) { return edge->GetLength(); });
    tracks[0] = {{*longest}, {borders.faces[1 + static_cast<int>(longest - borders.edges.begin())]}};
  }
  for (const int side : {0, 1}) {
    if (!tracks[side].edges.IsEmpty() || tracks[1 - side].edges.IsEmpty()) continue;
    const Track& other = tracks[1 - side];
    for (int i = 1; i <= borders.edges.Size(); ++i)
      for (int k = 1; k <= other.edges.Size(); ++k)
        if (other.faces[k] == borders.faces[i] && RunBeside(ZavEdgeOf(*borders.edges[i]), ZavEdgeOf(*other.edges[k]))) {
          tracks[side].edges.Append(borders.edges[i]), tracks[side].faces.Append(borders.faces[i]);
          break;
        }
  }
}

// Cuts across the ribbon at several places along its first border.
std::vector<Section> SectionsOf(const Track& first, const Track& second) {
  std::vector<Section> sections;
  for (int i = 1; i <= first.edges.Size() && !second.edges.IsEmpty(); ++i) {
    const TopoDS_Edge edge = ZavEdgeOf(*first.edges[i]);
    for (const double share : {0.1, 0.5, 0.9}) {
      double unused = 0;
      const gp_Pnt from = BRep_Tool::Curve(edge, unused, unused)->Value(ParameterAt(edge, share));
      int nearest = 1;
      double distance = std::numeric_limits<double>::infinity();
      for (int k = 1; k <= second.edges.Size(); ++k)
        if (const double to = ProjectOnEdge(ZavEdgeOf(*second.edges[k]), from).distance; to < distance)
          distance = to, nearest = k;
      const gp_Pnt to = FootOn(ZavEdgeOf(*second.edges[nearest]), from);
      const gp_Dir here = OutwardNormal(ZavFaceOf(*first.faces[i]), from);
      sections.push_back({from.Distance(to), here.Angle(OutwardNormal(ZavFaceOf(*second.faces[nearest]), to))});
    }
  }
  return sections;
}

void Extremes(const std::vector<Section>& sections, double Section::*value, double& least, double& greatest) {
  const auto [low, high] = std::minmax_element(sections.begin(), sections.end(),
                                               [&](const Section& a, const Section& b) { return a.*value < b.*value; });
  least = *low.*value, greatest = *high.*value;
}

}  // namespace

HRESULT ZavRiloAdvancedFilletUtilities::EvaluateDimensions(const ZavBoneFillet& fillet, Dimensions& size) {
  int radiusType = 0, sectionType = 0;
  double sectionValue = 0;
  ZavRiloFilletUtilities::GetRadius(&fillet, size.leastRadius, size.greatestRadius, radiusType, sectionType,
                                    sectionValue);
  size.length = ZavRiloFilletUtilities::ComputeLength(&fillet);
  const std::vector<Section> sections = SectionsOf(TrackOf(fillet, fillet.GetDefinition().firstSupports),
                                                   TrackOf(fillet, fillet.GetDefinition().secondSupports));
  if (sections.empty()) return E_FAIL;
  Extremes(sections, &Section::angle, size.leastAngle, size.greatestAngle);
  return S_OK;
}

HRESULT ZavRiloAdvancedFilletUtilities::EvaluateDimensions(const ZavBoneChamfer& chamfer, double& least,
                                                           double& greatest) {
  Track tracks[2] = {TrackOf(chamfer, chamfer.GetDefinition().firstSupports),
                     TrackOf(chamfer, chamfer.GetDefinition().secondSupports)};
  CompleteTracks(chamfer, tracks);
  const std::vector<Section> sections = SectionsOf(tracks[0], tracks[1]);
  if (sections.empty()) return E_FAIL;
  Extremes(sections, &Section::width, least, greatest);
  return S_OK;
}
