/*
 * Grows a set of faces over a body by walking from face to face across shared edges. Each call
 * builds a Selection from the given faces, and the mode picks which edges may be crossed, whether
 * one ring of neighbours is added, or whether enclosed faces are filled in. The list of selected
 * faces is also the queue of the walk, so faces found on the way are expanded in turn. The output
 * is assigned last, so a failure or an exception leaves it as it was.
 */
#include "ZavRiloShapeSelectFaces.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "TopologicalBasic.h"
#include "ZavHashTable.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopOpIntError.h"

namespace {

using Mode = ZavRiloShapeSelectFacePropagateMode;

class Selection {
 public:
  Selection(const ZavBody& body, const ZavListPtrZavFace& faces, const ZavListPtrZavFace* limits) : _Body(body) {
    // Null faces and faces of other bodies are dropped. The given faces are not checked against
    // the limits, so one that is also a limit is still selected and spread from.
    for (ZavFace* face : faces)
      if (face && body.Contains(face)) Take(face);
    if (limits) _Closed.insert(limits->begin(), limits->end());
  }

  // Goes over every edge that the test lets through.
  void Spread(const std::function<bool(ZavEdge*, ZavFace*, ZavFace*)>& mayCross) {
    // The size is read again on each turn because Take appends to the same list. The walk ends
    // since a face is taken once at most and the body has finitely many.
    for (int i = 1; i <= _Selected.Size(); ++i) {
      ZavFace* face = _Selected[i];
      ForEachNeighbour(face, [&](ZavEdge* edge, ZavFace* neighbour) {
        if (!_Closed.count(neighbour) && mayCross(edge, face, neighbour)) Take(neighbour);
      });
    }
  }

  void TakeNeighbours() {
    // The end is fixed before the loop, so that only one ring is added: with 3 faces selected at
    // the start, the neighbours appended as 4, 5 and so on are not expanded themselves.
    for (int i = 1, last = _Selected.Size(); i <= last; ++i)
      ForEachNeighbour(_Selected[i], [&](ZavEdge*, ZavFace* neighbour) {
        if (!_Closed.count(neighbour)) Take(neighbour);
      });
  }

  void TakeSurrounded() {
    // A face refused now may be enclosed later. When its last missing neighbour is taken, that one
    // joins the list, and its own turn tests the face again.
    for (int i = 1; i <= _Selected.Size(); ++i)
      ForEachNeighbour(_Selected[i], [&](ZavEdge*, ZavFace* candidate) {
        if (_Closed.count(candidate)) return;
        bool isSurrounded = true;
        // One neighbour outside the selection is enough to refuse: three selected out of four do
        // not do. Edges without a neighbour are not visited, so a free border does not count
        // against the face.
        ForEachNeighbour(candidate,
                         [&](ZavEdge*, ZavFace* around) { isSurrounded = isSurrounded && _Known.count(around); });
        if (isSurrounded) Take(candidate);
      });
  }

  const ZavListPtrZavFace& GetFaces() const { return _Selected; }

 private:
  void Take(ZavFace* face) {
    if (_Known.insert(face).second) _Selected.Append(face);
  }

  template <class Visit>
  void ForEachNeighbour(ZavFace* face, const Visit& visit) const {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges)
      if (ZavFace* neighbour = _Body.GetAdjacentFace(face, edge->GetAsEdge())) visit(edge->GetAsEdge(), neighbour);
  }

  const ZavBody& _Body;
  ZavListPtrZavFace _Selected;
  std::unordered_set<const ZavFace*> _Known, _Closed;
};

}  // namespace

HRESULT ZavRiloShapeSelectFaces(const ZavBody* body, const ZavListPtrZavFace& faces, Mode mode,
                                ZavListPtrZavFace& selected, const ZavListPtrZavFace* limits) {
  if (!body) return E_FAIL;
  // In this mode the limits are the faces that may be entered, so they must not be closed as well,
  // or nothing could spread. Without limits the set below is empty and only the given faces
  // remain.
  Selection selection(*body, faces, mode == Mode::TangentAmong ? nullptr : limits);
  const auto sharpness = [&](ZavEdge* edge) { return TopologicalBasic::GetGlobalSharpness(edge, body); };
  switch (mode) {
    case Mode::SameSurface:
      selection.Spread(
          [](ZavEdge*, ZavFace* from, ZavFace* to) { return from->GetSurface()->IsSameAs(to->GetSurface()); });
      break;
    case Mode::Tangent:
      selection.Spread([&](ZavEdge* edge, ZavFace*, ZavFace*) { return sharpness(edge).IsSmooth(); });
      break;
    case Mode::TangentAmong: {
      const ZavFaceHashTable among(limits ? *limits : ZavListPtrZavFace());
      selection.Spread(
          [&](ZavEdge* edge, ZavFace*, ZavFace* to) { return among.Contains(to) && sharpness(edge).IsSmooth(); });
      break;
    }
    case Mode::LocalBuild:
      selection.Spread([&](ZavEdge* edge, ZavFace*, ZavFace*) { return sharpness(edge).IsSmooth(); });
      // This must follow the smooth spread, so that the ring lies around the whole smooth region
      // and not just around the given faces.
      selection.TakeNeighbours();
      break;
    case Mode::Protrusion:
      // Only concave edges stop the walk. Convexity 0, for smooth or changing edges, lets it pass,
      // here as in the opposite mode below.
      selection.Spread([&](ZavEdge* edge, ZavFace*, ZavFace*) { return sharpness(edge).GetConvexity() != -1; });
      break;
    case Mode::Depression:
      selection.Spread([&](ZavEdge* edge, ZavFace*, ZavFace*) { return sharpness(edge).GetConvexity() != 1; });
      break;
    case Mode::Dependent:
    case Mode::Joints:
      selection.TakeSurrounded();
      break;
    default:
      throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  }
  selected = selection.GetFaces();
  return S_OK;
}

HRESULT ZavRiloShapeSelectFacesWithAngleByConvexityPropagation(const ZavBody* body, const ZavListPtrZavFace& faces,
                                                               double convexAngle, double concaveAngle,
                                                               ZavListPtrZavFace& selected,
                                                               const ZavListPtrZavFace* limits) {
  if (!body) return E_FAIL;
  Selection selection(*body, faces, limits);
  selection.Spread([&](ZavEdge* edge, ZavFace*, ZavFace*) {
    const ZavTopSharpness sharpness = TopologicalBasic::GetGlobalSharpness(edge, body);
    if (sharpness.IsSmooth()) return true;
    // The first query tells the convexity, which picks the angle for the second one. An edge that
    // is neither convex nor concave all along must meet the stricter limit: with 0.5 and 0.2 it is
    // judged by 0.2.
    const double angle = sharpness.GetConvexity() == 1    ? convexAngle
                         : sharpness.GetConvexity() == -1 ? concaveAngle
                                                          : std::min(convexAngle, concaveAngle);
    return TopologicalBasic::GetGlobalSharpness(edge, body, angle).IsSmooth();
  });
  selected = selection.GetFaces();
  return S_OK;
}

HRESULT ZavRiloShapeSelectFaces(const ZavPersistentBody* body, const ZavPersistentCellInfra* infra,
                                const ZavListPtrZavFace& faces, Mode mode, ZavListPtrZavFace& selected,
                                const ZavListPtrZavFace* limits) {
  // A missing infrastructure becomes a null body, which the other overload answers with E_FAIL.
  return ZavRiloShapeSelectFaces(infra ? infra->GetBodyFromPersistentBody(body) : nullptr, faces, mode, selected,
                                 limits);
}
