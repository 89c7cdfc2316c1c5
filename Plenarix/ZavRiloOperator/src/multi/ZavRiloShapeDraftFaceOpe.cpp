/*
 * Turns the public calls for leaning faces into changes of the implementation's request, drafts
 * and options, and creates or restores the operator. The single setters rewrite one shared
 * request, while the AppendInputDomain calls each pack a complete draft. RunOperator runs the base
 * class and, when a failure is blamed on several cells, tries the faces one by one to narrow the
 * report. Loading creates the operator from faces and angle and lets Set apply the rest;
 * CreateOrUpdate uses the same Set for later records of the stream.
 */
#include "ZavRiloShapeDraftFaceOpe.h"

#include "EditEffort.h"
#include "TraceNumbers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeDraftFaceImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloShapeDraftFaceOpe;
using Impl = ZavRiloShapeDraftFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeDraftFace;
}

// --- Inputs -----------------------------------------------------------------------------------------------------

template <class Action>
static void Change(const Front& front, const Action& action) {
  // The request is changed as a copy and put back through SetRequest, because that call also
  // renews the creation draft. Without an implementation the change is ignored.
  Impl* implementation = ZavImplementationOf<Impl>(front);
  if (!implementation) return;
  Impl::Request request = implementation->GetRequest();
  action(request);
  implementation->SetRequest(request);
}

void Front::SetAngle(double angle) {
  Change(*this, [&](auto& request) { request.draft.angle = angle; });
}
void Front::SetPullDir(const ZavMathDirection& direction) {
  Change(*this, [&](auto& request) { request.pullingDirection = direction; });
}
// Faces, wire and plane exclude each other. All three are written at once, so the last call wins:
// a plane set after neutral faces leaves the plane alone.
static void SetNeutralElement(const Front& front, const ZavListPtrZavFace& faces, const ZavListPtrZavEdge& wire,
                              const std::optional<ZavMathPlane>& plane) {
  Change(front, [&](auto& request) {
    request.draft.neutralFaces = faces, request.draft.neutralWire = wire, request.draft.neutralPlane = plane;
  });
}
void Front::SetNeutral(const ZavListPtrZavFace& faces) {
  SetNeutralElement(*this, faces, {}, {});
}
void Front::SetNeutral(const ZavMathPlane& plane) {
  SetNeutralElement(*this, {}, {}, plane);
}
void Front::SetNeutralWire(const ZavListPtrZavEdge& edges) {
  SetNeutralElement(*this, {}, edges, {});
}

static void Append(const Front& front, const Impl::Draft& draft) {
  if (Impl* implementation = ZavImplementationOf<Impl>(front)) implementation->AppendInputDomain(draft);
}
// The three overloads differ only in which neutral slot they fill; the other two stay empty. Any
// option other than 0 switches the flag on.
void Front::AppendInputDomain(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                              const ZavListPtrZavFace& neutralFaces, unsigned char option) {
  Append(*this, {{faces, direction, angle, neutralFaces, {}, {}, option != 0}});
}
void Front::AppendInputDomain(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                              const ZavListPtrZavEdge& neutralWire, unsigned char option) {
  Append(*this, {{faces, direction, angle, {}, neutralWire, {}, option != 0}});
}
void Front::AppendInputDomain(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                              const ZavMathPlane& neutralPlane, unsigned char option) {
  Append(*this, {{faces, direction, angle, {}, {}, neutralPlane, option != 0}});
}
void Front::AppendInputDomainExt(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                                 const ZavMathPlane& neutralPlane, const ZavPlane* surface, unsigned char option) {
  ZavMathPlane plane = neutralPlane;
  // A surface takes precedence over the plane that was passed, and one that is not flat is an
  // error.
  if (surface && !surface->GetPlane(plane)) ZAV_THROW(InvalidInputData);
  AppendInputDomain(faces, direction, angle, plane, option);
}
void Front::AppendInputDomainExt(const ZavListPtrZavFace& faces, const ZavMathDirection& direction, const double& angle,
                                 const ZavListPtrZavEdge& neutralWire, const ZavBody* wireBody, unsigned char option) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  // The wire has to belong to the body being worked on. A null wireBody skips this test.
  if (implementation && wireBody && wireBody != implementation->GetInputBody()) ZAV_THROW(InvalidInputData);
  AppendInputDomain(faces, direction, angle, neutralWire, option);
}
void Front::SetSingleInputDomain(const ZavMathDirection& direction, const double& angle) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetSingleInputDomain(direction, angle);
}

