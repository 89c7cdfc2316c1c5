/*
 * Collects the ribbons an operator is to build and keeps at most one for each set of inputs. A new
 * ribbon is appended only if none works on the same inputs, while an update passes values to those
 * that do. Who deletes a ribbon depends on who brought it. Chamfers and edge fillets share one
 * chain and are told apart by their type when asked for, recorded or dumped.
 */
#include "ZavfynRibbonContext.h"

#include "ZavCell.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavfynLiveContext.h"

using Input = ZavfynRibbonInputData;

ZavfynRibbonInputData::ZavfynRibbonInputData(ZavDynFilletRibbon* asked, ZavfynPersistentContext* context,
                                             ZavRiloShapeExtTopOperator* by, ZavfynChainMaster* chain)
    : ZavfynAlgoElt(context, chain), ribbon(asked) {
  ZavPersistentExtTopOperator* op = context->GetPersistentExtTopOperator();
  // The ribbon is owned only if it was brought by the very operator this context belongs to. In
  // other cases the plain pointer is used, and the ribbon must outlive this input.
  if (by && op && by == op->CastToZavRiloShapeExtTopOperator()) _Owned.reset(ribbon);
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
  // On false nothing has taken the ribbon, so it is still the caller's to delete.
  if (!ribbon || HasRibbonOnSameInputs(ribbon)) return false;
  new Input(ribbon, this, owner, GetAdmin(0));  // the chain owns it
  return true;
}

int ZavfynRibbonContext::UpdateRibbon(ZavDynFilletRibbon* ribbon) {
  // Takes over the ribbon before the test and deletes it on return, whether or not an input
  // matched. It must therefore not be one of the ribbons already kept here, or an input would be
  // left with a dangling pointer.
  const std::unique_ptr<ZavDynFilletRibbon> given(ribbon);
  if (!ribbon) ZAV_THROW(InvalidInternalData);
  for (const Input& input : GetInputs())
    if (ZavRiloRibbonUtilities::AreRibbonsOnSameInputs(input.ribbon, ribbon))
      ZavRiloRibbonUtilities::UpdateRibbon(input.ribbon, ribbon);
  // The result is 0 even if no input matched.
  return 0;
}

// --- Questions --------------------------------------------------------------------------------------------------

void ZavfynRibbonContext::GetChamferRibbons(ZavListPtrZavDynChamferRibbon& ribbons) const {
  // The type is what makes the cast to a chamfer ribbon valid. Ribbons that are neither chamfers
  // nor edge fillets show up in neither of these two lists.
  for (const Input& input : GetInputs())
    if (input.ribbon->GetType() == ZavDynFilletRibbon::Chamfer)
      ribbons.Append(static_cast<ZavDynChamferRibbon*>(input.ribbon));
}

void ZavfynRibbonContext::GetFilletRibbons(ZavListPtrZavDynFilletRibbon& ribbons) const {
  for (const Input& input : GetInputs())
    if (input.ribbon->GetType() == ZavDynFilletRibbon::EdgeFillet) ribbons.Append(input.ribbon);
}

void ZavfynRibbonContext::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  // If no best result is wanted, the body and the journal are not touched here.
  if (ZavfynLiveContext::IsBestResultWanted(*this, false)) SetBestResultPersistentBodyForLive(body, journal);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

ZavListPtr<const ZavDynFilletRibbon> ZavfynRibbonContext::GetRibbonsToRecord(int type) const {
  // The ribbons are still those of the inputs, so the list must not outlive them.
  ZavListPtr<const ZavDynFilletRibbon> ribbons;
  for (const Input& input : GetInputs())
    if (input.ribbon->GetType() == type) ribbons.Append(input.ribbon);
  return ribbons;
}

void ZavfynRibbonContext::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 24, "#     RibbonContext      ");
  // Counts chamfers only, though each ribbon dumps itself. In the order fillet, chamfer, fillet,
  // chamfer, the chamfers are number 1 and 2.
  int number = 0;
  for (const Input& input : GetInputs()) {
    input.ribbon->Dump(output);
    if (input.ribbon->GetType() != ZavDynFilletRibbon::Chamfer) continue;
    const auto& chamfer = static_cast<const ZavDynChamferRibbon&>(*input.ribbon);
    output << "\n-Ribbon #" << ++number << "  Propag= " << chamfer.GetPropagationType()
           << "  Type= " << chamfer.GetTypeChamfer() << "  Left Value= " << chamfer.GetLeftValue()
           << "  Right Value= " << chamfer.GetRightValue() << "\nEdges to Chamfer: ";
    // The lists of edges and faces may have empty places, which are skipped.
    for (const ZavEdge* edge : chamfer.GetEdge())
      if (edge) output << edge->GetTag() << " ";
    output << "\nSupport Faces: ";
    for (const ZavFace* face : chamfer.GetSupport())
      if (face) output << face->GetTag() << " ";
    output << "\n";
  }
  output << "\n";
}
