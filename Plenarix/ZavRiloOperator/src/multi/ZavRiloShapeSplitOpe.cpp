/*
 * Passes split requests from the caller to the implementation behind the operator and reads
 * results back from its last run. The overloads that add a blade all end in the one taking faces
 * and a persistent body. Results are asked for by side, written to a stream, and compared on
 * replay. For that comparison ValidateTopOutput has to keep the recorded body first, while
 * ReadReferenceOutput may keep the recorded sides for ValidateOutput to read later. The free
 * functions create an operator or fill one from a record.
 */
#include "ZavRiloShapeSplitOpe.h"

#include <algorithm>

#include "TraceNumbers.h"
#include "ZavBodiesMapping.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorOutputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSplitImpl.h"
#include "ZavTopCheckJournal.h"

using Front = ZavRiloShapeSplitOpe;
using Impl = ZavRiloShapeSplitImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSplit;
}

HRESULT Front::AppendSplitInputData(const ZavListPtrZavFace& faces, ZavPersistentBody* blade, ZavDynSplitType type,
                                    ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation) {
  // A missing implementation and a refusal by it both come back as E_FAIL, so the caller can't
  // tell them apart.
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  const bool isTaken =
      implementation && implementation->AppendSplitInputData(blade, {type, selection, extrapolation}, faces);
  return isTaken ? S_OK : E_FAIL;
}
HRESULT Front::AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade, ZavDynSplitType type,
                                    ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  // Both pointers are tested before the blade enters the persistent infrastructure, so a null
  // blade adds nothing there.
  if (!implementation || !blade) return E_FAIL;
  return AppendSplitInputData(faces, implementation->GetPersistentCellInfra()->AppendInputBody(blade), type, selection,
                              extrapolation);
}
HRESULT Front::AppendSplitInputData(ZavPersistentBody* blade, ZavDynSplitType type, ZavDynSelectionMode selection,
                                    ZavDynExtrapolationMode extrapolation) {
  // The empty list leads to the overload with faces, and the type of the blade decides which of
  // the two is taken.
  return AppendSplitInputData({}, blade, type, selection, extrapolation);
}
HRESULT Front::AppendSplitInputData(ZavBody* blade, ZavDynSplitType type, ZavDynSelectionMode selection,
                                    ZavDynExtrapolationMode extrapolation) {
  return AppendSplitInputData({}, blade, type, selection, extrapolation);
}
void Front::SetSplitInputData(ZavDynSplitType type, ZavDynSelectionMode selection,
                              ZavDynExtrapolationMode extrapolation) {
  // Nothing is reported when there is no implementation; the modes are then dropped.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->SetModes({type, selection, extrapolation});
}

static void GetSide(const Front& front, bool first, ZavListPtrZavDomain& domains) {
  // Without a last run the list stays as the caller passed it.
  if (const Impl* run = ZavLastRunOf<Impl>(front)) run->GetSideDomains(first, domains);
}
void Front::GetPositiveDomainList(ZavListPtrZavDomain& domains) const {
  GetSide(*this, true, domains);
}
void Front::GetNegativeDomainList(ZavListPtrZavDomain& domains) const {
  GetSide(*this, false, domains);
}

// --- Recorded results -------------------------------------------------------------------------------------------

void Front::WriteOutput(ZavMathStream& stream) const {
  if (const Impl* run = ZavLastRunOf<Impl>(*this)) ZavWriteInputs(stream, run->GetOutputs());
}

static void DumpSide(const ZavListPtrZavDomain& domains, const char* side, ZavHoxOutput& output) {
  for (int i = 1; i <= domains.Size(); ++i)
    output << side << " domain num : " << i << " " << domains[i]->GetTag() << "\n----------------------------\n";
}

void Front::DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output) const {
  // The record is read with the factory of the recorded body if ValidateTopOutput has kept one,
  // otherwise with the operator's own. A negative reading result ends the dump with nothing
  // printed.
  Impl::Outputs outputs;
  if (ZavReadOutputs(recorded, *(_Recorded ? _Recorded->GetFactory() : GetFactory()), outputs) < 0) return;
  DumpSide(outputs.positive, "Positive", output);
  DumpSide(outputs.negative, "Negative", output);
}

