/*
 * Finds fillets, chamfers, drafts and canonical faces on a body and declares them on its live
 * body. Each ribbon or draft agent first checks cheaply whether any new face could qualify, then
 * builds a declarer, which runs the kernel's recognition on the face graph and translates faces
 * back to manifolds. Just the manifolds that are wanted and still undeclared become part of a new
 * feature, while supports may be any manifolds of the body. So whatever is declared first keeps
 * its faces, and the order of declarations matters.
 */
#include "ZavRecognizers.h"

#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "ChamferFeaturesKernel.h"
#include "DraftFeaturesKernel.h"
#include "FeaturesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldsManagerKernel.h"
#include "ZavMathKernel.h"
#include "ZavRecognizerContext.h"
#include "ZavRiloFilletUtilities.h"

namespace {

// Sizes measured on free forms are off by a hundred-thousandth, others by next to nothing. A chamfer as long as the
// fillet that it crosses needs the exact size.
double Tidy(double length) {
  // 2.999985 lies 0.000015 from 3 and becomes 3. 2.9999 lies 0.0001 from it, which is more than
  // measuring explains, so it stays 2.9999, rounded to six decimals.
  constexpr double MeasuringError = 2e-5;
  const double plain = std::round(length * 1e2) / 1e2;
  return std::abs(length - plain) < MeasuringError ? plain : std::round(length * 1e6) / 1e6;
}

// What the recognisers of ribbons have in common: from faces of the kernel to manifolds that may still get a meaning.
class Declarer {
 public:
  explicit Declarer(const ZavDeclarativeManifoldAgent& agent)
      : _Manager(*agent.GetManager()), _Live(*_Manager.GetOutputLiveBody()), _Graph(_Manager.GetKernel().graph) {
    // Without a recognizer context, or with one that has no declarative context, this stays null
    // and sizes are not limited.
    if (agent.GetRecognizerContext()) _Limits = agent.GetRecognizerContext()->GetDeclarativeContext();
    const ZavListPtrZavCellManifold& wanted = _Manager.GetCellManifoldsToRecognize();
    _Wanted.insert(wanted.begin(), wanted.end());
  }

 protected:
  ZavGeoFactory* Factory() const { return _Live.GetBody()->GetFactory(); }
  // The result need not run parallel to the faces: those without a manifold are skipped, and
  // several faces of one manifold give one entry.
  ZavListPtrZavCellManifold ManifoldsOf(const std::vector<TopoDS_Face>& faces) const {
    ZavListPtrZavCellManifold manifolds;
    for (const TopoDS_Face& face : faces)
      if (ZavCellManifold* manifold = _Live.GetCellManifold(ZavCellOf(*Factory(), face)))
        manifolds.AppendIfAbsent(manifold);
    return manifolds;
  }
  // Asked anew before each declaration, since an earlier one in the same run may have taken some
  // of the manifolds.
  ZavListPtrZavCellManifold Free(const ZavListPtrZavCellManifold& manifolds) const {
    ZavListPtrZavCellManifold free;
    for (ZavCellManifold* manifold : manifolds)
      if (_Wanted.contains(manifold) && !manifold->GetDeclarativeManifold()) free.Append(manifold);
    return free;
  }

  ZavCellManifoldsManager& _Manager;
  ZavLiveBody& _Live;
  const FaceGraph& _Graph;
  std::unordered_set<const ZavCellManifold*> _Wanted;
  const ZavDeclarativeContext* _Limits = nullptr;
};

class FilletDeclarer : Declarer {
 public:
  // The base comes first, as the recognition reads the graph that it sets up.
  explicit FilletDeclarer(const ZavDeclarativeManifoldAgent& agent)
      : Declarer(agent), _Fillets(RecogniseFillets(_Graph)) {}

  void Declare() {
    // Ribbons come before joints and backs of ribs, which get the manifolds that are still free by
    // then. The index goes along because the pairs in _Fillets.over name ribbons by their
    // position.
    for (size_t i = 0; i < _Fillets.ribbons.size(); ++i) Declare(_Fillets.ribbons[i], static_cast<int>(i));
    for (const Joint& joint : _Fillets.joints) Declare(joint);
    DeclareBacksOfRibs();
  }

 private:
  ZavListPtrZavCellManifold OwnManifolds(const Ribbon& ribbon) const {
    ZavListPtrZavCellManifold own;
    for (int bone : ribbon.bones) own.AppendIfAbsent(ManifoldsOf(_Fillets.bones[bone].faces));
    return own;
  }

