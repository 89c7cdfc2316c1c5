/*
 * Context for a face edit: it sets its chain and kind on construction, and can give a body
 * manifolds derived from those of its origins.
 */
#include "ZavfynModifyFaceContext.h"

#include <algorithm>

#include "HRESULT.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentExtTopOperator.h"

// The input body is the operator's, which may exchange it for a copy that knows its features.
ZavfynModifyFaceContext::ZavfynModifyFaceContext(ZavPersistentExtTopOperator& op)
    : ZavfynLiveContext(*op.GetFactory(), op, op.GetSoftwareConfiguration()) {
  AttachChainMaster("BdFollow");
  SetKind(5);
}

bool ZavfynModifyFaceContext::Describe(ZavPersistentBody*& body, const ZavListPtrZavPersistentBody& origins) {
  if (!body || !body->GetBody()) return false;
  const auto isLive = [](const ZavPersistentBody* each) { return each->GetBody() && each->GetBody()->GetLiveBody(); };
  // Either case needs no work and counts as success, so true alone does not mean that the body is
  // live. Empty origins end here too.
  if (isLive(body) || std::none_of(origins.begin(), origins.end(), isLive)) return true;
  return RunCreateManifolds(body, nullptr, origins) == S_OK;
}

void ZavfynModifyFaceContext::Dump(ZavHoxOutput& output) const {
  const std::string line = "# -----------------------------\n";
  output << line << "#     ModifyFace \n" << line << "\n";
}
