#include "SoundKernel.h"

#include <BRepBndLib.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepCheck_Edge.hxx>
#include <BRepCheck_Vertex.hxx>
#include <BRepCheck_Wire.hxx>
#include <BndLib_Add2dCurve.hxx>
#include <Bnd_Box.hxx>
#include <Bnd_Box2d.hxx>
#include <ElSLib.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <TopTools_MapOfShape.hxx>

#include "BordersKernel.h"
#include "CheckLimits.h"
#include "CollisionKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "WellFormedKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

namespace {

double ReachOf(const TopoDS_Shape& vertex) {
  return BRep_Tool::Tolerance(TopoDS::Vertex(vertex));
}

// Of all vertices of a shape. An explorer would take several times as long.
double FarthestReach(const TopoDS_Shape& shape) {
  if (shape.ShapeType() == TopAbs_VERTEX) return ReachOf(shape);
  double farthest = 0;
  for (TopoDS_Iterator child(shape, false, false); child.More(); child.Next())
    farthest = std::max(farthest, FarthestReach(child.Value()));
  return farthest;
}

// How far the ends of an edge lie apart; those of its curve, where they are nearer: it may begin far from its vertex.
double LengthBetween(const TopoDS_Vertex& start, const TopoDS_Vertex& end, const TopoDS_Edge& edge) {
  const double length = BRep_Tool::Pnt(start).Distance(BRep_Tool::Pnt(end));
  const auto [curve, first, last] = PieceOf(edge);
  return curve.IsNull() ? length : std::min(length, curve->Value(first).Distance(curve->Value(last)));
}

// Whether one end of an edge reaches over the other: so the kernel hides that faces do not meet.
bool HasSwallowedEdge(const TopoDS_Face& face) {
  if (FarthestReach(face) <= CheckLimits::SwallowingEnd) return false;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    const TopoDS_Vertex first = TopExp::FirstVertex(edge);
    const TopoDS_Vertex last = TopExp::LastVertex(edge);
    if (first.IsNull() || last.IsNull() || first.IsSame(last)) continue;
    const double reach = std::max(ReachOf(first), ReachOf(last));
    if (reach > CheckLimits::SwallowingEnd && reach > LengthBetween(first, last, edge)) return true;
  }
  return false;
}

}  // namespace

bool ChangeIsSound(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  if (!TopExp_Explorer(before, TopAbs_SOLID).More()) return NewFacesAreSound(before, after);  // skins are open
  TopTools_MapOfShape known;
  for (const TopoDS_Shape& shell : EachShell(before)) known.Add(shell);
  for (const TopoDS_Shape& shell : EachShell(after))
    if (!known.Contains(shell) && !BRep_Tool::IsClosed(shell)) return false;
  return NewFacesAreSound(before, after);
}

bool NewFacesAreSound(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  return NewFacesAreSound(FacesExchanged(before, after));
}

// Merging round faces, the kernel may leave the border of a hole behind as a face of its own, which its check passes.
// Specks between rough faces may be turned, too: the normal form takes them out.
static bool IsOnlyHole(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  return surface.GetType() != GeomAbs_Plane && surface.GetType() <= GeomAbs_Torus && face.NbChildren() == 1 &&
         MeasureArea(face).amount < -LengthTolerance * LengthTolerance;
}

static bool HasSoundBorders(const TopoDS_Face& face, const std::function<bool(const TopoDS_Shape&)>& isOldWire);

bool NewFacesAreSound(const FacesOfTwo& exchanged) {
  TopTools_MapOfShape old;
  for (const TopoDS_Face& face : exchanged.gone)
    for (const TopoDS_Shape& wire : EachPart(face)) old.Add(wire);
  const auto isOld = [&](const TopoDS_Shape& wire) { return old.Contains(wire); };
  return std::ranges::all_of(exchanged.come, [&](const TopoDS_Face& face) {
    const double reach = FarthestReach(face);
    const bool isFlat = IsFlat(face);  // others need curves of their own
    const auto hadIt = [&](const TopoDS_Face& gone) { return reach <= 2 * FarthestReach(gone); };
    const auto hadSwallowed = [&](const TopoDS_Face& gone) { return hadIt(gone) && HasSwallowedEdge(gone); };
    return (reach <= CheckLimits::Gap || std::ranges::any_of(exchanged.gone, hadIt)) && !IsOnlyHole(face) &&
           !FindFlaw(face, isFlat ? isOld : std::function<bool(const TopoDS_Shape&)>()) &&  // what no file can hold
           (!HasSwallowedEdge(face) || std::ranges::any_of(exchanged.gone, hadSwallowed)) &&
           HasSoundBorders(face, isOld);
  });
}

