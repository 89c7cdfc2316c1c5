/*
 * Passes thickness values, options and a skin to reach from the caller to the implementation
 * behind the operator. Setters do nothing when there is no implementation, and the success of
 * reaching the skin is read from the last run. The loading functions rebuild or update an operator
 * from a record, where the order of the steps matters.
 */
#include "ZavRiloShapeThicknessFaceOpe.h"

#include <algorithm>

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeThicknessFaceImpl.h"

using Front = ZavRiloShapeThicknessFaceOpe;
using Impl = ZavRiloShapeThicknessFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeThicknessFace;
}

void Front::SetThicknessValue(const double& value) {
  // Before the first run the value is meant for the faces given at creation; once the operator has
  // run, it changes all given offsets.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->SetThicknessValue(value, GetLastRun()->GetNumberOfRun() > 0);
}
double Front::GetThicknessValue() const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  // The implementation throws if more than one offset has been given, since one number can't
  // answer for them.
  return implementation ? implementation->GetThicknessValue() : 0;
}
void Front::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendThicknessFaceInputData(faces, value);
}

template <class Action>
static void Change(const Front& front, const Action& action) {
  // The action works on the implementation's own options, not on a copy, so what it sets stays for
  // the next run.
  if (Impl* implementation = ZavImplementationOf<Impl>(front)) action(implementation->options);
}

void Front::SetShellValues(const double& value1, const double& value2) {
  Change(*this, [&](auto& options) {
    options.shell = true;
    // The smaller value goes first whatever the order of the arguments: 3 and -1 give offset1 = -1
    // and offset2 = 3.
    std::tie(options.offset1, options.offset2) = std::minmax(value1, value2);
  });
}
void Front::SetThickSurfaceValues(const double& value1, const double& value2, unsigned char smoothRibbon) {
  Change(*this, [&](auto& options) {
    options.thickSurface = true;
    // Unlike in a shell, the two values keep the order in which they were given.
    options.offset1 = value1, options.offset2 = value2;
    options.smoothRibbon = smoothRibbon != 0;
  });
}

void Front::SetUpToSurface(ZavBody* skin) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToSurface(skin);
}
bool Front::GetUpToSurfaceSuccess() const {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  // Before any run the answer is false.
  return run && run->GetUpToSurfaceSuccess();
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::ThicknessFace;

std::unique_ptr<Front> ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces);
}

std::unique_ptr<Front> ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavListPtrZavFace& faces, const double& value) {
  auto front = ZavCreateRiloShapeThicknessFaceOpe(factory, data, body, faces);
  // The value is set right after creation, so it goes to the creation faces.
  if (front) front->SetThicknessValue(value);
  return front;
}

static void Set(Front& front, Impl::Inputs& inputs) {
  for (const auto& offset : inputs.offsets) front.AppendThicknessFaceInputData(offset.faces, offset.value);
  // This follows the offsets because it also changes the skin in each of them; copying the options
  // alone would not. The options then replace all earlier ones, with the same skin inside.
  front.SetUpToSurface(inputs.options.upToSurface);
  Change(front, [&](auto& options) { options = inputs.options; });
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeThicknessFace(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeThicknessFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
    if (!front) return front;
    // A record without offsets and without a whole-domain change has its thickness in the single
    // value. It is set before Set runs, so that the skin reaches this offset too.
    if (inputs.offsets.empty() && !inputs.options.ChangesWholeDomain()) front->SetThicknessValue(inputs.value);
    Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) {
    // Here the operator may have run already, in which case the value goes to all given offsets.
    if (inputs.offsets.empty() && !inputs.options.ChangesWholeDomain()) SetThicknessValue(inputs.value);
    return Set(*this, inputs), true;
  });
}
ZAV_REPLAY_LOADER(RiloShapeThicknessFace)
