#include "ZavfynRibbonContext.h"

#include "ZavCell.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavfynLiveContext.h"

using Input = ZavfynRibbonInputData;

ZavfynRibbonInputData::ZavfynRibbonInputData(ZavDynFilletRibbon* asked, ZavfynPersistentContext* context,
                                             ZavRiloShapeExtTopOperator* by, ZavfynChainMaster* chain)
    : ZavfynAlgoElt(context, chain), ribbon(asked), owner(by) {
  if (owner && owner == context->GetPersistentExtTopOperator()) _Owned.reset(ribbon);
}

ZavfynRibbonContext::ZavfynRibbonContext(ZavBody& body, ZavPersistentExtTopOperator* op)
    : ZavfynPersistentContext(&body, op) {
  AttachChainMaster("ChamferI");
}

bool ZavfynRibbonContext::HasRibbonOnSameInputs(const ZavDynFilletRibbon* ribbon) const {
  return GetInputs().Find(
      [&](const Input& input) { return ZavRiloRibbonUtilities::AreRibbonsOnSameInputs(input.ribbon, ribbon); });
}

bool ZavfynRibbonContext::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  if (!ribbon || HasRibbonOnSameInputs(ribbon)) return false;
  (new Input(ribbon, this, owner, GetAdmin(0)))->isNew = true;
  return true;
}

int ZavfynRibbonContext::UpdateRibbon(ZavDynFilletRibbon* ribbon) {
  const std::unique_ptr<ZavDynFilletRibbon> given(ribbon);
  if (!ribbon) ZAV_THROW(InvalidInternalData);
  for (const Input& input : GetInputs())
    if (ZavRiloRibbonUtilities::AreRibbonsOnSameInputs(input.ribbon, ribbon))
      ZavRiloRibbonUtilities::UpdateRibbon(input.ribbon, ribbon);
  return 0;
}

void ZavfynRibbonContext::ResetNewFlags() {
  for (Input& input : GetInputs()) input.isNew = false;
}

void ZavfynRibbonContext::SetInternal(bool internal, const ZavDynFilletRibbon* ribbon) {
  if (!ribbon) ZAV_THROW(InvalidInternalData);
  for (Input& input : GetInputs())
    if (input.ribbon == ribbon) input.isInternal = internal;
}

// --- Questions --------------------------------------------------------------------------------------------------

void ZavfynRibbonContext::GetChamferRibbons(ZavListPtrZavDynChamferRibbon& ribbons) const {
  for (const Input& input : GetInputs())
    if (input.ribbon->GetType() == ZavDynFilletRibbon::Chamfer)
      ribbons.Append(static_cast<ZavDynChamferRibbon*>(input.ribbon));
}

void ZavfynRibbonContext::GetFilletRibbons(ZavListPtrZavDynFilletRibbon& ribbons) const {
  for (const Input& input : GetInputs())
    if (input.ribbon->GetType() == ZavDynFilletRibbon::EdgeFillet) ribbons.Append(input.ribbon);
}

void ZavfynRibbonContext::GetUserFilletRibbons(ZavListPtrZavDynFilletRibbon& ribbons) const {
  for (const Input& input : GetInputs())
    if (input.ribbon->GetType() == ZavDynFilletRibbon::EdgeFillet && !input.isInternal) ribbons.Append(input.ribbon);
}

ZavRiloShapeExtTopOperator* ZavfynRibbonContext::GetRibbonOwner(const ZavDynFilletRibbon* ribbon) const {
  const Input* input = GetInputs().Find([&](const Input& each) { return each.ribbon == ribbon; });
  return input ? input->owner : nullptr;
}

void ZavfynRibbonContext::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  if (ZavfynLiveContext::IsBestResultWanted(*this, false)) SetBestResultPersistentBodyForLive(body, journal);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ZavfynRibbonContext::WriteInput(const ZavfynRibbonContext* context, ZavMathStream& stream) {
  ZavListPtr<const ZavDynFilletRibbon> ribbons;
  if (context)
    for (const Input& input : context->GetInputs())
      if (input.ribbon->GetType() == ZavDynFilletRibbon::Chamfer && !input.isInternal) ribbons.Append(input.ribbon);
  stream.WriteLong(ZavDynFilletRibbon::StreamLevel, "RibbonStreamVersion");
  stream.WriteLong(ribbons.Size(), "RibbonsCount");
  for (const ZavDynFilletRibbon* ribbon : ribbons) {
    stream.WriteShort(ribbon->GetType(), "RibbonType");
    ribbon->Stream(context->GetFactory(), stream, ZavDynFilletRibbon::StreamLevel);
  }
}

void ZavfynRibbonContext::ReadInput(const ZavGeoFactory& factory, ZavRiloShapeChamferOpe& op, ZavMathStream& stream,
                                    double scale) {
  std::int32_t level = 0;
  std::vector<std::unique_ptr<ZavDynChamferRibbon>> ribbons;  // all are read before the first is handed on
  stream.ReadLong(level, "RibbonStreamVersion");
  for (int left = stream.ReadCount("RibbonsCount"); left > 0; --left) {
    short type = 0;
    stream.ReadShort(type, "RibbonType");
    if (type != ZavDynFilletRibbon::Chamfer) continue;
    ribbons.emplace_back(std::make_unique<ZavDynChamferRibbon>())->UnStream(factory, stream, level, scale);
  }
  for (auto& ribbon : ribbons) {
    if (op.AppendRibbon(ribbon.get()) != S_OK) ZAV_THROW(InvalidInputData);  // its edges are missing
    ribbon.release();
  }
}

void ZavfynRibbonContext::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 24, "#     RibbonContext      ");
  int number = 0;
  for (const Input& input : GetInputs()) {
    input.ribbon->Dump(output);
    if (input.ribbon->GetType() != ZavDynFilletRibbon::Chamfer || input.isInternal) continue;
    const auto& chamfer = static_cast<const ZavDynChamferRibbon&>(*input.ribbon);
    output << "\n-Ribbon #" << ++number << "  Propag= " << chamfer.GetPropagationType()
           << "  Type= " << chamfer.GetTypeChamfer() << "  Left Value= " << chamfer.GetLeftValue()
           << "  Right Value= " << chamfer.GetRightValue() << "\nEdges to Chamfer: ";
    for (const ZavEdge* edge : chamfer.GetEdge())
      if (edge) output << edge->GetTag() << " ";
    output << "\nSupport Faces: ";
    for (const ZavFace* face : chamfer.GetSupport())
      if (face) output << face->GetTag() << " ";
    output << "\n";
  }
  output << "\n";
}
