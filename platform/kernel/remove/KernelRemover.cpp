#include "KernelRemover.h"

#include <BOPAlgo_RemoveFeatures.hxx>
#include <Bnd_Box.hxx>
#include <Geom_Line.hxx>
#include <Standard_ErrorHandler.hxx>
#include <Standard_OutOfRange.hxx>
#include <TopTools_MapOfShape.hxx>
#include <gp_Cone.hxx>

#include "CrossingKernel.h"
#include "EditEffort.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FaceNet.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "MergeableFaces.h"
#include "OutcomeKernel.h"
#include "PartKernel.h"
#include "Patience.h"
#include "RemovalCheck.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double PATIENCE = 1.2;  // seconds: what the kernel's remover can do takes less than one, the rest minutes

// Whether the axis of a cone runs through one of the faces: only its tip could cover them.
bool IsAboveTip(const FaceNet& net, const std::vector<int>& faces, const SurfaceForm& cone) {
  const Handle(Geom_Curve) axis = new Geom_Line(cone.frame.Axis());
  return std::ranges::any_of(faces, [&](int face) {
    const std::vector<double> places = CrossingsOf(axis, WholeSurfaceOf(net.Face(face)));
    return std::ranges::any_of(places, [&](double t) { return LocateInFace(net.Face(face), axis->Value(t)) <= 0; });
  });
}

// Such a plane cuts the cone in a curve with a turn like a needle, on which the kernel creeps.
bool HardlyMissesTip(const gp_Pln& plane, const SurfaceForm& cone) {
  const double distance = plane.Distance(gp_Cone(cone.frame, cone.halfAngle, cone.radius).Apex());
  return distance > Precision::Confusion() && distance < LengthTolerance;
}

// There the curve in which they meet comes to a point, and the kernel creeps towards it.
bool RunsThroughTip(const SurfaceForm& cylinder, const SurfaceForm& cone) {
  const gp_Pnt tip = gp_Cone(cone.frame, cone.halfAngle, cone.radius).Apex();
  return std::abs(gp_Lin(cylinder.frame.Axis()).Distance(tip) - cylinder.radius) < LengthTolerance;
}

// What bends in two directions and is stored as a spline is a free form for the kernel. So is a cone, unless just one
// face goes beside it.
bool IsStoredFreely(const TopoDS_Face& face, const SurfaceForm& form, bool isOneBeside) {
  return (form.kind == SurfaceKind::Torus || form.kind == SurfaceKind::Sphere ||
          (form.kind == SurfaceKind::Cone && !isOneBeside)) &&
         BRepAdaptor_Surface(face, false).GetType() >= GeomAbs_BezierSurface;
}

// The kernel's remover joins the faces that it tore as its last step. With neighbours that met far out, that may never
// end: it is done separately.
class Remover : public BOPAlgo_RemoveFeatures {
 public:
  Remover(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
    SetShape(solid);
    for (const TopoDS_Face& face : faces) AddFaceToRemove(face);
  }
  void Perform(const Message_ProgressRange& range) override {
    Message_ProgressScope steps(range, nullptr, 10);
    CheckData();
    if (!HasErrors()) PrepareFeatures(steps.Next());
    if (!HasErrors()) RemoveFeatures(steps.Next(8));
    if (!HasErrors()) UpdateHistory(steps.Next());
  }
  // Nothing can stop the kernel once it has lost its way around the pieces of a round face.
  void JoinTornFaces() {
    TopTools_MapOfShape kept;
    KeepWhatMakesNoFace(Shape(), kept);
    for (TopTools_MapOfShape::Iterator edge(kept); edge.More(); edge.Next()) myInputsMap.Add(edge.Value());
    try {
      SimplifyResult(Message_ProgressRange());
    } catch (const Standard_OutOfRange&) {  // its own fault, where pieces of a ring meet: they stay as they are
    }
  }
  bool HasFailed() const { return HasErrors() || HasWarnings(); }
};

// What became of a cell. Where the surface of a face runs on through another face, as along a row of pockets, the
// remover takes that one for a part of it.
TopTools_ListOfShape OwnImagesOf(const TopoDS_Shape& cell, const TopTools_ListOfShape& images,
                                 const TopoDS_Shape& solid) {
  if (cell.ShapeType() != TopAbs_FACE || images.Size() < 2) return images;
  const auto covers = [](const TopoDS_Shape& image, const TopoDS_Face& face) {
    return OnSameSurface(TopoDS::Face(image), face) && LocateInFace(TopoDS::Face(image), InnerPoint(face)) <= 0;
  };
  TopTools_ListOfShape own;
  for (const TopoDS_Shape& image : images) {
    const auto isOther = [&](const TopoDS_Face& face) { return !face.IsSame(cell) && covers(image, face); };
    if (covers(image, TopoDS::Face(cell)) || std::ranges::none_of(EachFace(solid), isOther)) own.Append(image);
  }
  return own;
}

