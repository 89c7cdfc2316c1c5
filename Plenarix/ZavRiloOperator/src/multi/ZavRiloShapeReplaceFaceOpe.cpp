/*
 * Takes the faces to replace and their skins for the replace face operator and passes them to its
 * implementation. Plain skins are first made persistent, so that both append calls end in the same
 * one. SetSubstituteSkin is the short way for faces that were given at creation. Loading creates
 * the operator with the recorded faces, appends the skins one by one and sets the matter side mode
 * and the remaining inputs last.
 */
#include "ZavRiloShapeReplaceFaceOpe.h"

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeReplaceFaceImpl.h"

using Front = ZavRiloShapeReplaceFaceOpe;
using Impl = ZavRiloShapeReplaceFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeReplaceFace;
}

// --- Inputs and options -----------------------------------------------------------------------------------------

bool Front::AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavPersistentBody* skin,
                                       const ZavListPtrZavFace* skinFaces, const ZavHoxJournalList* journal) {
  // False means that there is no implementation, no skin or no face.
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation && implementation->AppendSkin(faces, skin, skinFaces, journal);
}
bool Front::AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavBody* skin,
                                       const ZavListPtrZavFace* skinFaces, const ZavHoxJournalList* journal) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  // The order of the conditions matters: the skin is registered in the infra only once it is known
  // not to be null.
  return implementation && skin &&
         AppendReplaceFaceInputData(faces, implementation->GetPersistentCellInfra()->AppendInputBody(skin), skinFaces,
                                    journal);
}

// Serves both kinds of skin; the type of the pointer picks the append call. It needs faces given
// at creation, since AppendSkin refuses an empty list, and its answer isn't passed on.
template <class Skin>
static void Set(Front& front, Skin* skin, const ZavHoxJournalList* journal, const ZavListPtrZavFace* skinFaces) {
  if (const Impl* implementation = ZavImplementationOf<Impl>(front))
    front.AppendReplaceFaceInputData(implementation->GetFacesGivenAtCreation(), skin, skinFaces, journal);
}
// The journal stands before the skin faces here but after them in AppendReplaceFaceInputData; the
// template puts them in order.
void Front::SetSubstituteSkin(ZavBody* skin, const ZavHoxJournalList* journal, const ZavListPtrZavFace* skinFaces) {
  Set(*this, skin, journal, skinFaces);
}
void Front::SetSubstituteSkin(ZavPersistentBody* skin, const ZavHoxJournalList* journal,
                              const ZavListPtrZavFace* skinFaces) {
  Set(*this, skin, journal, skinFaces);
}

void Front::SetNeedLaydownInitMode(bool need) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetNeedLaydownInitMode(need);
}
void Front::SetTrustMatterSideMode(bool trust) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetTrustMatterSideMode(trust);
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::ReplaceFace;

// The faces given here are selected at once, and SetSubstituteSkin refers to them later.
std::unique_ptr<Front> ZavCreateRiloShapeReplaceFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                        const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces);
}

std::unique_ptr<Front> ZavCreateRiloShapeReplaceFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                        ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                        ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra, faces);
}

std::unique_ptr<Front> ZavLoadRiloShapeReplaceFace(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeReplaceFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
    // Returns front rather than nullptr, so that both returns have the one type which the lambda
    // deduces.
    if (!front) return front;
    // The skin read is a plain body, so the overload that registers it is taken. An unset list of
    // skin faces becomes a null pointer, and the journal is duplicated on the way, so inputs may
    // go afterwards.
    for (const auto& each : inputs.skins)
      front->AppendReplaceFaceInputData(each.faces, each.skin, each.furtherFaces ? &*each.furtherFaces : nullptr,
                                        each.journal.get());
    front->SetTrustMatterSideMode(inputs.trustMatterSide);
    inputs.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeReplaceFace)
