#include "ReintersectKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Quaternion.hxx>
#include <gp_QuaternionSLerp.hxx>
#include <numbers>

#include "BevelsKernel.h"
#include "BordersKernel.h"
#include "CapGainKernel.h"
#include "CollisionKernel.h"
#include "EditEffort.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "PolesKernel.h"
#include "SharedRoundsKernel.h"
#include "SimpleFormsKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkirtsKernel.h"
#include "SlopesKernel.h"
#include "SurfaceFormKernel.h"
#include "SweepCheckKernel.h"
#include "SweptRegionKernel.h"
#include "TouchingFormsKernel.h"
#include "UntangleKernel.h"
#include "WorkTask.h"
#include "ZavRefusals.h"

inline namespace kernel {

namespace {

// A change after which no solid is left that could be meant. Other ways would just learn the same, at more cost.
struct Hopeless : KernelFailure {
  using KernelFailure::KernelFailure;
};

class Reintersection {
 public:
  explicit Reintersection(const TopoDS_Shape& solid) : _Solid(solid), _Work(solid), changes(_Work.changes) {}

  int FaceOf(const TopoDS_Face& face) const {
    const int found = changes.graph.FindFace(face);
    if (found < 0) throw KernelFailure("The face does not belong to the solid.", {face});
    return found;
  }
  bool IsInNormalForm() const {
    const auto closes = [](const FaceGraph::Link& link) { return link.first == link.second || link.start == link.end; };
    return std::none_of(changes.graph.Links().begin(), changes.graph.Links().end(), closes);
  }
  // Faces of open pieces of which nothing stays behind.
  std::set<int> WhollyMoved(const std::vector<TopoDS_Face>& moving) const;
  // The changed solid, when faces keep their neighbours or swap them at most.
  std::optional<KernelResult> Orderly();
  // Where free-form neighbours of changed faces run on almost smoothly: there they are to touch these afterwards.
  std::set<int> NearlySmoothPatches();
  // Where shallow rounds beside flat faces have no room to slide, or fillets lead from them to a face that stays: these
  // are to be shaped anew, too. False: others change than flat faces that move.
  bool ShapeBends();
  // After Orderly has found none: with what the faces swept over, as long as they go to one side.
  std::optional<KernelResult> Swept();
  // What flat faces sweep over on their way along straight walls is plain, whatever corners they pass.
  std::optional<KernelResult> SweptInPrisms();
  // After all others have found none: with faces and edges gone, split or joined.
  KernelResult Rearranged();
  // The same where just borders cross, as those of a hole that gets into the round beside its wall: no face is
  // gone, and none is new.
  std::optional<KernelResult> RearrangedOrderly();
  bool IsRearranged() const { return _IsRearranged; }  // it no longer stands where Orderly left it
  bool EdgesVanish() const { return !_Gone.empty(); }
  bool LosesCorners() const { return !_Work.LostCorners().empty(); }
  // Whether a round that goes far along its sides has left corners behind, more than one of which may lie on its way.
  bool SlidesPastCorners();
  bool IsOpen() const {
    return std::any_of(changes.graph.Links().begin(), changes.graph.Links().end(),
                       [](const FaceGraph::Link& link) { return link.second < 0; });
  }

 private:
  bool Open(const std::vector<TopoDS_Vertex>& vertices, const std::set<int>& gone, std::set<int>& touched);
  bool SwallowFaceAt(const TopoDS_Vertex& vertex, std::set<int>& touched);
  bool CloseCutAt(const TopoDS_Vertex& vertex, std::set<int>& touched);
  bool OpenCorners();
  bool HoldNearlySmooth();
  bool RunsThroughItself();
  bool TakeBordersAlong();
  std::optional<KernelResult> WithSpace(const TopoDS_Shape& solid, const SweptSpace& space,
                                        const TopTools_DataMapOfShapeShape& next) const;
  void Rearrange(KernelResult& result);
  void SortOut(KernelResult& result, const std::vector<TopoDS_Face>& crossed, bool allGiveWay) const;
  void RefuseWhenGone(const KernelResult& result) const;
  bool FallsApart(const KernelResult& result) const;
  bool IsPlausible(const KernelResult& result) const {
    const SolidChange change(_Solid, result.shape);
    return SweepIsPlausible(_Solid, change.exchanged, *result.history, changes, true) && !FoldsBack(change);
  }

  TopoDS_Shape _Solid;
  Reshaping _Work;
  std::vector<int> _Gone;  // edges that have shrunk to nothing or beyond
  bool _IsRearranged = false;

 public:
  FaceChanges& changes;
  std::vector<BevelToKeep> bevels;
  bool mayFallApart = false;
};

std::set<int> Reintersection::WhollyMoved(const std::vector<TopoDS_Face>& moving) const {
  std::set<int> given, whole;
  if (!IsOpen()) return whole;
  for (const TopoDS_Face& face : moving) given.insert(FaceOf(face));
  for (const std::vector<int>& piece : PiecesOf(changes.graph))
    if (std::all_of(piece.begin(), piece.end(), [&](int face) { return given.contains(face); }))
      whole.insert(piece.begin(), piece.end());
  return whole;
}

// Lets other faces meet at some vertices, also where earlier openings touch these. False when none can.
bool Reintersection::Open(const std::vector<TopoDS_Vertex>& vertices, const std::set<int>& gone,
                          std::set<int>& touched) {
  std::vector<TopoDS_Vertex> all = vertices;
  std::set<int> links = gone;
  std::vector<Opening> others;
  for (const Opening& opening : _Work.openings) {
    if (std::ranges::none_of(vertices, [&](const auto& vertex) { return opening.Holds(vertex); })) {
      others.push_back(opening);
      continue;
    }
    links.insert(opening.gone.begin(), opening.gone.end());
    for (const TopoDS_Vertex& vertex : opening.vertices)
      if (std::ranges::none_of(all, [&](const auto& known) { return known.IsSame(vertex); })) all.push_back(vertex);
  }
  std::set<int> around;
  for (const TopoDS_Vertex& vertex : all)
    for (int link : changes.graph.LinksAt(vertex)) around.insert(link);
  if (std::ranges::any_of(around, [&](int link) { return touched.contains(link); })) return false;
  std::optional<Opening> opening = Reopen(changes, all, links);
  if (!opening) return false;
  touched.insert(around.begin(), around.end());
  others.push_back(std::move(*opening));
  _Work.openings = std::move(others);
  return true;
}

// A sliver beside a lost corner goes with all its edges when the faces around it can do without.
bool Reintersection::SwallowFaceAt(const TopoDS_Vertex& vertex, std::set<int>& touched) {
  constexpr size_t MOST_EDGES = 4;
  std::set<int> faces;
  for (int link : changes.graph.LinksAt(vertex)) faces.insert({changes.Link(link).first, changes.Link(link).second});
  for (int face : faces) {
    const std::vector<int>& around = changes.graph.LinksOf(face);
    if (changes.Of(face) || around.size() > MOST_EDGES) continue;
    double longest = 0, way = 0;
    for (int link : around) {
      longest = std::max(longest, MeasureLength(changes.Link(link).edge).amount);
      for (int side : {changes.Link(link).first, changes.Link(link).second})
        way = std::max(way, changes.OldPoint(link, 0).Distance(changes.Carry(side, changes.OldPoint(link, 0))));
    }
    if (MeasureArea(changes.graph.Face(face)).amount > 0.1 * way * longest) continue;  // no sliver
    std::vector<TopoDS_Vertex> corners;
    for (int link : around)
      for (const TopoDS_Vertex& end : changes.EndsOf(link))
        if (std::ranges::none_of(corners, [&](const auto& known) { return known.IsSame(end); })) corners.push_back(end);
    if (Open(corners, {around.begin(), around.end()}, touched)) return true;
  }
  return false;
}

// A cut that a bore had left goes as a whole, such as the notch in a rib beside its wall: from one lost corner over the
// seam of the bore to the other, the short way.
bool Reintersection::CloseCutAt(const TopoDS_Vertex& vertex, std::set<int>& touched) {
  const std::vector<TopoDS_Vertex> lost = _Work.LostCorners();
  const auto otherEnd = [&](int link, const TopoDS_Vertex& from) {
    const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
    return ends[ends[0].IsSame(from) ? 1 : 0];
  };
  const auto length = [&](int link) { return MeasureLength(changes.Link(link).edge).amount; };
  std::map<double, std::pair<int, int>> ways;
  for (int first : changes.graph.LinksAt(vertex)) {
    const TopoDS_Vertex seam = otherEnd(first, vertex);
    for (int second : changes.graph.LinksAt(seam)) {
      const FaceGraph::Link& half = changes.Link(first);
      if (second == first || !(changes.Bounds(second, half.first) || changes.Bounds(second, half.second))) continue;
      const TopoDS_Vertex end = otherEnd(second, seam);
      if (!end.IsSame(vertex) && std::ranges::any_of(lost, [&](const auto& other) { return other.IsSame(end); }))
        ways.try_emplace(length(first) + length(second), first, second);
    }
  }
  if (ways.empty()) return false;
  const auto [first, second] = ways.begin()->second;
  const TopoDS_Vertex seam = otherEnd(first, vertex);
  return Open({vertex, seam, otherEnd(second, seam)}, {first, second}, touched);
}

// Where faces no longer meet, and where edges shrank to nothing: the shortest first, as others may recover with them.
bool Reintersection::OpenCorners() {
  std::set<int> touched;
  bool opened = false;
  for (const TopoDS_Vertex& vertex : _Work.LostCorners()) opened = Open({vertex}, {}, touched) || opened;
  const auto length = [&](int link) { return changes.OldPoint(link, 0).Distance(changes.OldPoint(link, 1)); };
  std::sort(_Gone.begin(), _Gone.end(), [&](int a, int b) { return length(a) < length(b); });
  for (int link : _Gone) opened = Open(changes.EndsOf(link), {link}, touched) || opened;
  if (opened) return true;
  for (const TopoDS_Vertex& vertex : _Work.LostCorners()) opened = CloseCutAt(vertex, touched) || opened;
  if (opened) return true;
  for (const TopoDS_Vertex& vertex : _Work.LostCorners()) opened = SwallowFaceAt(vertex, touched) || opened;
  for (int link : _Gone) opened = SwallowFaceAt(changes.EndsOf(link)[0], touched) || opened;
  return opened;
}

bool Reintersection::RunsThroughItself() {
  const std::map<int, Bnd_Box> regions = ChangedRegions(changes.graph, _Work.Next(), _Work.Rebuilt());
  for (int face : _Work.Rebuilt()) {
    std::vector<TopoDS_Edge> changed;
    for (int link : changes.graph.LinksOf(face))
      if (const TopoDS_Shape* next = _Work.Next().Seek(changes.Link(link).edge); next && !next->IsNull())
        changed.push_back(TopoDS::Edge(*next));
    const TopoDS_Face& next = TopoDS::Face(_Work.Next().Find(changes.graph.Face(face)));
    if (next.IsNull() || _Work.crossed.contains(face)) continue;
    const bool doubtful = _Work.IsInexact(face) && changes.SheetOf(face).Type() != GeomAbs_Plane;
    if (BordersCross(next, changed, regions.at(face)) || (doubtful && !BRepCheck_Analyzer(next).IsValid()))
      _Work.crossed.insert(face);
  }
  return !_Work.crossed.empty() || FacesCollide(changes.graph, _Work.Next(), regions);
}

// A face that ran on almost smoothly into its neighbour may have left it altogether: then that one follows, and with it
// what continues the border between them, as around the rim of a lid whose walls lean a little.
bool Reintersection::HoldNearlySmooth() {
  std::set<int> links;
  std::vector<TopoDS_Vertex> corners = _Work.LostCorners();
  for (size_t i = 0; i < corners.size(); i++)
    for (int link : changes.graph.LinksAt(corners[i])) {
      const FaceGraph::Link& edge = changes.Link(link);
      if (changes.IsSmooth(link) || bool(changes.Of(edge.first)) == bool(changes.Of(edge.second)) ||
          !changes.IsNearlySmooth(link) || !links.insert(link).second)
        continue;
      for (const TopoDS_Vertex& end : changes.EndsOf(link)) corners.push_back(end);
    }
  for (int link : links) changes.TakeAsSmooth(link);
  return !links.empty();
}

std::set<int> Reintersection::NearlySmoothPatches() {
  const auto holds = [&](int link) { return !changes.IsSmooth(link) && changes.IsNearlySmooth(link); };
  // A round leads from one side to another; what a flat has cut off a shaft does not.
  const auto leadsOn = [&](int face) {
    const GeomAbs_SurfaceType type = changes.OldSheetOf(face).Type();
    if (type != GeomAbs_Cylinder) return type >= GeomAbs_BezierSurface;
    std::set<int> beside;
    for (int link : changes.graph.LinksOf(face))
      if (const int next = changes.graph.Across(link, face); next >= 0 && changes.IsNearlySmooth(link))
        if (changes.OldSheetOf(next).Type() == GeomAbs_Plane) beside.insert(next);
    return beside.size() == 2;
  };
  std::set<int> patches, links;
  for (const auto& [face, change] : changes.All())
    for (int link : changes.graph.LinksOf(face)) {
      const int other = changes.graph.Across(link, face);
      if (other >= 0 && !changes.Of(other) && holds(link) && leadsOn(other)) patches.insert(other);
    }
  for (int patch : patches)
    for (int link : changes.graph.LinksOf(patch))
      if (holds(link)) links.insert(link);
  return links;
}

bool Reintersection::SlidesPastCorners() {
  constexpr double FAR = 4;  // times the way of what it follows
  if (_Work.LostCorners().empty()) return false;
  double least = RealLast(), most = 0;
  for (const auto& [face, change] : changes.All()) {
    const gp_Pnt place = changes.OldPoint(changes.graph.LinksOf(face)[0], 0.5);
    const double way = place.Distance(change.carry(place));
    if (changes.OldSheetOf(face).Type() == GeomAbs_Cylinder) most = std::max(most, way);
    if (changes.OldSheetOf(face).Type() == GeomAbs_Plane) least = std::min(least, way);
  }
  return most > FAR * least;
}

bool Reintersection::ShapeBends() {
  changes.takesPatches = true;
  return changes.shapesBends = std::ranges::all_of(changes.All(), [&](const auto& each) {
           return each.second.motion && changes.OldSheetOf(each.first).Type() == GeomAbs_Plane;
         });
}

// A border between a smooth follower and a missing face has to go with the follower.
bool Reintersection::TakeBordersAlong() {
  std::set<int> links;
  for (const TopoDS_Vertex& lost : _Work.LostCorners())
    for (int link : changes.graph.LinksAt(lost))
      if (changes.Link(link).second < 0 && changes.Of(changes.Link(link).first)) links.insert(link);
  for (int link : links) changes.TakeBorderAlong(link);
  return !links.empty();
}

std::optional<KernelResult> Reintersection::Orderly() {
  LetNeighboursFollow(changes, bevels);
  _Gone = _Work.Reshape();
  if (IsOpen()) {
    if (TakeBordersAlong()) _Gone = _Work.Reshape();
    if (!_Gone.empty() || !_Work.LostCorners().empty() || RunsThroughItself()) return {};
    return _Work.Result();
  }
  while (HoldNearlySmooth()) {  // one after the other, in a chain
    LetNeighboursFollow(changes, bevels);
    _Gone = _Work.Reshape();
  }
  for (int round = 0; round < 8 && (!_Gone.empty() || !_Work.LostCorners().empty()); round++) {
    if (!OpenCorners()) break;
    _Gone = _Work.Reshape();
  }
  if (!_Gone.empty() || !_Work.LostCorners().empty() || RunsThroughItself()) return {};
  if (LeavesSlopes(changes, _Work.Next())) throw KernelFailure("A smooth neighbour cannot follow the face.");
  KernelResult result = _Work.Result();
  std::vector<TopoDS_Edge> seams;  // pieces of one surface that meet again become one face
  for (const Opening& opening : _Work.openings)
    for (const Opening::Bridge& bridge : opening.bridges)
      if (bridge.onOne) seams.push_back(bridge.edge);
  if (!seams.empty()) result.Then(WithoutSeams(result.shape, seams));
  const FacesOfTwo exchanged = _Work.openings.empty() ? _Work.Exchanged() : FacesExchanged(_Solid, result.shape);
  if (!SweepIsPlausible(_Solid, exchanged, *result.history, changes, false)) return {};
  return result;
}

int SolidsIn(const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape solids;
  TopExp::MapShapes(shape, TopAbs_SOLID, solids);
  return solids.Extent();
}

// Whether the region is still there, as a solid beside the rest: where a solid touches itself, the kernel may divide it
// without taking anything away.
bool IsOnlyCutOff(const TopoDS_Shape& before, const TopoDS_Shape& after, const TopoDS_Shape& region) {
  if (SolidsIn(after) <= SolidsIn(before)) return false;
  const double change = MeasureVolume(after).amount - MeasureVolume(before).amount;
  return std::abs(change) < 0.01 * MeasureVolume(region).amount;
}

bool Reintersection::FallsApart(const KernelResult& result) const {
  return !mayFallApart && SolidsIn(result.shape) > SolidsIn(_Solid);
}

// The solid with the space that faces have swept over. `next` tells where they and their edges are in that; they went
// on with it.
std::optional<KernelResult> Reintersection::WithSpace(const TopoDS_Shape& solid, const SweptSpace& space,
                                                      const TopTools_DataMapOfShapeShape& next) const {
  KernelResult result = Boolean(space.kind, solid, space.region);
  if (!TopExp_Explorer(result.shape, TopAbs_SOLID).More()) {
    // The kernel may also lose solids; they can only have gone when the space holds as much.
    if (MeasureVolume(space.region).amount < 0.999 * MeasureVolume(solid).amount) return {};
    throw Hopeless(ZavNothingIsLeft);
  }
  if (IsOnlyCutOff(solid, result.shape, space.region)) return {};
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(result.shape, cells);
  const BRepTools_History combined = *result.history;
  for (TopTools_DataMapOfShapeShape::Iterator it(next); it.More(); it.Next()) {
    const bool changed = it.Key().ShapeType() == TopAbs_EDGE || changes.Of(changes.graph.FindFace(it.Key()));
    if (!changed || cells.Contains(it.Key()) || it.Value().IsNull()) continue;
    TopTools_ListOfShape images = combined.Modified(it.Value());
    if (images.IsEmpty() && cells.Contains(it.Value())) images.Append(it.Value());
    for (const TopoDS_Shape& image : images)
      if (cells.Contains(image)) result.history->AddModified(it.Key(), image);
  }
  return result;
}

// Adds or takes away what the changed faces have swept over: far quicker than sorting out all faces, but only good for
// faces that move to one side and stay simple.
std::optional<KernelResult> Reintersection::Swept() {
  const auto isLost = [&](int link) { return _Work.Next().Find(changes.Link(link).edge).IsNull(); };
  if (!_Work.openings.empty() || !_Work.LostCorners().empty() || std::any_of(_Gone.begin(), _Gone.end(), isLost))
    return {};
  try {
    const auto result = WithSpace(_Solid, SweptRegion(_Work), _Work.Next());
    if (result && IsPlausible(*result)) return result;
    if (result && FallsApart(*result) && ChangeIsSound(_Solid, result->shape)) throw Hopeless(ZavFallsIntoPieces);
  } catch (const Hopeless&) {
    throw;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure&) {
  }
  return {};
}

std::optional<KernelResult> Reintersection::SweptInPrisms() {
  std::vector<SweptPrism> prisms;
  try {
    prisms = SweptPrisms(changes, _Solid);
    if (prisms.empty()) return {};
    KernelResult result;
    result.shape = _Solid;
    SparePassed(prisms, _Solid);
    for (const SweptPrism& prism : prisms) {
      auto step = WithSpace(result.shape, prism.space, prism.next);
      if (!step) return {};
      constexpr double NEARLY_ROUND = 1.99 * std::numbers::pi;  // as the wall was before
      if (!prism.seams.empty())
        step->Then(WithoutSeams(step->shape, ImagesOf(prism.seams, *step->history), NEARLY_ROUND));
      result.Then(*step);
    }
    if (!ChangeIsSound(_Solid, result.shape)) return {};
    if (FallsApart(result)) throw Hopeless(ZavFallsIntoPieces);
    if (IsPlausible(result)) return result;
  } catch (const Hopeless&) {
    if (prisms.size() == 1) throw;  // else the next one may mend it
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure&) {
  }
  return {};
}

KernelResult Reintersection::Rearranged() {
  _IsRearranged = true;
  while (true) {
    EditEffort::RefuseWhenSpent();
    try {
      const std::vector<TopoDS_Vertex> lost = _Work.LostCorners();
      if (!lost.empty()) throw KernelFailure("The faces no longer meet in one point.", {lost.begin(), lost.end()});
      RunsThroughItself();
      KernelResult result = _Work.Result();
      Rearrange(result);
      return result;
    } catch (const KernelFailure& failure) {
      if (_Work.openings.empty()) throw;
    }
    _Work.openings.clear();
    _Work.Reshape();
  }
}

std::optional<KernelResult> Reintersection::RearrangedOrderly() {
  if (_Work.crossed.empty() || !_Gone.empty() || !_Work.LostCorners().empty()) return {};
  for (int face : _Work.crossed) {  // else they are not worth the time
    int borders = 0;
    for (TopoDS_Iterator wire(changes.graph.Face(face)); wire.More(); wire.Next()) borders++;
    if (changes.Of(face) || borders < 2) return {};
  }
  try {
    KernelResult result = Rearranged();
    const int count = changes.graph.NbFaces();
    TopTools_IndexedMapOfShape faces;
    TopExp::MapShapes(result.shape, TopAbs_FACE, faces);
    if (faces.Extent() != count) return {};
    for (int face = 0; face < count; face++)
      if (ImagesOf(std::vector{changes.graph.Face(face)}, *result.history).empty()) return {};
    return result;
  } catch (const KernelFailure& failure) {
  } catch (const Standard_Failure&) {
  }
  return {};
}

void Reintersection::RefuseWhenGone(const KernelResult& result) const {
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(result.shape, TopAbs_FACE, cells);
  std::vector<TopoDS_Shape> gone;
  const bool opens = MeasureVolume(result.shape).amount < MeasureVolume(_Solid).amount;  // else a hole is just lost
  SolidLocator solid(_Solid);
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& old = changes.graph.Face(face);
    if (cells.Contains(old) || !result.history->Modified(old).IsEmpty()) return;
    if (opens && LeadsOutside(solid, old, change.carry)) return;
    gone.push_back(old);
  }
  throw KernelFailure("The change leaves nothing of the face.", gone);
}

// Sorts out faces that run through each other: edges and faces vanish, new neighbours meet.
void Reintersection::Rearrange(KernelResult& result) {
  constexpr int FEW = 20;  // a second attempt on a solid of so many faces takes some hundredths of a second
  std::vector<TopoDS_Face> crossed;
  for (int face : _Work.crossed) crossed.push_back(TopoDS::Face(_Work.Next().Find(changes.graph.Face(face))));
  try {
    KernelResult sorted;
    sorted.Then(result);
    SortOut(sorted, crossed, false);
    result = sorted;
  } catch (const KernelFailure&) {
    if (changes.graph.NbFaces() > FEW) throw;
    SortOut(result, crossed, true);
  }
}

void Reintersection::SortOut(KernelResult& result, const std::vector<TopoDS_Face>& crossed, bool allGiveWay) const {
  std::vector<TopoDS_Face> all;
  for (TopExp_Explorer face(result.shape, TopAbs_FACE); face.More(); face.Next())
    all.push_back(TopoDS::Face(face.Current()));
  result.Then(Untangle(all, crossed, _Solid, allGiveWay));
  result.Then(ToNormalForm(result.shape));
  if (!ChangeIsSound(_Solid, result.shape)) throw KernelFailure("The change leaves no sound solid.");
  RefuseWhenGone(result);
  // What the faces swept over was tried before. Here a new piece is one whose link to the rest got lost.
  if (FallsApart(result)) throw KernelFailure(ZavFallsIntoPieces);
  if (!IsPlausible(result)) throw KernelFailure(WRONG_SIDE);
}

// Whether a motion leaves the surface where it was: a plane moved along itself.
bool StaysInPlace(const TopoDS_Face& face, const Sheet& sheet, const gp_Trsf& motion) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  for (int i = 0; i < 16; i++) {
    const gp_Pnt2d at(u1 + (u2 - u1) * (i % 4) / 3, v1 + (v2 - v1) * (i / 4) / 3);
    const gp_Pnt moved = sheet.Surface()->Value(at.X(), at.Y()).Transformed(motion);
    if (std::abs(sheet.FootOf(moved, at).distance) > SAME_PLACE) return false;
  }
  return true;
}

