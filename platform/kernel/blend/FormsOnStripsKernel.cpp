#include "FormsOnStripsKernel.h"

#include <gp_Lin.hxx>

#include "GainKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Faces = std::vector<TopoDS_Face>;

// The bevels and rounds beside the faces, and what lies beyond them; and where something hides a part of an edge
// between a face and the next side.
struct Strips {
  std::set<int> strips, sides;
  std::vector<Bnd_Box> hidden;
};

// The part of a line between two edges on it; void for others.
Bnd_Box GapBetween(const TopoDS_Edge& one, const TopoDS_Edge& other) {
  Bnd_Box gap;
  const BRepAdaptor_Curve curves[] = {BRepAdaptor_Curve(one), BRepAdaptor_Curve(other)};
  if (curves[0].GetType() != GeomAbs_Line || curves[1].GetType() != GeomAbs_Line) return gap;
  const gp_Lin line = curves[0].Line();
  if (!line.Direction().IsParallel(curves[1].Line().Direction(), SameDirection) ||
      line.Distance(curves[1].Value(curves[1].FirstParameter())) > LengthTolerance)
    return gap;
  double ends[2][2];
  for (const int i : {0, 1}) {
    const auto heightOf = [&](double at) { return gp_Vec(line.Location(), curves[i].Value(at)).Dot(line.Direction()); };
    const double first = heightOf(curves[i].FirstParameter()), last = heightOf(curves[i].LastParameter());
    ends[i][0] = std::min(first, last), ends[i][1] = std::max(first, last);
  }
  const double from = std::min(ends[0][1], ends[1][1]), to = std::max(ends[0][0], ends[1][0]);
  if (to - from < LengthTolerance) return gap;
  for (const double height : {from, to}) gap.Add(line.Location().Translated(gp_Vec(line.Direction()) * height));
  return gap;
}

// As a rib does that stands across a corner of the outline: the corner comes out beside it when a side moves.
void AddHiddenCorners(const FaceGraph& graph, const std::set<int>& moving, Strips& found) {
  for (const int face : moving) {
    const std::vector<int>& links = graph.LinksOf(face);
    for (size_t i = 0; i < links.size(); i++)
      for (size_t j = 0; j < i; j++) {
        const int next = graph.Across(links[i], face);
        if (next < 0 || moving.contains(next) || next != graph.Across(links[j], face) || !IsFlat(graph.Face(next)))
          continue;
        const Bnd_Box gap = GapBetween(graph.Links()[links[i]].edge, graph.Links()[links[j]].edge);
        if (gap.IsVoid()) continue;
        found.hidden.push_back(gap);
        found.sides.insert(next);
      }
  }
}