// The kernel's own remover, for gaps whose neighbours vanish or split.
std::optional<KernelResult> RunRemover(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  try {
    OCC_CATCH_SIGNALS
    InputGuard guard(solid);
    Remover remover(solid, faces);
    const Handle(Patience) patience = new Patience(PATIENCE, solid);
    remover.Perform(patience->Start());
    const auto fillsGap = [&](const TopoDS_Shape& after) {
      return !after.IsNull() && FillsGap(faces, FacesExchanged(solid, after));
    };
    if (remover.HasFailed() || !fillsGap(OnlySolidOf(remover.Shape()))) return {};
    remover.JoinTornFaces();
    const TopoDS_Shape result = OnlySolidOf(remover.Shape());
    if (remover.HasFailed() || result.IsNull() || !ChangeIsSound(solid, result)) return {};
    const KernelResult outcome =
        OutcomeOf({solid}, result,
                  {[&](const TopoDS_Shape& cell) { return OwnImagesOf(cell, remover.Modified(cell), solid); },
                   [&](const TopoDS_Shape& cell) { return remover.Generated(cell); }});
    // The remover merges halves of round faces, and not all can be parted again.
    if (!ChangeIsSound(solid, outcome.shape) || !fillsGap(outcome.shape) || SpoilsOthers(solid, faces, outcome) ||
        !RemovalIsSound(solid, outcome, false))
      return {};
    return guard.Separated(outcome);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return {};
  }
}

// Beside what the kernel asks for on its way: it crosses all faces around the gap with each other, and takes long where
// one of the two is a torus or a free form.
double CostOfSlowPairs(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  constexpr double PerPair = 0.02;
  std::set<int> around;
  for (const TopoDS_Face& face : faces)
    for (const int other : graph.NeighboursOf(graph.FindFace(face)))
      if (other >= 0) around.insert(other);
  for (const TopoDS_Face& face : faces) around.erase(graph.FindFace(face));
  const auto isSlow = [&](int face) { return BRepAdaptor_Surface(graph.Face(face), false).GetType() >= GeomAbs_Torus; };
  const auto all = double(around.size()), quick = all - double(std::ranges::count_if(around, isSlow));
  return PerPair * (all * (all - 1) - quick * (quick - 1)) / 2;
}

// The kernel takes a hundred times as long to cross cones, cylinders and the like that are stored as splines. They
// become simple for that.
std::optional<KernelResult> RemoveBesideSimple(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  const FaceGraph graph(solid);
  std::set<int> stored;
  if (std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return graph.FindFace(face) < 0; })) return {};
  EditEffort::Spend(CostOfSlowPairs(graph, faces));
  for (const TopoDS_Face& face : faces)
    for (const int other : graph.NeighboursOf(graph.FindFace(face)))
      if (other >= 0 && IsFree(graph.Face(other)))
        if (FormOf(graph.Face(other)).kind != SurfaceKind::Free) stored.insert(other);
  if (stored.empty()) return RunRemover(solid, faces);
  std::vector<TopoDS_Face> free;
  for (const int face : stored) free.push_back(graph.Face(face));
  KernelResult removed = WithSurfacesBelowEdges(
      solid, SimpleSurfacesOf(free, [](const auto&) { return LengthTolerance; }), LengthTolerance);
  if (removed.shape.IsSame(solid)) return RunRemover(solid, faces);
  const auto rest = RunRemover(removed.shape, ImagesOf(faces, *removed.history));
  if (!rest) return {};
  removed.Then(*rest);
  return removed;
}

}  // namespace

// The kernel's remover searches without end between dozens of neighbours, as those of a long chain of fillets, between
// several round ones, which all meet each other far out, between free-form ones, where several faces of one cone would
// meet in its tip, and where a plane runs almost through it, or a cylinder does.
bool RemoverHasNoEnd(const FaceNet& net, const std::vector<int>& faces) {
  constexpr size_t DOZENS = 24, SEVERAL = 8;
  std::set<int> around, round;
  std::map<int, SurfaceForm> cones;
  std::vector<gp_Pln> planes;
  std::vector<SurfaceForm> cylinders;
  for (int face : faces)
    for (const TopoDS_Edge& edge : EachEdge(net.Face(face))) {
      const int other = net.Across(edge, face);
      if (other < 0 || cones.contains(other)) continue;
      if (std::find(faces.begin(), faces.end(), other) == faces.end()) around.insert(other);
      if (around.size() > DOZENS) return true;
      const SurfaceForm form = FormOf(net.Face(other));
      if (form.kind == SurfaceKind::Free || IsStoredFreely(net.Face(other), form, faces.size() == 1)) return true;
      if (form.kind == SurfaceKind::Plane)
        planes.emplace_back(form.frame);
      else if (around.contains(other) && round.insert(other).second && round.size() >= SEVERAL)
        return true;
      if (form.kind == SurfaceKind::Cylinder) cylinders.push_back(form);
      if (form.kind != SurfaceKind::Cone) continue;
      for (const auto& [index, cone] : cones)
        if (SameSurface(cone, form) && IsAboveTip(net, faces, form)) return true;
      cones[other] = form;
    }
  return std::ranges::any_of(cones, [&](const auto& cone) {
    return std::ranges::any_of(planes, [&](const gp_Pln& plane) { return HardlyMissesTip(plane, cone.second); }) ||
           std::ranges::any_of(cylinders, [&](const auto& cylinder) { return RunsThroughTip(cylinder, cone.second); });
  });
}

// What closes a gap lies around it: far bosses and pockets would only be looked at again for each of many gaps.
std::optional<KernelResult> RemoveByKernel(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  Bnd_Box region;
  for (const TopoDS_Face& face : faces) region.Add(BoxOf(face));
  region.Enlarge(std::sqrt(region.SquareExtent()));
  bool wasTried = false;
  const auto remove = [&](const SolidPart& part) {
    std::vector<TopoDS_Face> own;
    for (const TopoDS_Face& face : faces) own.push_back(part.faceOf(face));
    const auto removed = RemoveBesideSimple(part.solid, own);
    wasTried = !removed;
    return removed;
  };
  const auto removed = ChangeWithin(solid, FaceGraph(solid), region, remove);
  return removed || wasTried ? removed : RemoveBesideSimple(solid, faces);
}

}  // namespace kernel