// Faces that change in the same way stand together.
using Groups = std::vector<std::vector<TopoDS_Face>>;

struct Selection {
  Groups groups;
  std::vector<BevelToKeep> bevels;  // around them
};

// Sets up the part of a change between two of its stages, from 0 to 1.
using Stage = std::function<void(Reintersection&, const Groups&, double, double)>;

Groups ImagesOf(const Groups& groups, const BRepTools_History& steps) {
  Groups images;
  for (const std::vector<TopoDS_Face>& faces : groups) images.push_back(ImagesOf(faces, steps));
  return images;
}

Selection ImagesOf(const Selection& faces, const BRepTools_History& steps) {
  return {ImagesOf(faces.groups, steps), ImagesOf(faces.bevels, steps)};
}

KernelFailure Refusal(const char* cause, const Selection& selection) {
  KernelFailure refusal(cause);
  for (const std::vector<TopoDS_Face>& faces : selection.groups)
    refusal.culprits.insert(refusal.culprits.end(), faces.begin(), faces.end());
  return refusal;
}

constexpr double SHORTEST = 0.25;  // stage of a change that is not divided any further
// Where a stage is divided. Not in the middle: round lengths would often end level with another face there, which would
// then follow as if both were one.
constexpr double DIVIDED = 0.4831;

