/*
 * Puts drafts back on a body and keeps the groups that describe them. A context attaches its chain
 * at construction, and AppendRedoDraftGroup adds groups to it. ComputeDraft looks up a group's
 * faces in the given body and runs a single draft operator on them within the same infra. A draft
 * that fails costs a warning rather than an error, and Finish then receives null.
 */
#include "ZavfynRedoDraftContext.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"

using Group = ZavfynRedoDraftGroup;
using Context = ZavfynRedoDraftContext;

ZavPersistentBody* Group::ComputeDraft(ZavRiloInfra& infra, ZavPersistentBody* body) {
  if (!body) ZAV_THROW(InvalidInternalData);
  // op is given a pointer to data, so data is declared first and outlives it.
  const ZavTopData data(infra.GetSoftwareConfiguration());
  const auto op = ZavCreateRiloShapeSingleDraftFaceOpe(infra.GetFactory(), &data, body, &infra);
  if (!op) ZAV_THROW(InvalidInternalData);
  infra.TransfertDRepBehavior(op.get());
  op->GetImpl()->SetAllowRemoveRedoFeature(false);  // what would be in the way is off already
  const ZavListPtrZavFace faces = Represent(GetData().faces, body);
  ZavfynDraftInputData::Data domain{faces, GetData().pullingDirection, GetData().angle};
  domain.neutralFaces = Represent(GetData().neutralFaces, body);
  domain.limitingFaces = Represent(GetData().limitingFaces, body);
  op->AppendInputDomain(domain);
  ZavPersistentBody* result = nullptr;
  try {
    // A non-zero status discards whatever body was set, so that both kinds of failure meet the one
    // warning below.
    if (infra.RunSameInfraOperator(op.get(), result, &GetPersistentContext()) != 0) result = nullptr;
    if (!result) infra.SetLastWarning("TopOpInWarningRedoFeatureLost_WNG_8807", faces);
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    // The caught error ends with this handler, hence the clone.
    infra.SetLastWarning(error.Clone(), faces);
    result = nullptr;
  }
  return Finish(result);
}

void Group::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynRemoveRedoDraftGroup::DumpObj(output, level, mode);
  output << "  _DraftAngle  = " << GetData().angle << "\n";
}

Context::ZavfynRedoDraftContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration)
    : ZavfynLiveContext(body, op, configuration) {
  AttachChainMaster("RedoDraftGroup");
}

Group& Context::AppendRedoDraftGroup(const Group::Data& data) {
  return *new Group(this, GetAdmin(0), data);  // its chain owns it
}

void Context::Dump(ZavHoxOutput& output) const {
  output << "#   <~~ RedoDraftContext ~~>  \n# ----------------------------\n\n";
  for (const Group& group : GetGroups()) group.DumpObj(output);
  output << "\n";
}
