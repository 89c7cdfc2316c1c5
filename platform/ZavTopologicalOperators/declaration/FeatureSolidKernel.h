#pragma once
// What an extrusion, a revolution, a hole or a sweep of a feature tree adds or takes away.

#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>

class ZavIPJexFeature;
class ZavIPJexProfileSurface;

inline namespace kernel {

TopoDS_Shape SolidOfFeature(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface);

// The flat profile on which an extrusion stands; null for other features.
struct FeatureFoot {
  TopoDS_Face profile;
  gp_Dir way;
};
FeatureFoot FootOfFeature(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface);

}  // namespace kernel