// The ways of an edit come back to the same moves. Nothing for changes that no motion tells.
std::optional<WorkTask> TaskOf(std::string_view name, const TopoDS_Shape& solid, const Selection& faces,
                               const FaceChanges& changes, double from, double to) {
  WorkTask task(name);
  task << solid << faces.groups << faces.bevels << from << to;
  for (const auto& [face, change] : changes.All()) {
    if (!change.motion) return {};
    task << face << *change.motion;
  }
  return task;
}

// A second try, with something more done to the free-form neighbours of the faces that change; `name` tells what.
std::optional<KernelResult> WithNeighbours(std::string_view name, const std::function<bool(Reintersection&)>& prepare,
                                           const TopoDS_Shape& solid, const Selection& faces, const Stage& stage,
                                           double from, double to) {
  Reintersection work(solid);
  work.bevels = faces.bevels;
  stage(work, faces.groups, from, to);
  const std::optional<WorkTask> task = TaskOf(name, solid, faces, work.changes, from, to);
  if (!prepare(work)) return {};
  const auto attempt = [&] {
    if (auto result = work.Orderly()) return *result;
    throw Refusal("The faces would run into others.", faces);
  };
  try {
    return task ? task->Answer(attempt) : attempt();
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure&) {
  }
  return {};
}