// Flat, and every new edge straight or round, and exact: what can be wrong with such a face shows while it is made.
static bool IsPlain(const TopoDS_Face& face, const TopTools_MapOfShape& oldBorders) {
  if (!IsFlat(face)) return false;
  TopLoc_Location location;
  for (const TopoDS_Shape& wire : EachPart(face)) {
    if (oldBorders.Contains(wire)) continue;
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
      double first = 0, last = 0;
      const Handle(Geom_Curve)& curve = BRep_Tool::Curve(edge, location, first, last);
      if (curve.IsNull() || BRep_Tool::Tolerance(edge) > 2 * Precision::Confusion() ||
          !(curve->IsKind(STANDARD_TYPE(Geom_Line)) || curve->IsKind(STANDARD_TYPE(Geom_Circle))))
        return false;
    }
  }
  return true;
}

bool FewAreSound(const SolidChange& change) {
  if (HasNewThreads(change.exchanged)) return false;
  FacesOfTwo doubtful = change.exchanged;
  if (doubtful.come.size() > CheckLimits::ManyFaces) return true;
  std::erase_if(doubtful.come, [&](const TopoDS_Face& face) { return IsPlain(face, change.oldBorders); });
  return doubtful.come.empty() || NewFacesAreSound(doubtful);
}

static bool HasFault(const Handle(BRepCheck_Result) & check, const TopoDS_Shape& shape, const TopoDS_Shape& context) {
  check->InContext(context);
  const auto fails = [&](const TopoDS_Shape& on) {
    const BRepCheck_ListOfStatus& found = check->StatusOnShape(on);
    return std::any_of(found.begin(), found.end(), [](BRepCheck_Status status) { return status != BRepCheck_NoError; });
  };
  return fails(shape) || fails(context);
}

// Whether borders pass a corner twice, as where a hole touches the outline.
static bool BordersTouch(const TopoDS_Face& face) {
  TopTools_MapOfShape starts;
  for (const TopoDS_Shape& wire : EachPart(face))
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire))
      if (!starts.Add(TopExp::FirstVertex(edge, true))) return true;
  return false;
}

// Beside some hyperbolas the kernel cannot tell.
static bool MayCrossItself(const TopoDS_Shape& wire, const TopoDS_Face& face) {
  TopoDS_Edge one, other;
  const Handle(BRepCheck_Wire) check = new BRepCheck_Wire(TopoDS::Wire(wire));
  try {
    return check->SelfIntersect(face, one, other) != BRepCheck_NoError;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return true;
  }
}

// The kernel's check of a flat face, but for what is told sooner from its borders: whether they close, run the right
// way round and keep clear of each other. True: it is sound.
static bool IsSoundFlat(const TopoDS_Face& face) {
  if (BordersTouch(face)) return false;
  std::vector<TopoDS_Edge> edges;
  for (const TopoDS_Shape& wire : EachPart(face)) {
    if (MayCrossItself(wire, face)) return false;
    for (const TopoDS_Edge& each : EachPart<TopoDS_Edge>(wire)) {
      const TopoDS_Edge& edge = edges.emplace_back(each);
      if (HasFault(new BRepCheck_Edge(edge), edge, face)) return false;
      for (const TopoDS_Vertex& vertex : EachPart<TopoDS_Vertex>(edge))
        if (HasFault(new BRepCheck_Vertex(vertex), vertex, edge)) return false;
    }
  }
  return !BordersCross(face, edges, RoughBox(face));
}

// Borders inside a flat face that are as before, and so far from new ones that only their place matters.
class OldHoles {
 public:
  explicit OldHoles(const TopoDS_Face& face, const std::function<bool(const TopoDS_Shape&)>& isOldWire)
      : _Rest(TopoDS::Face(face.EmptyCopied().Oriented(TopAbs_FORWARD))) {
    std::vector<std::pair<TopoDS_Shape, Bnd_Box>> borders;
    double widest = 0;
    for (TopoDS_Iterator wire(face, Standard_False); wire.More(); wire.Next()) {
      borders.emplace_back(wire.Value(), RoughBox(wire.Value()));
      widest = std::max(widest, borders.back().second.SquareExtent());
    }
    const auto mayBeOutline = [&](const Bnd_Box& box) { return box.SquareExtent() > widest / 4; };
    std::vector<std::pair<TopoDS_Shape, Bnd_Box>> old;
    std::vector<Change> changes;
    for (const auto& [wire, box] : borders)
      if (!mayBeOutline(box) && isOldWire(wire)) {
        old.emplace_back(wire, box);
      } else {
        BRep_Builder().Add(_Rest, wire);
        for (const TopoDS_Shape& edge : EachPart(wire)) changes.push_back({BoxOf(edge), BoxOfBorder(edge)});
      }
    for (const auto& [wire, box] : old) {
      if (IsNear(wire, box, changes))
        BRep_Builder().Add(_Rest, wire);
      else
        _Holes.push_back(wire);
    }
  }

