#pragma once
// Surfaces beyond the borders of their faces: nearest points, and the points and curves where they meet.

#include <Geom2d_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <TopLoc_Location.hxx>
#include <TopoDS_Edge.hxx>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class GeomAPI_ProjectPointOnSurf;

inline namespace kernel {

class Sheet {
 public:
  explicit Sheet(const Handle(Geom_Surface) & surface);

  struct Foot {
    gp_Pnt point;
    gp_Dir normal;        // of the surface's own parametrisation
    gp_Pnt2d parameter;   // periodic ones as near as possible to the hint
    double distance = 0;  // along the normal
  };
  // Free-form surfaces look from the hint on, and everywhere when that fails.
  Foot FootOf(const gp_Pnt& point, const gp_Pnt2d& hint) const;
  // For hints that are good: free-form surfaces never look elsewhere.
  Foot FootNear(const gp_Pnt& point, const gp_Pnt2d& hint) const;

  const Handle(Geom_Surface) & Surface() const { return _Surface; }
  GeomAbs_SurfaceType Type() const { return _Adaptor.GetType(); }
  const GeomAdaptor_Surface& Adaptor() const { return _Adaptor; }
  gp_Pnt2d Near(gp_Pnt2d parameter, const gp_Pnt2d& hint) const;  // shifted by whole periods

 private:
  void LookEverywhere(const gp_Pnt& point) const;
  std::optional<Foot> Search(const gp_Pnt& point, gp_Pnt2d from) const;
  gp_Pnt2d Beyond(const gp_Pnt2d& parameter) const;
  std::optional<Foot> SearchInside(const gp_Pnt& point, const gp_Pnt2d& from) const;

  Handle(Geom_Surface) _Surface;
  GeomAdaptor_Surface _Adaptor;
  mutable std::shared_ptr<GeomAPI_ProjectPointOnSurf> _Everywhere;  // samples the whole surface when it is made
};

// The parameters of the nearest point on a plane, cylinder, cone, sphere or torus; nothing on other surfaces.
std::optional<gp_Pnt2d> FootOnSimple(const GeomAdaptor_Surface& surface, const gp_Pnt& point);

// A piece of a curve with its images on the surfaces it runs on.
struct CurvePiece {
  Handle(Geom_Curve) curve;
  double first = 0, last = 0;
};

// Lines and circles go on beyond the piece, others end.
double NearestParameter(const CurvePiece& piece, const gp_Pnt& point);

// The simplest curve through the points that `at` gives for 0 to 1: a line, an arc, else a spline. Its parameters grow
// with those of `at`. A spline strays no farther than `within` where it can.
CurvePiece CurveThrough(const std::function<gp_Pnt(double)>& at, double within = 2e-7);

// The piece of a known curve from one point over another to a third, turned round where needed. Null when the curve
// is bounded and the points lie beyond its ends.
std::optional<CurvePiece> PieceOf(const Handle(Geom_Curve) & curve, const gp_Pnt& from, const gp_Pnt& over,
                                  const gp_Pnt& to);

CurvePiece StraightPiece(const gp_Pnt& from, const gp_Pnt& to);

struct SheetNear {
  const Sheet* sheet;
  gp_Pnt2d hint;
  double beside = 0;  // how far the point should lie from it, along its normal
};
// The point nearest to `from` that lies on all surfaces and all curves, within a distance. The curves go on straight
// beyond their ends.
std::optional<gp_Pnt> MeetingPoint(const gp_Pnt& from, std::vector<SheetNear> sheets,
                                   std::vector<const CurvePiece*> curves, double within = 1e-6);

// A copy of the surface with each point moved along its normal; points keep their parameters. One that was turned may
// reach across its axis, and grows the other way beyond that: `inUse` is a place on the side that counts.
Handle(Geom_Surface) GrownSurface(const Handle(Geom_Surface) & old, double growth, const gp_Pnt2d& inUse);

// The image of a curve in the surface's parameters, with the same parametrisation. `hint` is near its middle.
Handle(Geom2d_Curve) ImageOn(const Sheet& sheet, const CurvePiece& piece, const gp_Pnt2d& hint);

// Gives an edge its image on the surface of one of its faces. `edge` runs as it does around the face when that is
// forward. Two halves of one closed surface each keep their own image.
void AddImage(const TopoDS_Edge& edge, const Handle(Geom2d_Curve) & image, const Handle(Geom_Surface) & surface,
              const TopLoc_Location& location);

}  // namespace kernel