// What each change begins with, whatever else it may do afterwards.
struct FirstTry {
  explicit FirstTry(const TopoDS_Shape& solid) : work(solid) {}
  void Run(const Selection& faces);

  Reintersection work;
  std::optional<KernelResult> result;
  std::optional<KernelFailure> refusal;
};

void FirstTry::Run(const Selection& faces) {
  try {
    result = work.Orderly();
  } catch (const KernelFailure& failure) {
    refusal = failure;
  } catch (const Standard_Failure&) {
    refusal = Refusal("The surfaces around the change cannot be intersected.", faces);
  }
}

// Neighbours can swap more than once on a long way: then it is gone in steps. A face that runs into others is moved in
// one go instead, as it would leave the part of it behind that others have swallowed. `isStep` refuses that.
KernelResult InStages(const TopoDS_Shape& solid, const Selection& faces, const Stage& stage, double from, double to,
                      bool isStep, bool onlyOrderly = false) {
  EditEffort::RefuseWhenSpent();
  auto first = std::make_shared<FirstTry>(solid);
  if (from == 0 && !first->work.IsInNormalForm()) {
    KernelResult normal = ToNormalForm(solid);
    Reintersection again(normal.shape);
    if (!again.IsInNormalForm()) throw KernelFailure("The solid has faces that close on themselves.");
    normal.Then(InStages(normal.shape, ImagesOf(faces, *normal.history), stage, from, to, isStep, onlyOrderly));
    return normal;
  }
  if (first->work.IsOpen() && !IsSkin(solid)) throw KernelFailure("The solid is not closed.", {solid});
  first->work.bevels = faces.bevels;
  stage(first->work, faces.groups, from, to);
  if (from == 0)
    if (auto turned = WithPolesAside(first->work.changes, solid)) {
      turned->Then(InStages(turned->shape, ImagesOf(faces, *turned->history), stage, from, to, isStep, onlyOrderly));
      return *turned;
    }
  // Before all else: they would stay behind on a short way and come along on a long one.
  if (const std::set<int> patches = first->work.NearlySmoothPatches(); !patches.empty()) {
    const auto hold = [&](Reintersection& other) {
      for (int link : patches) other.changes.TakeAsSmooth(link);
      return true;
    };
    if (auto result = WithNeighbours("hold", hold, solid, faces, stage, from, to)) return *result;
  }
  const std::optional<WorkTask> task = TaskOf("begin", solid, faces, first->work.changes, from, to);
  const auto known = std::static_pointer_cast<FirstTry>(task ? task->Kept() : nullptr);
  if (known && !known->work.IsRearranged()) {
    first = known;
  } else {
    first->Run(faces);
    if (task) task->Keep(first);
  }
  if (first->result) {
    KernelResult result;  // callers add steps to it
    result.Then(*first->result);
    return result;
  }
  const std::optional<KernelFailure>& refusal = first->refusal;
  Reintersection& work = first->work;
  const auto& all = work.changes.All();
  if (std::ranges::any_of(all, [](const auto& each) { return each.second.keepsBorders; })) {
    const int found = work.changes.foundIn.value_or(0);
    const auto fit = [&](Reintersection& other) {
      other.changes.triesToSkip = found;
      return !(other.changes.rollsRounds = false);
    };
    if (auto result = WithNeighbours("fit", fit, solid, faces, stage, from, to)) return *result;
    const auto widen = [&](Reintersection& other) {
      other.changes.triesToSkip = found;
      return other.changes.takesPatches = true;
    };
    if (auto result = WithNeighbours("widen", widen, solid, faces, stage, from, to)) return *result;
  }
  const auto stretch = [](Reintersection& other) {
    return !other.IsOpen() && StretchSkirts(other.changes, other.bevels);
  };
  if (auto result = WithNeighbours("stretch", stretch, solid, faces, stage, from, to)) return *result;
  if (refusal && work.IsOpen()) throw *refusal;
  if (work.IsOpen()) throw Refusal("The faces of the open skin no longer meet.", faces);
  const bool mayDivide = !refusal && to - from > SHORTEST && (work.EdgesVanish() || work.SlidesPastCorners());
  const auto inSteps = [&](bool areSteps) {
    const double middle = from + DIVIDED * (to - from);
    KernelResult result = InStages(solid, faces, stage, from, middle, areSteps, onlyOrderly);
    result.Then(InStages(result.shape, ImagesOf(faces, *result.history), stage, middle, to, areSteps, onlyOrderly));
    return result;
  };
  if (mayDivide) try {
      return inSteps(true);
    } catch (const KernelFailure&) {  // perhaps it works in one go
    }
  if (onlyOrderly) {
    if (!refusal && !isStep)
      if (auto result = work.RearrangedOrderly()) return *result;
    const auto bend = [&](Reintersection& other) { return from == 0 && to == 1 && other.ShapeBends(); };
    const auto result = WithNeighbours("bend", bend, solid, faces, stage, from, to);
    if (result && ChangeIsSound(solid, result->shape)) return *result;
    throw refusal ? *refusal : Refusal("The faces would run into others.", faces);
  }
  if (isStep) throw refusal ? *refusal : Refusal("The faces would run into others.", faces);
  if (!refusal)
    if (auto result = work.Swept()) return *result;
  if (auto result = work.SweptInPrisms()) return *result;
  if (refusal) throw *refusal;
  try {
    return work.Rearranged();
  } catch (const KernelFailure& failure) {
    // Faces that lost each other may meet again in steps; what could not be sorted out runs through others there, too.
    if (!mayDivide || !work.LosesCorners()) throw;
    try {
      return inSteps(false);
    } catch (const KernelFailure&) {
      throw failure;
    }
  }
}

