/*
 * Declares fillets and canonic surfaces as declarative manifolds on the output live body. Fillet
 * recognition reads the whole body, but starts only if a new manifold has a curved face that no
 * contextual feature has claimed. It runs once, and its ribbons, bones and joints refer to each
 * other by index; ribbons are declared before joints. Canonic recognition instead judges each new
 * face on its own.
 */
#include "ZavRecognizers.h"

#include "FeaturesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldsManager.h"
#include "ZavMathKernel.h"

#include <algorithm>

namespace {

// Only a contextual feature counts: a manifold that is merely declared as something else can still
// become part of a fillet.
bool HasFeature(const ZavCellManifold* manifold) {
  const ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
  return feature && feature->IsContextual();
}

class FilletDeclarer {
 public:
  explicit FilletDeclarer(ZavLiveBody& live)
      : _Live(live), _Graph(ZavShapeOf(*live.GetBody())), _Fillets(RecogniseFillets(_Graph)), _Made(_Fillets.ribbons.size()) {}

  void Declare() {
    // Ribbons that run over others name them, so those come first.
    for (size_t i = 0; i < _Fillets.ribbons.size(); ++i) Declare(static_cast<int>(i));
    for (const Joint& joint : _Fillets.joints) Declare(joint);
  }

 private:
  ZavListPtrZavCellManifold ManifoldsOf(const std::vector<TopoDS_Face>& faces) {
    ZavListPtrZavCellManifold manifolds;
    for (const TopoDS_Face& face : faces)
      if (ZavCellManifold* manifold = _Live.GetCellManifold(ZavCellOf(*_Live.GetBody()->GetFactory(), face)))
        manifolds.AppendIfAbsent(manifold);
    return manifolds;
  }

  // Works from the recognition result alone, so it also answers for a ribbon that was not
  // declared.
  ZavListPtrZavCellManifold OwnManifolds(int ribbon) {
    ZavListPtrZavCellManifold own;
    for (int bone : _Fillets.ribbons[ribbon].bones)
      for (ZavCellManifold* manifold : ManifoldsOf(_Fillets.bones[bone].faces)) own.AppendIfAbsent(manifold);
    return own;
  }

  void Declare(int index) {
    if (_Made[index]) return;
    _Made[index] = true;
    const Ribbon& ribbon = _Fillets.ribbons[index];
    const ZavListPtrZavCellManifold own = OwnManifolds(index);
    // One face that already has a feature is enough to drop the whole ribbon; it is not declared
    // in part.
    if (own.IsEmpty() || std::any_of(own.begin(), own.end(), HasFeature)) return;
    ZavBoneFillet::Definition definition;
    for (int bone : ribbon.bones) {
      const Bone& part = _Fillets.bones[bone];
      // Bones in a row may name their sides the other way round; a shared support tells.
      ZavListPtrZavCellManifold first = ManifoldsOf(part.supports[0]), second = ManifoldsOf(part.supports[1]);
      // If the first bone has supports A and B and the next names B and C, then B is found among
      // the second supports and the pair is swapped: C joins A, and B stays on its side. For the
      // first bone both lists are still empty, so its order sets the sides for the ribbon.
      if (!first.Intersection(definition.secondSupports).IsEmpty() || !second.Intersection(definition.firstSupports).IsEmpty())
        std::swap(first, second);
      for (ZavCellManifold* support : first) definition.firstSupports.AppendIfAbsent(support);
      for (ZavCellManifold* support : second) definition.secondSupports.AppendIfAbsent(support);
    }
    // Each pair names the later ribbon first. The earlier ones that this ribbon runs over are
    // recorded by their manifolds, not by their index.
    for (const auto& [later, earlier] : _Fillets.over)
      if (later == index)
        for (ZavCellManifold* below : OwnManifolds(earlier)) definition.over.AppendIfAbsent(below);
    definition.radius = ribbon.radius;
    // The sign carries the side: 1 for convex, -1 for concave.
    definition.convexity = ribbon.convex ? 1 : -1;
    for (const auto& [position, radius] : ribbon.radii) definition.localRadii.push_back({position, radius});
    _Live.AddDeclarativeManifold(
        std::make_shared<ZavBoneFillet>(_Live.GetBody()->GetFactory(), 0, own, std::move(definition)));
  }

  // A joint is a single face. It names the manifolds of the bones that meet there, each once, even
  // if bones share one.
  void Declare(const Joint& joint) {
    const ZavListPtrZavCellManifold own = ManifoldsOf({joint.face});
    if (own.IsEmpty() || std::any_of(own.begin(), own.end(), HasFeature)) return;
    ZavListPtrZavCellManifold bones;
    for (int bone : joint.bones)
      for (ZavCellManifold* manifold : ManifoldsOf(_Fillets.bones[bone].faces)) bones.AppendIfAbsent(manifold);
    // The vector is sized after duplicates were dropped, so it has one entry for each manifold in
    // the list.
    _Live.AddDeclarativeManifold(std::make_shared<ZavJointFillet>(_Live.GetBody()->GetFactory(), 0, own, bones,
                                                                  std::vector<int>(bones.Size(), 1)));
  }

  // The order of these members matters: the graph reads the live body, the fillets read the graph,
  // and the size of the last one comes from the fillets.
  ZavLiveBody& _Live;
  const FaceGraph _Graph;
  const Fillets _Fillets;
  std::vector<bool> _Made;
};

}  // namespace

HRESULT ZavFilletRecognizer::CreateImageManifolds() {
  const ZavListPtrZavCellManifold& fresh = GetManager()->GetNewCellManifolds();
  // Recognition over the whole body is costly, so it is skipped when the new faces are all flat or
  // already claimed.
  const bool anyRound = std::any_of(fresh.begin(), fresh.end(), [](const ZavCellManifold* manifold) {
    ZavFace* face = manifold->GetCells()[1]->GetAsFace();
    return face && !HasFeature(manifold) && !face->GetSurface()->IsPlane();
  });
  if (anyRound) FilletDeclarer(*GetManager()->GetOutputLiveBody()).Declare();
  return S_OK;
}

HRESULT ZavCanonicAdvancedRecognizer::CreateImageManifolds() {
  ZavLiveBody& live = *GetManager()->GetOutputLiveBody();
  for (ZavCellManifold* manifold : GetManager()->GetNewCellManifolds()) {
    ZavFace* face = manifold->GetCells()[1]->GetAsFace();
    // Stricter than for fillets: a declaration of whatever sort keeps the manifold from getting
    // another one.
    if (!face || manifold->GetDeclarativeManifold()) continue;
    const SurfaceForm form = FormOf(ZavFaceOf(*face));
    // Surfaces without a canonic form stay undeclared.
    if (form.kind == SurfaceKind::Free) continue;
    // With free forms gone, whatever is neither plane nor sphere counts as axial: cylinders, cones
    // and tori. A new surface kind would end up there too.
    const int type = form.kind == SurfaceKind::Plane    ? ZavTypeId_PlaneManifold
                     : form.kind == SurfaceKind::Sphere ? ZavTypeId_SphereManifold
                                                        : ZavTypeId_AxialManifold;
    // One slot serves two meanings: a cone stores its half angle there, the others their minor
    // radius. A reader has to know the surface kind to tell them apart.
    const double second = form.kind == SurfaceKind::Cone ? form.halfAngle : form.minorRadius;
    live.AddDeclarativeManifold(std::make_shared<ZavCanonicManifold>(live.GetBody()->GetFactory(), 0, ZavListPtrZavCellManifold{manifold},
                                                                     type, FromKernel(form.frame), form.radius, second));
  }
  return S_OK;
}
