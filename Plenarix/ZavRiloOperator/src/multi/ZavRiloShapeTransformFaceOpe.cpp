/*
 * Moves faces of a body through a thin front: a setter looks up the implementation behind it and,
 * when there is none, changes nothing or returns a failure. Settings end in the options and the
 * gap filling data of that implementation, so they have to be made before the run that is to use
 * them. Those that need a gap filling pass through one helper, which can refuse them while the
 * filling is off. Results are read from the last run instead. The creation functions choose
 * between moving faces, pasting a body and cloning, which is a paste without a fixed body.
 */
#include "ZavRiloShapeTransformFaceOpe.h"

#include "MoveTraces.h"
#include "TraceNumbers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeTransformFaceImpl.h"

using Front = ZavRiloShapeTransformFaceOpe;
using Impl = ZavRiloShapeTransformFaceImpl;

static constexpr int TraceNumber = TraceNumbers::TransformFace;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeTransformFace;
}

// The transformation and the up-to body are handed over as a pair, here with a null body. A caller
// that wants both has to use SetUpToBody, or call it after this one as the update from a stream
// does.
void Front::SetMathTransformation(const ZavMathTransformation& transformation) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToBody(transformation, nullptr);
}

void Front::GetMathTransformation(ZavMathTransformation& transformation) const {
  if (const Impl* implementation = ZavImplementationOf<Impl>(*this))
    transformation = implementation->GetOptions().faceTransformation;
}

void Front::AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendOtherTransformation(faces, transformation);
}

void Front::SetNbDuplicatedInstances(int count, bool drepPattern) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  auto& options = implementation->GetOptions();
  // Any count switches the duplicate mode on, zero included; the count is stored as it comes.
  options.duplicateMode = true, options.nbInstances = count, options.drepPattern = drepPattern;
  MoveTraces::Copies(count);
}

void Front::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToBody(transformation, body);
}

// What only makes sense while a gap is filled. Null, with nothing to change, without implementation.
static ZavfynRevolPrismData* FillingOf(const Front& front, bool wanted) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  if (!implementation) return nullptr;
  // A neutral value needs no filling: with the filling off, an angle of 0 is simply stored, while
  // an angle of 0.5 throws. Callers express this through the wanted argument.
  if (wanted && !implementation->GetRevolPrismData().IsOn()) ZAV_THROW(InternalOperator);
  return &implementation->GetRevolPrismData();
}

void Front::SetRevolModeAngle(double angle) {
  if (ZavfynRevolPrismData* filling = FillingOf(*this, angle != 0)) filling->angle = angle;
}
void Front::SetRevolParam(double angle, const ZavMathAxis& axis) {
  // The axis is stored even with an angle of 0, which then replaces an earlier axis as well.
  if (ZavfynRevolPrismData* filling = FillingOf(*this, angle != 0)) filling->angle = angle, filling->axis = axis;
}
HRESULT Front::SetBothSideParam(bool bothSides, const ZavMathPlane& plane) {
  ZavfynRevolPrismData* filling = FillingOf(*this, false);
  // The helper is asked with false so that it does not throw; a filling that is off is reported by
  // the return value instead. The plane counts only for both sides: with false it is ignored and
  // an earlier one is dropped.
  if (!filling || !filling->IsOn()) return E_FAIL;
  filling->bothSides = bothSides ? std::optional(plane) : std::nullopt;
  return S_OK;
}
void Front::SetExtrudeDraftParam(double angle, bool outwards, bool fromEnd, const ZavMathDirection* direction) {
  // Unlike the other angles, a draft angle of 0 is refused too when the filling is off, and any
  // mode but the drafted extrusion throws as well.
  ZavfynRevolPrismData* filling = FillingOf(*this, true);
  if (!filling) return;
  if (filling->mode != ZavRiloShapeRevolPrismMode_DraftedExtrude) ZAV_THROW(InternalOperator);
  filling->draftAngle = angle, filling->draftOutwards = outwards, filling->draftFromEnd = fromEnd;
  // The direction is copied, so the caller's object may go away afterwards. Null removes a
  // direction set earlier.
  filling->draftDirection = direction ? std::optional(*direction) : std::nullopt;
}
void Front::SetKeepInitialFaces(bool keep) {
  if (ZavfynRevolPrismData* filling = FillingOf(*this, keep)) filling->keepInitialFaces = keep;
}
void Front::SetRequireVolumicResult(bool require) {
  if (ZavfynRevolPrismData* filling = FillingOf(*this, require)) filling->requireVolumicResult = require;
}
void Front::SetKeepDanglingFaces(bool keep) {
  ZavfynRevolPrismData* filling = FillingOf(*this, false);
  // Keeping dangling faces is silently ignored without a filling, where SetKeepInitialFaces would
  // throw for true.
  if (filling && filling->IsOn()) filling->keepDanglingFaces = keep;
}

void Front::AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendSkinResult(faces, skin);
}
void Front::SetTryToCloseForPasteMode(bool close) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  // Stores the flag alone; the paste mode itself is not switched on here.
  implementation->GetOptions().tryToCloseForPasteMode = close;
  MoveTraces::TryToClose(close);
}
void Front::ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const {
  // Without a last run the list is left as the caller passed it, so an empty list may also mean
  // that nothing has run.
  if (const Impl* run = ZavLastRunOf<Impl>(*this)) run->ComputeTransformedDomainList(domains);
}
ZavRiloShapeDRepPatternLevel Front::GetDRepPatternLevel() const {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  // There is no level that could stand for "not run yet", hence the exception instead of a
  // default.
  if (!run) ZAV_THROW(InvalidInternalData);
  return run->GetDRepPatternLevel();
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavListPtrZavFace& faces,
                                                          const ZavMathTransformation& transformation,
                                                          ZavRiloShapeRevolPrismMode mode) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces, transformation, mode);
}

std::unique_ptr<Front> ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                          ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                          const ZavMathTransformation& transformation,
                                                          ZavRiloInfra& infra, ZavRiloShapeRevolPrismMode mode) {
  // The infrastructure is passed by address to the common creation, and the body is already a
  // persistent one, unlike in the overload above.
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra, faces, transformation, mode);
}

std::unique_ptr<Front> ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          ZavBody* fixedBody,
                                                          const ZavMathTransformation& transformation, int pasteType) {
  // A paste has no faces to move and no filling, so both go in as empty values. The fixed body and
  // the paste type follow once the front exists, and the null test has to come before the
  // implementation is dereferenced.
  auto front = ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, ZavListPtrZavFace(), transformation,
                                               ZavRiloShapeRevolPrismMode_None);
  if (!front) return nullptr;
  Impl& implementation = *ZavImplementationOf<Impl>(*front);
  implementation.SetFixedBodyForPasteMode(fixedBody);
  implementation.GetOptions().pasteType = pasteType;
  MoveTraces::PasteType(pasteType);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavMathTransformation& transformation) {
  // The cast gives the null a body type, which selects the paste overload and not the one with a
  // list of faces. The cloning mode is added last, on top of a full domain paste.
  auto front = ZavCreateRiloShapeTransformFaceOpe(factory, data, body, static_cast<ZavBody*>(nullptr), transformation,
                                                  ZavfynTransformFaceContext::FullDomain);
  if (front) ZavImplementationOf<Impl>(*front)->SetCloningMode(true);
  return front;
}