KernelResult Change(const TopoDS_Shape& solid, const Selection& faces, const Stage& stage, double length = 1,
                    bool onlyOrderly = false) {
  try {
    return InStages(solid, faces, stage, 0, length, false, onlyOrderly);
  } catch (const Standard_Failure&) {
    throw Refusal("The surfaces around the change cannot be intersected.", faces);
  }
}

gp_Trsf ShareOf(const gp_Trsf& motion, double share) {
  gp_Trsf part;
  part.SetTransformation(gp_QuaternionSLerp::Interpolate(gp_Quaternion(), motion.GetRotation(), share),
                         gp_Vec(motion.TranslationPart()) * share);
  return share == 1 ? motion : part;
}

// Rounds that are stored as free forms, though what they rest on is not: they have a radius to keep like all others.
std::vector<TopoDS_Face> FreeRoundsBeside(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  std::vector<TopoDS_Face> rounds;
  const FaceGraph graph(solid);
  const auto isFreeRound = [&](const TopoDS_Face& face) {
    if (BRepAdaptor_Surface(face, false).GetType() < GeomAbs_BezierSurface) return false;
    const SurfaceKind kind = FormOf(face).kind;
    return kind != SurfaceKind::Plane && kind != SurfaceKind::Free;
  };
  const auto smoothlyBeside = [&](int face) {
    std::vector<TopoDS_Face> beside;
    for (int link : graph.LinksOf(face))
      if (const int other = graph.Across(link, face); other >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth)
        beside.push_back(graph.Face(other));
    return beside;
  };
  for (const TopoDS_Face& face : faces) {
    const int index = graph.FindFace(face);
    if (index < 0) return {};
    for (const TopoDS_Face& round : smoothlyBeside(index))
      if (isFreeRound(round) && std::ranges::none_of(smoothlyBeside(graph.FindFace(round)), [&](const auto& next) {
            return isFreeRound(next) && !OnSameSurface(next, round);  // its other half may be
          }))
        rounds.push_back(round);
  }
  return rounds;
}