  const TopoDS_Face& Rest() const { return _Rest; }
  bool AreInside() const {
    if (_Holes.empty()) return true;
    const std::vector<Border> borders = BordersOf(_Rest);
    const gp_Pln plane = BRepAdaptor_Surface(_Rest, false).Plane();
    return std::ranges::all_of(_Holes, [&](const TopoDS_Shape& wire) {
      double u = 0, v = 0;
      const TopExp_Explorer corner(wire, TopAbs_VERTEX);
      ElSLib::Parameters(plane, BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())), u, v);
      int turns = 0;
      for (const Border& border : borders) turns += border.TurnsAround({u, v});
      return turns == 1;
    });
  }

 private:
  struct Change {
    Bnd_Box box;
    Bnd_Box2d onSurface;  // tight on leaning faces, too
  };

  bool IsNear(const TopoDS_Shape& wire, const Bnd_Box& roughly, const std::vector<Change>& changes) const {
    if (std::ranges::all_of(changes, [&](const Change& change) { return roughly.IsOut(change.box); })) return false;
    Bnd_Box2d box;
    for (const TopoDS_Shape& edge : EachPart(wire)) box.Add(BoxOfBorder(edge));
    return std::ranges::any_of(changes, [&](const Change& change) { return !box.IsOut(change.onSurface); });
  }

  Bnd_Box2d BoxOfBorder(const TopoDS_Shape& edge) const {
    const auto [curve, first, last] = ImageOn(_Rest, TopoDS::Edge(edge));
    Bnd_Box2d box;
    BndLib_Add2dCurve::Add(curve, first, last, LengthTolerance, box);
    return box;
  }

  TopoDS_Face _Rest;
  std::vector<TopoDS_Shape> _Holes;
};

bool IsSound(const TopoDS_Face& face, const std::function<bool(const TopoDS_Shape&)>& isOldWire) {
  return !HasSwallowedEdge(face) && HasSoundBorders(face, isOldWire);
}

// Whether the border of a curved face leaps across its surface, as where the edge at a pole is missing. In space its
// ends meet all the same, which contents the kernel's check, but the face may then be measured as nothing. Once around
// a closed surface is no leap: faces that go all the way round may lack a seam.
static bool BorderLeaps(const TopoDS_Face& face) {
  constexpr double Farthest = 0.5;  // of the way across the face; rough corners of narrow ones gape, too
  struct Side {
    TopoDS_Vertex from, to;
    gp_Pnt2d start, end;
  };
  std::vector<Side> sides;
  Bnd_Box2d box;
  for (const TopoDS_Edge& edge : EachEdge(TopoDS::Face(face.Oriented(TopAbs_FORWARD)))) {
    if (edge.Orientation() > TopAbs_REVERSED) continue;
    const auto [image, first, last] = ImageOn(face, edge);
    if (image.IsNull()) return false;
    Side side{TopExp::FirstVertex(edge, true), TopExp::LastVertex(edge, true), image->Value(first), image->Value(last)};
    if (edge.Orientation() == TopAbs_REVERSED) std::swap(side.start, side.end);
    for (const gp_Pnt2d& at : {side.start, image->Value((first + last) / 2), side.end}) box.Add(at);
    sides.push_back(side);
  }
  if (box.IsVoid()) return false;
  double u[2], v[2];
  box.Get(u[0], v[0], u[1], v[1]);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  double from[2], to[2];
  surface->Bounds(from[0], to[0], from[1], to[1]);
  const auto isNear = [&](double way, double width, bool isClosed, int direction) {
    if (std::abs(way) <= Farthest * width) return true;
    return isClosed && std::abs(std::remainder(way, to[direction] - from[direction])) <= Farthest * width;
  };
  const auto goesOn = [&](const Side& one, const Side& next) {
    return one.to.IsSame(next.from) && isNear(next.start.X() - one.end.X(), u[1] - u[0], surface->IsUClosed(), 0) &&
           isNear(next.start.Y() - one.end.Y(), v[1] - v[0], surface->IsVClosed(), 1);
  };
  return !std::ranges::all_of(sides, [&](const Side& one) {
    return std::ranges::any_of(sides, [&](const Side& next) { return goesOn(one, next); });
  });
}

