/*
 * Measures fillets and chamfers on the solid by cutting across them. The borders towards the first
 * and second supports are collected as tracks, then points on the first track are paired with the
 * nearest places on the second. Each pair yields a width and a turning angle, and the callers
 * report the least and greatest of what they need. A chamfer without such borders falls back on
 * its declared lengths.
 */
#include "ZavRiloAdvancedFilletUtilities.h"

#include <BRep_Tool.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <algorithm>
#include <limits>
#include <optional>
#include <vector>

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

namespace {

struct Section {
  double width, angle;
};

// The two lists must stay in step: face i is the one of the ribbon that edge i bounds, and its
// normal is taken there.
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
  // Where no perpendicular meets the curve, the nearest place on the edge itself has to do.
  return foot.NbPoints() > 0 ? foot.NearestPoint() : ProjectOnEdge(edge, point).point;
}

// Cuts across the ribbon at several places along its first border.
std::vector<Section> SectionsOf(const Track& first, const Track& second) {
  std::vector<Section> sections;
  // Without edges on either side there are no sections, which the callers take as failure or as a
  // reason to fall back.
  for (int i = 1; i <= first.edges.Size() && !second.edges.IsEmpty(); ++i) {
    const TopoDS_Edge edge = ZavEdgeOf(*first.edges[i]);
    // Places inside the edge rather than its ends, where neighbouring features meet the ribbon.
    for (const double share : {0.1, 0.5, 0.9}) {
      double unused = 0;
      const gp_Pnt from = BRep_Tool::Curve(edge, unused, unused)->Value(ParameterAt(edge, share));
      int nearest = 1;
      double distance = std::numeric_limits<double>::infinity();
      // The edge is chosen by distance to its trimmed part. Whole curves would mislead here, as
      // the extension of a remote edge may pass closer than the edge that lies opposite.
      for (int k = 1; k <= second.edges.Size(); ++k)
        if (const double to = ProjectOnEdge(ZavEdgeOf(*second.edges[k]), from).distance; to < distance)
          distance = to, nearest = k;
      const gp_Pnt to = FootOn(ZavEdgeOf(*second.edges[nearest]), from);
      const gp_Dir here = OutwardNormal(ZavFaceOf(*first.faces[i]), from);
      // The angle lies between the outward normals at the two borders: a round between
      // perpendicular walls gives about 1.5708.
      sections.push_back({from.Distance(to), here.Angle(OutwardNormal(ZavFaceOf(*second.faces[nearest]), to))});
    }
  }
  return sections;
}

// Where a support begins behind a round, the strip has no border on it: as it was before the round.
std::optional<double> WidthBetweenRounds(const ZavBoneChamfer::Definition& strip) {
  ZavListPtrZavFace sides[2];
  for (const ZavCellManifold* support : strip.firstSupports) support->GetFaces(sides[0]);
  for (const ZavCellManifold* support : strip.secondSupports) support->GetFaces(sides[1]);
  constexpr int TwoLengths = 0;
  // The formula below needs two lengths and a face on each side; otherwise there is no width.
  if (strip.type != TwoLengths || sides[0].IsEmpty() || sides[1].IsEmpty()) return {};
  gp_Dir normals[2];
  for (const int side : {0, 1}) {
    const TopoDS_Face face = ZavFaceOf(*sides[side][1]);
    normals[side] = OutwardNormal(face, InnerParameter(face));
  }
  const double one = strip.firstValue, other = strip.secondValue;
  // The law of cosines, with the angle between the supports expressed by their normals. Lengths 1
  // and 1 on perpendicular sides have a product of 0 and give the root of 2, 1.4142; normals that
  // nearly agree bring the width close to 1 + 1 = 2.
  return std::sqrt(one * one + other * other + 2 * one * other * normals[0].Dot(normals[1]));
}

void Extremes(const std::vector<Section>& sections, double Section::*value, double& least, double& greatest) {
  // Needs at least one section, since both iterators are dereferenced; the callers return before
  // this if there are none.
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
  // Radii and length have been filled in by now, so after E_FAIL just the angles are still as the
  // caller left them.
  if (sections.empty()) return E_FAIL;
  Extremes(sections, &Section::angle, size.leastAngle, size.greatestAngle);
  return S_OK;
}

HRESULT ZavRiloAdvancedFilletUtilities::EvaluateDimensions(const ZavBoneChamfer& chamfer, double& least,
                                                           double& greatest) {
  const ZavBoneChamfer::Definition& definition = chamfer.GetDefinition();
  const std::vector<Section> sections =
      SectionsOf(TrackOf(chamfer, definition.firstSupports), TrackOf(chamfer, definition.secondSupports));
  if (sections.empty()) {
    const std::optional<double> width = WidthBetweenRounds(definition);
    // On failure both results keep the values that the caller put in.
    if (width) least = greatest = *width;
    return width ? S_OK : E_FAIL;
  }
  Extremes(sections, &Section::width, least, greatest);
  return S_OK;
}