// Free forms that are simple in truth move as such: the rounds beside the faces; whatever may have to follow or to get
// longer, where the flat faces themselves are stored so, or where the plain way was refused.
std::optional<KernelResult> MoveWithSimpleForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                const gp_Trsf& motion, bool onlyOrderly,
                                                const std::vector<BevelToKeep>& bevels, bool wasRefused) {
  constexpr int NEAR = 2, FAR = 3, ALL = 100;  // rings of neighbours
  try {
    const bool areAllSplines = std::ranges::any_of(faces, IsFlatSpline), many = areAllSplines || wasRefused;
    const std::vector<TopoDS_Face> free = many ? faces : FreeRoundsBeside(solid, faces);
    if (free.empty()) return {};
    KernelResult result = WithSimpleForms(solid, free, areAllSplines ? NEAR : wasRefused ? FAR : 0);
    // The border between these and the others may not bear it.
    if (areAllSplines && result.shape.IsSame(solid)) result = WithSimpleForms(solid, free, ALL);
    if (result.shape.IsSame(solid)) return {};
    const BRepTools_History steps = *result.history;
    result.Then(MoveFaces(result.shape, ImagesOf(faces, steps), motion, onlyOrderly, ImagesOf(bevels, steps)));
    return result;
  } catch (const KernelFailure&) {  // they may move as they are
  } catch (const Standard_Failure&) {
  }
  return {};
}