  ZavListPtrZavEdge TrackOf(const Ribbon& ribbon) const {
    // Follows the first side alone, bone after bone, so that positions along the ribbon refer to a
    // single line.
    ZavListPtrZavEdge track;
    for (int bone : ribbon.bones)
      for (const TopoDS_Edge& edge : _Fillets.bones[bone].tracks[0])
        if (ZavCell* cell = ZavCellOf(*Factory(), edge)) track.Append(cell->GetAsEdge());
    return track;
  }

  void Declare(const Ribbon& ribbon, int index) {
    const ZavListPtrZavCellManifold own = Free(OwnManifolds(ribbon));
    // The limits are compared with the measured radius, not with the tidied one that is stored.
    if (own.IsEmpty() || (_Limits && !_Limits->GetFilletRadius().Contains(ribbon.radius, LengthTolerance))) return;
    ZavBoneFillet::Definition definition;
    // A ribbon may run over several bones. Their supports are merged side by side, and one bone on
    // the back of a rib is enough to give the whole ribbon kind 2.
    for (int bone : ribbon.bones) {
      definition.firstSupports.AppendIfAbsent(ManifoldsOf(_Fillets.bones[bone].supports[0]));
      definition.secondSupports.AppendIfAbsent(ManifoldsOf(_Fillets.bones[bone].supports[1]));
      if (_Fillets.bones[bone].backOfRib) definition.kind = 2;
    }
    // A pair of 3 and 1 gives ribbon 3 the manifolds of ribbon 1 as what it was built over. These
    // are not filtered by Free, so an earlier fillet counts even if it was declared long ago.
    for (const auto& [later, earlier] : _Fillets.over)
      if (later == index) definition.over.AppendIfAbsent(OwnManifolds(_Fillets.ribbons[earlier]));
    definition.radius = Tidy(ribbon.radius);
    definition.convexity = ribbon.convex ? 1 : -1;
    // A variable radius keeps its values as measured, each with the point at its position along
    // the track, counted from the start of the ribbon.
    for (const auto& [position, radius] : ribbon.radii)
      definition.localRadii.push_back(
          {position, radius,
           ZavRiloFilletUtilities::GetPointAlong(TrackOf(ribbon), FromKernel(ribbon.start), position)});
    _Live.AddDeclarativeManifold(std::make_shared<ZavBoneFillet>(Factory(), 0, own, std::move(definition)));
  }

  // Slots, and bosses with two round ends, are shapes of their own.
  void DeclareBacksOfRibs() {
    std::unordered_map<const ZavCellManifold*, int> nbRounds;  // beside each wall
    const auto sidesOf = [&](const Bone& round) {
      ZavListPtrZavCellManifold sides = ManifoldsOf(round.supports[0]);
      sides.Append(ManifoldsOf(round.supports[1]));
      return sides;
    };
    // All rounds are counted before one is judged, because a wall that looks alone at first may
    // turn up beside a later round.
    for (const Bone& round : _Fillets.fullRounds)
      for (const ZavCellManifold* side : sidesOf(round)) ++nbRounds[side];
    for (const Bone& round : _Fillets.fullRounds) {
      const ZavListPtrZavCellManifold sides = sidesOf(round);
      // A rib with one round back has walls that count 1 each. A slot or a boss with a round at
      // both ends has walls that count 2, so neither of its rounds is declared.
      const auto isAlone = [&](const ZavCellManifold* side) { return nbRounds[side] == 1; };
      if (round.backOfRib && std::all_of(sides.begin(), sides.end(), isAlone)) Declare(round);
    }
  }

  void Declare(const Bone& round) {
    const ZavListPtrZavCellManifold own = Free(ManifoldsOf(round.faces));
    if (own.IsEmpty() || (_Limits && !_Limits->GetFilletRadius().Contains(round.radius, LengthTolerance))) return;
    ZavBoneFillet::Definition definition;
    definition.firstSupports = ManifoldsOf(round.supports[0]);
    definition.secondSupports = ManifoldsOf(round.supports[1]);
    definition.radius = Tidy(round.radius);
    // Kind and convexity are fixed here, since nothing but backs of ribs reaches this overload.
    definition.kind = 2;
    definition.convexity = 1;
    _Live.AddDeclarativeManifold(std::make_shared<ZavBoneFillet>(Factory(), 0, own, std::move(definition)));
  }

