/*
 * Lets callers give radius or height values for circular shapes on faces, and creates the operator
 * from live data or from a recorded stream. Radius and height share one stored value in the
 * implementation and differ by its mode, so a value must be read and changed in the mode it was
 * given. Before the first run a set value makes a request for the creation faces; after it, it
 * changes the requests already there. Loading and updating use one helper to put recorded requests
 * into a front.
 */
#include "ZavRiloShapeCircularShapeOpe.h"

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeCircularShapeImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloShapeCircularShapeOpe;
using Impl = ZavRiloShapeCircularShapeImpl;
using Input = ZavfynCircularShapeInputData;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeCircularShape;
}

void Front::AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, bool height) {
  // The flag becomes the mode stored with the faces. Each call with faces adds a request and
  // leaves earlier ones alone.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendCircularShapeInputData(faces, value, height ? Input::Height : Input::Radius);
}
// After a run it is the value of all caps.
static void SetValue(const Front& front, double value, int mode) {
  // The number of runs decides what the value does. At 0 it adds a request for the creation faces;
  // from 1 on it replaces the value of the given requests, so a later run can use a new size
  // without naming faces again.
  if (Impl* implementation = ZavImplementationOf<Impl>(front))
    implementation->SetValue(value, mode, front.GetLastRun()->GetNumberOfRun() > 0);
}
// After a run this throws if a given request holds a height, because the implementation does not
// change modes.
void Front::SetRadiusValue(double radius) {
  SetValue(*this, radius, Input::Radius);
}
void Front::SetHeightValue(double height) {
  SetValue(*this, height, Input::Height);
}
// Zero is returned without an implementation and also when no request touches the creation faces.
// If the matching request holds a height, the call throws instead.
double Front::GetRadiusValue() const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->GetValue(Input::Radius) : 0;
}
double Front::GetHeightValue() const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->GetValue(Input::Height) : 0;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::CircularShape;

// A null front is returned unchanged. The value is set before any run, so it becomes a request for
// the faces passed at creation.
static std::unique_ptr<Front> WithValue(std::unique_ptr<Front> front, double value, bool height) {
  if (front) height ? front->SetHeightValue(value) : front->SetRadiusValue(value);
  return front;
}

// No faces or value are given here; the requests come later, as they do when a record is loaded.
std::unique_ptr<Front> ZavCreateRiloShapeCircularShapeOpe(ZavGeoFactory& factory, const ZavTopData& data,
                                                          ZavBody& body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, &factory, &data, &body);
}

std::unique_ptr<Front> ZavCreateRiloShapeCircularShapeOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                                          const ZavListPtrZavFace& faces, double value, bool height) {
  // The faces must reach the constructor before WithValue runs, since the value is stored for the
  // faces the implementation already knows.
  return WithValue(ZavCreateRiloShape<Front, Impl>(TraceNumber, &factory, &data, &body, faces), value, height);
}

std::unique_ptr<Front> ZavCreateRiloShapeCircularShapeOpe(ZavGeoFactory& factory, const ZavTopData& data,
                                                          ZavPersistentBody& body, ZavRiloInfra& infra,
                                                          const ZavListPtrZavFace& faces, double value, bool height) {
  return WithValue(ZavCreateRiloShape<Front, Impl>(TraceNumber, &factory, &data, &body, &infra, faces), value, height);
}

// Shared by loading and updating. Recorded requests take the same append as those of a caller, so
// one with no faces is dropped here too.
static void Set(Front& front, Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  for (const Input::Data& each : inputs.shapes)
    if (implementation) implementation->AppendCircularShapeInputData(each.faces, each.value, each.mode);
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeCircularShape(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    // Created without faces, so that the recorded requests are added one by one with their own
    // value and mode.
    auto front = ZavCreateRiloShapeCircularShapeOpe(*recorded.factory, recorded.data, *recorded.GetBody());
    if (front) Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  // The comma lets the lambda run Set for its effect and then report true to the updater.
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeCircularShape)
