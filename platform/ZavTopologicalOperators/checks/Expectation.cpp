/*
 * Judges a ChangeReport against what an operation said it would change, and returns the first
 * fault in words. What became of the volumes comes first, then the size of the whole, the way of
 * the named faces, soundness, inversion, folds and, last, faces that run through each other. The
 * checks on ways, inversion and folds need both bodies to be volumic. Named faces are turned into
 * kernel sweeps or replacements here, and the way back from a sweep to its face is found by
 * comparing shapes.
 */
#include "Expectation.h"

#include <algorithm>

#include "AstrayFace.h"
#include "ChangeReportKernel.h"
#include "FoldsKernel.h"
#include "MoveOverFormsKernel.h"
#include "SoundKernel.h"
#include "SweepCheckKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"
#include "ZavRefusals.h"

// Where several moves list the face, the first one counts.
std::optional<ZavMathTransformation> Expectation::WayOf(const ZavFace* face) const {
  const auto move = std::ranges::find_if(moves, [&](const Move& each) { return each.faces.Contains(face); });
  return move == moves.end() ? std::nullopt : std::optional(move->way);
}

std::optional<ZavMathVector> Expectation::ShiftOf(const ZavFace* face) const {
  const std::optional<ZavMathTransformation> way = WayOf(face);
  // A face that nobody moves and one whose way is more than a translation both give nothing, so
  // the caller cannot tell them apart.
  return way && way->IsTranslation() ? std::optional(way->GetTranslation()) : std::nullopt;
}

ZavReason Expectation::FindFaultOfVolumes(const ChangeReport& change) const {
  // Without volumes before there are none to lose, join or cut, so all four rules are skipped.
  if (!change.GetBefore().IsVolumic()) return {};
  const std::vector<ChangeReport::Volume>& volumes = change.GetVolumes();
  const auto isGone = [](const ChangeReport::Volume& volume) { return volume.after.IsEmpty(); };
  if (!mayEmpty && std::ranges::any_of(volumes, isGone)) return "Nothing would be left of a volume.";
  if (!mayJoin && !change.GetJoined().empty()) return "Two volumes would become one.";
  const auto isCut = [](const ChangeReport::Volume& volume) { return volume.after.Size() > 1; };
  // One volume before with two after was cut. Two that joined have one each after, so this does
  // not catch them, and joining needs its own test above.
  if (!mayCut && std::ranges::any_of(volumes, isCut)) return "The solid would fall apart.";
  if (!mayPart && !change.GetLostContacts().empty()) return "Two volumes would lose the wall between them.";
  return {};
}

static std::vector<TopoDS_Face> KernelFacesOf(const ZavListPtrZavFace& faces) {
  std::vector<TopoDS_Face> kernelFaces;
  for (const ZavFace* face : faces) kernelFaces.push_back(ZavFaceOf(*face));
  return kernelFaces;
}

static std::vector<Sweep> SweepsOf(const Expectation& expected) {
  std::vector<Sweep> sweeps;
  // Unless the moves are all that happens, they cannot account for the whole gain, so no sweeps
  // are given.
  if (expected.knowsAll)
    for (const Expectation::Move& move : expected.moves) {
      const std::vector<TopoDS_Face> faces = KernelFacesOf(move.faces);
      // One way is worked out from all faces of the move together, and each of them gets the same.
      const gp_Trsf way = WithoutMirror(faces, KernelTransformation(move.way));
      for (const TopoDS_Face& face : faces) sweeps.push_back({face, way});
    }
  return sweeps;
}

static bool IsOfSolids(const ChangeReport& change) {
  return change.GetBefore().IsVolumic() && change.GetAfter().IsVolumic();
}

static ZavReason FindFaultOfWay(const Expectation& expected, const SolidChange& solids) {
  // Replacements count only with knowsAll, and then go before moves, which are not looked at here.
  // Without knowsAll the sweeps are empty, and FaultOfMove has only the change itself to go by.
  if (!expected.knowsAll || expected.replacements.empty()) return FaultOfMove(solids, SweepsOf(expected));
  std::vector<Replacement> replacements;
  for (const auto& [faces, skin] : expected.replacements)
    replacements.push_back({KernelFacesOf(faces), ZavShapeOf(*skin)});
  return FaultOfReplacement(solids, replacements);
}

static ZavReason FindFaultOfFaces(const Expectation& expected, const ChangeReport& change) {
  if (!expected.volume.Holds(change.GetAfter())) return "The solid would be larger or smaller than it can be.";
  const bool areSolids = IsOfSolids(change);
  const SolidChange& solids = change.GetKernel();
  if (ZavReason fault = areSolids ? FindFaultOfWay(expected, solids) : ""; !fault.IsNone()) return fault;
  // Unlike the checks just before and after, this one also runs for bodies that are not volumic.
  if (!expected.mayGape && !FewAreSound(solids)) return ZavRefusal::NotSound;
  if (areSolids && IsInsideOut(solids)) return ZavRefusal::NothingIsLeft;
  // An operation that may cut but also moves or replaces faces still gets the fold check.
  const bool onlyCuts = expected.mayCut && !expected.MovesFaces();  // where a round runs out, that leaves a thin edge
  if (areSolids && !onlyCuts && FoldsBack(solids)) return "A face would fold back onto its neighbour.";
  // IsSpoilt takes longest, so it stands last and is asked only where faces may come anywhere and
  // must not gape.
  const bool isSound = !expected.mayComeAnywhere || expected.mayGape || !change.IsSpoilt();
  return isSound ? "" : "Faces would run through each other.";
}

ZavReason Expectation::FindFault(const ChangeReport& change) const {
  if (ZavReason fault = FindFaultOfVolumes(change); !fault.IsNone()) return fault;
  return FindFaultOfFaces(*this, change);
}

const ZavFace* FindAstrayFace(const Expectation& expected, const ChangeReport& change) {
  const std::vector<Sweep> sweeps = IsOfSolids(change) ? SweepsOf(expected) : std::vector<Sweep>();
  const Sweep* astray = FindAstray(change.GetKernel(), sweeps);
  // The sweep knows only the kernel face, so the named face is looked up again. IsSame ignores
  // orientation, which may differ between the two.
  for (const Expectation::Move& move : expected.moves)
    for (const ZavFace* face : move.faces)
      if (astray && ZavFaceOf(*face).IsSame(astray->face)) return face;
  return nullptr;
}

bool Expectation::HaveArrived(const ChangeReport& change) const {
  // Bodies that are not both volumic count as arrived without a look.
  return !IsOfSolids(change) || ::HaveArrived(change.GetKernel(), SweepsOf(*this));
}