  void Declare(const Joint& joint) {
    const ZavListPtrZavCellManifold own = Free(ManifoldsOf({joint.face}));
    if (own.IsEmpty()) return;
    ZavListPtrZavCellManifold bones;
    std::vector<int> types;
    for (size_t i = 0; i < joint.bones.size(); ++i) {
      bones.AppendIfAbsent(ManifoldsOf(_Fillets.bones[joint.bones[i]].faces));
      // Keeps one type for each manifold in the list, however many the bone has added. If the
      // first bone gives one manifold and the second gives two, the types are the first step once
      // and the second step twice. A bone whose manifolds are all listed already adds no type.
      types.resize(bones.Size(), joint.steps[i]);
    }
    _Live.AddDeclarativeManifold(std::make_shared<ZavJointFillet>(Factory(), 0, own, bones, types));
  }

  const Fillets _Fillets;
};

class ChamferDeclarer : Declarer {
 public:
  using Declarer::Declarer;

  void Declare() {
    for (const Bevel& bevel : RecogniseChamfers(_Graph).chamfers) {
      // A bevel whose faces are all declared or not wanted is passed over before its limits are
      // looked at.
      const ZavListPtrZavCellManifold own = Free(ManifoldsOf(bevel.faces));
      if (own.IsEmpty() || !IsWithinLimits(bevel)) continue;
      ZavBoneChamfer::Definition definition;
      definition.firstSupports = ManifoldsOf(bevel.supports[0]);
      definition.secondSupports = ManifoldsOf(bevel.supports[1]);
      definition.firstValue = Tidy(bevel.lengths[0]), definition.secondValue = Tidy(bevel.lengths[1]);
      definition.convexity = bevel.convex ? 1 : -1;
      _Live.AddDeclarativeManifold(std::make_shared<ZavBoneChamfer>(Factory(), 0, own, std::move(definition)));
    }
  }

 private:
  bool IsWithinLimits(const Bevel& bevel) const {
    // Both lengths must fit, but the angle is tested on the first side alone.
    return !_Limits || (_Limits->GetChamferDist().Contains(bevel.lengths[0], LengthTolerance) &&
                        _Limits->GetChamferDist().Contains(bevel.lengths[1], LengthTolerance) &&
                        _Limits->GetChamferAngle().Contains(bevel.angles[0], SmoothAngle));
  }
};

class DraftDeclarer : Declarer {
 public:
  using Declarer::Declarer;

  void Declare(const std::optional<ZavMathDirection>& pulling, double tolerance, bool allowRemoteNeutral) {
    // A given direction holds for the whole body, so there is no split into parts and no search
    // for side cores.
    if (pulling)
      return Declare(_Graph, PullMeant(_Graph, gp_Dir(KernelVector(*pulling)), tolerance), allowRemoteNeutral);
    // Without one, each part is judged by its own likeliest direction, and a part that has none
    // gets no drafts. The main direction goes first, so walls that would also suit a side core are
    // taken by it.
    for (const FaceGraph& part : PartsOf(_Graph, ZavShapeOf(*_Live.GetBody())))
      if (const std::optional<gp_Dir> pull = LikelyPull(part)) {
        Declare(part, *pull, allowRemoteNeutral);
        for (const SideDraft& draft : DraftsOfSideCores(part, *pull))
          Declare(draft.walls, draft.pull, allowRemoteNeutral);
      }
  }

 private:
  // Solids that share no wall have come out of moulds of their own.
  static std::vector<FaceGraph> PartsOf(const FaceGraph& whole, const TopoDS_Shape& body) {
    std::vector<FaceGraph> parts;
    // The sum shows whether the solids account for the graph. Two boxes with a common wall have 6
    // + 6 = 12 faces against 11 in the whole, so they stay together; two separate boxes give 12
    // against 12 and are split. A single solid also keeps the existing graph.
    int faces = 0;
    for (TopExp_Explorer solid(body, TopAbs_SOLID); solid.More(); solid.Next())
      faces += parts.emplace_back(solid.Current()).NbFaces();
    return parts.size() > 1 && faces == whole.NbFaces() ? parts : std::vector{whole};
  }