KernelResult Move(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                  bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  const Stage stage = [&](Reintersection& work, const Groups& groups, double from, double to) {
    const std::vector<TopoDS_Face>& moving = groups.front();
    const gp_Trsf step = ShareOf(motion, to) * ShareOf(motion, from).Inverted();
    const auto together = std::make_shared<const gp_Trsf>(step);
    std::map<const Geom_Surface*, Handle(Geom_Surface)> moved;  // halves of one surface stay on one
    const std::set<int> whole = work.WhollyMoved(moving);
    for (const TopoDS_Face& face : moving) {
      const int index = work.FaceOf(face);
      if (!whole.contains(index) && StaysInPlace(face, work.changes.OldSheetOf(index), step)) continue;
      TopLoc_Location location;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, location);
      Handle(Geom_Surface)& next = moved[surface.get()];
      if (next.IsNull()) next = Handle(Geom_Surface)::DownCast(surface->Transformed(step * location.Transformation()));
      work.changes.Set(index, {{next, {}}, [step](const gp_Pnt& p) { return p.Transformed(step); }, true, together});
    }
    for (int face : whole)
      for (int link : work.changes.graph.LinksOf(face))
        if (work.changes.Link(link).second < 0) work.changes.TakeBorderAlong(link);
  };
  if (auto result = MoveWithSimpleForms(solid, faces, motion, onlyOrderly, bevels, false)) return *result;
  try {
    return Change(solid, {{faces}, bevels}, stage, 1, onlyOrderly);
  } catch (const KernelFailure&) {
    if (auto result = MoveBesideOthers(solid, faces, motion)) return *result;
    if (auto result = MoveBelowForms(solid, faces, motion, bevels)) return *result;
    if (auto result = MoveWithSimpleForms(solid, faces, motion, onlyOrderly, bevels, true)) return *result;
    throw;
  }
}

KernelResult Offset(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets, bool mayFallApart,
                    bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  Groups groups;
  for (const FacesToOffset& offset : offsets) groups.push_back(offset.faces);
  const Stage stage = [&](Reintersection& work, const Groups& growing, double from, double to) {
    work.mayFallApart = mayFallApart;
    std::map<std::pair<const Geom_Surface*, double>, Handle(Geom_Surface)> grown;  // halves of one surface stay on one
    for (size_t i = 0; i < offsets.size(); i++)
      for (const TopoDS_Face& face : growing[i]) {
        const int index = work.FaceOf(face);
        const Sheet old = work.changes.OldSheetOf(index);
        // A single face may come forward, whatever side of it the material is on: the solid knows.
        const bool turned = work.changes.graph.Face(index).Orientation() == TopAbs_REVERSED;
        const double growth = (turned ? from - to : to - from) * offsets[i].distance;
        Handle(Geom_Surface)& next = grown[{work.changes.SupportOf(index).surface.get(), growth}];
        if (next.IsNull()) next = GrownSurface(old.Surface(), growth);
        const auto carry = [old, growth](const gp_Pnt& p) {
          return p.Translated(gp_Vec(old.FootOf(p, {}).normal) * growth);
        };
        work.changes.Set(index, {{next, {}}, carry, true, {}});
      }
  };
  return Change(solid, {groups, bevels}, stage, 1, onlyOrderly);
}

