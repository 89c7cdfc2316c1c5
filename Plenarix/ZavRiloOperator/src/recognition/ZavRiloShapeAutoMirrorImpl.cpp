/*
 * Finds the planes that a body is symmetric about. A project level chooses between two ways: a
 * body analyzer that returns all its planes, or an election in which pairs of mirrored elements
 * vote and one plane wins. Either way the run fills _Candidates, from which GetPlaneOfSymmetryList
 * later picks planes that are orthogonal to each other. The vote counts stay 0 unless the election
 * was used, and finding no plane is not an error.
 */
#include "ZavRiloShapeAutoMirrorImpl.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavBodyAnalyzer.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavfynInputs.h"
#include "ZavfynMirrorPair.h"
#include "ZavfynProjectPilot.h"

using Impl = ZavRiloShapeAutoMirrorImpl;
using Planes = std::vector<ZavMathPlane>;

Impl::ZavRiloShapeAutoMirrorImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                 ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration) {
  // An empty list means that the whole body is looked at.
  SetInputFacesToModify(faces);
}

Impl::ZavRiloShapeAutoMirrorImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                 ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                 const ZavListPtrZavFace& faces)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration, infra) {
  SetInputFacesToModify(faces);
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeAutoMirror;
}

// The reference for sorting the candidates and for measuring how slanted a plane is.
static const std::array<ZavMathVector, 3> MainAxes{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

int Impl::RunPersistentOperator() {
  CheckSelectedCells();
  constexpr int ByVotes = 2;
  // Reset for each run, so that counts from an earlier election are not reported with planes from
  // the analyzer.
  nbVotedFor = mostVotes = 0;
  // Assigns the elected plane, if there is one, and returns 0 through the comma operator.
  if (GetFYNProjectLevel(65) == ByVotes) return _Candidates = FindByVotes(), 0;
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavPersistentBody* looked = GetInputPersistentBody();
  // With faces given, a temporary body made of just these faces is analyzed in place of the input.
  if (!GetInputFacesToModify().IsEmpty())
    looked = infra.CreateExtractPersistentBody(looked, ZavListPtrZavCell(GetInputFacesToModify()));
  const auto analyzer = ZavCreateBodyAnalyzer(GetFactory(), GetSoftwareConfiguration(), {looked->GetBody()});
  _Candidates = analyzer->GetSymmetryPlanes();
  // Only the temporary body is removed; without given faces, looked is the input body itself.
  if (looked != GetInputPersistentBody()) infra.RemoveBody(looked);
  // The same order for equal bodies, whatever they were made of.
  const auto keys = [](const ZavMathPlane& plane) {
    // The absolute value makes opposite normals equal, and rounding to a millionth hides numeric
    // noise. Whole numbers also keep the comparison consistent, which a tolerance would not. The
    // normal (0, 0, -1) gives {0, 0, 1000000}.
    std::array<long long, 3> angles;
    for (size_t i = 0; i < 3; ++i) angles[i] = std::llround(1e6 * std::abs(plane.GetNormal().Dot(MainAxes[i])));
    return angles;
  };
  // Larger keys come first, so a plane across X precedes one across Y, and that one precedes Z.
  // Parallel planes have equal keys and keep the analyzer's order.
  std::stable_sort(_Candidates.begin(), _Candidates.end(),
                   [&](const ZavMathPlane& a, const ZavMathPlane& b) { return keys(a) > keys(b); });
  return 0;
}

namespace {

// The plane that most pairs of elements are mirrored by; the first one of several.
template <class Element>
class Election {
 public:
  // `image(element, plane)` and `between(a, b, plane)` look things up; the latter answers whether there is a plane.
  template <class Image, class Between>
  Planes Run(const ZavListPtr<Element>& elements, const Image& image, const Between& between) {
    // Visits each pair of places once. A pair first tries the planes already found; only if none
    // takes it is a new plane computed, and this becomes a candidate only if it really maps a onto
    // b.
    for (int i = 1; i <= elements.Size(); ++i)
      for (int j = i + 1; j <= elements.Size(); ++j) {
        ZavMathPlane plane;
        Element *a = elements[i], *b = elements[j];
        if (!VoteForKnownPlane(a, b, image) && between(a, b, plane) && image(a, plane) == b)
          _Candidates.push_back({plane, {{a, b}}});
      }
    // Elements that are their own image support a plane but never propose one, so they come after
    // the pairs. Take a box with three unequal sizes and faces x1, x2, y1, y2, z1, z2: opposite
    // faces give three planes with 1 vote each. Then y1, y2, z1 and z2 vote for the X plane, x1
    // and x2 for the Y plane. X wins by 5 to 3 to 1.
    for (Element* each : elements) VoteForKnownPlane(each, each, image);
    // max_element returns the first of equal maxima, so a tie goes to the plane found earlier.
    const auto best = std::max_element(_Candidates.begin(), _Candidates.end(),
                                       [](const auto& a, const auto& b) { return a.voters.size() < b.voters.size(); });
    if (best == _Candidates.end()) return {};
    _MostVotes = static_cast<int>(best->voters.size());
    return {best->plane};
  }
  int GetNbCandidates() const { return static_cast<int>(_Candidates.size()); }
  int GetMostVotes() const { return _MostVotes; }

 private:
  // A plane with the pairs that voted for it. An element that mirrors itself is stored as a pair
  // with itself.
  struct Candidate {
    ZavMathPlane plane;
    std::vector<ZavfynMirrorPair> voters;
  };
  int _MostVotes = 0;

  template <class Image>
  bool VoteForKnownPlane(Element* a, Element* b, const Image& image) {
    // The first plane that accepts the pair gets the vote and ends the search, so one call adds at
    // most one vote.
    for (Candidate& candidate : _Candidates) {
      const auto has = [&](const Element* element) {
        return std::any_of(candidate.voters.begin(), candidate.voters.end(),
                           [&](const ZavfynMirrorPair& pair) { return pair.Contains(element); });
      };
      // 3 is 1 + 2: a and b are the two members of one pair, in either order, and the pair has
      // already voted.
      const auto isCounted = [&](const ZavfynMirrorPair& pair) { return pair.IndexOf(a) + pair.IndexOf(b) == 3; };
      if (std::any_of(candidate.voters.begin(), candidate.voters.end(), isCounted)) return true;
      // An element votes once for a plane at most; the mirror test is reached only when neither
      // element has voted for it.
      if (has(a) || has(b) || image(a, candidate.plane) != b) continue;
      candidate.voters.push_back({a, b});
      return true;
    }
    return false;
  }

  std::vector<Candidate> _Candidates;
};

}  // namespace

// Flat parts of features vote when all bodies know theirs, else all faces.
template <class Election, class Elements, class Image, class Between>
Planes Impl::Elect(const Elements& elements, const Image& image, const Between& between) {
  Election election;
  Planes elected = election.Run(elements, image, between);
  // The election ends with this function, so its counts are copied to the operator here.
  nbVotedFor = election.GetNbCandidates(), mostVotes = election.GetMostVotes();
  return elected;
}

// Lets the elements of the input body and of the other bodies in the session vote together.
Planes Impl::FindByVotes() {
  ZavListPtrZavBody bodies{GetInputBody()};
  if (GetBodiesInSession()) bodies.AppendIfAbsent(*GetBodiesInSession());
  const ZavRiloMirrorUtilities sides(bodies);
  ZavListPtrZavFace faces;
  ZavListPtrZavCellManifold flat;
  bool allKnown = true;
  for (const ZavBody* body : bodies) {
    ZavListPtrZavFace own;
    ZavListPtrZavCellManifold manifolds;
    body->GetAllFaces(own);
    faces.Append(own);
    if (!body->GetLiveBody()) {
      // One body without a live body makes all vote by faces, so the loop goes on to gather the
      // faces of the rest.
      allKnown = false;
      continue;
    }
    body->GetLiveBody()->GetCellManifolds(ZavListPtrZavCell(own), manifolds);
    // The first face decides whether the manifold counts as flat.
    for (ZavCellManifold* manifold : manifolds)
      if (manifold->GetCells()[1]->GetAsFace()->GetSurface()->GetCanonicalType() == ZavTypeId_Plane)
        flat.Append(manifold);
  }
  if (allKnown)
    return Elect<Election<ZavCellManifold>>(
        flat, [&](auto* manifold, const auto& plane) { return sides.GetSymmetricCellManifold(manifold, plane); },
        [&](auto* a, auto* b, auto& plane) {
          return sides.ComputePlaneOfSymmetry(ZavListPtrZavCellManifold{a, b}, plane) == S_OK;
        });
  return Elect<Election<ZavFace>>(
      faces, [&](auto* face, const auto& plane) { return sides.GetSymmetricCell(face, plane); },
      [&](auto* a, auto* b, auto& plane) { return sides.ComputePlaneOfSymmetryBetweenFaces(a, b, plane) == S_OK; });
}

// 0 for a plane across one of the main axes.
static double Slant(const ZavMathPlane& plane) {
  // The length of the cross product is the sine of the angle between normal and axis. For the
  // normal (0.6, 0.8, 0) it is 0.8, 0.6 and 1 for X, Y and Z, so the slant is 0.6.
  double least = 1;
  for (const ZavMathVector& axis : MainAxes) least = std::min(least, plane.GetNormal().Cross(axis).Norm());
  return least;
}

// Prefers three mutually orthogonal planes, the set closest to the main axes. Otherwise it gathers
// orthogonal planes in candidate order.
Planes Impl::GetPlaneOfSymmetryList() const {
  const auto isSquare = [&](size_t i, size_t j) {
    return ZavRiloShapeMathUtilities::AreOrthogonalMathPlanes(_Candidates[i], _Candidates[j]);
  };
  Planes best;
  // Each slant is below 1, so any first orthogonal triple beats this start value.
  double least = 3;
  for (size_t i = 0; i < _Candidates.size(); ++i)
    for (size_t j = i + 1; j < _Candidates.size(); ++j)
      for (size_t k = j + 1; k < _Candidates.size(); ++k) {
        const double slant = Slant(_Candidates[i]) + Slant(_Candidates[j]) + Slant(_Candidates[k]);
        // A triple must be better by more than 1e-6, so of practically equal ones the first stays.
        if (slant > least - 1e-6 || !isSquare(i, j) || !isSquare(i, k) || !isSquare(j, k)) continue;
        least = slant;
        best = {_Candidates[i], _Candidates[j], _Candidates[k]};
      }
  if (!best.empty()) return best;
  // The first candidate always enters, as all_of is true for an empty list; later ones must be
  // orthogonal to all those kept. Planes at 0, 60 and 120 degrees around one axis leave only the
  // first.
  for (const ZavMathPlane& plane : _Candidates)
    if (std::all_of(best.begin(), best.end(), [&](const ZavMathPlane& other) {
          return ZavRiloShapeMathUtilities::AreOrthogonalMathPlanes(plane, other);
        }))
      best.push_back(plane);
  return best;
}

// --- Records ----------------------------------------------------------------------------------------------------

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  ZavRiloShapeExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  // Records before version 3 have no face list.
  if (record.Since(3)) record.CountedObjects(faces, "NbInputFaces");
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtTopOperator::WriteInput(stream);
  ZavWriteLiveInputs(stream, Inputs{_InputFacesForReplay}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavDumpBanner(output, 21, "#     AutoMirror       ");
  const int faces = GetInputFacesToModify().Size();
  if (faces > 0) output << "# InputFaceList : " << faces << (faces == 1 ? " Face\n" : " Faces\n");
  for (const ZavFace* face : GetInputFacesToModify()) output << "# Face : " << face->GetTag() << "\n";
  ZavRiloShapeExtTopOperator::Dump(output);
}