  void Declare(const FaceGraph& part, const gp_Dir& pull, bool allowRemoteNeutral) {
    for (const DraftedWalls& draft : RecogniseDrafts(part, pull)) Declare(draft, pull, allowRemoteNeutral);
  }
  void Declare(const DraftedWalls& draft, const gp_Dir& pull, bool allowRemoteNeutral) {
    const ZavListPtrZavCellManifold own = Free(ManifoldsOf(draft.faces));
    // A draft without a neutral face is declared just when the caller has allowed for a remote
    // one.
    if (own.IsEmpty() || (draft.neutral.empty() && !allowRemoteNeutral)) return;
    _Live.AddDeclarativeManifold(std::make_shared<ZavDraftManifold>(Factory(), 0, own, ManifoldsOf(draft.neutral),
                                                                    FromKernel(gp_Vec(pull)), draft.angle));
  }
};

// Recognition starts with the whole surroundings of new faces, so it is spared when none of them can be what is looked
// for.
template <class Test>
bool AnyToRecognize(const ZavDeclarativeManifoldAgent& agent, Test test) {
  const ZavListPtrZavCellManifold& manifolds = agent.GetManager()->GetCellManifoldsToRecognize();
  return std::any_of(manifolds.begin(), manifolds.end(), [&](const ZavCellManifold* manifold) {
    // The first cell stands for the whole manifold, and a manifold that is not made of faces never
    // passes.
    ZavFace* face = manifold->GetCells()[1]->GetAsFace();
    return face && !manifold->GetDeclarativeManifold() && test(*face);
  });
}

}  // namespace

HRESULT ZavFilletRecognizer::CreateImageManifolds() {
  // A plane cannot be a fillet, so a body whose new faces are all flat costs no recognition at
  // all.
  if (AnyToRecognize(*this, [](const ZavFace& face) { return !face.GetSurface()->IsPlane(); }))
    FilletDeclarer(*this).Declare();
  return S_OK;
}

HRESULT ZavChamferRecognizer::CreateImageManifolds() {
  // A strip along a straight edge is flat and one along a circular edge is a cone; other edges
  // give free forms. New cylinders, spheres and tori alone do not start the search.
  const auto isStrip = [](const ZavFace& face) {
    const int type = face.GetSurface()->GetCanonicalType();
    return type == ZavTypeId_Plane || type == ZavTypeId_Cone || type == 0;  // a free form
  };
  if (AnyToRecognize(*this, isStrip)) ChamferDeclarer(*this).Declare();
  return S_OK;
}

HRESULT ZavDraftAdvancedRecognizer::CreateImageManifolds() {
  // Any face may lean, so one undeclared face is enough.
  if (AnyToRecognize(*this, [](const ZavFace&) { return true; }))
    DraftDeclarer(*this).Declare(_Pulling, _PullingTolerance, _AllowRemoteNeutral);
  return S_OK;
}

HRESULT ZavCanonicAdvancedRecognizer::CreateImageManifolds() {
  ZavLiveBody& live = *GetManager()->GetOutputLiveBody();
  // Each manifold is described by itself and without limits, so neither a face graph nor the
  // recognizer context is needed. Where no canonical shape fits, nothing is declared.
  for (ZavCellManifold* manifold : GetManager()->GetCellManifoldsToRecognize())
    if (!manifold->GetDeclarativeManifold())
      if (std::shared_ptr<ZavCanonicManifold> found =
              ZavCanonicManifold::Describe(live.GetBody()->GetFactory(), {manifold}))
        live.AddDeclarativeManifold(std::move(found));
  return S_OK;
}

template <class Recognizer>
static std::unique_ptr<ZavDeclarativeManifoldAgent> Create(ZavRecognizerContext* context) {
  // The agent merely keeps the pointer to the context, which must therefore live as long as the
  // agent is run.
  auto agent = std::make_unique<Recognizer>();
  agent->SetRecognizerContext(context);
  return agent;
}

std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateFilletAdvancedRecognizer(ZavRecognizerContext* context) {
  return Create<ZavFilletRecognizer>(context);
}
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateChamferAdvancedRecognizer(ZavRecognizerContext* context) {
  return Create<ZavChamferRecognizer>(context);
}
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateCanonicAdvancedRecognizer(ZavRecognizerContext* context) {
  return Create<ZavCanonicAdvancedRecognizer>(context);
}

std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> ZavCreateBaseAgents(ZavRecognizerContext* context) {
  // Listed by rising priority: 10, 12, 15. The canonical agent takes whatever undeclared face it
  // can describe, so ahead of the others it would claim the cylinders and cones that they look
  // for.
  std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> agents;
  agents.push_back(ZavCreateFilletAdvancedRecognizer(context));
  agents.push_back(ZavCreateChamferAdvancedRecognizer(context));
  agents.push_back(ZavCreateCanonicAdvancedRecognizer(context));
  return agents;
}
