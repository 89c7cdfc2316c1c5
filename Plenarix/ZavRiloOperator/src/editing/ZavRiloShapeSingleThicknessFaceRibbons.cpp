// Fillets and chamfers that are offset alone: they get other values.

#include <cmath>

#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeSingleThicknessFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSingleManifoldEditor.h"
#include "ZavfynLiveContext.h"
#include "ZavfynManifoldEditorUtilities.h"

using Impl = ZavRiloShapeSingleThicknessFaceImpl;

// By how much a value of a fillet or chamfer changes when its face is offset: an outer one gets smaller.
static double ChangeOf(const ZavManifoldParameter& parameter, double offset) {
  // With convexity 1, an offset of 2 takes a radius of 5 to 3; with convexity -1 it takes it to 7.
  if (const ZavBoneFillet* fillet = parameter.GetDeclaration()->GetAsBoneFillet())
    return -fillet->GetDefinition().convexity * offset;
  const ZavBoneChamfer* chamfer = parameter.GetDeclaration()->GetAsBoneChamfer();
  if (!chamfer) return 0;
  constexpr int LengthAndAngle = 2;
  const double change = -chamfer->GetDefinition().convexity * offset;
  if (chamfer->GetDefinition().type != LengthAndAngle) return change;
  const bool isAngle = parameter.GetKey() == ZavManifoldParameter::ChamferSecond;
  // The angle stays, and the length changes by more than the offset: at 30 degrees, an offset of 1
  // with convexity 1 gives -1 / 0.5 = -2. The angle is held in degrees, hence the conversion.
  return isAngle ? 0 : change / std::sin(chamfer->GetDefinition().secondValue * ZavDegreeToRadian);
}

// The ball in a corner has no value of its own: it goes with the fillets that meet there.
static ZavListPtrZavFace WithFilletsOfCorners(const ZavListPtrZavFace& faces, const ZavLiveBody& live) {
  ZavListPtrZavFace corners, beside, all = faces;
  for (ZavFace* face : faces)
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face); feature && feature->GetAsJointFillet())
      corners.Append(face);
  if (corners.IsEmpty()) return all;
  // Only fillets that run smoothly into a corner are taken, but then with all their faces, also
  // those far from it.
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(corners, live.GetBody(), beside);
  for (ZavFace* face : beside)
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face); feature && feature->GetAsBoneFillet())
      feature->GetFaces(all);
  // A fillet between two corners, or one that was asked for itself, would otherwise be listed more
  // than once.
  all.RemoveDuplicates();
  return all;
}

// Runs a manifold editor of its own on the body, for the offsets that GivesSizes picks out;
// MoveFaces takes the rest. Null means that the body has no live body, that the editor refused the
// manifolds or that its run failed.
ZavPersistentBody* Impl::GiveSizes(ZavPersistentBody* body) {
  // The journal and the data are handed on by address. Declared before the editor, they are
  // destroyed after it.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto editor = ZavCreateSingleManifoldEditor(GetFactory(), &data, body, &GetLiveInfra());
  const ZavLiveBody* live = body->GetBody()->GetLiveBody();
  if (!live) return nullptr;
  std::vector<std::pair<ZavListPtrZavFace, double>> offsets;
  ZavListPtrZavFace all;
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i)
    if (GivesSizes(i)) {
      // Faces are looked up in the body passed in, which may be one that MoveFaces has already
      // changed.
      offsets.emplace_back(WithFilletsOfCorners(GetFacesToOffset(i, body), *live), _Offsets.GetInputValue(i));
      all.AppendIfAbsent(offsets.back().first);
    }
  ZavListPtrZavCellManifold manifolds;
  live->GetCellManifolds(ZavListPtrZavCell(all), manifolds);
  // With true this creates the updaters that own the parameters; before it, there would be none to
  // collect below.
  if (editor->GetImpl()->RetrieveManifoldUpdaters(manifolds, true) != S_OK) return nullptr;
  ZavListPtrZavManifoldParameter parameters;
  editor->GetImpl()->GetManifoldParameters(parameters);
  struct NewSize {
    ZavManifoldTypedValue<double>* value;
    double size;
    ZavListPtrZavFace faces;
  };
  // All new sizes are gathered before the first is set, because whether one goes depends on which
  // others stay.
  std::vector<NewSize> sizes;
  ZavListPtrZavFace staying;
  for (ZavManifoldParameter* parameter : parameters) {
    auto* value = parameter->GetAs<ZavManifoldTypedValue<double>>();
    // Local ratios and distances tell a place along a fillet, not a size, so an offset leaves them
    // alone.
    if (!value || !parameter->GetDeclaration() || !parameter->GetActive() ||
        parameter->GetKey() == ZavManifoldParameter::FilletLocalRatio ||
        parameter->GetKey() == ZavManifoldParameter::FilletLocalDistance)
      continue;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    for (const auto& [offset, way] : offsets)
      if (const double change = ChangeOf(*parameter, way); change != 0 && !faces.Intersection(offset).IsEmpty()) {
        // Counted from the initial value. Only sizes above zero enter staying, so two ribbons that
        // both shrink to nothing cannot make each other go.
        sizes.push_back({value, value->GetInitialValue() + change, faces});
        if (sizes.back().size > 0) staying.AppendIfAbsent(faces);
      }
  }
  // Those across a wall go where the near ones leave nothing of them.
  const auto goes = [&](const NewSize& next) {
    // A radius of 3 that changes by -4 comes to -1. It is set to zero only if a ribbon across the
    // wall keeps a size; otherwise -1 is passed on as it is.
    return next.size <= GetFactory()->GetResolution() &&
           !ZavRiloOffsetUtilities::GetOppositeFaces(*body->GetBody()->GetLiveBody(), next.faces)
                .Intersection(staying)
                .IsEmpty();
  };
  for (const NewSize& next : sizes)
    goes(next) ? next.value->SetValue(0, ZavManifoldParameter::ByReplication) : next.value->SetValue(next.size);
  ZavPersistentBody* result = nullptr;
  return GetLiveInfra().RunSameInfraOperator(editor.get(), result, GetPersistentContext()) == 0 ? result : nullptr;
}

ZavPersistentBody* Impl::MoveFaces(ZavPersistentBody* body) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto mover = ZavCreateRiloShapeSingleThicknessFaceOpe(GetFactory(), &data, body, &GetLiveInfra());
  // Takes exactly the offsets that GiveSizes leaves out, so no input is applied twice.
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i)
    if (!GivesSizes(i)) mover->AppendThicknessFaceInputData(GetFacesToOffset(i, body), _Offsets.GetInputValue(i));
  ZavPersistentBody* result = nullptr;
  return GetLiveInfra().RunSameInfraOperator(mover.get(), result, GetPersistentContext()) == 0 ? result : nullptr;
}

// One after the other, as if each were asked for alone. A new size may need the room that a move makes, or make room
// for it.
ZavPersistentBody* Impl::RunSizesAndMoves(ZavPersistentBody* body) {
  // The first order counts only if both steps succeed; a body that merely got its sizes is not
  // returned.
  if (ZavPersistentBody* sized = GiveSizes(body))
    if (ZavPersistentBody* result = MoveFaces(sized)) return result;
  // The first order may have left an error, which must not stay behind if the second one succeeds.
  GetLiveInfra().CleanLastError();
  // Starts from the original body again, since the sized one already has its new values and would
  // get them twice.
  ZavPersistentBody* moved = MoveFaces(body);
  return moved ? GiveSizes(moved) : nullptr;
}
