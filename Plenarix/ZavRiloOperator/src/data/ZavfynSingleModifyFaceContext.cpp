/*
 * Sets up a live context under its own chain name and kind, and dumps no more than a banner.
 */
#include "ZavfynSingleModifyFaceContext.h"

#include "ZavHoxOutput.h"

ZavfynSingleModifyFaceContext::ZavfynSingleModifyFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op)
    : ZavfynLiveContext(body, op) {
  AttachChainMaster("BdFollow");
  SetKind(6);
}

void ZavfynSingleModifyFaceContext::Dump(ZavHoxOutput& output) const {
  const std::string line = "# -----------------------------\n";
  output << line << "#     SingleModifyFace \n" << line << "\n";
}