void Front::SetInitialFacePropag(unsigned char propagate) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->options.propagates = propagate != 0;
}
// Limits reach the drafts only just before the run, so one added after the drafts still counts. A
// null body is ignored.
void Front::AddLimiting(ZavBody* body, short side, unsigned char grows) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (implementation && body) implementation->options.limits.push_back({body, side, grows != 0});
}

// --- Refusals ---------------------------------------------------------------------------------------------------

// Tries each face by itself, as long as that takes a short while: those of many that are found until then.
static ZavListPtrZavCell FindThoseThatCannotLean(const Front& front, const Impl& refused) {
  const EditEffort aWhile(1);
  const ZavTopData data(front.GetSoftwareConfiguration());
  ZavListPtrZavCell cannot;
  // Each draft is a copy, and the inner loop walks a copy of its faces, since draft.faces is
  // overwritten with a single face in each turn. Neutral element, direction and angle stay as they
  // were in the refused run.
  for (Impl::Draft draft : refused.GetDrafts())
    for (ZavFace* face : ZavListPtrZavFace(draft.faces)) {
      const auto alone = ZavCreateRiloShapeDraftFaceOpe(front.GetFactory(), &data, refused.GetInputBody());
      alone->SetDRepBehavior(front.GetDRepBehavior());
      draft.faces = {face};
      Append(*alone, draft);
      // The base class is called by name: the RunOperator of this class would start such a search
      // again inside each failed trial.
      const bool leans = alone->ZavRiloShapeModifyFaceOperator::RunOperator() == 0;
      // Asked before the outcome is used, because a trial that ran out of effort tells nothing
      // about its face.
      if (EditEffort::IsSpent()) return cannot;
      if (!leans) cannot.Append(face);
      // Trials work in the caller's factory, so their results are taken out again.
      front.GetFactory()->Remove(alone->GetResult());
    }
  return cannot;
}

int Front::RunOperator() {
  const int status = ZavRiloShapeModifyFaceOperator::RunOperator();
  // Nothing is searched after a success or an interruption, nor when fewer than two cells are
  // reported, as there is nothing to narrow down then.
  const Impl* run = ZavLastRunOf<Impl>(*this);
  if (status == 0 || !run || !run->OwnsInfra() || GetLastErrorCells().Size() < 2 || GetLastError()->IsInterruption())
    return status;
  // Only the reported cells change, not the status or the error. If two of five faces fail alone,
  // those two are reported; if each of them leans alone, the first report stays.
  if (const ZavListPtrZavCell cells = FindThoseThatCannotLean(*this, *run); !cells.IsEmpty())
    run->GetPersistentCellInfra()->SetLastError(GetLastError()->Clone(), cells);
  return status;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::DraftFace;

std::unique_ptr<Front> ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                      const ZavListPtrZavFace& faces, const double& angle) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces, angle);
}

std::unique_ptr<Front> ZavCreateRiloShapeDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                      ZavPersistentBody* body, ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra);
}

// Later records of a stream do not name the faces again.
static void Set(Front& front, Impl::Inputs& inputs) {
  Change(front, [&](auto& request) {
    // Faces are completed in both directions: a record without them takes those of the request, so
    // that assigning the whole request afterwards does not lose them. The comparison below needs
    // them too.
    if (!inputs.request.draft.faces.IsEmpty()) request.draft.faces = inputs.request.draft.faces;
    inputs.request.draft.faces = request.draft.faces;
    request = inputs.request;
  });
  for (const Impl::Draft& draft : inputs.drafts)  // the one of the creation stands in the request as well
    if (!draft.faces.IsSameSet(inputs.request.draft.faces)) Append(front, draft);
  inputs.others.GiveTo(front);
  // Options are replaced as a whole, so limits from an earlier record do not pile up.
  ZavImplementationOf<Impl>(front)->options = inputs.options;
}

std::unique_ptr<Front> ZavLoadRiloShapeDraftFace(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    // Creation takes only faces and angle. Neutral element, direction, further drafts and options
    // follow in Set.
    auto front = ZavCreateRiloShapeDraftFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                inputs.request.draft.faces, inputs.request.draft.angle);
    if (front) Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  // Set returns nothing; the comma makes the lambda report success.
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeDraftFace)