bool Front::ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) {
  // A null journal leaves the body kept before in place. ValidateOutput fails without such a body.
  if (recorded) _Recorded = recorded->GetOutputBody();
  return ZavRiloShapeModifyFaceFront::ValidateTopOutput(recorded, output);
}

bool Front::ReadReferenceOutput(ZavMathStream& recorded) {
  // The copy is taken before the header is read, because the stream itself moves on and
  // ValidateOutput needs the place where the sides begin. Nothing is compared here, hence the
  // constant true.
  _RecordedSides = std::make_shared<const ZavMathStream>(recorded);
  recorded.OpenReadStreamHeader(1, "");
  recorded.CloseReadStreamHeader();
  return true;
}

static bool AreWhereTheyWere(const ZavListPtrZavDomain& before, const ZavListPtrZavDomain& now,
                             ZavBodiesMapping& mapping) {
  // Two sides agree when they have equally many domains and each face of a recorded domain has at
  // least one image among the present faces. Two recorded domains against one fail on the count
  // alone; two empty sides agree.
  ZavListPtrZavCell faces;
  for (const ZavDomain* domain : now) domain->GetCells(faces, 2);
  // One mapping serves both sides in turn, so the targets have to be set anew before images are
  // asked for.
  mapping.SetTargets(faces);
  return before.Size() == now.Size() && std::all_of(before.begin(), before.end(), [&](const ZavDomain* domain) {
           ZavListPtrZavCell own;
           domain->GetCells(own, 2);
           return std::all_of(own.begin(), own.end(), [&](ZavCell* face) {
             ZavListPtrZavCell images;
             mapping.GetImages(face, images);
             return !images.IsEmpty();
           });
         });
}

bool Front::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output) {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  Impl::Outputs before;
  const auto mapping = run && _Recorded ? ZavCreateBodiesMapping(_Recorded, GetResult()) : nullptr;
  // The sides kept earlier are used when the given stream has nothing left. Either way a copy is
  // read, so neither source moves on.
  ZavMathStream sides = _RecordedSides && recorded.IsAtEnd() ? *_RecordedSides : recorded;
  // A null mapping also stands for a missing run or recorded body, so it must be tested before
  // _Recorded and run are used.
  if (!mapping || ZavReadOutputs(sides, *_Recorded->GetFactory(), before) < 0) return false;
  const Impl::Outputs now = run->GetOutputs();
  const bool isSame = AreWhereTheyWere(before.positive, now.positive, *mapping) &&
                      AreWhereTheyWere(before.negative, now.negative, *mapping);
  // Only a difference between the sides prints this message; the failures above return false
  // without one.
  if (!isSame) output << "  Error : other domains lie on the positive and negative side than were recorded\n";
  return isSame;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::Split;

std::unique_ptr<Front> ZavCreateRiloShapeSplitOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavCreateRiloShapeSplitOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                  ZavBody* blade, ZavDynSplitType type, ZavDynSelectionMode selection,
                                                  ZavDynExtrapolationMode extrapolation) {
  // No operator is created without a blade. If the blade is refused, the new operator is destroyed
  // on return and the caller gets null.
  auto front = blade ? ZavCreateRiloShapeSplitOpe(factory, data, body) : nullptr;
  if (!front || front->AppendSplitInputData(blade, type, selection, extrapolation) != S_OK)
    return ZavHoxnull(), nullptr;
  return front;
}

static void Set(Front& front, Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  // Faces, blade and modes go in together for each recorded blade, in the order of the record.
  for (const auto& each : inputs.blades)
    if (implementation) implementation->AppendSplitInputData(each.faces, each.blade, each.modes);
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeSplit(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSplitOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (front) Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  // The inputs go into this existing operator instead of a new one; the comma makes the lambda
  // return true after Set.
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeSplit)
