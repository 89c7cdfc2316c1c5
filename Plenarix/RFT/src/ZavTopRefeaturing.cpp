/*
 * Presents the refeaturing operator to callers and passes their settings and steps on to the
 * implementation held as its extension. It keeps no state of its own, so the rules on order and
 * range are those of ZavTopRefeaturingImp. The same creation function serves a direct caller and
 * the loader, which rebuilds an operator from a recorded stream.
 */
#include "ZavTopRefeaturing.h"

#include "OperatorIdentifiers.h"
#include "ZavDomain.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRefeaturingInputs.h"
#include "ZavTopRefeaturingImp.h"

using Front = ZavTopRefeaturing;

Front::ZavTopRefeaturing(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavExtTopOperator> extension)
    : ZavTopOperator(factory, data, std::move(extension)) {}

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built on the first call, which also brings up the base metaclass first, whatever the order of
  // static initialization.
  static ZavHoxVirtualMetaClass metaClass("ZavTopRefeaturing", &ZavTopOperator::StaticMetaClass());
  return metaClass;
}
ZavHoxVirtualMetaClass& ZavTopRefeaturing_MetaClass() {
  return Front::StaticMetaClass();
}

const ZavString* Front::GetDefaultOperatorId() {
  return &OperatorIdentifiers::Refeaturing;
}

ZavExtHoxReplay* Front::IsRecordable(short& first, short& second) {
  first = second = 1;
  return ZavCreateExtHoxReplay();
}

// The cast holds because ZavCreateRefeaturingOperator gives the front a ZavTopRefeaturingImp as
// its extension. Another extension would make every forwarded call undefined.
static ZavTopRefeaturingImp& Of(const Front& front) {
  return static_cast<ZavTopRefeaturingImp&>(*front.RequireExtensible());
}
void Front::SetShell(ZavDomain* shell) {
  Of(*this).SetShell(shell);
}
void Front::SetFeatureType(ZavRftFeatType type) {
  Of(*this).SetFeatureType(type);
}
void Front::SetMode(ZavRftModeType mode) {
  Of(*this).SetMode(mode);
}
void Front::SetOnSeed() {
  Of(*this).SetOnSeed();
}
void Front::SetFilletSeedFactory(ZavRefeatureSeedFactory* factory) {
  Of(*this).SetFilletSeedFactory(factory);
}
int Front::InitInteractiveRefeaturing() {
  return Of(*this).InitInteractiveRefeaturing();
}
void Front::InitInteractiveRefeaturing_Inc() {
  Of(*this).InitInteractiveRefeaturing_Inc();
}
int Front::RecognizeInc() {
  return Of(*this).RecognizeInc();
}
int Front::BuildGraphInc() {
  return Of(*this).BuildGraphInc();
}
int Front::GetNbRekFeatures() const {
  return Of(*this).GetNbRekFeatures();
}
void Front::DefeatureAll() {
  Of(*this).DefeatureAll();
}
void Front::GetRootDftBodyAndSpec(int index, ZavRftStatusType& status, ZavHoxFeatSpec*& spec) {
  Of(*this).GetRootDftBodyAndSpec(index, status, spec);
}
void Front::GetUpdatedSpec(int index, ZavBody* body, ZavRftStatusType& status, ZavHoxFeatSpec*& spec) {
  Of(*this).GetUpdatedSpec(index, body, status, spec);
}
void Front::SetFeatureResult(int index, ZavBody* body, ZavBody* result, ZavHoxJournalList* journal) {
  Of(*this).SetFeatureResult(index, body, result, journal);
}

// The caller owns the returned operator. A null argument gives null back, which the loader checks
// for.
ZavTopRefeaturing* ZavCreateRefeaturingOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new Front(factory, *data, std::make_unique<ZavTopRefeaturingImp>(factory, *data, body));
}

Front* ZavLoadRefeaturing(ZavMathStream& stream) {
  using Inputs = ZavRefeaturingInputs;
  const auto create = [](auto& recorded, Inputs& inputs) -> std::unique_ptr<Front> {
    const ZavListPtrZavGeometry& objects = recorded.inputs;  // the body, the shell
    std::unique_ptr<Front> front(ZavCreateRefeaturingOperator(recorded.factory, &recorded.data, recorded.GetBody()));
    if (!front) return nullptr;
    // Lists count from one, so the shell is the second object. It may be absent, since a run in
    // passes needs none, and SetShell isn't called with null.
    if (ZavDomain* shell = objects.Size() > 1 ? ZavCast<ZavDomain>(objects[2]) : nullptr) front->SetShell(shell);
    // Recorded numbers go through the same setters as live input, so an unknown mode or type
    // throws here too.
    front->SetMode(static_cast<ZavRftModeType>(inputs.mode));
    for (const int type : inputs.types) front->SetFeatureType(static_cast<ZavRftFeatType>(type));
    return front;
  };
  return ZavLoadOperator<Front, Inputs>(stream, 1, create).release();
}
ZAV_REPLAY_LOADER(Refeaturing)