Strips StripsBeside(const FaceGraph& graph, const std::set<int>& moving, const std::vector<BevelToKeep>& bevels) {
  Strips found;
  found.sides = moving;
  const auto isBeside = [&](int face) {
    return face >= 0 && std::ranges::any_of(graph.LinksOf(face),
                                            [&](int link) { return moving.contains(graph.Across(link, face)); });
  };
  for (const BevelToKeep& bevel : bevels) {
    if (bevel.isTurned) continue;
    for (const TopoDS_Face& face : bevel.faces) found.sides.insert(graph.FindFace(face));
    const auto leadsThere = [&](const TopoDS_Face& face) { return isBeside(graph.FindFace(face)); };
    if (std::ranges::none_of(bevel.faces, leadsThere)) continue;
    for (const TopoDS_Face& face : bevel.faces) found.strips.insert(graph.FindFace(face));
    for (const Faces& side : bevel.sides)
      for (const TopoDS_Face& face : side) found.sides.insert(graph.FindFace(face));
  }
  for (const int face : moving)
    for (const int link : graph.LinksOf(face)) {
      const int round = graph.Across(link, face);
      if (round < 0 || moving.contains(round) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      const SurfaceKind kind = FormOf(graph.Face(round)).kind;
      if (kind != SurfaceKind::Cylinder && kind != SurfaceKind::Torus) continue;
      found.strips.insert(round);
      for (const int other : graph.LinksOf(round))
        if (const int side = graph.Across(other, round); side >= 0 && KindOfEdge(graph, other) == EdgeKind::Smooth)
          found.sides.insert(side);
    }
  for (const BevelToKeep& bevel : bevels) {  // that lead on around the corners
    const auto leadsOn = [&](const TopoDS_Face& face) {
      const int own = graph.FindFace(face);
      return own >= 0 && std::ranges::any_of(graph.LinksOf(own),
                                             [&](int link) { return found.strips.contains(graph.Across(link, own)); });
    };
    if (bevel.isTurned || std::ranges::none_of(bevel.faces, leadsOn)) continue;
    for (const Faces& side : bevel.sides)
      for (const TopoDS_Face& face : side) found.sides.insert(graph.FindFace(face));
  }
  AddHiddenCorners(graph, moving, found);
  found.strips.erase(-1), found.sides.erase(-1);
  return found;
}

// Whether the whole solid lies behind a flat face: it is one of its outer sides.
bool IsOuterSide(const FaceGraph& graph, int face) {
  if (!IsFlat(graph.Face(face))) return false;
  const gp_Pln plane = PlaneNear(graph.Face(face));
  return std::ranges::all_of(graph.Points(), [&](const gp_Pnt& point) {
    return gp_Vec(plane.Location(), point).Dot(plane.Axis().Direction()) < LengthTolerance;
  });
}

// Where strips and hidden corners are, and where they get to.
std::vector<Bnd_Box> PlacesOf(const FaceGraph& graph, const Strips& strips, const gp_Vec& way) {
  std::vector<Bnd_Box> places = strips.hidden;
  for (const int strip : strips.strips) places.push_back(BoxOf(graph.Face(strip)));
  gp_Trsf there;
  there.SetTranslation(way);
  for (Bnd_Box& box : places) {
    box.Add(box.Transformed(there));
    box.Enlarge(LengthTolerance);
  }
  return places;
}

// Where the solid hides what joins two pieces: a fin that leans on a wall comes out of the top again, with its sides
// and its slope on the same surfaces. Void where nothing does.
Bnd_Box HiddenBetween(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<int>& one,
                      const std::vector<int>& other) {
  constexpr int LEAST = 3;  // surfaces in common; two ribs in a row share their front and top
  Bnd_Box hidden;
  int shared = 0;
  const auto verticesOf = [&](int face) {
    std::vector<gp_Pnt> points;
    for (TopExp_Explorer vertex(graph.Face(face), TopAbs_VERTEX); vertex.More(); vertex.Next())
      points.push_back(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())));
    return points;
  };
  for (const int face : one) {
    const auto isSame = [&](int next) {
      return OnSameSurface(graph.Face(next), graph.Face(face)) && LookAlike(graph.Face(next), graph.Face(face));
    };
    const auto next = std::ranges::find_if(other, isSame);
    if (next == other.end()) continue;
    shared++;
    std::pair<gp_Pnt, gp_Pnt> nearest;
    double gap = RealLast();
    for (const gp_Pnt& from : verticesOf(face))
      for (const gp_Pnt& to : verticesOf(*next))
        if (const double distance = from.Distance(to); distance < gap) gap = distance, nearest = {from, to};
    hidden.Add(nearest.first), hidden.Add(nearest.second);
    const gp_Pnt middle((nearest.first.XYZ() + nearest.second.XYZ()) / 2);
    if (LocateInSolid(solid, middle) > 0) return {};
  }
  return shared < LEAST ? Bnd_Box() : hidden;
}

// A round that runs on into two other faces lies between these, as at the foot of a wall, and so does the patch where
// such rounds meet: what stands on them ends there.
void LeaveRoundsBetweenOthers(const FaceGraph& graph, std::vector<bool>& isOpen) {
  const auto liesBetween = [&](int face) {
    std::set<int> others;
    for (const int link : graph.LinksOf(face))
      if (const int next = graph.Across(link, face);
          next >= 0 && !isOpen[next] && KindOfEdge(graph, link) == EdgeKind::Smooth)
        others.insert(next);
    return others.size() > 1;
  };
  for (bool goesOn = true; goesOn;) {
    goesOn = false;
    for (int face = 0; face < graph.NbFaces(); face++)
      if (isOpen[face] && !IsFlat(graph.Face(face)) && liesBetween(face)) isOpen[face] = false, goesOn = true;
  }
}