static bool HasSoundBorders(const TopoDS_Face& face, const std::function<bool(const TopoDS_Shape&)>& isOldWire) {
  EditEffort::Spend(CostOfCheck(face));
  if (IsFlat(face)) {
    const OldHoles holes(face, isOldWire);
    const bool isSound =
        IsSoundFlat(holes.Rest()) || (BRepCheck_Analyzer(holes.Rest()).IsValid() && !BordersCutOthers(holes.Rest()));
    return isSound && holes.AreInside();
  }
  if (face.NbChildren() <= CheckLimits::ManyBorders) return !BorderLeaps(face) && BRepCheck_Analyzer(face).IsValid();
  TopoDS_Shape reduced = face.EmptyCopied().Oriented(TopAbs_FORWARD);
  const TopoDS_Wire outer = BRepTools::OuterWire(face);
  for (TopoDS_Iterator wire(face, Standard_False); wire.More(); wire.Next())
    if (wire.Value().IsSame(outer) || !isOldWire(wire.Value())) BRep_Builder().Add(reduced, wire.Value());
  return BRepCheck_Analyzer(reduced).IsValid();
}

bool HasVoidOutside(const TopoDS_Shape& solid) {
  if (solid.IsNull() || solid.NbChildren() < 2) return false;
  std::vector<TopoDS_Shape> voids;
  TopoDS_Shape outer = solid.EmptyCopied();
  for (TopoDS_Iterator shell(solid, Standard_False); shell.More(); shell.Next())
    if (MeasureVolume(shell.Value()).amount > 0)
      BRep_Builder().Add(outer, shell.Value());
    else
      voids.push_back(shell.Value());
  return std::ranges::any_of(voids, [&](const TopoDS_Shape& each) {
    const TopExp_Explorer corner(each, TopAbs_VERTEX);
    return LocateInSolid(outer, BRep_Tool::Pnt(TopoDS::Vertex(corner.Current()))) > 0;
  });
}

// Whether the first face that stayed still looks to the same side.
static bool HasKeptFace(const SolidChange& change) {
  TopExp_Explorer kept(change.after, TopAbs_FACE), old(change.before, TopAbs_FACE);
  for (const TopoDS_Face& come : change.exchanged.come) {
    if (!kept.More() || !kept.Current().IsSame(come)) break;
    kept.Next();
  }
  while (kept.More() && old.More() && !old.Current().IsSame(kept.Current())) old.Next();
  return kept.More() && old.More() && old.Current().IsEqual(kept.Current());
}

// Seen from such a face, those with many holes mostly stand upright: they need not be measured.
static const TopoDS_Face& FewestBorders(const std::vector<TopoDS_Face>& faces) {
  return *std::ranges::min_element(faces, {}, &TopoDS_Face::NbChildren);
}

// Measuring a whole solid takes longest, and even its box takes longer than the change, so each comes only when the
// loss may be so great.
bool IsInsideOut(const SolidChange& change) {
  if (HasKeptFace(change)) {  // else none could tell
    if (change.exchanged.gone.empty()) return false;
    const double gain = change.GainNear(FewestBorders(change.exchanged.gone)).amount;
    if (gain >= 0) return false;
    const auto isLittle = [&](const Bnd_Box& box) {
      if (box.IsVoid()) return false;
      const gp_XYZ extent = box.CornerMax().XYZ() - box.CornerMin().XYZ();
      return gain > -CheckLimits::LittleOfBox * extent.X() * extent.Y() * extent.Z();
    };
    Bnd_Box corners, whole;
    const FaceGraph graph(change.before);
    for (const gp_Pnt& corner : graph.Points()) corners.Add(corner);
    if (isLittle(corners)) return false;
    BRepBndLib::Add(change.before, whole);
    if (isLittle(whole)) return false;
  }
  std::vector<TopoDS_Face> all;  // walls between solids twice, from both sides; skins beside them count for nothing
  std::vector<TopoDS_Shape> solids = CellListOf(change.after, TopAbs_SOLID);
  if (solids.empty()) solids.push_back(change.after);
  for (const TopoDS_Shape& solid : solids)
    for (const TopoDS_Face& face : EachFace(solid)) all.push_back(face);
  if (all.empty()) return false;
  const Gain volume = GainBetween({}, all, PlaneNear(FewestBorders(all)));
  return volume.Fits(0) ? MeasureVolume(change.after).amount < 0 : volume.amount < 0;
}

}  // namespace kernel
