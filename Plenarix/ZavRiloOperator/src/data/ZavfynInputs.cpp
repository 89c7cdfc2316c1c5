/*
 * Formats dump text shared by the contexts: a framed title, the tags of selected faces, and the
 * chains of a context in index order.
 */
#include "ZavfynInputs.h"

#include <string>

// The length must not be negative, since it becomes an unsigned character count.
void ZavDumpBanner(ZavHoxOutput& output, int ruleLength, const char* title) {
  const std::string rule = "# " + std::string(ruleLength, '-') + "\n";
  output << rule << title << "\n" << rule;
}

void ZavDumpSelectedFaces(ZavHoxOutput& output, const ZavListPtrZavFace& faces) {
  output << "  _InputFacesToModify.Size = " << faces.Size() << "\n# -----------------------------\n";
  ZavDumpTags(output, faces, "  _InputFacesToModify[");
}

void ZavDumpInputs(ZavHoxOutput& output, const ZavfynContext& context, int ruleLength, const char* title) {
  ZavDumpBanner(output, ruleLength, title);
  for (int i = 0; i < context.GetNbChains(); ++i) context.GetAdmin(i)->DumpChain(output);
  output << "\n";
}