bool IsBore(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() != GeomAbs_Cylinder) return false;
  const gp_Pnt2d inside = InnerParameter(face);
  const gp_Pnt place = PointAt(face, inside);
  const gp_Lin axis(surface.Cylinder().Axis());
  const gp_Pnt centre = axis.Location().Translated(gp_Vec(axis.Direction()) *
                                                   gp_Vec(axis.Location(), place).Dot(gp_Vec(axis.Direction())));
  return gp_Vec(place, centre).Dot(gp_Vec(OutwardNormal(face, inside))) > 0;
}

// What the strips touch on their way, and what hangs together without them, their sides and the outer sides of the
// solid. Rounds that lead there smoothly are none of it.
std::vector<Faces> FormsOn(const TopoDS_Shape& solid, const FaceGraph& graph, const Strips& strips,
                           const std::vector<Bnd_Box>& places, bool boresAlone) {
  constexpr size_t MOST = 40;  // of faces: such is no longer a form on a strip
  const auto isSide = [&](int face) {
    return std::ranges::any_of(
        strips.sides, [&](int side) { return side == face || OnSameSurface(graph.Face(side), graph.Face(face)); });
  };
  std::vector<bool> isOpen(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); face++)
    isOpen[face] = !strips.strips.contains(face) && !isSide(face) && !IsOuterSide(graph, face) &&
                   (!boresAlone || IsBore(graph.Face(face)));
  const std::vector<bool> wasOpen = isOpen;
  LeaveRoundsBetweenOthers(graph, isOpen);
  const auto isReached = [&](int face) {
    const Bnd_Box box = BoxOf(graph.Face(face));
    return std::ranges::any_of(places, [&](const Bnd_Box& place) { return !place.IsOut(box); });
  };
  // Free forms beside such rounds may run on into them roughly, as the neck of a case does.
  const auto endsSharply = [&](int face) {
    const bool isFree = FormOf(graph.Face(face)).kind == SurfaceKind::Free;
    return std::ranges::all_of(graph.LinksOf(face), [&](int link) {
      const int next = graph.Across(link, face);
      return next < 0 || isOpen[next] || (!(isFree && wasOpen[next]) && KindOfEdge(graph, link) != EdgeKind::Smooth);
    });
  };
  std::vector<std::vector<int>> pieces = PiecesAmong(graph, isOpen);
  std::erase_if(pieces, [&](const std::vector<int>& piece) {
    return piece.size() > MOST || !std::ranges::all_of(piece, endsSharply);
  });
  std::vector<Faces> forms;
  for (const std::vector<int>& form : pieces) {
    const auto isReachedBelow = [&](const std::vector<int>& other) {
      if (&form == &other) return false;
      const Bnd_Box hidden = HiddenBetween(solid, graph, form, other);
      return !hidden.IsVoid() &&
             std::ranges::any_of(places, [&](const Bnd_Box& place) { return !place.IsOut(hidden); });
    };
    if (std::ranges::any_of(form, isReached) || std::ranges::any_of(pieces, isReachedBelow))
      forms.push_back(FacesOf(graph, form));
  }
  return forms;
}

}  // namespace

bool HasStripsBeside(const FaceGraph& graph, const std::set<int>& moving, const std::vector<BevelToKeep>& bevels) {
  const Strips strips = StripsBeside(graph, moving, bevels);
  return !strips.strips.empty() || !strips.hidden.empty();
}

FormsOnStrips FindFormsOnStrips(const TopoDS_Shape& solid, const FaceGraph& graph, const std::set<int>& moving,
                                const std::vector<BevelToKeep>& bevels, const gp_Vec& way, bool boresAlone) {
  const Strips strips = StripsBeside(graph, moving, bevels);
  const std::vector<Bnd_Box> places = PlacesOf(graph, strips, way);
  return {FormsOn(solid, graph, strips, places, boresAlone), places, !strips.strips.empty()};
}

}  // namespace kernel