// Bores that lie apart, one after the other: where several of them grow over the seams of one round face at once, the
// faces cannot be sorted out. Nothing for other faces.
std::vector<std::vector<FacesToOffset>> BoresApart(const TopoDS_Shape& solid,
                                                   const std::vector<FacesToOffset>& offsets) {
  constexpr size_t MANY = 24;
  const FaceGraph graph(solid);
  std::map<int, double> growths;
  for (const FacesToOffset& offset : offsets)
    for (const TopoDS_Face& face : offset.faces) {
      const int index = graph.FindFace(face);
      if (index < 0 || BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Cylinder) return {};
      growths[index] = offset.distance;
    }
  std::vector<std::vector<FacesToOffset>> bores;
  while (!growths.empty()) {
    std::vector<FacesToOffset>& bore = bores.emplace_back();
    std::vector<int> next = {growths.begin()->first};
    while (!next.empty()) {
      const int face = next.back();
      next.pop_back();
      const auto found = growths.find(face);
      if (found == growths.end()) continue;
      bore.push_back({{graph.Face(face)}, found->second});
      growths.erase(found);
      for (int link : graph.LinksOf(face)) next.push_back(graph.Across(link, face));
    }
  }
  return bores.size() > 1 && bores.size() <= MANY ? bores : std::vector<std::vector<FacesToOffset>>();
}

KernelResult OffsetTogetherOrApart(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets,
                                   bool mayFallApart, bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  try {
    return Offset(solid, offsets, mayFallApart, onlyOrderly, bevels);
  } catch (const KernelFailure&) {
    const auto bores = onlyOrderly ? std::vector<std::vector<FacesToOffset>>() : BoresApart(solid, offsets);
    if (bores.empty()) throw;
    try {
      KernelResult result;
      result.shape = solid;
      for (std::vector<FacesToOffset> bore : bores) {
        for (FacesToOffset& part : bore) part.faces = ImagesOf(part.faces, *result.history);
        result.Then(Offset(result.shape, bore, mayFallApart, false, ImagesOf(bevels, *result.history)));
      }
      return result;
    } catch (const KernelFailure&) {  // the first reason counts
    }
    throw;
  }
}

KernelResult Replace(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, bool closesGaps,
                     bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  Groups groups;
  for (const SurfaceChange& change : changes) groups.push_back({change.face});
  const Stage stage = [&](Reintersection& work, const Groups& those, double, double) {
    work.changes.closesGaps = closesGaps;
    for (size_t i = 0; i < changes.size(); i++)
      for (const TopoDS_Face& face : those[i]) {
        const int index = work.FaceOf(face);
        if (changes[i].surface.IsNull()) throw KernelFailure("There is no surface for the face.", {face});
        const gp_Pnt2d inside = InnerParameter(face);
        const Sheet sheet(changes[i].surface);
        if (changes[i].keepsParameters) {
          const auto carry = [old = work.changes.OldSheetOf(index), sheet, inside](const gp_Pnt& p) {
            const gp_Pnt2d at = old.FootOf(p, inside).parameter;
            return sheet.Surface()->Value(at.X(), at.Y());
          };
          work.changes.Set(index, {{sheet.Surface(), {}}, carry, false, {}});
          continue;
        }
        const Sheet::Foot foot = sheet.FootOf(PointAt(face, inside), {});
        const bool turned =
            (OutwardNormal(face, inside).Dot(foot.normal) < 0) != (face.Orientation() == TopAbs_REVERSED);
        const Sheet next(turned ? sheet.Surface()->UReversed() : sheet.Surface());
        gp_Pnt2d middle = foot.parameter;
        if (turned) middle.SetX(sheet.Surface()->UReversedParameter(middle.X()));
        const auto nearest = [next, middle](const gp_Pnt& p) { return next.FootOf(p, middle).point; };
        work.changes.Set(index, {{next.Surface(), {}}, changes[i].carry ? changes[i].carry : nearest, false, {}});
      }
  };
  return Change(solid, {groups, bevels}, stage, SHORTEST, onlyOrderly);  // all at once
}

}  // namespace

// Found by lists of them, so not in the unnamed namespace.
static WorkTask& operator<<(WorkTask& task, const BevelToKeep& bevel) {
  return task << bevel.faces << bevel.sides[0] << bevel.sides[1] << bevel.keepsAngle << bevel.growth[0]
              << bevel.growth[1];
}
static WorkTask& operator<<(WorkTask& task, const FacesToOffset& offset) {
  return task << offset.faces << offset.distance;
}
static WorkTask& operator<<(WorkTask& task, const SurfaceChange& change) {
  return task << change.face << change.surface << change.keepsParameters;
}

std::vector<BevelToKeep> ImagesOf(std::vector<BevelToKeep> bevels, const BRepTools_History& steps) {
  for (BevelToKeep& bevel : bevels)
    for (std::vector<TopoDS_Face>* part : {&bevel.faces, &bevel.sides[0], &bevel.sides[1]})
      *part = ImagesOf(*part, steps);
  return bevels;
}

KernelResult MoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                       bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  return (WorkTask("MoveFaces") << solid << faces << motion << onlyOrderly << bevels).Answer([&] {
    return Move(solid, faces, motion, onlyOrderly, bevels);
  });
}

KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets, bool mayFallApart,
                         bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  return (WorkTask("OffsetFaces") << solid << offsets << mayFallApart << onlyOrderly << bevels).Answer([&] {
    return OffsetTogetherOrApart(solid, offsets, mayFallApart, onlyOrderly, bevels);
  });
}

KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance) {
  return OffsetFaces(solid, {{faces, distance}});
}

KernelResult ReplaceSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, bool closesGaps,
                             bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  const auto replace = [&] { return Replace(solid, changes, closesGaps, onlyOrderly, bevels); };
  if (std::ranges::any_of(changes, [](const SurfaceChange& change) { return bool(change.carry); })) return replace();
  return (WorkTask("ReplaceSurfaces") << solid << changes << closesGaps << onlyOrderly << bevels).Answer(replace);
}

}  // namespace kernel
