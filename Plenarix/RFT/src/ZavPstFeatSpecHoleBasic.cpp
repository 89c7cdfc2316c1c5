/*
 * Describes one round hole by its persistent faces and measures, and drills it into a body again.
 * MakeSpec copies the measures and looks up the support and exit faces on the given body.
 * ApplySpec takes point, direction, diameter and depth from the spec it receives, but the extra
 * lengths above and below still come from _Hole.
 */
#include "ZavPstFeatSpecHoleBasic.h"

#include "ZavHoxFeatSpecHoleBasic.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopDrill.h"
#include "ZavTopRftContainer.h"

using Spec = ZavPstFeatSpecHoleBasic;

void Spec::GetFeatureFaces(ZavListPtrZavPersistentFace& faces) const {
  faces = _Hole.walls;
  faces.AppendIfAbsent(_Hole.clogs);
}

// Only the walls decide; sharing a clog face alone doesn't make a hole the owner.
bool Spec::Owns(const ZavListPtrZavPersistentFace& faces) const {
  return !_Hole.walls.Intersection(faces).IsEmpty();
}

std::unique_ptr<ZavHoxFeatSpec> Spec::MakeSpec(ZavPersistentBody* body) {
  const auto here = [&](const ZavListPtrZavPersistentFace& identities) {
    ZavListPtrZavFace faces;
    GetContainer().GetPersistentCellInfra().GetListOfPersistentFacesRepresentation(identities, body, faces);
    return faces;
  };
  auto spec = std::make_unique<ZavHoxFeatSpecHoleBasic>(body->GetBody());
  spec->SetDiameter(_Hole.diameter), spec->SetDepth(_Hole.depth);
  spec->SetPoint(_Hole.axis.GetOrigin()), spec->SetExtrDir(_Hole.axis.GetDirection());
  spec->SetHoleType(_Hole.type), spec->SetClogType(_Hole.clog);
  spec->SetExtrusionSupps(here(_Hole.supports));
  spec->SetExtrusionExits(here(_Hole.exits));
  return spec;
}

// The drill has to come out of a face that leans, but not to reach the next wall.
static double Clear(double beyond, double diameter) {
  // With 2 beyond and a diameter of 10 this gives 2.1. Below a thousandth there is nothing to
  // clear, and the drill gets no extra length.
  return beyond < 1e-3 ? 0 : beyond + 0.01 * diameter;
}

ZavPersistentBody* Spec::ApplySpec(const ZavHoxFeatSpec& spec, ZavPersistentBody* body) {
  const auto& hole = static_cast<const ZavHoxFeatSpecHoleBasic&>(spec);
  if (hole.GetDiameter() < GetContainer().GetResolution() || hole.GetDepth() < GetContainer().GetResolution())
    ThrowInvalidInput();
  ZavMathPoint point;
  ZavMathVector direction;
  hole.GetPoint(point), hole.GetExtrDir(direction);
  const double above = Clear(_Hole.above, hole.GetDiameter()), below = Clear(_Hole.below, hole.GetDiameter());
  ZavHoxJournalList journal(GetContainer().GetConfiguration());
  const ZavTopData data(GetContainer().GetConfiguration(), &journal);
  // The start moves back against the direction and the length grows by as much: with a depth of
  // 20, 2.1 above and 0 below, the drill starts 2.1 before the point and runs 22.1.
  const ZavMathLine axis(point + direction * -above, direction);
  const auto op = ZavCreateTopDrill(GetContainer().GetFactory(), &data, body->GetBody(), axis, hole.GetDiameter(),
                                    above + hole.GetDepth() + below);
  return GetContainer().GetPersistentCellInfra().RunTopOperator(op.get(), {body});
}
