/*
 * Creates and lists the wrappers of a solid's faces and edges, the groups found among them, the
 * specifications of what they become and the builders for these. CreateFac takes in one face at a
 * time; PrepareOrder then fixes the order of the faces, once. CreateBuilders works from the face
 * specifications that exist when it is called.
 */
#include "ZavRmbContainer.h"

#include <algorithm>

#include "ZavBldRmbFac.h"
#include "ZavDomain.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavRmbFltB.h"
#include "ZavRmbPpgA.h"
#include "ZavRmbPpgSPln.h"
#include "ZavSpcRmbEdg.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

// The model is a static, so the containers share it and a change made through one reference shows
// in the others.
static ZavRibModel& OfRenovation() {
  constexpr unsigned All = (1u << 23) - 1, Free = 1u << 5, Bundle = 8, Linker = 12;
  static const std::string line = "\n" + std::string(61, '-');
  static ZavRibModel model{"Rmb",
                           "ZavRMB_DbgDump",
                           "ZavRmb_DbgPhoto",
                           All & ~Free,
                           Bundle,
                           Linker,
                           line + "\n-------------  Dump ZavRmbContainer : Debut  ----------------" + line,
                           line + "\n-------------  Dump ZavRmbContainer : Fin  ------------------" + line + "\n",
                           "ZavRmbContainer::Dump() \n"};
  return model;
}

ZavRmbContainer::ZavRmbContainer(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody,
                                 ZavDomain* shell, const ZavRmbSettings& settings)
    : ZavRibContainer(factory, topData, liveBody, shell, OfRenovation()), _Settings(settings) {}

// --- The solid --------------------------------------------------------------------------------------------------

std::unique_ptr<ZavTopRibEdg> ZavRmbContainer::Wrap(ZavEdge* edge) {
  // The caller receives the ownership; the list keeps a plain pointer that is good only while the
  // wrapper lives.
  auto wrapper = std::make_unique<ZavTopRmbEdg>(this, edge);
  _Edgs.Append(wrapper.get());
  return wrapper;
}
std::unique_ptr<ZavTopRibFac> ZavRmbContainer::Wrap(ZavFace* face) {
  auto wrapper = std::make_unique<ZavTopRmbFac>(this, face);
  _Facs.Append(wrapper.get());
  return wrapper;
}

// A face that was wrapped earlier is found again, and one whose edges are built already is
// refused, so this works once for each face.
ZavTopRmbFac* ZavRmbContainer::CreateFac(ZavFace* face) {
  auto* wrapper = static_cast<ZavTopRmbFac*>(GetOrCreateFac(face));
  if (wrapper->AreEdgesBuilt()) ThrowBadTopology();
  wrapper->BuildEdges();
  return wrapper;
}

// The centre doubles as the sign that this has run: a second call throws, as does a call before
// there are faces.
void ZavRmbContainer::PrepareOrder() {
  if (GetCentre() || _Facs.IsEmpty()) ThrowInvalidInput();
  ZavMathBox corners;  // the tight box of the faces would take longer than everything else
  for (const ZavTopRmbEdg* edge : _Edgs)
    for (const ZavTopRibVtx* end : {edge->GetStVertex(), edge->GetEnVertex()})
      corners.AddInside(end->GetCell()->GetPoint());
  SetCentre(corners.GetBoxCenter());
  std::vector<ZavTopRmbFac*> chain;  // the order is not strict, so that no sorting function will do
  // Each face goes in front of the first one that it precedes, else to the end. If C precedes A,
  // then A, B, C becomes C, A, B without C being compared with B, so the result depends on the
  // order of creation.
  for (ZavTopRmbFac* face : _Facs)
    chain.insert(std::find_if(chain.begin(), chain.end(), [&](ZavTopRmbFac* other) { return face->IsBefore(other); }),
                 face);
  _Facs.RemoveAll();
  for (ZavTopRmbFac* face : chain) _Facs.Append(face);
  if (GetNbRibbons() > 0) ReorderBones();
}

// --- What was found out about it --------------------------------------------------------------------------------

ZavRmbFltB* ZavRmbContainer::CreateFltB(ZavTopRmbFac* seed) {
  return MakeIn(_FltBs, seed);
}
ZavRmbPpgA* ZavRmbContainer::CreatePpgA(ZavTopRmbFac* seed) {
  return MakeIn(_PpgAs, seed);
}
ZavRmbPpgSPln* ZavRmbContainer::CreatePpgSPln(ZavSpcRmbFac* plane) {
  return Make<ZavRmbPpgSPln>(plane);
}

// The tolerance is in degrees. The axes are tried in the order z, x, y and the first that fits
// wins. The sense is kept: a direction close to (0, 0, -1) becomes exactly that. Without a match
// the direction stays as it was.
bool ZavRmbContainer::SnapToCanonicalDirection(ZavMathDirection& direction) const {
  if (!_Settings.canonicalDirections) return false;
  for (const ZavMathDirection axis :
       {ZavMathDirection(0, 0, 1), ZavMathDirection(1, 0, 0), ZavMathDirection(0, 1, 0)}) {
    if (!direction.IsParallel(axis, _Settings.angularTolerance * ZavDegreeToRadian)) continue;
    direction = direction.Dot(axis) < 0 ? -axis : axis;
    return true;
  }
  return false;
}

// --- What it is to become ---------------------------------------------------------------------------------------

ZavSpcRmbFac* ZavRmbContainer::CreateSpcFac(ZavTopRmbFac* face) {
  return MakeIn(_SpcFacs, face);
}
ZavSpcRmbEdg* ZavRmbContainer::CreateSpcEdg(ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second) {
  return Make<ZavSpcRmbEdg>(edge, first, second);
}

// Specifications made after this call get no builder, and a second call throws once there are
// builders.
void ZavRmbContainer::CreateBuilders() {
  if (!_BldFacs.IsEmpty()) ThrowInvalidInput();
  for (ZavSpcRmbFac* face : _SpcFacs) MakeIn(_BldFacs, face);
}
