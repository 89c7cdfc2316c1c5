// Hands the edges between a skin and its neighbours to those who judge which ribbon goes first.
#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBone.h"
#include "ZavRfoCasc.h"
#include "ZavRfoContainer.h"
#include "ZavRfoLnkr.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoWir.h"

namespace {
bool IsAny(const ZavTopRfoEdg&) {
  return true;
}
// Convexity is asked of the edge itself and does not depend on which side the skin lies.
bool IsConvex(const ZavTopRfoEdg& edge) {
  return edge.IsConvex();
}
bool IsSharp(const ZavTopRfoEdg& edge) {
  return !edge.HasSharpnessKind2();
}
bool IsSmooth(const ZavTopRfoEdg& edge) {
  return edge.HasSharpnessKind2();
}
}  // namespace

// One walk serves both judge classes, because the link is passed as a member pointer of the
// judge's own type. A null wire or judge ends the call before an edge is looked at.
template <class Judge>
void ZavTopRfoSki::CheckLinks(const ZavTopRfoWir* wire, Judge* judge,
                              bool (Judge::*link)(ZavRfoBFil*, ZavRfoBFil*, ZavTopRfoEdg*),
                              bool (*concerns)(const ZavTopRfoEdg&)) {
  if (!wire || !judge) return ZavHoxnull();
  for (ZavTopRfoEdg* edge : wire->GetEdges()) {
    if (edge->IsFreeBorder() || !concerns(*edge)) continue;
    const ZavTopRfoFac* across = edge->GetOtherFace(GetFaceInSkin(edge));
    // An edge with the skin on both sides means that the wire is not part of its border, so the
    // walk stops with an error.
    if (ContainsFace(across)) ThrowInvalidInput();
    // A face without a ribbon, or with one that is not a bone, has no bundle to compare, so its
    // edge is passed over.
    const ZavRfoBone* bone = across->GetRibbon() ? across->GetRibbon()->CastToBone() : nullptr;
    if (bone) (judge->*link)(_BFil, bone->GetBundle(), edge);
  }
}

// Goes to the casc judge; the other checks here go to the lnkr.
void ZavTopRfoSki::CheckCascLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetCasc(), &ZavRfoCasc::CheckEdge, IsConvex);
}
void ZavTopRfoSki::CheckNtchLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkNtch, IsSharp);
}
void ZavTopRfoSki::CheckPplnLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkPpln, IsSharp);
}
void ZavTopRfoSki::CheckRSCOLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkRSCO, IsSharp);
}
void ZavTopRfoSki::CheckSRadLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkSRad, IsSharp);
}
// Of the lnkr checks, this one looks at smooth edges, where the others take sharp ones or all.
void ZavTopRfoSki::CheckStepLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkStep, IsSmooth);
}
void ZavTopRfoSki::CheckTrtgLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkTrtg, IsAny);
}
